// Why a grid cannot be read is told, and afterwards the report is as good as before.
#include "dialogs/sql-log-on.h"
#include "framework/app/module_app.h"
#include "olap/values/olap_value_grid.h"
#include "platform/ole/ole.h"
#include "platform/system/registry.h"
#include "platform/window/script.h"
#include "plugins/database/common/sql/log_on_dialog.h"
#include "report/objects/object_clipboard.h"
#include "support/kept_report.h"
#include "support/olap_grid.h"
#include "support/postgres_server.h"
#include "support/read_report.h"
#include "support/test_pch.h"
#include "support/timed_work.h"

using namespace vr;

namespace {

// Region down to its countries and Date down to its years, each with the topmost member.
const OlapGridShape kRegionsByYears = {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}};

// As a report that has just been opened.
void closeCube(const RDOlapGridObject& grid) {
  // Clear drops the texts along with the open cube, so they are copied before and set again.
  // Without them the next read would not know which cube to open.
  RDOlapCubeInfo& cube = *grid.GetDefinition().GetCubeInfo();
  const OlapCubeTexts texts = cube.GetTexts();
  cube.Clear();
  cube.SetTexts(texts);
}

// Adds up the cells that the rows hold. More than 0 means that values have come, and equal counts
// mean that a later read gave as many as the first.
size_t countOfCells(const DSOLAPGrid& values) {
  size_t count = 0;
  for (uint32_t row = 0; row < values.GetCount(Axis::Rows); ++row)
    count += values.GetNode(Axis::Rows, row).GetCells().size();
  return count;
}

// Changes the first place where the text is found. If it is not there the test stops, since the
// case would otherwise go on with a definition that is still right.
std::string replaced(std::string text, std::string_view from, std::string_view to) {
  const size_t at = text.find(from);
  REQUIRE(at != text.npos);
  return text.replace(at, from.size(), to);
}

// The cube of a star in PostgreSQL. The definition lies in the folder.
RDOlapCubeInfo postgresCube(const TestFolder& folder, const std::string& dataSource,
                            const std::string& password = kPostgresPassword) {
  // Each call writes the same file in the folder, and the cube refers to it by path. The folder
  // therefore has to live as long as the cube is read.
  writeFile(folder / "star.cube", starDefinition(dataSource));
  return RDOlapCubeInfo(OlapCubeTexts{
      .driverPath = kOlapManagerLibrary,
      .databaseName = folder / "star.cube",
      .cubeName = "Sales",
      .connectionString = std::string("USR=\"") + kPostgresUser + "\";Pwd=\"" + password + '"'});
}

// The text is moved into the returned function, because the dialog comes up long after this call
// has ended.
auto showsReason(std::string part) {
  return [part = std::move(part)](CDialog& dialog) {
    return dialog.GetDlgItem(logOnDialog::kReason)->GetWindowText().find(part) != std::string::npos;
  };
}

}  // namespace

TEST_CASE("A grid says what its cube lacks, and is read again when that is there") {
  const Star star;
  const std::string definition = readFile(star.definition);
  // Each case spoils the definition in one way. The cause is a code somewhere within the failure,
  // and the reason a part of its root message. Without its last level, Region no longer has the
  // third generation that the grid shows. An added dimension fails too, because the grid has no
  // place for it. In the case with quotes, the whole text has to come back as the name of one
  // table.
  const struct {
    std::string definition;
    ErrorCode cause;
    const char* reason;
  } cases[] = {
      {"", error::olapDatabaseNotOpened, "shop.cube"},
      {replaced(definition, "country alias", "countri alias"), error::cubeNotOpened,
       "line 9: The table \"city\" has no column \"countri\"."},
      {replaced(definition, "from city", "from \"x\"\"; drop table sales --\""), error::cubeNotOpened,
       "x\"; drop table sales --"},
      {replaced(definition, "shop.db", "gone.db"), error::userCancelled, ""},
      {replaced(definition, "dimension Region", "dimension Place"), error::dimensionNotFound, "Region"},
      {replaced(definition, "    level name\n  time", "  time"), error::dimensionNotFound, "Region, Level 2"},
      {definition + "  time Delivery from day key id by day_id\n    level year\n", error::dimensionMissing,
       "Delivery"},
  };
  TestReport report;
  // Region goes down to generation 3, so that a definition without the level of the names lacks
  // something the grid needs.
  RDOlapGridObject& grid =
      addOlapGrid(report.details(), star, {.rows = {{"Region", 1, 3}}, .columns = {{"Date", 1, 2}}});
  for (const auto& [changed, cause, reason] : cases) {
    INFO(std::string(reason));
    Ref<DSOLAPGrid> values;
    // An open cube would go on with the definition it has already read, and the changed file would
    // not be noticed.
    closeCube(grid);
    writeFile(star.definition, changed);
    // The dialog comes up within the read, which waits for it, so the answer has to be queued
    // before.
    if (cause == error::userCancelled)  // Another database is asked for.
      DialogScript(logOnDialog::kTemplate).expect(showsReason("gone.db")).press(IDCANCEL).queue();
    // All cases fail with the same outer code. What sets them apart is the cause, which is looked
    // up in the error below.
    REQUIRE(ReadOlapGrid(*report.reader(), grid, values) == error::cellValuesNotRead);
    const QMErrorInfoPtr failure = QMGetCurrentError();
    CHECK(failure->HasCode(cause));
    CHECK(failure->GetRootMessage().find(reason) != std::string::npos);
    CHECK_FALSE(values);

    // The right definition is read after each failure, in the same report and grid, so anything
    // that a failed read left behind would show here.
    closeCube(grid);
    writeFile(star.definition, definition);
    REQUIRE(ReadOlapGrid(*report.reader(), grid, values) == 0);
    CHECK(countOfCells(*values) > 0);
  }
}

