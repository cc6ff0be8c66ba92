// The records of objects, of the fields that they show, and of texts.
#include "engine/grids/object/grid_object.h"
#include "output/export/grid_api.h"
#include "output/export/layout/design_formats.h"
#include "output/export/layout/export_layout.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_field.h"
#include "report/formats/border.h"
#include "report/needs/automation.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/objects/subreport_object.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// Turns report objects, fields and texts into the records that export libraries read. For an
// object, describeObject fills what all kinds share and then hands over to describeKind, which
// picks the details by kind. Fields within texts come another way, through DescribeText and
// describeElement, and meet the field objects again in describeFieldObject. There describeField
// looks into fields_, so that a field shown in several places has a single record. Texts and lists
// are copied into arena_, so the pointers between records hold only until that is cleared.
constexpr ExportFieldKind kExportFieldKinds[] = {
    ExportFieldKind::Database,      // Database
    ExportFieldKind::Formula,       // Formula
    ExportFieldKind::Summary,       // Summary
    ExportFieldKind::Special,       // SpecialVar
    ExportFieldKind::GroupName,     // GroupName
    ExportFieldKind::Parameter,     // Parameter
    ExportFieldKind::Database,      // OlapDimension
    ExportFieldKind::Database,      // OlapGeneration
    ExportFieldKind::Database,      // OlapGridSummary
    ExportFieldKind::RunningTotal,  // RunningTotal
    ExportFieldKind::Database,      // SQLExpression
};
// describeField uses the number of a storage kind as index into the table, so the rows must stand
// in the order of FieldKind. The assertion notices a kind that was added without a row, but not a
// change of order.
static_assert(std::size(kExportFieldKinds) == kFieldKindCount);

// The operations named here are translated one by one. Any other keeps its number, so for those
// both enumerations have to agree.
ExportSummary exportSummary(VRSummaryType operation) {
  switch (operation) {
    case vrSTMaximum: return ExportSummary::Maximum;
    case vrSTMinimum: return ExportSummary::Minimum;
    case vrSTCount: return ExportSummary::Count;
    case vrSTSampleVariance: return ExportSummary::SampleVariance;
    case vrSTSampleStandardDeviation: return ExportSummary::SampleStandardDeviation;
    default: return ExportSummary(operation);
  }
}

ExportObjectKind exportKindOf(const RDReportObject& object) {
  using enum ExportObjectKind;
  constexpr struct {
    ObjectTrait trait;
    ExportObjectKind kind;
  } kKinds[] = {
      {ObjectTrait::Field, Field},
      {ObjectTrait::BlobField, BlobField},
      {ObjectTrait::Text, Text},
      {ObjectTrait::Line, Line},
      {ObjectTrait::Box, Box},
      {ObjectTrait::Ole, Ole},
      {ObjectTrait::Subreport, Subreport},
      {ObjectTrait::CrossTab | ObjectTrait::OlapGrid, Grid},
      {ObjectTrait::Chart, Chart},
      {ObjectTrait::Map, Map},
      {ObjectTrait::OlapGridSectionHeading, OlapHeading},
  };
  // The first matching row wins, which decides where an object has several traits. The row is read
  // without asking whether there was a match, so each object must have one of the traits above,
  // and a new sort of object needs a row first.
  return std::ranges::find_if(kKinds, [&](auto& row) { return object.kind().hasAny(row.trait); })->kind;
}

// Passes 0 to 5 and turns anything else into 0: 5 stays 5, while 6 and -1 both become 0.
uint16_t knownAlignment(int32_t alignment) {
  constexpr int32_t kLast = 5;
  return alignment < 0 || alignment > kLast ? uint16_t(0) : uint16_t(alignment);
}

}  // namespace

ExportValueType ExportTypeOf(FieldType type) {
  switch (type) {
    case FieldType::Time: return ExportValueType::Time;
    case FieldType::String: return ExportValueType::Text;
    case FieldType::TransientMemo:
    case FieldType::PersistentMemo: return ExportValueType::Memo;
    case FieldType::DateTime: return ExportValueType::DateTime;
    // Types without a case above are cast by number up to Date, so this rests on the order of
    // FieldType; later ones become Other.
    default: return type <= FieldType::Date ? ExportValueType(type) : ExportValueType::Other;
  }
}

