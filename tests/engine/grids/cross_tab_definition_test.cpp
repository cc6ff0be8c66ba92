// What a cross-tab shows, and how its rows, columns, cells and summaries keep together.
#include "engine/grids/cross_tab_definition.h"

#include <doctest/doctest.h>

#include "engine/grids/cross_tab_description.h"
#include "engine/grids/group_names.h"
#include "report/bands/layout_edits.h"
#include "report/fields/field_names.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"
#include "support/cross_tab.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// A cross-tab of this shape has no groups and no summaries. The tests below use it as an empty
// target, to be filled by AddGroup() or by loading an archive.
constexpr CrossTabShape kNothing;
// With the grand total that stands first on either side, this shape makes 3 rows by 2 columns, so
// 6 cells, and each holds 2 objects, one for each summary. The expected texts below start from
// that.
const CrossTabShape kSales{.rows = {"Customers.Country", "Customers.Name"},
                           .columns = {"Orders.Date"},
                           .summaries = {"Orders.Amount", {"Orders.Quantity", vrSTCount}}};

// A group without a condition field is the grand total. The names come without their table, so
// "Customers.Country" shows as "Country".
std::string shortName(const RDGridGroup& group) {
  const RDFieldDefinition* field = group.GetCondition().GetConditionField();
  return field ? field->GetName() : "all";
}

// "all Country Name | all Date | Amount Quantity". What does not fit together is told behind.
std::string picture(const RDCrossTabDefinition& grid) {
  std::string text;
  // The bar is written after the rows, so the text reads rows first only because kAxes lists them
  // first. GetAt() counts the grand total as position 0; GetGroup() further down leaves it out.
  for (Axis axis : kAxes) {
    for (size_t i = 0; i < grid.GetCount(axis); ++i) text += (i ? " " : "") + shortName(*grid.GetAt(axis, i));
    text += axis == Axis::Rows ? " | " : "";
  }
  for (size_t i = 0; i < grid.GetSummaryCount(); ++i)
    text += (i ? " " : " | ") + grid.GetSummarizedField(i)->GetName();

  // The flat list of cells runs down one column before it goes on to the next. With 3 rows, the
  // cell at row 1 of column 1 is number 1 * 3 + 1 = 4. A change that adds or moves cells must keep
  // this order.
  size_t next = 0;
  for (size_t column = 0; column < grid.GetCount(Axis::Columns); ++column)
    for (size_t row = 0; row < grid.GetCount(Axis::Rows); ++row) {
      const RDGridGroup &r = *grid.GetAt(Axis::Rows, row), &c = *grid.GetAt(Axis::Columns, column);
      const RDGridCell* cell = grid.GetCellAt(next++);
      // One and the same cell must be found by every path: the flat list, its own pointers to row
      // and column, the row's list (counted by column), the column's list (counted by row) and
      // FindCell(). The null test comes first because the others go through the pointer.
      if (!cell || cell->GetRow() != &r || cell->GetColumn() != &c || r.GetCellAt(column) != cell ||
          c.GetCellAt(row) != cell || grid.FindCell(r, c) != cell ||
          cell->GetObjectCount() != grid.GetSummaryCount())
        text += ", wrong cell at " + std::to_string(row) + " " + std::to_string(column);
    }
  // Cells left over after a group has gone would not be met by the loops above, which stop at rows
  // times columns, so the total is compared as well.
  if (next != grid.GetCellCount()) text += ", too many cells";
  for (Axis axis : kAxes)
    for (size_t i = 0; i < grid.GetGroupCount(axis); ++i) {
      const RDGridGroup& group = *grid.GetGroup(axis, i);
      const RDFieldDefinition* name = group.GetCondition().GetGroupNameField();
      // The number in the name joins grid and group: the first row of grid 0 is "Row #1 Name", the
      // second row of grid 1 is 1 * 256 + 1 + 1, "Row #258 Name". Groups must be renumbered when
      // one is inserted, deleted or swapped, or this name no longer fits the position.
      const std::string wanted = (axis == Axis::Rows ? "Row #" : "Column #") +
                                 std::to_string(grid.GetGridObject().GetGridNumber() * 256 + i + 1) + " Name";
      if (group.GetGroupNumber() != i || !name || name->GetFormulaName() != wanted)
        text += ", wrong number at " + std::to_string(i);
      // The label must show the very field object that the condition holds, not merely one of the
      // same name, hence the comparison of pointers.
      if (!group.GetLabel() || group.GetLabel()->GetFieldDefinition() != name) text += ", wrong label";
    }
  return text;
}

