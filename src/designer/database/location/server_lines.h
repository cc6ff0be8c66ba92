// The four lines about a server that dialogs show beside a list: what it is, its name, the database, the
// user.
#pragma once
#include "database/access/registry/server_log_on.h"

namespace vr {

class CDialog;

// Fills the texts 2440 to 2447 of the dialog. Null: they are empty.
void ShowServerLines(CDialog&, const DBLogOnTexts*);

}  // namespace vr
