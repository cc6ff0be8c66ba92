// "Choose SQL Table": adds tables of the servers that the user is logged on to.
#pragma once
#include "framework/base/error.h"

namespace vr {

class CWnd;
class VAddTableController;

// Without a session the user logs on first. `goOn`: he asks for a database file. Cancelling answers
// error::userCancelled.
ErrorCode RunChooseSQLTableDialog(CWnd* parent, VAddTableController&, bool& goOn);

}  // namespace vr