// Each cell's first object leads to the groups that meet there. Whoever moves cells must move these along.
std::string markOf(const RDGridCell& cell) {
  // The two names are put in order so that the mark outlasts a pivot: Country by Date and Date by
  // Country both give "Country*Date". The marks tell cells apart only while the groups have
  // different short names, as those of kSales have.
  std::string a = shortName(*cell.GetRow()), b = shortName(*cell.GetColumn());
  return std::min(a, b) + "*" + std::max(a, b);
}
void markCells(const RDCrossTabDefinition& grid) {
  for (size_t i = 0; i < grid.GetCellCount(); ++i) {
    // The grid needs at least one summary here, or the cells have no first object. The mark goes
    // into the format because that belongs to the object and travels with it when the cell moves.
    RDFieldObjectInCrossTab& object = *grid.GetCellAt(i)->GetObjectAt(0);
    RDReportObjectFormat format = *object.GetObjectFormat();
    format.edit().hyperlink = markOf(*grid.GetCellAt(i));
    must(object.SetObjectFormat(format));
  }
}
// Gives an empty text when each mark fits its cell, otherwise entries such as "Country*all at
// Name*all, ". It needs markCells() to have run before the groups were moved, and looks at the
// first object of a cell only.
std::string misplacedCells(const RDCrossTabDefinition& grid) {
  std::string text;
  for (size_t i = 0; i < grid.GetCellCount(); ++i) {
    const RDGridCell& cell = *grid.GetCellAt(i);
    const std::string& mark = (*cell.GetObjectAt(0)->GetObjectFormat())->hyperlink;
    if (mark != markOf(cell)) text += mark + " at " + markOf(cell) + ", ";
  }
  return text;
}

// A condition for the first value of a cross-tab, on the row or column of that alias.
RDFormulaFieldDefinition& formulaOn(TestReport& report, const RDCrossTabDefinition& grid,
                                    const std::string& alias) {
  // The owner object ties the formula to one cross-tab, which matters where two of them use the
  // same alias. Cell 0 is the one where both grand totals meet, so it is there whatever groups the
  // test adds or removes, but it needs a summary to hold a value.
  RDFieldObjectInCrossTab& value = *grid.GetCellAt(0)->GetObjectAt(0);
  return report.addFormula(std::string(kUnnamedFormula), "GridRowColumnValue (\"" + alias + "\") = \"x\"",
                           {.kind = FLFormulaKind::Format,
                            .formatAttribute = kFlagAttribute,
                            .currentFieldValue = value.GetFieldDefinition(),
                            .ownerObject = &value});
}

}  // namespace

