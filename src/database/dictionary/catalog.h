// An open dictionary or query file, and the list of those that are open.
//
// A dictionary comes from its file, or from a component that describes one kept elsewhere; a query file is a
// stream of records (dictionary/records.h). Its extension tells what a file is: ".qry" a query, ".dct" a
// dictionary of older tables, any other a dictionary of xBase tables.
#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "database/access/file_location.h"
#include "database/dictionary/document.h"
#include "database/dictionary/files/unpacked_tables.h"
#include "database/dictionary/query_view.h"
#include "database/dictionary/view.h"
#include "database/documents/field_manager.h"
#include "database/documents/source_list.h"
#include "framework/files/tlv_file.h"
#include "platform/system/thread.h"

namespace vr {

// The newest version that is read is 1.1B. A letter counts for 1.1 only.
constexpr bool isReadable(DictVersion version) {
  if (version.major == 0) return true;
  return version.major == 1 && (version.minor == 0 || (version.minor == 1 && version.letter <= 'B'));
}

// A catalog in the stored form of dictionaries. It lives as long as somebody holds it.
class DictStoredCatalog final : public QMObject, public DictCatalog {
 public:
  // ---- The open catalogs. DictCatalog::OpenFile makes these too. After a failure `catalog` is as it was.

  // Reads a catalog from records.
  static ErrorCode Create(QMTLVFile&, const std::string& path, DictSharing,
                          std::shared_ptr<DictCatalog>& catalog);
  // The thread's catalogs are shared no longer.
  static void CloseThreadCatalogs(uint32_t threadId = currentThreadId());
  static void CloseAll();  // For the end of the process: also unloads the libraries of the tables.

  // An empty catalog, which is in no list.
  DictStoredCatalog();
  ~DictStoredCatalog() override;

  // Reads a dictionary's file into this catalog. After a failure it has what it had before; after a success,
  // its former views and their fields are gone. A dictionary that is damaged, or newer, answers
  // error::dictionaryIntegrityError, and one that asks for a log-on error::filePermissionError.
  ErrorCode Reopen(const std::string& path);

  // ---- What it is

  const std::string& GetName() const { return contents_->name; }
  void SetName(std::string_view);
  const std::string& GetHelpText() const { return contents_->helpText; }
  void SetHelpText(std::string_view);
  const DBFileLocation& GetLocation() const { return contents_->location; }
  void SetLocation(DBFileLocation location) { contents_->location = std::move(location); }
  const std::string& GetMetadataConnect() const { return contents_->connectText; }
  // Folders relative to its own file are computed anew, for its tables, queries and graphics.
  void UpdateRelativeLocations();

  bool IsModified() const { return isModified_; }
  void ClearModified() { isModified_ = false; }

  // ---- The views. The master view has everything, and is not among them.

  DictView& GetMasterView() const { return *contents_->masterView; }
  bool IsMasterView(const DictDocument& view) const { return &view == contents_->masterView.get(); }
  size_t GetViewCount() const { return contents_->views.size(); }
  DictView& GetView(size_t position) const { return *contents_->views[position]; }
  DictView* FindViewByName(std::string_view) const;  // Null when there is none.
  DictView* FindViewById(uint32_t) const;
  void AddView(std::unique_ptr<DictView>);
  std::unique_ptr<DictView> RemoveView(DictView&);
  DictQueryView* FindQuery() const;  // Null for a dictionary. Also: FindDocument.
  DictFieldManager& GetFieldManager() const { return *contents_->fieldManager; }

  // In a report's copy of a dictionary that has changed since: the report's view as it is there. The report
  // moves to it when it is loaded.
  std::shared_ptr<DictDocument> changedView;

  // Deletes the table of the master view together with its physical table. Answers false when it has none.
  // Only tests call it.
  bool RemoveDictionaryTable(DictTable&);

  // ---- Records

