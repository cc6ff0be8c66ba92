// "Choose Database": which database of an OLAP server a report reads.
#pragma once
#include <string>

#include "database/access/registry/session_handle.h"
#include "framework/base/error.h"

namespace vr {

class CWnd;
class VAddTableController;

// Begins with an open session, and ends with the one of the chosen server. Answers the table's location,
// "application.database"; empty: the user cancelled, or the server lists no databases.
std::string askForOlapDatabase(CWnd* parent, DBSessionHandle&);

// Logs on to an OLAP server, and adds a cube of it. `goOn`: the user asks for another one.
ErrorCode RunOLAPLogOnDialog(CWnd* parent, VAddTableController&, bool& goOn);

}  // namespace vr
