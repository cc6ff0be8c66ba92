// Cross-tabs in their report, and in files, on the clipboard and after undo.
#include <doctest/doctest.h>

#include <set>

#include "platform/ole/ole.h"
#include "report/commands/kept_object.h"
#include "report/commands/snapshot.h"
#include "report/objects/object_clipboard.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"
#include "support/cross_tab.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Two row groups, a column group and two summaries; the descending order of the second row group
// is what the copy test looks for in GetGroup(1).
const CrossTabShape kShape{.rows = {"Customers.Country", {"Orders.Date", 4, vrDescendingOrder}},
                           .columns = {"Orders.Shipped"},
                           .summaries = {"Orders.Amount", {"Orders.Quantity", vrSTMaximum}}};

// One with settings that no other has.
RDCrossTabObject& addStyled(RDSection& section) {
  RDCrossTabObject& grid = addCrossTab(section, kShape, {200, 100});
  RDCrossTabStyle& style = grid.GetStyle();
  style.showGrid = false;
  style.options.gridOption = -1;
  style.options.keepColumnsTogether = false;
  style.options.suppressEmpty.rows = true;
  style.options.totalsFirst.columns = true;
  style.options.indentRowLabels = true;
  style.options.rowLabelIndent = 300;
  style.options.lines.SetLineWidth(GridLineKind::CellsBottom, 40);
  style.options.lines.SetDrawLine(GridLineKind::CellsTotalVertical, true);
  style.crossTab.hideGrandTotal.columns = true;
  style.crossTab.secondTotalLabelWidth = 77;
  // On each axis index 0 is the grand total and the groups follow from 1, so this names the first
  // row group, while SetTotalText below reaches the grand total through 0.
  grid.GetDefinition().GetAt(Axis::Rows, 1)->SetAlias("Land");
  grid.GetDefinition().GetAt(Axis::Columns, 1)->colour = Color{0xC0FFC0};
  grid.GetDefinition().SetTotalText(Axis::Rows, 0, "All together");
  grid.SetGrandTotalColour(Axis::Rows, Color{0x8080FF});
  grid.SetCellMargins(false);
  // The layout comes after the settings, so that the sizes the tests compare already reflect them.
  grid.Layout();
  return grid;
}

// Gives the records of this one object without the rest of its report, so that a test can cut and
// change them on their own.
std::string recordsOf(const TestReport& report, RDReportObject& object) {
  std::string bytes;
  must(report.write(bytes, [&](QMTSLVStream& stream) { return object.SaveTSLV(stream); }));
  return bytes;
}

// Puts the bytes into a data source under the objects' clipboard format and has an object made
// from them for the details section. The error goes back to the caller, because one test expects
// the paste to fail.
ErrorCode paste(const TestReport& report, std::string bytes, std::unique_ptr<RDReportObject>& object) {
  COleDataSource data;
  data.CacheGlobalData(objectClipboardFormat(), std::move(bytes));
  return RDReportObject::CreateFromDataObject(data, &report.details(), object);
}

// What the clipboard holds of an object, without the names that a copy changes.
std::string clipboardOf(RDReportObject& object) {
  COleDataSource data;
  must(object.CopyToClipboard(data, {}));
  return *data.data(objectClipboardFormat());
}

}  // namespace

TEST_CASE("A new cross-tab has only its grand totals, and a number of its own") {
  TestReport report;
  std::vector<std::unique_ptr<RDCrossTabObject>> made;
  std::set<uint8_t> numbers;
  // CreateDefault gives null once no number is free, and that ends the loop. 255 grids with 255
  // different numbers leave just one value of a uint8_t unused.
  while (auto grid = RDCrossTabObject::CreateDefault(report.details())) {
    numbers.insert(grid->GetGridNumber());
    made.push_back(std::move(grid));
  }
  CHECK(made.size() == 255);
  CHECK(numbers.size() == 255);
  const RDCrossTabDefinition& definition = made[0]->GetDefinition();
  // A count of 1 is the grand total alone, with no group beside it.
  CHECK(definition.GetCount(Axis::Rows) == 1);
  CHECK(definition.GetCount(Axis::Columns) == 1);
  CHECK(made[0]->GetGroupCount() == 0);
  CHECK(definition.GetSummaryCount() == 0);
  CHECK(made[0]->GetToolTipText() == "Cross-Tab");
  CHECK(made[0]->GetGroupNumber() == 0);

  std::unique_ptr<RDReportObject> pasted;
  // A pasted grid needs a number too, so the paste fails while all are taken. As soon as one grid
  // is destroyed, its number is free again and the same paste succeeds.
  CHECK(paste(report, clipboardOf(*made[0]), pasted) == error::memoryFull);
  made.pop_back();
  CHECK_FALSE(paste(report, clipboardOf(*made[0]), pasted));
  // Both the pasted grid and those in made are destroyed before the last check: the report's list
  // must lose each grid that goes.
  pasted = nullptr;
  made.clear();
  CHECK(report.definition().GetCrossTabs().empty());
}

