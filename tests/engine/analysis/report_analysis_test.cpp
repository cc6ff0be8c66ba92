/*
 * Runs the analysis of one sample report again and again and checks what it finds changed, where
 * it places values in a record, and when it evaluates formulas. Earnings builds that report and
 * owns both the formatted view and the analysis made on it. Its analyse method rebuilds the view,
 * sets the range of groups, runs the analysis and returns the changes of that run alone. Tests
 * that compare two states therefore call it once to settle the starting point, then edit, then
 * call it again.
 */
#include "engine/analysis/report_analysis.h"

#include <doctest/doctest.h>

#include "report/bands/layout_edits.h"
#include "report/definition/formatted_report.h"
#include "report/fields/special_fields.h"
#include "report/objects/field_object.h"
#include "report/sources/data_source_manager.h"
#include "support/test_report.h"

using namespace vr;

namespace {

using enum Change;

// The numbers of the changes, for a message that can be read.
std::string numbersOf(Changes changes) {
  std::string numbers;
  // Goes by number up to CrossTabs, so a change added after that one in the enum would be left out
  // of the message. Changes 1 and 3 give "1 3 ".
  for (int i = 0; i <= int(CrossTabs); ++i)
    if (changes.Has(Change(i))) numbers += std::to_string(i) + ' ';
  return numbers;
}

// Orders by country, with what they earn.
struct Earnings : TestReport {
  // The three formulas differ in when they can be evaluated: Plain is free to wait, Counted is
  // tied to reading and Shown to printing. Tests replace the text of one of them and look at what
  // follows from it.
  Earnings() {
    database().linkTables();
    addGroup(field("Customers.Country"));
    show(field("Orders.Amount"));
    show(field("Orders.Date"));
    show(addFormula("Plain", "{Orders.Quantity} * 2"));
    show(addFormula("Counted", "WhileReadingRecords; NumberVar n := n + {Orders.Quantity}"));
    show(addFormula("Shown", "WhilePrintingRecords; NumberVar shown := shown + 1"));
    show(summary(field("Orders.Amount"), 1));
  }

  // Each call inserts a new object into the details, so showing the same field twice gives two
  // objects for one field.
  RDFieldDefinition& show(RDFieldDefinition& field) {
    InsertObject(definition(), std::make_unique<RDFieldObject>(&details(), &field, nullptr), details(),
                 {0, 0, 900, 200});
    return field;
  }
  void setText(std::string_view name, std::string text) {
    // The cast is unchecked, so the name must be that of a formula. It is written with its sign,
    // as in "@Plain", although addFormula takes it without.
    auto& formula = static_cast<RDFormulaFieldDefinition&>(field(name));
    formula.SetFormulaText(std::move(text));
    // A text that does not compile throws here, so a mistake in a case cannot pass for an
    // unchanged formula.
    must(formula.Compile());
  }
  void select(std::string condition) {
    definition().GetRecordSelectionFormula()->SetFormulaText(std::move(condition));
    must(definition().CompileSelectionFormulas());
  }
  RDGroupOptions& group() { return definition().GetGroupAreaPair(0)->GetGroupOptions(); }

  // What has changed since the last call.
  Changes analyse(bool direct = false) {
    // The details come one level after the last group, so a report with one group gives 2. It is
    // worked out on each call because an edit may have added a group.
    const uint16_t details = definition().GetNumberOfGroups() + 1;
    // The view has to be built again before the analysis runs, as objects or groups may have been
    // added since the last call.
    must(view->Build({0, details, true, true}));
    analysis->SetGroupRange({0, details}, true);
    // Taken before the run, so that GetChangesSince covers this run and none of the earlier ones.
    const uint32_t before = analysis->GetRunNumber();
    must(analysis->Analyse({.direct = direct}));
    return analysis->GetChangesSince(before);
  }
  FieldPlace placeOf(std::string_view name) {
    ValueDescription description;
    must(analysis->DescribeValue(field(name), description));
    return description.place;
  }
  bool isComputed(std::string_view name) {
    ValueDescription description;
    must(analysis->DescribeValue(field(name), description));
    // The tests below take Computed to mean that the formula waits for printing instead of having
    // its value in the record.
    return description.origin == ValueDescription::Origin::Computed;
  }

  // The order of these two members matters: they are initialised as declared, and the analysis is
  // made from the view. Both exist before the constructor's body adds the group and the fields.
  Ref<RDFormattedReport> view = makeRef<RDFormattedReport>(definition());
  Ref<DSReportAnalysis> analysis = makeRef<DSReportAnalysis>(*view);
};

}  // namespace

