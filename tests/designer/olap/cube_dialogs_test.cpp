/*
 * Plays the user in the dialogs that choose a database type, log on to a cube and give a grid
 * another one. A test first queues a script for each dialog it expects, in the order in which they
 * open, then makes the call, which returns when the dialogs are closed. The results are checked
 * after that, and DialogScript::failures() must be empty, or a script did not go as written. The
 * databases are Star objects, whose definition file serves as the database name. One test needs no
 * dialog but fills a list of cubes on a bare stage.
 */
#include "cube_dialogs.h"

#include "designer/olap/change_cube_dialog.h"
#include "designer/olap/cube_log_on.h"
#include "designer/olap/database_type_dialog.h"
#include "dialogs/olap-cube.h"
#include "framework/app/message.h"
#include "platform/window/controls.h"
#include "platform/window/file_dialog.h"
#include "platform/window/image_list.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "plugins/olap/x2molap/served.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/star.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Three types in no order, the second of which has no name.
class SomeTypes final : public molap::Served<IOlapDatabaseTypes> {
 public:
  HRESULT GetCount(int16_t* out) override { return answer(3, out); }
  HRESULT GetTypeName(int32_t index, BSTR* out) override {
    // A type that fails to give its name must be left out of the list without ending it, so two of
    // the three remain.
    return index == 1 ? E_FAIL : molap::giveText("x2m" + std::to_string(index) + ".dll", out);
  }
  HRESULT GetDisplayText(int32_t index, BSTR* out) override {
    return molap::giveText(index == 0 ? "warehouse" : "Star", out);
  }
  HRESULT GetPicture(int32_t, uint32_t* out) override {
    // Goes up with each picture given and down with each one released, so anything but 0 at the
    // end means that the dialog kept a picture or released one too many.
    ++picturesOut;
    return answer(50624, out);
  }
  HRESULT ReleasePicture(int16_t, uint32_t) override {
    --picturesOut;
    return S_OK;
  }
  int picturesOut = 0;
};

OlapCubeTexts salesOf(const Star& star) {
  return {.databaseType = "Star schema",
          .driverPath = kOlapManagerLibrary,
          .databaseName = star.definition,
          .cubeName = "Sales"};
}

// Makes a step that compares the text of a control. The values are captured by copy, because the
// step runs long after this function has returned. It returns true even after a failed check, so
// that the script goes on.
std::function<bool(CDialog&)> shows(uint16_t control, std::string text) {
  return [=](CDialog& dialog) {
    CHECK(dialog.GetDlgItem(control)->GetWindowText() == text);
    return true;
  };
}

}  // namespace

