#include "database/dictionary/query/stored_query.h"

#include <algorithm>

#include "database/access/file_location.h"
#include "database/definition/stored_document.h"
#include "database/dictionary/catalog.h"
#include "database/documents/info_lib_query.h"
#include "database/sources/server_source.h"
#include "platform/system/file.h"

namespace vr {
namespace {

DictStoredField* findOwnField(const DictView& view, uint32_t id) {
  for (size_t i = 0; i < view.GetOwnTableCount(); ++i) {
    DictStoredTable& table = view.GetOwnTable(i);
    if (!table.Open()) continue;
    DictStoredField* field = table.FindFieldById(id);
    table.Close();
    if (field) return field;
  }
  return nullptr;
}

std::string foundPathOf(DBTableSource& table) {
  if (auto* onServer = dynamic_cast<DBServerTableSource*>(&table)) onServer->LocateServerFile();
  return table.GetFullPath();
}

template <class T>
void moveAll(std::vector<T>& from, std::vector<T>& to) {
  to.insert(to.begin(), std::make_move_iterator(from.begin()), std::make_move_iterator(from.end()));
  from.clear();
}

}  // namespace

ErrorCode DictQueryView::Create(DictStoredCatalog& catalog, std::unique_ptr<DictView>& view) {
  return guarded([&] { view = std::make_unique<DictStoredQuery>(catalog, 1); });
}

// The run ends before the files of its rows do.
DictStoredQuery::~DictStoredQuery() {
  query_.reset();
  result_.reset();
  DeleteDataFiles();
}

// ---- What it asks for

// A query over a dictionary takes its fields from the catalog's first view, any other from the master view.
DictStoredField* DictStoredQuery::FindQueryField(uint32_t id) const {
  const DictView* presented = &catalog_.GetMasterView();
  if (IsBasedOnDictionary()) presented = catalog_.GetViewCount() > 0 ? &catalog_.GetView(0) : nullptr;
  if (presented && presented != this)
    if (DictStoredField* field = findOwnField(*presented, id)) return field;
  if (DictStoredField* field = findOwnField(*this, id)) return field;
  const auto found =
      std::ranges::find_if(expressionFields, [&](const auto& field) { return field->GetID() == id; });
  return found == expressionFields.end() ? nullptr : found->get();
}

void DictStoredQuery::TransferTo(DictStoredQuery& other) {
  for (size_t left = links_.size(); left > 0; --left) other.InsertLink(TakeLink(left - 1), 0);
  moveAll(sortItems, other.sortItems);
  moveAll(filterItems, other.filterItems);
  moveAll(expressionFields, other.expressionFields);
  other.queryOption = queryOption;
}

void DictStoredQuery::SetSecondConnectionText(std::string_view text) {
  secondConnectionText_ = text;
  connectionChanged_ = true;
}

// The fields by which the query selects and sorts are saved as well, although it may not show them.
void DictStoredQuery::SetFieldMode(uint16_t mode) {
  DictView::SetFieldMode(mode);
  if (result_) result_->SetFieldMode(mode);
  const auto mark = [&](uint32_t fieldId) {
    if (DictStoredField* field = FindQueryField(fieldId)) field->SetFieldMode(mode);
  };
  for (const DictQuerySortItem& item : sortItems) mark(item.fieldId);
  for (const DictQueryFilterItem& item : filterItems) mark(item.fieldId);
}

// ---- The document

std::vector<DBTableSource*> DictStoredQuery::CollectTables() {
  std::vector<DBTableSource*> tables;
  DBTableSourceList& sources = catalog_.GetPhysicalTables();
  for (size_t i = 0; i < sources.GetCount(); ++i) tables.push_back(&sources.GetAt(i));
  return tables;
}

DictField* DictStoredQuery::FindFieldByQualifiedName(std::string_view name) {
  const size_t dot = name.find('.');
  return result_ && dot != name.npos ? result_->FindFieldByName(name.substr(dot + 1)) : nullptr;
}

// ---- The result

const SavedDataDescription* DictStoredQuery::GetColumnDescriptions() const {
  if (const SavedDataDescription* current = query_ ? query_->GetSavedDataInfo() : nullptr) return current;
  return storedColumns_ ? &*storedColumns_ : nullptr;
}

// The row's first column belongs to the info library, and no field shows it. So columns count from 1 here.
std::vector<std::string> DictStoredQuery::namesOfColumns(const SavedDataDescription& columns) const {
  std::vector<std::string> names;
  // A heading without a line feed behind it stands for all columns that are left.
  std::string_view headings = columnHeadings_;
  for (size_t i = 1; i < columns.fields.size(); ++i) {
    names.emplace_back(columnHeadings_.empty() ? columns.fields[i].name
                                               : headings.substr(0, headings.find('\n')));
    if (const size_t end = headings.find('\n'); end != headings.npos) headings.remove_prefix(end + 1);
  }
  return names;
}

std::vector<SavedDataField> DictStoredQuery::GetResultColumns() const {
  std::vector<SavedDataField> columns;
  for (size_t i = 0; result_ && i < result_->GetFieldCount(); ++i)
    if (const auto* field = dynamic_cast<const DictResultField*>(&result_->GetField(i))) {
      columns.push_back(field->GetColumn());
      columns.back().name = field->GetName();
    }
  return columns;
}

void DictStoredQuery::AttachResultColumns(const SavedDataDescription& columns) {
  if (!result_) return;
  const std::vector<std::string> names = namesOfColumns(columns);
  const std::vector<SavedDataField> known = GetResultColumns();
  const auto isSame = [](const SavedDataField& field, const std::string& name, const SavedDataField& column) {
    return field.name == name && field.type == column.type && field.length == column.length;
  };
  bool isSameTable = known.size() == names.size() && known.size() == result_->GetFieldCount();
  for (size_t i = 0; isSameTable && i < names.size(); ++i)
    isSameTable = isSame(known[i], names[i], columns.fields[i + 1]);
  // The report finds its columns in the new table by their names (DBCollectDocumentFields).
  if (!isSameTable) return result_.reset();
  for (size_t i = 0; i < names.size(); ++i)
    static_cast<DictResultField&>(result_->GetField(i)).SetColumn(columns.fields[i + 1]);
}

ErrorCode DictStoredQuery::CreateResultTable(const std::vector<DBInfoFieldRef>& remembered) {
  if (result_) return 0;
  const SavedDataDescription* columns = GetColumnDescriptions();
  const bool takesRemembered = requiresColumnDescriptions == 0 && !storedColumns_ && !remembered.empty();
  if (!columns && !takesRemembered) return QMSetError(error::dictionaryIntegrityError);

  auto table = std::make_unique<DictStoredTable>(catalog_, this, "Query", "", 1);
  const auto add = [&](std::string_view name, const SavedDataField& column) {
    table->AddField(std::make_unique<DictResultField>(*table, name, column));
  };
  if (takesRemembered) {
    for (const DBInfoFieldRef& field : remembered) {
      const size_t dot = field.fullName.find('.');
      const std::string name = dot == std::string::npos ? "" : field.fullName.substr(dot + 1);
      add(name, {.name = name, .type = field.type, .length = field.length});
    }
  } else {
    const std::vector<std::string> names = namesOfColumns(*columns);
    for (size_t i = 0; i < names.size(); ++i) add(names[i], columns->fields[i + 1]);
  }
  result_ = std::move(table);
  return 0;
}

// ---- Running

ErrorCode DictStoredQuery::Run(bool readRows) {
  if (!query_) query_ = std::make_unique<InfoLibQuery>(*this);
  if (!query_->IsOpen()) {
    const bool hasRows = usesSavedData_ && !dataFilePath_.empty() && fileExists(dataFilePath_);
    query_->SetAllRead(hasRows);
    if (!hasRows) {
      usesSavedData_ = false;
      if (auto e = guarded([&] { makeDataFolder(); })) return e;
    }
  }
  if (auto e = query_->Open()) return e;
  // Stored columns are enough, and so are those of an earlier run.
  if (!readRows && !query_->IsAllRead() && GetColumnDescriptions()) return CreateResultTable();
  const ErrorCode result = query_->Execute();
  // A query that was run only for its columns is closed. Left open, it would lock a file against writers, and
  // give old rows to whoever reads it later.
  if (!result && !readRows)
    if (auto e = query_->Close()) return e;
  if (!result) return CreateResultTable();
  if (requiresColumnDescriptions != 0 || storedColumns_ || rememberedFields.empty()) return result;
  return CreateResultTable(rememberedFields);
}

ErrorCode DictStoredQuery::RunForNewColumns() {
  if (auto e = query_->Execute(QueryTypes::New)) return e;
  if (auto e = query_->Close()) return e;
  return CreateResultTable();
}

// ---- Verifying

// A table of the stored file that the report's copy lacks, or has elsewhere, is an error: the report would
// still read it where it was. One that somebody has led to another server is meant to be there.
ErrorCode DBRecheckQueryFile(DBOpenedDatabase& database) {
  if (!hasFileExtension(database.location, "qry")) return 0;
  std::shared_ptr<DictCatalog> file;
  if (auto e = DictCatalog::OpenFile(database.location, "", file)) return e;
  const DBTableSourceList& read = database.document->GetCatalog().GetPhysicalTables();
  const DBTableSourceList& stored = file->GetPhysicalTables();
  for (size_t i = 0; i < stored.GetCount(); ++i) {
    DBTableSource* table = read.FindTable(stored.GetAt(i).GetTableName(), DBTableSourceList::By::Alias);
    const auto* onServer = dynamic_cast<const DBServerTableSource*>(table);
    if (onServer && onServer->IsLedElsewhere()) continue;
    if (!table || foundPathOf(*table) != foundPathOf(stored.GetAt(i)))
      return QMSetError(error::databaseFileNotFound);
  }
  return 0;
}

}  // namespace vr