TEST_CASE("A read that is cancelled before it begins leaves no values, and the next one gives all") {
  const Star star;
  KeptReport report;
  RDOlapGridObject& grid = addOlapGrid(report.details(), star, kRegionsByYears);
  // The source is held by the test itself, because it has to be cancelled from outside the read.
  DataSourceUse source;
  must(readReport(report.document(), source));
  const auto reader = makeRef<DSRecordReader>(*source);
  must(reader->Open({}));
  Ref<DSOLAPGrid> values;
  // The mark is set before the read begins and stays until it is taken back below. Without that
  // the second read would be cancelled as well.
  source->SetCancelled(true, CancelScope::OnlyThis);
  CHECK(ReadOlapGrid(*reader, grid, values) == error::cellValuesNotRead);
  CHECK(QMGetCurrentError()->HasCode(error::userCancelled));
  CHECK_FALSE(values);
  source->SetCancelled(false, CancelScope::OnlyThis);
  REQUIRE(ReadOlapGrid(*reader, grid, values) == 0);
  CHECK(countOfCells(*values) > 0);
}

TEST_CASE("A cancel that comes while the facts are read ends that, and the next read gives all") {
  // In SQLite each step of the recursion adds another row, and UNION ALL does not drop equal ones,
  // so the rows never end. In PostgreSQL one row takes an hour to come. Joined to the facts, both
  // keep the read busy until it is cancelled.
  const std::string sqliteWithoutEnd =
                        "(WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT 1 FROM n) SELECT * FROM n)",
                    postgresWithoutEnd = "(SELECT pg_sleep(3600)) AS night";
  const Star star;
  const PostgresDatabase server;
  server.execute(starTables());
  server.registerDataSource("Slow star");
  // The two cubes have their definitions in the same folder under different file names. For SQLite
  // the database is opened for each statement and closed again, so the test holds no connection to
  // it during the read.
  const struct {
    RDOlapCubeInfo cube;
    std::function<void(const std::string&)> execute;
    std::string withoutEnd;
  } cases[] = {
      {starCube(star), [&](const std::string& sql) { SqliteDatabase(star.folder / "shop.db").execute(sql); },
       sqliteWithoutEnd},
      {postgresCube(star.folder, "Slow star"), [&](const std::string& sql) { server.execute(sql); },
       postgresWithoutEnd},
  };
  QMModuleApp app;
  for (const auto& [cube, execute, withoutEnd] : cases) {
    KeptReport report;
    RDOlapGridObject& grid = addOlapGrid(report.details(), cube, kRegionsByYears);
    DataSourceUse source;
    must(readReport(report.document(), source));
    const auto reader = makeRef<DSRecordReader>(*source);
    must(reader->Open({}));
    Ref<DSOLAPGrid> values;
    // The cube asks for sales by name, so a view with that name takes the place of the table,
    // which keeps its rows under another name.
    execute("ALTER TABLE sales RENAME TO sold; CREATE VIEW sales AS SELECT sold.* FROM sold, " + withoutEnd);
    {
      // The variable is declared before the timed work that sets it, so it is destroyed after it.
      // The block ends that work before the tables are put back.
      bool isPressed = false;
      const TimedWork cancelButton(100, [&] {
        isPressed = true;
        source->SetCancelled(true, CancelScope::OnlyThis);
      });
      CHECK(ReadOlapGrid(*reader, grid, values) == error::cellValuesNotRead);
      CHECK(QMGetCurrentError()->HasCode(error::userCancelled));
      // Shows that the cancel came from the button, so the read had not failed for another reason
      // before that.
      CHECK(isPressed);
    }
    CHECK_FALSE(values);
    // The view has to go first, since the table cannot take its name back while that is in use.
    execute("DROP VIEW sales; ALTER TABLE sold RENAME TO sales");
    source->SetCancelled(false, CancelScope::OnlyThis);
    REQUIRE(ReadOlapGrid(*reader, grid, values) == 0);
    CHECK(countOfCells(*values) > 0);
  }
}

