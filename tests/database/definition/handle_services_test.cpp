// The commands that work on a database as a whole.
#include "database/definition/handle_services.h"

#include <doctest/doctest.h>

#include "database/access/access_fixture.h"
#include "database/access/read/field_services.h"
#include "database/access/tables/choose_tables.h"
#include "database/access/tables/verify.h"
#include "database/definition/document_location.h"
#include "database/definition/table_list.h"
#include "support/dictionary_maker.h"
#include "support/folder.h"
#include "support/linked_tables.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

// The user moves the first table to this file, or cancels without one.
struct RelocatingDialogs : DatabaseDialogs {
  std::string path;
  // Changes the path of the record in place and reports it through request.changed. It takes the
  // first table without a check, so the database must have one.
  ErrorCode EditTables(DBOpenedDatabase& database, DatabaseLocationRequest& request) override {
    if (path.empty()) return error::userCancelled;
    database.Connection().Tables()[0]->SetFullPath(path);
    request.changed = true;
    return 0;
  }
  ErrorCode ChooseDocumentLocation(CWnd*, std::string& chosen) override {
    chosen = path;
    return 0;
  }
  std::string view;  // of a dictionary; without one the user cancels
  ErrorCode ChooseView(CWnd*, DictCatalog& catalog, DictDocument*& document) override {
    // The cast to a reference throws if the catalog is of another kind. A view name that is not
    // found, such as the empty one, counts as a cancel.
    DictView* found = dynamic_cast<const DictStoredCatalog&>(catalog).FindViewByName(view);
    if (!found) return error::userCancelled;
    document = &found->AsDocument();
    return 0;
  }
};

}  // namespace

TEST_CASE_FIXTURE(AccessTest, "A table that the user has moved is verified at its new place") {
  TestFolder folder;
  writeXBaseTable(folder / "old.dbf", {"ID N(4,0)", {"1"}});
  writeXBaseTable(folder / "new.dbf", {"ID N(4,0); NAME C(9)", {"1|Ann"}});
  RelocatingDialogs user;
  SetDatabaseDialogs(&user);
  LinkedTables report;
  DatabaseLocationRequest request;
  // A database without tables fails before the user is asked; the dialog with its empty path would
  // have answered with a cancel.
  CHECK(DBDefSetLocationAndVerify(report.database, request) == error::databaseFileNotFound);

  const DBTableRecord& table = report.addFile("people", folder / "old.dbf");
  CHECK(DBDefSetLocationAndVerify(report.database, request) == error::userCancelled);
  // One box for two runs: the second is silent and must not show any.
  expectBox("The database is up to date.");
  CHECK(DBDefVerify(report.database) == 0);
  CHECK(DBDefVerify(report.database, {.silently = true}) == 0);

  // The file at the new place has a further column, so the move itself makes the table differ from
  // its record.
  user.path = folder / "new.dbf";
  expectBox("has changed");
  expectBox("now up to date");
  CHECK(DBDefSetLocationAndVerify(report.database, request) == 0);
  CHECK(request.changed);
  CHECK(table.fields.size() == 2);
}

TEST_CASE_FIXTURE(AccessTest, "A report is read through its moved dictionary where the user finds it") {
  ShopDictionary file;
  file.write();
  RelocatingDialogs user;
  SetDatabaseDialogs(&user);
  LinkedTables report;
  DBOpenedDatabase subreport;
  // The report and its subreport both remember a dictionary at a place that does not exist. Only
  // the report asks the user; the subreport gets the result at the end.
  for (DBOpenedDatabase* database : {&report.database, &subreport}) {
    database->location = "/gone/shop.dc5";
    database->infoFieldRefs = {{"Bookings.Number", 1, 2, FieldType::Number, 8}};
  }
  report.use("Bookings.Number");
  CHECK(DBDefHasChanged(report.database));

  DBTableList changes;
  // The list collects what was changed, to be applied to other databases without another question.
  DatabaseLocationRequest request{.locationChanges = &changes};
  CHECK(DBDefSetLocationAndVerify(report.database, request) == error::userCancelled);
  // The user points to the same missing place again, which is a failure and not a cancel.
  user.path = report.database.location;
  CHECK(DBDefSetLocationAndVerify(report.database, request) == error::fileNotOpened);
  CHECK_FALSE(request.changed);
  // This file exists but holds no dictionary. The result is the same as for a missing one, and
  // only the stored error tells the reason.
  user.path = file.folder / "letter.dc5";
  writeFile(user.path, "no dictionary");
  CHECK(DBDefSetLocationAndVerify(report.database, request) == error::fileNotOpened);
  CHECK(QMGetCurrentError()->HasCode(error::dictionaryNotOpened));

  user.path = file.path;
  user.view = "Sales";
  REQUIRE(DBDefSetLocationAndVerify(report.database, request) == 0);
  CHECK(request.changed);
  CHECK_FALSE(DBDefHasChanged(report.database));
  // The rows prove that the fields are really read through the dictionary that was found, not just
  // that its place was stored.
  CHECK(report.rows() == std::vector<std::string>{"10", "11", "12", "13"});

  expectBox("Subreport dictionary changed.");
  // The subreport held the same old place, so the recorded change fits it and moves it to the new
  // dictionary.
  DBDefApplyTableList(subreport, changes);
  CHECK(subreport.location == file.path);
}

