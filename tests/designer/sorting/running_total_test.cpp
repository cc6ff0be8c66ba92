/*
 * Scripts the dialog that creates and edits running totals, then checks what comes of it. A
 * DialogScript with its steps, and the answers to message boxes, are queued first; DoModal then
 * plays them, and failures() tells what went wrong before the answer is used. The name and the
 * request that the expert holds go into a command, whose effect is read from the printed report or
 * from the text of its records. SortedOrders supplies the report and, through SQL, the expected
 * numbers.
 */
#include "designer/formula/editor_frame.h"
#include "designer/sorting/orders.h"
#include "designer/sorting/running_total_expert.h"
#include "designer/sorting/summary_choices.h"
#include "dialogs/running-total.h"
#include "report/commands/fields/sort_records.h"
#include "report/commands/formats/insert_field.h"
#include "report/definition/sort_field.h"

namespace vr::running_total_expert {
namespace {

// Gives a condition for a script step. It captures by value because the script runs in DoModal,
// long after this call has returned.
auto isEnabled(uint16_t id, bool on = true) {
  return [id, on](CDialog& dialog) {
    return dialog.GetDlgItem(id)->IsWindowEnabled() == on;
  };
}

auto isChecked(uint16_t id) {
  return [id](CDialog& dialog) {
    return dialog.item<CButton>(id)->GetCheck() != 0;
  };
}

// Compares within the step, so that a mismatch prints both texts. The step itself then succeeds,
// and the script goes on to reach its closing button.
auto shows(uint16_t id, std::string text) {
  return [id, text](CDialog& dialog) {
    CHECK(dialog.GetDlgItem(id)->GetWindowText() == text);
    return true;
  };
}

// The running total below each order, as a plain number.
std::vector<std::string> printTotals(SortedOrders& orders, std::string_view name) {
  // The total must already be in the report under this name, as the result of the search is
  // dereferenced at once.
  const RDFieldDefinition& total = *orders.definition().GetFieldManager().FindRunningTotalFieldByName(name);
  // The rectangle starts 300 below the top of the detail section, so the total is printed as a
  // line of its own after the line of its order.
  orders.submit<InsertFieldCommand>(
      total, FieldInsertion{.section = *orders.definition().GetSection(AreaKind::Detail),
                            .rect = {200, 300, 4200, 540},
                            .font = {.face = "Arial", .size = 200}});
  // Called for the PDF that it writes, which lines() reads below. The numbers of the orders are
  // not needed here.
  static_cast<void>(orders.printed());
  std::vector<std::string> totals;
  bool follows = false;
  for (std::string line : orders.lines()) {
    // Makes "$1,234.50" into "1234.50", the form that printf('%.2f') gives in the database.
    std::erase_if(line, [](char c) { return c == '$' || c == ','; });
    if (follows) totals.push_back(line);
    // A total begins with a digit too, so the line after an order must not count as another order.
    // With "12 ..." follows becomes true; "450.00" is then taken as its total and sets it back to
    // false, ready for the next order.
    follows = std::isdigit(uint8_t(line.front())) && !follows;
  }
  return totals;
}

// The second highest price above 100 in each country.
RDRunningTotalFieldDefinition& addDearTotal(SortedOrders& orders) {
  RDFieldManager& fields = orders.definition().GetFieldManager();
  // The formula and both conditions are locals that the request refers to, so the command has to
  // be submitted before this function returns.
  RDFormulaFieldDefinition expensive(&fields, "", {.kind = FLFormulaKind::RunningTotalCondition});
  expensive.SetFormulaText("{Orders.price} > 100");
  const auto whenExpensive = makeRef<RDRunningTotalCondition>(vrRTEvalOnFormula),
             byCountry = makeRef<RDRunningTotalCondition>(vrRTEvalOnChangeOfGroup);
  whenExpensive->SetConditionFormula(&expensive);
  byCountry->SetGroupArea(orders.definition().GetGroupAreaPair(0));
  // The 2 is the N of the Nth largest, and the null pointer stands where an operation on two
  // fields would have its second one.
  orders.submit<NewRunningTotalCommand>(
      "Dear", RunningTotalRequest{
                  {&orders.field("Orders.price"), vrSTDNthLargest, nullptr, 2}, *whenExpensive, *byCountry});
  return *fields.FindRunningTotalFieldByName("Dear");
}

}  // namespace

TEST_CASE("A running total that starts anew with each group is printed as SQL gives it") {
  using enum runningTotalExpert::Id;
  SortedOrders orders;
  // Within a customer the orders now follow their ids instead of their days, as in the ORDER BY of
  // the query below. The command gets only pointers, so this key has to live until it is
  // submitted.
  const RDSortField byId(&orders.field("Orders.id"));
  const RDSortField* const sorts[] = {&byId};
  orders.submit<SortRecordsCommand>(sorts);
  DialogScript(kTemplate)
      .select(kFields, "@Amount")
      .press(kTakeSummarized)
      .expect(shows(kName, "RTotal0"))
      .expect(shows(kOperation, "sum"))
      .check(kResetByGroup)
      .step("look", looksRight())
      .press(IDOK)
      .queue();
  RunningTotalExpert expert(nullptr, orders.definition().GetFieldManager());
  const auto answer = expert.DoModal();
  CHECK(DialogScript::failures() == "");
  REQUIRE(answer == IDOK);
  orders.submit<NewRunningTotalCommand>(expert.GetName(), expert.GetRequest());
  std::vector<std::string> expected;
  // The window's ORDER BY makes the sum cumulative and PARTITION BY starts it anew: amounts of 10
  // and 5 in one country and 7 in the next give 10.00, 15.00, 7.00. The id leaves no ties, which
  // would otherwise share one sum. The outer order is that of the printed report, with the same
  // collation.
  for (auto& row : orders.database.query(
           "SELECT printf('%.2f', sum(o.quantity * o.price) OVER (PARTITION BY c.country "
           "ORDER BY c.name COLLATE report, o.id)) FROM orders o JOIN customers c ON c.id = o.customer "
           "ORDER BY c.country COLLATE report, c.name COLLATE report, o.id"))
    expected.push_back(row[0]);
  CHECK(printTotals(orders, "RTotal0") == expected);
}

TEST_CASE("A running total is edited in the dialog and by a command, and cancelling changes nothing") {
  using enum runningTotalExpert::Id;
  SortedOrders orders;
  RDFieldManager& fields = orders.definition().GetFieldManager();
  RDRunningTotalFieldDefinition& total = addDearTotal(orders);
  // Both rounds below must come back to this state, the first by cancelling, the second by an
  // undo. The second round also relies on it, since its script expects the original settings
  // again.
  const std::string before = recordsOf(orders.definition()), uses = usesOf(fields);
  for (const uint16_t button : {uint16_t(IDCANCEL), uint16_t(IDOK)}) {
    CAPTURE(button);
    DialogScript script(kTemplate);
    // The name is locked because the expert is opened on an existing total. The other steps check
    // that its operands and conditions were carried over into the controls.
    script.expect(isEnabled(kName, false))
        .expect(shows(kSummarized, "Orders.price"))
        .expect(shows(kOperation, "Nth largest"))
        .expect(shows(kParameter, "2"))
        .expect(isChecked(kEvaluateByFormula))
        .expect(isChecked(kResetByGroup))
        .press(kEvaluateFormula)
        .select(kResetGroup, 1)
        .expand(kFields, "Customers");
    // The Nth largest does not survive the change to the customer's name: the dialog falls back to
    // the maximum, from which the script goes on to the distinct count.
    script.select(kFields, "name")
        .press(kTakeSummarized)
        .expect(shows(kOperation, "maximum"))
        .select(kOperation, "distinct count")
        .step("look", looksRight("runningTotalExpert-edited"))
        .press(button)
        .queue();
    // Played by the formula editor that the press on kEvaluateFormula opens. Ctrl+A selects the
    // old condition, so that the typed one replaces it.
    DialogScript(FormulaEditorFrame::kFrame).keys("{Ctrl+A}3 > 1{Ctrl+S}").queue();
    {
      // The scope ends the expert before records and uses are compared, so that nothing it holds
      // is counted among them.
      RunningTotalExpert expert(nullptr, total);
      CHECK(expert.DoModal() == button);
      CHECK(DialogScript::failures() == "");
      if (button == IDOK) orders.submit<EditRunningTotalCommand>(expert.GetName(), expert.GetRequest());
    }
    if (button == IDOK) {
      // Read through the reference from before the command, so the edit has to change the field in
      // place and not put another one there.
      CHECK(total.GetEvaluateCondition().GetConditionFormula()->GetFormulaText() == "3 > 1");
      must(orders.document().Undo());
    }
    CHECK(recordsOf(orders.definition()) == before);
    CHECK(usesOf(fields) == uses);
  }
}

TEST_CASE("The dialog stays open until what the running total needs is there") {
  using enum runningTotalExpert::Id;
  SortedOrders orders;
  RDFieldManager& fields = orders.definition().GetFieldManager();
  const RDRunningTotalCondition always;
  // Takes the name RTotal0, so that the dialog has to propose RTotal1 and has a duplicate to
  // refuse later.
  orders.submit<NewRunningTotalCommand>(
      "RTotal0", RunningTotalRequest{{&orders.field("Orders.price"), vrSTSum}, always, always});
  // In the order in which the steps provoke them: a second field that does not fit, the name
  // RTotal0, the name with a brace, and the percentile 101.
  for (const char* message :
       {"Invalid field selection", "Running Total name already exists!", "Invalid Name", "100"})
    DialogScript::answer(message, IDOK);
  DialogScript script(kTemplate);
  script.expect(shows(kName, "RTotal1"))
      .expect(isEnabled(IDOK, false))
      .select(kFields, "Orders.price")
      .press(kTakeSummarized)
      .expect(isEnabled(IDOK))
      .select(kOperation, "correlation")
      .step("look", looksRight("runningTotalExpert-second"))
      .expect(isEnabled(IDOK, false));
  // The refused field must not be left in the box, hence the empty text. A correlation needs two
  // fields, so OK stays disabled until the quantity is taken.
  script.select(kFields, "Orders.product").press(kTakeSecond).expect(shows(kSecond, ""));
  script.select(kFields, "Orders.quantity")
      .press(kTakeSecond)
      .expect(isEnabled(IDOK))
      .check(kEvaluateByField);
  // Evaluating by a field disables OK again until that field has been chosen.
  script.expect(isEnabled(IDOK, false));
  script.select(kFields, "Orders.day").press(kTakeEvaluate).expect(shows(kEvaluateField, "Orders.day"));
  // A duplicate name is cleared, while the dialog stays open.
  script.setText(kName, "RTotal0").press(IDOK).expect(shows(kName, ""));
  script.setText(kName, "Typical}").press(IDOK).setText(kName, " Typical ");
  // 101 is refused and 0 is accepted, so the last press of OK is the one that closes the dialog.
  script.select(kOperation, "Pth percentile")
      .expect(shows(kParameter, "50"))
      .setText(kParameter, "101")
      .press(IDOK)
      .setText(kParameter, "0")
      .step("look", looksRight("runningTotalExpert-parameter"))
      .press(IDOK)
      .queue();
  RunningTotalExpert expert(nullptr, fields);
  const auto answer = expert.DoModal();
  CHECK(DialogScript::failures() == "");
  REQUIRE(answer == IDOK);
  const RunningTotalRequest request = expert.GetRequest();
  // The blanks that were typed around the name are gone.
  CHECK(expert.GetName() == "Typical");
  // The quantity that was taken for the correlation must not linger, for the expected operands
  // name no second field.
  CHECK(request.operands == SummaryOperands{&orders.field("Orders.price"), vrSTDPercentile});
  CHECK(request.evaluate.GetConditionField() == &orders.field("Orders.day"));
}

TEST_CASE("A condition with variables is kept only if the user says so") {
  using enum runningTotalExpert::Id;
  SortedOrders orders;
  for (const bool keeps : {false, true}) {
    CAPTURE(keeps);
    // With No the typed formula is dropped, so resetting by formula lacks one and OK is disabled;
    // with Yes it is enabled. Both rounds then choose never to reset, which makes OK available
    // again.
    DialogScript::answer("contains variables", keeps ? IDYES : IDNO);
    DialogScript(kTemplate)
        .check(kResetByFormula)
        .press(kResetFormula)
        .expect(isEnabled(IDOK, keeps))
        .check(kNeverReset)
        .press(IDOK)
        .queue();
    DialogScript(FormulaEditorFrame::kFrame).keys("numberVar n := 1; n = 1{Ctrl+S}").queue();
    const std::string before = recordsOf(orders.definition());
    // The field given here is already taken as the summarized one, so the script need not choose
    // any. For a date the operation starts as the maximum.
    RunningTotalExpert expert(nullptr, orders.definition().GetFieldManager(), &orders.field("Orders.day"));
    const auto answer = expert.DoModal();
    CHECK(DialogScript::failures() == "");
    REQUIRE(answer == IDOK);
    // Even the formula that the user kept is left out, since the last choice was never to reset.
    CHECK(!expert.GetRequest().reset.GetConditionFormula());
    CHECK(expert.GetRequest().operands.operation == vrSTMaximum);
    CHECK(recordsOf(orders.definition()) == before);
  }

  // The same refusal where a condition already exists: the old formula stays in force instead of
  // the typed one.
  DialogScript::answer("contains variables", IDNO);
  DialogScript(kTemplate).press(kEvaluateFormula).press(IDOK).queue();
  DialogScript(FormulaEditorFrame::kFrame).keys("{Ctrl+A}numberVar n := 1; n = 1{Ctrl+S}").queue();
  RunningTotalExpert expert(nullptr, addDearTotal(orders));
  REQUIRE(expert.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
  CHECK(expert.GetRequest().evaluate.GetConditionFormula()->GetFormulaText() == "{Orders.price} > 100");
}

TEST_CASE("The type of a field says by what it can be summarized") {
  TestReport report;
  const struct {
    const char* field;
    std::vector<int32_t> operations;
  } cases[] = {
      {"Orders.Amount", {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18}},
      {"Customers.Country", {4, 5, 6, 9, 15, 16, 17, 18}},
      {"Orders.Notes", {6}},
  };
  for (auto& c : cases) {
    CAPTURE(c.field);
    const auto operations = GetSummaryOperations(report.field(c.field));
    // Compares length and order as well, so the rows list the operations just as the function
    // returns them. Operation 6 is the one that all three fields share.
    CHECK(std::ranges::equal(operations, c.operations));
  }
}

}  // namespace vr::running_total_expert
