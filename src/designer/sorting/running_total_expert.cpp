/*
 * Runs a dialog that sets up a running total or opens one for editing, and packs the result into a
 * RunningTotalRequest. The constructors load the state, OnInitDialog() fills the tree and lists
 * from it, and OnMessage() sends clicks to the take functions, which update a member together with
 * its control. UpdateControls() derives from that state what is shown and whether OK is enabled.
 * Once DoDataExchange() has read the name and number and ValidateChanges() has built both
 * conditions, GetRequest() can be called. Evaluating and resetting share the same code, which
 * finds its controls through the ConditionIds of the Condition it is given.
 */
#include "designer/sorting/running_total_expert.h"

#include "designer/format/formula_buttons.h"
#include "designer/formula/editor.h"
#include "designer/sorting/summary_choices.h"
#include "formula/field_names.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/controls/image_button.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "report/bands/areas.h"
#include "report/commands/fields/kept_field.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/summary_kinds.h"
#include "text_ids.h"

namespace vr {

// The order of the kinds matters: editFormula() uses vrRTEvalOnFormula as an index into them, so
// the entry for the formula must stand at the position of that value. The same holds for kReset.
const RunningTotalExpert::ConditionIds RunningTotalExpert::kEvaluate = {
    .kinds =
        {
            {runningTotalExpert::kEvaluateAlways, vrRTEvalNoCondition},
            {runningTotalExpert::kEvaluateByField, vrRTEvalOnChangeOfField},
            {runningTotalExpert::kEvaluateByGroup, vrRTEvalOnChangeOfGroup},
            {runningTotalExpert::kEvaluateByFormula, vrRTEvalOnFormula},
        },
    .takeField = runningTotalExpert::kTakeEvaluate,
    .field = runningTotalExpert::kEvaluateField,
    .groups = runningTotalExpert::kEvaluateGroup,
    .formula = runningTotalExpert::kEvaluateFormula,
};
const RunningTotalExpert::ConditionIds RunningTotalExpert::kReset = {
    .kinds =
        {
            {runningTotalExpert::kNeverReset, vrRTEvalNoCondition},
            {runningTotalExpert::kResetByField, vrRTEvalOnChangeOfField},
            {runningTotalExpert::kResetByGroup, vrRTEvalOnChangeOfGroup},
            {runningTotalExpert::kResetByFormula, vrRTEvalOnFormula},
        },
    .takeField = runningTotalExpert::kTakeReset,
    .field = runningTotalExpert::kResetField,
    .groups = runningTotalExpert::kResetGroup,
    .formula = runningTotalExpert::kResetFormula,
};

namespace {

int askUser(CWnd* parent, uint32_t text, uint32_t style) {
  return QMMessageBox(parent, resourceText(text), resourceText(error::productName.value), style);
}

// Takes the lowest number that is free, counting from 0. If the names with 0 and 1 are in use, the
// new one ends in 2.
std::string nameForRunningTotal(const RDFieldManager& fields) {
  const std::string prefix = resourceText(textId::runningTotalPrefix);
  for (int number = 0;; ++number)
    if (std::string name = prefix + std::to_string(number); !fields.FindRunningTotalFieldByName(name))
      return name;
}

// Running totals cannot build upon each other, nor upon formulas that are only known while printing. What is
// known before reading is the same for all records. A row without a field is a folder or a table, or a column
// that the report does not use yet.
bool offersForRunningTotal(VFieldListItem& item) {
  // GetField(false) yields null for a row without a field, and such rows pass. A column let
  // through in this way is first checked in take(), by the function given there.
  const RDFieldDefinition* field = item.GetField(false);
  if (!field) return true;
  if (field->GetStorageKind() == FieldKind::RunningTotal) return false;
  if (field->GetStorageKind() == FieldKind::Formula && field->IsEvaluatedWhilePrintingRecords()) return false;
  return !field->IsEvaluatedBeforeReadingRecords();
}

bool canBeSummarized(const RDFieldDefinition& field) {
  return field.CanBeGrouped();
}

bool canBeWatched(const RDFieldDefinition& field) {
  return field.IsEvaluatedWhileReadingRecords() || field.IsSummaryField();
}

// A second field has to meet the rule for watched fields and be numeric as well.
bool canBeSecond(const RDFieldDefinition& field) {
  return field.IsNumeric() && canBeWatched(field);
}

}  // namespace

// ---- What is edited

RunningTotalExpert::RunningTotalExpert(CWnd* parent, RDFieldManager& fields, RDFieldDefinition* summarized)
    : QMDialog(kTemplate, parent),
      fields_(fields),
      isNew_(true),
      canTakeSummarized_(!summarized),
      name_(nameForRunningTotal(fields)) {
  // A null pointer leaves the summarized field empty. OK then stays disabled until
  // takeSummarized() has set one.
  summarized_.Set(summarized);
}

RunningTotalExpert::RunningTotalExpert(CWnd* parent, const RDRunningTotalFieldDefinition& edited)
    : QMDialog(kTemplate, parent),
      fields_(*edited.GetFieldManager()),
      isNew_(false),
      canTakeSummarized_(true),
      name_(edited.GetName()),
      operation_(edited.GetSummaryOperation()),
      parameter_(edited.GetOperationParameter()) {
  summarized_.Set(edited.GetSummarizedField());
  second_.Set(edited.GetSecondarySummarizedField());
  // Only the condition that is in force is read. Values for the other kinds start out empty, and
  // the user fills them in after changing the kind.
  readCondition(evaluate_, edited.GetEvaluateCondition());
  readCondition(reset_, edited.GetResetCondition());
}

void RunningTotalExpert::readCondition(Condition& condition, const RDRunningTotalCondition& edited) const {
  condition.kind = edited.GetConditionKind();
  condition.field.Set(edited.GetConditionField());
  condition.group = edited.GetGroupArea();
  // The check is needed because copyFormula() turns null into an empty formula. IsComplete() would
  // take that for a finished condition, as it only asks whether a formula exists.
  if (const RDFormulaFieldDefinition* formula = edited.GetConditionFormula())
    condition.formula = copyFormula(formula);
}

// Null gives an empty formula.
std::unique_ptr<RDFormulaFieldDefinition> RunningTotalExpert::copyFormula(
    const RDFormulaFieldDefinition* model) const {
  auto copy = std::make_unique<RDFormulaFieldDefinition>(
      &fields_, "", FormulaRole{.kind = FLFormulaKind::RunningTotalCondition});
  // Text and syntax are set together, since the same text can mean something else in another
  // syntax.
  if (model) copy->SetFormulaTextAndSyntax(model->GetFormulaText(), model->GetSyntax());
  return copy;
}

// Looks only at the value that belongs to the present kind. A formula that exists counts as
// complete, which works because editFormula() stores null when the text is empty. The kind without
// a condition needs no value.
bool RunningTotalExpert::Condition::IsComplete() const {
  switch (kind) {
    case vrRTEvalOnChangeOfField: return bool(field);
    case vrRTEvalOnChangeOfGroup: return group;
    case vrRTEvalOnFormula: return bool(formula);
    default: return true;
  }
}

// Builds both conditions afresh from the present kind, so a field picked earlier does not get into
// a condition that now watches a group. It refuses nothing, because UpdateControls() enables OK
// only when both conditions are complete. GetRequest() dereferences what is made here.
bool RunningTotalExpert::ValidateChanges(uintptr_t) {
  for (Condition* condition : {&evaluate_, &reset_}) {
    condition->chosen = makeRef<RDRunningTotalCondition>(condition->kind);
    switch (condition->kind) {
      case vrRTEvalOnChangeOfField: condition->chosen->SetConditionField(condition->field.get()); break;
      case vrRTEvalOnChangeOfGroup: condition->chosen->SetGroupArea(condition->group); break;
      case vrRTEvalOnFormula: condition->chosen->SetConditionFormula(condition->formula.get()); break;
      default: break;
    }
  }
  return true;
}

// Call it only after ValidateChanges() has run, as both chosen conditions are null before that. An
// argument that the operation does not use is left out: one that takes a parameter of 5 gets a
// null second field and 5, and one that takes a second field gets that field and 0.
RunningTotalRequest RunningTotalExpert::GetRequest() const {
  const SummaryArgument argument = summaryKindOf(operation_).argument;
  return {{summarized_.get(), operation_, argument == SummaryArgument::SecondField ? second_.get() : nullptr,
           argument == SummaryArgument::Parameter ? parameter_ : uint16_t{0}},
          *evaluate_.chosen,
          *reset_.chosen};
}

// ---- The dialog

bool RunningTotalExpert::OnInitDialog() {
  tree_.SubclassDlgItem(kFields, *this);
  // The report and the filter have to be set before Fill(), which builds the rows from them.
  filler_.SetReport(&fields_);
  filler_.SetFilter(offersForRunningTotal);
  if (auto e = filler_.Fill(tree_)) QMReportError(e, this);
  SetWindowText(resourceText(isNew_ ? textId::createRunningTotalField : textId::editRunningTotalField));
  for (auto [list, id] : {std::pair(&operationList_, uint16_t{kOperation}),
                          {&evaluateGroups_, kEvaluate.groups},
                          {&resetGroups_, kReset.groups}}) {
    list->SubclassDlgItem(id, *this);
    list->SetAutoExtent(true);  // Groups have long titles.
  }
  fillOperations();
  for (const Condition* condition : {&evaluate_, &reset_}) fillGroups(*condition);
  // The base class comes last and so finds the lists already filled.
  return QMDialog::OnInitDialog();
}

// Lists the operations that suit the summarized field, and none without a field. An operation that
// is still on offer stays selected, and its second field and parameter are kept, which an edited
// running total relies on. Otherwise the first row is taken and takeOperation() resets both.
void RunningTotalExpert::fillOperations() {
  auto& list = control<CComboBox>(kOperation);
  list.ResetContent();
  operations_ = summarized_ ? GetSummaryOperations(*summarized_) : std::vector<VRSummaryType>();
  // The texts must have consecutive ids in the order of the VRSummaryType values. Rows are added
  // in the order of operations_, and takeOperation() uses the row as an index into it, so the list
  // must not sort them.
  for (VRSummaryType operation : operations_)
    list.AddString(resourceText(textId::summaryOperations + uint32_t(operation)));
  const auto present = std::ranges::find(operations_, operation_);
  list.SetCurSel(present == operations_.end() ? 0 : int(present - operations_.begin()));
  if (present == operations_.end()) takeOperation();
}

// Adds the groups until GetGroupAreaPair() gives null, and selects the one that the condition
// refers to. If it refers to none, no row is selected here.
void RunningTotalExpert::fillGroups(const Condition& condition) {
  auto& list = control<CComboBox>(condition.ids.groups);
  const RDReportDefinition& report = *fields_.GetReportDefinition();
  for (uint16_t n = 0; RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n) {
    const int row = list.AddString(group->GetGroupTitle());
    // The pointer is converted to RDAreaPair before it becomes a number, because takeGroup() casts
    // the number straight back to that type. Without this step the address could be wrong if the
    // base does not lie at the start of the object.
    list.SetItemData(row, uintptr_t(static_cast<RDAreaPair*>(group)));
    if (group == condition.group) list.SetCurSel(row);
  }
}

// Runs in both directions: x.save is false when the controls are filled and true when they are
// read. Field names are only written, since take() has already stored the field itself.
void RunningTotalExpert::DoDataExchange(CDataExchange& x) {
  auto nameOf = [](const FieldReference& field) {
    return field ? FieldDisplayName(*field, true) : "";
  };
  if (!x.save) {
    setText(kSummarized, nameOf(summarized_));
    setText(kSecond, nameOf(second_));
    for (const Condition* condition : {&evaluate_, &reset_})
      setText(condition->ids.field, nameOf(condition->field));
  }
  for (Condition* condition : {&evaluate_, &reset_}) DDX_Radio(x, condition->kind, condition->ids.kinds);
  // The number is exchanged only for an operation that asks for one. Otherwise a hidden box could
  // fail the range check and keep the dialog open.
  if (summaryKindOf(operation_).argument == SummaryArgument::Parameter)
    DDX_Number(x, kParameter, parameter_, GetSummaryQuestion(operation_).least, kMostParameter);
  // The name of an existing running total is shown but not read back, so the checks below concern
  // new ones only.
  if (!x.save || isNew_) DDX_Text(x, kName, name_, kLongestFieldName);
  if (!x.save || !isNew_) return;
  QMString::Trim(name_);
  if (!canStandInBraces(name_)) x.Fail(resourceText(error::invalidName.value));
  if (!fields_.FindRunningTotalFieldByName(name_)) return;
  applicationMessageBox(resourceText(textId::runningTotalNameUsed), MB_OK, this);
  // Besides making room for another name, the empty box causes UpdateControls() to disable OK.
  setText(kName, "");
  x.Fail();
}

void RunningTotalExpert::UpdateControls() {
  const bool summarizes = bool(summarized_);
  // Without a summarized field the operation means nothing yet, so it is treated as one that asks
  // for no more, which hides the question and both of its inputs.
  const SummaryArgument argument =
      summarizes ? summaryKindOf(operation_).argument : SummaryArgument::OnlyField;
  enable(kName, isNew_);
  enable({kTakeSummarized, kSummarized}, canTakeSummarized_);
  show(kQuestion, argument != SummaryArgument::OnlyField);
  show({kTakeSecond, kSecond}, argument == SummaryArgument::SecondField);
  show(kParameter, argument == SummaryArgument::Parameter);
  if (argument != SummaryArgument::OnlyField)
    setText(kQuestion, resourceText(GetSummaryQuestion(operation_).label));
  updateCondition(evaluate_);
  updateCondition(reset_);
  // The name is read from its control, because name_ gets the typed text only when the data is
  // saved. The second field is required just for operations that use one.
  enable(IDOK, !QMIsAllWhiteSpace(text(kName)) && summarizes && evaluate_.IsComplete() &&
                   reset_.IsComplete() && (argument != SummaryArgument::SecondField || second_));
}

// Enables the inputs of the present kind and disables the others. Their values stay in the
// condition, so they are back in use when the user returns to that kind.
void RunningTotalExpert::updateCondition(const Condition& condition) {
  const ConditionIds& ids = condition.ids;
  enable({ids.takeField, ids.field}, condition.kind == vrRTEvalOnChangeOfField);
  // takeKind() has taken the first group, so without one the report has none.
  enable(ids.groups, condition.kind == vrRTEvalOnChangeOfGroup && condition.group);
  enable(ids.formula, condition.kind == vrRTEvalOnFormula);
  showFormulaPicture(control<QMImageButton>(ids.formula), condition.formula.get());
}

intptr_t RunningTotalExpert::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kTakeSummarized): takeSummarized(); return 0;
    case command(kTakeSecond): take(second_, kSecond, canBeSecond); return 0;
    case command(kOperation, CBN_SELCHANGE): takeOperation(); return 0;
    case WM_CTLCOLOR: {  // What only shows a field looks like one that takes it, until it is disabled.
      auto& colors = *reinterpret_cast<ControlColors*>(m.lParam);
      const CWnd* window = windowFrom(colors.window);
      if (window && window->windowClass() == "EDIT" && window->IsWindowEnabled())
        colors.background = GetSysColor(COLOR_WINDOW);
      return 0;
    }
  }
  // A key that belongs to neither condition goes on to the base class. The second call is made
  // only if the first condition has not handled the key.
  if (onCondition(evaluate_, m.key()) || onCondition(reset_, m.key())) return 0;
  return QMDialog::OnMessage(m);
}

