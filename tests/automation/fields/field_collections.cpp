/*
 * Calls members of the formula, SQL expression, running total and summary collections by name and
 * compares status, Count and the document's modified flag. The calls stand in tables that
 * checkCalls runs in order on one collection, so a row starts from what the rows above it left,
 * and a later table for that collection goes on from there. References made in the tests count as
 * uses of a field and decide whether Delete may remove it. The last test reads Count directly
 * while such references come and go.
 */
#include "automation/fields/field_collections.h"

#include "report/definition/change.h"
#include "support/client.h"
#include "support/test_report.h"

using namespace vr;

namespace {

constexpr HRESULT kInvalidName = automationStatus(error::invalidName);
constexpr HRESULT kInUse = automationStatus(error::fieldInUse);
constexpr HRESULT kInvalidType = automationStatus(error::invalidSummaryType);

struct Call {
  const char* member;
  std::initializer_list<Variant> arguments;
  HRESULT status;
  // Count once the call has returned; a refused call must leave it as it was.
  int32_t countAfter;
};

// In this order; each change marks the report as modified.
void checkCalls(TestReport& report, QMDualWrapperObject& list, std::initializer_list<Call> calls) {
  const NamedClient client(list);
  for (const Call& call : calls) {
    CAPTURE(call.member);
    // Several rows name the same member, so the index tells which of them failed.
    CAPTURE(&call - calls.begin());
    const int32_t before = client("Count").lVal;
    // Cleared just before the call, so a flag found set afterwards comes from this call.
    report.document().SetModified(false);
    // Both flags are passed, so a row need not say whether its member is a method or a property.
    CHECK(callMember(client.get(), call.member, DISPATCH_METHOD | DISPATCH_PROPERTYGET, call.arguments) ==
          call.status);
    CHECK(client("Count").lVal == call.countAfter);
    // A changed count stands for a changed report. A call that succeeds without adding or
    // deleting, such as GetItemByName, must leave the flag clear.
    CHECK(report.document().IsModified() == (before != call.countAfter));
  }
}

}  // namespace

TEST_CASE("Clients add, find and delete fields by their names") {
  TestReport report;
  const auto formulas = makeKept<CMFormulaFieldDefinitions>(report.document());
  // Names compare without letter case, and the "@" of formula texts is not part of them. A text
  // that does not parse, "1 +", is still added. Indexes start at 1, so with two fields both 0 and
  // 3 are bad, and deleting 2 removes "Faulty" and leaves "Net" for the next tables.
  checkCalls(report, *formulas,
             {{"Add", {"Net", "{Orders.Amount} * 2"}, S_OK, 1},
              {"Add", {"net", "1"}, kInvalidName, 1},
              {"Add", {std::string(254, 'a'), "1"}, kInvalidName, 1},  // A formula cannot name it.
              {"Add", {"", "1"}, E_INVALIDARG, 1},
              {"Add", {"Empty", ""}, E_INVALIDARG, 1},
              {"Add", {"Faulty", "1 +"}, S_OK, 2},
              {"GetItemByName", {"NET"}, S_OK, 2},
              {"GetItemByName", {"@Net"}, kInvalidName, 2},
              {"Item", {0}, DISP_E_BADINDEX, 2},
              {"Item", {3}, DISP_E_BADINDEX, 2},
              {"Delete", {3}, kInvalidName, 2},
              {"Delete", {2}, S_OK, 1}});
  CHECK(report.sent(ChangeFormulaAdded));
  CHECK(report.sent(ChangeFormulaDeleted));
  {
    // Counts as a use of "Net" until the block ends; after that the same Delete succeeds.
    const FieldReference used(nullptr, &report.field("@Net"));
    checkCalls(report, *formulas, {{"Delete", {"Net"}, kInUse, 1}});
  }
  checkCalls(report, *formulas, {{"Delete", {"Net"}, S_OK, 0}});

  const auto expressions = makeKept<CMSQLExpressionFieldDefinitions>(report.document());
  checkCalls(report, *expressions,
             {{"Add", {"Double", "Orders.Amount * 2"}, S_OK, 1},
              {"Add", {"DOUBLE", "1"}, kInvalidName, 1},
              {"GetItemByName", {"%Double"}, kInvalidName, 1},
              {"Delete", {"double"}, S_OK, 0}});

  const auto totals = makeKept<CMRunningTotalFieldDefinitions>(report.document());
  // GetItemByName finds "RTotal0" by "rtotal0" while no closer match exists, yet Add takes
  // "rtotal0" as a new name. A bad index gives kInvalidName in Delete, also on an empty
  // collection.
  checkCalls(report, *totals,
             {{"Delete", {1}, kInvalidName, 0},
              {"Add", {"RTotal0"}, S_OK, 1},
              {"Add", {"RTotal0"}, kInvalidName, 1},
              {"GetItemByName", {"rtotal0"}, S_OK, 1},
              {"Add", {"rtotal0"}, S_OK, 2},  // The letter case tells them apart.
              {"Delete", {7}, kInvalidName, 2},
              {"Delete", {"RTotal0"}, S_OK, 1}});

  // While the document is formatting, both adding and deleting are refused, and the remaining
  // "rtotal0" stays.
  report.document().BeginPrintFormatting();
  checkCalls(report, *totals, {{"Add", {"Late"}, E_ACCESSDENIED, 1}, {"Delete", {1}, E_ACCESSDENIED, 1}});
  report.document().EndPrintFormatting();
}