TEST_CASE("Groups and summaries come, move and go with all their cells") {
  struct Case {
    const char* what;
    // A plain function pointer, so the lambdas below cannot capture anything. That is why the
    // report is handed in along with the grid.
    void (*change)(RDCrossTabDefinition&, TestReport&);
    const char* after;
  };
  const Case cases[] = {
      {"nothing", [](auto&, auto&) {}, "all Country Name | all Date | Amount Quantity"},
      {"a group at the end",
       [](auto& grid, auto& r) { must(grid.AddGroup(Axis::Columns, r.field("Orders.Shipped"))); },
       "all Country Name | all Date Shipped | Amount Quantity"},
      {"a group between",
       [](auto& grid, auto& r) {
         // Positions count the grand total as 0, so 2 lies between Country at 1 and Name at 2.
         must(grid.InsertGroup(Axis::Rows, 2, RDGroupOptions(&r.field("Orders.Id")), "Number"));
       },
       "all Country Id Name | all Date | Amount Quantity"},
      {"no group comes before the grand total",
       [](auto& grid, auto& r) {
         // Position 0 belongs to the grand total. The request is not refused: the new group lands
         // at 1 instead.
         must(grid.InsertGroup(Axis::Rows, 0, RDGroupOptions(&r.field("Orders.Id")), ""));
       },
       "all Id Country Name | all Date | Amount Quantity"},
      {"an outer group goes", [](auto& grid, auto&) { grid.Delete(Axis::Rows, 1); },
       "all Name | all Date | Amount Quantity"},
      {"groups change places", [](auto& grid, auto&) { grid.Swap(Axis::Rows, 1, 2); },
       "all Name Country | all Date | Amount Quantity"},
      {"rows become columns", [](auto& grid, auto&) { must(grid.Pivot()); },
       "all Date | all Country Name | Amount Quantity"},
      {"a summary in front",
       [](auto& grid, auto& r) {
         must(grid.InsertSummarizedField(0, {&r.field("Orders.Id"), vrSTMaximum}));
       },
       "all Country Name | all Date | Id Amount Quantity"},
      {"summaries change places", [](auto& grid, auto&) { grid.SwapSummaries(0, 1); },
       "all Country Name | all Date | Quantity Amount"},
      {"a summary goes", [](auto& grid, auto&) { grid.RemoveSummary(0); },
       "all Country Name | all Date | Quantity"},
  };
  for (const Case& c : cases) {
    CAPTURE(c.what);
    // Each case starts from a fresh report, so that no change builds on the one before and a
    // failure points to a single operation.
    TestReport report;
    RDCrossTabDefinition& grid = addCrossTab(report.details(), kSales).GetDefinition();
    c.change(grid, report);
    CHECK(picture(grid) == c.after);
    CHECK(report.errors.empty());
  }
}

TEST_CASE("The summary that ranks groups goes on doing so when another one goes") {
  const auto rankingWithout = [](size_t removed) {
    TestReport report;
    CrossTabShape shape = kSales;
    shape.summaries.emplace_back("Orders.Id", vrSTMaximum);
    RDCrossTabObject& crossTab = addCrossTab(report.details(), shape);
    RDGroupOptions& countries = *crossTab.GetGroup(0);
    countries.SetTopOrBottomN(2, false);
    // The ranking is kept as an index into the summaries, here 1 for Quantity out of Amount,
    // Quantity and Id. Taking a summary away shifts the ones behind it, so the index has to be
    // adjusted along with the list.
    countries.rankingSummary = 1;
    // Removing the object from a single cell takes the whole summary out of the grid, not just
    // this one value.
    crossTab.RemoveCellObject(*crossTab.GetDefinition().GetCellAt(0)->GetObjectAt(removed));
    return crossTab.GetDefinition().GetSummarizedField(countries.rankingSummary)->GetName();
  };
  // Without Amount, Quantity moves from 1 to 0 and the index must follow; left at 1 it would mean
  // Id. Without Quantity itself the ranking falls back to Amount. Without Id, which stands behind,
  // the index stays at 1.
  CHECK(rankingWithout(0) == "Quantity");
  CHECK(rankingWithout(1) == "Amount");
  CHECK(rankingWithout(2) == "Quantity");
}

