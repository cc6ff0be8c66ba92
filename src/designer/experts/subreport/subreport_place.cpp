#include "designer/experts/subreport/subreport_place.h"

#include "framework/app/message.h"
#include "text_ids.h"

namespace vr {

std::vector<std::string> SubreportPlace::GetSectionNames() const {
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
  const auto nameOfGroup = [&](uint32_t kind, size_t group) {
    return QMFormatMessage(textId::sectionNames + kind, int32_t(group + 1), ": " + groupFields[group])
        .value_or("");
  };
  std::vector<std::string> names{name(Header)};
  for (size_t group = 0; group < groupFields.size(); ++group)
    names.push_back(nameOfGroup(GroupHeader, group));
  names.push_back(name(Details));
  for (size_t group = groupFields.size(); group--;) names.push_back(nameOfGroup(GroupFooter, group));
  names.push_back(name(Footer));
  return names;
}

// As the sections stand in their list.
static RDAreaIdentifier areaAt(size_t section, size_t groups) {
  const size_t details = groups + 1, footer = details + groups + 1;
  const auto group = [](size_t number, bool header) {
    return RDAreaIdentifier{{AreaKind::Group, uint16_t(number)}, header};
  };
  if (section == 0 || section >= footer) return {{AreaKind::Report}, section == 0};
  if (section == details) return {{AreaKind::Detail}, true};
  return section < details ? group(section - 1, true) : group(footer - 1 - section, false);
}

RDAreaIdentifier SubreportPlace::GetArea() const {
  return areaAt(section.value_or(2 * groupFields.size() + 2), groupFields.size());
}

void SubreportPlace::SetArea(const RDAreaIdentifier& area) {
  section.reset();
  for (size_t i = 0; i < 2 * groupFields.size() + 3; ++i)
    if (areaAt(i, groupFields.size()) == area) section = i;
}

}  // namespace vr
