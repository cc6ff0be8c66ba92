// The generated handles, over objects that this process makes itself.
#include "support/handles.h"

#include "automation/report/sort_fields.h"
#include "client/Application.h"
#include "client/DFieldDefinition.h"
#include "client/DReport.h"
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/Report.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SortField.h"
#include "client/SortFields.h"
#include "model/IReportEvent.h"
#include "served/IDFieldDefinition.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Serves IDFieldDefinition from this process and answers with letters outside ASCII, so that the
// test also shows whether text passes through a handle unharmed.
class Named : public Faces<Named, ServedWrapper, IDFieldDefinition> {
 public:
  using Faces::Faces;
  std::string getFieldFullName() const { return "{Größe}"; }
};

}  // namespace

TEST_CASE("Handles go through a collection, change its items and tell failures") {
  TestReport report;
  const char* kFields[] = {"Customers.Country", "Orders.Amount"};
  // The report counts its sort fields from 0, while the handles below count from 1: keys[1] is the
  // field at index 0.
  for (int32_t i = 0; const char* name : kFields)
    REQUIRE(report.definition().SetRecordSortField(i++, std::make_unique<RDSortField>(&report.field(name))));
  const auto keys =
      handleOf<client::SortFields>(*makeKept<CMSortFields>(report.document(), CMSortFields::OfRecords));

  REQUIRE(keys.Count() == 2);
  int32_t descending = 0;
  for (const client::SortField& key : keys) {
    key.setSortDirection(vrDescendingOrder);
    // Counts the rounds in which the first key reads as descending. The first round has just
    // changed it and the second must still find it so, which makes 2; a loop over mere copies
    // would leave it at 0.
    descending += keys[1].SortDirection() == vrDescendingOrder;
  }
  CHECK(descending == 2);
  // Asks the report itself and not a handle; index 1 is the last key, so the loop has reached the
  // end.
  CHECK(report.definition().GetRecordSortField(1)->GetDirection() == vrDescendingOrder);

  // With two keys the valid numbers are 1 and 2.
  CHECK(failureOf([&] { keys[3]; }) == "DISP_E_BADINDEX");
  CHECK(failureOf([&] { keys[1].setSortDirection(vrSpecifiedOrder); }) == "E_INVALIDARG");
  // A handle without an object fails with a code when it is called.
  CHECK(failureOf([] { client::SortField().SortDirection(); }) == "E_POINTER");
  // Asking for an interface that the object lacks gives an empty handle and does not throw.
  CHECK(keys[1].as<client::SortFields>() == client::SortFields());
}

TEST_CASE("A failure says in words what was wrong") {
  const client::Report report = client::Application::create().NewReport();
  const struct {
    std::function<void()> call;
    const char* words;
  } kCases[] = {
      {[&] { report.Sections()[9]; }, "There is no item of this number or name."},
      {[&] { report.Sections()["D"].AddFieldObject("{Orders.id}", 0, 0); }, "This field name is not known."},
      {[&] { report.Sections()["D"].AddFieldObject({}, 0, 0); }, "A value is missing or not valid."},
  };
  for (auto& c : kCases) {
    // Starts empty in each round, so a call that does not throw fails the comparison.
    std::string words;
    try {
      c.call();
    } catch (const std::exception& failure) {
      words = failure.what();
    }
    CHECK(words == c.words);
  }
}

TEST_CASE("A call fills several arguments, and an interface without IDispatch has a handle too") {
  TestReport report;
  const auto formulas = handleOf<client::Report>(report.document()).FormulaFields();
  // Starts as true, so that the false below can come from nothing but the call.
  bool isGood = true;
  std::string message;
  formulas.Add("Half", "1 +").Check(isGood, message);
  CHECK(!isGood);
  CHECK(message != "");
  formulas.Add("Whole", "1 + 1").Check(isGood, message);
  CHECK(isGood);

  const Kept<Named> named = makeKept<Named>(report.document());
  const auto object = handleOf<client::DFieldDefinition>(*named);
  CHECK(object.getFieldFullName() == "{Größe}");
  CHECK(!object.as<client::DReport>());
}

TEST_CASE("A listener hears its event and answers it until it ends") {
  TestReport report;
  ComPtr<IUnknown> source;
  REQUIRE(report.document().ExternalQueryInterface(IUnknown::iid, source.outVoid()) == S_OK);
  {
    // The listener is bound to this object, so the end of the block silences it. Its argument
    // arrives as false, and what it writes into a[0] becomes the result of FireNoData: true within
    // the block, false again after it.
    const client::Listening listening(source.get(), IReportEvent::iid, 1, [](std::vector<client::Value>& a) {
      CHECK(!a[0].flag());
      a[0] = client::Value(true);
    });
    CHECK(report.document().FireNoData());
  }
  CHECK(!report.document().FireNoData());
}
