/*
 * Takes a record of a report's group options, cross-tab, chart or section, and checks what that
 * record says once the report has moved on. In the table-driven tests for groups and cross-tabs,
 * each case builds a new report, takes its snapshot or item, passes it through the stored form
 * with reread and only then applies one edit. The original and the reread copy are both compared
 * with the live object, so a setting lost in storing shows up where their answers part. The
 * remaining tests cover changed formulas, the kept order, faulty stored bytes and objects that are
 * destroyed.
 */
#include "engine/analysis/items/grid_items.h"
#include "engine/analysis/items/section_item.h"
#include "report/bands/cross_tab.h"
#include "stored_items.h"

using namespace vr;

namespace {

// The tests rely on this shape: two row groups, of which rows[1] is the name, and a single column
// group. Popping a row therefore still leaves one, and columns[0] exists.
CrossTab& addGrid(BandsReport& report) {
  CrossTab& grid = addCrossTab(report);
  grid.rows.push_back(std::make_unique<RDGroupOptions>(&report.field("Customers.Country")));
  grid.rows.push_back(std::make_unique<RDGroupOptions>(&report.field("Customers.Name")));
  grid.columns.push_back(std::make_unique<RDGroupOptions>(&report.field("Orders.Date"), 4));
  report->RegisterGridObject(grid);
  return grid;
}

// "group top name": what the snapshot finds changed.
std::string changesOf(const DSGroupOptionsSnapshot& snapshot, const RDGroupOptions& now,
                      const ChangedFormulas& formulas = kNothingChanged) {
  // The three questions are asked independently, so one edit may yield several words. Each word
  // brings its own trailing space, which is why the expected strings end in one, as in "group ".
  std::string changes;
  if (snapshot.IsChanged(now, formulas)) changes += "group ";
  // This comparison takes no formulas, so a changed formula can only show up as "group" or "name".
  if (snapshot.IsTopNChanged(now)) changes += "top ";
  if (snapshot.IsGroupNameFormulaChanged(now, formulas)) changes += "name ";
  return changes;
}

// The common starting point: one named group, with the others discarded. Cases copy it and alter a
// single thing, so the difference from the snapshot is that one thing and nothing else.
const RDValueRangeList kRegions{{{"South", "{Customers.Country} = \"Chile\""}}, OthersMode::Discarded};

}  // namespace

