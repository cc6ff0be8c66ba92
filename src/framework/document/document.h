// The document behind a report file, a compound file:
//
//   Contents                    what the document itself writes
//   \5SummaryInformation        of the root document
//   NAME 7l                     numbered streams, by base name and id: see OpenStreamFile
//   Subdocument 3               a document in the document, with all of this but the summary
//   Embedding 2                 an object of another program
//
// A save never leaves half a file. The whole tree is written into a new storage, which then takes the file's
// place in one step. Only then do the documents change to their new storages, all together:
//
//   OnSaveBegin      of the root
//   WriteContents    rootStorage is the new one meanwhile; the old one stays readable. Commit as usual.
//   the new file takes its place, the last thing that can fail
//   OnSaveEnd        of the root
//
// Make a document with makeKept. All calls on one tree come from one thread at a time.
#pragma once
#include <functional>
#include <string>

#include "framework/base/date.h"
#include "framework/base/error.h"
#include "framework/files/file.h"
#include "framework/objects/com_object.h"
#include "framework/objects/document_base.h"

namespace vr {

class FieldSink;
class QMChangeData;
class QMCommand;
class QMOleItem;
class SummaryInfo;

// Shows a document. While it is added, it keeps the document.
class QMView {
 public:
  virtual void OnUpdate(QMView* sender, int32_t hint, QMChangeData*) = 0;
  virtual bool Close() = 0;            // Answers false if the view refuses.
  virtual void OnDocumentClosing() {}  // the document goes in any case
  virtual bool CanActivate(QMOleItem&) { return true; }

 protected:
  ~QMView() = default;
};
// Takes a document's error reports. OnErrorQuery may also cancel what has failed, but nothing here asks
// (ReportErrorQuery).
class QMErrorSink {
 public:
  virtual void OnErrorQuery(ErrorCode, bool& cancel) = 0;
  virtual void OnError(ErrorCode) = 0;

 protected:
  ~QMErrorSink() = default;
};

// What a change does to the document's date of modification.
enum class ModificationDate { Renew, Keep };

class QMDoc : public QMDocBase {
 public:
  enum OpenMode {
    OpenToEdit = 1,  // falls back to reading if the file cannot be had for writing
    OpenToRead,
    OpenLocked,  // to read; others may not write
    OpenWithoutData
  };
  static constexpr std::string_view kContents = "Contents";
  static constexpr uint32_t kEditMode = STGM_TRANSACTED | STGM_SHARE_DENY_WRITE | STGM_READWRITE;
  static constexpr uint32_t kSubdocumentMode = STGM_TRANSACTED | STGM_SHARE_EXCLUSIVE | STGM_READWRITE;

  QMDoc();
  // For CreateSubdocumentObject, whose caller gives it to the parent. Number 0 takes the next free one.
  QMDoc(QMDoc& parent, uint32_t number);
  ~QMDoc() override;

  // ---- Opening
  virtual bool OnNewDocument();  // Makes an empty document. False: that has failed.
  virtual bool OnOpenDocument(const std::string& path) { return !OpenDocumentFile(path, OpenToEdit); }
  // With `privateCopy`, in the modes that read, the file is free at once, and only an explicit save writes
  // it. Without a path it opens the attached storage, and shows nothing when that fails.
  virtual ErrorCode OpenDocumentFile(const std::string& path, OpenMode, bool privateCopy = false);
  // Like OpenDocumentFile; then it offers to update the links that ask for it.
  ErrorCode OpenDocumentEx(const std::string& path, OpenMode, bool privateCopy = false);
  void UpdateLinksOnce();
  bool IsReadOnly() const;

  // ---- A host's storage
  virtual ErrorCode OnNewEmbedding(ComPtr<IStorage>);
  ErrorCode OnOpenEmbedding(ComPtr<IStorage>);
  // After success the caller ends the save with SaveCompleted.
  ErrorCode SaveEmbedding(IStorage&, bool sameAsLoad);
  ErrorCode SaveCompleted(ComPtr<IStorage>);  // With null the document stays in its storage.
  bool IsEmbedded() const { return embedded_; }
  virtual void ReleaseStorage();      // Releases those of subdocuments and items first.
  virtual ErrorCode ReopenStorage();  // Saving needs neither this nor ReleaseStorage.

