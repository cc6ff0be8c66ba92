// Dictionaries and query files, as far as reading through them needs it.
//
// A catalog is one open file. It owns the physical tables (sources/table_source.h), which reach the drivers,
// and the documents. A document shows the physical tables under names of its own, as DictTables with
// DictFields, and joins them by DictLinks. A query document shows one table instead: its query's result.
#pragma once
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "database/access/link_record.h"
#include "database/access/registry/opened_list.h"
#include "database/access/registry/server_log_on.h"
#include "database/definition/link.h"
#include "database/dictionary/files/table_layout.h"
#include "database/drivers/sql_query.h"
#include "framework/base/object.h"
#include "report/fields/field_definition.h"

namespace vr {

class DBTableField;
class DBTableIndex;
class DBTableSource;
class DBTableSourceList;
class DictDocument;
class DictFieldManager;
class DictTable;
class InfoLibQuery;
class RDFormulaFieldDefinition;
struct DictQueryBlock;
struct SavedDataDescription;
struct SavedDataField;

// ---- What a catalog is made from

// Something that the host describes: a dictionary, or one of its drivers, tables, fields, indexes, parameters
// or formulas. sources/host_description.h lists the names. Also: DescriptionProvider.
class DictHostObject {
 public:
  using Value = std::variant<std::monostate, int32_t, std::string, std::vector<std::string>>;
  using Items = std::vector<std::shared_ptr<const DictHostObject>>;

  virtual ~DictHostObject() = default;
  // The answer is nothing when the host fails. What it merely lacks is an empty value, or no items.
  virtual std::optional<Value> GetProperty(std::string_view name) const = 0;
  virtual std::optional<Items> GetItems(std::string_view collection) const = 0;
};

// A cursor over one of a dictionary's table files. Each row but a formula's begins with a 32-bit id, and the
// rows of one id follow each other in their order. Also: DictCatalogTable, DictRowSource.
class DictTableFile {
 public:
  // Moving to a row answers false when there is no such row.
  virtual bool GetFirst() = 0;
  virtual bool GetNext() = 0;
  virtual bool Seek(uint32_t id) = 0;  // The first row that begins with the id.
  // The bytes of the current row. They hold until the cursor moves.
  virtual std::string_view GetRecord() const = 0;

 protected:
  ~DictTableFile() = default;
};

struct DictVersion {
  uint16_t major = 0, minor = 0;
  char letter = 0;
};

// What the current read asks of the catalog's server tables.
struct DictReadSelection {
  bool groupOnServer = false;
  std::vector<SQLQueryField> fields;  // Summaries and SQL expressions among them are computed by the server.
  std::vector<SQLQuerySort> groups;
  std::vector<SQLQueryExpression> expressions;
};

// With Share, the answer may be a catalog that the thread already has open for exactly this path, and later
// requests may get the same one. Reports do not share, since a document serves one read at a time.
enum class DictSharing { Share, OpenAnew };

// A catalog belongs to the thread that made it, and lives as long as somebody holds it.
class DictCatalog {
 public:
  // Opens a dictionary or, by its extension, a query file. With a connect text, the component that describes
  // dictionaries kept elsewhere opens it, and it is not shared; behind the path, a line feed and the name of
  // a view may follow.
  static ErrorCode OpenFile(const std::string& path, const std::string& connectText,
                            std::shared_ptr<DictCatalog>&, DictSharing = DictSharing::OpenAnew);

  virtual uint32_t NextId() = 0;  // An id that no object of the catalog has had.
  virtual void MarkModified() = 0;
  virtual DictVersion GetVersion() const = 0;
  // The folder of the catalog's file with its last separator. Relative locations count from it.
  virtual std::string GetBaseFolder() const = 0;

  virtual DBTableSourceList& GetPhysicalTables() = 0;
  // The catalog's query document, or else its first view; null when it has neither.
  virtual DictDocument* GetDocument() = 0;

  // Fields, indexes and parameters can be read between these two calls.
  virtual bool OpenFieldFiles() = 0;
  virtual void CloseFiles() = 0;
  virtual DictTableFile& GetTableFile(DictFile) = 0;
  // The host's description of the dictionary; null unless the catalog was made from one.
  virtual const DictHostObject* GetDescriptionProvider() const = 0;

  // A table without a view or a physical table, which shows the formulas as its fields.
  virtual std::unique_ptr<DictTable> CreateFormulaTable(std::string_view name, std::string_view helpText) = 0;

  DictReadSelection selection;
  bool saveUsedOnly = false;  // Saving leaves out the tables and formulas that are not in use.

 protected:
  ~DictCatalog() = default;
};

// ---- Fields, tables and links

// A column as a document presents it: a physical field, a formula, or a column of a query's result.
class DictField : public DBFieldItemBase {
 public:
  using DBFieldItemBase::DBFieldItemBase;
  ~DictField() override { NotifyDependents(HintDeleted); }

  virtual bool IsDatabaseField() const = 0;
  virtual bool IsFormulaField() const = 0;
  virtual bool IsWhileReadingRecords() const = 0;  // The field's value depends on the record.

