// The user links tables with the mouse.
#include "designer/linking/linked_report.h"
#include "support/dialog_look.h"

using namespace vr;

namespace {

constexpr char kShop[] =
    "CREATE TABLE customers(id int, name text); CREATE TABLE orders(id int, customer int, total int);"
    "INSERT INTO customers VALUES(1, 'Abel'), (2, 'Bea');"
    "INSERT INTO orders VALUES(10, 1, 5), (11, 2, 6), (12, 3, 7)";

}  // namespace

TEST_CASE("a dragged field links tables, and the line's options say how they are joined") {
  LinkedReport report(kShop, "orders customers");
  DialogScript(kLinkingExpert)
      .step("link by dragging",
            [](CDialog& d) {
              DiagramUser user(d);
              user.dragField("orders.customer", "customers.id");
              return linksText(user.diagram().GetLinks()) == "orders.customer>customers.id" &&
                     user.diagram().HasSelection();
            })
      .step("look", looksRight())
      .step("click the line",
            [](CDialog& d) {
              DiagramUser user(d);
              user.diagram().ClearSelection();
              user.clickLine(0);
              return user.diagram().HasSelection();
            })
      .press(2004)
      .press(IDOK)
      .queue();
  DialogScript(16655)
      .expect([](CDialog& d) { return d.GetDlgItem(1601)->IsWindowEnabled(); })
      .step("look", looksRight())
      .check(1602)
      .press(IDOK)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == 0);
  CHECK(DialogScript::failures() == "");
  REQUIRE(report.links().size() == 1);
  CHECK(report.links()[0].joinType == SQLJoinType::LeftOuter);

  report.tables.use("orders.id customers.name");
  CHECK(report.tables.rows() == report.select("SELECT o.id || '|' || coalesce(c.name, '') FROM orders o "
                                              "LEFT JOIN customers c ON o.customer = c.id ORDER BY o.id"));
}

TEST_CASE("boxes follow the mouse, and stand where they were left") {
  LinkedReport report(kShop, "orders customers");
  Rect moved, sized;
  DialogScript::answer("multiple starting points", IDOK);
  DialogScript(kLinkingExpert)
      .step("move and size",
            [&](CDialog& d) {
              DiagramUser user(d);
              const Rect before = user.box("customers").GetLinkBox().place;
              user.dragTitle("customers", {40, 60});
              moved = user.box("customers").GetLinkBox().place;
              VLinkTableBox& orders = user.box("orders");
              const Size size = orders.GetClientRect().size();
              dragMouse(orders, {{size.cx - 2, size.cy / 3}, {size.cx + 28, size.cy / 3 + 9}});
              sized = orders.GetLinkBox().place;
              return moved == before.moved({40, 60}) && sized.width() == size.cx + 30 &&
                     sized.height() == size.cy && orders.GetWindowRectInParent() == sized;
            })
      .press(IDOK)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == 0);

  DialogScript(kLinkingExpert)
      .expect([&](CDialog& d) {
        DiagramUser user(d);
        return user.box("customers").GetWindowRectInParent() == moved &&
               user.box("orders").GetWindowRectInParent() == sized;
      })
      .press(IDCANCEL)
      .queue();
  CHECK(RunVisualLinkingExpert(nullptr, report.definition()) == error::userCancelled);
}
