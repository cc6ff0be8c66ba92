// Opening and saving a report's file, and what its user is asked on the way. What stands in the file is told
// in report_records.cpp, the order of a save in framework/document/document.h.
#include <semaphore>

#include "database/definition/database_definition.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/document/final_folder.h"
#include "framework/objects/archive.h"
#include "framework/options/options_store.h"
#include "framework/print/printer.h"
#include "platform/window/message_box.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/definition/stored_design.h"
#include "report/document/document_streams.h"
#include "report/document/kept_tables.h"
#include "report/document/reimport.h"
#include "report/document/report_template.h"
#include "report/document/report_tree.h"
#include "report/document/save_scope.h"
#include "report/document/told_by_answer.h"
#include "report/fields/field_manager.h"
#include "report/fields/special_fields.h"
#include "report/needs/older_reports.h"
#include "report/saved/spill_storage.h"
#include "report/sources/data_source_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

// On as many threads; others wait for their turn. So a busy server does not load all its reports at once. No
// other number depends on this one.
constexpr int kMostOpensAtOnce = 15;

// Holds one of the 15 places from construction to destruction. The semaphore is static, so all
// threads share it, and the constructor blocks while no place is free. A copy would release a
// place that it never took, so copying is forbidden. The semaphore doesn't know its holders: a
// thread that opens a second report while it holds a permit takes a second place.
class OpenPermit {
 public:
  OpenPermit() { permits.acquire(); }
  OpenPermit(const OpenPermit&) = delete;
  ~OpenPermit() { permits.release(); }

 private:
  static inline std::counting_semaphore<kMostOpensAtOnce> permits{kMostOpensAtOnce};
};

// Any argument other than Older counts as Current, so callers need not pass a valid format.
FileFormat formatOf(intptr_t argument) {
  return argument == intptr_t(FileFormat::Older) ? FileFormat::Older : FileFormat::Current;
}

// A field that exists but stands nowhere in use counts as absent, and so does any field of a
// report without a definition.
bool usesSpecialField(const RDReportDocument& report, VRSpecialVarType type) {
  const RDReportDefinition* definition = report.GetReportDefinition();
  const RDFieldDefinition* field =
      definition ? definition->GetFieldManager().FindSpecialVarField(type) : nullptr;
  return field && field->IsUsed();
}

// Records remember the values of special fields. After a change they must ask for them again.
void clearValuesOf(RDReportDocument& top, VRSpecialVarType type) {
  // First the whole tree is searched, then all its managers are cleared or none. One subreport
  // that uses the field is enough to clear the values of the main report too.
  bool used = false;
  forEachReport(top, [&](RDReportDocument& report) { used |= usesSpecialField(report, type); });
  if (used) forEachManager(top, std::mem_fn(&DSDataSourceManager::ClearCachedRecordValues));
}

}  // namespace

// ---- Opening

ErrorCode RDReportDocument::OpenDocumentFile(const std::string& path, OpenMode mode, bool privateCopy) {
  if (IsSaving()) return QMSetError(error::fileInUse);
  const ErrorCode failure = guarded([&] {
    // Lives as long as the lambda. The place is free again before errors are reported and
    // subreports are checked for reimport, so neither keeps another thread waiting.
    const OpenPermit permit;
    // An empty path means that the host has supplied the storage. readContents and
    // DropLoadedStream ask this flag while the load runs, so it must be set before anything is
    // read, and it is taken back below on failure too.
    inHostsStorage_ = path.empty();
    const bool withoutData = mode == OpenWithoutData;
    // The importers for older reports get the first try. Their answer notOlderReport is no failure
    // but the sign to go on with the ordinary load; any other result, success included, is final.
    // With neither path nor storage there is nothing to import, and the ordinary load follows at
    // once.
    const ErrorCode e = !path.empty() ? importOlderReportFile(*this, path, withoutData)
                        : rootStorage ? importOlderReportStorage(*this, *rootStorage, withoutData)
                                      : QMSetError(error::notOlderReport);
    return e == error::notOlderReport ? QMDoc::OpenDocumentFile(path, mode, privateCopy) : e;
  });
  inHostsStorage_ = false;
  if (failure) {
    const QMErrorInfoPtr chain = QMMakeCurrentError(failure);  // whoever shows it clears it
    ReportError(failure);
    return QMSetCurrentError(chain);
  }
  // Only a main report opened from a file gets here. What the check finds doesn't change the
  // result: the report counts as opened.
  if (!IsSubreport() && !path.empty()) {
    std::vector<RDReportDocument*> subreports;
    for (int32_t i = 0; i < GetSubreportCount(); ++i) subreports.push_back(GetSubreport(i));
    CheckSubreportsForReimport(subreports, ReimportMode::WhenOpened);
  }
  return 0;
}

