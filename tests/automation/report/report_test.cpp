// What the members of a report do beyond keeping a value.
#include "automation/report/report.h"

#include "client/Report.h"
#include "client/SortFields.h"
#include "support/folder.h"
#include "support/handles.h"
#include "support/test_report.h"

using namespace vr;
using client::Report;

namespace {

struct Call {
  const char* what;
  std::function<void()> call;
  std::string failure;
};

void checkCalls(std::initializer_list<Call> rows) {
  for (const Call& row : rows) {
    INFO(row.what);
    CHECK(failureOf(row.call) == row.failure);
  }
}

}  // namespace

TEST_CASE("Groups are added at a place counted from 0, and deleted by one counted from 1") {
  TestReport test;
  const Report report = handleOf<Report>(test.document());
  const client::Object country(ComPtr<IDispatch>(test.field("Customers.Country").GetIDispatch(false)));
  const client::Object amount(ComPtr<IDispatch>(test.field("Orders.Amount").GetIDispatch(false)));
  const auto add = [&](int16_t place, const client::Object& field, VRGroupCondition condition = vrGCAnyValue,
                       VRSortDirection order = vrAscendingOrder) {
    return [=] {
      report.AddGroup(place, field, condition, order);
    };
  };
  checkCalls({
      {"the first", add(-1, country), ""},
      {"outside the first", add(0, amount), ""},
      {"beyond the end", add(3, amount), "Invalid group number."},
      {"an order of groups", add(0, amount, vrGCAnyValue, vrSpecifiedOrder), "Invalid sort direction."},
      {"days of a text", add(0, country, vrGCDaily), "Invalid group condition."},
      {"no field", add(0, {}), "E_INVALIDARG"},
      {"the list of sort fields", add(0, report.RecordSortFields()), "E_INVALIDARG"},
  });
  REQUIRE(report.NumberOfGroup() == 2);
  CHECK(test.definition().GetGroupAreaPair(0)->GetGroupOptions().GetConditionField() ==
        &test.field("Orders.Amount"));

  checkCalls({{"0", [&] { report.DeleteGroup(0); }, "E_INVALIDARG"},
              {"the outermost", [&] { report.DeleteGroup(1); }, ""},
              {"one more than there are", [&] { report.DeleteGroup(2); }, "E_INVALIDARG"}});
  CHECK(test.definition().GetGroupAreaPair(0)->GetGroupOptions().GetConditionField() ==
        &test.field("Customers.Country"));
}
