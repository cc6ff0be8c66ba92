/*
 * Builds the format sheets for field objects, for fields within a text and for default formats,
 * and turns what was edited into changes. A sheet keeps a sample from before and one that its
 * pages edit; comparing the two tells what the user meant. Field objects get commands, a field in
 * a text is replaced within that text, and default formats are written straight to their target.
 * AddFieldChanges carries the same differences over to another field, whose other settings stay.
 * Its helpers also heed what was chosen again without a new value, since the other field may
 * differ there.
 */
#include "designer/format/field_sheets.h"

#include "designer/format/text/changed_look.h"
#include "designer/format/text/font_pages.h"
#include "designer/format/text/paragraph_page.h"
#include "designer/format/values/boolean_page.h"
#include "designer/format/values/format_styles.h"
#include "designer/format/values/number_style_page.h"
#include "framework/options/designer_options.h"
#include "report/bands/section.h"
#include "report/commands/formats/font_commands.h"
#include "report/commands/formats/look_commands.h"
#include "report/commands/text/text_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/formats/default_formats.h"
#include "report/objects/field_object.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// The pointers in the table need one common type, and make_unique<Page> itself would return a
// different one for each page.
template <class Page>
std::unique_ptr<VFormatPage> newPage() {
  return std::make_unique<Page>();
}
struct ValuePage {
  bool (*isFor)(FieldType);
  std::unique_ptr<VFormatPage> (*make)();
};
// The first entry that accepts the type wins. A type that none accepts, such as a string, gets no
// value page.
constexpr ValuePage kValuePages[] = {
    {[](FieldType type) { return type == FieldType::Boolean; }, newPage<VBooleanFormatPage>},
    {IsNumericType, newPage<VNumberFieldFormatStylePage>},
    {IsMomentType, newPage<VDateTimeFieldFormatStylePage>},
};

// The sheet edits these copies, and the formats passed in stay as they are. The field format is
// always set here, which Apply relies on.
FormatSample defaultSample(FontManager& fonts, FieldType type, const DefaultFormats& formats) {
  constexpr uint32_t kLength = 10;
  FormatSample sample{.object = formats.object,
                      .border = formats.border,
                      .fontColour = RDFontColour(GetNewObjectFont(fonts, NewObjectFontSlot::Field)),
                      .field = formats.field,
                      .valueType = type,
                      .length = kLength};
  return sample;
}

// Gives a field's format what was changed, or chosen again, in the members that texts have too.
void takeTextChanges(RDFieldFormat& format, const FormatSample& before, const FormatSample& now) {
  using Text = RDStringFieldFormatInstance;
  // Say the sample had 0 lines and still has 0, but the user entered it again: isChosen is then
  // true, and a field with 3 lines gets 0. Without the flag it would keep its 3.
  const auto take = [](auto& part, auto member, const auto& was, const auto& is, bool isChosen = false) {
    if (was != is || isChosen) part.edit().*member = is;
  };
  const ParagraphFormat& is = now.paragraph;
  // The bits count here only for a text. For a field's sample, takeFieldChanges has already used
  // them on the whole part of the format.
  take(format.common, &RDCommonFieldFormatInstance::suppressIfDuplicated, before.suppressIfDuplicated,
       now.suppressIfDuplicated,
       now.isTextObject &&
           FormatSample::Chosen::has(now.chosen.common, CommonAttribute::SuppressIfDuplicated));
  take(format.string, &Text::maxNumberOfLines, before.maxNumberOfLines, now.maxNumberOfLines,
       now.isTextObject && FormatSample::Chosen::has(now.chosen.string, StringAttribute::MaxNumberOfLines));
  take(format.string, &Text::characterSpacing, before.characterSpacing, now.characterSpacing,
       now.chosen.characterSpacing);
  const auto takeIndent = [&](Indent which, auto member) {
    if (IsIndentMeant(before, now, which)) format.string.edit().*member = is.indent(which);
  };
  takeIndent(Indent::FirstLine, &Text::firstLineIndent);
  takeIndent(Indent::Left, &Text::leftIndent);
  takeIndent(Indent::Right, &Text::rightIndent);
  // Number and type are copied together or not at all, since one field's number could mean
  // something else with another's type.
  if (!IsLineSpacingMeant(before, now)) return;
  format.string.edit().lineSpacing = is.lineSpacing;
  format.string.edit().lineSpacingType = is.lineSpacingType;
}

