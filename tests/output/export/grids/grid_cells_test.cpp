// What export libraries are told of a cross-tab: cities within countries by the notes of their orders, with
// the sum and the count of each cell.
#include "engine/grids/cross_tab_definition.h"
#include "output/export/grid_api.h"
#include "output/export/job/walked_report.h"
#include "support/cross_tab.h"
#include "support/kept_report.h"
#include "support/olap_grid.h"

using namespace vr;

namespace {

// A report with one cross-tab. The base is built first, so the section and the fields exist when
// the table is added.
struct CityReport : KeptReport {
  explicit CityReport(int orders = 3)
      : KeptReport(orders),
        object(addCrossTab(*definition().GetSection(AreaKind::Report, 0, 0, false),
                           {.rows = {"O.Country", "O.City"},
                            .columns = {"O.Note"},
                            .summaries = {{"O.Amount"}, {"O.Id", vrSTCount}}})) {}
  RDCrossTabObject& object;
};

// Exports a report, and looks at its cross-tabs.
struct GridExport : WalkedReport {
  // Has to be set before run, which calls it once for each grid that the export meets.
  std::function<void(const ExportGridObject&, const ExportGridLayoutEx&)> onGrid;

  GridExport() {
    // The function holds a pointer to this object, so the object must stay where it is while it is
    // used.
    describe = [this](const ExportReportObjectInfo& object) -> std::string {
      if (object.kind != ExportObjectKind::Grid) return "";
      // The kind decides what details points to, so the cast is right only after the check above.
      const auto& design = static_cast<const ExportGridObject&>(*object.details);
      const ExportGridLayoutEx* layout = nullptr;
      // The layout is asked for during the export, while the job is running, and is looked at
      // before this call returns.
      REQUIRE(job().GetGridLayout(job().context, &design, &layout) == kExportDone);
      REQUIRE(layout);
      onGrid(design, *layout);
      return "";
    };
  }
};

// "France Lyon 12 1": what is to be left out stands in brackets, a heading without a label reads "-".
std::string tableOf(const ExportGridObject& design, const ExportGridLayoutEx& layout) {
  // The grand total counts as a group. Notes and total are 2 column groups, which gives 1 row of
  // headings above; country, city and total are 3 row groups, which gives 2 columns of headings
  // beside.
  const uint32_t above = design.columnGroups.count - 1, beside = design.rowGroups.count - 1;
  const uint32_t summaries = design.summarizedFields.count;
  std::string table;
  for (uint32_t row = 0; row < layout.rowCount; ++row) {
    // A row of headings has one cell for each column, a row of values one for each summary in each
    // column. With 2 summaries, column 3 starts at cell 6.
    const uint32_t slots = row < above ? 1 : summaries;
    std::string line;
    for (uint32_t i = 0; i < layout.columnCount * slots; ++i) {
      const ExportGridCellEx* cell = layout.rows[row]->cells[i];
      // A place without a cell adds nothing to the line, not even "-".
      if (!cell) continue;
      const bool isHeading = row < above || i < beside * slots;
      // A heading points to characters, a value to a number; the position decides which, so the
      // two must not be mixed up.
      const std::string text =
          !cell->value ? "-"
          : isHeading  ? std::string(static_cast<const char*>(cell->value))
                       : std::to_string(int(static_cast<const ExportValue*>(cell->value)->number));
      line += (line.empty() ? "" : " ") + (cell->isHidden ? "(" + text + ")" : text);
    }
    // Round brackets mark a single cell, square ones a whole row.
    if (layout.rows[row]->isHidden) line = "[" + line + "]";
    table += (row ? " | " : "") + line;
  }
  return table;
}

}  // namespace