  virtual void SetName(std::string_view) = 0;
  virtual std::string GetHelpText() const = 0;
  virtual void SetHelpText(std::string_view) = 0;
  // The name of its table, "." and its own; without a table, its own alone.
  std::string GetQualifiedName() const override;
  std::string GetDescription() const override { return {}; }
  // The qualified name of its physical field, or its formula's name with the "@".
  virtual std::string GetReferenceName() const = 0;

  virtual DictTable* GetTable() const = 0;             // May be null.
  virtual DBTableField* GetPhysicalField() const = 0;  // Null unless it is a database field.
  // The table of its physical field; for a formula, that of the first field that it refers to. May be null.
  virtual DBTableSource* GetSourceTable() const = 0;

  virtual void AddUse() = 0;
  virtual void ReleaseUse() = 0;
  virtual bool IsInUse() const = 0;

  // Selects the physical fields that it rests on for the flat record of their tables, which holds values
  // (sources/table_source.h), and adds these tables to the list unless they are in it. Answers false for a
  // formula that does not compile.
  virtual bool CollectSourceTables(std::vector<DBTableSource*>&) = 0;
  // As CollectSourceTables, for the tables' second record, from which keys are taken.
  virtual bool CollectSourceFields(std::vector<DBTableSource*>&) = 0;

  // Copies the field's value in the current record. `length` is 0 for a null, and the buffer then holds
  // zeros.
  virtual ErrorCode CopyValue(std::span<std::byte> buffer, uint16_t& length) = 0;
  // Copies the field's value in the second record.
  virtual ErrorCode CopyKeyValue(std::span<std::byte> buffer, uint16_t& length) = 0;
  // The text, or for a blob the bytes, that a value of this field refers to.
  virtual ErrorCode GetMemoValue(const std::byte* slot, std::string& contents) = 0;
  // The values that the dictionary keeps for browsing it: texts, whatever the field's type.
  virtual std::vector<ValueBytes> GetBrowseValues() const = 0;
};

// What formulas and reports know a DictField by. Its manager removes it when the field goes.
class DictFieldDefinition : public RDFieldDefinition {
 public:
  DictFieldDefinition(RDFieldManagerBase* owner, DictField&);
  ~DictFieldDefinition() override;

  DictField& GetDictField() const { return field_; }
  bool IsDictionaryField() const override { return true; }
  EvaluationLevel GetEvaluationLevel() const override;
  std::string GetFormulaName() const override { return field_.GetQualifiedName(); }
  std::string GetShortName() const override { return field_.GetName(); }
  // However many use the definition, they count as one use of the field.
  void AddUse() override;
  void ReleaseUse() override;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

 private:
  DictField& field_;
};

class DictTable : public DBTableItemBase {
 public:
  using DBTableItemBase::DBTableItemBase;

  bool IsDictionaryTable() const final { return true; }
  virtual DBTableSource* GetPhysicalTable() const = 0;  // Null but for tables of the master view.
  virtual void SetView(DictDocument*) = 0;

  // The fields are there between these two calls, which nest. After a failed Open no Close is due.
  virtual bool Open() = 0;
  virtual void Close() = 0;
  virtual size_t GetFieldCount() const = 0;
  virtual DictField& GetField(size_t position) const = 0;
  // The first field with exactly this name; null when there is none.
  DictField* FindFieldByName(std::string_view) const;

  bool LogOnForUse() final { return Open(); }
  void ReleaseUse() final { Close(); }
  DBFieldItems GetFieldList() final;

  // Appends a field that shows the formula.
  virtual DictField& AddFormulaField(std::string_view name, RDFormulaFieldDefinition&) = 0;
  virtual std::unique_ptr<DictField> RemoveField(DictField&) = 0;
};

// Fields of one table are looked up through indexes of another table's physical table.
class DictLink : public QMObjectWithID {
 public:
  using QMObjectWithID::QMObjectWithID;

  // The fields and indexes are there between these two calls. After a failed Open no Close is due.
  virtual bool Open() = 0;
  virtual void Close() = 0;

  virtual DictTable* GetFromTable() const = 0;
  virtual DictTable* GetToTable() const = 0;
  // For a link from formulas, the table of the first field that they refer to. Either may be null.
  virtual DBTableSource* GetFromPhysicalTable() const = 0;
  virtual DBTableSource* GetToPhysicalTable() const = 0;
  virtual std::span<DictField* const> GetFromFieldArray() const = 0;
  virtual std::span<DBTableIndex* const> GetToIndexArray() const = 0;

  virtual DBLookupType GetLookupType() const = 0;
  virtual bool GetPartialMatch() const = 0;
  virtual SQLJoinType GetJoinType() const = 0;