TEST_CASE_FIXTURE(AccessTest,
                  "A report reads through another view of its dictionary when the user wants it") {
  ShopDictionary file;
  // The view Short has Bookings.Number but nothing of Kunden, so a switch to it loses Kunden.Name
  // and keeps the field that the report uses.
  file.addView("Short", {{"Bookings", {"Number=orders.ID"}}});
  file.write();
  RelocatingDialogs user;
  SetDatabaseDialogs(&user);
  LinkedTables report;
  REQUIRE(DBAttachDocumentFile(report.database, file.path) == 0);
  report.use("Bookings.Number");
  const auto viewNow = [&] {
    return dynamic_cast<const DictView&>(*report.database.document).GetName();
  };
  REQUIRE(viewNow() == "Sales");

  user.path = file.path;
  DatabaseLocationRequest request;
  // The dictionary is given but no view is named, so the choice of the view is cancelled and the
  // present one stays.
  CHECK(DBDefSetLocationAndVerify(report.database, request) == error::userCancelled);
  CHECK(viewNow() == "Sales");

  const DictDocument* present = report.database.document;
  // An option set by hand shows whether choosing the present view is really left without effect.
  // Attaching it anew could reset the option or replace the document.
  report.database.options.cartesianProduct = true;
  user.view = "Sales";
  CHECK(DBDefSetLocationAndVerify(report.database, request) == 0);
  CHECK_FALSE(request.changed);
  CHECK(report.database.document == present);
  CHECK(report.database.options.cartesianProduct);

  user.view = "Short";
  CHECK(DBDefSetLocationAndVerify(report.database, request) == 0);
  CHECK(viewNow() == "Short");
  CHECK(report.rows() == std::vector<std::string>{"10", "11", "12", "13"});

  // The user is asked about fields that the report would lose, but not of those that were only looked at.
  report.database.options.morePrintEngineErrorMessages = true;
  // Each round returns to Sales first, since only there Kunden.Name can be found. In the first
  // round the field is merely looked up and the switch passes without a box; in the second it is
  // used and the user is asked.
  for (const bool isUsed : {false, true}) {
    user.view = "Sales";
    REQUIRE(DBDefSetLocationAndVerify(report.database, request) == 0);
    DBFieldHandle handle = kNoFieldHandle;
    REQUIRE(DBDefFindQualifiedField(report.database, "Kunden.Name", handle) == 0);
    if (isUsed) {
      REQUIRE(report.database.fields.AddUse(handle) == 0);
      user.view = "Short";
      // Cancelling the box has to undo the whole switch: the old view stays and its four rows can
      // still be read.
      DialogScript::answer("Kunden.Name", IDCANCEL);
      CHECK(DBDefSetLocationAndVerify(report.database, request) == error::userCancelled);
      CHECK_FALSE(request.changed);
      CHECK(viewNow() == "Sales");
      CHECK(report.rows().size() == 4);
      // For the second attempt the same box is expected again, and this time the switch goes
      // through.
      expectBox("Kunden.Name");
    }
    user.view = "Short";
    CHECK(DBDefSetLocationAndVerify(report.database, request) == 0);
    CHECK(viewNow() == "Short");
  }
}

TEST_CASE_FIXTURE(AccessTest,
                  "A program's move to a dictionary without a used field fails, or the user is told") {
  ShopDictionary file;
  file.write();
  DictionaryMaker other;
  other.addFile("orders", file.folder / "orders.dbf");
  // The view has the same name as the one in the first dictionary but lacks Kunden, so the view is
  // found and only the used field is missing.
  other.addView("Sales", {{"Bookings", {"Number=orders.ID"}}});
  other.write();
  LinkedTables report;
  REQUIRE(DBAttachDocumentFile(report.database, file.path) == 0);
  report.use("Bookings.Number Kunden.Name");
  const std::vector<std::string> rows = report.rows();

  // With the messages off nobody is told, so the move fails instead. The error names the lost
  // field, and the report keeps its old dictionary and rows.
  report.database.options.morePrintEngineErrorMessages = false;
  CHECK(DBDefSetDocumentLocation(report.database, other.path) == error::dictionaryFieldNotFound);
  CHECK(QMGetCurrentError()->GetMessage().find("'Kunden.Name'") != std::string::npos);
  CHECK(report.database.location == file.path);
  CHECK(report.rows() == rows);

  // With the messages on the box tells of the loss, and the same move succeeds.
  report.database.options.morePrintEngineErrorMessages = true;
  expectBox("Kunden.Name");
  CHECK(DBDefSetDocumentLocation(report.database, other.path) == 0);
  CHECK(report.database.location == other.path);
}