  // With `saveUsedOnly`, views with the field mode 0 are left out. With `withData`, the data files of a query
  // are saved too.
  ErrorCode SaveToStream(QMTLVFile&, bool withData);
  // A damaged stream answers error::invalidTlvRecord, one of a newer version or for another program
  // error::dictionaryIntegrityError. `followsReference` is that of DictView::LoadFromStream.
  ErrorCode LoadFromStream(QMTLVFile&, const std::string& path, bool followsReference);

  // Tables keep rows of its file as fields and browse values. Many views may list the same long table, so
  // that a short forged file could fill the memory. More rows than any dictionary has answer
  // error::dictionaryIntegrityError.
  static constexpr size_t kMostLoadedRows = 1 << 18;
  ErrorCode CountLoadedRows(size_t);
  void ForgetLoadedRows(size_t count) { contents_->loadedRows -= count; }

  // ---- DictCatalog
  uint32_t NextId() override { return ++contents_->lastId; }
  void MarkModified() override { isModified_ = true; }
  DictVersion GetVersion() const override { return contents_->version; }
  std::string GetBaseFolder() const override;
  DBTableSourceList& GetPhysicalTables() override { return *contents_->physicalTables; }
  DictDocument* GetDocument() override;
  bool OpenFieldFiles() override;
  void CloseFiles() override;
  DictTableFile& GetTableFile(DictFile) override;
  const DictHostObject* GetDescriptionProvider() const override { return contents_->description.get(); }
  std::unique_ptr<DictTable> CreateFormulaTable(std::string_view name, std::string_view helpText) override;

 private:
  friend class DictCatalog;

  // What a load replaces. What comes later refers to what stands before it.
  struct Contents {
    void Clear();

    std::string name, helpText, connectText;
    DBFileLocation location;
    DictVersion version;
    uint32_t lastId = 0;
    size_t loadedRows = 0;
    std::unique_ptr<DictUnpackedTables> files;
    std::shared_ptr<const DictHostObject> description;
    std::unique_ptr<DBTableSourceList> physicalTables;
    std::unique_ptr<DictDictionaryView> masterView;
    std::unique_ptr<DictFieldManager> fieldManager;
    std::vector<std::unique_ptr<DictView>> views;
  };

  static bool findShared(const std::string& path, std::shared_ptr<DictCatalog>&);
  // Loads a new catalog, and adds it to the open ones if it may be shared.
  template <class Load>
  static ErrorCode make(std::shared_ptr<DictCatalog>&, DictSharing, Load);
  // Lets `load` fill new contents. After a failure the old ones are back.
  ErrorCode replaceContents(const std::string& path, const std::function<ErrorCode()>& load);
  ErrorCode start(const DictVersion&);  // An unreadable version answers error::dictionaryIntegrityError.

  ErrorCode loadFromFiles(const std::string& path);
  ErrorCode readHeader(DictUnpackedTable&, size_t& viewCount);
  ErrorCode loadViews(size_t count);
  // A dictionary that asks for a log-on is refused, and so is one whose entries cannot be read.
  ErrorCode checkSecurity();

  ErrorCode openMetadataAt(const std::string& connectText, const std::string& place);
  ErrorCode loadFromMetadata(std::string_view viewName);

  void transferHead(RecordRun&, DictVersion&, uint16_t& viewCount);
  ErrorCode saveQueryParts(QMTLVFile&, DictQueryView&);
  ErrorCode loadFromRecords(QMTLVFile&, bool followsReference);
  ErrorCode loadNextView(QMTLVFile&, bool& followsReference);
  ErrorCode loadQueryParts(QMTLVFile&, DictQueryView&);
  ErrorCode compileFormulas();

  const uint32_t threadId_ = currentThreadId();
  bool isModified_ = false;
  int fieldFileUsers_ = 0;
  bool fieldFilesAreOpen_ = false;
  std::unique_ptr<Contents> contents_;
};

}  // namespace vr