TEST_CASE("Cells keep their objects when rows and columns move, are copied, or are stored") {
  TestReport report;
  RDCrossTabObject& crossTab = addCrossTab(report.details(), kSales);
  RDCrossTabDefinition& grid = crossTab.GetDefinition();
  markCells(grid);
  grid.Swap(Axis::Rows, 1, 2);
  CHECK(misplacedCells(grid) == "");
  must(crossTab.Pivot());
  CHECK(misplacedCells(grid) == "");
  // The pivot has turned Name and Country into columns, so positions 1 and 2 exist on this side
  // now. Before it, the columns held just the total and Date.
  grid.Swap(Axis::Columns, 1, 2);
  CHECK(misplacedCells(grid) == "");

  // The reread report owns the definition that the reference below points into, so it has to stay
  // alive until the checks are done.
  const std::unique_ptr<TestReport> opened = report.reread();
  const auto& read = static_cast<RDCrossTabObject&>(*opened->definition().GetCrossTabs().at(0));
  CHECK(misplacedCells(read.GetDefinition()) == "");
  CHECK(picture(read.GetDefinition()) == picture(grid));

  QMMemFile file;
  QMArchive stored(file, QMArchive::store, &report.document(), true);
  must(grid.StoreToArchive(stored));
  // The archive is closed before the bytes are taken from the file, so that they are complete.
  must(stored.Close());
  QMMemFile written(file.GetBytes());
  QMArchive loaded(written, QMArchive::load, &report.document(), true);
  RDCrossTabDefinition& copy = addCrossTab(report.details(), kNothing).GetDefinition();
  must(copy.LoadFromArchive(loaded, &report.details()));
  CHECK(misplacedCells(copy) == "");
  // The copy stands in the same report as its source. As picture() works out the wanted names from
  // each grid's own number, this also checks that the loaded groups are numbered for the grid they
  // are now in.
  CHECK(picture(copy) == picture(grid));
}

TEST_CASE("A side holds 255 groups") {
  TestReport report;
  RDCrossTabDefinition& grid = addCrossTab(report.details(), kNothing).GetDefinition();
  for (int i = 0; i < 255; ++i) must(grid.AddGroup(Axis::Rows, report.field("Orders.Id")));
  // The 256th group is refused with an error code and leaves the count as it was. The limit holds
  // for one side alone, as the column added afterwards shows. One field may serve many groups.
  CHECK(grid.AddGroup(Axis::Rows, report.field("Orders.Id")) == error::notSupported);
  CHECK(grid.GetGroupCount(Axis::Rows) == 255);
  CHECK(grid.AddGroup(Axis::Columns, report.field("Orders.Id")) == 0);
}

TEST_CASE("The heading of a row has room for each day of the year") {
  TestReport report;
  const CrossTabShape days{.rows = {"Orders.Date"}, .summaries = {"Orders.Amount"}};
  const RDFieldObject& heading =
      *addCrossTab(report.details(), days).GetDefinition().GetAt(Axis::Rows, 1)->GetLabel();
  // Month and day have two digits each, which makes this text ten characters long, where 1/2/2024
  // would need only eight. It is measured in the heading's own font.
  CHECK(heading.GetWidth() >= heading.GetFont()->GetAdvances().width("12/29/2024"));
}

