#include "automation/report/file_failure.h"

#include <algorithm>

#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/files/file.h"
#include "framework/objects/automation_error.h"
#include "model/IReport.h"
#include "text_ids.h"

namespace vr {
namespace {

std::string aboutFile(uint32_t text, const std::string& path, const std::string& reason) {
  const std::string name = fileNameOf(path);
  return name.empty() ? reason : formatMessage(text, {name, reason}).value_or(reason);
}

// Failures that befall a file as a whole, and whose texts a client gets. All others say what was expected of
// the content: for these the client reads that the file is no valid report.
constexpr ErrorCode kTellingErrors[] = {
    error::fileNotFound, error::invalidDirectory,  error::tooManyOpenFiles, error::accessDenied,
    error::fileInUse,    error::fileLocked,        error::diskFull,         error::hardwareError,
    error::memoryFull,   error::unsupportedVersion};

}  // namespace

FileFailure failureToOpen(const std::string& path, ErrorCode failure) {
  const ErrorCode root = QMMakeCurrentError(failure)->GetRootCode();
  const bool tells = std::ranges::count(kTellingErrors, root) > 0;
  return {root, aboutFile(textId::reportFileNotOpened, path,
                          resourceText(tells ? root.value : error::invalidTlvRecord.value))};
}

FileFailure failureToSave(const std::string& path, ErrorCode failure) {
  QMErrorInfoPtr chain = QMMakeCurrentError(failure);
  // oleError stands for a failure of the storage, whose own status tells more: "Disk full."
  for (const QMErrorInfo* cause = chain.get(); cause; cause = cause->cause().get())
    if (cause->code() == error::oleError) {
      chain = QMErrorInfo::Create(QMErrorFromStgError(cause->status()));
      break;
    }
  FileFailure told;
  told.code = chain.GetDescribedMessage(told.message);
  told.message = aboutFile(textId::reportFileNotSaved, path, told.message);
  return told;
}

HRESULT FileFailure::Raise(const GUID& ofInterface) const {
  return SetAutomationError(ofInterface, code, message);
}

Status afterSave(const std::string& path, ErrorCode failure) {
  return failure ? Status(failureToSave(path, failure).Raise(IReport::iid)) : Status();
}

}  // namespace vr
