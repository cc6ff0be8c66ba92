/*
 * Splits selection formulas into conditions, shows one at a time as an entry, and writes a changed
 * entry back into the formula text. The text is the only lasting state: conditions are found by
 * parsing it again, and the list of fields, the current index and the loaded entry are rebuilt
 * from it by Reread and Select. The editor works in one of two ways, fixed by the joint. With And
 * there is one condition per field, spread over a record and a group formula; with Or there is one
 * formula whose terms match the list of fields by position. Save builds the new condition,
 * compiles it alone, and only then puts it among the other terms.
 */
#include "report/definition/selection_editor.h"

#include <algorithm>

#include "formula/values/run_value.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/definition/selection_operators.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/summary_field.h"
#include "values/literal.h"
#include "values/typed_condition.h"

namespace vr {
namespace {

// The value as a person types it: a text without quotes, anything else by the user's region.
std::string shownValue(const FieldValue& value) {
  if (IsStringOrMemoType(value.type)) return std::string(valueText(value.bytes.data()));
  return FLValue::ToFormulaText(value.type, value.bytes.data(), true);
}

// Whether the field's column is still in the database; fields of other kinds always are available.
bool isAvailable(const RDFieldDefinition& field) {
  auto* column = dynamic_cast<const RDDatabaseFieldDefinition*>(&field);
  DBColumnInfo info;
  return !column || !column->GetColumn(info);
}

// Empty text is blank as well, since the search then finds nothing. A text that holds only a
// comment is not.
bool isBlank(const RDFormulaFieldDefinition& formula) {
  return formula.GetFormulaText().find_first_not_of(" \t\r\n") == std::string::npos;
}

// A condition that is true for every record: {Orders.Id} = {Orders.Id}
std::string everyRecord(RDFieldDefinition& field) {
  std::string text;
  AppendConditionText(text, SelectionRangeSet(&field), {.keepAny = true});
  return text;
}

// Both sides must be the same field object, not merely equal in value or type.
bool comparesWithItself(const FLParseNode& term) {
  return term.is(FLNodeKind::Equal) && term.left->is(FLNodeKind::Field) &&
         term.right->is(FLNodeKind::Field) && &term.left->field() == &term.right->field();
}

}  // namespace

// The flag matters only for summaries, which can select groups but never records. A formula that
// is evaluated later than the reading of records is refused for both.
bool IsSelectionField(const RDFieldDefinition& field, bool selectsRecords) {
  if (field.IsMemo() || field.IsBinary() || !isAvailable(field)) return false;
  if (auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field))
    return !selectsRecords && summary->IsGroupOrNoPair();
  return (field.IsDatabaseField() || field.IsFormulaField() || field.IsSQLExpressionField()) &&
         field.IsEvaluatedWhileReadingRecords();
}

// ---- The formulas

struct SelectionEditor::Parsed {
  // Null when the text has no statement or cannot be parsed; hasConditions tells these two apart.
  // Term pointers point into this tree, so it must outlive them.
  FLNodePtr tree;
  bool hasConditions = true;
};

// Stands in no list of the report, and is not stored.
class SelectionEditor::Copy {
 public:
  // The report's field manager makes the formula, with an empty name. A failure throws, and the
  // object then never exists.
  Copy(RDReportDefinition& report, FLFormulaKind kind, std::string text,
       FLSyntax syntax = FLSyntax::Vantrel) {
    RDFormulaFieldDefinition* made = nullptr;
    QMThrowError(report.GetFieldManager().AddFormulaField({}, {kind}, made));
    made->SetFormulaTextAndSyntax(std::move(text), syntax);
    formula_.Set(made);
  }
  Copy(const Copy&) = delete;
  ~Copy() {
    // The reference is let go before the field is removed, so it does not point at a field that is
    // being destroyed. It is null already if the field has gone, and then nothing is removed.
    RDFormulaFieldDefinition* formula = formula_.get();
    formula_.Set(nullptr);
    if (formula) formula->GetOwner()->RemoveField(*formula);
  }