// The field's format, with what the pages for fonts and paragraphs have changed.
RDFieldFormat editedFormat(const FormatSample& before, const FormatSample& now) {
  // The pages for values have edited this format directly, so only the members that the sample
  // keeps beside it are still to be added. The sample must have a field format.
  RDFieldFormat format = *now.field;
  takeTextChanges(format, before, now);
  return format;
}

// Decimals and rounding belong together: with one alone, another field would show zeros or other digits.
bool takeAmountChanges(RDNumericFieldFormat& format, const RDNumericFieldFormat& before,
                       const RDNumericFieldFormat& now, const FormatSample::Chosen& chosenParts) {
  uint32_t chosen = chosenParts.amount;
  constexpr uint32_t kPrecision =
      1u << int(NumericAttribute::DecimalPlaces) | 1u << int(NumericAttribute::RoundingType);
  // If only the decimals go from 2 to 0, both bits are set, and the rounding is taken along
  // although it did not change.
  if (chosen & kPrecision || now->decimalPlaces != before->decimalPlaces ||
      now->roundingType != before->roundingType)
    chosen |= kPrecision;
  bool changed = takeChanges(format, before, now, chosen);
  const auto take = [&](auto member, bool isChosen) {  // what is no attribute
    if (!isChosen && (*now).*member == (*before).*member) return;
    // A value that the field has already is not counted as a change. The answer matters to
    // takeValueChanges, which uses it to decide whether the field still follows the system.
    if ((*now).*member == (*format).*member) return;
    format.edit().*member = (*now).*member;
    changed = true;
  };
  take(&RDNumericFieldFormatInstance::accountingFormat, chosenParts.accounting);
  take(&RDNumericFieldFormatInstance::zeroValueString, chosenParts.zeroText);
  return changed;
}

// How the field's value is shown. A ready-made style is taken as a whole, and so is what the system has.
void takeValueChanges(RDFieldFormat& format, const FormatSample& before, const FormatSample& now) {
  const RDFieldFormat &was = *before.field, &is = *now.field;
  const FormatSample::Chosen& chosen = now.chosen;
  const FieldType type = now.valueType;
  const bool followsSystem = is.common->useSystemDefaults;
  // The system's format counts as chosen when it was switched on just now, or when it was on
  // already and was picked again.
  const bool isSystemChosen =
      followsSystem && (!was.common->useSystemDefaults ||
                        FormatSample::Chosen::has(chosen.date, DateAttribute::WindowsDefaultType));
  if (chosen.valueStyle || isSystemChosen) {
    const StyledParts parts{type};
    // A style that removes formulas of the edited field does so only after the user has agreed; then this
    // field loses its formulas too. Otherwise it keeps them.
    if (parts.HasFormulas(was) && !parts.HasFormulas(is)) return parts.Copy(is, format);
    // There is no return here: single values that were changed after the style was picked are laid
    // over it below.
    parts.CopyValues(is, format);
  }
  // What these steps report is gathered in `changed`. It covers only values that the system's
  // formats could overwrite, not the rest of the field's format.
  bool changed = takeAmountChanges(amountOf(format, type), amountOf(was, type), amountOf(is, type), chosen);
  changed |= takeChanges(format.date, was.date, is.date, chosen.date);
  changed |= takeChanges(format.time, was.time, is.time, chosen.time);
  changed |= takeChanges(format.dateTime, was.dateTime, is.dateTime, chosen.dateTime);
  // There is nothing to release if the edited field follows the system now, or if this field does
  // not follow it anyway.
  if (followsSystem || !format.common->useSystemDefaults) return;
  // A format that still followed the system would lose the changes when the system's formats are applied
  // again.
  RDFieldFormat system = format;
  // The defaults are tried on a copy. If the user has set 3 decimals and the system has 2, the
  // copy differs from the format, and the field stops following the system. If both come out
  // alike, it may go on following. When the edited field itself was taken off the system's format,
  // this one is too, whatever the copy shows.
  RDDefaultFieldFormats::GetInstance().ApplySystemDefaults(system, type);
  if (was.common->useSystemDefaults || (changed && !isSameFormat(system, format)))
    format.common.edit().useSystemDefaults = false;
}

