#include "automation/structure/section_names.h"

#include <charconv>

#include "report/bands/areas.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

struct AreaCode {
  std::string_view code;
  AreaKind kind;
  bool header;
};
constexpr AreaCode kAreaCodes[] = {
    {"D", AreaKind::Detail, true},  {"RH", AreaKind::Report, true}, {"RF", AreaKind::Report, false},
    {"PH", AreaKind::Page, true},   {"PF", AreaKind::Page, false},  {"GH", AreaKind::Group, true},
    {"GF", AreaKind::Group, false},
};

const RDAreaPair* pairOf(const RDReportDefinition& report, AreaKind kind, uint16_t group) {
  switch (kind) {
    case AreaKind::Detail: return report.GetDetailArea();
    case AreaKind::Report: return report.GetReportAreaPair();
    case AreaKind::Page: return report.GetParentDefinition() ? nullptr : report.GetPageAreaPair();
    default: return group ? report.GetGroupAreaPair(uint16_t(group - 1)) : nullptr;
  }
}

}  // namespace

std::optional<int32_t> numberOfLetters(std::string_view letters) {
  int32_t number = 0;
  for (char c : letters) {
    if (c < 'a' || c > 'z') return {};
    number = number * 26 + (c - 'a' + 1);
    if (number > INT16_MAX) return {};
  }
  return letters.empty() ? std::nullopt : std::optional(number);
}

std::optional<int32_t> findSectionByShortName(const RDReportDefinition& report, std::string_view name) {
  const auto area =
      std::ranges::find_if(kAreaCodes, [=](const AreaCode& one) { return name.starts_with(one.code); });
  if (area == std::end(kAreaCodes)) return {};
  name.remove_prefix(area->code.size());

  uint16_t group = 1;
  if (area->kind == AreaKind::Group && !name.empty() && name[0] >= '0' && name[0] <= '9') {
    const auto [end, failure] = std::from_chars(name.data(), name.data() + name.size(), group);
    if (failure != std::errc()) return {};
    name.remove_prefix(size_t(end - name.data()));
  }
  const std::optional<int32_t> place = name.empty() ? 1 : numberOfLetters(name);
  const RDAreaPair* pair = pairOf(report, area->kind, group);
  if (!pair || !place) return {};
  const auto& sections = pair->GetArea(area->header).GetSections();
  if (*place > sections.GetSize()) return {};
  return report.GetSectionIndex(sections[*place - 1]);
}

}  // namespace vr