// Each row reads country, city, then the sum and the count for each note and for the total. In the
// first table the total 9 3 is 4 + 2 + 3 from 3 orders. One note has an empty name, which is why
// two spaces stand before n3 where something precedes it.
TEST_CASE("A cross-tab is a table of headings and values, which marks what pages leave out") {
  const struct {
    void (*change)(RDCrossTabObject&);
    const char* table;
  } kCases[] = {
      {[](RDCrossTabObject&) {},
       "n3 Total | - q 0 0 4 1 4 1 | B Total 0 0 4 1 4 1 | - s 2 1 0 0 2 1 | C Total 2 1 0 0 2 1 | - r 3 1 0 "
       "0 3 1 | E Total 3 1 0 0 3 1 | Total - 5 2 4 1 9 3"},
      {[](RDCrossTabObject& object) {
         // Totals come before what they add up, both ways: the grand total leads, and "B Total"
         // stands above its city q.
         object.GetStyle().options.totalsFirst = {true, true};
       },
       "Total  n3 | Total - 9 3 5 2 4 1 | B Total 4 1 0 0 4 1 | - q 4 1 0 0 4 1 | C Total 2 1 2 1 0 0 | - s "
       "2 1 2 1 0 0 | E Total 3 1 3 1 0 0 | - r 3 1 3 1 0 0"},
      {[](RDCrossTabObject& object) {
         // With the grand totals last, hiding them takes their row and column out of the table
         // altogether.
         object.GetStyle().crossTab.hideGrandTotal = {true, true};
       },
       "n3 | - q 0 0 4 1 | B Total 0 0 4 1 | - s 2 1 0 0 | C Total 2 1 0 0 | - r 3 1 0 0 | E Total 3 1 0 0"},
      {[](RDCrossTabObject& object) {
         // With the grand totals first, hiding them keeps their row and column in place but marks
         // them, as the brackets show. The positions of the other cells therefore still count
         // them.
         object.GetStyle().options.totalsFirst = {true, true};
         object.GetStyle().crossTab.hideGrandTotal = {true, true};
       },
       "(Total)  n3 | [Total - (9) (3) 5 2 4 1] | B Total (4) (1) 0 0 4 1 | - q (4) (1) 0 0 4 1 | C Total "
       "(2) (1) 2 1 0 0 | - s (2) (1) 2 1 0 0 | E Total (3) (1) 3 1 0 0 | - r (3) (1) 3 1 0 0"},
      {[](RDCrossTabObject& object) {
         // Group 0 of the rows is the country, the outer one. Without its subtotal, the row "B
         // Total" is kept but marked as hidden.
         auto& country = static_cast<RDCrossTabGroup&>(*object.GetDefinition().GetGroup(Axis::Rows, 0));
         // The options are changed in a copy and take effect when they are set.
         RDGroupOptions options = country.GetGroupOptions();
         options.groupFlags[kSuppressSubtotalFlag] = options.groupFlags[kSuppressLabelFlag] = true;
         country.SetGroupOptions(options);
       },
       "(-)  n3 Total | - q 0 0 4 1 4 1 | [B Total 0 0 4 1 4 1] | - s 2 1 0 0 2 1 | [C Total 2 1 0 0 2 1] | "
       "- r 3 1 0 0 3 1 | [E Total 3 1 0 0 3 1] | - Total 5 2 4 1 9 3"},
  };
  for (auto& c : kCases) {
    // A new report for each case, so that one change does not carry over to the next.
    CityReport report;
    c.change(report.object);
    report.object.Layout();
    GridExport exported;
    exported.onGrid = [&](auto& design, auto& layout) {
      CHECK(tableOf(design, layout) == c.table);
    };
    must(exported.run(report.document()));
  }
}

TEST_CASE("Its cells lie where the design has them, and go on by the sizes of rows and columns") {
  CityReport report;
  RDGridCell& inner = *report.object.GetDefinition().GetInnermostCell();
  // Position and size are taken from the design before the export, as the measure for the cells
  // below.
  const Rect cell = inner.GetRect();
  const int32_t left = inner.GetObjectAt(0)->GetPosition().x, top = inner.GetObjectAt(0)->GetPosition().y;
  GridExport exported;
  exported.onGrid = [&](const ExportGridObject&, const ExportGridLayoutEx& layout) {
    // Row 0 has the headings. In row 1 two heading columns of 2 cells each come first, so cell 4
    // is the first value. Cell 6 of row 3 is one column to the right and two rows down, which
    // gives one width and two heights.
    const ExportGridCellEx &first = *layout.rows[1]->cells[4], &beyond = *layout.rows[3]->cells[6];
    CHECK(Point{first.left, first.top} == Point{left, top});
    CHECK(Point{beyond.left, beyond.top} == Point{left + cell.width(), top + 2 * cell.height()});
    // The name of a country, in the row of its total, reaches over its cities.
    const ExportGridCellEx& country = *layout.rows[2]->cells[0];
    // The heading sits in row 2 but starts at the top of row 1, the row of its city. Its height is
    // two rows less the margins above and below.
    CHECK(country.top == cell.top + inner.margins.cy);
    CHECK(country.height == 2 * cell.height() - 2 * inner.margins.cy);
  };
  must(exported.run(report.document()));

  report.object.GetStyle().options.totalsFirst = {true, true};
  exported.onGrid = [&](const ExportGridObject&, const ExportGridLayoutEx& layout) {
    // Now row 1 is the grand total, and the countries start in rows 2 and 4, each with its total
    // and one city, so they lie two rows apart.
    const ExportGridCellEx &first = *layout.rows[2]->cells[0], &second = *layout.rows[4]->cells[0];
    CHECK(first.height == 2 * cell.height() - 2 * inner.margins.cy);
    CHECK(second.top == first.top + 2 * cell.height());
  };
  must(exported.run(report.document()));
}

