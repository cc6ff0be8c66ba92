#include "automation/database/table_data.h"

#include "database/access/registry/driver_names.h"
#include "database/access/tables/table_log_ons.h"
#include "errors.h"

namespace vr {
namespace {

// The server type that a server's table gets with a record set, which brings the records: from then on the
// server only has the definitions of the fields. People see the type as DBShownServerType says.
constexpr char kFieldDefinitionsOnly[] = "Vivuda Zero (Field Definitions Only)";

// Script hosts pass a reference to their variable.
const VARIANT& meantBy(const VARIANT& given) {
  return given.vt == (VT_BYREF | VT_VARIANT) ? *static_cast<const VARIANT*>(given.byref) : given;
}

// Of a record set the bytes are its address. The table holds it, and no report stores it.
Result<std::string> bytesOf(const VARIANT& data, bool takesRecordSet) {
  if (IsVariantString(data) && !takesRecordSet) return VariantToString(data) + '\0';
  if (!IsVariantDispatch(data) && !IsVariantUnknown(data))
    return IsVariantString(data) ? E_INVALIDARG : E_NOTIMPL;
  if (!takesRecordSet) return QMSetError(error::notSupported);
  const IUnknown* object = IsVariantDispatch(data) ? VariantToDispatch(data) : VariantToUnknown(data);
  if (!object) return E_INVALIDARG;
  return std::string(reinterpret_cast<const char*>(&object), sizeof object);
}

}  // namespace

Status SetTableData(DBDatabaseDefinitionProxy& proxy, uint16_t table, uint32_t tag, const VARIANT& data) {
  DBDatabaseDefinition& database = proxy.object();
  DBDriverInfo driver;
  if (auto e = database.GetTableDllInfo(table, driver)) return e;
  const bool takesRecordSet = tag == kRecordSetTag && DBIsRecordSetDriver(driver.file);
  auto [status, bytes] = bytesOf(meantBy(data), takesRecordSet);
  if (status) return status;
  if (auto e = database.SetTablePrivateData(table, {tag, std::move(bytes)})) return e;
  if (tag == kRecordSetTag && driver.onServer)
    if (auto e = DBDefApplyTableLogOnValues(database.GetOpenedDatabase(), table, kFieldDefinitionsOnly, {},
                                            DBWhichTables::OnlyThis))
      return e;
  proxy.TellTablesMoved();
  return {};
}

}  // namespace vr