  RDFormulaFieldDefinition& get() const { return *formula_; }

  ErrorCode SetText(std::string text) {
    const std::string before = formula_->GetFormulaText();
    formula_->SetFormulaText(std::move(text));
    const ErrorCode failure = formula_->Compile();
    if (!failure) return 0;
    // The reason is kept before the old text is compiled again, because that compilation may
    // replace the current error.
    const QMErrorInfoPtr reason = QMMakeCurrentError(failure);
    formula_->SetFormulaText(before);
    static_cast<void>(formula_->Compile());
    return QMSetCurrentError(reason);
  }

 private:
  FormulaReference formula_;
};

SelectionEditor::SelectionEditor(RDReportDefinition& report, bool groupsOnly)
    : report_(report), joint_(Joint::And), groupsOnly_(groupsOnly) {
  // The order matches the values of Selection, which index this list: Records is 0 and Groups is
  // 1.
  for (const auto* formula : {report.GetRecordSelectionFormula(), report.GetGroupSelectionFormula()})
    formulas_.push_back(std::make_unique<Copy>(report, formula->GetFormulaKind(), formula->GetFormulaText(),
                                               formula->GetSyntax()));
  // Comes before the fields are collected, because a formula that is still in Basic yields no
  // conditions.
  allowConditions();
  collectFields();
}

// Conditions are not written in Basic. Where there is no selection, a blank formula may become one of
// conditions.
void SelectionEditor::allowConditions() {
  // One formula with text in Basic keeps the blank one in its syntax too. If the record formula is
  // Basic and the group formula blank, neither changes.
  const bool usesBasic = std::ranges::any_of(formulas_, [](auto& copy) {
    return copy->get().GetSyntax() == FLSyntax::Basic && !isBlank(copy->get());
  });
  for (auto& copy : formulas_)
    if (!usesBasic && isBlank(copy->get()))
      copy->get().SetFormulaTextAndSyntax(copy->get().GetFormulaText(), FLSyntax::Vantrel);
}

SelectionEditor::SelectionEditor(RDReportDefinition& report, RDFieldDefinition& grouped, std::string text)
    : report_(report), joint_(Joint::Or) {
  if (text.empty()) text = everyRecord(grouped);
  // There is no group formula in this mode, so Groups must not be used as an index. SelectionOf
  // answers Records for every field here.
  formulas_.push_back(std::make_unique<Copy>(report, FLFormulaKind::RecordSelection, std::move(text)));
  const Parsed parsed = parse(Records);
  // Each term gets its own reference to the same field, so three terms joined by Or give three
  // entries. Their positions must stay in step with the terms.
  for (size_t i = CollectOrTerms(parsed.tree.get()).size(); i--;) fields_.emplace_back(nullptr, &grouped);
}

SelectionEditor::~SelectionEditor() = default;

const std::string& SelectionEditor::GetText(Selection selection) const {
  return GetFormula(selection).GetFormulaText();
}

RDFormulaFieldDefinition& SelectionEditor::GetFormula(Selection selection) const {
  return formulas_[selection]->get();
}

ErrorCode SelectionEditor::SetText(Selection selection, std::string text) {
  if (text == GetText(selection)) return 0;
  if (auto e = formulas_[selection]->SetText(std::move(text))) return e;
  // The new text may be blank, which can let the formula leave Basic.
  allowConditions();
  Reread();
  return 0;
}

void SelectionEditor::Reread() {
  // Erasing moves later entries down, so the old index could name another condition. It is dropped
  // rather than adjusted.
  if (std::erase_if(fields_, [](const FieldReference& field) { return !field; })) current_.reset();
  // Adds fields that the text now names and keeps those already listed, even if no condition on
  // them is left. Alternatives are not counted again here.
  if (!hasAlternatives()) collectFields();
  Select(current_);
}

