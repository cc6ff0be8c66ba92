// Sums that a report carries on: running totals in headers, details and footers, and what subreports give
// back in shared variables, wherever pages end. They are compared with sums made by hand. VR_SEEDS=FIRST-LAST
// runs more of them.
#include <sstream>

#include "chance.h"
#include "client/Application.h"
#include "client/Area.h"
#include "client/Areas.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/Sections.h"
#include "client/SortFields.h"
#include "client/SubreportLinks.h"
#include "client/SubreportObject.h"
#include "client/viewer/page_source.h"
#include "orders/report_parts.h"
#include "output/print/viewed.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "support/folder.h"
#include "support/hosted_report.h"
#include "support/seeds.h"
#include "support/sqlite_rows.h"

using namespace vr;
using namespace vr::client;

namespace {

// Here id counts from 1, region is 0 to 4 and pieces 0 to 19.
struct Sale {
  int id, region, pieces;
};

// A report of random design over random sales and refunds, and the words it must show, worked out
// without the engine. Both sides read the same four choices (isReset_, isOdd_, hidesDetails_,
// refundArea_), so a change to the design's sums or sections needs the same change in wordsByHand.
class CarriedTotals {
 public:
  explicit CarriedTotals(uint32_t seed) : chance_(seed) {
    std::string all =
        "BEGIN;CREATE TABLE sales(id INT, region INT, pieces INT);"
        "CREATE TABLE refunds(region INT, amount INT);";
    // Between 5 and 94 sales, since below(90) gives 0 to 89.
    for (int id = 1, count = 5 + int(chance_.below(90)); id <= count; ++id) {
      sales_.push_back({id, int(chance_.below(kRegions)), int(chance_.below(20))});
      const Sale& sale = sales_.back();
      all += "INSERT INTO sales VALUES(" + std::to_string(id) + "," + std::to_string(sale.region) + "," +
             std::to_string(sale.pieces) + ");";
    }
    for (int i = 0; i < 9; ++i) {
      // Nine refunds may leave some of the five regions without one; their sum stays 0.
      const int region = int(chance_.below(kRegions)), amount = 1 + int(chance_.below(50));
      refunds_[region] += amount;
      all += "INSERT INTO refunds VALUES(" + std::to_string(region) + "," + std::to_string(amount) + ");";
    }
    // One transaction for all rows spares SQLite a commit for each insert.
    SqliteDatabase(file()).execute(all + "COMMIT;");
    // The sales were made in order of id, and a stable sort keeps that within a region. This is
    // the order that design asks of the report: groups by region, records by id.
    std::ranges::stable_sort(sales_, {}, &Sale::region);
  }

  // Draws the layout from the same generator as the constructor, so a second call would give
  // another one. Heights, page breaks and grouping on the server may move words to other pages but
  // must not change them or their order.
  Report design(const Application& application) {
    const Report report = newReport(application, "Carried");
    addTable(report, "sales");
    const DatabaseFieldDefinitions fields = report.Database().Tables()[1].Fields();
    report.AddGroup(0, fields.GetItemByName("region"), vrGCAnyValue, vrAscendingOrder);
    report.RecordSortFields().Add(fields.GetItemByName("id"), vrAscendingOrder);
    const RunningTotalFieldDefinition sum = report.RunningTotalFields().Add("Sum");
    sum.SetSummarizedField("{sales.pieces}");
    sum.setSummaryType(vrSTSum);
    if (isReset_) sum.setResetGroupNumber(1);
    if (isOdd_) sum.setEvaluateConditionFormula("{sales.id} mod 2 = 1");
    // Each area names its own formula and starts its word, as in "GH1=12", or "GH1=none" while the
    // total has no value yet.
    for (const std::string area : {"RH", "GH1", "D", "GF1", "RF"})
      show(report, band(report, area.c_str(), kLine), area,
           "\"" + area + "=\" & (if IsNull ({#Sum}) then \"none\" else ToText ({#Sum}, 0, \"\"))");
    // Comes after the loop, so that the refund sections follow the running total of their area, as
    // wordsByHand expects.
    addRefunds(report);
    for (const Section& section : report.Sections()) {
      if (chance_.oneIn(3)) section.setHeight(kLine * int32_t(1 + chance_.below(12)));
      if (chance_.oneIn(4)) section.setKeepTogether(true);
      if (chance_.oneIn(20)) section.setNewPageAfter(true);
    }
    report.Areas()["GH1"].setKeepGroupTogether(chance_.oneIn(3));
    if (hidesDetails_) report.Areas()["D"].setHideForDrillDown(true);
    documentOf(report.get()).GetReportDefinition()->SetPerformGroupingOnServer(chance_.oneIn(2));
    return report;
  }