// The definition must be in place before it is initialised. A subreport starts without a pair of
// page areas and must also go through FinishLoading, as it would after a real load.
ErrorCode RDReportDocument::startEmpty() {
  SetReportDefinition(std::make_unique<RDReportDefinition>(this));
  if (!IsSubreport()) return definition_->Initialize();
  if (auto e = definition_->Initialize(nullptr, nullptr, /*withPagePair=*/false)) return e;
  return definition_->FinishLoading();
}

ErrorCode RDReportDocument::readContents(bool withoutData) {
  QMOleStreamFile file;
  // Only a missing stream may mean a new, empty report, and only in a host's storage. Other errors
  // of opening are passed on as they are.
  if (auto e = file.OpenStream(*rootStorage, kContents, kReadStream)) {
    if (e != error::fileNotFound) return e;
    // A file without contents is no report.
    return inHostsStorage_ ? startEmpty() : QMSetError(error::archiveBadSchema, e);
  }
  uint64_t size;
  if (auto e = file.GetLength(size)) return e;
  // Unlike a missing stream, one of length 0 gives an empty report in a file as well.
  if (!size) return startEmpty();

  {
    // The first record header is read only to tell the two kinds of contents apart. Rewind lets
    // LoadTSLV read that same header again as its own. The block ends the record stream before the
    // archive takes over the file.
    DocumentStream stream(*this, kContentsVersion, SaveFormat::Current);
    uint16_t tag, version;
    uint32_t length;
    if (auto e = stream.AttachFile(&file)) return e;
    if (auto e = stream.ReadRecordHeader(tag, version, length)) return e;
    if (auto e = stream.Rewind()) return e;
    if (tag == kDocumentTag) return LoadTSLV(stream, withoutData);
  }
  // Reading the header has moved the position, and the archive must start at byte 0.
  if (auto e = file.SeekToBegin()) return e;
  QMArchive archive(file, CArchive::load, this);
  Serialize(archive, withoutData);
  return 0;
}

// A load that fails leaves no half-read report: contents are dropped before and again after it.
// The error is taken hold of before the second drop, which could otherwise replace it, and then
// thrown to the caller.
void RDReportDocument::LoadContents(bool withoutData) {
  dropContents();
  const ErrorCode failure = guarded([&] { return readContents(withoutData); });
  if (!failure) return;
  const QMErrorInfoPtr cause = QMMakeCurrentError(failure);
  dropContents();
  cause.Throw();
}

// ---- Streams that each save writes anew

// A file takes changes only from a whole save. A host may commit its storage at any time, or have no
// transaction at all.
void RDReportDocument::DropLoadedStream(uint32_t id, std::string_view baseName) {
  // The main report answers for its subreports, since OpenDocumentFile sets the flag only on the
  // report that is being opened.
  const RDReportDocument& main = GetMainReport();
  if (main.inHostsStorage_ || main.IsEmbedded())
    ReplaceAtNextSave(id, baseName);
  else
    DestroyStream(id, baseName);
}

// The stream stays readable until writeContents destroys it in the next save to the same storage.
void RDReportDocument::ReplaceAtNextSave(uint32_t id, std::string_view baseName) {
  replacedStreams_.emplace_back(id, baseName);
}

// Returns null if the spill storage can't open a file, and then nothing is listed. Each listed
// stream is copied into the report by writeDocumentRecord. Names aren't checked for duplicates;
// FindSpillStream returns the first match.
QMFileBase* RDReportDocument::AddSpillStream(std::string name) {
  QMFileBase* file = GetSpillStorage()->Open({.inStorage = true});
  if (file) spillStreams_.push_back({std::move(name), file});
  return file;
}

