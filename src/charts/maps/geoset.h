// The geographic side of one drawing of a map: its layers, and the view in which it was left.
//
//   72 { zoom, centre, name, file, number of layers, theme layer }   74 { layer } ...   75 { coordinates } 73
//
// geoset.cpp has the stored forms, map_layers.cpp what passes between a geoset and the map control.
#pragma once
#include <array>
#include <optional>
#include <string>
#include <vector>

#include "charts/maps/map_control_api.h"
#include "framework/base/object.h"
#include "framework/base/ref.h"
#include "platform/base/types.h"

namespace vr {

// Numbers that the control gives and gets back. map_control_api.h tells what they mean.
struct DSMapDatum {
  int16_t code = 0;
  std::array<double, 8> values{};
  bool operator==(const DSMapDatum&) const = default;
};
struct DSMapAffineTransform {
  int16_t units = 0;
  std::array<double, 6> coefficients{};
  bool operator==(const DSMapAffineTransform&) const = default;
};
struct DSMapCoordSys {
  int16_t kind = 0, units = 0;
  DSMapDatum datum;
  std::array<double, 9> projection{};
  Rect bounds;
  DSMapAffineTransform transform;
  bool operator==(const DSMapCoordSys&) const = default;
};

struct DSMapLabelSettings {
  bool allowsDuplicates = false, allowsOverlap = false, hasZoomRange = false;
  int16_t position = 0;
  double leastZoom = 0, mostZoom = 0;
  bool operator==(const DSMapLabelSettings&) const = default;
};

struct DSMapLayer {
  std::string name, file;  // The file has no folder.
  bool isVisible = true, isSelectable = false, hasLabels = false, hasOwnStyle = false, hasZoomRange = false;
  double leastZoom = 0, mostZoom = 0;
  int32_t kind = 0, source = 0;
  Rect bounds;  // metres
  DSMapLabelSettings label;
  bool IsMadeByRenderer() const { return source == mapControl::MadeByClient; }  // Such a geoset has no file.
  bool operator==(const DSMapLayer&) const = default;
};

class DSGeoset : public QMObject, public RefCounted {
 public:
  std::string name, file;  // They are only stored.
  double zoom = 0;         // metres, from left to right
  Point centre;            // metres
  uint16_t themeLayer = 0;  // the position of the layer with the values, from 0
  DSMapCoordSys coordinates;

  // ---- Layers, each with a name of its own. The first lies on top.
  const std::vector<DSMapLayer>& GetLayers() const { return layers_; }
  const DSMapLayer* GetThemeLayer() const;  // null if there is none
  std::optional<size_t> FindLayer(const std::string& name) const;
  // Adds a layer as the last one, in place of another of its name. Answers false if there are too many.
  bool AddLayer(DSMapLayer);
  bool RemoveLayer(const std::string& name);
  void RemoveAllLayers() { layers_.clear(); }

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  static ErrorCode CreateFromStream(QMTSLVStream&, Ref<DSGeoset>&);
  ErrorCode StoreToArchive(QMArchive&);
  ErrorCode LoadFromArchive(QMArchive&);

 private:
  std::vector<DSMapLayer> layers_;
};

}  // namespace vr