TEST_CASE("An edit changes no more than what rests on it") {
  const struct {
    const char* edit;
    void (*make)(Earnings&);
    Changes changes;
  } kEdits[] = {
      {"nothing", [](Earnings&) {}, {}},
      {"another column", [](Earnings& r) { r.show(r.field("Orders.Discount")); }, {ReadFields}},
      {"a column twice", [](Earnings& r) { r.show(r.field("Orders.Amount")); }, {}},
      {"a formula that only printing needs",
       [](Earnings& r) { r.setText("@Plain", "{Orders.Quantity} * 3"); },
       {WhilePrintingFormulas}},
      {"a formula of reading time",
       [](Earnings& r) { r.setText("@Counted", "WhileReadingRecords; NumberVar n := {Orders.Quantity}"); },
       {WhileReadingFormulas}},
      {"a formula that counts what is printed",
       [](Earnings& r) { r.setText("@Shown", "WhilePrintingRecords; NumberVar shown := 1"); },
       {WhilePrintingFormulas}},
      {"a variable of reading time that pages begin to use",
       [](Earnings& r) { r.setText("@Shown", "WhilePrintingRecords; NumberVar n"); },
       {WhileReadingFormulas, WhilePrintingFormulas}},
      {"a formula that pages evaluate, with a variable that they have had",
       [](Earnings& r) {
         r.setText("@Shown", "WhilePrintingRecords; NumberVar n");
         // This run uses up the change that comes from the pages beginning to use n. What is left
         // for the final run is the new text with n / 2, so only the formulas of printing time are
         // expected.
         r.analyse();
         r.setText("@Shown", "WhilePrintingRecords; NumberVar n; n / 2");
       },
       {WhilePrintingFormulas}},
      {"a summary",
       [](Earnings& r) { r.show(r.summary(r.field("Orders.Amount"), 0, vrSTAverage)); },
       {Summaries}},
      {"the order of groups",
       [](Earnings& r) { r.group().SetSortDirection(vrDescendingOrder); },
       {Groups, SortKeys}},
      {"only the best groups", [](Earnings& r) { r.group().SetTopOrBottomN(1, true); }, {GroupTopN}},
      {"another group", [](Earnings& r) { r.addGroup(r.field("Orders.Date")); }, {Groups, SortKeys}},
      {"the order of records",
       [](Earnings& r) {
         r.definition().SetRecordSortField(0, std::make_unique<RDSortField>(&r.field("Orders.Date")));
       },
       {SortKeys}},
      {"groups as they come",
       [](Earnings& r) { r.group().SetSortDirection(vrOriginalOrder); },
       {Groups, SortKeys, WhileReadingFormulas}},
  };
  for (const auto& edit : kEdits) {
    CAPTURE(std::string(edit.edit));
    Earnings report;
    report.analyse();
    // The first run finds everything new. Only when a second one finds nothing can the changes
    // after the edit be put down to the edit.
    CHECK(report.analyse().IsEmpty());
    edit.make(report);
    CHECK(numbersOf(report.analyse()) == numbersOf(edit.changes));
    // A change is reported once. The run after it already compares with the edited report.
    CHECK(report.analyse().IsEmpty());
  }
}

TEST_CASE("Each value has its own place in a record") {
  Earnings report;
  report.definition().SetRecordSortField(0, std::make_unique<RDSortField>(&report.field("Orders.Date")));
  // Groups in original order need a number for each record, which is kept among the values of
  // reading time. It also takes the place of the group's field as a sort key below.
  report.group().SetSortDirection(vrOriginalOrder);
  report.analyse();
  const LayoutNumbers& layout = report.analysis->GetLayout();
  // Country, Amount, Date and Quantity. Date is both shown and sorted by, but is counted once.
  CHECK(layout.otherColumns == 4);
  CHECK(layout.specialFields == 13);
  CHECK(layout.whileReadingFormulas == 2);  // with the number of the group
  // One byte in front, then the group's number with 4 bytes from offset 1, and Counted with 8
  // bytes from offset 5, which makes 13.
  CHECK(layout.whileReadingLength == 1 + 4 + 8);

  // Both pairs must have the same type to form one list, hence the conversion to int.
  for (const auto& [kind, length] : {std::pair(RecordKind::Record, layout.recordLength - 4),
                                     std::pair(RecordKind::Formula, int(layout.whileReadingLength))}) {
    // The first byte after the field before. As each field must begin there or later, no two can
    // overlap. For the formulas, the group's number ends at 1 + 4 = 5, just where Counted begins.
    uint32_t end = 0;
    for (const FieldPlace& place : report.analysis->GetRecordLayout(kind).fields) {
      CHECK(place.offset >= end);
      end = place.offset + place.length;
    }
    CHECK(end <= uint32_t(length));
  }
  CHECK(report.analysis->GetGroupNumberPlace(1) == FieldPlace{1, 0, 4, FieldType::Int32u, true});
  CHECK(report.placeOf("@Counted") == FieldPlace{5, 1, 8, FieldType::Number, true});

  const SortFieldList& keys = report.analysis->GetSortKeys();
  // REQUIRE stops the test here if the number is wrong, since the next line reads both keys by
  // index.
  REQUIRE(keys.size() == 2);
  // The first key is the group's number, known by its offset of 1 and by having no field; the
  // second is the date. The extra parentheses are needed because doctest cannot take && apart in
  // an expression.
  CHECK((keys[0].place.offset == 1 && !keys[0].field && keys[1].place == report.placeOf("Orders.Date")));

  ValueDescription description;
  // Nothing in this report uses Stamp. DescribeValue is called directly because placeOf would
  // throw on the error that is expected here.
  CHECK(report.analysis->DescribeValue(report.field("Orders.Stamp"), description) ==
        error::fieldWithoutValue);
}