// A sample of a text has no format for fields. What the pages for paragraphs have changed comes last, as the
// sample's format lacks it.
void takeFieldChanges(RDFieldFormat& format, const FormatSample& before, const FormatSample& now) {
  // With a text on either side there are no two field formats to compare, and only the members
  // that texts share are taken.
  if (before.field && now.field) {
    const RDFieldFormat &was = *before.field, &is = *now.field;
    takeValueChanges(format, before, now);
    takeChanges(format.common, was.common, is.common, now.chosen.common);
    takeChanges(format.boolean, was.boolean, is.boolean, now.chosen.boolean);
    takeChanges(format.string, was.string, is.string, now.chosen.string);
  }
  takeTextChanges(format, before, now);
}

// All objects that show the same name of a group look alike. That of a cross-tab's group stands in the grid.
void addValueFormat(const RDFieldObject& object, const RDFieldFormat& format, FormatCommands& commands) {
  // The object must belong to a report, as the commands need its document.
  const RDReportDefinition& report = *object.GetReportDefinition();
  const auto add = [&](const RDReportObject& one) {
    commands.push_back(std::make_unique<ChangeFieldFormatCommand>(*report.GetDocument(), one, format));
  };
  add(object);
  const RDFieldDefinition* field = object.GetFieldDefinition();
  // For any other field the one command is enough. If three objects in the sections show the same
  // group name, there are three commands, one for each.
  if (!field || !field->IsGroupNameField()) return;
  for (const RDSection* section : report.GetSections())
    for (const auto& other : section->GetObjects())
      if (other.get() != &object && other->IsFieldObject() && other->GetFieldDefinition() == field)
        add(*other);
}

// Font and colour are made equal in a copy first, so whatever still differs must be a formula.
bool hasSameFormulas(const RDFontColour& one, const RDFontColour& other) {
  RDFontColour alike = one;
  alike.SetFont(other.GetFont());
  alike.SetColour(other.GetColour());
  return isSameFormat(alike, other);
}

// The field is found by identity and not by its definition, since a text may contain the same
// field twice. Embeds are counted from 1, and the range covers the characters that stand for the
// element.
std::optional<TextRange> placeOf(const RDFieldElement& field, const RDRichTextDocument& text) {
  for (int32_t number = 1; number <= text.GetEmbedCount(); ++number)
    if (const RDRichTextDocument::Embed embed = text.GetEmbedAt(number); embed.element == &field)
      return TextRange{embed.offset, embed.offset + RDFieldElement::kCharacters};
  return {};
}

}  // namespace

// ---- What they share

void VFieldFormatPropertySheet::AddFontPage(FontManager& fonts) {
  // The sheet's member owns the page, and Add gets only a reference, so the page must stay alive
  // while the sheet uses it.
  fontPage_ = std::make_unique<VTextFontPage>(fonts);
  Add(*fontPage_, FormatTab::Font);
}

// Without a width, as for a field within a text, the page has no line to measure against.
void VFieldFormatPropertySheet::AddParagraphPage(std::optional<int32_t> lineWidth) {
  if (!IsStringOrMemoType(GetSample().valueType)) return;
  paragraphPage_ = std::make_unique<VParagraphFormatPage>(lineWidth);
  Add(*paragraphPage_, FormatTab::Paragraph);
}

