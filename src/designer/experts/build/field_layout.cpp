// The steps that place the chosen fields: in columns under headings, or in lines for letters and forms.
#include "automation/report/printer_settings.h"
#include "designer/experts/build/build_steps.h"
#include "framework/base/text.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "framework/print/printer.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/commands/formats/insert_field.h"
#include "report/commands/formats/new_field_object.h"
#include "report/commands/objects/insert_text.h"
#include "report/definition/column_arranger.h"
#include "report/definition/report_definition.h"
#include "report/fields/sample_length.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_field.h"
#include "report/fields/whole_numbers.h"
#include "report/formats/default_formats.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/text/line_width.h"
#include "report/text/text_object.h"
#include "values/format.h"
#include "values/long_value.h"

namespace vr {
namespace {

// It limits the measured width, not the text itself: LetLongTextsGrow lets longer ones wrap.
constexpr uint32_t kLongestText = 40;  // So many characters of a text get room on one line.

// Where a subreport has no page header, its fields have their headings in the report's.
RDSection* sectionForHeadings(const RDReportDefinition& report) {
  const RDAreaPair* pair = report.GetPageAreaPair();
  if (!pair) pair = report.GetReportAreaPair();
  const QMOwnerArray<RDSection>& sections = pair->GetHeaderArea().GetSections();
  // The last section of the header is the one nearest to the fields. With null, insertHeading
  // leaves the heading out and reports no failure.
  return sections.IsEmpty() ? nullptr : sections[sections.GetSize() - 1];
}

ErrorCode insertHeading(ExpertBuild& build, const RDFieldDefinition& field, const std::string& heading,
                        int32_t left, Size size) {
  const RDSection* section = sectionForHeadings(build.report);
  if (!section) return 0;
  const std::optional<ExpertBuild::Headings>& earlier = build.earlierHeadings;
  if (earlier) size.cy = earlier->height;
  // New headings join the line of the earlier ones. Otherwise they stand at the bottom of the
  // section: 220 high in a section of 500, they begin at 280. A section lower than the heading
  // gives 0 instead of a negative top.
  const int32_t top = earlier ? earlier->top : std::max(section->GetHeight() - size.cy, 0);
  RDReportObject* object = nullptr;
  if (auto e = InsertObject(
          build,
          InsertTextObjectCommand(build.document, *section, {left, top, left + size.cx, top + size.cy},
                                  heading, alignmentOfHeading(field.GetValueType())),
          object))
    return e;
  // Noted before the return below, so that PutHeadingsAboveColumns also finds headings that take
  // over no earlier font.
  build.headings.emplace_back(&field, object);
  if (!earlier || !earlier->font) return 0;
  auto& text = static_cast<RDTextObject&>(*object);
  text.SetTextFont(earlier->font);
  text.SetTextColour(earlier->colour);
  return 0;
}

// Totals stand below the fields that an earlier run has placed.
void findPlacedColumns(ExpertBuild& build, const RDArea& details) {
  // Takes in whatever fields the details show, also those that the user has placed. If a field
  // stands there twice, the later object counts.
  for (auto& section : details.GetSections())
    for (auto& object : section->GetObjects())
      if (const RDFieldDefinition* field = object->GetFieldDefinition())
        build.columns[field] = object->GetPosition().x;
}

// The total or the name of a group that this run has deleted. Both could still be chosen as columns.
bool hasLostGroup(const RDFieldDefinition& field) {
  // The field itself outlives its group, so the test is whether it still points to one: a total
  // for an area pair without the pair, or a group name without its condition field.
  if (const auto* total = dynamic_cast<const RDSummaryFieldDefinition*>(&field))
    return total->GetLocationKind() == SummaryLocation::AreaPair && !total->GetAreaPair();
  const auto* name = dynamic_cast<const RDGroupNameFieldDefinition*>(&field);
  return name && !name->GetConditionField();
}

// Where the lines of a letter or form begin. If the lowest object ends at 500, that is 740. Lines
// and boxes and the like do not count, and without other objects it is 0.
int32_t belowPlacedObjects(const RDSection& details) {
  int32_t lowest = 0;
  for (auto& object : details.GetObjects())
    if (!object->IsDrawingObject()) lowest = std::max(lowest, object->GetContentRect().bottom);
  return lowest > 0 ? lowest + ExpertBuild::kGap : 0;
}

}  // namespace

// Formats a sample value as a new field object would show it and measures that in the font of such
// objects. A length of 0 stands for the field's own sample length. Whatever cannot be formatted,
// or has no font or format, gets the square inch.
Size MeasureSampleText(const RDReportDefinition& report, const RDFieldDefinition& field, uint32_t length) {
  constexpr Size kUnknown{1440, 1440};  // a square inch
  FieldType type = field.GetValueType();
  if (type == FieldType::Blob) return kUnknown;
  if (IsMemoType(type)) {
    // A memo is measured as a text of the full 40 characters, whatever length was asked for.
    type = FieldType::String;
    length = kLongestText;
  }
  if (type == FieldType::String) length = std::min(length, kLongestText);
  const NewObjectFontSlot slot =
      field.IsSummaryField() ? NewObjectFontSlot::SummaryField : NewObjectFontSlot::Field;
  const LogicalFont* font = GetNewObjectFont(*report.GetFontManager(), slot);
  const RDFieldFormat* format = RDDefaultFieldFormats::GetInstance().GetFormatForValueType(
      type == FieldType::Number ? formatTypeOf(field) : type);
  FLValueFormat sample;
  FLValueBox anywhere;
  if (!font || !format ||
      FLValue::FormatSampleForField(sample, type, length ? length : sampleLengthOf(field),
                                    *lookOfNewObject(type).format.values(), *format->values(), anywhere))
    return kUnknown;
  const Advances& advances = font->GetAdvances();
  // The sample may be narrower than a long value of the same type, so the wider of the two
  // decides. The height is that of one line.
  return {std::max(advances.width(sample.GetKeyText()),
                   FLValue::WidthOfLongValue(type, *format->values(), advances)),
          font->GetMetrics().height};
}

// Call it when the field's object is in the section, as it looks for the object there and does
// nothing without one. A length of 41 is 40 characters and the end, which still fit; from 42 on
// the object may grow.
void LetLongTextsGrow(const RDSection& details, const RDFieldDefinition& field) {
  constexpr uint32_t kEnd = 1;  // The length of a database's text counts one for its end.
  if (IsStringOrMemoType(field.GetValueType()) && sampleLengthOf(field) > kLongestText + kEnd)
    if (RDFieldObject* object = details.FindFieldObject(field)) object->SetCanGrow(true);
}

ErrorCode BuildStandardLayout(ExpertBuild& build) {
  constexpr uint32_t kLengthOfNothing = 6;  // of a field without a heading and a length
  FontManager& fonts = *build.report.GetFontManager();
  const LogicalFont* font = GetNewObjectFont(fonts, NewObjectFontSlot::Field);
  const LogicalFont* headingFont = GetNewObjectFont(fonts, NewObjectFontSlot::FieldHeading);
  // This bold font serves for measuring: the width and height of the headings come from it, but it
  // is not handed to insertHeading.
  if (headingFont)
    headingFont = fonts.GetFontForCharFormat({.mask = CFM_BOLD, .weight = kBoldFontWeight}, *headingFont);
  const auto& sections = build.report.GetDetailArea()->GetHeaderArea().GetSections();
  if (!font || !headingFont || sections.IsEmpty()) return QMSetError(error::memoryFull);
  const RDSection& details = *sections[sections.GetSize() - 1];

  const bool hasColumns = build.HasColumns();
  // Columns share one line at the top, so y stays 0 for them. In letters and forms the new fields
  // begin below what is already there.
  int32_t x = 0, y = hasColumns ? 0 : belowPlacedObjects(details);
  // Comes before the loop, whose own entries then replace those of fields that it places anew.
  findPlacedColumns(build, *details.GetArea());
  for (const FieldReference& chosen : build.settings.fields) {
    const RDFieldDefinition* field = chosen.get();
    // Fields in placedFields were kept by RemovePreviousExpertObjects; without this test they
    // would appear twice.
    if (!field || field->GetValueType() == FieldType::Blob || build.placedFields.contains(field) ||
        hasLostGroup(*field))
      continue;
    const auto edited = build.editedHeadings.find(field);
    const std::string heading =
        edited == build.editedHeadings.end() ? field->GetColumnHeading() : edited->second;
    // A text gets room for at least as many characters as its heading has: 10 characters under a
    // heading of 14 are measured as 14. If both are 0, it is 6.
    const uint32_t length = std::max(sampleLengthOf(*field), uint32_t(QMString::GetLength(heading)));
    Size size = MeasureSampleText(build.report, *field, length ? length : kLengthOfNothing);
    // The heading is also measured itself, since a number or date ignores the length and may be
    // narrower than its heading.
    size.cx = std::max(size.cx, widthOfLine(heading, *headingFont));
    // Begins a new line if the field would pass the right edge: at 9000, a field of 1500 does not
    // fit a width of 10000. With x at 0 there is no break, as a field wider than the section would
    // fit no better on the next line.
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
    // After the insertion, since it needs the object.
    LetLongTextsGrow(details, *field);
    if (hasColumns)
      if (auto e = insertHeading(build, *field, heading, x, {size.cx, headingFont->GetMetrics().height}))
        return e;
    x += size.cx + ExpertBuild::kGap;
  }
  return 0;
}

ErrorCode TurnCrowdedPage(ExpertBuild& build) {
  const RDReportDefinition& report = build.report;
  const ExpertReportSnapshot* earlier = build.settings.snapshot.get();
  // Without more fields than before, the page stays as the user has it.
  if (earlier && build.settings.fields.size() <= earlier->fields.size()) return 0;
  // Without a printer the paper is 0 by 0, which the test below takes like a square or a landscape
  // page: nothing is turned.
  Printer* printer = report.GetPrinter();
  const Size paper = printer ? printer->GetPaperSize() : Size{};
  if (!build.HasColumns() || report.settings.kind != ReportKind::Columnar || report.GetParentDefinition() ||
      paper.cx >= paper.cy)
    return 0;
  // The arranger finds lines of objects only by the guidelines on which they hang.
  for (RDSection* section : report.GetSections())
    section->AttachObjectsToGuidelines({.fill = true, .refit = true});
  if (!ColumnArranger(build.document).IsCrowded()) return 0;
  return ChangePrinterSettings(build.document, [](DEVMODE& settings) {
    settings.orientation = DMORIENT_LANDSCAPE;
    // A printer driver heeds a member of DEVMODE if its bit is set here; without this the new
    // orientation would be ignored.
    settings.fields |= DM_ORIENTATION;
  });
}

// Runs after the style, which may have moved or narrowed the columns since insertHeading placed
// the headings. With a page header there is nothing to do.
ErrorCode PutHeadingsAboveColumns(ExpertBuild& build) {
  if (build.report.GetPageAreaPair()) return 0;
  for (auto& [field, heading] : build.headings) {
    const RDReportObject* column = build.report.GetDetailArea()->FindFieldObject(*field);
    Rect rect = heading->GetContentRect();
    if (!column) continue;
    // Left and width come from the column, top and bottom stay: over a column at 1680 that is 1200
    // wide, the heading goes from 1680 to 2880.
    rect.left = column->GetPosition().x;
    rect.right = rect.left + column->GetWidth();
    if (auto e = MoveObject(build.report, *heading, rect)) return e;
  }
  return 0;
}

}  // namespace vr
