/*
 * Checks which work a query leaves to the database server: sorting, grouping with totals, and
 * selection. The first three tests set up a small report, have its level ranges analysed and ask
 * what follows from the analysis. The last one takes the other side and holds a reader's values
 * against a tree of selection ranges.
 */
#include "engine/analysis/server_work.h"

#include "served_report.h"

using namespace vr;

TEST_CASE("A server sorts when it knows the order of all groups and records") {
  using R = ServedReport&;
  const struct {
    const char* order;
    void (*make)(R);
    bool sorts;
  } cases[] = {
      {"none", [](R) {}, true},
      {"by a column", [](R r) { r.sortBy("T.S", vrDescendingOrder); }, true},
      {"by a formula", [](R r) { r.sortBy("@Twice"); }, false},
      {"groups in original order", [](R r) { r.addGroup(r.field("T.S"), 0, vrOriginalOrder); }, true},
      {"groups in original order, then a column",
       [](R r) {
         r.addGroup(r.field("T.S"), 0, vrOriginalOrder);
         r.sortBy("T.I");
       },
       false},
      {"groups by a column", [](R r) { r.addGroup(r.field("T.S"), 0, vrDescendingOrder); }, true},
      {"groups by a formula", [](R r) { r.addGroup(r.field("@Twice")); }, false},
      {"each day", [](R r) { r.addGroup(r.field("T.D")); }, true},
      {"each month", [](R r) { r.addGroup(r.field("T.D"), int32_t(DatePeriod::Month)); }, false},
      {"each second of a moment", [](R r) { r.addGroup(r.field("T.M"), 8); }, true},
      {"each day of a moment", [](R r) { r.addGroup(r.field("T.M")); }, false},
      {"one column for groups and records",
       [](R r) {
         // Within a group all values of T.S are alike, so the same column as a record sort adds no
         // new key.
         r.addGroup(r.field("T.S"));
         r.sortBy("T.S");
       },
       true},
      {"one column again, and then another",
       [](R r) {
         r.addGroup(r.field("T.S"));
         r.sortBy("T.S");
         r.sortBy("T.I");
       },
       false},
      {"without the index",
       [](R r) {
         r.sortBy("T.S");
         r.database().options().useIndexForSpeed = false;
       },
       false},
      {"by the report itself, as the user wishes",
       [](R r) {
         r.sortBy("T.S");
         r.definition().settings.alwaysSortLocally = true;
       },
       false},
      {"while a formula counts the records that are read",
       [](R r) {
         r.sortBy("T.S");
         // The value of n depends on the order in which records arrive, so a sort by the server
         // would change what a record gets.
         r.show(r.addFormula("Count", "WhileReadingRecords; NumberVar n := n + 1"));
       },
       false},
      {"with nulls that become values",
       [](R r) {
         // The server would sort nulls as nulls, and not as the values they become.
         r.sortBy("T.S");
         r.database().options().convertNullFieldToDefault = true;
       },
       false},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.order));
    // A fresh report for each case, since make may change options and settings that would
    // otherwise carry over.
    ServedReport report;
    report.addFormula("Twice", "{T.I} * 2");
    report.show(report.field("T.I"));
    c.make(report);
    CHECK(report.describe(report.analyse()).sorts == c.sorts);
  }
}

// With groups by T.S and T.D, level 1 ends at the texts, level 2 at the days and level 3 at the
// details.
TEST_CASE("Each record is a group's, with the server's totals, when a query ends above the details") {
  ServedReport report;
  report.addGroup(report.field("T.S"));
  report.addGroup(report.field("T.D"));
  RDFieldDefinition& ofText = report.show(report.summary(report.field("T.I"), 1), AreaKind::Group, 0, false);
  RDFieldDefinition& ofDay =
      report.show(report.summary(report.field("T.I"), 2, vrSTMaximum), AreaKind::Group, 1, false);

  const struct {
    uint16_t lastLevel;
    std::vector<RDFieldDefinition*> summaries;
  } cases[] = {{1, {&ofText}}, {2, {&ofDay}}, {3, {}}};
  for (const auto& c : cases) {
    DSReportAnalysis& analysis = report.analyse(c.lastLevel);
    // Grouping is expected just where a total is: at levels 1 and 2, not at 3.
    CHECK(report.describe(analysis).groups == !c.summaries.empty());
    for (RDFieldDefinition* summary : c.summaries)
      CHECK(std::ranges::count(GetServerSummaries(analysis), summary) == 1);
  }
  // The loop only looks for the summaries it names. This makes sure that the list is empty when
  // the same analysis goes down to the details.
  CHECK(GetServerSummaries(report.analyse()).empty());
}

// A query that ends at level 1 yields T.S alone, so a condition can be applied to its groups if it
// needs nothing else. {T.S}[1] can be worked out from T.S, but {T.I} cannot.
TEST_CASE("Groups that are there can be selected anew by their own columns") {
  ServedReport report;
  report.addGroup(report.field("T.S"));
  const struct {
    const char* selection;
    bool hasFields;
  } cases[] = {
      {"", true}, {"{T.S} = 'a'", true}, {"{@Initial} = 'a'", true}, {"{T.S} = 'a' and {T.I} > 1", false}};
  // The formula must exist before a selection that names it is compiled.
  report.addFormula("Initial", "{T.S}[1]");
  for (const auto& c : cases) {
    CAPTURE(std::string(c.selection));
    report.select(c.selection);
    CHECK(HasFieldsOfSelections(report.analyse(1)) == c.hasFields);
    // Down to the details the fields are there in each case, {T.I} included.
    CHECK(HasFieldsOfSelections(report.analyse()));
  }
}

TEST_CASE("Where the server does not select, the records of a drill-down are told by their values") {
  ServedReport report;
  const FieldReference text(nullptr, &report.field("T.S"));
  SelectionRangeSet isB(text.get(), RangeKind::Equal);
  isB.values = {MakeFieldValue(*text, ValueBytes::OfText("b"), true)};
  ServerSelectionRangeTree tree;
  // The two ranges are alternatives: b fits the first, null the second, and a neither.
  tree.AddRange({isB, SelectionRangeSet(text.get(), RangeKind::IsNull)});

  const Ref<TestReader> reader = report.reader();
  for (const auto& [value, belongs] :
       {std::pair(ValueBytes::OfText("b"), true), {ValueBytes::OfText("a"), false}, {ValueBytes(), true}}) {
    reader->values[text.get()] = value;
    // Starts as the wrong answer, so that a call that leaves it untouched fails the check.
    bool isIn = !belongs;
    must(IsInGroup({.group = tree.GetRoot()}, *reader, isIn));
    CHECK(isIn == belongs);
  }
}
