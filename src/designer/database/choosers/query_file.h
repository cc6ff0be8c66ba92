// Chooses a query file, which a report can read through.
#pragma once
#include <optional>
#include <string>

namespace vr {

class CWnd;

// The dialog begins in the folder of the last export, but nothing depends on that. A file without an
// extension counts as a query. Nothing: the user has cancelled, or chosen a file of another kind, and no
// message says so.
std::optional<std::string> ChooseQueryFile(CWnd* owner);

}  // namespace vr
