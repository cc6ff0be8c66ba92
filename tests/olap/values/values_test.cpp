/*
 * Compares grids read through GetOlapGridValues with sums queried straight from the tables, and
 * follows saved values through writing, loading, undo, copying and failed refreshes. The helpers
 * turn nodes and cells into text, and factsOf turns the path of a node into a condition, so that
 * the grid and the tables answer the same question. The tests about values without a cube keep one
 * order: show the pages or read the values once, save, take the cube away, then ask again. After
 * that a right answer can only come from what was saved.
 */
#include <filesystem>

#include "olap/commands/grid_commands.h"
#include "olap/values/grid_store.h"
#include "olap/values/grid_values.h"
#include "olap/values/stored_olap_grid.h"
#include "output/print/print_export_job.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "report/commands/objects/clear_objects.h"
#include "report/commands/sections/section_order.h"
#include "report/sources/data_source_manager.h"
#include "support/kept_report.h"
#include "support/olap_grid.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// What the members of a generation are called in the tables.
std::string namesInTables(const std::string& dimension, int generation) {
  // A generation without an entry is taken for the total and gives the dimension as a literal. For
  // the top of Region that makes 'Region' = 'Region', which is true for every fact. A shape that
  // shows a deeper generation needs its own entry here, or its condition matches no fact.
  const std::map<std::pair<std::string, int>, std::string> columns = {
      {{"Region", 2}, "coalesce(country, 'Region Unassigned')"},
      {{"Date", 2}, "CAST(year AS text)"},
      {{"Product", 2}, "family"},
      {{"Product", 3}, "product.name"},
  };
  const auto found = columns.find({dimension, generation});
  return found == columns.end() ? "'" + dimension + "'" : found->second;  // the total
}

std::string textOfNode(const DSGridNode& node) {
  const void* bytes = nullptr;
  must(node.values[0]->GetValuePtr(bytes));
  return std::string(valueText(bytes));
}

std::string quoted(std::string text) {
  // Doubles each apostrophe as SQL wants it. Stepping by 2 passes the inserted one and the old
  // one, which a step of 1 would find again without end.
  for (size_t i = 0; (i = text.find('\'', i)) != text.npos; i += 2) text.insert(i, 1, '\'');
  return "'" + text + "'";
}

// The facts of a row or column, as a condition over the tables.
std::string factsOf(const DSGridNode& innermost) {
  // The leading 1 lets each node add its part with AND. For France inside 2023 the walk to the
  // parents gives 1 AND coalesce(country, 'Region Unassigned') = 'France' AND CAST(year AS text) =
  // '2023'.
  std::string condition = "1";
  for (const DSGridNode* node = &innermost; node; node = node->GetParent()) {
    const RDOlapGridGroup& group = static_cast<RDOlapGridGroup&>(node->GetGroup());
    condition +=
        " AND " +
        namesInTables(group.GetSelection()->dimension, group.GetCondition().GetField()->GetGeneration()) +
        " = " + quoted(textOfNode(*node));
  }
  return condition;
}

std::string centsOf(DSValueGrid& grid, uint32_t row, uint32_t column) {
  const DSGridCell& cell = grid.GetCell(row, column);
  const void* bytes = nullptr;
  // The grid keeps its amounts in hundredths, as doubles, so rounding alone gives whole cents. A
  // cell without a value leaves bytes null and becomes an empty text, which stays distinct from 0.
  must(cell.GetValue(*static_cast<DSOLAPGrid&>(grid).GetMemberField(Axis::Rows, 0), bytes));
  return bytes ? std::to_string(std::llround(*static_cast<const double*>(bytes))) : "";
}

std::string namesOn(const DSValueGrid& grid, Axis axis) {
  std::string names;
  for (uint32_t i = 0; i < grid.GetCount(axis); ++i) {
    const DSGridNode& node = grid.GetNode(axis, i);
    names += (i ? ", " : "") + textOfNode(node) + (node.isSpanning ? "*" : "");
  }
  return names;
}

// Each with all to which it belongs.
std::string pathsOn(const DSValueGrid& grid, Axis axis) {
  std::string paths;
  for (uint32_t i = 0; i < grid.GetCount(axis); ++i) {
    const DSGridNode& node = grid.GetNode(axis, i);
    paths += (i ? ", " : "") + textOfNode(node);
    for (const DSGridNode* above = node.GetParent(); above; above = above->GetParent())
      paths += " < " + textOfNode(*above);
  }
  return paths;
}

}  // namespace