  // ---- Saving. `argument` reaches WriteContents. A subdocument saves only copies of itself to files.
  // The document lives in that file afterwards, unless `remember` is cleared. Without a path it is saved into
  // its storage.
  virtual ErrorCode SaveDocumentFile(const std::string& path, intptr_t argument = 0);
  // For clients: another path gets a copy. A failure is error::fileInUse, with its cause below.
  ErrorCode SaveToPath(const std::string& path, intptr_t argument = 0);
  // With `replace` the document moves to the path. Nobody is asked for a missing path: that fails.
  virtual ErrorCode DoSaveEx(const std::string& path, bool replace, intptr_t argument = 0);
  ErrorCode DoSave(const std::string& path, bool replace) { return DoSaveEx(path, replace); }
  virtual ErrorCode DoFileSave();
  // True while any document of the tree is saved. It takes no commands and does not close meanwhile.
  bool IsSaving() const {
    return GetRootDocument().save_ == Save::Writing || GetRootDocument().preparingSave;
  }
  // Answers an empty name if the user cancels. Without a proposal it offers the path, or else up to 8 bytes
  // of the title. Nothing here calls it; a test holds that form of the name.
  std::string PromptForSaveName(const std::string& proposed, uint32_t titleId);
  // The name that a save proposes: the substitute name, or else the path. A document without a path that
  // moves to the new file (`replace`) has one made of its whole title, and any other an empty one.
  virtual std::string GetDefaultSaveName(bool replace) const;
  // The filter for the file dialog has a name and a pattern for each format, each with "|" behind it; `ids`
  // gets the formats' own numbers.
  virtual void GetFileFilter(std::string& filter, QMDWordArray& ids) const;

  // ---- Closing
  // Closes a root document that is not being saved. It may be deleted with its views.
  virtual void OnCloseDocument();
  // Asks by SaveModifiedPrompt, but only for a root document with `askToSave`.
  virtual bool SaveModified();
  // Asks about changes, and saves them if the user wants that. False: the user cancelled, or the save failed.
  virtual bool SaveModifiedPrompt();
  void AddHold();  // for tools that work on a document without a view
  void DropHold();

  // ---- The user's commands, which go to the root and are always enabled
  ErrorCode OnFileSave() { return GetRootDocument().DoFileSave(); }
  ErrorCode OnFileSaveAs() { return GetRootDocument().DoSave({}, true); }
  void OnFileClose();

  // ---- The document's own data. Those without a result throw.
  virtual void LoadContents(bool withoutData) {}
  virtual void WriteContents(intptr_t argument);  // The base writes "Contents" as an archive.
  void LoadFromStorage();                         // Reads what the base's WriteContents wrote.
  void SaveToStorage() { WriteContents(0); }
  virtual bool InitNewContents() { return true; }
  virtual void DeleteContents() {}  // before a new start, after a failed load, on closing
  void Serialize(CArchive&) override;
  void Serialize(QMArchive&, intptr_t argument);  // SerializeEx, then the items
  // The header: dates, ids, subdocuments. In an archive they are saved and loaded with it; an argument other
  // than 0 then leaves out their data in loading. With records, call SaveSubdocuments and LoadSubdocuments
  // afterwards.
  virtual ErrorCode SerializeEx(QMArchive&, intptr_t argument = 0);
  virtual ErrorCode SaveTSLV(QMTSLVStream&);
  ErrorCode LoadTSLV(QMTSLVStream&);