SelectionEditor::Selection SelectionEditor::SelectionOf(const RDFieldDefinition& field) const {
  return hasAlternatives() || (!groupsOnly_ && IsSelectionField(field, true)) ? Records : Groups;
}

// ---- Reading them

SelectionEditor::Parsed SelectionEditor::parse(Selection selection) const {
  RDFormulaFieldDefinition& formula = GetFormula(selection);
  Parsed parsed{ParseSelectionFormula(formula)};
  if (parsed.tree) {
    // Only the tree is simplified; the formula's text stays as it was written.
    SimplifySelectionTree(parsed.tree, formula);
    parsed.hasConditions = !HasStatements(parsed.tree.get());
  } else {
    // Without a tree, compiling decides: blank text or a lone comment compiles and can still take
    // conditions, while a broken text must be edited as a whole.
    parsed.hasConditions = !formula.Compile();  // There is no statement.
  }
  if (formula.GetSyntax() != FLSyntax::Vantrel) parsed.hasConditions = false;
  // A text that does not parse is an answer here, not a failure, so no error may remain for the
  // caller to find.
  QMClearError();
  return parsed;
}

bool SelectionEditor::HasConditions(Selection selection) const {
  return parse(selection).hasConditions;
}

struct SelectionEditor::Terms {
  std::vector<const FLParseNode*> own, before, behind;  // Terms of other conditions stand on either side.
  bool independent = true;
};

SelectionEditor::Terms SelectionEditor::termsOf(const Parsed& parsed, size_t index) const {
  if (!hasAlternatives()) {
    // The terms on other fields all go in front, so a saved condition moves to the end: editing B
    // in A and B and C gives A and C and B.
    SplitTerms split = SplitTermsByField(parsed.tree.get(), GetField(index));
    return {std::move(split.ofField), std::move(split.others), {}, split.independent};
  }
  const auto all = CollectOrTerms(parsed.tree.get());
  // An index past the last term is allowed and stands for a new alternative. With two terms and
  // index 2, both lie before, and nothing is its own or behind.
  const auto own = all.begin() + ptrdiff_t(std::min(index, all.size()));
  const auto next = own + (own != all.end());
  return {{own, next}, {all.begin(), own}, {next, all.end()}};
}

// Fields stand in the order in which the report lists them.
void SelectionEditor::collectFields() {
  for (const Selection selection : {Records, Groups}) {
    const Parsed parsed = parse(selection);
    if (!parsed.tree || !parsed.hasConditions) continue;
    // A field counts only in the formula where SelectionOf places it. Select reads that formula
    // alone, so a record field named in the group formula would show no condition.
    const std::vector<FLField*> named = FieldsNamedIn(*parsed.tree);
    for (const FieldKind kind :
         {FieldKind::Database, FieldKind::Formula, FieldKind::Summary, FieldKind::SQLExpression})
      for (RDFieldDefinition* field : std::vector(report_.GetFieldManager().GetFields(kind)))
        if (std::ranges::find(named, field) != named.end() && SelectionOf(*field) == selection)
          AddField(*field);
  }
}

std::optional<size_t> SelectionEditor::AddField(RDFieldDefinition& field) {
  // Looks in the list first, so a field that is already there is found again even if it could no
  // longer be added.
  const auto found = std::ranges::find(fields_, &field, &FieldReference::get);
  if (found != fields_.end()) return size_t(found - fields_.begin());
  if (!IsSelectionField(field, SelectionOf(field) == Records)) return {};
  fields_.emplace_back(nullptr, &field);
  return fields_.size() - 1;
}

