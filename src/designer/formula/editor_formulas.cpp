/*
 * Lets the shared formula editor work on a report's formulas, both named ones and those edited
 * alone, such as a selection or a condition. The formula's kind decides, through one table, the
 * title and the fields on offer. A formula edited alone is written and compiled in place, while a
 * named one is saved by the base, for which this code builds the commands. The tree sources learn
 * the syntax from SetSyntax(), so that has to be called before the trees are filled or the
 * keywords are read.
 */
#include "designer/formula/editor_formulas.h"

#include "formula/error.h"
#include "formula/parse/formula_object.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/options/options_store.h"
#include "report/definition/report_definition.h"
#include "report/definition/selection_text.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "text_ids.h"
#include "values/literal.h"

namespace vr {
namespace {

constexpr FormulaEditorTexts kFormulaTexts{textId::askSaveFormula, textId::askCreateFormula,
                                           textId::askExitWithWrongFormula, textId::dialogsBarState};

// What the editor shows for each kind of formula: its title, and which fields it lists.
struct FormulaKindOffer {
  FLFormulaKind kind;
  uint32_t title;
  // Where the title has the formula's name: behind its text, or in place of a mark within it.
  enum Name : uint8_t { None, Behind, Within } name = None;
  FieldListing fields = FieldListing::All;
};
// The rows are found by their kind, so their order is free. A row that names no listing offers all
// fields, and one without a Name shows its title as it stands.
constexpr FormulaKindOffer kOffers[] = {
    {FLFormulaKind::Named, textId::formulaEditorLabel, FormulaKindOffer::Behind},
    {FLFormulaKind::RecordSelection, textId::recordSelectionEditor, FormulaKindOffer::None,
     FieldListing::SortFields},
    {FLFormulaKind::GroupSelection, textId::groupSelectionEditor},
    {FLFormulaKind::RecordSearch, textId::recordSearchEditor, FormulaKindOffer::None,
     FieldListing::ReportAndUsedColumns},
    {FLFormulaKind::GroupSearch, textId::groupSearchEditor},
    {FLFormulaKind::Format, textId::formatFormulaEditor, FormulaKindOffer::Within},
    {FLFormulaKind::RunningTotalCondition, textId::runningTotalConditionEditor, FormulaKindOffer::None,
     FieldListing::BeforePrinting},
    {FLFormulaKind::AnonymousTyped, textId::groupNameEditor, FormulaKindOffer::None,
     FieldListing::RecordFields},
    {FLFormulaKind::AlertCondition, textId::alertConditionEditor, FormulaKindOffer::None,
     FieldListing::BeforePrinting},
    {FLFormulaKind::AlertMessage, textId::alertMessageEditor, FormulaKindOffer::None,
     FieldListing::BeforePrinting},
};

// A kind without a row is no error: it gets the general title, without a name, and all fields.
FormulaKindOffer offerFor(FLFormulaKind kind) {
  const auto row = std::ranges::find(kOffers, kind, &FormulaKindOffer::kind);
  return row == std::end(kOffers) ? FormulaKindOffer{kind, textId::formulaEditorTitle} : *row;
}

bool isSelection(const RDFormulaFieldDefinition& formula) {
  const FLFormulaKind kind = formula.GetFormulaKind();
  // The test is a range, so it relies on the enumerators from RecordSelection to GroupSearch
  // standing together. One that is put between them counts as a selection too.
  return kind >= FLFormulaKind::RecordSelection && kind <= FLFormulaKind::GroupSearch;
}

FLSyntax preferredSyntax() {
  // A stored value other than 1 gives Vantrel, so an unknown one needs no handling.
  return GetFormulaEditorOptions().FormulaLanguageSyntax == 1 ? FLSyntax::Basic : FLSyntax::Vantrel;
}

}  // namespace

// A named draft starts anew whatever the last argument says. The listing and the group names are
// settled here from the kind of the first formula: a record selection is the one kind that is
// offered no group names.
EditedFormula::EditedFormula(RDFormulaFieldDefinition& formula, Manner manner, bool startsAnew)
    : FormulaEditorSubject(formula, manner == NamedDraft, kFormulaTexts, GetFormulaEditorOptions()),
      alone_(manner == Alone),
      startsAnew_(startsAnew || manner == NamedDraft),
      fieldSource_(offerFor(formula.GetFormulaKind()).fields,
                   {.groupNames = formula.GetFormulaKind() != FLFormulaKind::RecordSelection,
                    .parameters = true,
                    .cubeFields = true}) {
  fieldSource_.SetReport(&GetFieldManager());
  fieldSource_.expandFirstNodes = false;
  functionSource_.SetContext(&report());
  functionSource_.SetOptions(FunctionTreeOptions::For(formula));
}

// The result is empty without a formula, or if the message with the name cannot be formatted. The
// frame then leaves its caption as it is.
std::string EditedFormula::GetTitle() const {
  if (!formula()) return {};
  const FormulaKindOffer offer = offerFor(formula()->GetFormulaKind());
  if (offer.name == FormulaKindOffer::Within) return QMFormatMessage(offer.title, GetName()).value_or("");
  const std::string title = resourceText(offer.title);
  return offer.name == FormulaKindOffer::Behind ? title + formula()->GetFormulaName() : title;
}

// A formula without a text has no syntax that must be kept. A selection then begins in the only one that the
// Select Expert can show.
FormulaText EditedFormula::GetText() const {
  const RDFormulaFieldDefinition* edited = formula();
  if (!edited) return {};
  // The frame takes the returned pair as the saved state. A syntax that is replaced here therefore
  // does not make the formula look modified.
  FLSyntax syntax = edited->GetSyntax();
  // A named formula that is no draft keeps its own syntax even if it is empty, because
  // `startsAnew_` was meant for the formula that the editor was opened on.
  if (startsAnew_ && (alone_ || IsDraft()) && !edited->HasText() && !isSelection(*edited))
    syntax = preferredSyntax();
  // White space alone counts as no text here, so a selection of a few blanks also begins in
  // Vantrel.
  if (isSelection(*edited) && QMIsAllWhiteSpace(edited->GetFormulaText())) syntax = FLSyntax::Vantrel;
  return {edited->GetFormulaText(), syntax};
}

ErrorCode EditedFormula::Check(const FormulaText& text) {
  // Without a formula there must be an error, as the frame would take 0 for a correct text.
  return formula() ? CheckFormulaText(*formula(), text) : QMSetError(error::notSupported);
}

// For a formula edited alone no command is made: the formula object itself changes, and whoever
// opened the editor finds the new text in it. The other manners leave saving to the base.
ErrorCode EditedFormula::Save(const FormulaText& text) {
  if (!alone_) return FormulaEditorSubject::Save(text);
  if (!formula()) return QMSetError(error::notSupported);
  // This comes before Compile(), which works on the text and syntax that the formula then holds.
  formula()->SetFormulaTextAndSyntax(text.text, text.syntax);
  static_cast<void>(formula()->Compile());  // The user may have wished to save a faulty one.
  return 0;
}

// ---- Errors

std::optional<FormulaTextRange> EditedFormula::FindError(const QMErrorInfoPtr& failure) const {
  // A record that names no formula is taken to be about the edited one. One that names another
  // formula gives no range, as its position would be meaningless in this text.
  const FLFormulaErrorInfo* record = FLFormulaErrorInfo::FindInChain(failure, formula());
  if (!record || (record->formula() && record->formula() != formula())) return {};
  // Start and end are equal, since the record knows a point and no length: position 12 gives the
  // range 12 to 12, which puts the caret there and selects nothing.
  return FormulaTextRange{record->position(), record->position()};
}

// The record may have outlived its formula, so that is only compared with those of the report.
std::string EditedFormula::FindOtherName(const QMErrorInfoPtr& failure) const {
  const FLFormulaErrorInfo* record = FLFormulaErrorInfo::FindInChain(failure, formula());
  if (record && record->formula() != formula())
    for (RDFieldDefinition* field : GetFieldManager().GetFields(FieldKind::Formula))
      if (field->AsFormula() == record->formula() && isNamed(*field)) return field->GetName();
  // Reached if the failure is about the edited formula, or about one that is no longer in the
  // report or has no name. The frame then stays where it is.
  return {};
}

// An error with a place in this formula is shown by the formula error's own display, which is
// given the formula. The rest go to the base.
void EditedFormula::ShowError(const QMErrorInfoPtr& failure, CWnd* parent) const {
  if (FindError(failure))
    FLFormulaErrorInfo::Show(failure, parent, formula());
  else
    FormulaEditorSubject::ShowError(failure, parent);
}

// ---- The language

std::string EditedFormula::GetKeywords(FLSyntax syntax) const {
  // The argument affects just the first part. The function names follow the syntax last given to
  // SetSyntax(), so the two must agree.
  return FLFormulaObject::BuildKeywordList(syntax) + functionSource_.GetWordList();
}

std::string EditedFormula::WriteLiteral(FieldType type, const ValueBytes& value, FLSyntax syntax) const {
  // Both syntaxes of formulas know double quotes.
  if (IsStringOrMemoType(type)) return StringLiteral(valueText(value.data()), FLSyntax::Basic);
  return FLValue::WriteFormulaLiteral(
      type, value.data(),
      syntax == FLSyntax::Basic ? FLLiteralStyle::BasicEditor : FLLiteralStyle::VantrelEditor);
}

// An item that stands for no field gives an empty name, for which the frame inserts nothing.
std::string EditedFormula::WriteName(VFieldListItem& item) const {
  const RDFieldDefinition* field = item.IsFieldItem() ? item.GetField() : nullptr;
  return field ? field->GetFormulaReference() : std::string();
}

// This changes the sources but not the trees already filled from them. The frame refills those
// afterwards.
void EditedFormula::SetSyntax(FLSyntax syntax) {
  functionSource_.SetSyntax(syntax);
  operatorSource_.SetSyntax(syntax);
}

// ---- Named formulas

ErrorCode EditedFormula::create(const std::string& name, RDFieldDefinition*& field) {
  RDFormulaFieldDefinition* made = nullptr;
  if (auto e = GetFieldManager().AddFormulaField(name, {}, made)) return e;
  // The new formula is still empty, but it already has the user's preferred syntax, so the draft
  // opens in that.
  made->SetFormulaTextAndSyntax({}, preferredSyntax());
  field = made;
  return 0;
}

std::unique_ptr<QMCommand> EditedFormula::makeNewCommand(const std::string& name,
                                                         const FormulaText& text) const {
  return std::make_unique<NewFormulaCommand>(document(), name, text);
}

std::unique_ptr<QMCommand> EditedFormula::makeEditCommand(const FormulaText& text) const {
  // The command takes the formula by reference, so this must be called only while there is one.
  return std::make_unique<EditFormulaCommand>(document(), *formula(), text);
}

}  // namespace vr