TEST_CASE("The formulas of a cell see its value and its groups") {
  CityReport report;
  RDFieldObjectInCrossTab& amount = *report.object.GetDefinition().GetInnermostCell()->GetObjectAt(0);
  // The alias is what GridRowColumnValue looks for in the formula. Group 1 of the rows is the
  // city.
  report.object.GetDefinition().GetGroup(Axis::Rows, 1)->SetAlias("city");
  RDFontColour look = *amount.GetFontColour();
  // The formula gives the colour as a number, so the test can read from the colour which value and
  // which city the formula saw.
  look.SetFormula(FontAttribute::Colour,
                  &report.addFormula(std::string(kUnnamedFormula),
                                     "If GridRowColumnValue('city') = 'q' Then CurrentFieldValue Else 1",
                                     {.kind = FLFormulaKind::Format,
                                      .formatAttribute = kNumberAttribute,
                                      .currentFieldValue = amount.GetFieldDefinition(),
                                      .ownerObject = &amount}));
  must(amount.SetFontColour(look));
  std::vector<uint32_t> colours;
  GridExport exported;
  exported.onGrid = [&](const ExportGridObject&, const ExportGridLayoutEx& layout) {
    // Rows 1 and 3 are the cities q and s, and cell 6 is the sum for n3. In q the colour is the
    // value itself, 4; in s the condition fails and the colour is 1.
    for (uint32_t row : {1, 3}) {
      const ExportReportObjectInfo& object = *layout.rows[row]->cells[6]->object;
      colours.push_back(exported.ask<ExportFontInfo>(exported.job().GetFontColour, object)->colour);
    }
  };
  must(exported.run(report.document()));
  CHECK(colours == std::vector<uint32_t>{4, 1});
}

TEST_CASE("An older library gets the first cross-tab instead of the details") {
  CityReport report;
  RecordedExport older("older_recorder", "k7molder.so");
  // The version has to be set before the run, as the exporter chooses by it what the library is
  // told.
  older.recorder.version = kExportVersion452;
  std::string table;
  older.recorder.onRecord = [&](const ExportRecordInfo&) {
    CHECK(older.recorder.report->kind == 3);
    // Blocks with details must have no lines and a grid with 3 row groups. Both parts of the sum
    // are unsigned or 0 and 1, so it is 0 only if each of them is.
    for (const ExportSectionBlock* block : older.recorder.report->blocks)
      if (block->details) CHECK(block->lines.count + (block->details->grid->rowGroups.count != 3) == 0);
    const ExportGridLayout* layout = nullptr;
    REQUIRE(older.recorder.job.GetRecordGridLayout(older.recorder.job.context, &layout) == kExportDone);
    // "- " stands for a record without a layout. Of the three records the first two have none, and
    // the table comes with the last.
    table += layout ? "" : "- ";
    for (uint32_t row = 0; layout && row < layout->rowCount; ++row, table += "| ")
      for (uint32_t i = 0; i < layout->columnCount; ++i)
        if (const ExportGridCell* cell = layout->rows[row]->cells[i])
          table +=
              (row < 1 || i < 2 ? std::string(static_cast<const char*>(cell->value))
                                : std::to_string(int(static_cast<const ExportValue*>(cell->value)->number))) +
              " ";
    return 0;
  };
  must(older.run(report.document()));
  CHECK(table ==
        "- -  n3 Total | q 0 4 4 | B Total 0 4 4 | s 2 0 2 | C Total 2 0 2 | r 3 0 3 | E Total 3 0 3 | "
        "Total 5 4 9 | ");
}