RDFieldDefinition* ExportSource::GetField() const {
  // A field within a text comes with both its element and the text object, as describeElement sets
  // them. The element has to be asked first, or the answer would be about the text as a whole.
  if (element) return element->GetFieldDefinition();
  return object ? object->GetFieldDefinition() : nullptr;
}

const RDFieldFormat* ExportSource::GetFieldFormat() const {
  if (element) return &element->GetFieldFormat();
  return object ? object->GetFieldFormat() : nullptr;
}

const RDFontColour* ExportSource::GetFontColour() const {
  if (element) return &element->GetFontColour();
  return object ? object->GetFontColour() : nullptr;
}

// ---- Fields

const ExportFieldInfo* ExportLayout::describeField(const RDFieldDefinition* field) {
  if (!field) return nullptr;
  const ExportFieldInfo*& known = fields_[field];
  if (known) return known;
  auto& info = arena_.Make<ExportFieldInfo>();
  // Entered before the record is complete, since a summarized field leads back into this method,
  // which then finds this record instead of starting it again. That call may add entries to
  // fields_, and the reference is not used after it.
  known = &info;
  info.name = arena_.Text(field->GetFormulaName());
  info.heading = arena_.Text(field->GetColumnHeading());
  if (const FieldKind kind = field->GetStorageKind(); kind != FieldKind::None)
    info.kind = kExportFieldKinds[size_t(kind)];
  if (field->IsFormulaField()) {
    const auto& formula = static_cast<const RDFormulaFieldDefinition&>(*field);
    info.formula = arena_.Text(formula.GetFormulaText());
    info.syntax = uint16_t(formula.GetSyntax());
  }
  if (field->IsGroupNameField()) {
    const auto& name = static_cast<const RDGroupNameFieldDefinition&>(*field);
    // Only groups of the report itself are numbered, and from 1: group 0 is told as 1. For other
    // owners the number stays as in a new record.
    if (name.GetGroupKind() == GroupOwner::Report) info.groupNumber = uint16_t(name.GetGroupNumber() + 1);
  }
  if (field->IsSummaryField()) {
    const auto& summary = static_cast<const RDSummaryFieldDefinition&>(*field);
    info.summary = exportSummary(summary.GetSummaryOperation());
    info.summarized = describeField(summary.GetSummarizedField());
  }
  // The ranges of a parameter are written as a text.
  info.valueType = field->AllowsRangeValues() ? ExportValueType::Text : ExportTypeOf(field->GetValueType());
  info.length = field->GetLength();
  return &info;
}

const ExportFieldObject* ExportLayout::describeFieldObject(const ExportSource& source) {
  auto& record = make<ExportFieldObject>(source);
  const RDFieldDefinition* field = source.GetField();
  record.field = describeField(field);
  // The value type of the field picks the parts of the format to describe, so without a field
  // there is no format either.
  if (const RDFieldFormat* format = source.GetFieldFormat(); format && field)
    record.format = DescribeFieldFormat(arena_, *format, field->GetValueType());
  if (const RDFontColour* look = source.GetFontColour()) record.font = DescribeFont(arena_, *look);
  return &record;
}

// ---- Objects

ExportReportObjectInfo& ExportLayout::describeObject(RDReportObject& object) {
  auto& info = make<ExportReportObjectInfo>({.object = &object});
  objects_.emplace(&object, &info);
  const Point position = object.GetPosition();
  info.top = position.y;
  info.left = position.x;
  info.width = object.GetWidth();
  info.height = object.GetHeight();
  ExportObjectFormat& format = DescribeObjectFormat(arena_, *object.GetObjectFormat());
  if (object.IsTextObject())
    format.alignment.value = static_cast<const RDTextObject&>(object).GetHorAlignment();
  // Holds for all objects of a section that has a format event. An object without a section gets
  // false, and the test keeps its null pointer from being followed.
  format.changedByClient = object.GetSection() && hasFormatEvent(*object.GetSection());
  info.format = &format;
  info.border = DescribeBorder(arena_, *object.GetAdornment());
  info.kind = exportKindOf(object);
  info.details = describeKind(object, info.kind);
  if (settings_.isXml) info.xmlName = describeXmlTag(*object.GetXmlTag());
  info.name = arena_.Text(object.GetName());
  return info;
}

