#include "olap/outline/selections.h"

#include <algorithm>
#include <set>

#include "database/definition/database_definition.h"
#include "olap/outline/olap_database.h"
#include "report/fields/database_field.h"
#include "report/needs/olap.h"

namespace vr {
namespace {

// The selection of one column.
class ColumnSelection final : public OlapSelection {
 public:
  ColumnSelection(DBOpenedDatabase& database, DBFieldHandle column) : database_(database), column_(column) {}

  void Select(std::string_view, std::vector<OlapMember> first, std::vector<OlapMember> second) override {
    std::ranges::move(second, std::back_inserter(first));
    std::ranges::move(added, std::back_inserter(first));
    if (first.empty() && !defaultMember.empty()) first.push_back({defaultMember, olapCode::Member, 1});
    result = OLAPDatabase::SetMembersFromList(database_, column_, first);
    // The same members once more, for what the outline tells of them.
    if (!result && !first.empty() && OLAPDatabase::HasOutline(database_))
      result = OLAPDatabase::AddMembers(database_, column_, first);
    selectsAll = first.empty();
  }

  std::vector<OlapMember> TakeSelection(std::string_view) override {
    std::vector<OlapMember> members;
    result = OLAPDatabase::ListSelectedMembers(database_, column_, members);
    if (!result) result = OLAPDatabase::ListNamedMembers(database_, column_, members);
    return members;
  }

  ErrorCode result;
  std::string defaultMember;      // is selected when nothing else is
  std::vector<OlapMember> added;  // to what the field hands over
  bool selectsAll = false;        // It has selected nothing.

 private:
  DBOpenedDatabase& database_;
  DBFieldHandle column_;
};

ErrorCode findHandle(DBDatabaseDefinition& database, const RDOLAPDatabaseFieldDefinition& field,
                     DBFieldHandle& handle) {
  handle = field.GetFieldHandle();
  return handle != kNoFieldHandle ? 0 : database.FindQualifiedField(field.GetFormulaName(), handle);
}

using ReadFields = std::span<RDFieldDefinition* const>;

// The selected members that show in none of the generations that are read. If they lie above these, the
// deepest one shows the members below them instead.
std::vector<OlapMember> hiddenAbove(RDOLAPCrossTabFieldDefinition& column, ReadFields fields) {
  std::vector<OlapMember> hidden;
  const RDOLAPDatabaseFieldDefinition* dimension = column.GetDimensionField();
  std::set<uint16_t> read;
  for (RDFieldDefinition* field : fields)
    if (auto* other = dynamic_cast<RDOLAPCrossTabFieldDefinition*>(field);
        other && other->GetDimensionField() == dimension)
      read.insert(other->GetGeneration());
  if (!dimension || read.empty() || column.GetGeneration() != *read.rbegin()) return hidden;
  for (const auto& [name, code, level] : dimension->GetMembers()) {
    const bool withChildren = code == olapCode::Children || code == olapCode::MemberAndChildren;
    if (code != olapCode::Member && !withChildren) continue;
    const auto nearest = read.lower_bound(uint16_t(level + (code == olapCode::Children)));
    if (nearest != read.end() && *nearest > level + withChildren)
      hidden.push_back({name, olapCode::DescendantsAtGeneration, level});
  }
  return hidden;
}

ErrorCode handOverOne(DBDatabaseDefinition& database, RDOLAPDatabaseFieldDefinition& field,
                      ReadFields fields) {
  DBFieldHandle handle = kNoFieldHandle;
  if (auto e = findHandle(database, field, handle)) return e;
  ColumnSelection selection(database.GetOpenedDatabase(), handle);
  auto* generation = dynamic_cast<RDOLAPCrossTabFieldDefinition*>(&field);
  if (!generation) {
    // The column shows a whole dimension, whose top member has its name.
    if (field.IsColumnPropertySet()) selection.defaultMember = field.GetShortName();
    field.HandOverSelection(selection);
    return selection.result;
  }
  // The selection of a generation is worked out from that of its dimension, whose members must be known. The
  // column of the dimension is read with it, but selects nothing unless the report shows it.
  RDOLAPDatabaseFieldDefinition* dimension = generation->GetDimensionField();
  if (dimension && std::ranges::find(fields, dimension) == fields.end()) {
    if (auto e = handOverOne(database, *dimension, fields)) return e;
    if (auto e =
            OLAPDatabase::SetMembersFromList(database.GetOpenedDatabase(), dimension->GetFieldHandle(), {}))
      return e;
  }
  selection.added = hiddenAbove(*generation, fields);
  generation->HandOverAdaptedSelection(selection);
  if (selection.result || !selection.selectsAll) return selection.result;
  return OLAPDatabase::LearnDimension(database.GetOpenedDatabase(), handle);  // It will show all members.
}

}  // namespace

ErrorCode HandOverSelections(DBDatabaseDefinition& database, ReadFields fields) {
  return guarded([&]() -> ErrorCode {
    // Members that a former selection named may be gone.
    if (const auto& outline = database.GetOpenedDatabase().outline) outline->ForgetSessions();
    // What the report showed before selects nothing any more.
    OLAPDatabase::DeselectAll(database.GetOpenedDatabase());
    for (RDFieldDefinition* field : fields)
      if (field->IsOlapField())
        if (auto e = handOverOne(database, static_cast<RDOLAPDatabaseFieldDefinition&>(*field), fields))
          return e;
    if (const auto& outline = database.GetOpenedDatabase().outline) outline->ForgetIndexes();
    return 0;
  });
}

ErrorCode LearnMembersOfRead(DBDatabaseDefinition& definition) {
  DBOpenedDatabase& database = definition.GetOpenedDatabase();
  if (!database.outline) return 0;
  return guarded([&]() -> ErrorCode {
    for (const auto& table : database.Connection().Tables()) {
      if (!OLAPDatabase::HasOutline(database) || !database.outline->HasLearnedOf(*table)) continue;
      OLAPOutlineReader reader(database, *table);
      if (auto e = reader.OpenOutline()) return e;
      for (const OlapColumn& column : OlapColumnsOf(*table))
        if (column.field == column.dimension)
          if (auto e = reader.LearnAgain(column)) return e;
    }
    return 0;
  });
}

}  // namespace vr