QMFileBase* RDReportDocument::FindSpillStream(std::string_view name) const {
  auto found = std::ranges::find(spillStreams_, name, &SpillStream::name);
  return found == spillStreams_.end() ? nullptr : found->file;
}

// ---- One save of the tree

SaveScope* RDReportDocument::GetSaveScope() {
  SaveScope* scope = GetMainReport().saveScope_.get();
  // Null outside a save, and also once the main report's contents are written, although the save
  // may still be running.
  return scope && !scope->isWritten ? scope : nullptr;
}

// The main report can overrule the choice of every report in the tree. Its flag is set anew by
// OnSaveBegin, so the answer is meant for use during a save.
bool RDReportDocument::savesData() const {
  return saveData_ && !GetMainReport().savingWithoutData_;
}

void RDReportDocument::OnSaveBegin() {
  // SaveDocumentFile has checked the data already and says so by the flag. A save started by the
  // host hasn't passed through there.
  if (!isDataChecked_) checkDataForHost();
  saveScope_ = std::make_unique<SaveScope>();
  // The wish to save without data holds for one save and is used up here; the sources are then not
  // even asked. If a source can't be stored, the save goes on without data instead of failing.
  savingWithoutData_ = std::exchange(withoutDataOnce_, false) ||
                       forEachManager(*this, std::mem_fn(&DSDataSourceManager::CheckStorable));
}

void RDReportDocument::OnSaveEnd(bool adopted) {
  // The scope leaves the member first, so GetSaveScope returns null from here on. If the save
  // isn't adopted, the scope is destroyed unused at the end of this statement, before the reports
  // are put back.
  if (const std::unique_ptr<SaveScope> scope = std::move(saveScope_); scope && adopted) scope->adopt();
  forEachReport(*this, [&](RDReportDocument& report) {
    // Empty for a report whose contents weren't written in this save, which then has nothing to
    // put back.
    const std::optional<BeforeSave> before = std::exchange(report.beforeSave_, {});
    if (before && !adopted) {
      report.fileVersion = before->version;
      // In place, writeContents has already destroyed these streams. After a copy they still lie
      // in the report's own storage, so the next save there must find them listed.
      if (!before->inPlace) report.replacedStreams_ = before->replacedStreams;
    }
    // What is open belongs to one storage or the other; it is opened again when it is needed.
    report.closeSharedStreams();
    if (adopted && report.sources_) report.sources_->AttachStorage(report.rootStorage.get());
    // The host may give the report the storage with the copy after all, whose streams have other numbers.
    if (!adopted && preparingSave && report.sources_)
      static_cast<void>(report.sources_->ForgetSavedDataStreams());
  });
}

ErrorCode RDReportDocument::writeContents(FileFormat format) {
  // The list is emptied before writing, because writing fills it again: a stream stored now under
  // number 12 is listed during this save and destroyed by the next one in place. The former state
  // is kept for OnSaveEnd.
  beforeSave_ = {fileVersion, std::exchange(replacedStreams_, {}), sameAsLoad};
  // The storage of a copy is another one, where these numbers don't belong to the old streams.
  if (sameAsLoad)
    for (auto& [id, baseName] : beforeSave_->replacedStreams) DestroyStream(id, baseName);
  // Must precede SaveTSLV, which writes this version into the document's record.
  fileVersion = format == FileFormat::Older ? kOlderFileVersion : kCurrentFileVersion;

  QMOleStreamFile file;
  if (auto e = file.CreateStream(*rootStorage, kContents, kCreateStream)) return e;
  DocumentStream stream(*this, kContentsVersion, saveFormatOf(format));
  if (auto e = stream.AttachFile(&file)) return e;
  if (auto e = stream.Finish(SaveTSLV(stream))) return e;
  if (auto e = file.Close()) return e;
  // With this flag the commit fails if somebody else has committed changes since the storage was
  // opened, instead of overwriting them. The stream is closed first, so its errors come up before
  // the commit.
  if (HRESULT status = rootStorage->Commit(STGC_ONLYIFCURRENT); failed(status)) throw COleException(status);
  return 0;
}

