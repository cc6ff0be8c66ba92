// The values that a report remembers for the parameters of its stored procedures, one set for each procedure.
#pragma once
#include <string_view>

#include "database/drivers/sql_params.h"
#include "framework/base/error.h"

namespace vr {

class DBConnectionRecord;

struct DBParameterSync {
  bool mayPrompt = false;
  const DBParamList* callerValues = nullptr;  // They win over the remembered ones. May be null.
};
// Gives the parameters the values of the procedure's set, and asks for those that are missing.
ErrorCode SyncStoredProcParams(DBConnectionRecord&, std::string_view procedure, DBParamList&,
                               const DBParameterSync& = {});
ErrorCode RemoveStoredProcParamSet(DBConnectionRecord&, std::string_view procedure);

}  // namespace vr