TEST_CASE("The types of databases are listed by their texts, and their pictures go back") {
  using enum cubeTypeDialog::Id;
  const auto types = ComPtr<SomeTypes>(new SomeTypes);
  DialogScript(kTemplate)
      .expect([](CDialog& dialog) {
        const auto& list = *dialog.item<CListBox>(kTypes);
        CHECK(list.GetCount() == 2);
        CHECK(list.GetText(0) == "Star");
        CHECK(list.GetItemHeight() >= LoadBitmap("50624")->height() + 4);
        return true;
      })
      .step("look", looksRight())
      .doubleClick(kTypes, "warehouse")
      .queue();
  // The list shows "warehouse" second although it is type 0, so the library proves that the choice
  // is traced back from the sorted row to the right type.
  const auto chosen = askForOlapDatabaseType(nullptr, *types);
  REQUIRE(chosen);
  CHECK(chosen->library == "x2m0.dll");
  CHECK(chosen->displayText == "warehouse");
  CHECK(types->picturesOut == 0);
  DialogScript(kTemplate).press(IDCANCEL).queue();
  CHECK_FALSE(askForOlapDatabaseType(nullptr, *types));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A stored connection opens without questions") {
  const Star star;
  // The connection string is all that is given. The log-on must fill in the database name and the
  // driver path from it, and with no script queued there is nobody to answer a dialog.
  OlapCubeTexts texts{.connectionString = "FILE=\"" + star.definition + "\";PWD=\"secret\""};
  ComPtr<IOlapConnection> connection;
  REQUIRE(LogOnToOLAPDatabase(nullptr, OlapLogOnMode::Stored, texts, connection) == 0);
  CHECK(connection);
  CHECK(texts.databaseName == star.definition);
  CHECK(texts.driverPath == kOlapManagerLibrary);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A grid gets another cube by a log-on, and keeps its own when that is cancelled") {
  using enum changeCubeDialog::Id;
  const Star star, other;
  TestReport report;
  const Ref<RDOlapCubeInfo> present(
      &report.definition().GetCubeManager().AddCube(RDOlapCubeInfo(salesOf(star))));

  // The first log-on is cancelled in the file dialog, and the texts must still be those of the
  // present cube. The second one chooses the other definition.
  DialogScript(kTemplate)
      .step("look", looksRight())
      .press(kLogOn)
      .expect(shows(kDatabase, star.definition))
      .expect(shows(kCube, "Sales"))
      .press(kLogOn)
      .expect(shows(kDatabase, other.definition))
      .expect(shows(kCube, "Sales"))
      .press(IDOK)
      .queue();
  // The scripts stand in the order of the two log-ons, each of which asks for the type and then
  // for the file.
  DialogScript(cubeTypeDialog::kTemplate).press(IDOK).queue();
  DialogScript(kFileDialog).press(IDCANCEL).queue();
  DialogScript(cubeTypeDialog::kTemplate).press(IDOK).queue();
  DialogScript(kFileDialog).setText(CFileDialog::kName, other.definition).press(IDOK).queue();
  RDOlapCubeInfo* chosen = askForOlapCube(nullptr, report.definition(), present.get());
  CHECK(DialogScript::failures() == "");
  REQUIRE(chosen);
  CHECK(chosen != present.get());
  CHECK(chosen->GetTexts().databaseName == other.definition);
  // The new cube is added beside the present one, which is not overwritten.
  CHECK(report.definition().GetCubeManager().GetCubeInfos().size() == 2);

  DialogScript(kTemplate).press(IDOK).queue();  // nothing was changed
  CHECK(askForOlapCube(nullptr, report.definition(), present.get()) == present.get());
}

TEST_CASE("A cube's exact name is selected before one that begins so") {
  const Star star;
  std::string cubes = readFile(star.definition);
  const std::string sales = cubes.substr(cubes.find("cube Sales"));
  // The new cube takes over everything from " from" onwards and is put in front of Sales. A search
  // that took the first name with the right beginning would thus find the wrong cube.
  cubes.insert(cubes.find("cube Sales"), "cube \"Sales 2023\"" + sales.substr(sales.find(" from")) + "\n");
  writeFile(star.definition, cubes);
  OlapCubeTexts texts{.connectionString = "FILE=\"" + star.definition + "\""};
  ComPtr<IOlapConnection> connection;
  REQUIRE(LogOnToOLAPDatabase(nullptr, OlapLogOnMode::Stored, texts, connection) == 0);

  Stage stage("droplist 100");
  stage.open();
  auto& list = *stage.item<CComboBox>(kTested);
  // "sales" matches a whole name without regard to case, "Sales 2" only a beginning. An empty wish
  // takes the first cube, and an unknown one selects nothing.
  const struct {
    const char *wanted, *selected;
  } cases[] = {{"sales", "Sales"}, {"Sales 2", "Sales 2023"}, {"", "Sales 2023"}, {"Costs", ""}};
  for (const auto& [wanted, selected] : cases) {
    CHECK(FillCubeComboBox(list, connection.get(), wanted) == 0);
    CHECK(list.GetWindowText() == selected);
  }
  // Without a connection there are no names to compare, so the wanted one is shown as it is.
  CHECK(FillCubeComboBox(list, nullptr, "Costs") == 0);
  CHECK(list.GetWindowText() == "Costs");
}
