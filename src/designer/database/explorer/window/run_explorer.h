// The explorer as a dialog.
#pragma once
#include "designer/database/explorer/session.h"

namespace vr {

// Lets the user choose one data source: a table, or a server as a whole. Choosing none answers
// error::userCancelled.
ErrorCode RunDataExplorer(CWnd* owner, DataExplorerChoice&);
// Lets the user add tables to a report, and remove them again. The dialog opens beside a window that listens.
// While the explorer serves another one the answer is error::userCancelled.
ErrorCode RunDataExplorerForReport(CWnd* owner, DBOpenedDatabase&, DataExplorerListener* = nullptr);

}  // namespace vr
