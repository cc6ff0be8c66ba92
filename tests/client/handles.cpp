// The generated handles, over objects that this process makes itself.
#include "automation/report/sort_fields.h"
#include "client/SortField.h"
#include "client/SortFields.h"
#include "model/IReportEvent.h"
#include "support/handles.h"
#include "support/test_report.h"

using namespace vr;

TEST_CASE("Handles go through a collection, change its items and tell failures") {
  TestReport report;
  const char* kFields[] = {"Customers.Country", "Orders.Amount"};
  for (int32_t i = 0; const char* name : kFields)
    REQUIRE(report.definition().SetRecordSortField(i++, std::make_unique<RDSortField>(&report.field(name))));
  const auto keys =
      handleOf<client::SortFields>(*makeKept<CMSortFields>(report.document(), CMSortFields::OfRecords));

  REQUIRE(keys.Count() == 2);
  int32_t descending = 0;
  for (const client::SortField& key : keys) {
    key.setSortDirection(vrDescendingOrder);
    descending += keys[1].SortDirection() == vrDescendingOrder;
  }
  CHECK(descending == 2);
  CHECK(report.definition().GetRecordSortField(1)->GetDirection() == vrDescendingOrder);

  CHECK(failureOf([&] { keys[3]; }) == "DISP_E_BADINDEX");
  CHECK(failureOf([&] { keys[1].setSortDirection(vrSpecifiedOrder); }) == "E_INVALIDARG");
  CHECK(failureOf([] { client::SortField().SortDirection(); }) == "E_POINTER");
  CHECK(keys[1].as<client::SortFields>() == client::SortFields());
}

TEST_CASE("A listener hears its event and answers it until it ends") {
  TestReport report;
  ComPtr<IUnknown> source;
  REQUIRE(report.document().ExternalQueryInterface(IUnknown::iid, source.outVoid()) == S_OK);
  {
    const client::Listening listening(source.get(), IReportEvent::iid, 1, [](std::vector<client::Value>& a) {
      CHECK(!a[0].flag());
      a[0] = client::Value(true);
    });
    CHECK(report.document().FireNoData());
  }
  CHECK(!report.document().FireNoData());
}
