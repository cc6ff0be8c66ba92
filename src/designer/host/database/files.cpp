// Saving a report, and what its file tells without opening it.
#include "automation/report/file_failure.h"
#include "designer/host/report_design.h"
#include "framework/app/message.h"
#include "framework/choosers/preview_file_dialog.h"
#include "platform/print/job_name.h"
#include "platform/window/message_box.h"
#include "platform/window/wait_cursor.h"
#include "report/definition/report_definition.h"
#include "report/document/kept_tables.h"
#include "text_ids.h"

namespace vr {
Result<ComPtr<IUnknown>> ReportDesign::getReportInfoStream() const {
  IStorage* storage = object().rootStorage.get();
  ComPtr<IStream> stream;
  // A report without a root storage counts as a file that was not found, and takes the same way
  // out as a stream that cannot be opened.
  const HRESULT h = storage ? storage->OpenStream("ReportInfo", STGM_READ | STGM_SHARE_EXCLUSIVE, stream)
                            : STG_E_FILENOTFOUND;
  if (failed(h)) return QMSetError(QMErrorFromStgError(h));
  return ComPtr<IUnknown>(stream.get());
}

// Saves a copy. The report stays where it is.
Status ReportDesign::doSaveCopyAs(IUnknown* target) {
  ComPtr<IStorage> storage;
  if (!target) return E_INVALIDARG;
  // A target that is no storage is refused here with the code of its own answer, before anything
  // is written.
  if (const HRESULT h = target->QueryInterface(IStorage::iid, storage.outVoid()); failed(h)) return h;
  if (auto e = SaveForHost(object(), *storage, /*sameAsLoad=*/false)) return e;
  // The null storage ends the save without giving the report another one to work in.
  return object().SaveCompleted(nullptr);
}

// Saves a copy, unless the user chooses the report's own file.
Status ReportDesign::SaveAs(Ready) {
  const std::string path = object().GetPathName();
  const std::string proposed = path.empty() ? FileNameOfJob(object().GetTitle()) + ".rpt" : path;
  QMPreviewFileDialog dialog(/*open=*/false, "rpt", proposed,
                             OFN_OVERWRITEPROMPT | OFN_HIDEREADONLY | OFN_PATHMUSTEXIST,
                             resourceText(textId::saveReportFilter), nullptr);
  dialog.title = resourceText(textId::saveAs);
  if (dialog.DoModal() != IDOK) return {};
  // Something may have begun while the dialog was open, so readiness is tested again before the
  // file is written.
  requireReady();
  // Filters count from 1: the first saves in the current format, and index 2 gives the older one.
  const FileFormat format = dialog.filterIndex == 1 ? FileFormat::Current : FileFormat::Older;
  const std::string copy = dialog.GetPathName();
  // The wait cursor ends with the lambda, before a message box can open.
  const ErrorCode failure = [&] {
    const CWaitCursor waiting;
    return object().SaveToFile(copy, /*withData=*/false, format);
  }();
  if (!failure) return {};
  const FileFailure told = failureToSave(copy, failure);
  applicationMessageBox(told.message, MB_ICONEXCLAMATION);
  return told.Raise(IDReport::iid);
}

}  // namespace vr
