/*
 * Gives a report random looks, most of them decided by formulas that are attached to its sections
 * and objects. The formulas are added to the report's field manager, and the sections and formats
 * then refer to them. For an object, the current format is copied, changed and set again, and the
 * answer of the setter is checked. One entry point mixes many looks and adds sections of its own,
 * while the others hide parts, colour one field or attach a single condition. All choices are
 * drawn from the caller's source of chance, so the order of the draws is part of the result.
 */
#include "random_looks.h"

#include "framework/draw/font_manager.h"
#include "orders/report_parts.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/formats/border.h"
#include "report/formats/default_formats.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/text/field_element.h"
#include "report/text/paragraph.h"
#include "report/text/text_object.h"
#include "support/test_report.h"

namespace vr {
namespace random_looks {

// A section option together with the condition that switches it, so that the two are drawn as a
// pair.
struct Decision {
  SectionOption option;
  const char* formula;
};
constexpr Decision kDecisions[] = {
    {SectionOption::NewPageAfter, "RecordNumber mod 9 = 0"},
    {SectionOption::NewPageBefore, "{sales.pieces} = 7"},
    {SectionOption::KeepTogether, "{sales.pieces} > 5"},
    {SectionOption::ResetPageNumberAfter, "{sales.pieces} = 3"},
    {SectionOption::PrintAtBottomOfPage, "{sales.pieces} = 8"},
    {SectionOption::SuppressIfBlank, "{sales.pieces} < 5"},
};
// Some of these depend on more than their record: on the pages, on the neighbouring records, or,
// with "seen", on how often the formula has run before.
constexpr const char* kShownInTexts[] = {
    "{sales.note}",
    "{sales.price}",
    "{sales.html}",
    "PageNumber",
    "\"of \" + ToText (TotalPageCount, 0)",
    "WhilePrintingRecords; NumberVar seen := seen + 1; seen",
    "Previous ({sales.id})",
    "Next ({sales.pieces})",
    "if OnFirstRecord then \"first\" else if OnLastRecord then \"last\""};

// The new formula comes back through "made", so the call has to succeed before its text can be
// set. Callers get a reference and no ownership.
RDFormulaFieldDefinition& formula(RDReportDefinition& report, std::string name, const char* text,
                                  const FormulaRole& role = {}) {
  RDFormulaFieldDefinition* made = nullptr;
  must(report.GetFieldManager().AddFormulaField(std::move(name), role, made));
  made->SetFormulaText(text);
  return *made;
}

// The attribute tells what type of value the formula yields: kFlagAttribute for a condition,
// kNumberAttribute for a size. All these formulas share one name, so they are known by the pointer
// and not by the name.
RDFormulaFieldDefinition* attributeFormula(RDReportDefinition& report, const char* text, int32_t attribute) {
  return &formula(report, std::string(kUnnamedFormula), text, {FLFormulaKind::Format, attribute});
}

// A value that may change its type, and a size that follows from it.
void addMoment(RDReportDefinition& report, RDSection& section) {
  RDFieldDefinition& moment = formula(report, "Moment", "{sales.sent}");
  const FontRef font = report.GetFontManager()->GetFont({.face = "Arial", .size = 180});
  auto field = std::make_unique<RDFieldObject>(
      &section, &moment, font.get(), Color{}, nullptr, nullptr,
      RDDefaultFieldFormats::GetInstance().GetFormatForValueType(FieldType::DateTime));
  RDFontColour look = *field->GetFontColour();
  // The role names the moment as its field, as the formula asks for CurrentFieldValue. A value on
  // the 11th gives 11 mod 2 = 1 and so size 6, while one on the 12th keeps the size of the font.
  look.SetFormula(FontAttribute::Size,
                  &formula(report, std::string(kUnnamedFormula),
                           "if Day (CurrentFieldValue) mod 2 = 1 then 6 else DefaultAttribute",
                           {FLFormulaKind::Format, kNumberAttribute, FormulaName::FontSize, &moment}));
  // The look is set before the field is moved into the report, since the pointer here is empty
  // afterwards.
  must(field->SetFontColour(look));
  section.SetHeight(kLine);
  InsertObject(report, std::move(field), section, {0, 0, 2500, kLine});
}

// Columns whose looks, or whether they are seen, follow from their record.
void decideAboutFields(RDReportDefinition& report, Chance& chance) {
  for (const auto& object : report.GetSection(AreaKind::Detail)->GetObjects()) {
    auto* field = dynamic_cast<RDFieldObject*>(object.get());
    // Formula fields are left alone, and so are objects that are no fields, for which the cast
    // gives null.
    if (!field || !field->GetFieldDefinition()->IsDatabaseField()) continue;
    if (chance.oneIn(6)) {
      // Works on a copy, so the field changes only with SetObjectFormat.
      RDReportObjectFormat format = *field->GetObjectFormat();
      // With the last condition, the names Bo, Bo, Al show the first Bo and Al, and hide the
      // second Bo.
      constexpr const char* kHidden[] = {"{sales.pieces} > 6", "PageNumber mod 2 = 0", "OnFirstRecord",
                                         "{sales.name} = Previous ({sales.name})"};
      format.SetFormula(ObjectAttribute::Suppress,
                        attributeFormula(report, chance.any(kHidden), kFlagAttribute));
      must(field->SetObjectFormat(format));
    }
    // Only numbers are compared with the limit, which is given as text. A 6 is highlighted and a 5
    // is not.
    if (IsNumericType(field->GetFieldDefinition()->GetValueType()) && chance.oneIn(3))
      must(field->SetHighlightingConditions({{.comparison = HighlightComparison::Greater,
                                              .value1 = "5",
                                              .border = 2,
                                              .fontColour = Color{0x0000FF},
                                              .backColour = Color{0x00FFFF}}}));
    if (chance.oneIn(6)) {
      RDFontColour look = *field->GetFontColour();
      look.SetFormula(
          FontAttribute::Size,
          attributeFormula(report, "if {sales.pieces} > 5 then 6 else DefaultAttribute", kNumberAttribute));
      must(field->SetFontColour(look));
    }
  }
}

// A text between other texts, which grows with its fields.
void addTextWithFields(RDReportDefinition& report, RDSection& section, Chance& chance) {
  auto text = std::make_unique<RDTextObject>(&section);
  const FontRef font = report.GetFontManager()->GetFont({.face = "Arial", .size = 180});
  RDParagraph& paragraph = text->AddParagraph(std::make_unique<RDParagraph>(text.get()));
  // The count is drawn once, before the loop, and is 1 to 3. Two fields give "Shows ", a field, "
  // and ", a field.
  for (uint32_t i = 0, fields = 1 + chance.below(3); i < fields; ++i) {
    paragraph.AddElement(makeRef<RDTextElement>(i ? " and " : "Shows ", font.get(), Color{}));
    // The numbers start at 0 in each text, so the names differ only within one text.
    // addRandomLooks makes at most one such text in a call.
    RDFieldDefinition& field = formula(report, "In text " + std::to_string(i), chance.any(kShownInTexts));
    paragraph.AddElement(makeRef<RDFieldElement>(field, font));
  }
  // Comes after the last AddElement, so that the index covers all the fields.
  text->RebuildFieldIndex();
  RDReportObjectFormat format = *text->GetObjectFormat();
  // The object starts one line high, but its fields may need more than that.
  format.edit().canGrow = true;
  must(text->SetObjectFormat(format));
  section.SetHeight(kLine);
  InsertObject(report, std::move(text), section, {0, 0, 4000, kLine});
}

// Lines, backgrounds and shadows take room around an object, and may go over pages.
void frameObjects(RDReportDefinition& report, Chance& chance) {
  constexpr VRLineStyle kStyles[] = {vrLSNoLine, vrLSSingleLine, vrLSDoubleLine, vrLSDashLine, vrLSDotLine};
  constexpr int32_t kWidths[] = {10, 20, 60};
  for (RDSection* section : report.GetSections())
    for (const auto& object : section->GetObjects()) {
      // Drawing objects are passed over before the draw, so they use up no chance.
      if (object->IsDrawingObject() || !chance.oneIn(6)) continue;
      RDAdornmentType border = *object->GetAdornment();
      RDAdornmentTypeInstance& values = border.edit();
      // The common style goes in first, and the top and left lines may then differ from it.
      values.SetLineStyles(chance.any(kStyles));
      if (chance.oneIn(2)) values.topLineStyle = chance.any(kStyles);
      if (chance.oneIn(2)) values.leftLineStyle = chance.any(kStyles);
      values.lineWidth = chance.any(kWidths);
      values.dropShadow = chance.oneIn(4);
      values.tightHorizontal = chance.oneIn(4);
      if (chance.oneIn(2)) values.backColour = Color{0xF0F0C0};
      must(object->SetAdornment(border));
      RDReportObjectFormat format = *object->GetObjectFormat();
      // Both flags are drawn on their own, so each combination of them can occur.
      format.edit().notClosedAtPageBreak = chance.oneIn(2);
      format.edit().keepTogether = chance.oneIn(2);
      // Formulas have the words by which records are known, so these stay whole.
      const RDFieldDefinition* field = object->GetFieldDefinition();
      if ((object->IsTextObject() || (field && field->IsDatabaseField())) && chance.oneIn(3))
        format.edit().rotation = chance.oneIn(2) ? 90 : 270;
      must(object->SetObjectFormat(format));
    }
}

}  // namespace random_looks

// The formula is added to the section's own report, so the section has to belong to one already.
// The option changes in place, with no copy to set again.
void decideByFormula(RDSection& section, SectionOption option, const char* formula) {
  section.GetDesignOptions().SetFormula(
      option, random_looks::attributeFormula(*section.GetReportDefinition(), formula, kFlagAttribute));
}

// At least one field has to lie outside the page areas, because the draw picks from the list of
// them.
void colourByTotal(RDReportDefinition& report, const std::string& total, Chance& chance) {
  std::vector<RDFieldObject*> fields;
  for (RDSection* section : report.GetSections())
    if (section->GetAreaKind() != AreaKind::Page)
      for (const auto& object : section->GetObjects())
        if (auto* field = dynamic_cast<RDFieldObject*>(object.get())) fields.push_back(field);
  RDFieldObject& field = *fields[chance.below(fields.size())];
  RDFontColour look = *field.GetFontColour();
  // The total is put in as it stands: "Sum ({sales.pieces})" gives "if Sum ({sales.pieces}) > 9
  // then Red else DefaultAttribute".
  const std::string formula = "if " + total + " > 9 then Red else DefaultAttribute";
  constexpr int32_t kColourAttribute = 1;
  look.SetFormula(FontAttribute::Colour,
                  &random_looks::formula(report, std::string(kUnnamedFormula), formula.c_str(),
                                         {FLFormulaKind::Format, kColourAttribute, FormulaName::FontColor}));
  must(field.SetFontColour(look));
}

// Makes one to four rounds. Each draws a section and a condition, and attaches the condition
// either to the section or to one of its objects. A later round may come back to the same section
// or object.
std::string hideRandomly(RDReportDefinition& report, Chance& chance) {
  // The last two share the variable "hidden": one raises it each time it runs and is true at every
  // third run, the other only reads it. What they hide therefore depends on which formulas run,
  // and in what order. They have to stay at the end, where the draw below looks for them.
  constexpr const char* kConditions[] = {
      "{sales.pieces} > 6",
      "IsNull ({sales.stock})",
      "{sales.name} = Previous ({sales.name})",
      "{sales.name} = Next ({sales.name})",
      "{sales.id} = Maximum ({sales.id})",
      "Sum ({sales.pieces}) > 50",
      "OnFirstRecord",
      "OnLastRecord",
      "RecordNumber mod 3 = 0",
      "GroupNumber mod 2 = 0",
      "WhilePrintingRecords; NumberVar hidden := hidden + 1; hidden mod 3 = 0",
      "WhilePrintingRecords; NumberVar hidden; hidden > 4"};
  // The others hide nothing, but what they count may decide what is hidden.
  constexpr SectionOption kOptions[] = {SectionOption::Suppress, SectionOption::Suppress,
                                        SectionOption::SuppressIfBlank, SectionOption::ResetPageNumberAfter,
                                        SectionOption::NewPageAfter};
  std::vector<RDSection*> body;
  for (RDSection* section : report.GetSections())
    if (section->GetAreaKind() != AreaKind::Page) body.push_back(section);
  std::string all;
  for (uint32_t left = 1 + chance.below(4); left; --left) {
    RDSection& section = *body[chance.below(body.size())];
    constexpr size_t kCount = std::size(kConditions), kCounting = 2;  // the last ones
    // Half of the draws take one of the last two, at 12 - 1 - 0 = 11 or 12 - 1 - 1 = 10, and the
    // others take any of the 12. A counting condition so comes up in 1/2 + 1/2 * 2/12 = 7/12 of
    // the rounds.
    const char* const condition =
        kConditions[chance.oneIn(2) ? kCount - 1 - chance.below(kCounting) : chance.below(kCount)];
    // Noted before it is known where the condition goes, so one that falls on a drawing object is
    // in the list too.
    all += std::string(condition) + "\n";
    const auto& objects = section.GetObjects();
    // An empty section has no object to draw, so its condition goes to the section itself.
    if (objects.IsEmpty() || chance.oneIn(2)) {
      decideByFormula(section, chance.any(kOptions), condition);
      // This belongs to the area, so it concerns the other sections of that area as well.
      if (chance.oneIn(4)) section.GetArea()->GetOptions().edit().hideForDrillDown = true;
      if (chance.oneIn(4)) section.GetDesignOptions().edit().suppressIfBlank = true;
      continue;
    }
    RDReportObject& object = *objects[int32_t(chance.below(size_t(objects.GetSize())))];
    if (object.IsDrawingObject()) continue;  // XML has no lines, and runs no conditions of theirs.
    RDReportObjectFormat format = *object.GetObjectFormat();
    // KeepTogether hides nothing, but lets a condition run for this object as well.
    format.SetFormula(chance.oneIn(3) ? ObjectAttribute::KeepTogether : ObjectAttribute::Suppress,
                      random_looks::attributeFormula(report, condition, kFlagAttribute));
    must(object.SetObjectFormat(format));
  }
  return all;
}

// The order matters. Fields and sections get their decisions before new sections are added, so
// these concern only what the report had before. Frames come last and may also go around the new
// objects.
void addRandomLooks(RDReportDefinition& report, Chance& chance) {
  using namespace random_looks;
  decideAboutFields(report, chance);
  std::vector<RDSection*> body;
  for (RDSection* section : report.GetSections())
    if (section->GetAreaKind() != AreaKind::Page && section->GetAreaKind() != AreaKind::Report)
      body.push_back(section);
  // Makes no, one or two decisions. Two of them may fall on the same section.
  for (uint32_t left = chance.below(3); left; --left) {
    const auto& [option, text] = chance.any(kDecisions);
    decideByFormula(*body[chance.below(body.size())], option, text);
  }
  if (chance.oneIn(6)) {
    report.settings.kind = ReportKind::MultipleColumns;
    // Replaces the whole layout, so what is not named here goes back to its default.
    report.settings.layout = {.width = 5000,
                              .horizontalGap = 200,
                              .printingDirection = int32_t(chance.below(2)),
                              .formatGroups = chance.oneIn(3)};
  }
  const auto addSection = [&]() -> RDSection& {
    RDArea& area = report.GetDetailArea()->GetHeaderArea();
    // The number of sections is the index of the new one, which puts it behind the others: after
    // one section it gets index 1. The first section serves as the maker, so the area must have
    // one.
    return report.InsertSection(area.GetSections()[0]->CreateSection(uint16_t(area.GetSections().GetSize())));
  };
  if (chance.oneIn(6)) addMoment(report, addSection());
  if (chance.oneIn(2)) addTextWithFields(report, addSection(), chance);
  // Framing draws from a source of its own, so the number of objects in the report does not change
  // what the caller draws next.
  if (Chance own = chance.apart(); own.oneIn(2)) frameObjects(report, own);
}

}  // namespace vr