TEST_CASE("Formulas call a group by its alias, and follow when it is renamed") {
  TestReport report;
  RDCrossTabDefinition& grid = addCrossTab(report.details(), kSales).GetDefinition();
  RDGridGroup &country = *grid.GetAt(Axis::Rows, 1), &date = *grid.GetAt(Axis::Columns, 1);
  country.SetAlias("Land");
  date.SetAlias("Tag");
  // Aliases are found whatever their case. A name that no group has, or an empty one, gives no
  // type at all.
  CHECK(grid.FindGroupValueType("LAND") == FieldType::String);
  CHECK(grid.FindGroupValueType("tag") == report.field("Orders.Date").GetValueType());
  CHECK_FALSE(grid.FindGroupValueType("Stadt"));
  CHECK_FALSE(grid.FindGroupValueType(""));

  // In specified order the values of the group are the names given to its parts, so its type is
  // String although the field is a date. The type follows the group and its options, not the field
  // alone.
  RDGroupOptions named(&report.field("Orders.Date"), 0, vrSpecifiedOrder);
  static_cast<RDCrossTabGroup&>(date).SetGroupOptions(named);
  CHECK(grid.FindGroupValueType("tag") == FieldType::String);

  RDCrossTabDefinition& another = addCrossTab(report.details(), kSales).GetDefinition();
  another.GetAt(Axis::Rows, 1)->SetAlias("Land");
  const FormulaReference here(nullptr, &formulaOn(report, grid, "Land"));
  const FormulaReference there(nullptr, &formulaOn(report, another, "Land"));
  // Two renames in a row: the second finds the formula only if the first has already rewritten it
  // from "Land" to "Staat". The other cross-tab has an alias "Land" too, and its formula must not
  // change.
  country.SetAlias("Staat");
  country.SetAlias("Heimat");
  CHECK(here->GetFormulaText() == "GridRowColumnValue (\"Heimat\") = \"x\"");
  CHECK(here->IsCompiled());
  CHECK(there->GetFormulaText() == "GridRowColumnValue (\"Land\") = \"x\"");
}

TEST_CASE("Formulas call a group without an alias by its field, and follow when it gets one") {
  TestReport report;
  RDCrossTabDefinition& grid = addCrossTab(report.details(), kSales).GetDefinition();
  RDGridGroup& country = *grid.GetAt(Axis::Rows, 1);
  RDFieldDefinition& field = *country.GetCondition().GetConditionField();
  const FormulaReference formula(nullptr, &formulaOn(report, grid, field.GetFormulaName()));
  CHECK(grid.FindGroupValueType(field.GetFormulaName()) == FieldType::String);
  // A second group on the same field must not draw the formula to itself. The first one still has
  // no alias and keeps the field's name, while the new one goes by "Again".
  must(grid.InsertGroup(Axis::Rows, 2, RDGroupOptions(&field), "Again"));
  CHECK(formula->GetFormulaText() == "GridRowColumnValue (\"" + field.GetFormulaName() + "\") = \"x\"");
  country.SetAlias("Land");
  CHECK(formula->GetFormulaText() == "GridRowColumnValue (\"Land\") = \"x\"");
}

TEST_CASE("Formulas follow when the field of a group without an alias is renamed") {
  TestReport report;
  RDFormulaFieldDefinition &home = report.addFormula("Home", "{Customers.Country}"),
                           &name = report.addFormula("Name", "{Customers.Name}");
  RDCrossTabDefinition& grid =
      addCrossTab(report.details(), {.rows = {"@Home", "@Name"}, .summaries = {"Orders.Amount"}})
          .GetDefinition();
  // An empty alias leaves the field's formula name as the group's name, "@Home" for the first row,
  // so renaming the field also renames the group.
  for (size_t i : {1, 2}) grid.GetAt(Axis::Rows, i)->SetAlias("");
  const FormulaReference formula(nullptr, &formulaOn(report, grid, "@Home"));
  RenameFormulaField(report.definition(), home, "Land");
  CHECK(formula->GetFormulaText() == "GridRowColumnValue (\"@Land\") = \"x\"");
  CHECK(formula->IsCompiled());
  grid.GetAt(Axis::Rows, 1)->SetAlias("Staat");
  // Home gives up "Land" before the other field takes it. The formula has been going by the alias
  // since the line above, so neither rename may touch it, even though "@Land" now belongs to the
  // other group.
  RenameFormulaField(report.definition(), home, "Home");
  RenameFormulaField(report.definition(), name, "Land");
  CHECK(formula->GetFormulaText() == "GridRowColumnValue (\"Staat\") = \"x\"");
}

