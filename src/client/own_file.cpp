#include "client/own_file.h"

#include "automation/report/file_failure.h"
#include "client/Sections.h"
#include "framework/base/path.h"
#include "framework/files/file.h"
#include "platform/storage/edited_root.h"
#include "report/document/report_document.h"

namespace vr::client {
namespace {

Status save(RDReportDocument& document, const std::string& path, VRReportFileFormat format,
            OthersChanges changes) {
  const std::string before = document.GetPathName();
  if (document.rootStorage && QMComparePaths(path, before)) {
    const uint32_t flags = changes == OthersChanges::Keep ? STGC_ONLYIFCURRENT : STGC_DEFAULT;
    const HRESULT taken = StgTakeFile(*document.rootStorage, path, flags);
    if (taken == STG_E_NOTCURRENT) return taken;
    if (failed(taken)) return afterSave(path, QMSetError(QMErrorFromStgError(taken)));
  }
  // Only a save to the document's own path moves it there. Its tables are still sought beside the former one:
  // the save may have to read them first.
  document.QMDoc::SetPathName(path);
  // `false`: the records go into the file only if the report saves them anyway.
  const Status status = afterSave(path, document.SaveToFile(path, false, FileFormat(format)));
  if (status) document.SetPathName(before);
  return status;
}

}  // namespace

void SaveToOwnFile(const Report& report, const std::string& path, VRReportFileFormat format,
                   OthersChanges changes) {
  const Sections sections = report.Sections();  // They know the document.
  auto& body = dynamic_cast<ServedWrapper&>(*QMDualObject::FromUnknown(sections.get()));
  check(runServed(IReport::iid, body, Need::Idle,
                  [&] { return save(*body.document(), path, format, changes); }));
}

}  // namespace vr::client
