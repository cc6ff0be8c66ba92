/*
 * Opens dictionaries, lets the user choose one of their views, and finds reports through them. The
 * tests write small dictionaries into a folder, queue the scripts for the file dialog and the list
 * of choices, and then make the call that opens them. A choice object or string carries the path
 * in and the result out, and several tests use it again to see what a failed or cancelled call
 * leaves in it.
 */
#include "designer/database/choosers/dictionaries.h"

#include "database/access/tables/choose_tables.h"
#include "dialogs/list-choice.h"
#include "framework/base/path.h"
#include "platform/window/file_dialog.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "support/dictionary_maker.h"

using namespace vr;

namespace {

// Each view lists one report.
struct ListedReports : DictionaryMaker {
  explicit ListedReports(const std::string& name) { path = folder / name; }

  void addView(const std::string& view, const std::string& report, const std::string& reportPath) {
    // The id is taken before the row is added, so the first view gets 7000 and its report 8000,
    // the second 7001 and 8001.
    const uint32_t id = 7000 + uint32_t(countRows(DictFile::Views)), reportId = id + 1000;
    DictionaryMaker::addView(view, {});
    // The row that was just added is the last one. It gets the new id and a count of one query,
    // which must agree with the single ViewQueries row below.
    const size_t row = countRows(DictFile::Views) - 1;
    set(DictFile::Views, row, {"ViewID", id});
    set(DictFile::Views, row, {"NQueries", 1});
    add(DictFile::ViewQueries, {{"ViewID", id}, {"VQueryID", reportId}});
    // The report's path is stored in two parts, file name and folder. ViewQueries ties this row to
    // the view through reportId.
    add(DictFile::Queries, {{"DQueryID", reportId},
                            {"QueryName", report},
                            {"LocName", fileNameOf(reportPath)},
                            {"AbsLoc", folderOf(reportPath)}});
  }
};

// Queues the answer to the next file dialog, so it has to be called before the code that opens
// one. The title is checked as well, since it tells a first choice from a search for a dictionary
// that has moved.
void chooseFile(const std::string& path, const std::string& title) {
  DialogScript(kFileDialog)
      .expect([=](CDialog& dialog) { return dialog.GetWindowText() == title; })
      .setText(CFileDialog::kName, path)
      .press(IDOK)
      .queue();
}

}  // namespace