TEST_CASE("Formulas that only printing needs are evaluated then, unless records are read directly") {
  // Plain may wait as long as whatever uses it waits too, as with Twice, which is itself only
  // shown. A single use that needs the value while records are read, or a look at the next record,
  // is enough to rule that out.
  const struct {
    const char* use;
    void (*make)(Earnings&);
    bool waits;
  } kUses[] = {
      {"it is only shown", [](Earnings&) {}, true},
      {"a summary", [](Earnings& r) { r.show(r.summary(r.field("@Plain"))); }, false},
      {"the order of records",
       [](Earnings& r) {
         r.definition().SetRecordSortField(0, std::make_unique<RDSortField>(&r.field("@Plain")));
       },
       false},
      {"a group", [](Earnings& r) { r.addGroup(r.field("@Plain")); }, false},
      {"the selection", [](Earnings& r) { r.select("{@Plain} > 1"); }, false},
      {"a formula that counts",
       [](Earnings& r) { r.setText("@Counted", "WhileReadingRecords; NumberVar n := {@Plain}"); }, false},
      {"a formula that waits too", [](Earnings& r) { r.show(r.addFormula("Twice", "{@Plain} * 2")); }, true},
      {"a value of the next record", [](Earnings& r) { r.show(r.addFormula("Following", "Next({@Plain})")); },
       false},
  };
  for (const auto& use : kUses) {
    CAPTURE(std::string(use.use));
    Earnings report;
    use.make(report);
    report.analyse();
    CHECK(report.isComputed("@Plain") == use.waits);
    // The same report is analysed once more, now for direct reading. Whatever uses Plain, it must
    // no longer wait.
    report.analyse(true);
    CHECK_FALSE(report.isComputed("@Plain"));
  }
}

TEST_CASE("Formulas that keep state are evaluated with the first section of an area that shows them") {
  Earnings report;

  report.analyse();
  const DSSectionAssociationItem* item = report.analysis->GetSectionFormulas(report.details());
  REQUIRE(item);
  // Plain and Counted are shown in the same section, but only Shown changes a variable while
  // printing, so it is the one formula that the section has to evaluate.
  REQUIRE(item->GetItems().size() == 1);
  CHECK(item->GetItems()[0]->GetField() == &report.field("@Shown"));
}

TEST_CASE("The selection is another one when it or a formula that it uses has changed") {
  // The case "its layout" differs from the selection only by spaces, so the texts cannot simply be
  // compared character by character.
  const struct {
    const char* edit;
    void (*make)(Earnings&);
    bool changes;
  } kEdits[] = {
      {"nothing", [](Earnings&) {}, false},
      {"its text", [](Earnings& r) { r.select("{@Plain} > 2"); }, true},
      {"its layout", [](Earnings& r) { r.select(" {@Plain}  > 1"); }, false},
      {"none any more", [](Earnings& r) { r.select(""); }, true},
      {"a formula that it uses", [](Earnings& r) { r.setText("@Plain", "{Orders.Quantity} * 3"); }, true},
      {"another formula", [](Earnings& r) { r.setText("@Shown", "WhilePrintingRecords; 1"); }, false},
  };
  for (const auto& edit : kEdits) {
    CAPTURE(std::string(edit.edit));
    Earnings report;
    report.select("{@Plain} > 1");
    report.analyse();
    bool changed = false;
    must(report.analysis->GetResult(changed));
    // The question is asked once before the edit, so that a true answer afterwards can only come
    // from the edit.
    CHECK_FALSE(changed);
    edit.make(report);
    // There is no new analysis between the edit and this call. The selection as it is now is
    // measured against the one last analysed.
    must(report.analysis->GetResult(changed));
    CHECK(changed == edit.changes);
  }
}
