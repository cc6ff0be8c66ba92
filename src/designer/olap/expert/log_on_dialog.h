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

// Is to log on to an OLAP server and add a cube of it. But no server has a log-on of its own for this, so it
// always answers error::notSupported, and users log on to such a server as to any other. `goOn` would tell
// that the user asks for another cube.
ErrorCode RunOLAPLogOnDialog(CWnd* parent, VAddTableController&, bool& goOn);

}  // namespace vr
