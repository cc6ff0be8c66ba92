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

RDAreaIdentifier SubreportPlace::GetArea() const {
  const size_t groups = groupFields.size(), details = groups + 1, footer = details + groups + 1;
  const size_t chosen = section.value_or(footer);
  const auto group = [](size_t number, bool header) {
    return RDAreaIdentifier{{AreaKind::Group, uint16_t(number)}, header};
  };
  if (chosen == 0 || chosen >= footer) return {{AreaKind::Report}, chosen == 0};
  if (chosen == details) return {{AreaKind::Detail}, true};
  return chosen < details ? group(chosen - 1, true) : group(footer - 1 - chosen, false);
}

}  // namespace vr
