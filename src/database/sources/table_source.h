// A physical table of a dictionary or a query file: where it lies, which driver reads it, its fields and
// indexes, and the two records that a read fills. The flat record holds values, the second one keys.
//
//   source.SelectFlatField(field);  source.LayoutFlatRecord();  source.OpenDataFile();
//   source.InitDataFileForReading(source.BuildDataFileInfo(), nullptr, {});  // a server: InitQueryForReading
//   source.ReadNextRecord(got);     field.GetValue(buffer, length);
//   source.TermDataFileForReading();  source.CloseDataFile();  source.ClearFlatRecordLayout();
//
// What needs an open table answers error::notSupported while it is not open; so does what the kind cannot do.
#pragma once
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "database/access/file_location.h"
#include "database/access/registry/server_log_on.h"
#include "database/access/registry/session_handle.h"
#include "database/drivers/sql_driver.h"
#include "database/sources/table_field.h"
#include "database/sources/table_index.h"
#include "database/sources/table_parameter.h"

namespace vr {

class DBDataFile;
class DictCatalog;
struct StoredSource;

// The values are the tags with which the kinds begin their stored forms.
enum class DBTableSourceKind : uint16_t { File = 0x5003, Dictionary, Directory, Server };

// The list that holds a catalog's sources.
class DBTableSourceOwner {
 public:
  virtual DictCatalog& GetCatalog() const = 0;
  // Gives the session to each server source, or with a filter to those whose log-on it matches, and which
  // have the same password or none. They take the session's password too, if it is known, to log on again.
  virtual bool SetSessionOfSQLTables(DBSessionHandle, const DBServerLogOn* filter,
                                     const std::string& password = {}) = 0;

 protected:
  ~DBTableSourceOwner() = default;
};

// What a directory or a dictionary knows of a table's log-on.
struct DBLocationPair {
  std::string user, password;
};

// One of the two records of a source.
struct DBSourceRecord {
  uint16_t fieldCount = 0, length = 0;  // They leave out the computed values.
  std::vector<std::byte> values;
  std::vector<DriverFlag> nulls;
  std::vector<DriverFlag> earlierNulls;  // They are those from before the last read.
};

enum class DBLogOnTime { WhenOpened, Now };

class DBTableSource : public QMObjectWithID {
 public:
  // An id of 0 takes a new one from the catalog. The parts of a source with this id use up no ids: they get
  // it too.
  static constexpr uint32_t kScratchId = 1;

  // An empty source, to be filled by ReadRecords or one of the InitFrom operations.
  static std::unique_ptr<DBTableSource> Create(DBTableSourceKind, DBTableSourceOwner&,
                                               uint32_t id = kScratchId);
  // The kind that a stored form's first tag, a description's kind name ("PC_DB") or a row of the catalog's
  // tables stands for.
  static std::optional<DBTableSourceKind> KindOfTag(uint16_t tag);
  static DBTableSourceKind KindOfName(std::string_view name);
  static DBTableSourceKind KindOfCatalogRecord(std::string_view row);
  ~DBTableSource() override;  // Closes the table.
  // A source for the same table and owner, without fields and indexes.
  virtual std::unique_ptr<DBTableSource> Clone(uint32_t id) const = 0;

  virtual DBTableSourceKind GetKind() const = 0;
  bool IsFileSource() const { return !IsServerSource(); }  // Dictionaries and directories lead to files too.
  bool IsDictionarySource() const { return GetKind() == DBTableSourceKind::Dictionary; }
  bool IsDirectorySource() const { return GetKind() == DBTableSourceKind::Directory; }
  bool IsServerSource() const { return GetKind() == DBTableSourceKind::Server; }  // Also: IsSQLTable.
  bool IsStoredProcedure() const { return tableType_ == TableKind::StoredProcedure; }
  TableKind GetTableType() const { return tableType_; }
  uint16_t GetTableSubType() const { return tableSubType_; }  // The driver gives it, and it is stored.
  DBTableSourceOwner& GetOwner() const { return owner_; }
  DictCatalog& GetCatalog() const { return owner_.GetCatalog(); }
  uint32_t IdOrNew(uint32_t id) const;  // For 0 it takes a new one from the catalog.
  const std::string& GetDriverName() const { return driverName_; }

  // ---- Names and places

  const std::string& GetTableName() const { return tableName_; }  // Also: GetAlias.
  void SetTableName(std::string_view name) { tableName_ = name; }
  // The name that its description for the driver carries.
  virtual std::string GetServerTableName() const { return {}; }
  // A free text. Dictionaries keep the table's help text here.
  const std::string& GetRelativeLocation() const { return relativeLocation_; }
  void SetRelativeLocation(std::string_view text) { relativeLocation_ = text; }

