/*
 * Drives the dialogs that show a query, both as a read of a report opens them and called directly.
 * The user's text is compared with the generated statement, and what differs is kept in
 * SQLUserParts, apart from the generated clauses, so that it can be applied again or taken back by
 * Reset. OK without a difference counts as no change, while Cancel yields an empty optional or
 * userCancelled. Each script is queued before the call that opens its dialog, and failures are
 * asked for afterwards.
 */
#include "designer/database/choosers/show_query.h"

#include "database/access/database_dialogs.h"
#include "database/access/read/read.h"
#include "dialogs/query-text.h"
#include "dialogs/sql-servers.h"
#include "platform/window/controls.h"
#include "platform/window/script.h"
#include "report/sources/data_source_manager.h"
#include "support/dialog_look.h"
#include "support/kept_report.h"
#include "support/orders_report.h"
#include "support/sqlite_rows.h"

namespace vr {
namespace {

auto appends(const std::string& addition) {
  return [=](CDialog& dialog) {
    CWnd& query = *dialog.GetDlgItem(showQueryDialog::kText);
    query.SetWindowText(query.GetWindowText() + addition);
    return true;
  };
}

auto hasText(const std::string& text) {
  return [=](CDialog& dialog) {
    return dialog.GetDlgItem(showQueryDialog::kText)->GetWindowText() == text;
  };
}

// It lists the names of the staff, by their numbers.
struct StaffReport : KeptReport {
  // The sort by id puts an ORDER BY at the end of the query, which the edits below build on: one
  // appends DESC, another looks for that clause.
  StaffReport() : KeptReport(Bare{}) {
    SqliteDatabase(folder / "staff.db").execute(R"(CREATE TABLE staff (id INTEGER, name VARCHAR(20));
        INSERT INTO staff VALUES (1, 'Ada'), (2, 'Ben'), (3, 'Cleo'))");
    addOrdersTables(definition().GetDatabaseDefinition(), {folder / "staff.db"}, {"Staff"});
    show("Staff.name");
    sortBy("Staff.id");
  }
  explicit StaffReport(const std::string& path) : KeptReport(path) {}