TEST_CASE("Formulas follow when groups exchange their names, and let go of an object that ends") {
  TestReport report;
  RDCrossTabObject& crossTab = addCrossTab(report.details(), kSales);
  RDCrossTabDefinition& grid = crossTab.GetDefinition();
  RDGridGroup &country = *grid.GetAt(Axis::Rows, 1), &date = *grid.GetAt(Axis::Columns, 1);
  country.SetAlias("Land");
  date.SetAlias("Tag");
  const FormulaReference ofCountry(nullptr, &formulaOn(report, grid, "Land"));
  const FormulaReference ofDate(nullptr, &formulaOn(report, grid, "Tag"));
  VCrossTabDescription wanted;
  grid.Describe(wanted);
  // The lists in a description leave out the grand total, so rows[0] is Country, which the grid
  // holds at position 1. Both names must change in one step: done one after the other, Land to Tag
  // and then Tag to Land, both formulas would end at "Land".
  std::swap(wanted.groups.rows[0].alias, wanted.groups.columns[0].alias);
  CrossTabDescription stored;
  must(wanted.ApplyTo(stored));
  must(grid.ApplyDescription(stored));
  CHECK(country.GetAlias() == "Tag");
  CHECK(date.GetAlias() == "Land");
  CHECK(ofCountry->GetFormulaText() == "GridRowColumnValue (\"Tag\") = \"x\"");
  CHECK(ofDate->GetFormulaText() == "GridRowColumnValue (\"Land\") = \"x\"");

  CHECK(ofDate->GetOwnerObject());
  must(RemoveObject(report.definition(), crossTab));
  // The formula outlives the cross-tab through the reference held here, so its pointer to the
  // owner must be cleared when the object ends.
  CHECK_FALSE(ofDate->GetOwnerObject());
}

TEST_CASE("Formulas stay with their group when another gets the name that it had from its field") {
  constexpr struct {
    // In the first case Country takes as its alias the name Date had from its field. In the second
    // Country loses its alias and falls back to "Customers.Country", which Date had as an alias
    // until then. An old name thus passes to another group in the same step.
    const char *country, *date, *countryNow, *dateNow;
  } kCases[] = {{"", "", "Orders.Date", "Tag"}, {"Land", "Customers.Country", "", "Tag"}};
  for (const auto& c : kCases) {
    TestReport report;
    RDCrossTabDefinition& grid = addCrossTab(report.details(), kSales).GetDefinition();
    RDGridGroup &country = *grid.GetAt(Axis::Rows, 1), &date = *grid.GetAt(Axis::Columns, 1);
    country.SetAlias(c.country);
    date.SetAlias(c.date);
    const FormulaReference ofCountry(nullptr, &formulaOn(report, grid, GetNameInFormulas(country)));
    const FormulaReference ofDate(nullptr, &formulaOn(report, grid, GetNameInFormulas(date)));
    SetAliases(grid, {{&country, c.countryNow}, {&date, c.dateNow}});
    // The wanted name is asked for after the change: "Orders.Date" in the first case, the name of
    // the field in the second.
    CHECK(ofCountry->GetFormulaText() ==
          "GridRowColumnValue (\"" + GetNameInFormulas(country) + "\") = \"x\"");
    CHECK(ofDate->GetFormulaText() == "GridRowColumnValue (\"Tag\") = \"x\"");
  }
}

TEST_CASE("Formulas stay with their group when groups of one field change places") {
  TestReport report;
  RDCrossTabObject& crossTab =
      addCrossTab(report.details(), {.rows = {{"Orders.Date", vrGCAnnually}, {"Orders.Date", vrGCMonthly}},
                                     .summaries = {"Orders.Amount"}});
  RDCrossTabDefinition& grid = crossTab.GetDefinition();
  grid.GetAt(Axis::Rows, 1)->SetAlias("Year");
  grid.GetAt(Axis::Rows, 2)->SetAlias("Month");
  const FormulaReference formula(nullptr, &formulaOn(report, grid, "Month"));
  VCrossTabDescription wanted;
  grid.Describe(wanted);
  // Whole descriptions are swapped, alias included. Both groups use Orders.Date, so matching by
  // field alone would see two groups that stayed and swapped aliases, and would rewrite the
  // formula to "Year". The date condition has to count in the match.
  std::swap(wanted.groups.rows[0], wanted.groups.rows[1]);
  CrossTabDescription stored;
  must(wanted.ApplyTo(stored));
  must(grid.ApplyDescription(stored));
  CHECK(grid.GetAt(Axis::Rows, 1)->GetAlias() == "Month");
  CHECK(grid.GetAt(Axis::Rows, 2)->GetAlias() == "Year");
  CHECK(formula->GetFormulaText() == "GridRowColumnValue (\"Month\") = \"x\"");
}