  const DBFileLocation& GetLocation() const { return location_; }
  virtual bool HasLocation() const { return true; }
  virtual std::string GetFullPath() const { return location_.GetFullPath(); }  // Also: GetLocationText.
  // The setters mark the catalog as modified. A server source takes the name whole and no folder.
  void SetLocation(std::string_view fileName, std::string_view folder);
  void SetFolder(std::string_view folder);
  // Notes the way from that folder to each of its files. Answers false for a server source. Also: Rebase.
  virtual bool ComputeRelativeFolder(std::string_view baseFolder) { return false; }

  // ---- Fields and indexes

  // Takes the kind, the name, the fields and the indexes that a driver has described. An index on a field
  // that is not there answers error::fileIntegrityError.
  ErrorCode SetFromDriverInfo(const TableDescription&, const TableIndexes&);
  // Asks the driver for them, through a file that the caller has opened with the source's driver or session.
  virtual ErrorCode LoadFromOpenFile(DriverHandle file) = 0;
  // Fetches what is still missing of them from the catalog or the host's description. A failure leaves the
  // lists as they were. Each success is to be matched by a release. Also: BeginUse, EndUse.
  ErrorCode LoadFieldsAndIndexes();
  uint32_t ReleaseFieldsAndIndexes();  // Answers how many loads are left.

  size_t GetFieldCount() const { return fields_.size(); }
  DBTableField& GetField(size_t position) const { return *fields_[position]; }
  std::optional<uint16_t> FindField(const DBTableField&) const;
  std::optional<uint16_t> FindFieldPosition(std::string_view name) const;  // Letter case counts.
  DBTableField* FindFieldByName(std::string_view) const;
  DBTableField* FindFieldById(uint32_t) const;
  // Adding a field answers its position.
  size_t AddField(std::unique_ptr<DBTableField>);
  size_t InsertField(std::unique_ptr<DBTableField>, size_t position);
  // The indexes lose it as a key. Answers null when it is not the table's.
  std::unique_ptr<DBTableField> RemoveField(const DBTableField&);
  bool AnyFieldMarked() const;  // by its extraWord

  size_t GetIndexCount() const { return indexes_.size(); }
  DBTableIndex& GetIndex(size_t position) const { return *indexes_[position]; }
  std::optional<uint16_t> FindIndex(const DBTableIndex&) const;
  DBTableIndex* FindIndexById(uint32_t) const;
  // The first index whose key fields are those of a list such as "b, a", in any order and letter case.
  DBTableIndex* FindIndexByKeyNames(std::string_view names) const;
  size_t AddIndex(std::unique_ptr<DBTableIndex>);
  size_t InsertIndex(std::unique_ptr<DBTableIndex>, size_t position);
  std::unique_ptr<DBTableIndex> RemoveIndex(const DBTableIndex&);

  // What the driver is told. The fields carry their places; no index is chosen yet.
  TableDescription BuildDataFileInfo() const;
  TableIndexes BuildIndexInfo() const;
  virtual std::optional<DBParamList> GetParameterList() const { return {}; }  // Only a server source has one.

  // ---- The two records. A field that is too short for its type answers error::fileIntegrityError, and a
  // layout of more than 65,535 bytes error::fieldNotInRecord; long texts share that room (read_buffers.h). A
  // value that lies outside its record answers error::notSupported; a null gives zeros and a length of 0.

  void SelectFlatField(DBTableField&);
  // Gives the selected fields their places, in the order of the table. They are null until a record is read.
  ErrorCode LayoutFlatRecord();
  // The same, with room behind them for what the server computes of the catalog's selection.
  ErrorCode LayoutFlatRecordWithExpressions();
  void ClearFlatRecordLayout();  // No field is selected afterwards, in either record.
  // The buffer is as long as the value. Also: CopyFieldValue.
  ErrorCode CopyFlatValue(std::span<std::byte> to, uint16_t index, uint16_t offset, uint16_t& length) const;
  ErrorCode GetFlatValuePointer(const std::byte*& value, uint16_t length, uint16_t index, uint16_t offset);
  // `index` and `offset` count the computed values only.
  ErrorCode CopyRecurringValue(std::span<std::byte> to, uint16_t index, uint16_t offset,
                               uint16_t& length) const;

  void SelectSecondField(DBTableField&);
  ErrorCode LayoutSecondRecord();
  void ClearSecondRecordLayout();
  ErrorCode CopySecondValue(std::span<std::byte> to, uint16_t index, uint16_t offset, uint16_t& length) const;

  // Makes every value of the record null.
  void ClearFlatRecord();
  void ClearSecondRecord();

  // ---- Opening. A table that is open already stays so. One that its driver does not recognise answers
  // error::databaseFileNotFound.

  virtual ErrorCode OpenDataFile() = 0;
  virtual ErrorCode OpenDataFileAndIndexChoice(const TableDescription&, const TableIndexes&) = 0;
  ErrorCode CloseDataFile();  // Ends a reading first. Whatever the driver says, the table is closed.
  bool IsOpen() const { return bool(file_); }
  DriverHandle GetOpenHandle() const;  // 0 while it is not open.
  // Opens the table and closes it again, unless it was open.
  virtual ErrorCode TestOpen();

  // ---- Reading

