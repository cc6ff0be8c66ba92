// A query file. It holds the tables that it reads, their links, what it selects and how it sorts, its log-on,
// and the SQL text that a user has edited. For a query that is to open without its server, it also holds the
// rows of the last run.
//
// The query's own tables are those of a view. A report sees one table instead, "Query", with the columns of
// the result. In records (dictionary/records.h), texts end with their zero:
//
//   0x502D   id (32 bits); numbers of tables, 0, 0, 0, links, sort items, filters and expressions;
//            its option (16 bits each)
//   0x5021   name                        0x5022   help text
//   0x503B   kind of the dictionary that it is based on (kDictionaryKinds)
//   its tables and links, as in a view
//   0x502F   a sort item: id, field, direction (32 bits each); second word (16 bits)
//   0x5031   a filter: id, field (32 bits each); condition, two options, number of values (16 bits each)
//   0x5032   one of its values
//   its expressions (dictionary/field.h)
//   0x5033, 0x5034, 0x5035   the table, index and memo file of its rows (framework/compressed_records.h)
//   0x5036   SQL text                    0x500D   server, database, user, and an empty password
//   0x503A, 0x503C   texts for the connection               0x503D   name
//   0x503E, 0x503F   its dictionary's path, from its own folder and as a whole
//   0x5023   the table of its result, as in a view          0x5041   that table's headings
//
// All records behind the expressions may be missing. What the catalog writes behind its views:
//
//   0x601E   number of columns in the rows, length of a row (16 bits each); for each of them
//   0x601F   type, number, offset in the row, length, 0, 0 (16 bits each)              0x6020   name
//   0x1042   a parameter (parameters.cpp)
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "database/dictionary/query_view.h"
#include "database/dictionary/table.h"
#include "database/drivers/info_lib_driver.h"
#include "platform/system/private_folder.h"

namespace vr {

// Sort and filter items refer to fields by their ids (DictStoredQuery::FindQueryField). What their words mean
// is told by query/query_block_api.h.
struct DictQuerySortItem {
  uint32_t id = 1, fieldId = 0;
  uint32_t direction = 0;
  uint16_t secondWord = 0;
};
struct DictQueryFilterItem {
  uint32_t id = 1, fieldId = 0;
  // Both options are 1. What others mean is not known, so a query that has them is not run.
  uint16_t condition = 0, firstOption = 1, secondOption = 1;
  std::vector<std::string> values;
};

// Whether the values of parameters stand in a text, or their names. The text with names is for the query's
// file: nobody is asked to log on for it.
enum class DictParameters { Fill, Keep };

class DictStoredQuery final : public DictQueryView {
 public:
  using DictQueryView::DictQueryView;
  ~DictStoredQuery() override;

  // ---- What it asks for

  std::vector<DictQuerySortItem> sortItems;
  std::vector<DictQueryFilterItem> filterItems;
  std::vector<std::unique_ptr<DictExpressionField>> expressionFields;
  uint16_t queryOption = 0;
  // A field of the catalog, of its own tables or an expression; null when there is none.
  DictStoredField* FindQueryField(uint32_t id) const;
  // The SQL text that the info library makes of these fields and the query's filters, links and order.
  ErrorCode BuildSQLText(std::span<DictStoredField* const>, DictParameters, std::string&);
  // Moves the links and all members above into the other query. The tables stay.
  void TransferTo(DictStoredQuery& other);

  bool IsBasedOnDictionary() const override { return basedOn_ != 0; }
  const std::string& GetDictionaryPath() const { return dictionaryPath_; }

  // ---- The connection

  void SetSQLText(std::string_view text) { sqlText_ = text; }
  void SetConnectInfo(std::optional<DictConnectInfo> info) { connectInfo_ = std::move(info); }
  // The file keeps these two texts as they are. A second one only lets the connection count as changed.
  const std::string& GetFirstConnectionText() const { return firstConnectionText_; }
  void SetFirstConnectionText(std::string_view text) { firstConnectionText_ = text; }
  const std::string& GetSecondConnectionText() const { return secondConnectionText_; }
  void SetSecondConnectionText(std::string_view);
  void ClearConnectionChanged() { connectionChanged_ = false; }

  // ---- The rows