  // ---- Subdocuments
  QMDoc* GetParentDocument() const { return static_cast<QMDoc*>(QMDocBase::GetParentDocument()); }
  QMDoc& GetRootDocument() { return static_cast<QMDoc&>(QMDocBase::GetRootDocument()); }
  const QMDoc& GetRootDocument() const { return static_cast<const QMDoc&>(QMDocBase::GetRootDocument()); }
  uint32_t GetSubdocumentNumber() const { return number_; }
  std::string GetSubdocumentStorageName() const { return "Subdocument " + std::to_string(number_); }
  const std::vector<Kept<QMDoc>>& GetSubdocuments() const { return subdocuments_; }
  // The subdocument gets a storage of its own. Answers null after ReportError. Also called OpenSubdocument.
  QMDoc* CreateSubdocument();
  QMDoc* FindSubdocument(uint32_t number) const;
  bool CloseSubdocument(QMDoc&);    // The subdocument lives on, empty, while a client holds it.
  bool DestroySubdocument(QMDoc&);  // Destroys its storage too. Also called DeleteSubdocument.
  ErrorCode LoadSubdocuments(bool withoutData);
  ErrorCode SaveSubdocuments(intptr_t argument);  // Call it from within WriteContents.
  // Called for every subdocument that is closed, also with its parent. The document may be gone afterwards.
  virtual void DiscardContents();

  // ---- Changes. A changed subdocument changes its parent. The root document keeps the commands of all.
  virtual void SetModified(bool modified, ModificationDate = ModificationDate::Renew);
  bool IsModified() const { return modified_; }
  void SetModifiedFlag(bool modified = true) override { SetModified(modified); }
  ErrorCode SubmitCommand(std::unique_ptr<QMCommand>);  // Also called ExecuteCommand.
  ErrorCode Undo();
  ErrorCode Redo();
  bool GetUndoName(std::string&) const;    // Also called CanUndo.
  bool GetRedoName(std::string&) const;    // Also called CanRedo.
  int GetUndoNames(QMStringArray&) const;  // the latest first
  int GetRedoNames(QMStringArray&) const;
  void ClearHistory();
  void TruncateRedo();  // Also called DiscardRedo.

  // ---- Views
  // Tells all views but the sender. Those of the parent hear of it by a QMSubdocumentChange (history.h).
  virtual void UpdateAllViews(QMView* sender, int32_t hint = 0, QMChangeData* = nullptr);
  // Tells the views of the documents directly below this one, and no others, even while notifications are
  // suspended.
  virtual void UpdateSubdocumentViews(QMView* sender, int32_t hint = 0, QMChangeData* = nullptr);
  const QMPtrArray<QMView>& GetViews() const { return views_; }
  void AddView(QMView&);
  void RemoveView(QMView&);         // the document may go with its last view
  bool CloseAllViews();             // Answers false if a view refuses.
  void OnShowViews(bool visible);   // With true it calls UpdateLinksOnce.
  void PreCloseFrame(CWnd& frame);  // closes the items that are active in it

  // ---- Errors. False: nobody took the report.
  virtual bool ReportError(ErrorCode);
  virtual bool ReportErrorQuery(ErrorCode, bool& cancel);
  void SetErrorSink(QMErrorSink* s) { errorSink_ = s; }
  void ClearErrorSink(QMErrorSink* s) {
    if (errorSink_ == s) errorSink_ = nullptr;
  }

  std::string GetPathName() const override { return path_; }
  // Sets the title too. No document here keeps a list of recent files.
  virtual void SetPathName(const std::string&, bool addToRecentFiles = true);
  const std::string& GetTitle() const { return title_; }
  virtual void SetTitle(std::string title) { title_ = std::move(title); }
  // The file is a temporary copy, which goes with the document; this is the name that people know.
  virtual const std::string& GetSubstituteName() const { return substituteName_; }
  virtual bool HasSubstituteName() const { return !GetSubstituteName().empty(); }
  void SetSubstituteName(std::string name) { substituteName_ = std::move(name); }
  virtual void ClearSubstituteName();
  // Null before it is created or opened. A subdocument that was not opened from a file has its parent's.
  SummaryInfo* GetSummaryInfo();
  std::string GetSummaryTitle();
  std::string GetSummaryComments();
  virtual bool SetSavePreview(bool on) {  // Always answers true.
    savePreview = on;
    return true;
  }