  // Goes through the sorted sales once. If isOdd_ is set and the first region has sale 2 with 4
  // pieces and sale 3 with 5, the words are RH=none GH1=none D=none D=5 GF1=5, followed by the
  // other regions.
  std::string wordsByHand() const {
    std::string words;
    // Empty is not the same as 0: the total is "none" until a sale counts, and again after a
    // reset.
    std::optional<int> sum;
    int all = 0;
    const auto show = [&](const std::string& area) {
      words += area + "=" + (sum ? std::to_string(*sum) : "none") + " ";
    };
    for (size_t i = 0; i < sales_.size(); ++i) {
      const int region = sales_[i].region;
      const bool begins = !i || sales_[i - 1].region != region,
                 ends = i + 1 == sales_.size() || sales_[i + 1].region != region;
      // The reset must precede the addition, or the first sale of the group would be lost.
      if (begins && isReset_) sum.reset();
      // Adds before any header is shown, because a header already counts the first record behind
      // it. So RH and the first GH1 show the same sum.
      if (!isOdd_ || sales_[i].id % 2) sum = sum.value_or(0) + sales_[i].pieces;
      const auto showGroup = [&](const char* area) {
        show(area);
        if (area != refundArea_) return;
        // Adds up once per group, as the formula "Back" does in the section behind the subreport.
        all += refunds_[region];
        words += "back=" + std::to_string(refunds_[region]) + " ";
      };
      if (!i) show("RH");
      if (begins) showGroup("GH1");
      if (!hidesDetails_) show("D");
      if (ends) showGroup("GF1");
    }
    show("RF");
    return words + "all=" + std::to_string(all) + " ";
  }

  std::string saved() const { return folder_ / "sales.rpt"; }

 private:
  static constexpr size_t kRegions = 5;

  std::string file() const { return folder_ / "sales.db"; }
  void addTable(const Report& report, const char* name) const {
    report.Database().Tables().Add(name, {}, {}, {}, "XQSODBC.DLL", file());
  }
  // The name becomes that of a formula, so it must be new in its report.
  static void show(const Report& report, const Section& section, const std::string& name,
                   const std::string& formula) {
    report.FormulaFields().Add(name, formula);
    section.AddFieldObject("{@" + name + "}", 0, 0).setWidth(3000);
  }

  // A subreport adds up a group's refunds for the section behind it.
  void addRefunds(const Report& report) const {
    const std::string printing = "WhilePrintingRecords; Shared NumberVar back";
    const Sections sections = report.Areas()[refundArea_].Sections();
    // Three sections, since the variable has to be set to 0, filled by the subreport and read in
    // that order, and sections of an area print one after the other.
    const Section before = sections.Add(), around = sections.Add(), behind = sections.Add();
    for (const Section& section : {before, around, behind}) section.setHeight(kLine);
    // Without this, a region that has no refunds could show what the region before it gave back;
    // by hand it is "back=0".
    show(report, before, "Begin", printing + " := 0; \"\"");
    const SubreportObject shown = around.AddSubreportObject("Refunds", 0, 0);
    const Report inner = shown.OpenSubreport();
    addTable(inner, "refunds");
    // The subreport shall show no words of its own, which would turn up among those compared. Its
    // one formula ends in an empty text for the same reason.
    for (const Section& section : inner.Sections()) section.setSuppress(true);
    show(inner, band(inner, "RF", kLine), "Carry", printing + " := Sum ({refunds.amount}); \"\"");
    // Limits the subreport to the refunds of the group's region.
    shown.Links().Add("{sales.region}", "{refunds.region}");
    show(report, behind, "Back",
         printing + "; NumberVar all := all + back; \"back=\" & ToText (back, 0, \"\")");
    const Section last = report.Areas()["RF"].Sections().Add();
    last.setHeight(kLine);
    show(report, last, "All", "WhilePrintingRecords; NumberVar all; \"all=\" & ToText (all, 0, \"\")");
  }

  // Stands first, so that the folder is there before the constructor writes the database, and goes
  // last.
  const TestFolder folder_{"/dev/shm"};
  Chance chance_;
  // These initializers draw from chance_, which therefore must be declared above them. They run
  // before the constructor's body, so they take the first four draws of a seed; another order
  // would change what each seed tries.
  const bool isReset_ = chance_.oneIn(2), isOdd_ = chance_.oneIn(2), hidesDetails_ = chance_.oneIn(2);
  const std::string refundArea_ = chance_.oneIn(2) ? "GH1" : "GF1";
  std::vector<Sale> sales_;
  std::array<int, kRegions> refunds_{};
};

// Puts exactly one space after each word, the form in which wordsByHand writes them, so that the
// texts of pages can be joined and compared.
std::string wordsOf(const PageContent& page) {
  std::istringstream all(wordsOn(page.sections));
  std::string found;
  for (std::string word; all >> word;) found += word + " ";
  return found;
}

}  // namespace

TEST_CASE("Running totals and what subreports give back are right in each section, also after jumps") {
  const Application application = Application::create();
  forEachSeed({1, 2, 3, 4}, [&](uint32_t seed) {
    CarriedTotals totals(seed);
    const Report report = totals.design(application);
    report.Save(totals.saved());
    std::vector<std::string> pages;
    std::string words;
    report.setDisplayProgressDialog(false);
    PageSource source(report.get());
    // Pages count from 1, their texts in the list from 0.
    for (bool isLast = false; !isLast;) {
      const PageContent page = source.GetPage({}, int32_t(pages.size()) + 1);
      pages.push_back(wordsOf(page));
      words += pages.back();
      isLast = page.isLast;
    }
    // Compares all pages joined, so it does not matter where they end.
    CHECK(words == totals.wordsByHand());
    const Report opened = application.OpenReport(totals.saved());
    opened.setDisplayProgressDialog(false);
    // A new source on the saved report has no earlier pages to go on from. Of 7 pages it is asked
    // for 4, 7 and 1, and must carry the same sums into each as the reading in order did.
    PageSource jumps(opened.get());
    for (const size_t page : {pages.size() / 2, pages.size() - 1, size_t(0)})
      CHECK(wordsOf(jumps.GetPage({}, int32_t(page) + 1)) == pages[page]);
  });
}