TEST_CASE("Clients add summaries that suit their fields") {
  TestReport report;
  report.addGroup(report.field("Customers.Country"));
  const char* const amount = "{Orders.Amount}";
  const char* const sum = "Sum ({Orders.Amount})";
  const char* const name = "{Customers.Name}";
  const FieldReference shown(nullptr, &report.summary(report.field("Orders.Amount")));
  const auto summaries = makeKept<CMSummaryFieldDefinitions>(report.document());
  // The first argument is the group: 0 is the whole report, 1 is Country. The fourth depends on
  // the operation: a number for percentiles and Nth largest, a field for the weighted average, a
  // wider group for percentages. 65'537 would become 1 if it were cut to 16 bits, so it has to be
  // refused. A percentage of group 1 within group 1 is refused too.
  checkCalls(report, *summaries,
             {{"Add", {0, amount, vrSTSum}, S_OK, 1},  // There is one already.
              {"Add", {0, amount, 127}, kInvalidType, 1},
              {"Add", {0, name, vrSTSum}, kInvalidType, 1},
              {"Add", {0, name, vrSTMaximum}, S_OK, 2},
              {"Add", {2, amount, vrSTSum}, E_INVALIDARG, 2},  // There is no such group.
              {"Add", {0, "{Orders.Nothing}", vrSTSum}, E_INVALIDARG, 2},
              {"Add", {1, amount, vrSTDPercentile, "10"}, E_INVALIDARG, 2},
              {"Add", {1, amount, vrSTDNthLargest, 65'537}, E_INVALIDARG, 2},
              {"Add", {1, amount, vrSTDNthLargest, -1}, E_INVALIDARG, 2},
              {"Add", {1, amount, vrSTDPercentile, 10}, S_OK, 3},
              {"Add", {1, amount, vrSTDWeightedAvg, 10}, E_INVALIDARG, 3},
              {"Add", {1, amount, vrSTDWeightedAvg, "{Orders.Id}"}, S_OK, 4},
              {"Add", {1, amount, vrSTDPercentage, 0}, kInvalidType, 4},
              {"Add", {1, "Maximum ({Customers.Name})", vrSTDPercentage, 0}, kInvalidType, 4},
              {"Add", {1, sum, vrSTDPercentage, 1}, E_INVALIDARG, 4},
              {"Add", {1, sum, vrSTDPercentage, 0}, S_OK, 6},  // with the sum of the group
              {"Delete", {"Minimum ({Orders.Amount})"}, kInvalidName, 6},
              {"Delete", {"Maximum ({Customers.Name})"}, S_OK, 5},
              {"Delete", {9}, kInvalidName, 5},
              {"Delete", {sum}, kInUse, 5},
              {"Delete", {1}, kInUse, 5},
              {"Delete", {2}, S_OK, 4}});
}

TEST_CASE("Clients find the totals of a report, not those that it has lost since its data were read") {
  TestReport report;
  const auto summaries = makeKept<CMSummaryFieldDefinitions>(report.document());
  RDSummaryFieldDefinition& total = report.summary(report.field("Orders.Amount"));
  // A total that no reference uses yet is listed already.
  CHECK(summaries->Count() == 1);
  FieldReference shown(nullptr, &total);
  // Counted as a Hold and not as a use, so it does not keep the total in the collection once the
  // use is gone.
  const FieldReference heldByData(nullptr, &total, CountedAs::Hold);
  CHECK(summaries->Count() == 1);
  shown.Set(nullptr);
  CHECK(summaries->Count() == 0);
}
