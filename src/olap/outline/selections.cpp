#include "olap/outline/selections.h"

#include <algorithm>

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
    if (first.empty() && !defaultMember.empty()) first.push_back({defaultMember, olapCode::Member, 1});
    result = OLAPDatabase::SetMembersFromList(database_, column_, first);
    // The same members once more, for what the outline tells of them.
    if (!result && !first.empty() && OLAPDatabase::HasOutline(database_))
      result = OLAPDatabase::AddMembers(database_, column_, first);
  }

  std::vector<OlapMember> TakeSelection(std::string_view) override {
    std::vector<OlapMember> members;
    result = OLAPDatabase::ListSelectedMembers(database_, column_, members);
    if (!result) result = OLAPDatabase::ListNamedMembers(database_, column_, members);
    return members;
  }

  ErrorCode result;
  std::string defaultMember;  // is selected when nothing else is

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
  generation->HandOverAdaptedSelection(selection);
  if (selection.result || !generation->GetMembers().empty()) return selection.result;
  return OLAPDatabase::LearnDimension(database.GetOpenedDatabase(), handle);  // It will show all members.
}

}  // namespace

ErrorCode HandOverSelections(DBDatabaseDefinition& database, ReadFields fields) {
  return guarded([&]() -> ErrorCode {
    for (RDFieldDefinition* field : fields)
      if (field->IsOlapField())
        if (auto e = handOverOne(database, static_cast<RDOLAPDatabaseFieldDefinition&>(*field), fields))
          return e;
    if (const auto& outline = database.GetOpenedDatabase().outline) outline->ForgetIndexes();
    return 0;
  });
}

}  // namespace vr