TEST_CASE("Every cell of a grid holds what the tables add up to") {
  // The shapes cover one dimension a side, two nested on the columns, two nested on the rows, and
  // a slice that is fixed outside both.
  const OlapGridShape shapes[] = {
      {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}},
      {.rows = {{"Product", 1, 3}}, .columns = {{"Region", 2, 2}, {"Date", 1, 2}}},
      {.rows = {{"Date", 1, 2}, {"Region", 1, 2}}, .columns = {{"Product", 2, 3}}},
      {.rows = {{"Region", 2, 2}},
       .columns = {{"Date", 2, 2}},
       .slices = {{"Product", "\\\\Product\\\\Toys"}}},
  };
  const Star star;
  for (const OlapGridShape& shape : shapes) {
    TestReport report;
    RDOlapGridObject& object = addOlapGrid(report.details(), star, shape);
    // The conditions compare node texts with the columns of the tables, where Germany is stored
    // and not its alias Deutschland.
    object.GetDefinition().SetUseAliases(false);
    Ref<DSValueGrid> grid;
    REQUIRE(GetOlapGridValues(*report.reader(), object, grid) == 0);
    const std::string sliced = shape.slices.empty() ? "" : " AND family = 'Toys'";
    for (uint32_t row = 0; row < grid->GetCount(Axis::Rows); ++row)
      for (uint32_t column = 0; column < grid->GetCount(Axis::Columns); ++column) {
        const DSGridNode &rowNode = grid->GetNode(Axis::Rows, row),
                         &columnNode = grid->GetNode(Axis::Columns, column);
        const std::string facts = factsOf(rowNode) + " AND " + factsOf(columnNode) + sliced;
        INFO(facts);
        // A combination without facts is compared as well: the sum over no rows is NULL in SQLite
        // and not 0, so the cell may not show 0 there.
        if (rowNode.isSpanning || columnNode.isSpanning)
          CHECK(centsOf(*grid, row, column) == "");
        else
          CHECK(centsOf(*grid, row, column) ==
                const_cast<SqliteDatabase&>(star.database)
                    .query("SELECT CAST(round(100 * sum(amount)) AS integer) FROM " +
                           std::string(kStarFacts) + " WHERE " + facts)[0][0]);
      }
  }
}

TEST_CASE(
    "Members stand behind those that they contain, and in the order of their names or aliases, as shown") {
  const Star star;
  TestReport report;
  RDOlapGridObject& object = addOlapGrid(
      report.details(), star, {.rows = {{"Date", 2, 2}, {"Region", 1, 2}}, .columns = {{"Product", 1, 2}}});
  object.GetDefinition().SetUseAliases(false);
  Ref<DSValueGrid> grid;
  REQUIRE(GetOlapGridValues(*report.reader(), object, grid) == 0);
  CHECK(namesOn(*grid, Axis::Columns) == "Tools, Toys, Product");
  CHECK(namesOn(*grid, Axis::Rows) ==
        "France, Germany, Luxembourg, USA, Region Unassigned, Region, 2023*, "
        "France, Germany, Luxembourg, USA, Region Unassigned, Region, 2024*");
  // The same Ref takes the second answer, so the changed setting must lead to a new grid. Germany
  // stood second by name and comes first as Deutschland, which shows that sorting follows the
  // shown text.
  object.GetDefinition().SetUseAliases(true);
  REQUIRE(GetOlapGridValues(*report.reader(), object, grid) == 0);
  CHECK(namesOn(*grid, Axis::Rows).starts_with("Deutschland, Frankreich, Luxemburg, USA, "));
}

TEST_CASE("A member that is shown without those above it belongs to no other, also once it was saved") {
  const Star star;
  TestReport report;
  // February and Q4 of 2023 are chosen without 2023 itself, while 2024 is chosen with its own
  // month and quarter. The first two must hang directly on the product, not on 2024 or on each
  // other.
  RDOlapGridObject& object = addOlapGrid(report.details(), star,
                                         {.rows = {{"Product", 2, 2},
                                                   {"Date",
                                                    2,
                                                    4,
                                                    {{"\\\\Date\\\\2023\\\\Q1\\\\February"},
                                                     {"\\\\Date\\\\2023\\\\Q4"},
                                                     {"\\\\Date\\\\2024"},
                                                     {"\\\\Date\\\\2024\\\\Q1\\\\February"},
                                                     {"\\\\Date\\\\2024\\\\Q2"}}}},
                                          .columns = {{"Measures", 1, 1}}});
  Ref<DSValueGrid> grid;
  REQUIRE(GetOlapGridValues(*report.reader(), object, grid) == 0);
  const std::string february = "2024 Q1 February < 2024 < ", paths = pathsOn(*grid, Axis::Rows);
  CHECK(paths == "2023 Q1 February < Tools, 2023 Q4 < Tools, " + february +
                     "Tools, 2024 Q2 < 2024 < Tools, " +
                     "2024 < Tools, Tools, 2023 Q1 February < Toys, 2023 Q4 < Toys, " + february +
                     "Toys, 2024 Q2 < 2024 < Toys, 2024 < Toys, Toys");
  std::string bytes;
  // Packing and unpacking has to keep the links to the parents, and the paths show them where a
  // list of names would not.
  must(packOlapGrid(static_cast<DSOLAPGrid&>(*grid), 1, kOlapGridVersion, bytes));
  Ref<DSOLAPGrid> saved;
  must(unpackOlapGrid(bytes, kOlapGridVersion, object, saved));
  CHECK(pathsOn(*saved, Axis::Rows) == paths);
}

