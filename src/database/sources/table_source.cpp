#include "database/sources/table_source.h"

#include <algorithm>

#include "database/access/read/data_file.h"
#include "database/dictionary/document.h"
#include "framework/base/text.h"

namespace vr {
namespace {

template <class Part>
using SourceParts = std::vector<std::unique_ptr<Part>>;

template <class Part, class Test>
std::optional<uint16_t> positionWhere(const SourceParts<Part>& parts, Test test) {
  const auto found = std::ranges::find_if(parts, [&](const auto& part) { return test(*part); });
  if (found == parts.end()) return {};
  return uint16_t(found - parts.begin());
}

template <class Part, class Test>
Part* partWhere(const SourceParts<Part>& parts, Test test) {
  const std::optional<uint16_t> position = positionWhere(parts, test);
  return position ? parts[*position].get() : nullptr;
}

template <class Part>
size_t insertPart(SourceParts<Part>& parts, size_t& storedCount, std::unique_ptr<Part> part,
                  size_t position) {
  position = std::min(position, parts.size());
  parts.insert(parts.begin() + position, std::move(part));
  storedCount = std::max(storedCount, parts.size());
  return position;
}

template <class Part>
std::unique_ptr<Part> removePart(SourceParts<Part>& parts, size_t& storedCount,
                                 std::optional<uint16_t> position) {
  if (!position) return nullptr;
  std::unique_ptr<Part> part = std::move(parts[*position]);
  parts.erase(parts.begin() + *position);
  --storedCount;
  return part;
}

// The names of a list such as "a, b", without the blanks before them.
std::vector<std::string_view> keyNamesOf(std::string_view list) {
  std::vector<std::string_view> names;
  while (!list.empty()) {
    std::string_view name = list.substr(0, list.find(','));
    list.remove_prefix(std::min(name.size() + 1, list.size()));
    name.remove_prefix(std::min(name.find_first_not_of(' '), name.size()));
    names.push_back(name);
  }
  return names;
}

}  // namespace

DBTableSource::DBTableSource(DBTableSourceOwner& owner, uint32_t id) : QMObjectWithID(id), owner_(owner) {
  SetID(IdOrNew(id));
}

DBTableSource::~DBTableSource() = default;

uint32_t DBTableSource::IdOrNew(uint32_t id) const {
  return id != 0 ? id : GetCatalog().NextId();
}

void DBTableSource::SetLocation(std::string_view fileName, std::string_view folder) {
  location_ = {.fileName = std::string(fileName)};
  if (IsServerSource())
    GetCatalog().MarkModified();
  else
    SetFolder(folder);
}

void DBTableSource::SetFolder(std::string_view folder) {
  moveLocation(location_, folder);
}

void DBTableSource::moveLocation(DBFileLocation& location, std::string_view folder) {
  location.folder = folder;
  if (!folder.empty() && !folder.ends_with('/') && !folder.ends_with('\\')) location.folder += '/';
  location.relativeFolder.clear();
  location.ComputeRelativeFolder(GetCatalog().GetBaseFolder());
  GetCatalog().MarkModified();
}

// ---- Fields and indexes

ErrorCode DBTableSource::SetFromDriverInfo(const TableDescription& table, const TableIndexes& indexes) {
  tableType_ = table.kind;
  tableSubType_ = table.subType;
  if (!table.name.empty())
    tableName_ = table.name;
  else if (IsServerSource())
    tableName_ = location_.fileName.substr(location_.fileName.rfind('.') + 1);  // npos + 1 is 0
  else
    tableName_ = IsDirectorySource() ? location_.fileName : location_.GetBaseName();
  for (const FieldDescription& field : table.fields)
    AddField(
        std::make_unique<DBTableField>(*this, PhysFieldInfo{field, tableName_, tableType_}, idForPart()));
  return addIndexes(indexes);
}

ErrorCode DBTableSource::addIndexes(const TableIndexes& described) {
  if (!keysLieIn(described, BuildDataFileInfo())) return QMSetError(error::fileIntegrityError);
  for (const IndexDescription& index : described.indexes)
    AddIndex(std::make_unique<DBTableIndex>(*this, index, idForPart()));
  return 0;
}

uint32_t DBTableSource::ReleaseFieldsAndIndexes() {
  return loadCount_ > 0 ? --loadCount_ : 0;
}

std::optional<uint16_t> DBTableSource::FindField(const DBTableField& sought) const {
  return positionWhere(fields_, [&](const DBTableField& field) { return &field == &sought; });
}

std::optional<uint16_t> DBTableSource::FindFieldPosition(std::string_view name) const {
  return positionWhere(fields_, [&](const DBTableField& field) { return field.GetName() == name; });
}

DBTableField* DBTableSource::FindFieldByName(std::string_view name) const {
  const std::optional<uint16_t> position = FindFieldPosition(name);
  return position ? &GetField(*position) : nullptr;
}

DBTableField* DBTableSource::FindFieldById(uint32_t id) const {
  return partWhere(fields_, [&](const DBTableField& field) { return field.GetID() == id; });
}

size_t DBTableSource::AddField(std::unique_ptr<DBTableField> field) {
  return InsertField(std::move(field), fields_.size());
}

size_t DBTableSource::InsertField(std::unique_ptr<DBTableField> field, size_t position) {
  return insertPart(fields_, storedFieldCount_, std::move(field), position);
}

std::unique_ptr<DBTableField> DBTableSource::RemoveField(const DBTableField& field) {
  for (const auto& index : indexes_)
    if (std::erase(index->GetPhysIndexInfo().keyFields, &field) > 0) index->GetPhysIndexInfo().unique = false;
  return removePart(fields_, storedFieldCount_, FindField(field));
}

bool DBTableSource::AnyFieldMarked() const {
  return std::ranges::any_of(fields_, [](const auto& field) { return field->extraWord != 0; });
}

std::optional<uint16_t> DBTableSource::FindIndex(const DBTableIndex& sought) const {
  return positionWhere(indexes_, [&](const DBTableIndex& index) { return &index == &sought; });
}

DBTableIndex* DBTableSource::FindIndexById(uint32_t id) const {
  return partWhere(indexes_, [&](const DBTableIndex& index) { return index.GetID() == id; });
}

DBTableIndex* DBTableSource::FindIndexByKeyNames(std::string_view list) const {
  const std::vector<std::string_view> names = keyNamesOf(list);
  return partWhere(indexes_, [&](const DBTableIndex& index) {
    std::vector<std::string_view> keys;
    for (const DBTableField* field : index.GetPhysIndexInfo().keyFields) keys.push_back(field->GetName());
    return !keys.empty() &&
           std::ranges::is_permutation(names, keys, [](auto a, auto b) { return equalInAnyCase(a, b); });
  });
}

size_t DBTableSource::AddIndex(std::unique_ptr<DBTableIndex> index) {
  return InsertIndex(std::move(index), indexes_.size());
}

size_t DBTableSource::InsertIndex(std::unique_ptr<DBTableIndex> index, size_t position) {
  return insertPart(indexes_, storedIndexCount_, std::move(index), position);
}

std::unique_ptr<DBTableIndex> DBTableSource::RemoveIndex(const DBTableIndex& index) {
  return removePart(indexes_, storedIndexCount_, FindIndex(index));
}

TableDescription DBTableSource::BuildDataFileInfo() const {
  TableDescription table{.kind = tableType_,
                         .name = GetServerTableName(),
                         .subType = tableSubType_,
                         .recordLength = flat_.length,
                         .recordFieldCount = flat_.fieldCount,
                         .keyAreaLength = second_.length,
                         .keyFieldCount = second_.fieldCount};
  for (const auto& field : fields_) table.fields.push_back(field->Describe());
  return table;
}

TableIndexes DBTableSource::BuildIndexInfo() const {
  TableIndexes described;
  for (const auto& index : indexes_) described.indexes.push_back(index->Describe());
  return described;
}

}  // namespace vr
