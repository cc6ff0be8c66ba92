// What reads and reports see of a view.
#include <algorithm>

#include "database/dictionary/catalog.h"
#include "database/documents/document_fields.h"

namespace vr {
namespace {

// What the field shows, by its name there. It is the same in another document over the same tables.
std::string sourceNameOf(const DictField& field) {
  if (const DBTableField* physical = field.GetPhysicalField()) return physical->GetName();
  return field.IsFormulaField() ? field.GetReferenceName() : field.GetName();
}

// Fields can be read only while their table is open, but stay when it closes.
template <class Find>
DictField* findInTable(DictStoredTable& table, Find find) {
  if (!table.Open()) return nullptr;
  DictField* field = find(table);
  table.Close();
  return field;
}

}  // namespace

template <class Base>
DictViewOf<Base>::DictViewOf(DictStoredCatalog& catalog, uint32_t id)
    : Base(id ? id : catalog.NextId()), DictView(catalog) {}

template <class Base>
DictViewOf<Base>::~DictViewOf() {
  clearLists();
}

template <class Base>
DictCatalog& DictViewOf<Base>::GetCatalog() const {
  return catalog_;
}

template <class Base>
DictFieldManager& DictViewOf<Base>::GetFieldManager() const {
  return catalog_.GetFieldManager();
}

template <class Base>
std::vector<DBTableSource*> DictViewOf<Base>::CollectTables() {
  std::vector<DBTableSource*> sources;
  for (const auto& table : tables_) {
    if (!table->Open()) continue;
    for (size_t i = 0; i < table->GetFieldCount(); ++i)
      if (DBTableSource* source = table->GetField(i).GetSourceTable();
          source && !std::ranges::count(sources, source))
        sources.push_back(source);
    table->Close();
  }
  return sources;
}

template <class Base>
DictLink& DictViewOf<Base>::AddLink(const DictLinkDescription& made) {
  return InsertLink(std::make_unique<DictStoredLink>(catalog_, *this, made), links_.size());
}

template <class Base>
void DictViewOf<Base>::RemoveAllLinks() {
  links_.clear();
  catalog_.MarkModified();
}

template <class Base>
DictField* DictViewOf<Base>::FindFieldById(uint32_t fieldId, uint32_t tableId) {
  const auto find = [&](DictStoredTable& table) {
    return table.FindFieldById(fieldId);
  };
  if (tableId != 0)
    if (DictStoredTable* table = FindTableById(tableId)) return findInTable(*table, find);
  for (const auto& table : tables_)
    if (DictField* field = findInTable(*table, find)) return field;
  return nullptr;
}

template <class Base>
DictField* DictViewOf<Base>::FindFieldByQualifiedName(std::string_view name) {
  const size_t dot = name.find('.');
  DictStoredTable* table = dot != name.npos ? FindTableByName(name.substr(0, dot)) : nullptr;
  if (!table) return nullptr;
  return findInTable(*table,
                     [&](DictStoredTable& found) { return found.FindFieldByName(name.substr(dot + 1)); });
}

template <class Base>
DictField* DictViewOf<Base>::FindMatchingField(const DictField& other) {
  if (DictField* field = this->FindFieldByQualifiedName(other.GetQualifiedName())) return field;
  return DBFindShownField(
      *this, [name = sourceNameOf(other)](const DictField& field) { return sourceNameOf(field) == name; });
}

template class DictViewOf<DictDocument>;
template class DictViewOf<DictQueryDocument>;

}  // namespace vr
