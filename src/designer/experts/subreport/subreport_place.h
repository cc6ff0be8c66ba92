#pragma once
#include <optional>
#include <string>
#include <vector>

#include "designer/experts/group_wizard.h"
#include "report/bands/band_place.h"

namespace vr {

// Where the report expert puts the subreport. The sections stand in the order in which they print, one for
// each area: the report's header, the groups' headers, the details, the groups' footers, the report's footer.
//
// A group itself remembers that it has the subreport, so the place goes along when groups are moved. When the
// group is removed, the place is the report's footer.
class SubreportPlace {
 public:
  explicit SubreportPlace(QMOwnerArray<GroupWizardInfo>& groups) : groups_(groups) {}

  std::vector<std::string> GetSectionNames() const;
  // Nothing: the user has placed the subreport in one of the page's areas, and it stays there.
  std::optional<size_t> GetSection() const;
  void SetSection(size_t);
  std::optional<RDAreaIdentifier> GetArea() const;
  void SetArea(const RDAreaIdentifier&);

 private:
  QMOwnerArray<GroupWizardInfo>& groups_;
  // Where the subreport stands while no group has it: at first in the report's footer. Nothing: see
  // GetSection.
  std::optional<RDAreaIdentifier> outsideGroups_ = RDAreaIdentifier{{AreaKind::Report}, false};
};

}  // namespace vr
