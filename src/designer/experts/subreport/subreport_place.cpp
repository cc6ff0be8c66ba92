/*
 * Translates between the rows of the section list and the areas of a report, and keeps the chosen
 * area. A group that has the subreport is marked itself, and outsideGroups_ counts while no group
 * is marked. areaAt fixes which row means which area; GetSection searches through it, and
 * GetSectionNames must list its names in the same order.
 */
#include "designer/experts/subreport/subreport_place.h"

#include <algorithm>

#include "framework/app/message.h"
#include "report/fields/field_definition.h"
#include "text_ids.h"

namespace vr {

std::vector<std::string> SubreportPlace::GetSectionNames() const {
  // These are offsets from textId::sectionNames, not row numbers.
  enum : uint32_t {
    Header,
    GroupHeader = 2,
    Details,
    GroupFooter,
    Footer = 7
  };  // in the table of their names
  const auto name = [](uint32_t kind) {
    return QMFormatMessage(textId::sectionNames + kind, "").value_or("");
  };
  // The user sees groups numbered from 1. Without a condition field, just the colon and a space
  // follow as the second argument.
  const auto nameOfGroup = [&](uint32_t kind, int32_t group) {
    const RDFieldDefinition* field = groups_[group]->options.GetConditionField();
    return QMFormatMessage(textId::sectionNames + kind, group + 1,
                           ": " + (field ? field->GetFormulaName() : std::string()))
        .value_or("");
  };
  std::vector<std::string> names{name(Header)};
  for (int32_t group = 0; group < groups_.GetSize(); ++group)
    names.push_back(nameOfGroup(GroupHeader, group));
  names.push_back(name(Details));
  // Footers run from the last group back to the first, as the inner groups end first.
  for (int32_t group = groups_.GetSize(); group--;) names.push_back(nameOfGroup(GroupFooter, group));
  names.push_back(name(Footer));
  return names;
}

// The area of a row in the list of sections.
static RDAreaIdentifier areaAt(size_t section, size_t groups) {
  // With two groups, details is 3 and footer is 6. Row 2 is then the header of group 1 (2 - 1) and
  // row 4 its footer (6 - 1 - 4), while row 5 is the footer of group 0.
  const size_t details = groups + 1, footer = details + groups + 1;
  const auto group = [](size_t number, bool header) {
    return RDAreaIdentifier{{AreaKind::Group, uint16_t(number)}, header};
  };
  if (section == 0 || section >= footer) return {{AreaKind::Report}, section == 0};
  if (section == details) return {{AreaKind::Detail}, true};
  return section < details ? group(section - 1, true) : group(footer - 1 - section, false);
}

std::optional<size_t> SubreportPlace::GetSection() const {
  const std::optional<RDAreaIdentifier> area = GetArea();
  const auto groups = size_t(groups_.GetSize());
  // Each group has two rows, and three more are for the report's header, the details and the
  // report's footer. Without an area the loop does not run.
  for (size_t section = 0; area && section < 2 * groups + 3; ++section)
    if (areaAt(section, groups) == *area) return section;
  return {};
}

void SubreportPlace::SetSection(size_t section) {
  SetArea(areaAt(section, size_t(groups_.GetSize())));
}

std::optional<RDAreaIdentifier> SubreportPlace::GetArea() const {
  for (int32_t i = 0; i < groups_.GetSize(); ++i)
    if (groups_[i]->subreport != GroupWizardInfo::Subreport::None)
      return RDAreaIdentifier{{AreaKind::Group, uint16_t(i)},
                              groups_[i]->subreport == GroupWizardInfo::Subreport::InHeader};
  return outsideGroups_;
}

void SubreportPlace::SetArea(const RDAreaIdentifier& area) {
  // All marks go first, so that at most one group has the subreport.
  for (auto& group : groups_) group->subreport = GroupWizardInfo::Subreport::None;
  // This stays in store while a group is marked, and becomes the place when that group is removed.
  // A group number out of range ends here too.
  outsideGroups_ = RDAreaIdentifier{{AreaKind::Report}, false};
  if (area.kind == AreaKind::Page)
    outsideGroups_.reset();
  else if (area.kind != AreaKind::Group)
    outsideGroups_ = RDAreaIdentifier{{area.kind}, area.header};
  else if (area.groupNumber < groups_.GetSize())
    groups_[area.groupNumber]->subreport =
        area.header ? GroupWizardInfo::Subreport::InHeader : GroupWizardInfo::Subreport::InFooter;
}

}  // namespace vr