TEST_CASE("A grid says that its server is down, and is read again when that is back") {
  const TestFolder folder;
  const PostgresDatabase server;
  server.execute(starTables());
  // Registers the data source anew and then sets the port in its entry. ODBC keeps the data
  // sources of a user under this key, so the next connection goes to that port.
  const auto setPort = [&](uint16_t port) {
    server.registerDataSource("Star far away");
    RegistryChange change(HKEY_CURRENT_USER);
    change.set("Software\\ODBC\\ODBC.INI\\Star far away", "Port", std::to_string(port));
    change.commit();
  };
  setPort(postgresPort());
  TestReport report;
  RDOlapGridObject& grid =
      addOlapGrid(report.details(), postgresCube(folder, "Star far away"), kRegionsByYears);
  grid.GetDefinition().GetCubeInfo()->SetPassword(kPostgresPassword);
  // The report as it is saved while all is well. Failed reads are compared with it, to show that
  // they change nothing in it.
  const std::string before = report.save();
  Ref<DSOLAPGrid> values;

  // A report that has just been opened has to log on first.
  closeCube(grid);
  // Nothing is expected to listen on port 1, so the connection is refused at once and the dialog
  // gives that as its reason.
  setPort(1);
  DialogScript(logOnDialog::kTemplate).expect(showsReason("Connection refused")).press(IDCANCEL).queue();
  CHECK(ReadOlapGrid(*report.reader(), grid, values) == error::cellValuesNotRead);
  CHECK(QMGetCurrentError()->HasCode(error::userCancelled));
  CHECK(report.save() == before);
  setPort(postgresPort());
  REQUIRE(ReadOlapGrid(*report.reader(), grid, values) == 0);
  const size_t cells = countOfCells(*values);
  CHECK(cells > 0);

  // Later the server goes while nobody reads.
  server.setAway(true);
  CHECK(ReadOlapGrid(*report.reader(), grid, values) == error::cellValuesNotRead);
  CHECK(QMGetCurrentError()->GetRootMessage().find("not currently accepting connections") !=
        std::string::npos);
  CHECK(report.save() == before);
  server.setAway(false);
  REQUIRE(ReadOlapGrid(*report.reader(), grid, values) == 0);
  CHECK(countOfCells(*values) == cells);
}

TEST_CASE(
    "A wrong password is asked for again, and stands neither in the report's records nor on the clipboard") {
  constexpr char kWrong[] = "wrong-password";
  const PostgresDatabase server;
  server.execute(starTables());
  server.registerDataSource("Star with password");
  const TestFolder folder;
  // The cubes differ in nothing but the password, so a failure can only come from that.
  const auto cubeWith = [&](const std::string& password) {
    return postgresCube(folder, "Star with password", password);
  };
  TestReport report;
  RDOlapGridObject& grid = addOlapGrid(report.details(), cubeWith(kPostgresPassword), kRegionsByYears);
  Ref<DSOLAPGrid> values;
  REQUIRE(ReadOlapGrid(*report.reader(), grid, values) == 0);
  const size_t cells = countOfCells(*values);

  RDOlapCubeInfo& cube = *grid.GetDefinition().GetCubeInfo();
  // The cube was open with the right password. It is cleared so that the next read has to log on
  // with the new texts.
  cube.Clear();
  cube.SetTexts(cubeWith(kWrong).GetTexts());
  DialogScript(logOnDialog::kTemplate).expect(showsReason("password")).press(IDCANCEL).queue();
  CHECK(ReadOlapGrid(*report.reader(), grid, values) == error::cellValuesNotRead);
  CHECK(QMGetCurrentError()->HasCode(error::userCancelled));

  cube.Clear();
  cube.SetTexts(cubeWith(kPostgresPassword).GetTexts());
  REQUIRE(ReadOlapGrid(*report.reader(), grid, values) == 0);
  CHECK(countOfCells(*values) == cells);

  COleDataSource copied;
  must(grid.CopyToClipboard(copied, {}));
  // Both copies are made after the wrong and the right password have been in use, so either would
  // show up if it had been kept.
  const std::string clipboard = *copied.data(objectClipboardFormat()), stored = report.save();
  for (const std::string& password : {std::string(kPostgresPassword), std::string(kWrong)}) {
    CHECK(clipboard.find(password) == clipboard.npos);
    CHECK(stored.find(password) == stored.npos);
  }
  // The user's name is found in both, so the log-on is there in readable form. That gives the
  // checks above their weight: a password would have been found as well.
  CHECK(clipboard.find(kPostgresUser) != clipboard.npos);
  CHECK(stored.find(kPostgresUser) != stored.npos);
}
