#pragma once
#include <optional>
#include <string>
#include <vector>

#include "report/bands/band_place.h"

namespace vr {

// Where the report expert puts the subreport. The sections stand in the order in which they print, one for
// each area: the report's header, the groups' headers, the details, the groups' footers, the report's footer.
struct SubreportPlace {
  std::vector<std::string> groupFields;  // the name of each group's field, the outermost first
  std::optional<size_t> section;         // nothing: the last

  std::vector<std::string> GetSectionNames() const;
  RDAreaIdentifier GetArea() const;
  void SetArea(const RDAreaIdentifier&);  // There is no such section for the page's areas.
};

}  // namespace vr