TEST_CASE("A dictionary is opened from its path, or from the one that the user chooses") {
  ShopDictionary shop;
  shop.write();
  // A file that exists is opened without asking unless the caller insists. A path that leads
  // nowhere asks for a new location, and an empty path for a file to open.
  const struct {
    std::string path;
    DictionaryAsking asking;
    const char* asked;  // the title of the file dialog
  } cases[] = {
      {shop.path, DictionaryAsking::IfNeeded, nullptr},
      {shop.path, DictionaryAsking::Always, "Choose New Location"},
      {shop.folder / "moved.dc5", DictionaryAsking::IfNeeded, "Choose New Location"},
      {"", DictionaryAsking::IfNeeded, "File Open"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.path);
    if (c.asked) chooseFile(shop.path, c.asked);
    DictionaryChoice choice{.path = c.path};
    CHECK(ChooseDictionaryView(nullptr, choice, c.asking) == 0);
    CHECK(choice.path == shop.path);
    REQUIRE(choice.view);
    // The view points into the catalog that the choice holds, so it must not be used for longer
    // than that catalog.
    CHECK(choice.view == &choice.catalog->GetView(0));
  }

  // The search begins in the old folder, also when a connect text stands before the path.
  DictionaryChoice moved{.path = "User ID=ana\n" + shop.folder / "moved.dc5"};
  // The bare file name is found just because the dialog begins in the folder of the old path.
  chooseFile(fileNameOf(shop.path), "Choose New Location");
  CHECK(OpenOrChooseDictionary(nullptr, moved, DictionaryAsking::IfNeeded) == 0);
  CHECK(moved.path == shop.path);

  DictionaryChoice choice;
  DialogScript(kFileDialog).press(IDCANCEL).queue();
  CHECK(OpenOrChooseDictionary(nullptr, choice, DictionaryAsking::IfNeeded) == error::userCancelled);
  writeFile(shop.folder / "text.dc5", "no dictionary");
  chooseFile(shop.folder / "text.dc5", "File Open");
  // A file that is no dictionary fails like one that is missing, and leaves the choice without a
  // catalog.
  CHECK(OpenOrChooseDictionary(nullptr, choice, DictionaryAsking::IfNeeded) == error::databaseFileNotFound);
  CHECK(!choice.catalog);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A report is to read through a dictionary that the user chooses") {
  ShopDictionary shop;
  shop.write();
  DBOpenedDatabase database;
  DBDatabaseChoice choice{.kind = DBChoiceKind::Dictionary};
  DialogScript(kFileDialog).press(IDCANCEL).queue();
  // Cancelling leaves the choice fit for use, and the same object serves for the next attempt.
  CHECK(DBRunDatabaseChoice(database, choice) == error::userCancelled);
  chooseFile(shop.path, "File Open");
  CHECK(DBRunDatabaseChoice(database, choice) == 0);
  CHECK(database.location == shop.path);
  CHECK(database.HasDocument());
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A report reads through the view that the user chooses, and by itself through the first") {
  ShopDictionary shop;
  shop.addView("Short", {{"Kunden", {"Number=clients.ID"}}});
  shop.write();
  // The cast to a reference throws if the document is no dictionary view. The database must have a
  // document when this is called.
  const auto viewOf = [](const DBOpenedDatabase& database) {
    return dynamic_cast<const DictView&>(*database.document).GetName();
  };
  DBOpenedDatabase database;
  DBDatabaseChoice choice{.kind = DBChoiceKind::Dictionary, .path = shop.path};
  // With a second view in the dictionary the user is asked which one to use, and cancelling leaves
  // the database without a document.
  DialogScript(listChoice::kTemplate).press(IDCANCEL).queue();
  CHECK(DBRunDatabaseChoice(database, choice) == error::userCancelled);
  CHECK(!database.HasDocument());
  DialogScript(listChoice::kTemplate).select(listChoice::kList, "Short").press(IDOK).queue();
  CHECK(DBRunDatabaseChoice(database, choice) == 0);
  CHECK(viewOf(database) == "Short");

  DBOpenedDatabase other;
  // Attaching by path asks nothing and takes the first view, which is not "Short", as that one was
  // added later.
  CHECK(DBAttachDocumentFile(other, shop.path) == 0);
  CHECK(viewOf(other) != "Short");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Of several views the user chooses one, also when the dictionary has moved") {
  ListedReports file("views.dc5"), other("other.dc5");
  for (const char* view : {"Sales", "Stock", "Staff"}) file.addView(view, "r", "/r.rpt");
  for (const char* view : {"Staff", "Stock"}) other.addView(view, "r", "/r.rpt");
  file.write();
  other.write();

  DictionaryChoice choice{.path = file.path};
  DialogScript(listChoice::kTemplate).select(listChoice::kList, "Stock").press(IDOK).queue();
  CHECK(ChooseDictionaryView(nullptr, choice, DictionaryAsking::IfNeeded) == 0);
  CHECK(choice.view->GetName() == "Stock");

  // The view of that name is preselected.
  chooseFile(other.path, "Choose New Location");
  DialogScript(listChoice::kTemplate).press(IDOK).queue();
  CHECK(ChooseDictionaryView(nullptr, choice, DictionaryAsking::IfNeeded) == 0);
  // The script presses OK without selecting a row, and gets index 1 instead of the first view,
  // "Staff".
  CHECK(choice.view == &choice.catalog->GetView(1));
  CHECK(choice.view->GetName() == "Stock");

  writeFile(other.folder / "text.dc5", "no dictionary");
  chooseFile(other.folder / "text.dc5", "Choose New Location");
  CHECK(ChooseDictionaryView(nullptr, choice, DictionaryAsking::IfNeeded) == error::databaseFileError);
  // After the failure the choice still holds the catalog opened before, the one with two views.
  CHECK(choice.catalog->GetViewCount() == 2);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A report is chosen as a file, or from the list of a dictionary") {
  ListedReports file("reports.dc5");
  file.addView("North.East", "Daily", "/elsewhere/daily.rpt");
  file.addView("South", "No. 1", "/elsewhere/first.rpt");
  file.write();
  for (const char* name : {"daily.rpt", "TIP.RPT"}) writeFile(file.folder / name, "a report");

  // A row of the list is the view's name, a dot and the report's name, and either name may contain
  // dots itself. The stored folder "/elsewhere" is passed over when a file of that name lies
  // beside the dictionary: daily.rpt is found there, while first.rpt is not and keeps its stored
  // path.
  const struct {
    std::string dictionary, chosen;  // what the file dialog gets; empty: none opens
    const char* row;
    std::string report;
  } cases[] = {
      {"", file.folder / "TIP.RPT", nullptr, file.folder / "TIP.RPT"},
      {"", file.path, "North.East.Daily", file.folder / "daily.rpt"},
      {file.path, "", "South.No. 1", "/elsewhere/first.rpt"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.report);
    if (!c.chosen.empty()) chooseFile(c.chosen, "File Open");
    if (c.row) DialogScript(listChoice::kTemplate).select(listChoice::kList, c.row).press(IDOK).queue();
    std::string dictionary = c.dictionary, report;
    CHECK(ChooseReportFile(nullptr, dictionary, report) == 0);
    CHECK(report == c.report);
    // The dictionary's path comes back if the report was picked from its list, and stays empty if
    // the report was chosen directly as a file.
    CHECK(dictionary == (c.row ? file.path : ""));
  }

  std::string dictionary = file.path, report = "before";
  DialogScript(listChoice::kTemplate).press(IDCANCEL).queue();
  CHECK(ChooseReportFile(nullptr, dictionary, report) == error::userCancelled);
  // Cancelling clears the report that was passed in, so the caller must not count on its old
  // value.
  CHECK(report == "");
  chooseFile(file.folder / "ship", "File Open");  // Only the extension tells what a file is.
  // Without a dictionary the file dialog opens again, which the script queued above is waiting
  // for.
  dictionary.clear();
  CHECK(ChooseReportFile(nullptr, dictionary, report) == error::databaseFileNotFound);
  CHECK(DialogScript::failures() == "");
}