// Casts the object by its kind without a check, so the kind must come from exportKindOf for the
// same object. Readers need that kind too, to know what sort of record the details are.
const ExportRecord* ExportLayout::describeKind(RDReportObject& object, ExportObjectKind kind) {
  switch (kind) {
    case ExportObjectKind::Field:
    case ExportObjectKind::BlobField: return describeFieldObject({.object = &object});
    case ExportObjectKind::Text: return DescribeText(static_cast<RDTextObject&>(object));
    case ExportObjectKind::Line:
    case ExportObjectKind::Box: {
      auto& record = arena_.Make<ExportLineObject>();
      record.start = describePoint(object, object.GetSection());
      const RDSection* end = static_cast<const RDDrawingObject&>(object).GetEndSection();
      record.end = describePoint(object, end ? end : object.GetSection());
      return &record;
    }
    case ExportObjectKind::Subreport: {
      const auto& subreport = static_cast<const RDSubreportObject&>(object);
      // Without a definition there is nothing to describe, and the details stay null although the
      // kind is Subreport.
      if (!subreport.GetSubreportDefinition()) return nullptr;
      auto& record = make<ExportSubreportObject>({.object = &object});
      record.report = describeReport(*subreport.GetSubreportDocument(), "");
      record.onDemand = subreport.IsOnDemand();
      record.sharesVariables =
          subreport.GetSubreportDefinition()->GetFieldManager().AnyUsedFormulaHasFirstUsageFlag();
      return &record;
    }
    case ExportObjectKind::Grid: return describeGrid(static_cast<RDGridObject&>(object));
    // Kinds without details of their own get a bare record with its size, not null.
    default: return &arena_.Make<ExportRecord>();
  }
}

// One end of a line or box. Both ends have the object's own place, and differ in the section.
const ExportPoint* ExportLayout::describePoint(const RDReportObject& object, const RDSection* section) {
  auto& point = arena_.Make<ExportPoint>();
  point.section = uint32_t(object.GetReportDefinition()->GetSectionIndex(section));
  point.left = object.GetPosition().x;
  point.top = object.GetPosition().y;
  return &point;
}

// ---- Texts

const ExportTextInfo* ExportLayout::DescribeText(RDTextObject& text) {
  // Works from the inside out: elements and tab stops are gathered in vectors, and List copies the
  // pointers into the arena once their number is known. The vectors may go after that, as the
  // records lie elsewhere. An empty vector gives an empty list without an array.
  auto& info = make<ExportTextInfo>({.object = &text});
  std::vector<const ExportParagraph*> paragraphs;
  for (auto& paragraph : text.GetParagraphs()) {
    auto& record = arena_.Make<ExportParagraph>();
    const ParagraphFormat& format = paragraph->GetFormat();
    record.alignment = knownAlignment(format.alignment);
    record.leftIndent = format.leftIndent;
    record.rightIndent = format.rightIndent;
    record.firstLineIndent = format.firstLineIndent;
    std::vector<const ExportTextElement*> elements;
    for (auto& element : paragraph->GetElements()) elements.push_back(describeElement(text, *element));
    record.elements = arena_.List(elements);
    std::vector<const ExportTabStop*> tabStops;
    for (const RDTabStop& tab : format.tabStops) {
      auto& stop = arena_.Make<ExportTabStop>();
      stop.position = tab.position;
      stop.alignment = knownAlignment(int32_t(tab.alignment));
      tabStops.push_back(&stop);
    }
    record.tabStops = arena_.List(tabStops);
    paragraphs.push_back(&record);
  }
  info.paragraphs = arena_.List(paragraphs);
  info.suppressIfDuplicated = text.GetSuppressIfDuplicated();
  info.suppressBlankLines = text.suppressEmbeddedFieldBlankLines;
  return &info;
}

const ExportTextElement* ExportLayout::describeElement(RDTextObject& text, RDParagraphElement& element) {
  auto& record = arena_.Make<ExportTextElement>();
  if (element.IsFieldElement()) {
    record.isField = 1;
    // The source names the element besides the text, so the record is about this field. The font
    // goes into the field's record, and the font and text of this one stay unset.
    record.field = describeFieldObject({.object = &text, .element = static_cast<RDFieldElement*>(&element)});
  } else {
    record.font = DescribeFont(arena_, element.GetFontColour());
    record.text = arena_.Text(element.GetText());
  }
  return &record;
}

}  // namespace vr
