#include "designer/olap/location_commands.h"

#include "cube_dialogs.h"
#include "dialogs/olap-cube.h"
#include "dialogs/sql-log-on.h"
#include "olap/commands/grid_commands.h"
#include "olap/cubes/slice_condition.h"
#include "olap/outline/star_report.h"
#include "olap/values/olap_value_grid.h"
#include "platform/window/application.h"
#include "platform/window/file_dialog.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "plugins/database/common/sql/log_on_dialog.h"
#include "support/guarded_star.h"
#include "support/olap_grid.h"
#include "support/postgres_server.h"
#include "support/test_pch.h"
#include "support/without_display.h"

using namespace vr;

namespace {

void chooseCube(const Star& star) {
  DialogScript(changeCubeDialog::kTemplate).press(changeCubeDialog::kLogOn).press(IDOK).queue();
  DialogScript(cubeTypeDialog::kTemplate).press(IDOK).queue();
  DialogScript(kFileDialog).setText(CFileDialog::kName, star.definition).press(IDOK).queue();
}

// Three grids of one cube, of which the last is swapped, and one of another cube.
struct FourGrids : LinkedReport {
  FourGrids() {
    const OlapGridShape shape{.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}};
    for (const Star* cube : {&star, &star, &star, &other}) addOlapGrid(details(), *cube, shape);
    must(document().SubmitCommand(std::make_unique<RDOlapGridFormatCommand>(
        document(), grid(2), ReadOlapGridChoices(grid(2)), OlapGridSides::Swap)));
  }
  RDOlapGridObject& grid(size_t i) const {
    return static_cast<RDOlapGridObject&>(*definition().GetOlapGrids().at(i));
  }
  // A letter for the cube of each grid.
  std::string cubes() const {
    std::string all;
    for (size_t i = 0; i < 4; ++i) {
      const std::string& file = grid(i).GetDefinition().GetCubeInfo()->GetTexts().databaseName;
      all += file == star.definition ? 's' : file == other.definition ? 'o' : 'n';
    }
    return all;
  }
  bool canUndo() const {
    std::string name;
    return document().GetUndoName(name);
  }

  const Star star, other, next;
};

}  // namespace

TEST_CASE("The grids of a cube move with the first one when the user wants it") {
  const struct {
    bool readsCube;  // into its details
    int answer;
    std::string cubes;
    ErrorCode result;
  } cases[] = {
      {true, IDYES, "nnno", 0},
      {true, IDNO, "nsso", 0},
      {false, IDYES, "nnno", error::userCancelled},
  };
  for (const auto& test : cases) {
    CAPTURE(test.cubes);
    FourGrids report;
    if (test.readsCube)
      report.tables.addServerTable("Sales", sqliteLogOn(report.star.definition), "shop.Sales",
                                   kOutlineDriver);
    chooseCube(report.next);
    DialogScript::answer("the other OLAP grids", test.answer);
    CHECK(report.document().SubmitCommand(std::make_unique<RDOlapGridSetLocationCommand>(
              report.document(), report.grid(0), nullptr)) == test.result);
    CHECK(DialogScript::failures() == "");
    CHECK(report.cubes() == test.cubes);
    CHECK_FALSE(report.canUndo());
  }
}

TEST_CASE("The grids of subreports move too, as their tables do") {
  FourGrids report;
  RDReportDefinition& subreport = addSubreport(report.document());
  RDSection& section = *subreport.GetSection(AreaKind::Report, 0);
  const RDOlapGridObject& grid =
      addOlapGrid(section, report.star, {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}});
  chooseCube(report.next);
  DialogScript::answer("the other OLAP grids", IDYES);
  static_cast<void>(report.document().SubmitCommand(
      std::make_unique<RDOlapGridSetLocationCommand>(report.document(), report.grid(0), nullptr)));
  CHECK(DialogScript::failures() == "");
  CHECK(report.cubes() == "nnno");
  CHECK(grid.GetDefinition().GetCubeInfo()->GetTexts().databaseName == report.next.definition);
}

TEST_CASE("A grid that keeps its cube changes nothing") {
  FourGrids report;
  for (const uint16_t button : {IDOK, IDCANCEL}) {
    DialogScript(changeCubeDialog::kTemplate).press(button).queue();
    CHECK(report.document().SubmitCommand(std::make_unique<RDOlapGridSetLocationCommand>(
              report.document(), report.grid(0), nullptr)) == error::userCancelled);
    CHECK(DialogScript::failures() == "");
    CHECK(report.cubes() == "ssso");
    CHECK(report.canUndo());
  }
}

TEST_CASE("Grids that lose a dimension move all the same, and the user hears of each") {
  FourGrids report;
  std::string cubes = readFile(report.next.definition);
  cubes.replace(cubes.find("dimension Region"), 16, "dimension Place");
  writeFile(report.next.definition, cubes);
  chooseCube(report.next);
  constexpr char kLost[] = "Dimension(s) used in OLAP grid";
  DialogScript::answer(kLost, IDOK);
  DialogScript::answer("the other OLAP grids", IDYES);
  for (int i = 0; i < 2; ++i) DialogScript::answer(kLost, IDOK);
  CHECK(report.document().SubmitCommand(std::make_unique<RDOlapGridSetLocationCommand>(
            report.document(), report.grid(0), nullptr)) == error::gridDimensionsNotFound);
  CHECK(DialogScript::failures() == "");
  CHECK(report.cubes() == "nnno");
  CHECK_FALSE(report.canUndo());
}