TEST_CASE(
    "Saved values need no cube, also when they are saved again unread; what changes the grid forgets them") {
  const Star star;
  for (const uint16_t format : {CurrentFormat, OlderFormat}) {
    TestReport report;
    RDOlapGridObject& object =
        addOlapGrid(report.details(), star, {.rows = {{"Region", 2, 2}}, .columns = {{"Date", 1, 2}}});
    OlapGridValues& store = report.definition().GetDocument()->GetDataSourceManager()->GetOlapGridStore();
    Ref<DSValueGrid> before, after;
    REQUIRE(GetOlapGridValues(*report.reader(), object, before) == 0);
    // From here on the grid cannot reach its cube, so the last read has only the loaded values to
    // answer from.
    object.GetDefinition().GetCubeInfo()->Clear();
    // The second round saves what the first one loaded, with no read of the grid between them. A
    // store that could write only values already looked at would lose them here.
    for (int round = 0; round < 2; ++round) {
      std::string bytes;
      REQUIRE(report.write(
                  bytes, [&](QMTSLVStream& stream) { return store.SaveTSLV(stream); }, format) == 0);
      store.Reset();
      REQUIRE(report.read(bytes, [&](QMTSLVStream& stream) { return store.LoadTSLV(stream); }) == 0);
    }
    REQUIRE(GetOlapGridValues(*report.reader(), object, after) == 0);
    // Two different objects show that after was built from the stream and is not the old grid
    // still held in memory.
    CHECK(before != after);
    for (Axis axis : kAxes) REQUIRE(namesOn(*after, axis) == namesOn(*before, axis));
    for (uint32_t row = 0; row < after->GetCount(Axis::Rows); ++row)
      for (uint32_t column = 0; column < after->GetCount(Axis::Columns); ++column)
        CHECK(centsOf(*after, row, column) == centsOf(*before, row, column));
    // A changed alias setting makes the saved values unfit, so the grid turns to the cube. The
    // cancelled dialog must be queued before the call that opens it.
    object.GetDefinition().SetUseAliases(!object.GetDefinition().GetUseAliases());
    DialogScript(kFileDialog).press(IDCANCEL).queue();  // It asks for the cube.
    CHECK(GetOlapGridValues(*report.reader(), object, after) == error::cellValuesNotRead);
  }
}

TEST_CASE("Undo gives a grid its saved values back, also while its cube is away") {
  const struct {
    const char* name;
    std::unique_ptr<QMCommand> (*change)(RDReportDocument&, RDOlapGridObject&);
  } cases[] = {
      {"the grid is deleted",
       [](RDReportDocument& report, RDOlapGridObject& grid) -> std::unique_ptr<QMCommand> {
         return std::make_unique<ClearObjectCommand>(report, grid);
       }},
      {"its section is deleted, with another grid that shows the same",
       [](RDReportDocument& report, RDOlapGridObject& grid) -> std::unique_ptr<QMCommand> {
         return std::make_unique<DeleteSectionCommand>(report, *grid.GetSection());
       }},
      {"rows and columns are swapped",
       [](RDReportDocument& report, RDOlapGridObject& grid) -> std::unique_ptr<QMCommand> {
         return std::make_unique<RDOlapGridFormatCommand>(report, grid, ReadOlapGridChoices(grid),
                                                          OlapGridSides::Swap);
       }},
      {"names instead of aliases",
       [](RDReportDocument& report, RDOlapGridObject& grid) -> std::unique_ptr<QMCommand> {
         OlapGridChoice choice = ReadOlapGridChoices(grid);
         choice.options.useAliases = !choice.options.useAliases;
         return std::make_unique<RDOlapGridFormatCommand>(report, grid, choice);
       }},
  };
  const Star star;
  KeptReport report;
  // Two grids of the same shape, one 3000 below the other, so that deleting the section takes
  // along a second grid with equal values.
  for (const int32_t top : {0, 3000})
    addOlapGrid(*report.definition().GetSection(AreaKind::Report), star,
                {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}}, {0, top});
  // The order matters: showing the pages reads the values that save then writes. The declarators
  // run from left to right, and turned round the file might hold no values.
  const std::string pages = report.pages(), path = report.save();
  std::filesystem::remove(star.definition);
  for (const auto& [name, change] : cases) {
    CAPTURE(std::string(name));
    KeptReport opened(path);
    auto& grid = static_cast<RDOlapGridObject&>(*opened.definition().GetOlapGrids()[0]);
    must(opened.document().SubmitCommand(change(opened.document(), grid)));
    must(opened.document().Undo());
    // Values that were loaded but not yet shown must survive the command, Undo and another save.
    KeptReport again(opened.save());  // before anybody has looked at a page
    CHECK(again.pages() == pages);
    CHECK(opened.pages() == pages);
  }
}

