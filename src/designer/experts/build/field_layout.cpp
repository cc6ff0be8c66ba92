#include "designer/experts/build/build_steps.h"
#include "framework/base/date.h"
#include "framework/base/text.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/bands/areas.h"
#include "report/commands/formats/insert_field.h"
#include "report/commands/formats/new_field_object.h"
#include "report/commands/objects/insert_text.h"
#include "report/definition/report_definition.h"
#include "report/formats/default_formats.h"
#include "report/objects/object_format.h"
#include "values/format.h"

namespace vr {
namespace {

constexpr uint32_t kLongestText = 40;

// The sample of a date is short; most others have more digits.
std::string longMoment(FieldType type, const RDFieldFormat& format) {
  const DateTime late{QMDateToDayNumber(1999, 12, 29), QMTimeToSeconds(22, 58, 58)};
  const void* value = type == FieldType::Date       ? static_cast<const void*>(&late.day)
                      : type == FieldType::Time     ? static_cast<const void*>(&late.seconds)
                      : type == FieldType::DateTime ? static_cast<const void*>(&late)
                                                    : nullptr;
  FLValueFormat text;
  return value && !FLValue::FormatPlain(text, type, value, *format.values()) ? text.GetKeyText() : "";
}

// Where a subreport has no page header, its fields have their headings in the report's.
RDSection* sectionForHeadings(const RDReportDefinition& report) {
  const RDAreaPair* pair = report.GetPageAreaPair();
  if (!pair) pair = report.GetReportAreaPair();
  const QMOwnerArray<RDSection>& sections = pair->GetHeaderArea().GetSections();
  return sections.IsEmpty() ? nullptr : sections[sections.GetSize() - 1];
}

ErrorCode insertHeading(ExpertBuild& build, const RDFieldDefinition& field, const std::string& heading,
                        int32_t left, Size size) {
  const RDSection* section = sectionForHeadings(build.report);
  if (!section) return 0;
  const int32_t top = build.headingTop.value_or(std::max(section->GetHeight() - size.cy, 0));
  build.headingTop = top;
  return ReportExpertInfo::RunCommand(std::make_unique<InsertTextObjectCommand>(
      build.document, *section, Rect{left, top, left + size.cx, top + size.cy}, heading,
      alignmentOfHeading(field.GetValueType())));
}

// In a form, what the user has placed stays, and new fields go below it.
int32_t takePlacedFields(ExpertBuild& build, const RDSection& details) {
  for (auto& section : details.GetArea()->GetSections())
    for (auto& object : section->GetObjects())
      if (const RDFieldDefinition* field = object->GetFieldDefinition())
        build.columns[field] = object->GetPosition().x;
  int32_t lowest = 0;
  for (auto& object : details.GetObjects())
    if (!object->IsDrawingObject()) lowest = std::max(lowest, object->GetContentRect().bottom);
  return lowest > 0 ? lowest + ExpertBuild::kGap : 0;
}

}  // namespace

Size MeasureSampleText(const RDReportDefinition& report, const RDFieldDefinition& field, uint32_t length) {
  constexpr Size kUnknown{1440, 1440};
  FieldType type = field.GetValueType();
  if (type == FieldType::Blob) return kUnknown;
  if (IsMemoType(type)) {
    type = FieldType::String;
    length = kLongestText;
  }
  if (type == FieldType::String) length = std::min(length, kLongestText);
  const NewObjectFontSlot slot =
      field.IsSummaryField() ? NewObjectFontSlot::SummaryField : NewObjectFontSlot::Field;
  const LogicalFont* font = GetNewObjectFont(*report.GetFontManager(), slot);
  const RDFieldFormat* format = RDDefaultFieldFormats::GetInstance().GetFormatForValueType(type);
  FLValueFormat sample;
  FLValueBox anywhere;
  if (!font || !format ||
      FLValue::FormatSampleForField(sample, type, length ? length : field.GetLength(),
                                    *lookOfNewObject(type).format.values(), *format->values(), anywhere))
    return kUnknown;
  const Advances& advances = font->GetAdvances();
  return {std::max(advances.width(sample.GetKeyText()), advances.width(longMoment(type, *format))),
          font->GetMetrics().height};
}

ErrorCode BuildStandardLayout(ExpertBuild& build) {
  constexpr uint32_t kLengthOfNothing = 6;
  FontManager& fonts = *build.report.GetFontManager();
  const LogicalFont* font = GetNewObjectFont(fonts, NewObjectFontSlot::Field);
  const LogicalFont* headingFont =
      fonts.GetFontForCharFormat({.mask = CFM_BOLD, .weight = kBoldFontWeight},
                                 *GetNewObjectFont(fonts, NewObjectFontSlot::FieldHeading));
  const auto& sections = build.report.GetDetailArea()->GetHeaderArea().GetSections();
  if (!font || !headingFont || sections.IsEmpty()) return QMSetError(error::memoryFull);
  const RDSection& details = *sections[sections.GetSize() - 1];

  // The style arranges the columns of most reports. In letters and forms they stay where they are put here.
  const bool hasColumns = !build.IsFor({ExpertKind::FormLetter, ExpertKind::Form});
  int32_t x = 0, y = build.IsFor({ExpertKind::Form}) ? takePlacedFields(build, details) : 0;
  for (const FieldReference& chosen : build.settings.fields) {
    const RDFieldDefinition* field = chosen.get();
    if (!field || field->GetValueType() == FieldType::Blob || build.placedFields.contains(field)) continue;
    const auto edited = build.editedHeadings.find(field);
    const std::string heading =
        edited == build.editedHeadings.end() ? field->GetColumnHeading() : edited->second;
    const uint32_t length = std::max(field->GetLength(), uint32_t(QMString::GetLength(heading)));
    Size size = MeasureSampleText(build.report, *field, length ? length : kLengthOfNothing);
    size.cx = std::max(size.cx, headingFont->GetAdvances().width(heading));
    if (!hasColumns && x > 0 && x + size.cx > details.GetWidth()) {
      x = 0;
      y += size.cy;
    }
    build.columns[field] = x;
    if (auto e = ReportExpertInfo::RunCommand(std::make_unique<InsertFieldCommand>(
            build.document, *field,
            FieldInsertion{
                .section = details, .rect = {x, y, x + size.cx, y + size.cy}, .font = font->GetKey()})))
      return e;
    if (hasColumns)
      if (auto e = insertHeading(build, *field, heading, x, {size.cx, headingFont->GetMetrics().height}))
        return e;
    x += size.cx + ExpertBuild::kGap;
  }
  return 0;
}

}  // namespace vr