void RDReportDocument::WriteContents(intptr_t argument) {
  RDReportDocument& main = GetMainReport();
  // Without a scope no save of the tree is running, so this call must begin and end one itself. A
  // subreport written as part of its main report finds the scope and leaves both to the main
  // report.
  const bool alone = !main.saveScope_;  // SaveToStorage
  if (alone) main.OnSaveBegin();
  const ErrorCode failure = guarded([&] { return writeContents(formatOf(argument)); });
  // Taken before OnSaveEnd, whose clean-up could otherwise replace the error.
  const QMErrorInfoPtr cause = QMMakeCurrentError(failure);
  // Must come before OnSaveEnd, which empties saveScope_.
  if (!IsSubreport()) saveScope_->isWritten = true;
  if (alone) main.OnSaveEnd(!failure);
  cause.Throw();
}

void RDReportDocument::ReleaseStorage() {
  // Streams and sources let go of the storage before the base class releases it. ReopenStorage
  // goes the other way: first the storage, then the sources.
  closeSharedStreams();
  if (sources_) sources_->DetachStorage();
  QMDoc::ReleaseStorage();
}

ErrorCode RDReportDocument::ReopenStorage() {
  if (auto e = QMDoc::ReopenStorage()) return e;
  if (sources_) sources_->AttachStorage(rootStorage.get());
  return 0;
}

// ---- Saving to a file

ErrorCode RDReportDocument::checkOlderFormat() {
  // A caller can switch off one check by setting the flag to false; this line switches it on again
  // for the next save.
  if (!std::exchange(warnAboutOlderFormat, true)) return 0;
  // An unchanged report that came from a file of the older version, or an earlier one, fits that
  // format already.
  if (!IsModified() && fileVersion.withoutLetter() <= kOlderFileVersion) return 0;
  return forEachReport(*this, [](RDReportDocument& report) -> ErrorCode {
    std::string reasons;
    if (!report.definition_ || CanSaveInFormat(*report.definition_, FileFormat::Older, reasons)) return 0;
    return QMGetCurrentError().code();  // CanSaveInFormat has raised the reason as an error, too.
  });
}

void RDReportDocument::tellDatabaseThePath(const std::string& path) {
  if (IsSubreport()) return;  // A subreport's tables count from the main report's file.
  forEachReport(*this, [&](RDReportDocument& report) {
    if (report.definition_) report.definition_->GetDatabaseDefinition().SetReportPath(path);
  });
}

void RDReportDocument::SetPathName(const std::string& path, bool addToRecentFiles) {
  QMDoc::SetPathName(path, addToRecentFiles);
  // Asks for the path again instead of using the argument, so the tables follow the name that the
  // base class has really set.
  tellDatabaseThePath(GetPathName());
}

ErrorCode RDReportDocument::SaveDocumentFile(const std::string& givenPath, intptr_t argument) {
  if (IsSaving()) return QMSetError(error::fileInUse);
  const std::string path = QMFullPath(givenPath);
  const bool older = formatOf(argument) == FileFormat::Older;
  const bool inPlace = path.empty() || QMComparePaths(path, GetPathName());
  // With a file A open, a save to B is a copy if remember is false: the report stays with A. If
  // remember is true, the report belongs to B afterwards. A save to A, or without a path, is never
  // a copy.
  const bool isCopy = !remember && !inPlace;
  if (auto e = older ? checkOlderFormat() : 0) {
    const QMErrorInfoPtr refusal = QMMakeCurrentError(e);  // Whoever shows it clears it.
    ReportError(e);
    return QMSetCurrentError(refusal);
  }
  // checkOlderFormat resets the flag only when it runs. Without this line, a warning switched off
  // before a save in the current format would stay off for a later one in the older format.
  warnAboutOlderFormat = true;

  bool cancel = false;
  // Nothing of the tables or paths has been touched yet, so a cancelled save has nothing to undo.
  // An answer given beforehand counts for this save only.
  if (!IsSubreport() && !savedDataPromptDone_) PrepareSavedDataForSave(cancel, older);
  savedDataPromptDone_ = false;
  if (cancel) return QMSetError(error::userCancelled);

  RDReportDocument& main = GetMainReport();
  std::function<void()> takeTablesBack;
  if (!path.empty()) {
    // The file may be written in one folder and end up in another. Table locations must suit the
    // place where it ends up, so the path is put together from the final folder and the file's
    // name.
    std::string delivered = QMFinalFolder::Of(path);
    QMAppendPathPart(delivered, fileNameOf(path));
    // Must be taken before the tables are changed, as it leads back to their present state.
    takeTablesBack = WayBackForTables(*this);
    KeepTablesElsewhere(*this, delivered, DBRelativePaths::Stay);
    tellDatabaseThePath(delivered);
  }
  // Both flags stand on the main report because the code that writes subreports asks there.
  main.savingCopy_ = isCopy;
  main.isDataChecked_ = true;
  const ErrorCode failure = guarded([&] { return QMDoc::SaveDocumentFile(path, argument); });
  const QMErrorInfoPtr cause = QMMakeCurrentError(failure);
  main.savingCopy_ = main.isDataChecked_ = withoutDataOnce_ = false;
  // In either case the report still belongs to its former file, and its tables and path must match
  // that file again.
  if (failure || isCopy) {
    if (takeTablesBack) takeTablesBack();
    tellDatabaseThePath(GetPathName());
  }
  if (failure) return QMSetCurrentError(cause);

  if (isCopy || path.empty()) return 0;
  // The name may be new, so records must not go on showing the former one.
  clearValuesOf(*this, vrSVTFilename);
  SetTitle(fileNameOf(path));
  UpdateAllViews(nullptr, ChangeTitle);
  return 0;
}