void VFieldFormatPropertySheet::AddValuePage() {
  const auto page = std::ranges::find_if(
      kValuePages, [&](const ValuePage& one) { return one.isFor(GetSample().valueType); });
  if (page == std::end(kValuePages)) return;
  valuePage_ = page->make();
  Add(*valuePage_, FormatTab::Value);
}

// ---- Field objects

VFieldObjectPropertySheet::VFieldObjectPropertySheet(CWnd* parent, RDFieldObject& object, FormatTab start,
                                                     SelectedValues values)
    : VFieldFormatPropertySheet(parent, &object, MakeObjectSample(object), formulasOf(object), start) {
  Add(common_, FormatTab::Common);
  Add(border_, FormatTab::Border);
  AddFontPage(*object.GetReportDefinition()->GetFontManager());
  // If the selected values are of different kinds, pages made for one type would not suit the
  // others, so they are left out.
  if (values == SelectedValues::Alike) {
    AddValuePage();
    AddParagraphPage(LineWidthOf(object));
  }
  Add(hyperlink_, FormatTab::Hyperlink);
}

void VFieldObjectPropertySheet::CollectChanges(FormatCommands& commands) const {
  VObjectPropertySheet::CollectChanges(commands);
  // The cast holds because the constructor accepts only a field object.
  const auto& object = static_cast<const RDFieldObject&>(*object_);
  RDReportDocument& report = *object.GetReportDefinition()->GetDocument();
  const RDFontColour &look = sample_.fontColour, &former = before_.fontColour;
  // A sample without a font gives no font command, even if its colour has changed.
  if (look.GetFont() && !(*look.values() == *former.values()))
    commands.push_back(std::make_unique<ChangeFontCommand>(report, object, look.GetFont()->GetCharFormat(),
                                                           look.GetColour()));
  // Formulas have a command of their own, which carries the whole look. Thus a new formula alone
  // does not cause a font command, and a new font alone causes only that.
  if (!hasSameFormulas(look, former))
    commands.push_back(std::make_unique<ChangeFontColourCommand>(report, object, look));
  const RDFieldFormat format = editedFormat(before_, sample_);
  if (!isSameFormat(format, *before_.field)) addValueFormat(object, format, commands);
}

// Carries over to this field what was changed in the edited sample. What the user did not touch
// stays, and a field that already has all the changes gets no command.
void AddFieldChanges(const RDFieldObject& field, const FormatSample& before, const FormatSample& now,
                     FormatCommands& commands) {
  RDReportDocument& report = *field.GetReportDefinition()->GetDocument();
  const TextLook look = GetChangedLook(before, now);
  if (!HasLook(*field.GetFontColour(), look))
    commands.push_back(std::make_unique<ChangeFontCommand>(report, field, look.font, look.colour));
  // The formula command takes a whole look, so this copy must have the new font and colour as
  // well. With the field's present ones, it would contradict the font command before it.
  RDFontColour font = *field.GetFontColour();
  if (look.font.mask && font.GetFont())
    font.SetFont(
        field.GetReportDefinition()->GetFontManager()->GetFontForCharFormat(look.font, *font.GetFont()));
  if (look.colour) font.SetColour(*look.colour);
  bool hasNewFormulas = false;
  // The loop counts through the enumeration, so the attributes from Colour to Face must have
  // consecutive values.
  for (auto a = FontAttribute::Colour; a <= FontAttribute::Face; a = FontAttribute(int(a) + 1)) {
    if (isSameFormula(now.fontColour.GetFormula(a), before.fontColour.GetFormula(a))) continue;
    // This field gets a duplicate, so that it does not share a formula with the edited one.
    font.SetFormula(a, RDFormulaFieldDefinition::Duplicate(now.fontColour.GetFormula(a)));
    hasNewFormulas = true;
  }
  if (hasNewFormulas) commands.push_back(std::make_unique<ChangeFontColourCommand>(report, field, font));

  RDFieldFormat format = *field.GetFieldFormat();
  takeFieldChanges(format, before, now);
  // Comparing with the field's own format, and not with the sample, avoids a command that would
  // change nothing.
  if (!isSameFormat(format, *field.GetFieldFormat())) addValueFormat(field, format, commands);
}