void SelectionEditor::Select(std::optional<size_t> index) {
  // Everything is reset before the index is looked at, so selecting nothing leaves a blank entry
  // rather than the previous one.
  current_ = index;
  entry_ = {};
  condition_ = SelectionRangeSet();
  editable_ = true;
  if (!index) return;

  RDFieldDefinition& field = GetField(*index);
  const Selection selection = SelectionOf(field);
  const std::string& formula = GetText(selection);
  const Parsed parsed = parse(selection);
  // The whole formula becomes the entry's text and is marked as not editable, which makes Save do
  // nothing.
  if (!parsed.hasConditions) {
    entry_ = {RangeKind::Formula, {}, formula};
    editable_ = false;
    return;
  }
  const Terms terms = termsOf(parsed, *index);
  // An alternative that compares the field with itself is shown as Any, not as an equality.
  // Without alternatives such a term is read like any other.
  const bool isAny = hasAlternatives() && terms.own.size() == 1 && comparesWithItself(*terms.own[0]);
  condition_ = isAny ? SelectionRangeSet(&field) : BuildFieldCondition(terms.own, field);
  editable_ = terms.independent;
  entry_.kind = condition_.kind;
  // The shown texts and the loaded values share their positions. readValue and readEntry rely on
  // this to get from a text back to its value.
  for (const SelectionRangeSet::Bound& value : condition_.values) entry_.values.push_back(shownValue(*value));
  entry_.text = JoinTermTexts(formula, terms.own, joint_);
}

// ---- Changing them

bool SelectionEditor::isUnchanged(const ConditionEntry& entry) const {
  // For a formula only the text counts, and for other kinds only the values, so a change to the
  // part that is not in use is ignored.
  return entry.kind == entry_.kind &&
         (entry.kind == RangeKind::Formula ? entry.text == entry_.text : entry.values == entry_.values);
}

FieldValue SelectionEditor::readValue(const RDFieldDefinition& field, const std::string& text) const {
  // What the user did not touch may mean more than its text says.
  const auto known = std::ranges::find(entry_.values, text);
  if (known != entry_.values.end()) return *condition_.values[size_t(known - entry_.values.begin())];
  // A text that starts like a parameter but does not give one falls through and is read as an
  // ordinary value.
  if (text.starts_with("{?"))
    if (const auto parameter = MakeParameterReferenceValue(text)) return *parameter;

  const FieldType type = field.GetValueType();
  if (type == FieldType::String) return {type, ValueBytes::OfText(text)};
  // The text may be read as another type than the field's own, depending on how it is written.
  const FieldType read = TypeOfConditionText(type, text);
  bool understood = false;
  ValueBytes value = FLValue::FromText(read, text, &understood);
  // What is no value may be formula text: it is written without quotes (FieldValue::expression).
  if (!understood) return {FieldType::String, ValueBytes::OfText(text), true, true};
  // The value is converted to the field's type where that works. Otherwise it keeps the type it
  // was read as, so nothing typed is lost.
  ValueBytes own = BytesForField(field, FLValueOfFieldData(read, value.data()));
  return own.IsNull() ? FieldValue{read, std::move(value)} : FieldValue{type, std::move(own)};
}

SelectionRangeSet SelectionEditor::readEntry(const ConditionEntry& entry) const {
  RDFieldDefinition& field = GetField(*current_);
  SelectionRangeSet set(&field, entry.kind);
  const bool isPeriod = OperatorOf(entry.kind).operands == Operands::Period;
  for (size_t i = 0; i < entry.values.size(); ++i) {
    const std::string& text = entry.values[i];
    // Another value may look the same, so the one in the same place comes first. The name of a period is an
    // expression (the last member of FieldValue), and is written without quotes.
    const bool isAsLoaded = i < entry_.values.size() && entry_.values[i] == text;
    set.values.push_back(isPeriod     ? FieldValue{FieldType::String, ValueBytes::OfText(text), true, true}
                         : isAsLoaded ? *condition_.values[i]
                                      : readValue(field, text));
    // Set anew for values taken over as loaded too, since the kind may have changed: a bound
    // loaded under Less becomes inclusive when the entry is saved as OneOf.
    set.values.back()->inclusive = entry.kind != RangeKind::Less && entry.kind != RangeKind::Greater;
  }
  return set;
}