TEST_CASE("A formula for a group that goes, or gets a field of another type, says so at once") {
  // The empty text stands for a group that goes for good, the other for a group that comes back
  // under the same alias with a different field.
  for (const char* other : {"", "Orders.Amount"}) {
    CAPTURE(other);
    TestReport report;
    RDCrossTabObject& crossTab =
        addCrossTab(report.details(),
                    {.rows = {"Customers.Name", "Customers.Country"}, .summaries = {"Orders.Amount"}});
    RDCrossTabDefinition& grid = crossTab.GetDefinition();
    grid.GetAt(Axis::Rows, 2)->SetAlias("Part");
    const FormulaReference formula(nullptr, &formulaOn(report, grid, "Part"));
    // Compile() returns an error, so the negation means success. The formula must be valid first,
    // or the failure below would prove nothing.
    REQUIRE(!formula->Compile());
    VCrossTabDescription wanted;
    grid.Describe(wanted);
    wanted.groups.rows.pop_back();
    if (*other)
      wanted.groups.rows.push_back(
          {.options = RDGroupOptions(&report.field(other), 0, vrAscendingOrder), .alias = "Part"});
    CrossTabDescription stored;
    must(wanted.ApplyTo(stored));
    must(grid.ApplyDescription(stored));
    // The change itself must take the compiled state away, before anyone compiles again. Then
    // compiling fails, because "Part" is either unknown or no longer a text that can be compared
    // with "x".
    CHECK_FALSE(formula->IsCompiled());
    CHECK(formula->Compile());
  }
}

TEST_CASE("So does one for a group without an alias that gets another field of its type") {
  TestReport report;
  RDCrossTabDefinition& grid =
      addCrossTab(report.details(), {.rows = {"Customers.Country"}, .summaries = {"Orders.Amount"}})
          .GetDefinition();
  auto& group = static_cast<RDCrossTabGroup&>(*grid.GetAt(Axis::Rows, 1));
  const FormulaReference formula(nullptr, &formulaOn(report, grid, "Customers.Country"));
  REQUIRE(!formula->Compile());
  // The type stays String, but the formula calls the group "Customers.Country", a name no group
  // has after this. Comparing types alone would miss it. The options are set on the group
  // directly, and Renumber() follows before the formula is looked at.
  group.SetGroupOptions(RDGroupOptions(&report.field("Customers.Name"), 0, vrAscendingOrder));
  grid.Renumber(Axis::Rows);
  CHECK_FALSE(formula->IsCompiled());
  CHECK(formula->Compile());
}

