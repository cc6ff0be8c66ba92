#include "report/document/replace_report.h"

#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/kept_tables.h"
#include "report/document/reimport.h"
#include "report/document/report_tree.h"
#include "report/document/told_by_answer.h"
#include "report/needs/automation.h"

namespace vr {
namespace {

constexpr uint16_t kFirstVersionWithStorage = 5;
constexpr uint32_t kTemporaryStorage = STGM_DELETEONRELEASE | STGM_SHARE_EXCLUSIVE | STGM_READWRITE;

// Opens the file once on its own, so that a damaged one costs nothing. Then `contents` is a copy of it. One
// from before version 5 is saved as a current one: it would leave the report settings that it has no place
// for, such as a date of printing.
ErrorCode readReportFile(const std::string& path, ComPtr<IStorage>& contents) {
  const auto file = makeKept<RDReportDocument>();
  const ToldByAnswer told(*file);
  if (auto e = file->OpenDocumentFile(path, RDReportDocument::OpenToRead, /*privateCopy=*/true)) return e;
  if (auto e = QMSetOleError(StgCreateDocfile({}, kTemporaryStorage, contents))) return e;
  ComPtr<IStorage> stored;
  if (file->fileVersion.major < kFirstVersionWithStorage ||
      failed(StgOpenStorage(path, STGM_PRIORITY | STGM_SHARE_DENY_NONE | STGM_READ, stored)))
    return file->SaveEmbedding(*contents, /*sameAsLoad=*/false);
  return QMSetOleError(stored->CopyTo(*contents));
}

HRESULT fillStorage(IStorage& storage, IStorage& from) {
  std::vector<StorageStat> elements;
  HRESULT status = storage.Elements(elements);
  for (size_t i = 0; succeeded(status) && i < elements.size(); ++i)
    status = storage.DestroyElement(elements[i].name);
  return succeeded(status) ? from.CopyTo(storage) : status;
}

// All or nothing: the report's own storage may be a host's, which takes each change at once.
ErrorCode replaceStorage(RDReportDocument& report, IStorage& contents) {
  const ComPtr<IStorage> own = report.rootStorage;
  ComPtr<IStorage> before;
  if (auto e = QMSetOleError(StgCreateDocfile({}, kTemporaryStorage, before))) return e;
  report.ReleaseStorage();
  HRESULT status = own->CopyTo(*before);
  if (succeeded(status)) {
    status = fillStorage(*own, contents);
    if (failed(status)) static_cast<void>(fillStorage(*own, *before));
  }
  report.rootStorage = own;
  if (succeeded(status)) return 0;
  static_cast<void>(report.ReopenStorage());
  return QMSetOleError(status);
}

void importSubreportsAnew(RDReportDocument& report) {
  std::vector<RDReportDocument*> subreports;
  for (int32_t i = 0; i < report.GetSubreportCount(); ++i) subreports.push_back(report.GetSubreport(i));
  CheckSubreportsForReimport(subreports, ReimportMode::WhenOpened);
}

}  // namespace

ErrorCode ReplaceReport(RDReportDocument& report, const std::string& path) {
  if (report.IsSubreport()) return QMSetError(error::notSupported);
  if (report.IsSaving()) return QMSetError(error::fileInUse);
  ComPtr<IStorage> contents;
  if (auto e = guarded([&] { return readReportFile(path, contents); })) return e;
  if (!report.rootStorage)
    report.rootStorage = contents;
  else if (auto e = replaceStorage(report, *contents))
    return e;

  report.ClearHistory();
  report.DeleteContents();
  // Without a path the report reads its own storage, and does not look at the files of its subreports. Its
  // tables are those that the file has, so it is in that one's place meanwhile.
  const std::string own = report.GetPathName();
  report.QMDoc::SetPathName(path);
  const ErrorCode failure = report.OpenDocumentFile({}, RDReportDocument::OpenToEdit);
  if (!failure) KeepTablesElsewhere(report, own, DBRelativePaths::BecomeWhole);
  report.SetPathName(own, /*addToRecentFiles=*/false);
  if (failure) return failure;
  if (!report.IsEmbedded()) importSubreportsAnew(report);
  report.ApplyDocumentProperties();
  report.SetModified(true);
  QMChangeData notice;
  updateReportMembers(report, ChangeReport, notice);
  report.UpdateAllViews(nullptr, ChangeReport);
  return 0;
}

}  // namespace vr
