// "Choose Database": which database of an OLAP server a report reads.
#pragma once
#include <string>

#include "database/access/registry/session_handle.h"

namespace vr {

class CWnd;

// Begins with an open session, and ends with the one of the chosen server. Answers the table's location,
// "application.database"; empty: the user cancelled, or the server lists no databases.
std::string askForOlapDatabase(CWnd* parent, DBSessionHandle&);

}  // namespace vr
