/*
 * Marks clipboard data with the report they were copied from, and tells later whether that was a
 * given report. Copying builds a HomeReport and writes it as a block of its own; the check reads
 * the block back and compares it with a HomeReport made afresh. Both directions go through
 * Transfer, so they cannot disagree on the layout.
 */
#include "report/objects/home_report.h"

#include <random>

#include "framework/files/memory_file.h"
#include "framework/objects/record_form.h"
#include "platform/ole/ole.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/needs/charts.h"

namespace vr {
namespace {

ClipFormat homeClipboardFormat() {
  return RegisterClipboardFormat("Vantrel Reports Home Report");
}

}  // namespace

// Without a report the name stays empty and the number 0. A subreport gets its own name behind the
// path of the main report, as all subreports share that path.
HomeReport::HomeReport(const RDReportDocument* report) {
  // GetReportNumber counts within this process. The random number keeps the reports of two processes apart.
  static const uint64_t kProcess = std::random_device()() | uint64_t(std::random_device()()) << 32;
  if (!report) return;
  number = kProcess + GetReportNumber(*report);
  name = report->GetMainReport().GetPathName();
  if (report->IsSubreport() && !name.empty()) name += " + " + report->GetReportName();
}

// Either match is enough. Empty names are not compared, or any two unsaved reports would count as
// the same.
bool HomeReport::IsSameAs(const HomeReport& other) const {
  return number == other.number || (!name.empty() && name == other.name);
}

// Stores or loads, as the archive was opened. The number travels as two halves, the low one first:
// 0x0000000500000007 goes as 7, then 5. When storing, putting them together again changes nothing.
ErrorCode HomeReport::Transfer(QMArchive& archive) {
  FieldSink sink(archive);
  if (auto e = sink.Text(name)) return e;
  uint32_t low = uint32_t(number), high = uint32_t(number >> 32);
  if (auto e = TransferValue(sink, low, As::DWord)) return e;
  if (auto e = TransferValue(sink, high, As::DWord)) return e;
  number = low | uint64_t(high) << 32;
  return 0;
}

ErrorCode offerHomeReport(COleDataSource& source, const RDReportDefinition* report) {
  return guarded([&]() -> ErrorCode {
    QMMemFile file;
    QMArchive archive(file, CArchive::store, nullptr, true);
    if (auto e = HomeReport(report ? report->GetDocument() : nullptr).Transfer(archive)) return e;
    if (auto e = archive.Close()) return e;
    source.CacheGlobalData(homeClipboardFormat(), file.Detach());
    return 0;
  });
}

// Answers nothing if the block is absent or cannot be read, so that each caller picks its own
// answer for that case.
static std::optional<bool> isFrom(const DataObject& data, const RDReportDefinition& report) {
  const std::optional<std::string> block = data.data(homeClipboardFormat());
  if (!block) return {};
  HomeReport home;
  const ErrorCode unread = guarded([&] {
    QMMemFile file(*block);
    QMArchive archive(file, CArchive::load, nullptr, true);
    return home.Transfer(archive);
  });
  if (unread) return {};
  return home.IsSameAs(HomeReport(report.GetDocument()));
}

bool comeFrom(const DataObject& data, const RDReportDefinition& report) {
  return isFrom(data, report).value_or(false);
}

bool comeFromOther(const DataObject& data, const RDReportDefinition& report) {
  // An unknown origin counts as this report here, and so gives false, just as it does in comeFrom.
  return !isFrom(data, report).value_or(true);
}

}  // namespace vr
