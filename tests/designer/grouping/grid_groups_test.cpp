// The sheet for the rows and columns of a cross-tab, and for the values of a chart.
#include "designer/grouping/grouped_orders.h"
#include "support/dialog_look.h"

using namespace vr;

namespace {

// clang-format off
enum : uint16_t { kOptions = 18047, kSort = 17298, kGridPage = 16723, kChartPage = 22003, kOrderOfGroups = 16928,
                  kPeriods = 17056, kRowPrinted = 17337, kOutline = 17340, kColumnPrinted = 17342 };
// clang-format on

std::function<bool(CDialog&)> showsOnly(std::initializer_list<uint16_t> shown) {
  return [shown = std::vector<uint16_t>(shown)](CDialog& page) {
    for (uint16_t id : {kPeriods, kRowPrinted, kOutline, kColumnPrinted})
      if (page.GetDlgItem(id)->IsWindowVisible() != (std::ranges::count(shown, id) > 0)) return false;
    return true;
  };
}

}  // namespace

TEST_CASE("the rows and columns of a cross-tab, and a chart's values, have an order and periods") {
  GroupedOrders report;
  const std::string before = report.stored();
  const struct {
    GroupingUse use;
    const char* field;
    DialogScript page;
    GroupForming forming;
  } cases[] = {
      {GroupingUse::CrossTabRow,
       "Orders.day",
       DialogScript(kGridPage)
           .select(kPeriods, "for each month.")
           .select(kOrderOfGroups, "in descending order.")
           .step("periods", showsOnly({kRowPrinted, kPeriods}))
           .step("look", looksRight("cross-tab-row")),
       {vrDescendingOrder, 4}},
      {GroupingUse::CrossTabColumn,
       "Orders.day",
       DialogScript(kGridPage).step("periods", showsOnly({kColumnPrinted, kPeriods})),
       {}},
      {GroupingUse::CrossTabColumn,
       "Orders.product",
       DialogScript(kGridPage)
           .select(kOrderOfGroups, 1)
           .step("no periods", showsOnly({}))
           .step("look", looksRight("cross-tab-column")),
       {vrDescendingOrder, 0}},
      {GroupingUse::ChartSort,
       "Orders.day",
       DialogScript(kChartPage)
           .select(kPeriods, "for each year.")
           .select(kOrderOfGroups, "in original order.")
           .step("look", looksRight("chart-sort")),
       {vrOriginalOrder, 7}},
      {GroupingUse::ChartSort, "Orders.quantity", DialogScript(kChartPage), {}},
  };
  for (auto& c : cases) {
    CAPTURE(c.field);
    const uint16_t caption = c.use == GroupingUse::ChartSort ? kSort : kOptions;
    for (uint16_t button : {IDCANCEL, IDOK}) {
      GroupDesign design{RDGroupOptions(&report.field(c.field))};
      CHECK(report.ask(c.use, design, onSheet(caption, c.page).press(button)) == (button == IDOK));
      const GroupForming formed{design.options.GetSortDirection(), design.options.GetCondition()};
      CHECK((formed == (button == IDOK ? c.forming : GroupForming{})));
    }
  }
  CHECK(report.stored() == before);
}

TEST_CASE("a cross-tab's rows in specified order need named groups") {
  GroupedOrders report;
  GroupDesign design{RDGroupOptions(&report.field("Orders.product"))};
  CHECK(report.ask(
      GroupingUse::CrossTabRow, design,
      DialogScript(kOptions)
          .step("order", onPage(DialogScript(kGridPage).select(kOrderOfGroups, "in specified order.")))
          .step("not yet", hasOk(false))
          .step("groups", onPage(DialogScript(16540).setText(17064, "Lock").keys("{Enter}")))
          .press(IDOK)));
  REQUIRE(design.options.GetSpecifiedGroups());
  CHECK(design.options.GetSpecifiedGroups()->ranges[0].condition == "{Orders.product} = \"Lock\"");
}