TEST_CASE("A cross-tab goes into a report's records and back") {
  TestReport report;
  RDCrossTabObject& grid = addStyled(report.details());
  const std::unique_ptr<TestReport> opened = report.reread();
  REQUIRE(opened->definition().GetCrossTabs().size() == 1);
  auto& read = static_cast<RDCrossTabObject&>(*opened->definition().GetCrossTabs()[0]);
  CHECK((opened->save() == report.save()));
  CHECK(read.GetGridNumber() == grid.GetGridNumber());
  CHECK(read.GetContentRect() == grid.GetContentRect());
  CHECK(read.GetStyle().options == grid.GetStyle().options);
  CHECK(read.GetStyle().crossTab == grid.GetStyle().crossTab);
  CHECK(read.GetDefinition().GetAt(Axis::Rows, 1)->GetAlias() == "Land");
  // The alias was set as "Land", so the value is found whatever the case of the letters.
  CHECK(read.GetRowColumnValueType("LAND") == FieldType::String);
  // The opened report has field definitions of its own, so pointers are compared with its fields
  // and not with those of the first report.
  CHECK(read.FindGroup(GroupOwner::Row, 1)->GetConditionField() == &opened->field("Orders.Date"));
  // GetGroup counts through both axes, rows first: 0 and 1 are the row groups, 2 is the column
  // group, and 3 is past the end and gives null.
  CHECK(read.GetGroup(2)->GetConditionField() == &opened->field("Orders.Shipped"));
  CHECK(read.GetGroup(3) == nullptr);
}

TEST_CASE("A cross-tab with the longest values opens again") {
  TestReport report;
  RDCrossTabObject& grid = addStyled(report.details());
  // Each size is already the largest int32_t, so a plain sum of two rows or columns would not fit.
  // The grid must still be written, read and laid out to the same size as in memory.
  for (size_t i = 0; i < grid.GetDefinition().GetCellCount(); ++i)
    grid.GetDefinition().GetCellAt(i)->GetObjectAt(0)->SetSize({INT32_MAX, INT32_MAX});
  const std::unique_ptr<TestReport> opened = report.reread();
  REQUIRE(opened->definition().GetCrossTabs().size() == 1);
  CHECK(opened->definition().GetCrossTabs()[0]->GetSize() == grid.GetSize());
}

TEST_CASE("Records that are cut or changed at any byte give no object, or a sound one") {
  TestReport report;
  RDCrossTabObject& grid = addStyled(report.details());
  const std::string whole = recordsOf(report, grid);
  std::unique_ptr<RDReportObject> made;
  const auto create = [&](QMTSLVStream& stream) {
    return RDReportObject::CreateFromStream(stream, &report.details(), made);
  };
  // Every third length is tried, and each drops more than the last four bytes. Reading must then
  // report an error and leave made empty.
  for (size_t cut = 0; cut + 4 < whole.size(); cut += 3) {
    CHECK(report.read(whole.substr(0, cut), create));
    REQUIRE_FALSE(made);
  }
  for (size_t at = 0; at < whole.size(); ++at) {
    std::string changed = whole;
    // Flipping all eight bits makes sure that the byte really differs from what it was.
    changed[at] = char(changed[at] ^ 0xFF);
    // A changed byte may still be a valid value, so success is allowed here and the result is not
    // checked. An object that does come out must get through a whole layout.
    if (!report.read(changed, create) && made) static_cast<RDGridObject&>(*made).Layout();
    made = nullptr;
  }
  // Objects that were given up half-way or dropped in the loop must leave no entry in the report's
  // list.
  CHECK(report.definition().GetCrossTabs().size() == 1);
}