// ---- Fields within a text

VEmbeddedFieldPropertySheet::VEmbeddedFieldPropertySheet(CWnd* parent, RDTextObject& text,
                                                         RDFieldElement& field)
    : VFieldFormatPropertySheet(parent, nullptr, MakeFieldElementSample(field),
                                {&text.GetReportDefinition()->GetFieldManager(), field.GetFieldDefinition()},
                                FormatTab::Value),
      text_(text),
      field_(&field) {
  AddValuePage();
  AddParagraphPage({});
  AddFontPage(*text.GetReportDefinition()->GetFontManager());
}

std::unique_ptr<QMCommand> VEmbeddedFieldPropertySheet::AddChangeCommands() {
  std::unique_ptr<QMCommand> command;
  // After an error `command` is still empty, so the caller gets no command for a change that was
  // not made.
  if (auto e = replaceField(command)) QMReportError(e, this);
  return command;
}

ErrorCode VEmbeddedFieldPropertySheet::replaceField(std::unique_ptr<QMCommand>& command) {
  const RDFieldFormat format = editedFormat(before_, sample_);
  // Font and character spacing are compared apart, since editedFormat covers only the field's
  // format. If all three are alike, the text is not touched.
  if (isSameFormat(format, *before_.field) && isSameFormat(sample_.fontColour, before_.fontColour) &&
      sample_.characterSpacing == before_.characterSpacing)
    return 0;
  // The field's place is looked up in this document, so it must exist first.
  if (auto e = text_.EnsureEngineDocumentForEditing()) return e;
  RDRichTextDocument& editor = *text_.GetEngineDocument();
  const std::optional<TextRange> place = placeOf(*field_, editor);
  if (!place) return QMSetError(error::notSupported);  // It has left the text meanwhile.

  // The element in the text is not altered. A duplicate with the new look takes its place, and the
  // old one can come back by undoing.
  const Ref<RDFieldElement> changed = field_->Duplicate(&sample_.fontColour, &format);
  changed->SetCharacterSpacing(sample_.characterSpacing);
  // This records the text's state and must come before the insertion, which changes it.
  const TextBeforeEdit before(text_);
  // With the old field selected, the insertion replaces it instead of adding a second one beside
  // it.
  editor.SetSelection(*place);
  TextObjectCommand::UndoState undo;
  if (auto e = text_.InsertFieldIntoEngine(*changed, &undo)) return e;
  // The new element takes up as many characters as the old one, so the same range selects it.
  editor.SetSelection(*place);
  // The edit has been made by now. The command is given the state needed to undo it.
  command = std::make_unique<InsertFieldInTextCommand>(*text_.GetReportDefinition()->GetDocument(),
                                                       textId::editText, text_, std::move(undo), before);
  return 0;
}

// ---- Default formats

VDefaultFieldFormatSheet::VDefaultFieldFormatSheet(CWnd* parent, FieldType type,
                                                   const DefaultFormats& formats)
    : VFieldFormatPropertySheet(parent, nullptr, defaultSample(*fonts, type, formats), {}, FormatTab::Common),
      target_(formats) {
  // There is no page for fonts or paragraphs, as the default formats written back by Apply hold
  // neither.
  Add(common_, FormatTab::Common);
  AddValuePage();
  Add(border_, FormatTab::Border);
  Add(hyperlink_, FormatTab::Hyperlink);
}

// No command is made: the result goes into target_, and the caller has to take it from there.
void VDefaultFieldFormatSheet::Apply() {
  target_.object = GetSample().object;
  target_.border = GetSample().border;
  target_.field = *GetSample().field;
}

}  // namespace vr
