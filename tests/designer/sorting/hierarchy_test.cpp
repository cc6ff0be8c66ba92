/*
 * Edits a report's hierarchy through scripted dialogs and checks the indent and parent field
 * stored on the groups, the printed order, and whether the report changed at all. Employees builds
 * a small staff table with two groups and fixes the unit to centimetres; its edit() queues a
 * script, runs the dialog on the document and checks that no step failed. To find unwanted
 * changes, cases compare the saved report before and after.
 */
#include "designer/sorting/hierarchy_dialog.h"
#include "dialogs/groups.h"
#include "platform/window/controls.h"
#include "platform/window/script_steps.h"
#include "report/formats/default_formats.h"
#include "support/dialog_look.h"
#include "support/kept_report.h"
#include "support/orders_report.h"
#include "support/sqlite_rows.h"

namespace vr {
namespace {

// Employees with their superiors, grouped by number and then by name.
struct Employees : KeptReport {
  Employees() : KeptReport(Bare{}) {
    // Dora has no boss; Ada and Cleo are below her, Ben and Finn below Ada, Emil below Cleo. From
    // the top down, with those of one boss by number, that prints Dora Ada Ben Finn Cleo Emil.
    database.execute(R"(CREATE TABLE employees (id INTEGER, name VARCHAR(20), boss INTEGER, office INTEGER);
        INSERT INTO employees VALUES (1, 'Ada', 4, 7), (2, 'Ben', 1, 7), (3, 'Cleo', 4, 8), (4, 'Dora', NULL, 8),
                                     (5, 'Emil', 3, 7), (6, 'Finn', 1, 8))");
    addOrdersTables(definition().GetDatabaseDefinition(), {folder / "staff.db"}, {"Employees"});
    show("Employees.name");
    addGroup(field("Employees.id"));
    addGroup(field("Employees.name"));
    document().SetModified(false);
    measures = MeasurementSystem::Centimetres;
  }
  // The unit is a setting shared by the whole program, so it has to be put back for the tests that
  // follow.
  ~Employees() { measures = before; }

  void edit(const DialogScript& script) {
    DialogScript(script).queue();
    must(ChangeReportHierarchicalOptions(nullptr, document()));
    CHECK(DialogScript::failures() == "");
  }
  const RDGroupAreaPair& group(uint16_t number = 0) const { return *definition().GetGroupAreaPair(number); }

