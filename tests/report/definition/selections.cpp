/*
 * Checks how a report's selections are edited: sort and bursting fields, Top N, selection
 * formulas, renamed fields in formula texts, and which fields can be evaluated beside others. The
 * cases build a fresh TestReport, change it through the definition or the free functions, and read
 * lists, texts and use back. Where notices matter, a lambda in onChange keeps what they carried.
 * Steps within a case build on each other, so their order matters.
 */
#include <doctest/doctest.h>

#include "report/definition/change.h"
#include "report/fields/constant_fields.h"
#include "report/fields/field_names.h"
#include "support/full_report.h"

using namespace vr;

namespace {

// Puts a space behind each name, so that one string comparison covers contents and order; an empty
// list gives an empty string.
std::string recordSortsOf(const TestReport& report) {
  std::string names;
  for (auto& sort : report.definition().GetRecordSortFields()) names += sort->GetField()->GetName() + " ";
  return names;
}

}  // namespace

TEST_CASE("Sort fields are set, swapped and removed by their index") {
  TestReport report;
  RDReportDefinition& definition = report.definition();
  auto set = [&](int32_t index, std::string_view field) {
    return definition.SetRecordSortField(index, std::make_unique<RDSortField>(&report.field(field)));
  };
  // The list is empty, so index 1 would leave a gap; an index may replace an entry or equal the
  // size, which appends. Neither this refusal nor that of a null sort field may mark the document
  // as modified.
  CHECK(!set(1, "Orders.Id"));
  CHECK(!definition.SetRecordSortField(0, nullptr));
  CHECK(!report.document().IsModified());
  // Indexes 0, 1 and 2 append, as each equals the size at that moment. The last call replaces
  // entry 0, so Id gives way to Amount and loses its only use.
  CHECK((set(0, "Orders.Id") && set(1, "Orders.Date") && set(2, "Orders.Time") && set(0, "Orders.Amount")));
  CHECK(recordSortsOf(report) == "Amount Date Time ");
  CHECK(!report.field("Orders.Id").IsUsed());

  CHECK(definition.SwapRecordSortFields(0, 2));
  // Swapping an index with itself succeeds before its range matters: there is no entry 7 among the
  // three.
  CHECK(definition.SwapRecordSortFields(7, 7));
  CHECK(!definition.SwapRecordSortFields(0, 3));
  CHECK(!definition.RemoveRecordSortField(3));
  // After the swap the order is Time, Date, Amount, so index 1 takes out Date.
  CHECK(definition.RemoveRecordSortField(1));
  CHECK(recordSortsOf(report) == "Time Amount ");

  // These pointers belong to the list that is about to be replaced, so the setter must not destroy
  // the old entries before it has taken over what they say.
  const RDSortField* own[] = {definition.GetRecordSortField(1), definition.GetRecordSortField(0)};
  definition.SetRecordSortFields(own);
  CHECK(recordSortsOf(report) == "Amount Time ");
}

TEST_CASE("Sort fields and bursting fields go with their field") {
  TestReport report;
  RDReportDefinition& definition = report.definition();
  RDFieldDefinition& twice = report.addFormula("Twice", "{Orders.Amount} * 2");
  definition.SetRecordSortField(0, std::make_unique<RDSortField>(&twice));
  definition.SetGroupSortField(0, std::make_unique<RDSortField>(&twice));
  auto bursting = std::make_unique<RDBurstingField>();
  bursting->SetField(&twice);
  definition.AddBurstingField(std::move(bursting));

  // Removing the formula must clear its entries from all three lists, or they would point to a
  // field that is gone.
  report.fields().RemoveField(twice);
  CHECK(definition.GetRecordSortFields().IsEmpty());
  CHECK(definition.GetGroupSortFields().IsEmpty());
  CHECK(definition.GetBurstingFields().IsEmpty());
}

TEST_CASE("Top N ends with the last sort field of its group") {
  TestReport report;
  RDReportDefinition& definition = report.definition();
  RDGroupOptions& group = report.addGroup(report.field("Customers.Country")).GetGroupOptions();
  group.SetTopOrBottomN(vrTopNGroups, true);
  // Appending at the current size gives the group two sort fields, the sum at index 0 and the
  // maximum at index 1.
  for (VRSummaryType operation : {vrSTSum, vrSTMaximum})
    definition.SetGroupSortField(
        definition.GetGroupSortFields().GetSize(),
        std::make_unique<RDSortField>(&report.summary(report.field("Orders.Amount"), 1, operation)));
  // The maximum moves up to index 0, so Top N still has something to go by. The next removal
  // empties the list and puts the group back to all groups unsorted; a third finds nothing and
  // fails.
  CHECK(definition.RemoveGroupSortField(0, true));
  CHECK(group.GetTopOrBottomN() == vrTopNGroups);
  CHECK(definition.RemoveGroupSortField(0, true));
  CHECK(group.GetTopOrBottomN() == vrAllGroupsUnsorted);
  CHECK(!definition.RemoveGroupSortField(0, true));
}

