// The document behind a report file, a compound file:
//
//   Contents                    what the document itself writes
//   \5SummaryInformation        of the root document
//   NAME 7l                     numbered streams, by base name and id: see OpenStreamFile
//   Subdocument 3               a document in the document, with all of this but the summary
//   Embedding 2                 an object of another program
//
// A save never leaves half a file: it is written beside the old one, which it then replaces in one step,
// together with the storages of all subdocuments.
#pragma once
#include <string>

#include "framework/com_object.h"
#include "framework/date.h"
#include "framework/document_base.h"
#include "framework/error.h"
#include "framework/file.h"

namespace vr {

class QMChangeData;
class QMCommand;
class SummaryInfo;

// Shows a document. While it is added, it keeps the document.
class QMView {
 public:
  virtual void OnUpdate(QMView* sender, int32_t hint, QMChangeData*) = 0;
  virtual bool Close() = 0;            // false: it refuses
  virtual void OnDocumentClosing() {}  // the document goes in any case

 protected:
  ~QMView() = default;
};
// Takes a document's error reports.
class QMErrorSink {
 public:
  virtual void OnErrorQuery(ErrorCode, bool& cancel) = 0;
  virtual void OnError(ErrorCode) = 0;

 protected:
  ~QMErrorSink() = default;
};

class QMDoc : public QMDocBase {
 public:
  enum OpenMode {
    OpenToEdit = 1,
    OpenToRead,
    OpenLocked,  // others may not write
    OpenWithoutData
  };

  QMDoc();
  QMDoc(QMDoc& parent, uint32_t number);  // 0: the next free one. The parent owns it
  ~QMDoc() override;

  // ---- Opening
  virtual bool OnNewDocument();
  // privateCopy: the file is free at once, and only an explicit save writes it. Without a path: the attached
  // storage.
  virtual ErrorCode OpenDocumentFile(const std::string& path, OpenMode, bool privateCopy = false);
  // The same; then links that are to be updated are offered for it.
  ErrorCode OpenDocumentEx(const std::string& path, OpenMode, bool privateCopy = false);
  bool IsReadOnly() const;

  // ---- A host's storage
  virtual ErrorCode OnNewEmbedding(ComPtr<IStorage>);
  ErrorCode OnOpenEmbedding(ComPtr<IStorage>);
  ErrorCode SaveEmbedding(IStorage&, bool sameAsLoad);
  ErrorCode SaveCompleted(ComPtr<IStorage>);  // null: it stays

  // ---- Saving. `argument` reaches WriteContents.
  virtual ErrorCode SaveDocumentFile(const std::string& path, intptr_t argument = 0);  // empty: where it is
  // For clients: another path gets a copy.
  ErrorCode SaveToPath(const std::string& path, intptr_t argument = 0);
  // replace: the document moves there.
  virtual ErrorCode DoSaveEx(const std::string& path, bool replace, intptr_t argument = 0);
  virtual ErrorCode DoFileSave();
  std::string PromptForSaveName(const std::string& proposed, uint32_t titleId);  // empty: cancelled
  virtual std::string GetDefaultSaveName(bool replace) const;
  virtual void GetFileFilter(std::string& filter, QMDWordArray& ids) const;
  virtual void ReleaseStorage();  // of subdocuments and items first
  virtual ErrorCode ReopenStorage();

  // ---- Closing
  virtual void OnCloseDocument();
  virtual bool SaveModified();  // false: the user cancelled
  virtual bool SaveModifiedPrompt();
  void AddHold() { Keep(); }  // for tools that work on a document without a view
  void DropHold() { LetGo(); }

  // ---- Its own data
  virtual void LoadContents(bool withoutData) {}  // throws
  virtual void WriteContents(intptr_t argument);  // throws
  virtual bool InitNewContents() { return true; }
  virtual void DeleteContents() {}
  void Serialize(CArchive&) override;
  virtual ErrorCode SerializeEx(QMArchive&, intptr_t argument = 0);  // the header: dates, ids, subdocuments
  virtual ErrorCode SaveTSLV(QMTSLVStream&);
  ErrorCode LoadTSLV(QMTSLVStream&);