// Checks that the condition compiles, and puts it in brackets if others could not be joined to it as it is. A
// text that is only a comment or blank becomes empty.
ErrorCode SelectionEditor::makeJoinable(Selection selection, std::string& condition) const {
  // A temporary formula of the same kind takes the test, so the editor's own text is untouched if
  // it fails. It leaves the report on return.
  Copy alone(report_, GetFormula(selection).GetFormulaKind(), {});
  if (auto e = alone.SetText(condition)) return e;
  const FLNodePtr tree = ParseSelectionFormula(alone.get());
  // The brackets keep a condition whole: x or y, followed by and z, could otherwise be read as x
  // or (y and z).
  if (!tree)
    condition.clear();
  else if (JoinableText(*tree, condition, joint_) != condition)
    condition = parenthesized(condition);
  return 0;
}

ErrorCode SelectionEditor::replaceCurrent(Selection selection, const std::string& condition) {
  std::string whole;
  {
    // The terms point into this tree, and their texts are cut from the present formula, so the new
    // text is completed before SetText replaces the old.
    const Parsed parsed = parse(selection);
    const Terms terms = termsOf(parsed, *current_);
    auto append = [&](const std::vector<const FLParseNode*>& others) {
      for (const FLParseNode* term : others)
        AppendTerm(whole, JoinableText(*term, GetText(selection), joint_), joint_);
    };
    // With alternatives a, b and c and the second current, the condition d gives a or d or c, and
    // an empty condition gives a or c.
    append(terms.before);
    if (!condition.empty()) AppendTerm(whole, condition, joint_);
    append(terms.behind);
  }
  return formulas_[selection]->SetText(std::move(whole));
}

ErrorCode SelectionEditor::Save(const ConditionEntry& entry) {
  // These cases count as success, so callers cannot tell from the result whether anything was
  // written.
  if (!current_ || !editable_ || isUnchanged(entry)) return 0;
  const Selection selection = SelectionOf(GetField(*current_));
  std::string condition;
  AppendConditionText(condition, readEntry(entry), {.formulaText = entry.text, .keepAny = hasAlternatives()});
  // The condition is compiled alone first, so an error in it is reported before the whole formula
  // is touched.
  if (auto e = makeJoinable(selection, condition)) return e;
  if (auto e = replaceCurrent(selection, condition)) return e;
  Reread();
  return 0;
}

ErrorCode SelectionEditor::RemoveCurrent() {
  if (!current_) return 0;
  // A condition that cannot be edited stays in the formula and only leaves the list. A later
  // Reread may list its field again.
  if (editable_)
    if (auto e = replaceCurrent(SelectionOf(GetField(*current_)), {})) return e;
  // Done only after the formula has changed, so a failure keeps list and terms in step.
  fields_.erase(fields_.begin() + ptrdiff_t(*current_));
  Select({});
  return 0;
}

ErrorCode SelectionEditor::AddAlternative() {
  RDFieldDefinition& grouped = GetField(0);
  // The index is set to the old count before the entry is added, so it names the new last one.
  // replaceCurrent finds no term there and appends the text at the end.
  const std::optional<size_t> before = std::exchange(current_, GetCount());
  fields_.emplace_back(nullptr, &grouped);
  if (auto e = replaceCurrent(Records, everyRecord(grouped))) {
    // The formula has kept its old text, so taking back the entry and the index restores the
    // former state.
    fields_.pop_back();
    current_ = before;
    return e;
  }
  Select(current_);
  return 0;
}

std::string SelectionEditor::GetTextOfGroup() const {
  const Parsed parsed = parse(Records);
  // The first such term is enough, since Or with a true term is true: {F} = 1 or {F} = {F} gives
  // just {F} = {F}.
  for (const FLParseNode* term : CollectOrTerms(parsed.tree.get()))
    if (comparesWithItself(*term)) return std::string(textOf(*term, GetText(Records)));
  return GetText(Records);
}

}  // namespace vr
