#include "designer/experts/build/build_steps.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/bands/areas.h"
#include "report/commands/formats/insert_field.h"
#include "report/commands/sections/section_order.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/sample_length.h"

namespace vr {
namespace {

struct LabelGrid {
  int32_t fieldsPerLine = 1;
  int32_t columnWidth = 0;  // 0: each field is as wide as its values
  int32_t gap = ExpertBuild::kGap;
};

// Fields that do not fit one below the other share lines.
LabelGrid computeLabelGrid(const SectionLayoutRecord& label, int32_t fields, int32_t lineHeight) {
  if (fields * lineHeight <= label.height) return {};
  const int32_t lines = std::max(label.height / lineHeight, 1);
  const int32_t perLine = std::max((fields + lines - 1) / lines, 1);
  const int32_t columnWidth = (label.width + ExpertBuild::kGap) / perLine - ExpertBuild::kGap;
  if (columnWidth > 0) return {perLine, columnWidth};
  return {perLine, std::max(label.width / perLine, 1), 0};  // The label is too narrow for gaps.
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

}  // namespace

ErrorCode BuildMailLabelLayout(ExpertBuild& build) {
  if (!build.placedFields.empty()) return 0;  // All are.
  constexpr uint32_t kMoreCharacters = 6;
  const SectionLayoutRecord& label = build.settings.labelLayout;
  const LogicalFont* font = GetNewObjectFont(*build.report.GetFontManager(), NewObjectFontSlot::Field);
  if (!font) return QMSetError(error::memoryFull);
  std::vector<const RDFieldDefinition*> fields;
  for (const FieldReference& chosen : build.settings.fields)
    if (chosen && chosen->GetValueType() != FieldType::Blob) fields.push_back(chosen.get());
  const LabelGrid grid = computeLabelGrid(label, int32_t(fields.size()), font->GetMetrics().height);

  const RDArea& details = build.report.GetDetailArea()->GetHeaderArea();
  int32_t x = 0;
  for (size_t i = 0; i < fields.size(); ++i) {
    RDSection* section = nullptr;
    if (auto e = needLine(build, details, int32_t(i) / grid.fieldsPerLine, section)) return e;
    Size size = MeasureSampleText(build.report, *fields[i], sampleLengthOf(*fields[i]) + kMoreCharacters);
    if (grid.columnWidth) size.cx = grid.columnWidth;
    build.columns[fields[i]] = x;
    const Rect rect{x, 0, std::min(x + size.cx, label.width), size.cy};
    if (auto e = ReportExpertInfo::RunCommand(std::make_unique<InsertFieldCommand>(
            build.document, *fields[i],
            FieldInsertion{.section = *section, .rect = rect, .font = font->GetKey()})))
      return e;
    build.report.SetSectionHeight(*section, section->GetMinimumHeight());
    x = (i + 1) % size_t(grid.fieldsPerLine) ? x + size.cx + grid.gap : 0;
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