  // ---- Subdocuments
  QMDoc* GetParentDocument() const { return static_cast<QMDoc*>(QMDocBase::GetParentDocument()); }
  QMDoc& GetRootDocument() { return static_cast<QMDoc&>(QMDocBase::GetRootDocument()); }
  uint32_t GetSubdocumentNumber() const { return number_; }
  const std::vector<Kept<QMDoc>>& GetSubdocuments() const { return subdocuments_; }
  QMDoc* CreateSubdocument();  // with a storage of its own; null: see ReportError. Also: OpenSubdocument
  QMDoc* FindSubdocument(uint32_t number) const;
  bool CloseSubdocument(QMDoc&);  // lives on, empty, while a client holds it
  bool DestroySubdocument(QMDoc&);
  ErrorCode LoadSubdocuments(bool withoutData);
  ErrorCode SaveSubdocuments(intptr_t argument);
  virtual void DiscardContents();

  // ---- Changes. The root document keeps the commands of all.
  virtual void SetModified(bool modified, bool keepDate = false);
  bool IsModified() const { return modified_; }
  void SetModifiedFlag(bool modified = true) override { SetModified(modified); }
  ErrorCode SubmitCommand(std::unique_ptr<QMCommand>);  // also: ExecuteCommand
  ErrorCode Undo();
  ErrorCode Redo();
  bool GetUndoName(std::string&) const;
  bool GetRedoName(std::string&) const;
  int GetUndoNames(QMStringArray&) const;  // the latest first
  int GetRedoNames(QMStringArray&) const;
  void ClearHistory();
  void TruncateRedo();  // also: DiscardRedo
  virtual void UpdateAllViews(QMView* sender, int32_t hint = 0, QMChangeData* = nullptr);
  virtual void UpdateSubdocumentViews(QMView* sender, int32_t hint = 0, QMChangeData* = nullptr);
  void AddView(QMView&);
  void RemoveView(QMView&);  // the document may go with its last view
  bool CloseAllViews();      // false: one refuses

  // ---- Errors. False: nobody took the report.
  virtual bool ReportError(ErrorCode);
  virtual bool ReportErrorQuery(ErrorCode, bool& cancel);
  void SetErrorSink(QMErrorSink* s) { errorSink_ = s; }
  void ClearErrorSink(QMErrorSink* s) {
    if (errorSink_ == s) errorSink_ = nullptr;
  }

  std::string GetPathName() const override { return path_; }
  virtual void SetPathName(const std::string&, bool addToRecentFiles = true);
  const std::string& GetTitle() const { return title_; }
  virtual void SetTitle(std::string title) { title_ = std::move(title); }
  // The file is a temporary copy, which goes with the document; this is the name that people know.
  virtual const std::string& GetSubstituteName() const { return substituteName_; }
  bool HasSubstituteName() const { return !GetSubstituteName().empty(); }
  virtual void ClearSubstituteName();
  SummaryInfo* GetSummaryInfo();  // the root document's
  std::string GetSummaryTitle();
  std::string GetSummaryComments();
  virtual bool IsFeatureSupported(uint16_t feature) const { return feature == 257; }
  virtual bool SetSavePreview(bool on) { return savePreview = on, true; }

  // For the document above.
  virtual void ExtensionHookA() {}
  virtual void ExtensionHookB() {}
  virtual bool ExtensionHookC() { return true; }

  DateTime modificationDate;
  bool savePreview = false;
  bool askToSave = true;                // when a changed root document is closed
  bool notificationsSuspended = false;  // UpdateAllViews does nothing

 protected:
  virtual Kept<QMDoc> CreateSubdocumentObject(uint32_t number);
  virtual void ReportSaveLoadError(const std::string& path, ErrorCode, bool saving);  // to the user
  virtual std::string GetFileExtension() const { return {}; }                         // ".rpt"

 private:
  uint32_t number_ = 0, nextNumber_ = 1;
  std::vector<Kept<QMDoc>> subdocuments_;
  std::string path_, title_, substituteName_;
  bool modified_ = false, embedded_ = false, linksUpdated_ = false;
  std::unique_ptr<SummaryInfo> summary_;
  QMPtrArray<QMView> views_;
  QMErrorSink* errorSink_ = nullptr;
  QMOwnerArray<QMCommand> commands_;
  int32_t currentCommand_ = -1;  // the last that is done; -1: none
};

}  // namespace vr
