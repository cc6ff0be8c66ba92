// What reads and reports see of a view.
#include <algorithm>

#include "database/dictionary/catalog.h"
#include "database/documents/document_fields.h"
#include "framework/base/text.h"

namespace vr {
namespace {

// Finds a table in the list of another version of its catalog: the one with the same file name, or else the
// one with its alias. Where a file is there twice, as for employees and their managers, only the alias tells.
// Null when none is sure.
const DBTableSource* counterpartOf(const DBTableSource& table, const DBTableSourceList& sources) {
  const DBTableSource* there = nullptr;
  size_t count = 0;
  for (size_t i = 0; i < sources.GetCount(); ++i) {
    const DBTableSource& source = sources.GetAt(i);
    if (source.GetLocation().fileName != table.GetLocation().fileName) continue;
    if (source.GetTableName() == table.GetTableName()) return &source;
    there = &source;
    ++count;
  }
  if (count > 0) return count == 1 ? there : nullptr;
  return sources.FindTable(table.GetTableName(), DBTableSourceList::By::Alias);
}

bool areCounterparts(const DBTableSource& one, const DBTableSource& other) {
  return counterpartOf(one, other.GetCatalog().GetPhysicalTables()) == &other &&
         counterpartOf(other, one.GetCatalog().GetPhysicalTables()) == &one;
}

// Whether the fields of two documents show the same column, formula or column of a query's result.
bool showSame(const DictField& one, const DictField& other) {
  const DBTableField *column = one.GetPhysicalField(), *otherColumn = other.GetPhysicalField();
  if (column && otherColumn)
    return equalInAnyCase(column->GetName(), otherColumn->GetName()) &&
           areCounterparts(column->GetOwner(), otherColumn->GetOwner());
  const auto sourceOf = [](const DictField& field) {
    return field.IsFormulaField() ? field.GetReferenceName() : field.GetName();
  };
  return !column && !otherColumn && sourceOf(one) == sourceOf(other);
}

DictField* findShowing(DictDocument& document, const DictField& other) {
  return DBFindShownField(document, [&](const DictField& field) { return showSame(field, other); });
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
  // The names of table and field may have points of their own.
  for (size_t dot = name.find('.'); dot != name.npos; dot = name.find('.', dot + 1)) {
    DictStoredTable* table = FindTableByName(name.substr(0, dot));
    DictField* field = !table ? nullptr : findInTable(*table, [&](DictStoredTable& found) {
      return found.FindFieldByName(name.substr(dot + 1));
    });
    if (field) return field;
  }
  return nullptr;
}

template <class Base>
DictField* DictViewOf<Base>::FindMatchingField(const DictField& other) {
  if (DictField* named = this->FindFieldByQualifiedName(other.GetQualifiedName())) return named;
  return findShowing(*this, other);
}

template <class Base>
DictField* DictViewOf<Base>::FindFieldOfFormerVersion(const DictField& former) {
  DictField* named = this->FindFieldByQualifiedName(former.GetQualifiedName());
  const uint32_t tableId = former.GetTable() ? former.GetTable()->GetID() : 0;
  DictField* kept = FindFieldById(former.GetID(), tableId);
  if (named && named == kept && named->GetTable()->GetID() == tableId) return named;
  for (DictField* field : {kept, named})
    if (field && showSame(*field, former)) return field;
  if (DictField* same = findShowing(*this, former)) return same;
  // The name may have gone to a column that the former version shows too, under another name.
  const auto* table = dynamic_cast<const DictStoredTable*>(former.GetTable());
  return named && table && table->GetView() && findShowing(*table->GetView(), *named) ? nullptr : named;
}

template class DictViewOf<DictDocument>;
template class DictViewOf<DictQueryDocument>;

}  // namespace vr
