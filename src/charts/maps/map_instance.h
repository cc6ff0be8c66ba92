// One drawing of a map. Its pictures are drawn once, and again when another grid is bound or a larger size is
// asked for (map_renderer.h).
//
// map_instance.cpp has the bodies. Of the view, the geoset, the legend's share, the first centre, the other
// names, the candidates and the sizes of charts are saved.
#pragma once
#include <map>

#include "charts/maps/geoset.h"
#include "charts/maps/map_groups.h"
#include "charts/values/object_instance.h"
#include "platform/draw/metafile.h"

namespace vr {

class DSMapInstance : public DSObjectInstance {
 public:
  explicit DSMapInstance(RDMapObject& map) : DSObjectInstance(map) {}

  RDMapObject& GetMapObject() const { return static_cast<RDMapObject&>(object_); }
  RDMapStyle* GetMapStyle() const;  // its own, else the map's
  // A map of the report has one drawing: then the style becomes the map's.
  void SetOwnStyle(Ref<RDMapStyle>);
  bool HasOwnStyle() const { return bool(ownStyle_); }
  void ApplyToOwnStyle(const RDMapStyle&);          // Does nothing if it has none.
  void SetValueGrid(Ref<DSAnalysisGrid>) override;  // Another grid drops the pictures.

  // ---- The pictures, none until they are drawn
  std::optional<Metafile> mapPicture, legendPicture;
  Size drawnFor;                      // twips
  bool IsDrawnFor(Size twips) const;  // Also for smaller ones of the same shape.
  bool drawable = true;               // false: its values fit no layer of a map
  size_t GetCacheBytes() const override;
  void ClearCache() override;
  double GetMapShare() const;  // of the width; the legend has the rest

  // ---- How it is shown
  Ref<DSGeoset> geoset = makeRef<DSGeoset>();  // without layers until the map is drawn
  Point firstCentre;                           // metres; only stored
  double mapAspect = 1, legendAspect = 1;      // width by height
  double legendShare = 0.25;
  double chartHeight = 1, chartWidth = 1;  // how much larger than usual bars and pies are

  // ---- Names of regions
  std::string boundLayer;                         // empty: the layer that has most of the names
  std::vector<std::string> candidateLayers;       // to which the names could belong
  std::map<std::string, std::string> otherNames;  // under which the map knows those of the values
  const std::string& GetRegionOf(const std::string& group) const;
  std::optional<size_t> FindGroupOf(const std::string& region) const;  // of the bound values
  std::vector<std::string>
      regionNames;  // of the layer's features, as they were asked for; empty without data
  std::vector<std::string> unmatchedNames;  // The map has no such region.
  // Of a map of an OLAP grid, for groups that no layer has. Whoever binds the values sets them.
  std::vector<RegionsByGroup> membersBelow;

  // ---- Stored forms (map_instance_stream.cpp)
  static constexpr uint16_t kTag = 70, kEndTag = 71;
  ErrorCode Save(FieldSink&) const override;
  static ErrorCode Load(FieldSink&, const RDAnalysisObject* inArchive, Maker&);

 private:
  Ref<RDMapStyle> ownStyle_;
};

}  // namespace vr