  // Runs a read with the query shown and returns its result. Saved data are discarded first, so
  // that a following pages() has to fetch its rows with the query as it then stands.
  ErrorCode editQuery(const DialogScript& script) {
    document().GetDataSourceManager()->DiscardSavedData(true);
    DialogScript(script).queue();
    SQLGeneratedParts statement;
    const ErrorCode result =
        DBDefRunRead(definition().GetDatabaseDefinition().GetOpenedDatabase(), statement, /*showQuery=*/true);
    CHECK(DialogScript::failures() == "");
    return result;
  }
};

}  // namespace

TEST_CASE("What the user writes into the query changes the rows, and Reset brings them back") {
  using enum showQueryDialog::Id;
  StaffReport report;
  CHECK(report.pages() == "Ada Ben Cleo");
  // OK on an untouched text ends like Cancel, with userCancelled, as there is nothing new to run.
  CHECK(report.editQuery(DialogScript(kTemplate).step("look", looksRight()).press(IDOK)) ==
        error::userCancelled);
  CHECK(report.editQuery(DialogScript(kTemplate).step("edit", appends(" DESC")).press(IDCANCEL)) ==
        error::userCancelled);
  CHECK(report.pages() == "Ada Ben Cleo");

  CHECK(report.editQuery(DialogScript(kTemplate)
                             .step("edit",
                                   [](CDialog& dialog) {
                                     CWnd& query = *dialog.GetDlgItem(kText);
                                     std::string text = query.GetWindowText();
                                     // The query has no condition yet, so the whole clause is
                                     // inserted, keyword included. ORDER BY must be present, as
                                     // insert throws when find returns npos.
                                     text.insert(text.find(" ORDER BY "), " WHERE name <> 'Ben'");
                                     query.SetWindowText(text);
                                     return true;
                                   })
                             .press(IDOK)) == 0);
  CHECK(report.pages() == "Ada Cleo");
  StaffReport reopened(report.save());
  // Without this, the names could come from the saved rows and would not show that the edit itself
  // was stored in the report.
  reopened.document().GetDataSourceManager()->DiscardSavedData(true);
  CHECK(reopened.pages() == "Ada Cleo");

  // Reset closes the dialog by itself and succeeds while there is an edit to drop. The second time
  // none is left, and it ends as cancelled.
  CHECK(reopened.editQuery(DialogScript(kTemplate).press(kReset)) == 0);
  CHECK(reopened.pages() == "Ada Ben Cleo");
  CHECK(reopened.editQuery(DialogScript(kTemplate).press(kReset)) == error::userCancelled);
}

TEST_CASE("The dialog tells what has changed") {
  using enum showQueryDialog::Id;
  // Each clause is a pair of keyword and content. Joined, the parts read SELECT name FROM staff
  // WHERE id > 1 ORDER BY name.
  const SQLGeneratedParts generated = {.structured = true,
                                       .select = "SELECT ",
                                       .afterSelect = "name",
                                       .from = {" FROM ", "staff"},
                                       .where = {" WHERE ", "id > 1"},
                                       .orderBy = {" ORDER BY ", "name"}};
  const std::string head = "SELECT name FROM staff WHERE ";
  // What follows an intact clause is kept in after: id > 1 AND name <> 'ana' leaves AND name <>
  // 'ana', with the blanks on both sides. When the generated text is gone from the clause, as with
  // id = 7, replaced is set and before holds the whole new text. With OrderBy::Kept the added DESC
  // is neither recorded nor reported.
  struct {
    std::string text;
    SQLQueryEditing editing;
    bool changed, whereReplaced;
    SQLUserParts::Clause where, orderBy;
  } cases[] = {
      {head + "id > 1 ORDER BY name", {}, false, false, {}, {}},
      {head + "id > 1 AND name <> 'ana' ORDER BY name",
       {},
       true,
       false,
       {.after = " AND name <> 'ana' "},
       {}},
      {head + "id = 7 ORDER BY name", {}, true, true, {.replaced = true, .before = "id = 7 "}, {}},
      {head + "id > 1 ORDER BY name DESC", {}, true, false, {}, {.after = " DESC"}},
      {head + "id > 1 ORDER BY name DESC", {.orderBy = SQLQueryText::OrderBy::Kept}, false, false, {}, {}},
  };
  for (const auto& c : cases) {
    CAPTURE(c.text);
    SQLUserParts user;
    DialogScript(kTemplate).setText(kText, c.text).press(IDOK).queue();
    const std::optional<SQLQueryChange> change = EditSQLQuery(nullptr, generated, user, c.editing);
    REQUIRE(change);
    CHECK(change->changed == c.changed);
    CHECK(change->whereReplaced == c.whereReplaced);
    CHECK(user.where == c.where);
    CHECK(user.orderBy == c.orderBy);
  }

  // A second statement is refused, and the ";" at the end is left out.
  SQLUserParts ended;
  DialogScript::answer("Only one statement can be run", IDOK);
  // The refusal leaves the dialog open, so the same script can go on and correct the text.
  DialogScript(kTemplate)
      .setText(kText, head + "id > 1; DELETE FROM staff")
      .press(IDOK)
      .setText(kText, head + "id > 1 AND id < 9;")
      .press(IDOK)
      .queue();
  CHECK(EditSQLQuery(nullptr, generated, ended));
  CHECK(ended.where.after == " AND id < 9");

  // Letters within quotes make another value.
  SQLUserParts user = {.where = {.after = " AND name = 'ana'"}};
  // Case outside quotes does not count: and NAME = 'ana' equals the kept condition, while 'Ana' is
  // a change.
  for (const auto& [letters, isChange] : {std::pair{"and NAME = 'ana'", false}, {"AND name = 'Ana'", true}}) {
    DialogScript(kTemplate).setText(kText, head + "id > 1 " + letters + " ORDER BY name").press(IDOK).queue();
    CHECK(EditSQLQuery(nullptr, generated, user)->changed == isChange);
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A statement that cannot be edited is only shown") {
  using enum showQueryDialog::Id;
  const auto showsOnly = [](CDialog& dialog) {
    const CWnd& query = *dialog.GetDlgItem(kText);
    return !query.IsWindowEnabled() && !dialog.GetDlgItem(kReset)->IsWindowEnabled() &&
           !dialog.GetDlgItem(kCopy)->IsWindowVisible() && query.GetWindowText() == "SELECT 1";
  };
  SQLUserParts user = {.where = {.after = " AND 1 = 1"}};
  const SQLUserParts before = user;
  // A statement given as fullText is shown as it is, structured or not, and the user's condition
  // is not appended to it. OK is still accepted and reports no change.
  for (const SQLGeneratedParts& generated : {SQLGeneratedParts{.structured = true, .fullText = "SELECT 1"},
                                             SQLGeneratedParts{.fullText = "SELECT 1"}}) {
    DialogScript(kTemplate).expect(showsOnly).press(IDOK).queue();
    CHECK(!EditSQLQuery(nullptr, generated, user)->changed);
  }
  const SQLGeneratedParts plain = {.structured = true, .select = "SELECT 1"};
  user = {};
  // This statement comes in parts, but allowed = false makes the dialog just as read-only.
  DialogScript(kTemplate).expect(showsOnly).press(IDCANCEL).queue();
  CHECK(!EditSQLQuery(nullptr, plain, user, {.allowed = false}));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The text of a driver is shown under a caption that suits it") {
  // A lower-case select still counts as SQL, while a call in braces gets the plainer caption.
  for (const auto& [text, caption] : {std::pair{"select 1", "SQL Query"}, {"{CALL sales}", "Query"}}) {
    DialogScript(driverTextDialog::kTemplate)
        .step("look", looksRight())
        .expect([&](CDialog& dialog) {
          return dialog.GetWindowText() == caption &&
                 dialog.GetDlgItem(driverTextDialog::kText)->GetWindowText() == text;
        })
        .press(IDOK)
        .queue();
    CHECK(GetDatabaseDialogs().ShowQueryText(text) == 0);
  }
  DialogScript(driverTextDialog::kTemplate).keys("{Escape}").queue();
  CHECK(GetDatabaseDialogs().ShowQueryText("SELECT 1") == error::userCancelled);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Parts of both texts travel through the clipboard") {
  using enum showQueryDialog::Id;
  // Marks the characters from start up to but not including end: 7 to 8 in SELECT 1 is the 1.
  const auto marks = [](uint16_t edit, int start, int end) {
    return [=](CDialog& dialog) {
      static_cast<CEdit&>(*dialog.GetDlgItem(edit)).SetSel(start, end);
      return true;
    };
  };
  DialogScript(driverTextDialog::kTemplate)
      .step("mark", marks(driverTextDialog::kText, 7, 8))
      .press(driverTextDialog::kCopy)
      .press(IDOK)
      .queue();
  CHECK(GetDatabaseDialogs().ShowQueryText("SELECT 1") == 0);

  const SQLGeneratedParts generated = {.structured = true, .select = "SELECT 2+3"};
  SQLUserParts user;
  // The 1 copied in the other dialog replaces the 2. Then 8 to 10 cuts +3, which goes back in at
  // the front, where an empty mark only inserts. Last, 2 to 8 copies SELECT, which replaces the
  // +3.
  DialogScript(kTemplate)
      .step("mark", marks(kText, 7, 8))
      .press(kPaste)
      .expect(hasText("SELECT 1+3"))
      .step("mark", marks(kText, 8, 10))
      .press(kCut)
      .expect(hasText("SELECT 1"))
      .step("mark", marks(kText, 0, 0))
      .press(kPaste)
      .expect(hasText("+3SELECT 1"))
      .step("mark", marks(kText, 2, 8))
      .press(kCopy)
      .step("mark", marks(kText, 0, 2))
      .press(kPaste)
      .expect(hasText("SELECTSELECT 1"))
      .press(IDCANCEL)
      .queue();
  CHECK(!EditSQLQuery(nullptr, generated, user));
  CHECK(DialogScript::failures() == "");
}

}  // namespace vr