TEST_CASE("A copy is equal but for its number, in this report and in another") {
  TestReport report, other;
  RDCrossTabObject& grid = addStyled(report.details());
  for (const TestReport* target : {&report, &other}) {
    std::unique_ptr<RDReportObject> pasted;
    must(paste(*target, clipboardOf(grid), pasted));
    auto& copy = dynamic_cast<RDCrossTabObject&>(*pasted);
    // The number has to differ only within the same report; in the other one the copy may have the
    // same.
    CHECK((target == &other || copy.GetGridNumber() != grid.GetGridNumber()));
    CHECK(copy.GetReportDefinition() == &target->definition());
    CHECK(copy.GetSize() == grid.GetSize());
    CHECK(copy.GetStyle().showGrid == grid.GetStyle().showGrid);
    CHECK(copy.GetStyle().options == grid.GetStyle().options);
    CHECK(copy.GetStyle().crossTab == grid.GetStyle().crossTab);
    CHECK(copy.GetDefinition().GetAt(Axis::Rows, 0)->GetTotal()->GetText() == "All together");
    CHECK(copy.GetGroup(1)->GetSortDirection() == vrDescendingOrder);
    CHECK(copy.GetGroup(1)->GetConditionField() == &target->field("Orders.Date"));
    CHECK(copy.GetDefinition().GetSummarizedField(1) == &target->field("Orders.Quantity"));
    // The copy needs label and summary fields of its own, or a change to one grid would show in
    // the other.
    CHECK(copy.GetDefinition().GetAt(Axis::Rows, 2)->GetLabel()->GetFieldDefinition() !=
          grid.GetDefinition().GetAt(Axis::Rows, 2)->GetLabel()->GetFieldDefinition());
    CHECK(copy.GetDefinition().GetSummaryField(1) != grid.GetDefinition().GetSummaryField(1));
  }
}

TEST_CASE("A deleted cross-tab, and an earlier layout, come back byte for byte") {
  TestReport report;
  addCrossTab(report.details(), {.rows = {"Customers.Name"}, .summaries = {"Orders.Amount"}});
  RDCrossTabObject* grid = &addStyled(report.details());
  // Saves can be equal byte for byte only if both hold the same fields, so unused ones are purged
  // before each save that takes part in such a comparison.
  report.definition().PurgeUnusedFields();
  const std::string before = report.save();
  KeptObject kept;
  must(kept.takeOut(*grid));
  CHECK(report.definition().GetCrossTabs().size() == 1);
  must(kept.putBack(report.definition()));
  report.definition().PurgeUnusedFields();
  CHECK((report.save() == before));

  // The earlier pointer is not used again after takeOut. The grid is looked up in the list, where
  // it must be second again, behind the one that was added first.
  grid = static_cast<RDCrossTabObject*>(report.definition().GetCrossTabs()[1]);
  // The identity is kept apart from the layout: TakeIdentity gives it back after LoadLayout,
  // before the bytes are compared.
  const GridIdentity identity = grid->GetIdentity();
  Snapshot layout;
  must(layout.write(report.definition(), [&](QMArchive& archive) { return grid->StoreLayout(archive); }));
  // Exchanging the axes and deleting a group change the structure, so LoadLayout has to rebuild
  // groups and not just reset their settings.
  must(grid->Pivot());
  grid->GetDefinition().Delete(Axis::Rows, 1);
  CHECK((report.save() != before));
  must(layout.read(report.definition(), [&](QMArchive& archive) { return grid->LoadLayout(archive); }));
  grid->TakeIdentity(identity);
  report.definition().PurgeUnusedFields();
  CHECK((report.save() == before));
}

TEST_CASE("A field that goes takes its group and its summaries along") {
  TestReport report;
  for (const char* name : {"Kind", "Net"}) report.addFormula(name, "{Orders.Amount} * 2");
  RDCrossTabObject& grid = addCrossTab(report.details(), {.rows = {"@Kind", "Customers.Country"},
                                                          .columns = {"Customers.Name"},
                                                          .summaries = {"@Net", "Orders.Quantity"}});
  const RDCrossTabDefinition& definition = grid.GetDefinition();
  // Two steps are needed: the field leaves the report, then RemoveEmptyGroups clears what depended
  // on it. Customers.Country, the second row group until now, becomes group 0.
  report.fields().RemoveField(report.field("@Kind"));
  must(grid.RemoveEmptyGroups());
  REQUIRE(definition.GetGroupCount(Axis::Rows) == 1);
  CHECK(grid.GetGroup(0)->GetConditionField() == &report.field("Customers.Country"));

  report.fields().RemoveField(report.field("@Net"));
  must(grid.RemoveEmptyGroups());
  REQUIRE(definition.GetSummaryCount() == 1);
  CHECK(definition.GetSummarizedField(0) == &report.field("Orders.Quantity"));
  // One group and the grand total on each axis make 2 x 2 = 4 cells, and each has one object for
  // the one summary that is left.
  CHECK(definition.GetCellCount() == 4);
  for (size_t i = 0; i < 4; ++i) CHECK(definition.GetCellAt(i)->GetObjectCount() == 1);
}
