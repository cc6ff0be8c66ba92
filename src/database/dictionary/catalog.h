// An open dictionary or query file, and the list of those that are open.
//
// A dictionary comes from its file, or from a component that describes one kept elsewhere; a query file is a
// stream of records (SaveToStream). Its extension tells what a file is: ".qry" a query, ".dct" a
// dictionary of older tables, any other a dictionary of xBase tables.
#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "database/access/file_location.h"
#include "database/dictionary/document.h"
#include "database/dictionary/files/unpacked_tables.h"
#include "database/dictionary/view.h"
#include "database/documents/field_manager.h"
#include "database/documents/source_list.h"
#include "framework/files/tlv_file.h"

namespace vr {

// The newest version that is read is 1.1B. A letter counts for 1.1 only.
constexpr bool isReadable(DictVersion version) {
  if (version.major == 0) return true;
  return version.major == 1 && (version.minor == 0 || (version.minor == 1 && version.letter <= 'B'));
}

// Whether another request may have a catalog that is open already.
enum class DictSharing { Share, OpenAnew };

class DictStoredCatalog final : public QMObject, public DictCatalog {
 public:
  // ---- The open catalogs. DictCatalog::OpenFile makes these too. A catalog is shared by requests of the
  // thread that made it, for exactly its path. After a failure `catalog` is as it was.

  // Reads a catalog from records.
  static ErrorCode Create(QMTLVFile&, const std::string& path, DictSharing,
                          std::shared_ptr<DictCatalog>& catalog);
  static void CloseThreadCatalogs();  // Gives back one reference to each catalog of the calling thread.
  static void CloseAll();             // For the end of the process: also unloads the libraries of the tables.

  // Opens a dictionary's file into this catalog.
  ErrorCode Reopen(const std::string& path);

  // ---- What it is

  const std::string& GetName() const { return name_; }
  void SetName(std::string_view);
  const std::string& GetHelpText() const { return helpText_; }
  void SetHelpText(std::string_view);
  const DBFileLocation& GetLocation() const { return location_; }
  void SetLocation(DBFileLocation location) { location_ = std::move(location); }
  const std::string& GetMetadataConnect() const { return connectText_; }
  // Folders relative to its own file are computed anew, for its tables, queries and graphics.
  void UpdateRelativeLocations();

  bool IsModified() const { return isModified_; }
  void ClearModified() { isModified_ = false; }

  // ---- Its views. The master view has everything, and is not among them.

  DictView& GetMasterView() const { return *masterView_; }
  size_t GetViewCount() const { return views_.size(); }
  DictView& GetView(size_t position) const { return *views_[position]; }
  DictView* FindViewByName(std::string_view) const;  // Null when there is none.
  DictView* FindViewById(uint32_t) const;
  void AddView(std::unique_ptr<DictView>);
  std::unique_ptr<DictView> RemoveView(DictView&);
  DictQueryDocument* FindDocument() const;  // Its query; null for a dictionary.
  DictFieldManager& GetFieldManager() const { return *fieldManager_; }

  // Deletes the table of the master view together with its physical table. Answers false when it has none.
  bool RemoveDictionaryTable(DictTable&);

  // ---- Records

  ErrorCode SaveToStream(QMTLVFile&, bool withData);
  ErrorCode LoadFromStream(QMTLVFile&, const std::string& path, bool followsReference);

  // The tables of its file; null for a catalog from records or from the component.
  DictUnpackedTables* GetTableFiles() const { return files_.get(); }

  // ---- DictCatalog
  uint32_t NextId() override { return ++lastId_; }
  void MarkModified() override { isModified_ = true; }
  DictVersion GetVersion() const override { return version_; }
  std::string GetBaseFolder() const override;
  DBTableSourceList& GetPhysicalTables() override { return *physicalTables_; }
  DictDocument* GetDocument() override;
  bool OpenFieldFiles() override;
  void CloseFiles() override;
  DictTableFile& GetTableFile(DictFile) override;
  const DictHostObject* GetDescriptionProvider() const override { return description_.get(); }
  std::unique_ptr<DictTable> CreateFormulaTable(std::string_view name, std::string_view helpText) override;
  void Release() override;

 private:
  DictStoredCatalog();
  ~DictStoredCatalog() override;

  ErrorCode openFromFile(const std::string& path);
  ErrorCode openFromMetadata(std::string_view connectText, const std::string& path,
                             std::string_view viewName);
  ErrorCode loadFromFiles();
  // A dictionary that asks for a log-on is refused, and so is one whose entries cannot be read.
  ErrorCode checkSecurity();

  const std::thread::id thread_ = std::this_thread::get_id();
  int references_ = 1;
  std::string name_, helpText_, connectText_;
  DBFileLocation location_;
  DictVersion version_;
  uint32_t lastId_ = 0;
  bool isModified_ = false;

  // What comes later refers to what stands before it.
  std::unique_ptr<DictUnpackedTables> files_;
  std::shared_ptr<const DictHostObject> description_;
  std::unique_ptr<DBTableSourceList> physicalTables_;
  std::unique_ptr<DictView> masterView_;
  std::unique_ptr<DictFieldManager> fieldManager_;
  std::vector<std::unique_ptr<DictView>> views_;
};

}  // namespace vr