TEST_CASE("A group has changed with its options") {
  const struct {
    std::string what;
    // The lambdas capture nothing, so they convert to this plain function pointer, and their auto
    // parameters take the types given here.
    void (*edit)(TestReport&, RDGroupOptions&);
    std::string changes;
  } cases[] = {
      {"nothing", [](auto&, auto&) {}, ""},
      {"field", [](auto& report, auto& group) { group.SetConditionField(&report.field("Customers.Name")); },
       "group "},
      {"direction", [](auto&, auto& group) { group.SetSortDirection(vrDescendingOrder); }, "group "},
      {"a named group more",
       [](auto&, auto& group) {
         RDValueRangeList regions = kRegions;
         regions.ranges.push_back({"North", "{Customers.Country} = \"Sweden\""});
         group.SetSpecifiedGroups(&regions);
       },
       "group "},
      {"a named group's name",
       [](auto&, auto& group) {
         RDValueRangeList regions = kRegions;
         regions.ranges[0].name = "Down there";
         group.SetSpecifiedGroups(&regions);
       },
       "group "},
      {"a named group's condition",
       [](auto&, auto& group) {
         RDValueRangeList regions = kRegions;
         regions.ranges[0].condition = "{Customers.Country} = \"Peru\"";
         group.SetSpecifiedGroups(&regions);
       },
       "group "},
      {"a faulty condition",
       [](auto&, auto& group) {
         // The condition lacks its right-hand side. The comparison has to report it as a
         // difference instead of failing on it.
         RDValueRangeList regions = kRegions;
         regions.ranges[0].condition = "{Customers.Country} =";
         group.SetSpecifiedGroups(&regions);
       },
       "group "},
      {"what becomes of the others",
       [](auto&, auto& group) {
         RDValueRangeList regions = kRegions;
         regions.othersMode = OthersMode::Together;
         group.SetSpecifiedGroups(&regions);
       },
       "group "},
      {"the name of the others", [](auto&, auto& group) { group.SetSpecifiedOthersName("Rest"); }, "group "},
      {"hierarchical", [](auto&, auto& group) { group.hierarchical = true; }, "group "},
      {"top N", [](auto&, auto& group) { group.SetTopOrBottomN(3, true); }, "top "},
      {"name formula",
       [](auto& report, auto& group) { group.SetGroupNameFormula(&report.addFormula("Name", "\"a\"")); },
       "name "},
      {"where names come from",
       [](auto&, auto& group) { group.groupNameSource = RDGroupOptions::kNameFromFormula; }, "name "},
      {"repeated headers", [](auto&, auto& group) { group.groupFlags[0] = !group.groupFlags[0]; }, ""},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    TestReport report;
    RDGroupOptions& group =
        report.addGroup(report.field("Customers.Country"), 0, vrSpecifiedOrder).GetGroupOptions();
    // The list is set before the snapshot is taken. Otherwise the cases that edit the list would
    // differ from the snapshot by the whole list and not by their own edit.
    group.SetSpecifiedGroups(&kRegions);
    DSGroupOptionsSnapshot snapshot(group);
    // Stored before the edit, so that the copy describes the same state as the snapshot. Both are
    // asked the same question at the end.
    const auto stored = reread(report, snapshot);
    // The copy begins as a default-constructed object, so the owner it names must come from the
    // stored bytes and the report they are read against.
    CHECK(stored->GetOptions().GetLinkedOwner() == group.GetLinkedOwner());
    c.edit(report, group);
    CHECK(changesOf(snapshot, group) == c.changes);
    CHECK(changesOf(*stored, group) == c.changes);
  }
}

TEST_CASE("A group has changed with the formulas that it is made by") {
  TestReport report;
  // The group is made by a formula. The group's options keep pointing at the same field when the
  // formula's content changes, so comparing options alone cannot reveal it.
  RDFormulaFieldDefinition& region = report.addFormula("Region", "{Customers.Country}[1 to 2]");
  const DSGroupOptionsSnapshot snapshot(report.addGroup(region).GetGroupOptions());
  ChangedFormulas changed;
  // No text is edited here; the formula is merely entered in the set. The same snapshot and the
  // same options then give "" without the set and "group " with it.
  changed.Add(region);
  const RDGroupOptions& now = report.definition().GetGroupAreaPair(0)->GetGroupOptions();
  CHECK(changesOf(snapshot, now) == "");
  CHECK(changesOf(snapshot, now, changed) == "group ");
}

TEST_CASE("The order that discards the others may get lost, or change") {
  using enum DSGroupOptionsSnapshot::KeptOrder;
  // One group is recorded twice, before and after it gets the order that discards the others, and
  // both records are compared with two later states. While that order is in force, plain answers
  // Changed and specified answers Same. Back in ascending order, plain answers Same and specified
  // answers Lost.
  TestReport report;
  RDGroupOptions& group = report.addGroup(report.field("Customers.Country")).GetGroupOptions();
  const DSGroupOptionsSnapshot plain(group);
  group.SetSortDirection(vrSpecifiedOrder);
  group.SetSpecifiedGroups(&kRegions);
  const DSGroupOptionsSnapshot specified(group);
  CHECK(plain.CompareSpecifiedOrder(group, kNothingChanged) == Changed);
  CHECK(specified.CompareSpecifiedOrder(group, kNothingChanged) == Same);
  // The list of named groups is not cleared by a call here. Going back to ascending is enough for
  // the specified order to count as lost.
  group.SetSortDirection(vrAscendingOrder);
  CHECK(plain.CompareSpecifiedOrder(group, kNothingChanged) == Same);
  CHECK(specified.CompareSpecifiedOrder(group, kNothingChanged) == Lost);
}

