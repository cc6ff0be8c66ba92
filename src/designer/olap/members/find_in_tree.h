// "Find Field...", which goes to the next item of a tree by the beginning of its text.
#pragma once
#include <string>

#include "framework/controls/tree_control.h"

namespace vr {

bool RunFindFieldNameDialog(CWnd* parent, std::string& text);  // false: cancelled

enum class AtEndOfTree { StartOver, AskFirst };
// Asks for a text, and selects the next item behind the selected one that begins with it. Branches on the way
// are filled. At the end the search starts over; where branches come from a server, it may ask first. The
// user is told when no item is found.
void FindInTree(CWnd* parent, QMTreeCtrl&, AtEndOfTree);

}  // namespace vr
