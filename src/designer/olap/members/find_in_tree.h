// "Find Field...", which goes to the next item of a tree by the beginning of its text.
#pragma once
#include <string>

#include "framework/controls/tree_control.h"

namespace vr {

bool RunFindFieldNameDialog(CWnd* parent, std::string& text);  // false: cancelled

enum class AtEndOfTree { StartOver, AskFirst };
// Asks for a text and selects the next item behind the selected one, which fills closed branches on the way.
// Trees that fill them from a server may ask before they start over. The user is told when there is none.
void FindInTree(CWnd* parent, QMTreeCtrl&, AtEndOfTree);

}  // namespace vr