TEST_CASE("Grids follow a table of their cube") {
  const auto submit = [](FourGrids& report, const DBTableEntry& before) {
    return report.document().SubmitCommand(
        std::make_unique<RDOlapGridPropagateLocationCommand>(report.document(), before, nullptr));
  };
  const auto tableAt = [](std::string server, std::string database, std::string location) {
    DBTableEntry table;
    table.kind = DBTableEntry::Kind::Server;
    table.location = std::move(location);
    table.logOn.serverName = std::move(server);
    table.logOn.database = std::move(database);
    return table;
  };
  FourGrids report;
  CHECK(submit(report, {}) == error::notSupported);
  CHECK(submit(report, tableAt(report.star.definition, "", "shop.Costs")) == 0);

  const DBTableEntry sales = tableAt(report.star.definition, "", "shop.Sales");
  DialogScript::answer("Propagate the new location", IDNO);
  CHECK(submit(report, sales) == error::userCancelled);
  CHECK(report.cubes() == "ssso");
  DialogScript::answer("Propagate the new location", IDNO);
  CHECK(submit(report, tableAt(report.star.definition, "shop.Sales", "shop.Sales")) == error::userCancelled);
  DialogScript::answer("Propagate the new location", IDYES);
  chooseCube(report.next);
  CHECK(submit(report, sales) == 0);
  CHECK(report.cubes() == "nnno");
  DialogScript::answer("Propagate the new location", IDYES);
  chooseCube(report.next);
  CHECK(submit(report, tableAt(report.other.definition, "Sales", "Region")) == 0);
  CHECK(report.cubes() == "nnnn");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Who opens the cube as another user sees what that one may see") {
  const GuardedStar star("Star of users", "bob");
  const std::string& definition = star.definition;
  const RDOlapCubeInfo cube(OlapCubeTexts{
      .databaseType = "OLAP Cube",
      .driverPath = kOlapManagerLibrary,
      .databaseName = definition,
      .cubeName = "Sales",
      .connectionString = std::string("USR=\"") + kPostgresUser + "\";Pwd=\"" + kPostgresPassword + '"'});
  TestReport report;
  RDOlapGridObject& grid =
      addOlapGrid(report.details(), cube, {.rows = {{"Region", 1, 1}}, .columns = {{"Date", 1, 1}}});
  const auto hasValues = [&] {
    Ref<DSOLAPGrid> values;
    must(ReadOlapGrid(*report.reader(), grid, values));
    return !values->GetNode(Axis::Rows, 0).GetCells().empty();
  };
  CHECK(hasValues());
  for (const auto& [user, password, sees] : {std::tuple("bob", star.password.c_str(), false),
                                             std::tuple(kPostgresUser, kPostgresPassword, true)}) {
    CAPTURE(std::string(user));
    DialogScript(changeCubeDialog::kTemplate).press(changeCubeDialog::kLogOn).press(IDOK).queue();
    DialogScript(cubeTypeDialog::kTemplate).press(IDOK).queue();
    DialogScript(kFileDialog).setText(CFileDialog::kName, definition).press(IDOK).queue();
    DialogScript(logOnDialog::kTemplate)
        .setText(logOnDialog::kUser, user)
        .setText(logOnDialog::kPassword, password)
        .press(IDOK)
        .queue();
    static_cast<void>(report.document().SubmitCommand(
        std::make_unique<RDOlapGridSetLocationCommand>(report.document(), grid, nullptr)));
    CHECK(DialogScript::failures() == "");
    CHECK(hasValues() == sees);
  }
}

TEST_CASE(
    "A cube takes the password of the report's tables, and that of another user where nobody can be asked") {
  const PostgresDatabase server;
  server.execute(starTables());
  server.execute("CREATE ROLE eve LOGIN PASSWORD 'eves-word'");
  server.registerDataSource("Star of tables");
  const TestFolder folder;
  const std::string definition = folder / "star.cube";
  writeFile(definition, starDefinition("Star of tables"));
  for (const std::string user : {kPostgresUser, "eve"}) {
    LinkedReport report;
    DBServerLogOn logOn = postgresLogOn(definition);
    report.tables.addServerTable("Sales", logOn, "star.Sales", kOutlineDriver);
    RDOlapCubeInfo& cube = report.definition().GetCubeManager().AddCube(
        RDOlapCubeInfo(OlapCubeTexts{.driverPath = kOlapManagerLibrary,
                                     .databaseName = definition,
                                     .cubeName = "Sales",
                                     .connectionString = "USR=\"" + user + '"'}));
    const bool isAsked = hasDisplay() && user == "eve";
    if (isAsked) DialogScript(logOnDialog::kTemplate).press(IDCANCEL).queue();
    ComPtr<IOlapCube> opened;
    CHECK(cube.FindCube(opened) == (isAsked ? error::userCancelled : ErrorCode()));
    CHECK(DialogScript::failures() == "");
  }
  if (hasDisplay()) CHECK_NOTHROW(runWithoutDisplay("A cube takes the password*"));
}