TEST_CASE("A description changes only what it says differently") {
  TestReport report;
  RDCrossTabObject& crossTab = addCrossTab(report.details(), kSales);
  RDCrossTabDefinition& grid = crossTab.GetDefinition();
  markCells(grid);
  VCrossTabDescription wanted;
  grid.Describe(wanted);
  // Each call applies the description as it stands by then, so the edits further down add up from
  // step to step.
  const auto apply = [&] {
    CrossTabDescription stored;
    must(wanted.ApplyTo(stored));
    must(grid.ApplyDescription(stored));
    return picture(grid);
  };
  const auto objects = [&] {
    std::vector<const RDReportObject*> all;
    for (size_t i = 0; i < grid.GetCellCount(); ++i)
      for (size_t k = 0; k < grid.GetSummaryCount(); ++k) all.push_back(grid.GetCellAt(i)->GetObjectAt(k));
    // Sorted by address, since the swaps change the order in which the cells list their objects.
    // Equal lists then mean that the same objects were moved and none was built anew.
    std::ranges::sort(all);
    return all;
  };
  const auto before = objects();
  const std::string saved = report.save();
  CHECK(apply() == "all Country Name | all Date | Amount Quantity");
  // Applying an unchanged description must leave the saved report the same to the byte, so nothing
  // may be renumbered or rebuilt on the way.
  CHECK(report.save() == saved);

  std::swap(wanted.groups.rows[0], wanted.groups.rows[1]);
  std::swap(wanted.summaries[0], wanted.summaries[1]);
  wanted.groups.rows[0].colour = Color{0x123456};
  wanted.grandTotalColour.columns = Color{0x654321};
  wanted.showCellMargins = false;
  CHECK(apply() == "all Name Country | all Date | Quantity Amount");
  CHECK(objects() == before);
  CHECK(grid.GetAt(Axis::Rows, 1)->colour == Color{0x123456});
  CHECK(crossTab.GetGrandTotalColour(Axis::Columns) == Color{0x654321});
  CHECK_FALSE(crossTab.HasCellMargins());

  wanted.groups.rows.erase(wanted.groups.rows.begin());
  wanted.groups.columns.push_back({RDGroupOptions(&report.field("Orders.Shipped")), kNoColour, "Sent"});
  // After the swap above, summaries[0] is Quantity, which turns from a count into a maximum, and
  // the last one, taken away next, is Amount. picture() shows only field names, so the operation
  // is checked separately at the end.
  wanted.summaries[0].operation = vrSTMaximum;
  wanted.summaries.pop_back();
  CHECK(apply() == "all Country | all Date Shipped | Quantity");
  CHECK(grid.GetCellAt(0)->margins == Size{});
  CHECK(grid.GetLast(Axis::Columns)->GetAlias() == "Sent");
  VCrossTabDescription now;
  grid.Describe(now);
  CHECK(now.summaries[0].operation == vrSTMaximum);
}

TEST_CASE("Groups whose field is not read with the records are named") {
  TestReport report;
  RDCrossTabDefinition& grid = addCrossTab(report.details(), kSales).GetDefinition();
  CHECK(grid.CheckGroupFields() == 0);
  // WhilePrintingRecords puts the formula off until printing, too late for a value that records
  // are to be grouped by.
  RDFormulaFieldDefinition& late = report.addFormula("Late", "WhilePrintingRecords; 1");
  must(grid.AddGroup(Axis::Columns, late));
  CHECK(grid.CheckGroupFields() == error::crossTabColumnFieldMissing);
  must(grid.AddGroup(Axis::Rows, late));
  // Both sides have such a group by now, and the error for the row is the one reported.
  CHECK(grid.CheckGroupFields() == error::crossTabRowFieldMissing);
}

TEST_CASE("A stored cell whose row or column is missing is refused") {
  for (Axis axis : kAxes) {
    TestReport report;
    RDCrossTabDefinition& grid = addCrossTab(report.details(), kSales).GetDefinition();
    std::string bytes;
    must(report.write(bytes, [&](auto& stream) { return grid.GetInnermostCell()->SaveTSLV(stream); }));
    RDCrossTabCell cell(&grid);
    // The first reading succeeds while both groups exist, so the refusal at the end can only come
    // from the deleted one. The cell looks up its row and column in the grid it was made for, and
    // the innermost cell belongs to the last of each.
    CHECK(report.read(bytes, [&](auto& stream) { return cell.LoadTSLV(stream); }) == 0);
    CHECK(cell.GetGroup(axis) == grid.GetLast(axis));
    grid.Delete(axis, grid.GetCount(axis) - 1);
    CHECK(report.read(bytes, [&](auto& stream) { return cell.LoadTSLV(stream); }) == error::notSupported);
  }
}