  // Hooks for derived documents to override. Nothing in this system calls them.
  virtual void ExtensionHookA() {}
  virtual void ExtensionHookB() {}
  virtual bool ExtensionHookC() { return true; }

  DateTime modificationDate;  // Also called GetStampDate and GetStampTime.
  bool savePreview = false;
  bool askToSave = true;                // when a changed root document is closed
  bool notificationsSuspended = false;  // While it is set, UpdateAllViews does nothing.

 protected:
  virtual Kept<QMDoc> CreateSubdocumentObject(uint32_t number);
  bool StartNewDocument();  // OnNewDocument without InitNewContents
  // The root hears both once for each save of its tree; neither may fail. If `adopted`, all documents live in
  // what was written, and rootStorage is that. Else they are where they were: after a failure, or a copy.
  // What was opened in the storages that are left stays readable until OnSaveEnd returns, except after a
  // host's save.
  virtual void OnSaveBegin() {}
  virtual void OnSaveEnd(bool adopted) {}
  // A save to the temporary copy's own path is meant for what the substitute name stands for.
  virtual ErrorCode SaveToSubstitute(intptr_t argument);
  // Shows the error to the user.
  virtual void ReportSaveLoadError(const std::string& path, ErrorCode, bool saving);
  virtual std::string GetFileExtension() const { return {}; }  // ".rpt"

  bool preparingSave = false;  // Set in the root while it gathers what it is about to save.

 private:
  enum class Save : uint8_t { None, Writing, InHostsStorage, ElsewhereForHost };

  template <class F>
  void forEachDocument(F&& f) {  // this one, then all below it
    f(*this);
    for (size_t i = 0; i < subdocuments_.size(); ++i) subdocuments_[i]->forEachDocument(f);
  }
  QMDoc* addSubdocument(uint32_t number);
  Kept<QMDoc> takeSubdocument(QMDoc&);
  Kept<QMDoc> keepMeanwhile();  // Call it only while somebody keeps the document.
  void dropContents();
  size_t shutDown();
  void tellViews(QMView* sender, int32_t hint, QMChangeData*);
  void renewSummary();
  ErrorCode transferHeader(FieldSink&);

  void attach(ComPtr<IStorage>);
  ErrorCode load(const std::function<HRESULT()>& openStorage, bool withoutData);
  ErrorCode loadSubdocument(bool withoutData);
  HRESULT openInParent();
  HRESULT createInParent(ComPtr<IStorage>& out) const;
  ErrorCode reportFailure(const std::string& path, ErrorCode, bool saving);  // answers the code

  ErrorCode beginSave();
  ErrorCode writeInto(ComPtr<IStorage>, intptr_t argument);
  ErrorCode saveSubdocument(intptr_t argument);
  ErrorCode writeFile(const std::string& path, intptr_t argument);
  bool isOwnFile(const std::string& path) const;
  ErrorCode saveCore(const std::string& path, intptr_t argument);
  void endSave(bool adopt);
  void endHostsSave();
  void setAllUnmodified();

  std::shared_ptr<QMCommand> commandAt(size_t) const;
  void keepCommands(size_t count);

  uint32_t number_ = 0, nextNumber_ = 1;
  std::vector<Kept<QMDoc>> subdocuments_;
  std::string path_, title_, substituteName_;
  bool modified_ = false, embedded_ = false, linksUpdated_ = false;
  std::unique_ptr<SummaryInfo> summary_;
  QMPtrArray<QMView> views_;
  QMErrorSink* errorSink_ = nullptr;
  std::vector<std::shared_ptr<QMCommand>> commands_;  // shared with whoever runs one: it may end the history
  size_t doneCommands_ = 0;                           // those behind them are undone
  Save save_ = Save::None;                            // Used only in the root.
  ComPtr<IStorage> nextStorage_;                      // written, but the save has not ended
};

}  // namespace vr
