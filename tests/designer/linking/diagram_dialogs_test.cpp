// The dialogs that the diagram opens.
#include "designer/linking/linked_report.h"
#include "dialogs/link-tables.h"
#include "dialogs/visual-linking.h"
#include "support/dialog_look.h"
#include "support/shop_source.h"

using namespace vr;

namespace {

constexpr char kTables[] =
    "CREATE TABLE a(x int); CREATE TABLE b(x int); CREATE TABLE c(x int); CREATE TABLE d(x int);";

std::string rowsOf(const CDialog& dialog, uint16_t list) {
  std::string rows;
  const auto& box = *dialog.item<CListBox>(list);
  for (int row = 0; row < box.GetCount(); ++row) addWord(rows, box.GetText(row));
  return rows;
}

bool isEnabled(const CDialog& dialog, uint16_t control) {
  return dialog.GetDlgItem(control)->IsWindowEnabled();
}

}  // namespace

TEST_CASE("the user chooses which tables the diagram shows") {
  using enum chooseLinkTablesDialog::Id;
  LinkedReport report(kTables, "a b c");
  report.tables.link({"a.x", "b.x"});
  const ShopSource source(report.folder / "shop.db");
  CDialog* chooser = nullptr;
  const auto hides = [&](std::string tables) {
    return [=, &chooser](CDialog&) {
      return rowsOf(*chooser, kInvisible) == tables;
    };
  };
  DialogScript(linkingExpert::kTemplate)
      .press(linkingExpert::kChooseTables)
      .expect(inDiagram([](const DiagramUser& user) {
        CHECK(user.boxes() == "a b d");
        return user.links() == "a.x>b.x";
      }))
      .press(IDCANCEL)
      .queue();
  DialogScript(kTemplate)
      .expect([&](CDialog& dialog) {
        chooser = &dialog;
        CHECK(rowsOf(dialog, kLinked) == "a b");
        CHECK(rowsOf(dialog, kVisible) == "c");
        CHECK(rowsOf(dialog, kInvisible) == "");
        return !isEnabled(dialog, kHide) && !isEnabled(dialog, kShow) && !isEnabled(dialog, kDescribe);
      })
      .click(kVisible, "c")
      .expect([](CDialog& dialog) { return isEnabled(dialog, kHide) && isEnabled(dialog, kDescribe); })
      .press(kHide)
      .press(kAddTable)
      .expect([](CDialog& dialog) {
        CHECK(rowsOf(dialog, kVisible) == "d");
        CHECK(rowsOf(dialog, kInvisible) == "c");
        return true;
      })
      .press(kShowAll)
      .press(kHideAll)
      .press(kShowAll)
      .click(kVisible, "c")
      .press(kHide)
      .step("look", looksRight())
      .press(IDOK)
      .queue();
  ShopSource::explorer()
      .doubleClick(ShopSource::kTree, "d")
      .expect(hides("c d"))
      .click(ShopSource::kTree, "d")
      .press(ShopSource::kRemove)
      .expect(hides("c"))
      .doubleClick(ShopSource::kTree, "d")
      .expect(hides("c d"))
      .press(ShopSource::kClose)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == error::userCancelled);
}

TEST_CASE("a table is found in the diagram, and flashes") {
  LinkedReport report(kTables, "a b");
  DialogScript(linkingExpert::kTemplate)
      .step("locate", inDiagram([](const DiagramUser& user) {
              user.diagram().LocateTable();
              CHECK(!user.box("a").IsWindowVisible());
              CHECK(user.box("b").IsWindowVisible());
              return pumpUntil([&] { return user.box("a").IsWindowVisible(); });
            }))
      .press(IDCANCEL)
      .queue();
  DialogScript(locateTableDialog::kTemplate)
      .select(locateTableDialog::kTables, "b")
      .step("look", looksRight())
      .press(IDOK)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == error::userCancelled);
}

TEST_CASE("only an index that serves the link can be chosen, and its fields are marked") {
  using enum linkOptionsDialog::Id;
  IndexedReport report;
  DialogScript(linkingExpert::kTemplate)
      .step("options", inDiagram([](const DiagramUser& user) {
              user.selectLine("a", "b");
              user.diagram().EditLinkOptions();
              CHECK(user.diagram().GetLinks().GetLinks()[0].index == 2);
              CHECK(user.markers("b") == "2 2 -");  // of the index in use
              user.diagram().ClearSelection();
              CHECK(user.markers("b") == "# # -");  // of all
              return true;
            }))
      .step("look",
            [](CDialog& dialog) {
              DiagramUser(dialog).selectLine("a", "b");
              return looksRight("link-diagram-indexes")(dialog);
            })
      .press(IDCANCEL)
      .queue();
  DialogScript(kTemplate)
      .expect([](CDialog& dialog) {
        const auto& indexes = *dialog.item<CComboBox>(kIndex);
        CHECK(indexes.GetCount() == 3);  // x, both, none
        CHECK(indexes.GetLBText(2) == "<no specific index>");
        return !isEnabled(dialog, 1601) && isEnabled(dialog, kPartialMatch) && !isEnabled(dialog, 1502);
      })
      .select(kIndex, 1)
      .expect([](CDialog& dialog) { return rowsOf(dialog, kIndexFields) == "x y"; })
      .check(kPartialMatch)
      .press(IDOK)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == error::userCancelled);
}

TEST_CASE("a table is described by its fields and indexes") {
  using enum tableDescriptionDialog::Id;
  IndexedReport report;
  DialogScript(linkingExpert::kTemplate)
      .step("describe", inDiagram([](const DiagramUser& user) {
              user.diagram().ShowTableDescription(user.box("b").GetLinkBox(), 1);
              return true;
            }))
      .press(IDCANCEL)
      .queue();
  DialogScript(kTemplate)
      .expect([](CDialog& dialog) {
        CHECK(dialog.GetDlgItem(kTable)->GetWindowText() == "b");
        CHECK(dialog.GetDlgItem(kFieldName)->GetWindowText() == "y");
        CHECK(dialog.GetDlgItem(kDescription)->GetWindowText().starts_with("y is indexed:"));
        return isEnabled(dialog, kBrowse) && !isEnabled(dialog, kDeleteIndex);
      })
      .select(kFields, "notes")
      .expect([](CDialog& dialog) {
        CHECK(dialog.GetDlgItem(kDescription)->GetWindowText() == "");
        return !isEnabled(dialog, kBrowse);
      })
      .select(kIndexes, 2)
      .expect([](CDialog& dialog) { return rowsOf(dialog, kIndexFields) == "x y"; })
      .step("look", looksRight())
      .press(2)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == error::userCancelled);
}

TEST_CASE("without tables the diagram says where they come from") {
  LinkedReport report(kTables, "");
  const ShopSource source(report.folder / "shop.db");
  DialogScript(linkingExpert::kTemplate)
      .step("add one", inDiagram([](const DiagramUser& user) {
              CHECK(user.isPrompted());
              user.diagram().AddTable();
              CHECK(!user.isPrompted());
              return user.boxes() == "a";
            }))
      .press(IDCANCEL)
      .queue();
  ShopSource::queueTables({"a"});
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == error::userCancelled);
}
