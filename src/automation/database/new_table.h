// Adding a table that a client describes.
#pragma once
#include "automation/database/database_proxy.h"
#include "database/drivers/driver_api.h"
#include "database/drivers/sql_params.h"

namespace vr {

struct NewTable {
  std::string location, subLocation, connectText;
  ComPtr<IUnknown> recordSet;  // It is the table; then there is no location, and no connect text.
  TableKind kind = TableKind::Recurring;
  std::optional<DBClientLogOn> logOn;     // Without it the table lies in a file.
  std::optional<DBParamList> parameters;  // Without them, the user is asked what the procedure needs.
};

// An argument of another type than the table needs answers DISP_E_TYPEMISMATCH.
Status TakeConnectInfo(NewTable&, const VARIANT&);
// Takes an IParameterValueInfos, or nothing. What it fails to give is left out. Values of different types for
// one parameter answer error::invalidParameterValues.
Status TakeParameterValues(NewTable&, const VARIANT&);

Status AddTable(DBDatabaseDefinitionProxy&, NewTable);

}  // namespace vr