TEST_CASE("A cross-tab has changed with its rows and columns") {
  const struct {
    std::string what;
    void (*edit)(TestReport&, CrossTab&);
    bool changes;
  } cases[] = {
      {"nothing", [](auto&, auto&) {}, false},
      {"a row less", [](auto&, auto& grid) { grid.rows.pop_back(); }, true},
      {"rows for columns", [](auto&, auto& grid) { grid.rows.swap(grid.columns); }, true},
      {"top N of a column", [](auto&, auto& grid) { grid.columns[0]->SetTopOrBottomN(3, true); }, true},
      {"name formula of a row",
       [](auto& report, auto& grid) {
         // The formula is set on the second row, so a comparison that stopped at the first row
         // would miss it.
         grid.rows[1]->SetGroupNameFormula(&report.addFormula("Name", "\"a\""));
       },
       true},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    BandsReport report;
    CrossTab& grid = addGrid(report);
    DSCrossTabAssociationItem item(&grid);
    const auto stored = reread(report, item);
    // The cast passes the cross-tab as its report object base. The comparison is by address, so
    // the reread item must have found this very grid in the report and not just an equal one.
    CHECK(stored->RefersTo(static_cast<RDReportObject*>(&grid)));
    c.edit(report, grid);
    // The answer is a single bool. Top N and name formula, which are told apart for a group, both
    // count simply as a change of the cross-tab.
    CHECK(item.IsChanged(grid, kNothingChanged) == c.changes);
    CHECK(stored->IsChanged(grid, kNothingChanged) == c.changes);
  }
}

TEST_CASE("A stored chart needs a known kind of values, and its object") {
  BandsReport report;
  // The returned reference is not needed. The cross-tab is here so that the report has an object
  // for the stored position to find.
  addCrossTab(report);
  // The bytes differ between cases only in the last one, so it alone decides which error comes
  // back.
  const std::pair<std::string, ErrorCode> cases[] = {
      {"01", error::memoryFull}, {"07", error::memoryFull}, {"03", error::unsupportedVersion}};
  for (auto& [kind, failure] : cases) {
    // A new item for each load, so that nothing a failed load leaves behind can affect the next
    // case.
    DSAnalysisObjectAssociationItem item;
    // The first object of the first section, with the values of group 1.
    const std::string bytes = "F0 50 07 01 00 00 00 0C 00 01 00 00 01 00 00 00 00 00 02 " + kind;
    CHECK(load(report, bytesOfHex(bytes), item) == failure);
  }
}

TEST_CASE("A section's item loses what has gone") {
  BandsReport report;
  RDFormulaFieldDefinition &a = report.addFormula("A", "1"), &b = report.addFormula("B", "2");
  // The test owns both formula items and lends the section item plain pointers to them, so it can
  // destroy one while the section item still lives.
  auto first = std::make_unique<DSFormulaAssociationItem>(&a, 0, 0, EvaluationLevel::WhilePrinting);
  auto second = std::make_unique<DSFormulaAssociationItem>(&b, 0, 0, EvaluationLevel::WhilePrinting);
  RDArea& header = *report.section("RH").GetArea();
  RDSection& section = report.addSection(header);
  // The item is const, yet its answers change below: it has to notice by itself that something it
  // refers to has gone.
  const DSSectionAssociationItem item(section, {first.get(), second.get()});
  CHECK_FALSE(item.GetChanged());
  // Assigning null destroys the first formula item. That alone must turn GetChanged to true and
  // shrink the list to the second one.
  first = nullptr;
  CHECK(item.GetChanged());
  CHECK(item.GetItems() == std::vector{second.get()});
  // The reference to the section must not be used after this. The item has to answer null instead
  // of handing out the old pointer.
  static_cast<void>(header.RemoveSection(section));
  CHECK_FALSE(item.GetSection());
}