// ---- What the user does

bool RunningTotalExpert::onCondition(Condition& condition, uint64_t key) {
  // Compares the key with the controls of this one condition and answers whether it was one of
  // them. The caller can therefore try the conditions in turn.
  const ConditionIds& ids = condition.ids;
  if (key == command(ids.takeField)) {
    take(condition.field, ids.field, canBeWatched);
  } else if (key == command(ids.groups, CBN_SELCHANGE)) {
    takeGroup(condition);
  } else if (key == command(ids.formula)) {
    editFormula(condition);
  } else if (std::ranges::any_of(ids.kinds, [&](auto& kind) { return key == command(kind.id); })) {
    takeKind(condition);
  } else {
    return false;
  }
  return true;
}

// Puts the field selected in the tree into the target and shows its name. Without a selected field
// it does nothing; for one that does not fit it shows a message and leaves the target as it was.
// True means that the target has been set, which takeSummarized() needs to know before it rebuilds
// the operations.
bool RunningTotalExpert::take(FieldReference& target, uint16_t shownIn, bool fits(const RDFieldDefinition&)) {
  auto* item = reinterpret_cast<VFieldListItem*>(tree_.GetItemData(tree_.GetSelectedItem()));
  RDFieldDefinition* field = item && item->IsFieldItem() ? item->GetField() : nullptr;
  if (!field) return false;
  if (!fits(*field)) {
    askUser(this, textId::invalidFieldSelection, MB_OK);
    control(shownIn).SetFocus();
    return false;
  }
  target.Set(field);
  setText(shownIn, FieldDisplayName(*field, true));
  return true;
}

