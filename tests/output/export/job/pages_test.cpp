// Which pages a library gets.
#include <thread>

#include "dialogs/export-progress.h"
#include "output/export/job/recorded_export.h"
#include "support/kept_report.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// Each order has a page of its own.
struct SixPages : KeptReport {
  std::string pages;

  SixPages() : KeptReport(6) {
    sortBy("O.Id");
    show("O.Id");
    // Six orders thus make six pages, numbered like the orders because of the sorting.
    details().GetDesignOptions().edit().newPageBefore = true;
    // Otherwise the report's own header and footer could add to the six pages.
    definition().GetSection(AreaKind::Report)->GetDesignOptions().edit().suppress = true;
  }

  ErrorCode exportThrough(RecordedExport& exported) {
    pages.clear();
    exported.recorder.format.feed = ExportFeed::Pages;
    exported.recorder.onPage = [&](uint32_t page, bool last, std::string_view content) {
      pages += std::to_string(page) + (last ? "! " : " ");
      // Page 3 must hold "3.00", the Id of its order, so a page sent under a wrong number is
      // noticed.
      CHECK(content.find(std::to_string(page) + ".00") != content.npos);
      return 0;
    };
    return exported.run(document());
  }
};

}  // namespace

TEST_CASE("A library gets the pages of its ranges, or those that it needs") {
  // The report has six pages, so the range 5 to 9 gives 5 and 6, and 8 to 9 gives none, which is
  // an error. The "!" goes with the last page of the report: page 2 alone comes without it.
  const struct {
    std::vector<std::pair<uint32_t, uint32_t>> ranges;
    std::function<bool(uint32_t)> isNeeded;
    const char* pages;
    uint32_t failure = 0;
  } kCases[] = {
      {{}, {}, "1 2 3 4 5 6! "},
      {{{1, 2}, {5, 9}}, {}, "1 2 5 6! "},
      {{{8, 9}}, {}, "", error::noPagesExported.value},
      {{}, [](uint32_t page) { return page == 2; }, "2 "},
      {{}, [](uint32_t) { return false; }, "", error::noPagesExported.value},
  };
  SixPages report;
  RecordedExport exported;
  for (auto& c : kCases) {
    exported.recorder.ranges = c.ranges;
    exported.recorder.isPageNeeded = c.isNeeded;
    CHECK(report.exportThrough(exported).value == c.failure);
    CHECK(report.pages == c.pages);
  }
}

TEST_CASE("A library that takes no pages in memory gets them in a file") {
  SixPages report;
  // This library has no KOMProcessMemPage, so the engine must write each page to a file.
  RecordedExport exported("older_recorder", "k7molder.so");
  must(report.exportThrough(exported));
  CHECK(report.pages == "1 2 3 4 5 6! ");
}

TEST_CASE("While a report without records is exported, the progress counts none") {
  KeptReport report;
  // No order has such an Id, so the report has no records.
  report.select("{O.Id} > 1000");
  for (const bool isHeader : {true, false}) {
    RDSection& section = *report.definition().GetSection(AreaKind::Report, 0, 0, isHeader);
    report.show(section, report.field("O.Id"));
    // Only the footer starts a new page, so the report has two pages even without records.
    section.GetDesignOptions().edit().newPageBefore = !isHeader;
  }
  RecordedExport exported;
  // The callback uses the dialog without a check, so it must be open.
  exported.showProgress = true;
  exported.recorder.format.feed = ExportFeed::Pages;
  std::string seen;
  exported.recorder.onPage = [&](uint32_t page, bool, std::string_view) {
    for (const auto id : {exportProgressDialog::kCurrent, exportProgressDialog::kTotal})
      seen += openDialog(exportProgressDialog::kTemplate)->GetDlgItem(id)->GetWindowText() + " ";
    // Gives the dialog more than a second to refresh its numbers before page 2.
    if (page == 1) std::this_thread::sleep_for(std::chrono::milliseconds(1050));
    return 0;
  };
  must(exported.run(report.document()));
  // Two numbers for each of the two pages.
  CHECK(seen == "0 0 0 0 ");
}