  // Begins to read a file: the records one after the other, or by key.
  virtual ErrorCode InitDataFileForReading(const TableDescription&, const TableIndexes*,
                                           std::span<const RangeDescription>);
  virtual ErrorCode InitDataFileAndIndexForReading(const TableDescription&, const TableIndexes&,
                                                   LookupOptions);
  // For a server: builds and executes a query of open sources of one session. It fills in that session.
  virtual ErrorCode InitQueryForReading(SQLQueryArguments&, SQLGeneratedParts&, SQLQueryProgress* = nullptr);
  ErrorCode TermDataFileForReading();
  ErrorCode NRecurringRecordsToRead(uint32_t& count);
  ErrorCode KeepForLater();  // as DBDataFile has it

  // Reads into the source's own records. After the last record they stay as they are.
  ErrorCode ReadNextRecord(bool& got);
  // Reads into the caller's, which have the layout that the driver was told. Computed values still go to the
  // source's own.
  ErrorCode ReadNextRecurringRecord(const RecordBuffers&, bool& got);
  // Without any match every value is null. When only a further match is missing, the last one stays.
  ErrorCode LookupMatchingRecurringRecord(const LookupKey&, bool& got);
  // The text, or for a blob the bytes, that a value of a record refers to.
  ErrorCode FetchMemoField(const std::byte* slot, FieldType, std::string& contents);

  // ---- The driver. A question that it cannot be asked is answered with no.

  virtual bool CanFetchIndexInfo() { return true; }
  // Appends the indexes that the driver finds in an index file of the table.
  virtual ErrorCode FetchIndexesFromDriver(const std::string& indexPath);
  virtual std::optional<std::string> FetchDatabaseName() = 0;  // The type of the database.
  virtual bool CanReadSortedOrder() = 0;                       // Also: CanReadSortedOrderChecked.
  virtual bool IsSQLCompatible() = 0;                          // For a server: it applies ranges.
  virtual bool AcceptsSQLText() = 0;
  virtual bool IsJetOrDaoDriver() const { return false; }
  virtual const DBLocationPair* GetLocationPair() const { return nullptr; }

  virtual DBServerLogOn GetLogOnInfo() const = 0;  // A file's is empty.
  // A file takes the password only. A server source takes the texts that are not empty.
  virtual ErrorCode SetLogOnInfo(const DBServerLogOn&, DBLogOnTime = DBLogOnTime::WhenOpened) = 0;

  // ---- Stored forms (source_records.cpp). The three that read fill an empty source, which is of no use
  // after a failure. A record that is missing or damaged answers the stream's code or
  // error::invalidTlvRecord; a row or a description, error::dictionaryIntegrityError; a driver that cannot be
  // loaded, the registry's code.

  ErrorCode WriteRecords(QMTLVFile&);  // No password is written.
  ErrorCode ReadRecords(QMTLVFile&);
  ErrorCode InitFromCatalogRecord();  // Takes the current row of the catalog's tables.
  // The source keeps the id that it was made with.
  ErrorCode InitFromDescription(std::shared_ptr<const DictHostObject>);
  // The description from which fields and indexes are loaded.
  void SetDescriptionObject(std::shared_ptr<const DictHostObject> object) {
    description_ = std::move(object);
  }

 protected:
  DBTableSource(DBTableSourceOwner&, uint32_t id);

  uint32_t idForPart() const { return GetID() == kScratchId ? kScratchId : 0; }
  ErrorCode requireOpen() const;
  // Gives a location of the source another folder, and the way to it from the catalog's.
  void moveLocation(DBFileLocation&, std::string_view folder);
  ErrorCode addIndexes(const TableIndexes&);
  // Finds or loads the driver of `driverName_`.
  virtual ErrorCode bindDriver() = 0;
  // Lets the kind tell the driver more before each read.
  virtual void prepareRecordRead() {}

  // Between the stored forms and what the kind adds to them.
  virtual void storeOwnPart(StoredSource&) const {}
  virtual void takeOwnPart(const StoredSource&) {}

  DBFileLocation location_;
  std::string tableName_, driverName_;
  TableKind tableType_ = TableKind::Recurring;
  DBSourceRecord flat_, second_;
  std::unique_ptr<DBDataFile> file_;
  // Only a server source has parameters.
  std::vector<std::unique_ptr<DBTableParameter>> parameters_;
  size_t storedParameterCount_ = 0;

 private:
  RecordBuffers ownRecords();
  ErrorCode takeStored(const StoredSource&);
  ErrorCode loadMissingLists();

  DBTableSourceOwner& owner_;
  std::string relativeLocation_;
  uint16_t tableSubType_ = 0;
  std::vector<std::unique_ptr<DBTableField>> fields_;
  std::vector<std::unique_ptr<DBTableIndex>> indexes_;
  // How many of each the table is known to have, before they are loaded.
  size_t storedFieldCount_ = 0, storedIndexCount_ = 0;
  uint32_t loadCount_ = 0;
  std::shared_ptr<const DictHostObject> description_;
};

}  // namespace vr
