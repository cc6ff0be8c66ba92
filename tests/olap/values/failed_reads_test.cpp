// Why a grid cannot be read is told, and afterwards the report is as good as before.
#include "olap/values/olap_value_grid.h"
#include "platform/ole/ole.h"
#include "platform/window/script.h"
#include "plugins/database/common/sql/log_on_dialog.h"
#include "report/objects/object_clipboard.h"
#include "support/kept_report.h"
#include "support/olap_grid.h"
#include "support/postgres_server.h"
#include "support/read_report.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

const OlapGridShape kRegionsByYears = {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}};

// As a report that has just been opened.
void closeCube(const RDOlapGridObject& grid) {
  RDOlapCubeInfo& cube = *grid.GetDefinition().GetCubeInfo();
  const OlapCubeTexts texts = cube.GetTexts();
  cube.Clear();
  cube.SetTexts(texts);
}

size_t countOfCells(const DSOLAPGrid& values) {
  size_t count = 0;
  for (uint32_t row = 0; row < values.GetCount(Axis::Rows); ++row)
    count += values.GetNode(Axis::Rows, row).GetCells().size();
  return count;
}

std::string replaced(std::string text, std::string_view from, std::string_view to) {
  const size_t at = text.find(from);
  REQUIRE(at != text.npos);
  return text.replace(at, from.size(), to);
}

auto showsReason(std::string part) {
  return [part = std::move(part)](CDialog& dialog) {
    constexpr uint16_t kReasonText = 106;
    return dialog.GetDlgItem(kReasonText)->GetWindowText().find(part) != std::string::npos;
  };
}

}  // namespace

TEST_CASE("A grid says what its cube lacks, and is read again when that is there") {
  const Star star;
  const std::string definition = readFile(star.definition);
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
      {definition + "  time Delivery from day key id by day_id\n    level year\n", error::dimensionMissing,
       "Delivery"},
  };
  TestReport report;
  RDOlapGridObject& grid = addOlapGrid(report.details(), star, kRegionsByYears);
  for (const auto& [changed, cause, reason] : cases) {
    INFO(std::string(reason));
    Ref<DSOLAPGrid> values;
    closeCube(grid);
    writeFile(star.definition, changed);
    if (cause == error::userCancelled)  // Another database is asked for.
      DialogScript(sql::kLogOnDialog).expect(showsReason("gone.db")).press(IDCANCEL).queue();
    REQUIRE(ReadOlapGrid(*report.reader(), grid, values) == error::cellValuesNotRead);
    const QMErrorInfoPtr failure = QMGetCurrentError();
    CHECK(failure->HasCode(cause));
    CHECK(failure->GetRootMessage().find(reason) != std::string::npos);
    CHECK_FALSE(values);

    closeCube(grid);
    writeFile(star.definition, definition);
    REQUIRE(ReadOlapGrid(*report.reader(), grid, values) == 0);
    CHECK(countOfCells(*values) > 0);
  }
}

TEST_CASE("A cancel in the middle of reading leaves no values, and the next read gives all") {
  const Star star;
  KeptReport report;
  RDOlapGridObject& grid = addOlapGrid(report.details(), star, kRegionsByYears);
  DataSourceUse source;
  must(readReport(report.document(), source));
  const auto reader = makeRef<DSRecordReader>(*source);
  must(reader->Open({}));
  Ref<DSOLAPGrid> values;
  source->SetCancelled(true, CancelScope::OnlyThis);
  CHECK(ReadOlapGrid(*reader, grid, values) == error::cellValuesNotRead);
  CHECK(QMGetCurrentError()->HasCode(error::userCancelled));
  CHECK_FALSE(values);
  source->SetCancelled(false, CancelScope::OnlyThis);
  REQUIRE(ReadOlapGrid(*reader, grid, values) == 0);
  CHECK(countOfCells(*values) > 0);
}

TEST_CASE(
    "A wrong password is asked for again, and stands neither in the report's records nor on the clipboard") {
  constexpr char kWrong[] = "wrong-password";
  const PostgresDatabase server;
  server.execute(starTables());
  server.registerDataSource("Star with password");
  const TestFolder folder;
  writeFile(folder / "star.cube", starDefinition("Star with password"));
  const auto cubeWith = [&](const std::string& password) {
    return RDOlapCubeInfo(OlapCubeTexts{
        .driverPath = kOlapManagerLibrary,
        .databaseName = folder / "star.cube",
        .cubeName = "Sales",
        .connectionString = std::string("USR=\"") + kPostgresUser + "\";Pwd=\"" + password + '"'});
  };
  TestReport report;
  RDOlapGridObject& grid = addOlapGrid(report.details(), cubeWith(kPostgresPassword), kRegionsByYears);
  Ref<DSOLAPGrid> values;
  REQUIRE(ReadOlapGrid(*report.reader(), grid, values) == 0);
  const size_t cells = countOfCells(*values);

  RDOlapCubeInfo& cube = *grid.GetDefinition().GetCubeInfo();
  cube.Clear();
  cube.SetTexts(cubeWith(kWrong).GetTexts());
  DialogScript(sql::kLogOnDialog).expect(showsReason("password")).press(IDCANCEL).queue();
  CHECK(ReadOlapGrid(*report.reader(), grid, values) == error::cellValuesNotRead);
  CHECK(QMGetCurrentError()->HasCode(error::userCancelled));

  cube.Clear();
  cube.SetTexts(cubeWith(kPostgresPassword).GetTexts());
  REQUIRE(ReadOlapGrid(*report.reader(), grid, values) == 0);
  CHECK(countOfCells(*values) == cells);

  COleDataSource copied;
  must(grid.CopyToClipboard(copied, {}));
  const std::string clipboard = *copied.data(objectClipboardFormat()), stored = report.save();
  for (const std::string& password : {std::string(kPostgresPassword), std::string(kWrong)}) {
    CHECK(clipboard.find(password) == clipboard.npos);
    CHECK(stored.find(password) == stored.npos);
  }
  CHECK(clipboard.find(kPostgresUser) != clipboard.npos);
  CHECK(stored.find(kPostgresUser) != stored.npos);
}