  SqliteDatabase database{folder / "staff.db"};
  MeasurementSystem& measures = RDDefaultFieldFormats::GetInstance().measurementSystem;
  // Members are initialised in the order of their declaration, before the constructor's body runs:
  // measures is bound, then the old unit is copied, and centimetres are set last. Declared the
  // other way round, this would read an unbound reference.
  const MeasurementSystem before = measures;
};

auto isEnabled(uint16_t id, bool on) {
  return [=](CDialog& dialog) {
    return dialog.GetDlgItem(id)->IsWindowEnabled() == on;
  };
}
auto showsText(uint16_t id, const std::string& text) {
  return [=](CDialog& dialog) {
    CHECK(dialog.GetDlgItem(id)->GetWindowText() == text);
    return true;
  };
}
auto offersParents(const std::string& expected) {
  return [=](CDialog& dialog) {
    std::string rows;
    auto& list = *dialog.item<CComboBox>(hierarchyDialog::kParentId);
    // Headings such as "Report Fields:" are rows of the list too, so the expected text contains
    // them.
    for (int row = 0; row < list.GetCount(); ++row) rows += list.GetLBText(row) + "|";
    CHECK(rows == expected);
    return true;
  };
}
bool entersParents(CDialog& dialog) {
  dialog.GetDlgItem(hierarchyDialog::kParentId)->SetFocus();
  return true;
}

bool clicksBelowGroups(CDialog& dialog) {
  CWnd& groups = *dialog.GetDlgItem(hierarchyDialog::kGroups);
  // Five pixels above the bottom edge lies below the last row, so the click hits no group.
  clickMouse(groups, {10, groups.GetClientRect().bottom - 5});
  return true;
}

}  // namespace

TEST_CASE("Employees are printed below their superiors once the user arranges them so") {
  using enum hierarchyDialog::Id;
  Employees report;
  const std::string flat = report.pages(), before = report.save();
  report.edit(DialogScript(kTemplate)
                  .expect(isEnabled(kParentId, false))
                  .step("look", looksRight("hierarchy-off"))
                  .check(kHierarchical)
                  .expect(showsText(kInstanceId, "id"))
                  .expect(offersParents("Select a field|Report Fields:|Employees|boss|office|"))
                  .select(kParentId, "boss")
                  .expect(offersParents("Report Fields:|Employees|boss|office|"))
                  .setText(kIndent, "1.27")
                  .step("look", looksRight("hierarchy"))
                  .press(IDOK));
  // 1.27 cm is half an inch, and an inch has 1440 twips, which makes 720.
  CHECK(report.group().groupIndent == 720);
  CHECK(!report.group(1).GetGroupOptions().hierarchical);
  CHECK(report.pages() == "Dora Ada Ben Finn Cleo Emil");
  must(report.document().Undo());
  CHECK(report.save() == before);
  CHECK(report.pages() == flat);
}

TEST_CASE("Who only looks at a hierarchy, or cancels, leaves the report as it was") {
  using enum hierarchyDialog::Id;
  Employees report;
  // 0.18 cm is about 102.05 twips, not a whole number, so an indent that is shown and read back
  // could come out different. The next run must leave the stored one as it is.
  report.edit(DialogScript(kTemplate)
                  .check(kHierarchical)
                  .select(kParentId, "office")
                  .setText(kIndent, "0.18")
                  .press(IDOK));
  const std::string before = report.save();
  report.edit(DialogScript(kTemplate)
                  .step("enter the list of parents", entersParents)
                  .keys("{F4}{Escape}")
                  .expect(showsText(kParentId, "Employees.office"))
                  .select(kGroups, 1)
                  .select(kGroups, 0)
                  .press(IDOK));
  CHECK(report.save() == before);
  report.edit(DialogScript(kTemplate)
                  .select(kParentId, "boss")
                  .setText(kIndent, "3")
                  .select(kGroups, 1)
                  .check(kHierarchical)
                  .press(IDCANCEL));
  CHECK(report.save() == before);
}

TEST_CASE("A hierarchy needs a parent field, and an indent of at most four inches") {
  using enum hierarchyDialog::Id;
  Employees report;
  // The answers stand in the order of the messages: first the missing parent field, then the
  // indent above 10.16 cm.
  DialogScript::answer("Please select a parent ID field for this group.", IDOK);
  DialogScript::answer("10.16", IDOK);
  // The click beside the rows keeps the first group selected. OK on the second group leads back to
  // the first, which lacks a parent; opening and closing the list then takes boss. The refused
  // indent keeps the user on that group until 10.16 is entered.
  report.edit(DialogScript(kTemplate)
                  .check(kHierarchical)
                  .step("click below the groups", clicksBelowGroups)
                  .expect(isEnabled(kParentId, true))
                  .select(kGroups, 1)
                  .press(IDOK)  // The group without a parent field is shown.
                  .expect(showsText(kInstanceId, "id"))
                  .step("enter the list of parents", entersParents)
                  .keys("{F4}{Escape}")
                  .expect(showsText(kParentId, "boss"))
                  .setText(kIndent, "10.17")
                  .select(kGroups, 1)
                  .expect(showsText(kInstanceId, "id"))
                  .setText(kIndent, "10.16")
                  .press(IDOK));
  // 10.16 cm is exactly 4 inches, and 4 times 1440 is 5760; 10.17 cm would be about 5766.
  CHECK(report.group().groupIndent == 5760);
  CHECK(report.group().GetGroupOptions().GetParentIdField() == &report.field("Employees.boss"));

  // Unticking the box has to clear the indent and the parent field along with the hierarchy.
  report.edit(DialogScript(kTemplate).check(kHierarchical, false).press(IDOK));
  CHECK(report.group().groupIndent == 0);
  CHECK(!report.group().GetGroupOptions().GetParentIdField());
}

TEST_CASE("A report without groups has no hierarchy to edit") {
  KeptReport report{KeptReport::Bare{}};
  // With no group to act on, ticking the box does not enable the list of parents, which holds just
  // its prompt, and OK must not mark the report as modified.
  DialogScript(hierarchyDialog::kTemplate)
      .check(hierarchyDialog::kHierarchical)
      .expect(isEnabled(hierarchyDialog::kParentId, false))
      .expect(offersParents("Select an Instance ID Field|"))
      .press(IDOK)
      .queue();
  must(ChangeReportHierarchicalOptions(nullptr, report.document()));
  CHECK(DialogScript::failures() == "");
  CHECK(!report.document().IsModified());
}

}  // namespace vr
