// One sitting: a report from nothing to its pages, by mouse, keys and dialogs alone.
#include <algorithm>

#include "client/GraphObject.h"
#include "designer/formula/editor_frame.h"
#include "designer/linking/linked_report.h"
#include "designer_user.h"
#include "dialogs/chart-expert.h"
#include "dialogs/document-properties.h"
#include "dialogs/enter-field-name.h"
#include "dialogs/grouping.h"
#include "dialogs/highlighting.h"
#include "dialogs/parameters.h"
#include "dialogs/report-gallery.h"
#include "dialogs/visual-linking.h"
#include "support/orders_shop.h"
#include "support/stage.h"
#include "text_ids.h"

using namespace vr;

namespace {

DialogScript sheet(uint16_t caption, const DialogScript& page) {
  return DialogScript(caption).step("page", onPage(page)).press(IDOK);
}
bool hasKeyboard(CDialog&) {  // Another dialog had it before.
  return pumpUntil([] { return CWnd::GetFocus() != nullptr; });
}
DialogScript writeFormula(const std::string& text) {
  return DialogScript(FormulaEditorFrame::kFrame)
      .step("write",
            [text](CDialog& d) {
              auto& pane = *d.item<FormulaEditCtrl>(FormulaEditorFrame::kPane);
              pane.SetSel(0, -1);
              pane.ReplaceSel(text, true);
              return true;
            })
      .step("wait", hasKeyboard)
      .keys("{Ctrl+S}");
}

// What the report prints below its headings.
constexpr char kLargeOrders[] = R"(
  WITH large AS (SELECT o.id, name, country, quantity, quantity * price AS value
                 FROM orders o JOIN customers c ON c.id = o.customer WHERE quantity >= 4)
  SELECT row FROM (
    SELECT country, '' AS name, 0 AS id, country AS row FROM large GROUP BY country
    UNION ALL SELECT country, name, 0, name FROM large GROUP BY country, name
    UNION ALL SELECT country, name, id, printf('%d %s %d %.2f', id, name, quantity, value) FROM large
    UNION ALL SELECT country, '~', 0, printf('%d', sum(quantity)) FROM large GROUP BY country
    UNION ALL SELECT '~', '', 0, printf('%.2f', sum(value)) FROM large)
  ORDER BY country, name COLLATE NOCASE, id)";

std::vector<std::string> rowsOf(const std::string& pdf) {
  std::vector<std::string> rows;
  for (const auto& page : linesOfPdf(pdf)) {
    const auto headings = std::ranges::find(page, "id name quantity Value");
    for (auto line = headings; line != page.end(); ++line)
      if (line != headings) rows.push_back(*line);
  }
  for (std::string& row : rows) std::erase_if(row, [](char c) { return c == '$' || c == ','; });
  return rows;
}

struct Sitting {
  OrdersShop shop;
  DesignWindow window;
  DialogScript script = steps().step("all columns can be seen", doing([this] {
                                       window.MoveWindow({0, 0, 1100, 800});
                                     }));

  // In the menu, with what the user does in the dialogs that open.
  Sitting& choose(const std::string& command, std::vector<DialogScript> dialogs = {}) {
    script.step(command, [command, dialogs](CDialog& d) {
      for (DialogScript dialog : dialogs) dialog.queue();
      return chooseInMenu(command)(d);
    });
    return *this;
  }
  Sitting& look(const char* name) {
    script.step(name, looksRight(name));
    return *this;
  }
  Point in(const char* band, int x) {
    const Rect place = window.surface()->find(band).value();
    return {window.surface()->origin().x + x, (place.top + place.bottom) / 2};
  }
  Sitting& dragField(const char* branch, const char* name, const char* band, int x) {
    script.step("see fields", doing([this] { window.SendMessage(WM_KICKIDLE); }))
        .expand(DesignWindow::kFields, branch)
        .click(DesignWindow::kFields, name)
        .step(name, doing([=, this] {
                auto& tree = *window.item<FieldTree>(DesignWindow::kFields);
                CHECK(dropOn(*window.surface(), tree.selectedData(), DropCopy, in(band, x)) == DropCopy);
              }));
    return *this;
  }
  Sitting& click(const char* shown) {
    script.step(shown, doing([=, this] {
                  const Rect box = window.surface()->find(shown).value();
                  clickMouse(*window.surface(), {box.left + 5, (box.top + box.bottom) / 2});
                }));
    return *this;
  }
  // What is selected, by the handle of one of them.
  Sitting& widen(const char* shown, int pixels) {
    script.step(
        "widen", doing([=, this] {
          const Rect box = window.surface()->find(shown).value();
          const Point handle{box.right + 1, (box.top + box.bottom) / 2};
          dragMouse(*window.surface(), {handle, handle + Point{pixels / 2, 0}, handle + Point{pixels, 0}});
        }));
    return *this;
  }
};

}  // namespace

