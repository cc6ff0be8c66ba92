// The features of a layer, which all maps share once they are read.
#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "charts/maps/map_control_api.h"
#include "plugins/map/vrmap/shape.h"

namespace vr::maps {

struct Feature {
  std::string name;
  Shape shape;
  PointF middle = shape.middle();  // where a symbol stands
};

class Geography {
 public:
  std::string file, name;
  mapControl::LayerKind kind = mapControl::Regions;
  std::vector<Feature> features;
  RectF bounds = kNowhere;

  // `names` are its other names and codes. One that several features have finds none of them, but of features
  // that are shown by the same name, that name finds the first.
  void add(Feature, const std::vector<std::string>& names = {});
  // The feature that has the name or code, whatever its case and accents; npos when there is none.
  size_t find(std::string_view name) const;
  static constexpr size_t npos = size_t(-1);

 private:
  std::unordered_map<std::string, size_t> byName_, byOtherName_;
};

// The letters and digits of a name, without case and accents.
std::string comparableName(std::string_view);

// Reads a GeoJSON file with regions or points. Null when it is damaged, or has neither.
//
// A name of a feature is each text or whole number among its properties, its "id", and what stands in a list
// of such. A text that several features have names none of them. The feature shows what its property "name"
// says, or else its first name. Degrees are projected; larger numbers are metres already.
std::shared_ptr<Geography> readGeography(std::string_view bytes);

// The layers of this machine: those of the control, and those in the folders that the machine's owner lists
// in HKEY_LOCAL_MACHINE "SOFTWARE\Vantrel Reports", value "MapFolders". Each is read once, and again when its
// file has changed.
std::vector<std::string> mapFiles();  // names without folders, in the order of their folders
// Null when no folder has such a file, or when it cannot be read.
std::shared_ptr<const Geography> openMap(std::string_view fileName);

}  // namespace vr::maps
