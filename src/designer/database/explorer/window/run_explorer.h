// The explorer as a dialog.
#pragma once
#include "designer/database/explorer/session.h"

namespace vr {

// Lets the user choose one data source: a table, or a server as a whole. Choosing none answers
// error::userCancelled.
ErrorCode RunDataExplorer(CWnd* owner, DataExplorerChoice&);
// Lets the user add tables to a report, and remove them. While the explorer serves another window the answer
// is error::userCancelled.
ErrorCode RunDataExplorerForReport(CWnd* owner, DBOpenedDatabase&);

}  // namespace vr
