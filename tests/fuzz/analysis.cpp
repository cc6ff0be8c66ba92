// A damaged analysis of saved data is refused, or read without harm: then it can run and be stored. The first
// byte of the input says which form it is: 0 the records, with a list of changes to a whole one (2 bytes
// where, 1 byte what); else one part of an older report's archive.
#define DOCTEST_CONFIG_DISABLE  // It is no test program.
#include "report/bands/cross_tab.h"
#include "support/analysed_report.h"
#include "support/damaged_report.h"
#include "support/full_report.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static BandsReport report;
  static const std::string whole = [] {
    fillReport(report);
    CrossTab& grid = addCrossTab(report);
    grid.rows.push_back(std::make_unique<RDGroupOptions>(&report.field("Customers.Country")));
    grid.columns.push_back(std::make_unique<RDGroupOptions>(&report.field("Orders.Date"), 4));
    report->RegisterGridObject(grid);
    AnalysedReport analysed(report);
    analysed.run();
    return analysed.save();
  }();
  if (!size) return 0;
  AnalysedReport analysed(report);
  if (*data) {
    QMMemFile file(std::string(data + 1, data + size));
    QMArchive archive(file, CArchive::load, &report.document());
    if (analysed->ReadArchivePart(archive, DSReportAnalysis::ArchivePart((*data - 1) % 8))) return 0;
    if (analysed->FinishArchive({}, true)) return 0;
  } else if (analysed.load(withChanges(whole, {data + 1, size - 1}))) {
    return 0;
  }
  static_cast<void>(analysed->Analyse({}));
  analysed.save();
  return 0;
}
