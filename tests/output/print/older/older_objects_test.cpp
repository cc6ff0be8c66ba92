/*
 * Prints each design of an older report, saves it under another name, prints that file too, and
 * expects the same lines both times. printedLines opens its report anew from the file, so the
 * second print cannot rely on anything that the first document held in memory.
 */
#include "../pdf_pages.h"
#include "support/makers/makers.h"
#include "support/orders_report.h"
#include "support/test_pch.h"
#include "support/test_report.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

using Pages = std::vector<std::vector<std::string>>;

Pages printedLines(const std::string& report, const std::string& pdf) {
  OpenReport(report).printTo(pdf);
  return linesOfPdf(pdf);
}

}  // namespace

TEST_CASE("An older report prints its objects, and the same once it is saved") {
  const struct {
    const char* design;
    // The amounts 0.25, 5.50 and 20 add up to 25.75. In the third case the group bag comes before
    // box, so row 2 precedes rows 1 and 3; the lines behind "25.75 all" are the chart's.
    std::vector<std::string> lines;
  } cases[] = {
      {"crosstab sum(orders.AMOUNT) of orders.KIND by orders.ID\n",
       {"1 2 3 Total", "bag 0.00 5.50 0.00 5.50", "box 0.25 0.00 20.00 20.25",
        "Total 0.25 5.50 20.00 25.75"}},
      {"plainCrosstab sum(orders.AMOUNT) of orders.KIND by orders.ID\n",
       {"1.00 2.00 3.00 Total", "bag 0.00 5.50 0.00 5.50", "box 0.25 0.00 20.00 20.25",
        "Total 0.25 5.50 20.00 25.75"}},
      {"compound\ngroup orders.KIND\nsection details\nrow 0 1500 orders.ID\nbox 0 0 0 to 0 5000 bottom\n"
       "section grand total\nrow 0 2000 sum(orders.AMOUNT) framed | 2000 3000 'all'\n"
       "picture 4000 0 4600 400 FF0000\nole 5000 0 5600 400 00FF00\nchart 0 500 7000 4500 "
       "sum(orders.AMOUNT)\n",
       {"2", "1", "3", "25.75 all", "25", "20", "15", "Values", "Sum of AMOUNT", "10", "5", "0", "bag box",
        "Groups"}},
  };
  const TestFolder folder;
  writeXBaseTable(folder / "orders.dbf",
                  {"ID N(4,0); KIND C(8); AMOUNT N(7,2)", {"1|box|0.25", "2|bag|5.50", "3|box|20"}});
  for (const auto& c : cases) {
    CAPTURE(std::string(c.design));
    makeFile("older_report", std::string("table orders orders.dbf\n") + c.design, folder / "older.rpt");
    // Pages has a single element here, so the print must also fit on one page.
    CHECK(printedLines(folder / "older.rpt", folder / "older.pdf") == Pages{c.lines});
    must(OpenReport(folder / "older.rpt").document().SaveToFile(folder / "saved.rpt", false));
    CHECK(printedLines(folder / "saved.rpt", folder / "saved.pdf") == Pages{c.lines});
  }
}
