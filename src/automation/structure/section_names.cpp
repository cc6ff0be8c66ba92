/*
 * Turns what a client writes for a section or an area into the engine's object. A short name is
 * read from left to right: first the area's code, then digits for a group, then letters for a
 * section within the area. sectionOfReport takes a position or a text, and tries a text as a
 * section's own name before it reads it as a short one, so a section called "RFb" wins over that
 * short name. SectionArgument also accepts objects, and throws where the functions return a
 * status.
 */
#include "automation/structure/section_names.h"

#include <charconv>

#include "automation/served/collection.h"
#include "platform/base/ascii.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

struct AreaCode {
  std::string_view code;
  AreaKind kind;
  bool header;
};
// No code is the beginning of another, so the order does not matter to codeOf. Details have a
// single code, which counts as the header of their pair.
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
    // Names count groups from 1, the engine from 0. Group 0 must be caught here, as it would wrap
    // around to 65535.
    default: return group ? report.GetGroupAreaPair(uint16_t(group - 1)) : nullptr;
  }
}

const AreaCode* codeOf(std::string_view name) {
  const auto area =
      std::ranges::find_if(kAreaCodes, [=](const AreaCode& one) { return name.starts_with(one.code); });
  return area == std::end(kAreaCodes) ? nullptr : area;
}

}  // namespace

std::optional<int32_t> numberOfLetters(std::string_view letters) {
  int32_t number = 0;
  for (char c : letters) {
    if (c < 'a' || c > 'z') return {};
    // There is no digit for zero, so "ab" is 1 * 26 + 2 = 28. Checking the limit after each letter
    // keeps long texts from overflowing.
    number = number * 26 + (c - 'a' + 1);
    if (number > INT16_MAX) return {};
  }
  return letters.empty() ? std::nullopt : std::optional(number);
}

std::optional<int32_t> findSectionByShortName(const RDReportDefinition& report, std::string_view name) {
  const AreaCode* area = codeOf(name);
  if (!area) return {};
  name.remove_prefix(area->code.size());

  // "GH" alone means the first group. "GH2b" gives group 2 and place 2, thus index 1 below. Digits
  // behind another code stay in the name and make numberOfLetters fail.
  uint16_t group = 1;
  if (area->kind == AreaKind::Group && !name.empty() && isAsciiDigit(name[0])) {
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

RDArea* findAreaByShortName(const RDReportDefinition& report, std::string_view name) {
  const AreaCode* area = codeOf(name);
  if (!area) return nullptr;
  const std::string number(name.substr(area->code.size()));
  if (area->kind != AreaKind::Group && !number.empty()) return nullptr;
  const long group = number.empty() ? 1 : std::strtol(number.c_str(), nullptr, 10);
  // Checked before the number is narrowed to 16 bits, or 65537 would pass for group 1. A 0 gets
  // through, but pairOf answers it with null.
  if (area->kind == AreaKind::Group && (group < 0 || group > report.GetNumberOfGroups())) return nullptr;
  const RDAreaPair* pair = pairOf(report, area->kind, uint16_t(group));
  return pair ? &pair->GetArea(area->header) : nullptr;
}

Result<RDSection*> sectionOfReport(const RDReportDefinition& report, const VARIANT& index) {
  const std::vector<RDSection*>& sections = report.GetSections();
  if (IsVariantInteger(index)) return itemOf(sections, VariantToLong(index));
  if (!IsVariantString(index)) return DISP_E_TYPEMISMATCH;
  const std::string name = VariantToString(index);
  const auto named = std::ranges::find(sections, name, &RDSection::GetName);
  if (named != sections.end()) return *named;
  const std::optional<int32_t> found = findSectionByShortName(report, name);
  if (!found) return DISP_E_BADINDEX;
  return sections[size_t(*found)];
}

SectionArgument::SectionArgument(ServedBody& body, const VARIANT& given) {
  if (IsVariantDispatch(given) || IsVariantUnknown(given)) {
    section_ = dynamic_cast<RDSection*>(engineObject(body.document(), given));
    if (!section_) throw COleException(E_INVALIDARG);
  } else {
    const Result<RDSection*> found = sectionOfReport(*body.document()->GetReportDefinition(), given);
    refuse(found.status);
    section_ = found.value;
  }
}

}  // namespace vr