TEST_CASE("A new selection is compiled, and told with the text from before") {
  TestReport report;
  RDFormulaFieldDefinition& selection = *report.definition().GetRecordSelectionFormula();
  std::vector<std::string> before;
  report.onChange = [&](int32_t code, QMChangeData* notice) {
    if (code == ChangeFormulaText) before.push_back(static_cast<FieldTextNotice*>(notice)->before);
  };
  CHECK(report.definition().SetSelectionFormula(selection, "{Orders.Shipped}", FLSyntax::Vantrel) == 0);
  CHECK(report.field("Orders.Shipped").IsUsed());
  // A text that does not compile returns an error but is kept, and its notice is sent all the
  // same, which is why two old texts are collected.
  CHECK(report.definition().SetSelectionFormula(selection, "1 +", FLSyntax::Vantrel) != 0);
  CHECK(selection.GetFormulaText() == "1 +");
  CHECK(before == std::vector<std::string>{"", "{Orders.Shipped}"});
}

TEST_CASE("A renamed field is renamed in every formula, and only there") {
  const struct {
    int32_t code;
    void (*rename)(TestReport&);
    std::string text;
  } cases[] = {
      {1013,
       [](TestReport& r) {
         RenameFormulaField(r.definition(), *r.fields().FindFormulaFieldByName("A"), "B");
       },
       "{@B} + {?A} + {#A} + {@AA}"},
      {1017,
       [](TestReport& r) {
         RenameParameterField(r.definition(), *r.fields().FindParameterFieldByName("A"), "B");
       },
       "{@A} + {?B} + {#A} + {@AA}"},
      {1059,
       [](TestReport& r) {
         RenameRunningTotalField(r.definition(), *r.fields().FindRunningTotalFieldByName("A"), "B");
       },
       "{@A} + {?A} + {#B} + {@AA}"},
  };
  for (auto& c : cases) {
    CAPTURE(c.code);
    TestReport report;
    // Three fields of different kinds share the name A, and AA merely begins with it, so a plain
    // text replacement would also change references it must leave alone.
    report.addFormula("A", "{Orders.Id}");
    report.addFormula("AA", "2");
    report.addParameter("A", FieldType::Number);
    addRunningTotal(report, "A", report.field("Orders.Quantity"));
    FormulaReference all(nullptr, &report.addFormula("All", "{@A} + {?A} + {#A} + {@AA}"));
    FormulaReference outer(nullptr, &report.addFormula("Outer", "{@All} * 2"));
    // Same text as All but without a reference holding it, to show that the renaming reaches
    // formulas nobody uses.
    auto& unused = report.addFormula("Unused", all->GetFormulaText());
    std::string before;
    report.onChange = [&](int32_t code, QMChangeData* notice) {
      if (code == c.code) before = static_cast<FieldTextNotice*>(notice)->before;
    };

    c.rename(report);
    CHECK(before == "A");
    CHECK(all->GetFormulaText() == c.text);
    CHECK(unused.GetFormulaText() == c.text);
    // Outer names All and not A, yet it depends on it, so it too must be compiled again after the
    // renaming.
    CHECK((all->IsCompiled() && outer->IsCompiled()));
    CHECK(report.errors.empty());
  }
}

TEST_CASE("A field can stand beside a total of the groups that are made on it") {
  TestReport report;
  report.addGroup(report.field("Customers.Country"));
  report.addGroup(report.field("Customers.Name"));
  report.addParameter("Least", FieldType::Number);
  RDFieldDefinition& amount = report.field("Orders.Amount");
  const FieldReference total(nullptr, &report.summary(amount, 0)),
      ofCountry(nullptr, &report.summary(amount, 1)), ofName(nullptr, &report.summary(amount, 2)),
      upper(nullptr, &report.addFormula("Upper", "UpperCase({Customers.Country})")),
      late(nullptr, &report.addFormula("Late", "WhilePrintingRecords; 1"));
  // Group 2 (names) lies within group 1 (countries), and level 0 is the whole report. A country
  // has one value throughout a name group, so it can stand beside ofName; a grand total spans many
  // countries, so there it cannot.
  const struct {
    RDFieldDefinition* field;
    RDFieldDefinition* beside;
    bool can;
  } cases[] = {
      {&report.field("Customers.Country"), ofName.get(), true},
      {&report.field("Customers.Name"), ofName.get(), true},
      {&report.field("Customers.Name"), ofCountry.get(), false},
      {&report.field("Customers.Country"), total.get(), false},
      {&amount, &report.field("Orders.Id"), true},
      {&report.field("?Least"), total.get(), true},
      {ofCountry.get(), ofName.get(), true},
      {ofCountry.get(), &amount, false},
      {upper.get(), ofCountry.get(), true},
      {upper.get(), total.get(), false},
      {late.get(), &amount, false},
      {report.fields().FindSpecialVarField(vrSVTPrintDate), &amount, false},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    CHECK(CanEvaluateWithFields(report.definition(), *c.field, {&c.beside, 1}) == c.can);
  }
}