  // The key fields of the indexes, one after the other, and at most one for each from-field.
  std::vector<DBTableField*> GetToKeyFields() const;
  // The bytes of the from-fields, and of the keys of the indexes.
  uint32_t GetFromLength() const;
  uint32_t GetToKeyLength() const;
  // Whether a key has one match at most: the first index is unique, and the fields fill the whole key.
  // Nothing here asks.
  bool IsKeyMatch() const;
};

// What a new link is made of.
struct DictLinkDescription {
  DictTable *from = nullptr, *to = nullptr;
  std::vector<DictField*> fromFields;
  std::vector<DBTableIndex*> toIndexes;
  DBLookupType lookupType = DBLookupType::Parallel;
  bool partialMatch = false;
  SQLJoinType joinType = SQLJoinType::Equal;
};

// ---- Documents

class DictQueryDocument;

class DictDocument : public QMObjectWithID, public DBLinkOwner {
 public:
  using QMObjectWithID::QMObjectWithID;

  virtual DictCatalog& GetCatalog() const = 0;
  virtual DictFieldManager& GetFieldManager() const = 0;
  // Null unless its records come from a query of its own.
  virtual DictQueryDocument* AsQuery() { return nullptr; }

  // The tables that it shows.
  virtual size_t GetTableCount() const = 0;
  virtual DictTable& GetTable(size_t position) const = 0;
  // The physical tables that it reads, each once, in its order. Also: CollectFieldSources.
  virtual std::vector<DBTableSource*> CollectTables() = 0;

  virtual size_t GetLinkCount() const = 0;
  virtual DictLink& GetLink(size_t position) const = 0;
  virtual DictLink& AddLink(const DictLinkDescription&) = 0;
  virtual void RemoveLink(size_t position) = 0;
  virtual void RemoveAllLinks() = 0;
  // Adds a link that is given in its working form (definition/link.h), whose tables and fields must be this
  // document's.
  void AddTableLink(const DBTableLink&, std::span<const uint16_t> indexNumbers) final;

  // The answer is null when there is no such field. A table id of 0 means any table.
  virtual DictField* FindFieldById(uint32_t fieldId, uint32_t tableId) = 0;
  virtual DictField* FindFieldByQualifiedName(std::string_view) = 0;
  // This document's field for one of another document, which the user knows by its name: the one with the
  // name, or else one that shows the same column or formula.
  virtual DictField* FindMatchingField(const DictField&) = 0;
  // This document's field for one of an earlier version, whose names may have changed: the one with the same
  // id and name, or else one that shows the same column or formula, or else that with the name.
  virtual DictField* FindFieldOfFormerVersion(const DictField&) = 0;

  bool useAliasNames = false;  // Formulas name fields by the document's names, not by the physical ones.
  // With those names, its formula fields are found by "@" and their formula's name. Nothing here turns it
  // off.
  bool offersFormulas = true;
  // The subreport that reads, or empty. The field manager keeps parameter values under this as a table's
  // name.
  std::string subreportName;
};

// The driver and the log-on with which a query without tables is run.
struct DictConnectInfo {
  // A stored log-on names no driver, and gets this one. The info library that belongs to it runs the query.
  static constexpr char kQueryDriver[] = "XQSODBC.DLL";
  std::string driverName;
  DBServerLogOn logOn;
  DBListedSessionSlot session;
};

class DictQueryDocument : public DictDocument {
 public:
  using DictDocument::DictDocument;
  DictQueryDocument* AsQuery() final { return this; }

  virtual InfoLibQuery* GetQuery() const = 0;  // Null until it has been run.
  // Opens the query and makes the result table. Without `readRows` it runs no SQL if it knows its columns.
  virtual ErrorCode Run(bool readRows) = 0;
  // Runs it to learn its columns anew, with the types that they have now. After a failure it knows the former
  // ones.
  virtual ErrorCode RunForNewColumns() = 0;

  // The user's SQL; empty when the query is built from the document.
  virtual std::string GetSQLText() const = 0;
  // The same with the parameters' values in place of their "{?name}". Also: WriteExpandedSql.
  virtual ErrorCode GetExpandedSQLText(std::string&) = 0;
  virtual ErrorCode BuildQueryBlock(std::shared_ptr<const DictQueryBlock>&) = 0;
  virtual DictConnectInfo* GetConnectInfo() = 0;  // Null when it has no log-on of its own.
  // Whether its log-on has changed since its sessions were made.
  virtual bool IsConnectionChanged() const = 0;

  // Whether the rows of the last run, which lie in the data file, are still the query's result.
  virtual bool UsesSavedData() const = 0;
  virtual std::string GetDataFilePath() const = 0;
  virtual void SetDataFilePath(std::string_view) = 0;
  // The result's fields as the report knows them; none as long as they are not known.
  virtual std::vector<SavedDataField> GetResultColumns() const = 0;
  // Tells each result field where its column lies in a row. Where the fields are no longer these columns, the
  // next run makes them anew. Also: ReadQueryRecord.
  virtual void AttachResultColumns(const SavedDataDescription&) = 0;
  // The columns of its query's result, or without one those that it has stored; null when it knows none.
  virtual const SavedDataDescription* GetColumnDescriptions() const = 0;
  virtual std::string GetColumnHeadings() const = 0;
  virtual void SetColumnHeadings(std::string_view namesBetweenLineFeeds) = 0;

  // The fields that a stored report has used. They are set only while the report opens the query, which takes
  // them for its columns when it knows none.
  std::vector<DBInfoFieldRef> rememberedFields;
};

}  // namespace vr
