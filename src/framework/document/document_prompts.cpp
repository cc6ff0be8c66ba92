// What a document asks and tells its user about files.
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/base/text.h"
#include "framework/document/document.h"
#include "platform/ole/client_item.h"
#include "platform/window/file_dialog.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

// A storage tells a failure by its status, a stream or file by a code.
constexpr struct FailureText {
  // A row with code 0 is found by its status alone. `loading` and `saving` are the texts for the
  // two directions; they differ only where access was refused.
  HRESULT status;
  ErrorCode code;
  uint32_t loading, saving;
} kFailureTexts[] = {
    {STG_E_FILENOTFOUND, error::fileNotFound, textId::documentPathInvalid, textId::documentPathInvalid},
    {STG_E_PATHNOTFOUND, error::invalidDirectory, textId::documentPathInvalid, textId::documentPathInvalid},
    {STG_E_MEDIUMFULL, error::diskFull, textId::documentDiskFull, textId::documentDiskFull},
    {STG_E_ACCESSDENIED, error::accessDenied, textId::documentOpeningDenied, textId::documentSavingDenied},
    {STG_E_SHAREVIOLATION, error::fileInUse, textId::documentOpeningDenied, textId::documentSavingDenied},
    {STG_E_LOCKVIOLATION, error::fileLocked, textId::documentOpeningDenied, textId::documentSavingDenied},
    {STG_E_READFAULT, 0, textId::documentNotRead, textId::documentNotRead},
    {STG_E_WRITEFAULT, 0, textId::documentNotWritten, textId::documentNotWritten},
};

// Looks an OLE error up by its status and any other by its code. STG_E_ACCESSDENIED during a save,
// for example, gives documentSavingDenied. An OLE status outside the table shows the error's own
// message, another code the general text for loading or saving.
std::string failureText(const QMErrorInfo& failure, const std::string& fileName, bool saving) {
  const bool byStatus = failure.code() == error::oleError;
  for (const FailureText& row : kFailureTexts)
    if (byStatus ? failure.status() == row.status : failure.code() == row.code)
      return QMFormatMessage(saving ? row.saving : row.loading, fileName).value_or("");
  if (byStatus) return failure.GetMessage();
  return QMFormatMessage(saving ? textId::documentNotSaved : textId::documentNotOpened, fileName)
      .value_or("");
}

// Without any of the characters, find_first_of gives npos and the whole text is returned.
std::string upTo(std::string_view text, std::string_view characters) {
  return std::string(text.substr(0, text.find_first_of(characters)));
}

// Only S_OK from IsDirty means changed. S_FALSE, an error, or an object without IPersistStorage
// counts as unchanged.
bool hasUnsavedChanges(const COleClientItem& item) {
  auto data = ComPtr<IOleObject>(item.GetServer()).as<IPersistStorage>();
  return data && data->IsDirty() == S_OK;
}

}  // namespace

void QMDoc::ReportSaveLoadError(const std::string& path, ErrorCode code, bool saving) {
  QMErrorInfoPtr failure = QMMakeCurrentError(code);
  // A cancelled operation is no news to the user, so it shows no box.
  if (!failure || failure->HasCode(error::userCancelled)) return;
  applicationMessageBox(failureText(*failure, fileNameOf(path), saving), MB_ICONEXCLAMATION);
}

// Other calls run while a box is open; the caller still gets the whole chain.
ErrorCode QMDoc::reportFailure(const std::string& path, ErrorCode code, bool saving) {
  QMErrorInfoPtr failure = QMMakeCurrentError(code);
  ReportSaveLoadError(path, code, saving);
  return QMSetCurrentError(failure);
}

// ---- Names

std::string QMDoc::GetDefaultSaveName(bool replace) const {
  // This comes before the path, which here is that of the temporary copy and means nothing to the
  // user.
  if (HasSubstituteName()) return fileNameOf(GetSubstituteName());
  if (!path_.empty() || !replace) return path_;
  // The title ends at the first character that Windows forbids in file names: "Sales: 2nd half"
  // with the extension ".rpt" gives "Sales.rpt".
  return upTo(title_, "*?\"<>|:/\\") + GetFileExtension();
}

void QMDoc::GetFileFilter(std::string& filter, QMDWordArray& ids) const {
  // One "|" behind the pattern, as for every format. PromptForSaveName adds the second one that
  // ends the whole list, so an override must not add it.
  filter = "All Files|*.*|";
  ids = {0};
}

std::string QMDoc::PromptForSaveName(const std::string& proposed, uint32_t titleId) {
  // What is proposed is the short name that every file system takes, and the dialog no pattern. The default
  // name above is used without asking, so it tells as much of the title as a name can hold.
  constexpr size_t kLongestTitle = 8;  // bytes
  const std::string extension = GetFileExtension();
  std::string name = proposed.empty() && IsRootDocument() ? path_ : proposed;
  // The title is cut to length first and then ended at the first unwanted character. "Annual
  // Report" becomes "Annual R", then "Annual", and with ".rpt" the proposal is "Annual.rpt".
  if (name.empty()) name = upTo(cutText(title_, kLongestTitle), " .#%;*?\"<>|:/\\") + extension;
  std::string filter;
  QMDWordArray ids;
  GetFileFilter(filter, ids);
  // starts_with gives 1 or 0 as the offset, so the dialog gets "rpt" for ".rpt", and an empty
  // extension stays empty.
  CFileDialog dialog(false, extension.substr(extension.starts_with('.')), name,
                     OFN_HIDEREADONLY | OFN_PATHMUSTEXIST | OFN_OVERWRITEPROMPT, filter + "|");
  dialog.title = resourceText(titleId);
  return dialog.DoModal() == IDOK ? dialog.GetPathName() : std::string();
}

// ---- Before closing

bool QMDoc::SaveModified() {
  // True lets the closing go on. A subdocument is not asked about, since its changes also mark its
  // parents and are saved with the root.
  return !IsRootDocument() || !askToSave || SaveModifiedPrompt();
}

bool QMDoc::SaveModifiedPrompt() {
  // An embedded object can have changes that its document has not heard of, so the items of the
  // whole tree are asked first. Marking a subdocument marks its parents too, which is why the one
  // test of IsModified below is enough.
  forEachDocument([](QMDoc& document) {
    for (const COleClientItem* item : document.items())
      if (hasUnsavedChanges(*item)) document.SetModified(true);
  });
  if (!IsModified()) return true;
  std::string name = HasSubstituteName() ? GetSubstituteName() : fileNameOf(path_);
  if (name.empty()) name = title_.empty() ? resourceText(textId::untitled) : title_;
  int answer = applicationMessageBox(QMFormatMessage(textId::askSaveDocument, name).value_or(""),
                                     MB_YESNOCANCEL | MB_ICONQUESTION);
  // DoFileSave answers 0 for success. Yes with a failed save therefore gives false, like Cancel,
  // and the document stays open with its changes. No gives true and saves nothing.
  return answer == IDNO || (answer == IDYES && !DoFileSave());
}

}  // namespace vr