TEST_CASE("A copy of a grid has its saved values, also while the cube is away") {
  const Star star;
  KeptReport report;
  addOlapGrid(*report.definition().GetSection(AreaKind::Report), star,
              {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}});
  report.pages();
  KeptReport opened(report.save());
  std::filesystem::remove(star.definition);
  auto& grid = static_cast<RDOlapGridObject&>(*opened.definition().GetOlapGrids()[0]);
  COleDataSource clipboard;
  std::unique_ptr<RDReportObject> copy;
  must(grid.CopyToClipboard(clipboard, {}));
  must(RDReportObject::CreateFromDataObject(clipboard, grid.GetSection(), copy));
  // The copy lies exactly on the original, and both have to find values although only the original
  // was in the file.
  InsertObject(opened.definition(), std::move(copy), *grid.GetSection(), grid.GetContentRect(), -1);
  const std::string pages = opened.pages();
  KeptReport again(opened.save());
  CHECK(again.pages() == pages);
  std::vector<std::string> shown;
  for (RDReportObject* object : again.definition().GetOlapGrids()) {
    Ref<DSValueGrid> values;
    REQUIRE(GetOlapGridValues(*again.reader(), static_cast<RDOlapGridObject&>(*object), values) == 0);
    shown.push_back(namesOn(*values, Axis::Rows) + centsOf(*values, 0, 0));
  }
  REQUIRE(shown.size() == 2);
  CHECK(shown[0] == shown[1]);
}

TEST_CASE("The saved values of several grids go to their own grids, whichever was made first") {
  const Star star;
  KeptReport report;
  // The grid with header false is made first. Their rows differ, Product against Region, so values
  // handed to the wrong grid would change the pages.
  for (const bool header : {false, true})
    addOlapGrid(*report.definition().GetSection(AreaKind::Report, 0, 0, header), star,
                {.rows = {{header ? "Region" : "Product", 1, 2}}, .columns = {{"Date", 1, 2}}});
  const std::string pages = report.pages();
  const std::string paths[] = {report.save(FileFormat::Current), report.save(FileFormat::Older)};
  std::filesystem::remove(star.definition);
  for (const std::string& path : paths) CHECK(KeptReport(path).pages() == pages);
}

TEST_CASE("After its data were discarded, a grid shows the members that the tables have got since") {
  Star star;
  TestReport report;
  RDOlapGridObject& object =
      addOlapGrid(report.details(), star, {.rows = {{"Region", 2, 2}}, .columns = {{"Date", 1, 1}}});
  object.GetDefinition().SetUseAliases(false);
  Ref<DSValueGrid> grid;
  REQUIRE(GetOlapGridValues(*report.reader(), object, grid) == 0);
  // Spain is added after the first read, so it can show up only if the second read goes back to
  // the tables. The amount of 50 makes 5000 hundredths, and Spain is row 3 by name, counted from
  // 0.
  star.database.execute(
      "INSERT INTO city VALUES (77, 'Spain', NULL, 'Madrid');"
      "INSERT INTO sales VALUES (77, 202301, 'a1', 50, 1)");
  report.document().GetDataSourceManager()->DiscardSavedData(false);
  REQUIRE(GetOlapGridValues(*report.reader(), object, grid) == 0);
  CHECK(namesOn(*grid, Axis::Rows) == "France, Germany, Luxembourg, Spain, USA, Region Unassigned");
  CHECK(centsOf(*grid, 3, 0) == "5000");
}

TEST_CASE("A refresh that fails leaves the values of grids as they were") {
  const Star star;
  KeptReport report;
  addOlapGrid(*report.definition().GetSection(AreaKind::Report, 0, 0, true), star,
              {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}});
  const std::string pages = report.pages(), path = report.save();
  std::filesystem::remove(star.definition);
  // The refresh fails in two places: with the server there it is the missing cube definition,
  // otherwise the database refuses to open. In both cases the old values must still be in use
  // afterwards.
  for (const bool isServerThere : {true, false}) {
    KeptReport opened(path);
    if (!isServerThere) {
      opened.database().server().openAnswer = DriverCode::Failed;
      DialogScript::answer("Error detected by database DLL.", IDOK);
    }
    PrintExportJob* job = nullptr;
    must(opened.document().GetPrintExportJob(job));
    CHECK(job->Refresh({}, [] {}) != S_OK);
    CHECK(opened.pages() == pages);
  }
}
