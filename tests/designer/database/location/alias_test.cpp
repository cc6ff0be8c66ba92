/*
 * Plays the user in the dialog that asks for a table's alias, and checks what is proposed, typed,
 * refused and returned. Scripts and answers to messages are queued before the call that opens the
 * dialog, and failures() at the end tells whether they fitted.
 */
#include "database/access/connection_record.h"
#include "database/access/database_dialogs.h"
#include "dialogs/database-location.h"
#include "framework/options/options_store.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// What the user makes of the proposal; nothing when they cancel.
std::optional<std::string> askedAlias(std::string proposal, const DialogScript& script) {
  // The copy is needed because the script comes in as const.
  DialogScript(script).queue();
  const ErrorCode result = GetDatabaseDialogs().ConfirmAlias(proposal);
  // The inner brackets are needed, since CHECK cannot take an expression with || apart.
  CHECK((!result || result == error::userCancelled));
  return result ? std::nullopt : std::optional(proposal);
}

}  // namespace

TEST_CASE("The proposed alias has no forbidden characters, and none can be typed") {
  using enum aliasNameDialog::Id;
  // The point, both brackets and the ampersand each become an underscore, while the spaces and the
  // umlaut stay. The dialog still shows the table's own name unchanged.
  CHECK(askedAlias("dbo.Order(s) & Käufe", DialogScript(kTemplate)
                                               .expect([](CDialog& dialog) {
                                                 return dialog.GetDlgItem(kTable)->GetWindowText() ==
                                                        "dbo.Order(s) & Käufe";
                                               })
                                               .step("look", looksRight())
                                               .press(IDOK)) == "dbo_Order_s_ _ Käufe");
  // Here the keys are pressed one by one, and the point, colon and tilde never reach the field.
  CHECK(askedAlias("x",
                   DialogScript(kTemplate).keys("{Tab}").setText(kAlias, "").keys("a.b:~c 1").press(IDOK)) ==
        "abc 1");
  CHECK(!askedAlias("x", DialogScript(kTemplate).press(IDCANCEL)));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("An alias that is not allowed is refused") {
  DialogScript script(aliasNameDialog::kTemplate);
  for (const char* refused : {"", "a.b", "100%", "?goods"}) {
    DialogScript::answer("The alias you have entered is not allowed.", IDOK);
    // setText puts the text in without key presses, so forbidden characters get as far as the OK
    // button. The dialog stays open after each refusal, which is why one script holds all the
    // attempts.
    script.setText(aliasNameDialog::kAlias, refused).press(IDOK);
  }
  // Spaces around the alias are cut off.
  CHECK(askedAlias("Orders", script.setText(aliasNameDialog::kAlias, " b ").press(IDOK)) == "b");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A new table's alias is confirmed until no other table has it") {
  bool& useDefault = GetDatabaseOptions().Aliases;
  // The option is shared by the whole process, so its old value is kept and put back at the end.
  const bool before = std::exchange(useDefault, false);
  DBConnectionRecord report;
  report.Append({}).name = "Orders";
  // Two dialogs are confirmed as they stand: Orders is already taken in the report, so one is not
  // enough, and Orders_1 is accepted.
  DialogScript(aliasNameDialog::kTemplate).press(IDOK).queue();
  DialogScript(aliasNameDialog::kTemplate).press(IDOK).queue();
  std::string name = "Orders";
  CHECK(DBChooseTableName(report, name) == 0);
  CHECK(name == "Orders_1");
  CHECK(DialogScript::failures() == "");
  useDefault = before;
}