TEST_CASE("A person makes a report from nothing, and its pages hold what the database holds") {
  using enum highlightingExpert::Id;
  Sitting s;
  s.choose("File|New", {DialogScript(reportGallery::kTemplate).check(reportGallery::kBlank).press(IDOK)});
  s.script.step("tables", OrdersShop::addsTables({"orders", "customers"}))
      .step("link", doing([] {
              DialogScript::answer("remove all the links", IDYES);
              DialogScript(linkingExpert::kTemplate)
                  .press(linkingExpert::kClearAllLinks)
                  .step("drag", inDiagram([](const DiagramUser& user) {
                          user.dragField("orders.customer", "customers.id");
                          return true;
                        }))
                  .step("look", looksRight("sitting-links"))
                  .press(IDOK)
                  .queue();
            }));
  s.choose("Database|Add Tables");

  s.dragField("orders", "id", "Details", 10);
  s.dragField("customers", "name", "Details", 100);
  s.dragField("orders", "quantity", "Details", 330);
  s.widen("{orders.quantity}", 30);  // with its heading
  s.choose("Insert|Formula",
           {DialogScript(fieldNameDialog::kTemplate).setText(fieldNameDialog::kName, "Value").press(IDOK),
            writeFormula("{orders.quantity} * {orders.price}")});
  s.dragField("Formula Fields", "Value", "Details", 420);
  for (const char* field : {"country", "name"})
    s.choose("Insert|Group", {sheet(uint16_t(textId::insertGroupCaption),
                                    DialogScript(groupPage::kTemplate).select(groupPage::kField, field))});
  s.click("{orders.quantity}");
  s.choose("Insert|Subtotal",
           {sheet(uint16_t(textId::insertSubtotalCaption), DialogScript(subtotalPage::kTemplate))});
  s.click("{@Value}");
  s.choose("Insert|Grand Total",
           {sheet(uint16_t(textId::insertGrandTotalCaption), DialogScript(grandTotalPage::kTemplate))});
  s.click("{@Value}");
  s.choose("Format|Highlighting", {DialogScript(kTemplate)
                                       .select(kComparison, "greater than")
                                       .setText(kFirstEdit, "1000")
                                       .select(kBackColour, "Yellow")
                                       .press(kOK)});
  s.choose("Insert|Text");
  s.script
      .step("place", doing([&] {
              clickMouse(*s.window.surface(), s.in("Page Header", 10) - Point{0, 15});
            }))
      .step("write", doing([&] {
              clickMouse(*s.window.surface(), s.in("Page Header", 14) - Point{0, 12}, 0, true);
            }))
      .step("wait", hasKeyboard)
      .keys("Größe €: ")
      .expand(DesignWindow::kFields, "Special Fields")
      .click(DesignWindow::kFields, "Report Title")
      .step("a field in it", doing([&] {
              auto& tree = *s.window.item<FieldTree>(DesignWindow::kFields);
              CHECK(dropOn(*s.window.surface(), tree.selectedData(), DropCopy,
                           s.in("Page Header", 100) - Point{0, 12}) == DropCopy);
            }))
      .step("look", looksRight("sitting-title"))
      .step("wait", hasKeyboard)
      .keys("{Ctrl+A}{Ctrl+B}{Escape}");
  s.choose("Insert|Chart", {sheet(textId::chartExpert, DialogScript(chartExpertDataPage::kTemplate))});
  s.script.expect([&](CDialog&) { return bool(s.window.selected<client::GraphObject>()); });

  s.choose("Insert|Parameter", {DialogScript(parameterDialog::kTemplate)
                                    .setText(parameterDialog::kName, "Least")
                                    .select(parameterDialog::kType, "Number")
                                    .press(IDOK)});
  s.choose("Report|Selection Formula|Records", {writeFormula("{orders.quantity} >= {?Least}")});
  s.choose(
      "File|Document Properties",
      {DialogScript(textId::documentProperties)
           .step("title",
                 onPage(DialogScript(summaryPage::kTemplate).setText(summaryPage::kTitle, "Large orders")))
           .press(IDOK)});
  s.look("sitting-designed");
  s.script.step("value", doing([] {
                  DialogScript(enterValuesDialog::kTemplate)
                      .setText(enterValuesDialog::kDiscrete, "4")
                      .press(IDOK)
                      .queue();
                }));
  s.choose("View|Preview");
  s.look("sitting-preview");
  s.script.step("save", chooseFile("File|Save", s.shop.folder / "large.rpt"));
  s.script.step("close", closeWindow);
  sit(s.window, s.script);

  DesignWindow again(s.shop.folder / "large.rpt");
  const std::string pdf = s.shop.folder / "large.pdf";
  sit(again, steps().step("print", printAll(pdf)).step("close", closeWindow));
  CHECK(linesOfPdf(pdf).at(1).at(0) == "Größe €: Large orders");
  CHECK(rowsOf(pdf) == s.shop.column(kLargeOrders));
}
