// A report over the orders of a SQLite file, which is grouped by the dialogs and compared with SQL.
#pragma once
#include <sstream>

#include "designer/grouping/grouping_sheet.h"
#include "framework/base/text.h"
#include "platform/window/script_steps.h"
#include "platform/window/tab.h"
#include "report/commands/groups/group_commands.h"
#include "support/kept_report.h"
#include "support/orders_database.h"
#include "support/orders_report.h"

namespace vr {

// Ties one SQLite file to a report and to the grouping sheet: scripts play the user, the confirmed
// design goes to the document as a command, and the printed ids can be compared with a query on
// the same file.
struct GroupedOrders : KeptReport {
  GroupedOrders() : KeptReport(Bare{}) {
    generateOrders(orders, 40);
    addOrdersTables(definition().GetDatabaseDefinition(), {folder / "orders.db"}, {"Orders", "Customers"});
    show("Orders.id");
    // Building the report must not count as a change, so that a test can ask IsModified about its
    // own steps.
    document().SetModified(false);
  }

  // Plays the user in the sheet, and in the dialog that it opens.
  bool ask(GroupingUse use, GroupDesign& design, const DialogScript& script,
           const DialogScript* opened = {}) {
    // Both scripts are queued before the sheet opens, the sheet's own first and then that of the
    // dialog opened from it. The copies leave the caller's scripts reusable.
    DialogScript(script).queue();
    if (opened) DialogScript(*opened).queue();
    const bool confirmed = askForGroup(nullptr, definition(), use, design);
    CHECK(DialogScript::failures() == "");
    return confirmed;
  }
  void insert(const DialogScript& script, const DialogScript* opened = {}) {
    GroupDesign design;
    // A sheet that is not confirmed ends the test here, before an unfinished design becomes a
    // command.
    REQUIRE(ask(GroupingUse::InsertGroup, design, script, opened));
    must(document().SubmitCommand(std::make_unique<InsertGroupCommand>(
        document(), NewGroup{design.options, design.repeatHeader, design.keepTogether})));
  }
  void change(const DialogScript& script, const DialogScript* opened = {}) {
    GroupDesign changed = design();
    REQUIRE(ask(GroupingUse::ChangeGroup, changed, script, opened));
    must(document().SubmitCommand(std::make_unique<ChangeGroupCommand>(
        document(), group(),
        ChangeGroupCommand::Change{changed.options, changed.repeatHeader, changed.keepTogether})));
  }
  // Looks at the first group pair alone, so change() and design() suit tests whose group of
  // interest is the first.
  RDGroupAreaPair& group() const { return *definition().GetGroupAreaPair(0); }
  GroupDesign design() const {
    return {group().GetGroupOptions(), group().repeatGroupHeader, group().keepGroupTogether};
  }
  std::string stored() const { return TestReport::save(); }

  std::string printed() {
    std::string words = pages();
    // Removes what SQL does not return: a printed "3.00" becomes "3", as the database gives it.
    for (const char* noise : {"|", ".00"}) QMString::Replace(words, noise, "");
    std::string line;
    // The stream has its own copy of the text, so words can be reused for the single words. Any
    // white space between them becomes one space, and the trailing space matches that of select().
    for (std::istringstream in(words); in >> words;) line += words + " ";
    return line;
  }
  // The arguments go into the SQL as they are; the default condition "1" is true for each row.
  std::string select(const std::string& order, const std::string& condition = "1",
                     const std::string& shown = "id") {
    std::string line;
    for (auto& row :
         orders.query("SELECT " + shown + " FROM orders WHERE " + condition + " ORDER BY " + order))
      line += row[0] + " ";
    return line;
  }

  SqliteDatabase orders{folder / "orders.db"};
};

inline DialogScript onSheet(uint16_t caption, const DialogScript& page) {
  return DialogScript(caption).step("page", onPage(page));
}

// The value is captured by copy because the check runs after this function has returned.
inline std::function<bool(CDialog&)> hasOk(bool enabled) {
  return [=](CDialog& sheet) {
    return sheet.GetDlgItem(IDOK)->IsWindowEnabled() == enabled;
  };
}

}  // namespace vr
