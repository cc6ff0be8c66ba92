#pragma once
#include "database/access/database_dialogs.h"

namespace vr {

// The filters of a dialog for database files: the kinds that a driver here opens, and `others` that the
// caller opens. The first shows all of them, or what the user's own pattern says.
std::vector<DBFileFilter> DBFiltersForDatabases(std::vector<DBFileFilter> others);
bool DBHasOwnFilePattern();  // Whether the user has one.

}  // namespace vr
