// Opening a definition's database, with the user's help where that is needed and allowed.
#pragma once
#include "plugins/olap/common/cube/cube.h"

namespace vr::cube {

// Without a path, the user chooses a definition. A password that is missing or wrong is asked for. Afterwards
// the path is absolute, and the credentials are those that were taken, but for the password when the user has
// chosen another server than the definition's. Throws Failure, with the code for a cancel, or when the user
// is needed and there is no display or `mayPrompt` is false.
Database openOrAsk(std::string& path, Credentials&, bool mayPrompt = true);

}  // namespace vr::cube
