// The steps that lay out mailing labels.
#include <algorithm>
#include <numeric>

#include "designer/experts/build/build_steps.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/commands/formats/insert_field.h"
#include "report/commands/sections/section_order.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/sample_length.h"

namespace vr {
namespace {

constexpr int32_t kUnprintable = 360;  // Printers leave so many twips blank at the edges of the paper.

// Each field has a line of its own. Where these do not fit one below the other, short neighbours share lines.
std::vector<std::vector<const RDFieldDefinition*>> findLines(
    const std::vector<const RDFieldDefinition*>& fields, size_t mostLines,
    const std::function<int32_t(const RDFieldDefinition&)>& widthOf) {
  std::vector<std::vector<const RDFieldDefinition*>> lines;
  for (const RDFieldDefinition* field : fields) lines.push_back({field});
  const auto widthWithNext = [&](size_t line) {
    int64_t width = 0;
    for (const auto& part : {lines[line], lines[line + 1]})
      for (const RDFieldDefinition* field : part) width += widthOf(*field) + ExpertBuild::kGap;
    return width;
  };
  while (lines.size() > std::max<size_t>(mostLines, 1)) {
    size_t shortest = 0;
    for (size_t line = 1; line + 1 < lines.size(); ++line)
      if (widthWithNext(line) < widthWithNext(shortest)) shortest = line;
    std::ranges::copy(lines[shortest + 1], std::back_inserter(lines[shortest]));
    lines.erase(lines.begin() + ptrdiff_t(shortest) + 1);
  }
  return lines;
}

void setOption(RDSection& section, bool RDSectionOptionsInstance::*option) {
  RDSectionOptions options;
  options.Assign(section.GetSectionOptions());
  options.edit().*option = true;
  section.SetSectionOptions(options);
}

// Each line has a section of its own, which leaves no gap where its fields are empty.
ErrorCode needLine(ExpertBuild& build, const RDArea& details, int32_t line, RDSection*& section) {
  if (line >= details.GetSections().GetSize())
    if (auto e = ReportExpertInfo::RunCommand(
            std::make_unique<InsertSectionCommand>(build.document, details, details.GetSections().GetSize())))
      return e;
  section = details.GetSections()[line];
  setOption(*section, &RDSectionOptionsInstance::suppressIfBlank);
  return 0;
}

// Where a label can be printed: not at the edges of the paper, if it reaches them. No edge takes more than a
// quarter of the label. The lower edge is not heeded.
Rect printablePart(const RDReportDefinition& report, const SectionLayoutRecord& label) {
  PageMargins margins;
  report.GetPageMargins(margins);
  const auto inset = [](int32_t margin, int32_t length) {
    return std::clamp(kUnprintable - margin, 0, length / 4);
  };
  return {inset(margins.left, label.width), inset(margins.top, label.height),
          label.width - inset(margins.right, label.width), label.height};
}

// A text that is alone on its line may take all of it.
void fitWidths(std::vector<int32_t>& widths, int32_t& gap, int32_t room, bool isText) {
  const auto count = int32_t(widths.size());
  if (gap * (count - 1) + count > room) gap = 0;
  const int32_t free = room - gap * (count - 1);
  const int64_t sum = std::accumulate(widths.begin(), widths.end(), int64_t(0));
  if (count == 1 && isText)
    widths[0] = free;
  else if (sum > free)
    for (int32_t& width : widths) width = std::max(int32_t(width * int64_t(free) / sum), 1);
}

}  // namespace

ErrorCode BuildMailLabelLayout(ExpertBuild& build) {
  if (!build.placedFields.empty()) return 0;  // An earlier run has placed all fields, and they stay.
  constexpr uint32_t kMoreCharacters = 6;     // Each field gets room for so many beyond its length.
  const LogicalFont* font = GetNewObjectFont(*build.report.GetFontManager(), NewObjectFontSlot::Field);
  if (!font) return QMSetError(error::memoryFull);
  std::vector<const RDFieldDefinition*> fields;
  for (const FieldReference& chosen : build.settings.fields)
    if (chosen && chosen->GetValueType() != FieldType::Blob) fields.push_back(chosen.get());
  const auto sizeOf = [&](const RDFieldDefinition& field) {
    return MeasureSampleText(build.report, field, sampleLengthOf(field) + kMoreCharacters);
  };
  const Rect part = printablePart(build.report, build.settings.labelLayout);
  const auto mostLines = size_t(std::max(part.height() / font->GetMetrics().height, 1));
  const auto lines =
      findLines(fields, mostLines, [&](const RDFieldDefinition& field) { return sizeOf(field).cx; });
  const bool hasSpareLine = lines.size() < mostLines;  // else a second line would take the place of the last

  const RDArea& details = build.report.GetDetailArea()->GetHeaderArea();
  for (size_t i = 0; i < lines.size(); ++i) {
    RDSection* section = nullptr;
    if (auto e = needLine(build, details, int32_t(i), section)) return e;
    std::vector<int32_t> widths;
    for (const RDFieldDefinition* field : lines[i]) widths.push_back(sizeOf(*field).cx);
    int32_t gap = ExpertBuild::kGap, x = part.left;
    fitWidths(widths, gap, part.width(), IsStringOrMemoType(lines[i][0]->GetValueType()));
    for (size_t n = 0; n < widths.size(); x += widths[n++] + gap) {
      const RDFieldDefinition& field = *lines[i][n];
      build.columns[&field] = x;
      const int32_t top = i ? 0 : part.top;
      const Rect rect{x, top, x + widths[n], top + sizeOf(field).cy};
      if (auto e = ReportExpertInfo::RunCommand(std::make_unique<InsertFieldCommand>(
              build.document, field,
              FieldInsertion{.section = *section, .rect = rect, .font = font->GetKey()})))
        return e;
      if (hasSpareLine) LetLongTextsGrow(*section, field);
    }
    SetSectionHeight(build.report, *section, section->GetMinimumHeight());
  }
  while (details.GetSections().GetSize() > 1) {
    const RDSection& last = *details.GetSections()[details.GetSections().GetSize() - 1];
    if (!last.GetObjects().IsEmpty()) break;
    if (auto e = ReportExpertInfo::RunCommand(std::make_unique<DeleteSectionCommand>(build.document, last)))
      return e;
  }
  return 0;
}

void SetUpLabelPage(ExpertBuild& build) {
  build.report.settings.kind = ReportKind::Labels;
  build.report.SetPageMargins(build.settings.labelMargins);
  build.report.settings.layout = build.settings.labelLayout;
}

void ShowOnlyDetails(ExpertBuild& build) {
  for (RDSection* section : build.report.GetSections())
    if (section->GetAreaKind() != AreaKind::Detail) setOption(*section, &RDSectionOptionsInstance::suppress);
}

}  // namespace vr