  void SetUsesSavedData(bool uses) { usesSavedData_ = uses; }
  void DeleteDataFiles();
  DictStoredTable* GetResultTable() const { return result_.get(); }  // Null until its columns are known.

  // ---- DictQueryDocument
  InfoLibQuery* GetQuery() const override { return query_.get(); }
  ErrorCode Run(bool readRows) override;
  ErrorCode RunForNewColumns() override;
  std::string GetSQLText() const override { return sqlText_; }
  ErrorCode GetExpandedSQLText(std::string&) override;
  ErrorCode BuildQueryBlock(std::shared_ptr<const DictQueryBlock>&) override;
  DictConnectInfo* GetConnectInfo() override { return connectInfo_ ? &*connectInfo_ : nullptr; }
  bool IsConnectionChanged() const override { return connectionChanged_; }
  bool UsesSavedData() const override { return usesSavedData_; }
  std::string GetDataFilePath() const override { return dataFilePath_; }
  void SetDataFilePath(std::string_view path) override { dataFilePath_ = path; }
  std::vector<SavedDataField> GetResultColumns() const override;
  void AttachResultColumns(const SavedDataDescription&) override;
  const SavedDataDescription* GetColumnDescriptions() const override;
  std::string GetColumnHeadings() const override { return columnHeadings_; }
  void SetColumnHeadings(std::string_view names) override { columnHeadings_ = names; }

  // ---- The document, which shows its result
  size_t GetTableCount() const override { return result_ ? 1 : 0; }
  DictTable& GetTable(size_t) const override { return *result_; }
  std::vector<DBTableSource*> CollectTables() override;  // All of the catalog.
  // A result is made anew, so its fields are found by their names alone.
  DictField* FindFieldById(uint32_t, uint32_t) override { return nullptr; }
  DictField* FindFieldByQualifiedName(std::string_view) override;  // Any table's name leads to the result.

  // ---- The view
  void SetFieldMode(uint16_t) override;
  ErrorCode SaveToStream(QMTLVFile&, bool withData) override;
  ErrorCode LoadFromStream(QMTLVFile&, bool& followsReference) override;
  ErrorCode SaveColumnDescriptions(QMTLVFile&) override;
  ErrorCode LoadColumnDescriptions(QMTLVFile&) override;
  ErrorCode SaveParameterFields(QMTLVFile&) override;
  ErrorCode LoadParameterFields(QMTLVFile&) override;

 private:
  struct Counts;
  void transferHead(RecordRun&, Counts&);
  static void transferSortItem(RecordRun&, DictQuerySortItem&);
  static void transferFilterItem(RecordRun&, DictQueryFilterItem&);
  ErrorCode loadQueryParts(QMTLVFile&, const Counts&);
  ErrorCode loadResultTable(QMTLVFile&);

  std::vector<DictStoredField*> ownFields() const;  // The fields of the query's own tables.
  // What the result's fields are called, by the headings. The row's first column is left out.
  std::vector<std::string> namesOfColumns(const SavedDataDescription&) const;

  // The files of its rows lie in a folder of their own, and have its name.
  void makeDataFolder();
  std::string dataFile(std::string_view extension) const;
  ErrorCode SaveDataFiles(QMTLVFile&);
  ErrorCode LoadDataFiles(QMTLVFile&);
  ErrorCode SaveConnection(QMTLVFile&);
  ErrorCode LoadConnection(QMTLVFile&);
  ErrorCode SaveDictionaryReference(QMTLVFile&);
  ErrorCode LoadDictionaryReference(QMTLVFile&, bool& followsReference);

  // Makes the table of the result, from the result's columns or from the fields that a report remembers. A
  // table that is there already stays as it is.
  ErrorCode CreateResultTable(const std::vector<DBInfoFieldRef>& remembered = {});

  uint8_t basedOn_ = 0;  // A position in kDictionaryKinds.
  std::string dictionaryPath_;
  std::string sqlText_, firstConnectionText_, secondConnectionText_;
  std::optional<DictConnectInfo> connectInfo_;
  bool connectionChanged_ = false, usesSavedData_ = true;
  std::string dataFilePath_, columnHeadings_;
  std::optional<SavedDataDescription> storedColumns_;
  std::unique_ptr<PrivateFolder> dataFolder_;
  std::unique_ptr<DictStoredTable> result_;
  std::unique_ptr<InfoLibQuery> query_;
};

}  // namespace vr