ErrorCode RDReportDocument::SaveToFile(const std::string& path, bool withData, FileFormat format) {
  if (IsSubreport()) return QMSetError(error::notSupported);
  if (IsSaving()) return QMSetError(error::fileInUse);
  // The switch to saving data is lent for this call and taken back at the end, also after a
  // failure.
  const bool onlyNow = withData && !saveData_;
  if (onlyNow) {
    const bool promptDone = savedDataPromptDone_;  // Switching the data on clears it.
    SetSaveDataWithReport(true);
    savedDataPromptDone_ = promptDone;
  }
  // Programs are not asked whether to read what is missing of the data.
  ErrorCode unread;
  // Setting the flag keeps SaveDocumentFile from preparing the data a second time, which might ask
  // the user.
  if (saveData_ && !std::exchange(savedDataPromptDone_, true)) {
    bool good = false;
    preparingSave = true;
    unread = guarded([&] { return checkDataForSave(good, format == FileFormat::Older, /*mayAsk=*/false); });
    preparingSave = false;
    // Data that can't be completed are left out and the report is still saved. The exception is
    // savedDataNotSaved, which stops the save below before anything is written.
    withoutDataOnce_ = unread || !good;
  }
  const ErrorCode failure = [&]() -> ErrorCode {
    if (unread == error::savedDataNotSaved) return unread;
    const ToldByAnswer told(*this);
    return SaveToPath(path, intptr_t(format));
  }();
  // Cleared here as well, since a save that was stopped early never reached SaveDocumentFile,
  // which would have done it.
  savedDataPromptDone_ = withoutDataOnce_ = false;
  if (onlyNow) SetSaveDataWithReport(false);
  return failure;
}

bool RDReportDocument::ClearSelectionFieldValues() {
  // Looks only at this report's own fields, unlike clearValuesOf, and one clearing serves both
  // kinds of selection.
  if (usesSpecialField(*this, vrSVTRecordSelection) || usesSpecialField(*this, vrSVTGroupSelection))
    forEachManager(*this, std::mem_fn(&DSDataSourceManager::ClearCachedRecordValues));
  return true;
}

bool RDReportDocument::ApplyDocumentProperties() {
  // Pages that are being made keep the author with which they began.
  if (!IsPrintFormatting()) clearValuesOf(*this, vrSVTFileAuthor);
  SetTitle(fileNameOf(GetPathName()));
  return true;
}

// ---- Reports of earlier versions are saved in the current one

bool RDReportDocument::isModifiedOlderReport() const {
  // The letter is left out on both sides, so a report that differs from the current version only
  // by its letter isn't older.
  return IsModified() && fileVersion.withoutLetter() < kCurrentFileVersion.withoutLetter();
}

