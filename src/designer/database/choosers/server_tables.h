// "Choose SQL Table": a table of one of the servers that the user is logged on to.
#pragma once
#include <string>

#include "database/access/registry/session_handle.h"
#include "database/drivers/driver_api.h"
#include "framework/base/error.h"

namespace vr {

class CWnd;

struct ServerTableChoice {
  std::string location;
  TableKind kind = TableKind::Recurring;
  DBSessionHandle session = kNoSession;
};
// Without a session the user logs on first. `wantsFile` says whether a database file may be asked for
// instead, and then whether it was. Cancelling answers error::userCancelled.
ErrorCode ChooseServerTable(CWnd* owner, ServerTableChoice&, bool& wantsFile);

}  // namespace vr
