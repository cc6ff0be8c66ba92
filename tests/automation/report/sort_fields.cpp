/*
 * Drives the collection of sort keys as an automation client does, by name through IDispatch, and
 * compares the outcome with the report definition underneath. Client wraps a dispatch pointer:
 * call and put hand back the raw status so that refusals can be checked, while get expects
 * success. The cases make a collection for the records or for the groups, add or change keys
 * through it, and then read the definition or the collection's own count. The group case calls the
 * C++ object directly, as it needs the described error and not just a status.
 */
#include "automation/report/sort_fields.h"

#include "platform/com/dispatch.h"
#include "report/definition/change.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// The status behind a failure that was described, or the failure itself.
struct Client {
  ComPtr<IDispatch> object;

  explicit Client(CCmdTarget& target) {
    REQUIRE(target.ExternalQueryInterface(IDispatch::iid, object.outVoid()) == S_OK);
  }
  explicit Client(const Variant& v) : object(v.pdispVal) {}
  // Both flags go along, so one helper serves methods such as Delete and properties such as Count.
  HRESULT call(const char* name, std::initializer_list<Variant> args, Variant* result = nullptr) const {
    return callMember(object.get(), name, DISPATCH_METHOD | DISPATCH_PROPERTYGET, args, result);
  }
  Variant get(const char* name, std::initializer_list<Variant> args = {}) const {
    Variant result;
    CHECK(call(name, args, &result) == S_OK);
    return result;
  }
  HRESULT put(const char* name, const Variant& value) const { return putProperty(object.get(), name, value); }
};

}  // namespace

TEST_CASE("Clients order the records by fields") {
  TestReport report;
  const Kept<CMSortFields> made = makeKept<CMSortFields>(report.document(), CMSortFields::OfRecords);
  const Client keys(*made);
  RDFieldDefinition& amount = report.field("Orders.Amount");
  // The key goes straight into the definition after the collection was made, so a count of 1 shows
  // that the collection follows the definition.
  REQUIRE(report.definition().SetRecordSortField(0, std::make_unique<RDSortField>(&amount)));
  CHECK(keys.get("Count").lVal == 1);

  // Clients count keys from 1 and the definition from 0: Item 1 is GetRecordSortField(0).
  const Client first(keys.get("Item", {1}));
  CHECK(first.get("SortDirection").lVal == vrAscendingOrder);
  CHECK(first.put("SortDirection", vrDescendingOrder) == S_OK);
  CHECK(report.definition().GetRecordSortField(0)->GetDirection() == vrDescendingOrder);
  CHECK(report.sent(ChangeSortFields));
  CHECK(first.put("SortDirection", vrOriginalOrder) == E_INVALIDARG);
  CHECK(keys.call("Item", {2}) == DISP_E_BADINDEX);
  CHECK(keys.call("Delete", {0}) == E_INVALIDARG);

  // Until the matching end, both the collection and a key already handed out refuse changes. The
  // Add calls below need the printing to be over.
  report.document().BeginPrintFormatting();
  CHECK(keys.call("Delete", {1}) == E_ACCESSDENIED);
  CHECK(first.put("SortDirection", vrAscendingOrder) == E_ACCESSDENIED);
  report.document().EndPrintFormatting();

  const FieldArgument country(&report.document(), Variant("{Customers.Country}"));
  CHECK(made->Add(Ready(), country, vrOriginalOrder).platform == E_INVALIDARG);
  // The returned error tests true on failure, so the negation means that the key was added.
  CHECK(!made->Add(Ready(), country, vrAscendingOrder));
  CHECK(report.definition().GetRecordSortField(1)->GetField() == country.get());
  CHECK(keys.call("Delete", {2}) == S_OK);

  CHECK(keys.call("Delete", {1}) == S_OK);
  CHECK(keys.get("Count").lVal == 0);
  CHECK(first.call("SortDirection", {}) == E_POINTER);  // the proxy outlives its key
}

TEST_CASE("Clients hear which fields cannot order the records") {
  TestReport report;
  report.addFormula("Printed", "WhilePrintingRecords; {Orders.Amount}");
  report.addFormula("Read", "{Orders.Amount} * 2");
  report.addFormula("Constant", "2");
  const Kept<CMSortFields> made = makeKept<CMSortFields>(report.document(), CMSortFields::OfRecords);
  const Client keys(*made);
  REQUIRE(
      report.definition().SetRecordSortField(0, std::make_unique<RDSortField>(&report.field("Orders.Id"))));
  const Client first(keys.get("Item", {1}));
  const struct {
    const char* field;
    HRESULT status;
  } kFields[] = {
      {"{Orders.Notes}", E_INVALIDARG},  // a memo
      {"{Orders.Photo}", E_INVALIDARG},
      {"{@Printed}", E_INVALIDARG},
      {"Sum ({Orders.Amount})", E_INVALIDARG},
      {"{Customers.Country}", S_OK},
      {"{@Read}", S_OK},
      {"{@Constant}", S_OK},
  };
  for (const auto& [field, status] : kFields) {
    CAPTURE(field);
    const int32_t before = made->Count();
    const FieldArgument argument(&report.document(), Variant(field));
    const Client dispatch(*argument->GetProxy());
    CHECK(keys.call("Add", {dispatch.object.get(), vrAscendingOrder}) == status);
    // The comparison adds 1 for an accepted field and 0 for a refused one, so a refusal must leave
    // no key behind.
    CHECK(made->Count() == before + (status == S_OK));
    // An accepted field is by now also the field of the key just added; the first key may still
    // take it.
    CHECK(first.put("Field", dispatch.object.get()) == status);
  }
}

TEST_CASE("Clients order groups by their own summaries only") {
  TestReport report;
  report.addGroup(report.field("Customers.Country"));
  const Kept<CMSortFields> made = makeKept<CMSortFields>(report.document(), CMSortFields::OfGroups);
  const auto add = [&](const char* field) {
    return made->Add(Ready(), FieldArgument(&report.document(), Variant(field)), vrDescendingOrder).error;
  };
  CHECK(add("{Orders.Amount}") == error::invalidSummaryField);
  // A total over the whole report belongs to no group; the next one names the group's field and is
  // accepted.
  CHECK(add("Sum ({Orders.Amount})") == error::invalidSummaryField);
  CHECK(add("Sum ({Orders.Amount}, {Customers.Country})") == 0);
  CHECK(made->Count() == 1);
}