// Returns the button pressed. Only on closing is there a Cancel, because there the user can still
// stay in the report.
int RDReportDocument::askAboutVersion(bool closing) const {
  const uint32_t ofVersion5 = closing ? textId::askSaveVersion5ReportOnClose : textId::askSaveVersion5Report;
  const uint32_t ofOthers = closing ? textId::askSaveOlderReportOnClose : textId::askSaveOlderReport;
  const std::string question =
      QMFormatMessage(fileVersion.major == 5 ? ofVersion5 : ofOthers, fileVersion.major).value_or("");
  return applicationMessageBox((HasSubstituteName() ? GetSubstituteName() : GetPathName()) + ": " + question,
                               (closing ? MB_YESNOCANCEL : MB_YESNO) | MB_ICONQUESTION);
}

ErrorCode RDReportDocument::SaveWithVersionCheck() {
  if (IsSubreport()) return GetMainReport().SaveWithVersionCheck();
  // An answer of No returns 0: nothing is saved, and the caller sees no error.
  return isModifiedOlderReport() && askAboutVersion(false) != IDYES ? 0 : DoFileSave();
}

// True means that the report may be closed. Yes allows it only if the save succeeds, No allows it
// without a save, and Cancel forbids it. For older reports this question replaces the one of the
// base class, so the user isn't asked twice.
bool RDReportDocument::SaveModifiedPrompt() {
  if (IsSaving()) return false;
  if (isModifiedOlderReport()) {
    const int answer = askAboutVersion(true);
    return answer == IDYES ? !DoFileSave() : answer != IDCANCEL;
  }
  // The flag is stored with the main report. Marking the report as modified lets the prompt below
  // offer to save it.
  if (!GetOlapFlag() && AnyReportHasOlapCubes()) {
    SetOlapFlag(true);
    SetModified(true);
  }
  return QMDoc::SaveModifiedPrompt();
}

// ---- Names

void RDReportDocument::GetFileFilter(std::string& filter, QMDWordArray& formats) const {
  const std::string extension = GetFileExtension();
  auto part = [](std::string text) {
    return text.ends_with('|') ? text : text + '|';
  };
  // Extensions come with or without the star: ".abc" and "*.abc" both give "*.abc|". Each part
  // ends in exactly one bar, even if the loaded text brought its own.
  const std::string pattern = part(extension.starts_with('*') ? extension : '*' + extension);
  filter = part(RDReportDocTemplate::GetDocString(RDReportDocTemplate::FilterName)) + pattern;
  formats = {uint32_t(FileFormat::Current)};
  // Names and formats must stay in step, since the place in the filter picks the format. If the
  // text is missing, both are left out.
  if (const std::optional<std::string> older = QMLoadString(textId::olderReportFiles)) {
    filter += part(*older) + pattern;
    formats.Add(uint32_t(FileFormat::Older));
  }
}

std::string RDReportDocument::GetDefaultSaveName(bool replace) const {
  if (HasOwnSubstituteName()) return substitute_.name;
  std::string name = QMDoc::GetDefaultSaveName(replace);
  // The export folder is only for reports that have no file yet: a name "Report1" becomes that
  // name inside the folder. An empty name stays empty, or the result would be a bare folder.
  if (!GetPathName().empty() || name.empty() || GetExportDirectory().empty()) return name;
  std::string inFolder = GetExportDirectory();
  QMAppendPathPart(inFolder, name);
  return inFolder;
}

const std::string& RDReportDocument::GetSubstituteName() const {
  return HasOwnSubstituteName() ? substitute_.name : QMDoc::GetSubstituteName();
}

bool RDReportDocument::HasSubstituteName() const {
  return HasOwnSubstituteName() || QMDoc::HasSubstituteName();
}

void RDReportDocument::ClearSubstituteName() {
  QMDoc::ClearSubstituteName();
  substitute_ = {};
}

void RDReportDocument::DeleteTemporaryFile() {
  // The name is cleared before the removal, so a second call does nothing. A file that can't be
  // removed is left behind without an error.
  if (!temporaryFile.empty()) static_cast<void>(QMRemoveFile(std::exchange(temporaryFile, {})));
}

}  // namespace vr