TEST_CASE("An OLAP grid is a table of its members and values, with the members of outer dimensions") {
  const Star star;
  KeptReport report;
  RDOlapGridObject& grid = addOlapGrid(*report.definition().GetSection(AreaKind::Report, 0, 0, false), star,
                                       {.rows = {{"Product", 2, 2}, {"Region", 1, 2}},
                                        .columns = {{"Measures", 1, 1}, {"Date", 2, 2}},
                                        .heading = {}});
  grid.GetDefinition().SetUseAliases(false);
  // What the grid should show, worked out by the database itself. The key is such as
  // "family/country/year", and the value is in hundredths, which compares whole numbers instead of
  // fractions.
  std::map<std::string, std::string> numbers;  // by family, country and year
  for (const auto& row :
       const_cast<SqliteDatabase&>(star.database)
           .query("SELECT family, coalesce(country, 'Region Unassigned'), "
                  "coalesce(CAST(year AS text), 'Date Unassigned'), "
                  "CAST(round(100 * sum(amount)) AS integer) FROM " +
                  std::string(kStarFacts) +
                  " WHERE family IS NOT NULL GROUP BY 1, 2, 3 HAVING sum(amount) IS NOT NULL"))
    numbers[row[0] + '/' + row[1] + '/' + row[2]] = row[3];

  // Counts the cells that were matched. Without it, a grid that left out values would pass, since
  // cells with no counterpart are skipped.
  size_t found = 0;
  bool totalsFirst = false;
  GridExport exported;
  exported.onGrid = [&](const ExportGridObject& design, const ExportGridLayoutEx& layout) {
    CHECK(design.isOlapGrid);
    CHECK(layout.rowDimensionCount == 2);
    CHECK(layout.rowLevelSpans[1] == 2);
    const uint32_t above = design.columnGroups.count - 1, beside = design.rowGroups.count - 1;
    // Gives an empty text both where there is no cell and where the cell has no label, so the
    // search below can treat them alike.
    const auto textAt = [&](uint32_t row, uint32_t column) -> std::string {
      const ExportGridCellEx* cell = layout.rows[row]->cells[column];
      return cell && cell->value ? static_cast<const char*>(cell->value) : "";
    };
    // Starts after the headings in both directions, so each cell visited is a place for a value.
    for (uint32_t row = above; row < layout.rowCount; ++row)
      for (uint32_t column = beside; column < layout.columnCount; ++column) {
        // An outer member is named at the last of its columns or rows, or at the first.
        const uint32_t step = totalsFirst ? -1 : 1;
        // With totals first the step is -1 as an unsigned number, and adding it goes back by one.
        // Going below 0 wraps round to a very large number, so the same comparison with the count
        // ends the search at either edge.
        uint32_t named = column, namedRow = row;
        while (named + step < layout.columnCount && textAt(0, named).empty()) named += step;
        while (namedRow + step < layout.rowCount && textAt(namedRow, 0).empty()) namedRow += step;
        // The outer columns are the measures, and the query has summed just the amount.
        if (textAt(0, named) != "Amount") continue;
        const std::string country = textAt(row, beside - 1);
        // The family comes from the outer heading found above, the country from the heading next
        // to the values, and the year from the lowest row of headings.
        const auto wanted =
            numbers.find(textAt(namedRow, 0) + '/' + country + '/' + textAt(above - 1, column));
        // Totals and higher levels have no row in the query and are passed over.
        if (wanted == numbers.end()) continue;
        const auto* value = static_cast<const ExportValue*>(layout.rows[row]->cells[column]->value);
        REQUIRE(value);
        // A value of 12.34 becomes 1234 on both sides, so small differences in the sums do not
        // matter.
        CHECK(std::to_string(std::llround(value->number * 100)) == wanted->second);
        ++found;
      }
  };
  for (const bool first : {false, true}) {
    found = 0;
    // The callback holds references to both variables, so they are set before each run.
    totalsFirst = first;
    grid.GetStyle().options.totalsFirst = {first, first};
    must(exported.run(report.document()));
    // Each row of the query must have been found exactly as often as it should, in both orders of
    // totals.
    CHECK(found == numbers.size());
  }
}

TEST_CASE("An OLAP grid whose inner or outer dimension has no members is exported without a table") {
  Star star;
  // Without cities the region has no members, while the products remain. The shapes put the region
  // inside, outside and on the columns.
  star.database.execute("DELETE FROM sales; DELETE FROM city");
  for (const OlapGridShape& shape :
       {OlapGridShape{.rows = {{"Product", 2, 2}, {"Region", 2, 2}}, .columns = {{"Date", 2, 2}}},
        OlapGridShape{.rows = {{"Region", 2, 2}, {"Product", 2, 2}}, .columns = {{"Date", 2, 2}}},
        OlapGridShape{.rows = {{"Date", 2, 2}}, .columns = {{"Product", 2, 2}, {"Region", 2, 2}}}}) {
    KeptReport report;
    addOlapGrid(*report.definition().GetSection(AreaKind::Report, 0, 0, false), star, shape);
    GridExport exported;
    size_t grids = 0;
    // Replaces the function that the constructor set, since that one requires a layout and would
    // call onGrid, which is empty here.
    exported.describe = [&](const ExportReportObjectInfo& object) -> std::string {
      if (object.kind != ExportObjectKind::Grid) return "";
      const ExportGridLayoutEx* layout = nullptr;
      const auto* design = static_cast<const ExportGridObject*>(object.details);
      // The call itself succeeds and leaves the pointer null, so a library has to check the
      // pointer as well as the result.
      CHECK(exported.job().GetGridLayout(exported.job().context, design, &layout) == kExportDone);
      CHECK_FALSE(layout);
      ++grids;
      return "";
    };
    must(exported.run(report.document()));
    // The grid is still reported as an object. Without this count the checks above could pass
    // because they never ran.
    CHECK(grids == 1);
  }
}
