// An older report opens with the records that it was saved with.
#include <filesystem>

#include "support/kept_report.h"
#include "support/makers/makers.h"
#include "support/xbase_tables.h"

using namespace vr;
using namespace std::string_literals;

TEST_CASE("An older report shows the records of its file") {
  const TestFolder folder;
  // Two of the values are NULL, the second note and the third day. They print nothing, so their
  // lines below have one word less.
  writeXBaseTable(folder / "orders.dbf",
                  {"ID N(4,0); CITY C(4); AMOUNT N(8,2); NOTE M; SENT L; DAY D",
                   {"1|Ulm|12.50|late|true|2001-02-28", "2|Köln|7.25|NULL|false|1999-12-31",
                    "3|Ulm|-2.25|für Al|true|NULL"}});
  // The expected words are in single bytes, \xF6 for ö and \xFC for ü. The last word of each
  // record is the formula, which shows the value of the parameter.
  const std::string first = "1 Ulm 12.50 late True 2001-02-28 now",
                    second = "2 K\xF6ln 7.25 False 1999-12-31 now", third = "3 Ulm -2.25 f\xFCrAl True now";
  // By city, Köln comes before Ulm, so the second record moves to the front; the condition on
  // AMOUNT drops the third with its -2.25.
  const struct {
    const char* design;
    std::string pages;
  } cases[] = {
      {"", first + ' ' + second + ' ' + third},
      {"compound\nsort orders.ID descending\n", third + ' ' + second + ' ' + first},
      {"version 2.0\ngroup orders.CITY\n", second + ' ' + first + ' ' + third},
      {"select {orders.AMOUNT} > 0\n", first + ' ' + second},
  };
  for (auto& c : cases) {
    CAPTURE(c.design);
    const std::string file = folder / "orders.rpt";
    makeFile(
        "older_report",
        "report Orders\ntable orders orders.dbf\nsaved 2001-02-03 04:05:06\nparameter When = now\nformula Early text = {?When}\n"s +
            c.design +
            "section details\nrow 0 1000 orders.ID | 1200 1000 orders.CITY | 2400 1000 orders.AMOUNT | "
            "3600 1000 orders.NOTE | 4800 1000 orders.SENT | 6000 1500 orders.DAY | 7600 1000 @Early\n",
        file);
    // The table holds the same values as the file, so only its absence proves that the pages come
    // from the saved records.
    std::filesystem::rename(folder / "orders.dbf", folder / "away.dbf");
    {
      KeptReport report(file);
      CHECK(report.pages() == c.pages);
      CHECK(KeptReport(report.save()).pages() == c.pages);
      // Here the report is saved without having been printed first, so saving must carry over
      // records that no page has asked for.
      CHECK(KeptReport(KeptReport(file).save()).pages() == c.pages);
    }
    std::filesystem::rename(folder / "away.dbf", folder / "orders.dbf");
    KeptReport refreshed(file);
    // Without its saved records the report must read the table, which is back in place, and show
    // the same.
    must(refreshed.document().DiscardAllSavedData());
    CHECK(refreshed.pages() == c.pages);
  }
}
