#include "database/access/tables/table_parameters.h"

#include "database/access/remembered_parameters.h"
#include "database/access/server/server_services.h"
#include "database/access/tables/table_places.h"
#include "database/sources/server_source.h"

namespace vr {
namespace {

// The code is also that of a text that cannot be read as a value.
constexpr ErrorCode kValueTextRefused = error::indexInOtherDirectory;

// A copy of the table's parameters; nothing when it is no stored procedure.
ErrorCode parametersOfTable(const DBOpenedDatabase& database, size_t place,
                            std::optional<DBParamList>& list) {
  list.reset();
  if (DBDefQueryLogOn(database)) return 0;
  if (database.document) {
    DBTableSource* source = nullptr;
    if (auto e = DBDefSourceAt(database, place, source)) return e;
    if (source->IsStoredProcedure()) list = source->GetParameterList().value_or(DBParamList());
    return 0;
  }
  DBTableRecord* table = nullptr;
  if (auto e = DBDefTableAt(database, place, table)) return e;
  if (table->kind == TableKind::StoredProcedure) list = table->parameters.value_or(DBParamList());
  return 0;
}

// Without a place, it takes the first table that has parameters, and answers its place.
ErrorCode findTableParameter(const DBOpenedDatabase& database, DBTablePlace& place, size_t number,
                             DBParamDesc& parameter) {
  if (!place) place = DBDefFirstTableWithParams(database);
  std::optional<DBParamList> list;
  if (place)
    if (auto e = parametersOfTable(database, *place, list)) return e;
  if (!list) return QMSetError(error::badNumberOfFiles);
  if (number >= list->size()) return QMSetError(error::invalidParameterValues);
  parameter = (*list)[number];
  return 0;
}

}  // namespace

DBTablePlace DBDefFirstTableWithParams(const DBOpenedDatabase& database) {
  for (size_t place = 0; place < DBDefCountSessionTables(database); ++place) {
    std::optional<DBParamList> list;
    if (!parametersOfTable(database, place, list) && list && !list->empty()) return place;
  }
  return {};
}

ErrorCode DBDefParamCountAt(const DBOpenedDatabase& database, DBTablePlace place, size_t& count) {
  count = 0;
  if (!place) place = DBDefFirstTableWithParams(database);
  if (!place) return 0;
  std::optional<DBParamList> list;
  if (auto e = parametersOfTable(database, *place, list)) return e;
  if (list) count = list->size();
  return 0;
}

ErrorCode DBDefParamNameAndType(const DBOpenedDatabase& database, DBTablePlace place, size_t number,
                                std::string& name, SQLDataType& type) {
  DBParamDesc parameter;
  if (auto e = findTableParameter(database, place, number, parameter)) return e;
  name = parameter.name;
  type = parameter.sqlType;
  return 0;
}

ErrorCode DBDefParamValueText(const DBOpenedDatabase& database, DBTablePlace place, size_t number,
                              std::string& text) {
  DBParamDesc parameter;
  if (auto e = findTableParameter(database, place, number, parameter)) return e;
  text = parameter.FormatValueText().value_or("");
  return 0;
}

ErrorCode DBDefSetParamValueText(DBOpenedDatabase& database, DBTablePlace place, size_t number,
                                 std::string_view text) {
  DBParamDesc parameter;
  if (auto e = findTableParameter(database, place, number, parameter)) return e;
  if (text == "VRWNull")
    parameter.SetNull(DBParamDesc::Null::Force);
  else if (!parameter.ParseValueText(text))
    return QMSetError(kValueTextRefused);

  if (database.document) {
    DBTableSource* source = nullptr;
    if (auto e = DBDefSourceAt(database, *place, source)) return e;
    static_cast<DBServerTableSource*>(source)->GetParameter(number)->value =
        parameter.values.empty() ? "" : parameter.values.front().value;
    return 0;
  }
  DBTableRecord& table = *database.Connection().Tables()[*place];
  DBParamList list = *table.parameters;
  list[number] = std::move(parameter);
  if (auto e =
          SyncStoredProcParams(database.Connection(), table.physicalName, list, {.useDriverValues = true}))
    return e;
  table.parameters = std::move(list);
  return 0;
}

size_t DBDefCountAllItems(const DBOpenedDatabase& database) {
  return DBDefGetParameters(database).size();
}

ErrorCode DBDefFindItem(const DBOpenedDatabase& database, size_t number, DBParameterInfo& parameter) {
  std::vector<DBParameterInfo> all = DBDefGetParameters(database);
  if (number >= all.size()) return QMSetError(error::notSupported);
  parameter = std::move(all[number]);
  return 0;
}

}  // namespace vr
