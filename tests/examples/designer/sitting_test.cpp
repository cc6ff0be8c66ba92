// One sitting: a report from nothing to its pages, by mouse, keys and dialogs alone.
#include <algorithm>

#include "client/GraphObject.h"
#include "designer/formula/pane.h"
#include "designer/linking/linked_report.h"
#include "designer_user.h"
#include "support/orders_shop.h"
#include "support/stage.h"

using namespace vr;

namespace {

// clang-format off
enum : uint16_t { kGallery = 16819, kBlank = 1010 };
enum : uint16_t { kLinks = 16649, kClearLinks = 2008 };
enum : uint16_t { kNewFormula = 16733, kFormulaName = 17385, kFormulaEditor = 16628 };
enum : uint16_t { kInsertGroup = 17119, kGroupPage = 16467, kGroupField = 16927 };
enum : uint16_t { kSubtotal = 17121, kSubtotalPage = 16472, kGrandTotal = 17122, kGrandTotalPage = 16473 };
enum : uint16_t { kHighlighting = 16726, kComparison = 17356, kAmount = 17360, kBackground = 17361, kHighlight = 17358 };
enum : uint16_t { kChart = 17426, kChartType = 16736 };
enum : uint16_t { kNewParameter = 16486, kParameterName = 16987, kParameterType = 16988 };
enum : uint16_t { kEnterValues = 22744, kValue = 17655 };
enum : uint16_t { kProperties = 4359, kSummary = 4096, kTitle = 4113 };
// clang-format on

DialogScript sheet(uint16_t caption, const DialogScript& page) {
  return DialogScript(caption).step("page", onPage(page)).press(IDOK);
}
bool hasKeyboard(CDialog&) {  // Another dialog had it before.
  return pumpUntil([] { return CWnd::GetFocus() != nullptr; });
}
DialogScript writeFormula(const std::string& text) {
  return DialogScript(kFormulaEditor)
      .step("write",
            [text](CDialog& d) {
              auto& pane = *d.item<FormulaEditCtrl>(59648);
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
  Sitting s;
  s.choose("File|New", {DialogScript(kGallery).check(kBlank).press(IDOK)});
  s.script.step("tables", OrdersShop::addsTables({"orders", "customers"}))
      .step("link", doing([] {
              DialogScript::answer("remove all the links", IDYES);
              DialogScript(kLinks)
                  .press(kClearLinks)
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
  s.choose("Insert|Formula", {DialogScript(kNewFormula).setText(kFormulaName, "Value").press(IDOK),
                              writeFormula("{orders.quantity} * {orders.price}")});
  s.dragField("Formula Fields", "Value", "Details", 420);
  for (const char* field : {"country", "name"})
    s.choose("Insert|Group", {sheet(kInsertGroup, DialogScript(kGroupPage).select(kGroupField, field))});
  s.click("{orders.quantity}");
  s.choose("Insert|Subtotal", {sheet(kSubtotal, DialogScript(kSubtotalPage))});
  s.click("{@Value}");
  s.choose("Insert|Grand Total", {sheet(kGrandTotal, DialogScript(kGrandTotalPage))});
  s.click("{@Value}");
  s.choose("Format|Highlighting", {DialogScript(kHighlighting)
                                       .select(kComparison, "greater than")
                                       .setText(kAmount, "1000")
                                       .select(kBackground, "Yellow")
                                       .press(kHighlight)});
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
  s.choose("Insert|Chart", {sheet(kChart, DialogScript(kChartType))});
  s.script.expect([&](CDialog&) { return bool(s.window.selected<client::GraphObject>()); });

  s.choose("Insert|Parameter", {DialogScript(kNewParameter)
                                    .setText(kParameterName, "Least")
                                    .select(kParameterType, "Number")
                                    .press(IDOK)});
  s.choose("Report|Selection Formula|Records", {writeFormula("{orders.quantity} >= {?Least}")});
  s.choose("File|Document Properties",
           {DialogScript(kProperties)
                .step("title", onPage(DialogScript(kSummary).setText(kTitle, "Large orders")))
                .press(IDOK)});
  s.look("sitting-designed");
  s.script.step("value", doing([] { DialogScript(kEnterValues).setText(kValue, "4").press(IDOK).queue(); }));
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
