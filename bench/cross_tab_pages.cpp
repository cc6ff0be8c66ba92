// A cross-tab of 60,000 rows and 12 columns into a PDF: customers with their 27 largest orders, by month. The
// peer gets the texts and lines ready. Then what a page takes in a grid that is ten times as long.

#include "compare.h"
#include "drawing_bench.h"
#include "ready_texts.h"
#include "support/orders_cross_tab.h"

using namespace vr;

namespace {

constexpr int kOrdersOfCustomer = 30, kRowsOfCustomer = 29,
              kLargest = 27;  // the others and the total are rows too

OpenReport gridOf(int rows, const std::string& name) {
  SqliteDatabase database(name + ".db");
  generateOrders(database, rows / kRowsOfCustomer * kOrdersOfCustomer);
  saveOrdersCrossTab({name + ".db"}, name + ".rpt",
                     [](RDCrossTabObject& grid) {
                       RDGridStyle& style = grid.GetStyle();
                       style.options.suppressEmpty.rows = true;
                       style.SetHidesGrandTotal(Axis::Columns, true);
                       auto& order =
                           static_cast<RDCrossTabGroup&>(*grid.GetDefinition().GetGroup(Axis::Rows, 1));
                       RDGroupOptions options = order.GetGroupOptions();
                       options.SetTopOrBottomN(kLargest, false);
                       order.SetGroupOptions(options);
                     },
                     {.rows = {"Customers.Name", "Orders.Id"},
                      .columns = {{"Orders.Day", vrGCMonthly}},
                      .summaries = {{"@Amount"}}});
  return OpenReport(name + ".rpt");
}

double secondsOfPage(int rows, const std::string& name) {
  OpenReport report = gridOf(rows, name);
  const size_t pages = textsOf(report)->pages.size();
  return seconds([&] { report.printTo(name + ".pdf"); }) / double(pages);
}

}  // namespace

int main(int argc, char** argv) {
  const DrawingBench bench(argc, argv);
  const std::string name = bench / "grid";
  {
    OpenReport report = gridOf(60'000, name);
    const auto texts = textsOf(report);
    printf("  %zu pages\n", texts->pages.size());
    compare(
        "cross_tab_pages", "QPdfWriter", [&] { report.printTo(name + ".pdf"); },
        [&] { drawReadyTexts(*texts, name + "-peer.pdf"); });
  }
  const double small = secondsOfPage(6'000, name + "-small"), large = secondsOfPage(60'000, name + "-large");
  printf("  a page of 60,000 rows takes %.2f times as long as one of 6,000\n", large / small);
}