void RunningTotalExpert::takeSummarized() {
  if (!take(summarized_, kSummarized, canBeSummarized)) return;
  fillOperations();
  // A new field starts with its first operation, even where fillOperations() has kept the old one.
  // Selecting a row from code sends no CBN_SELCHANGE, so takeOperation() has to be called here.
  control<CComboBox>(kOperation).SetCurSel(0);
  takeOperation();
}

void RunningTotalExpert::takeOperation() {
  const int row = selectedRow(kOperation);
  // No row is selected while the list is empty, that is, before a field is summarized.
  if (row < 0) return;
  operation_ = operations_[size_t(row)];
  // The second field and the parameter belonged to the operation before. Members and controls are
  // reset together, so that neither shows or keeps an old value.
  second_.Set(nullptr);
  setText(kSecond, "");
  parameter_ = GetSummaryQuestion(operation_).proposed;
  setText(kParameter, std::to_string(parameter_));
}

// Reads the kind from the radio buttons at once, since UpdateControls() depends on it before the
// data is saved. On a change to groups the first one is taken if none was chosen yet; an earlier
// choice is kept.
void RunningTotalExpert::takeKind(Condition& condition) {
  for (const auto& kind : condition.ids.kinds)
    if (isChecked(kind.id)) condition.kind = kind.value;
  auto& groups = control<CComboBox>(condition.ids.groups);
  if (condition.kind != vrRTEvalOnChangeOfGroup || condition.group || !groups.GetCount()) return;
  groups.SetCurSel(0);
  takeGroup(condition);
}

void RunningTotalExpert::takeGroup(Condition& condition) {
  const int row = selectedRow(condition.ids.groups);
  if (row >= 0)
    condition.group =
        reinterpret_cast<RDAreaPair*>(control<CComboBox>(condition.ids.groups).GetItemData(row));
}

void RunningTotalExpert::editFormula(Condition& condition) {
  // The user edits a copy, so cancelling, or answering No below, leaves the condition's formula
  // untouched.
  auto edited = copyFormula(condition.formula.get());
  if (!EditRunningTotalFormula(this, *edited, /*isNew=*/!condition.formula)) return;
  if (!edited->GetCompiled().variables.empty() &&
      askUser(this, textId::askKeepConditionWithVariables, MB_YESNO | MB_ICONEXCLAMATION) != IDYES)
    return;
  // An emptied formula is stored as null, which makes the condition incomplete and disables OK
  // while this kind is selected.
  condition.formula = edited->HasText() ? std::move(edited) : nullptr;
  if (condition.formula) control(condition.ids.kinds[vrRTEvalOnFormula].id).SetFocus();
}

}  // namespace vr
