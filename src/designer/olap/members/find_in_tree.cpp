/*
 * Asks for a text and moves the selection of a tree to the next item that begins with it.
 * FindInTree first searches behind the selected item through findBehind, which walks the tree in
 * depth, and then from the top with the tree's own search. The selection changes only when
 * something is found.
 */
#include "designer/olap/members/find_in_tree.h"

#include "dialogs/report-fields.h"
#include "framework/app/message.h"
#include "framework/dialogs/dialog.h"
#include "platform/window/message_box.h"
#include "platform/window/wait_cursor.h"
#include "text_ids.h"

namespace vr {
namespace {

class VFindFieldNameDialog : public QMDialog {
 public:
  VFindFieldNameDialog(CWnd* parent, std::string& text) : QMDialog(kTemplate, parent), text_(text) {}

 private:
  using enum findFieldDialog::Id;
  void DoDataExchange(CDataExchange& x) override { DDX_Text(x, kText, text_); }

  // Refers to the caller's string, which must outlive the dialog.
  std::string& text_;
};

// Finds the next item with the text, and does not start over at the end.
HTREEITEM findBehind(QMTreeCtrl& tree, HTREEITEM item, const std::string& text) {
  const auto findFrom = [&](HTREEITEM first) {
    for (HTREEITEM branch = first; branch; branch = tree.GetNextSiblingItem(branch))
      if (const HTREEITEM found = tree.FindItemInBranch(branch, text, /*contains=*/false)) return found;
    return HTREEITEM(0);
  };
  if (tree.NeedsChildren(item)) {  // Opening a branch fills it; then it looks as before.
    tree.Expand(item, true);
    tree.Expand(item, false);
  }
  HTREEITEM found = findFrom(tree.GetChildItem(item));
  // Climbs towards the root and searches what follows each ancestor. From A1 in a tree of A (A1,
  // A2) and B, the order is the children of A1, then A2, then B. A itself is passed over, as it
  // stands before A1.
  for (; !found && item; item = tree.GetParentItem(item)) found = findFrom(tree.GetNextSiblingItem(item));
  return found;
}

}  // namespace

bool RunFindFieldNameDialog(CWnd* parent, std::string& text) {
  return VFindFieldNameDialog(parent, text).DoModal() == IDOK;
}

void FindInTree(CWnd* parent, QMTreeCtrl& tree, AtEndOfTree atEnd) {
  const HTREEITEM selected = tree.GetSelectedItem();
  std::string text = selected ? tree.GetItemText(selected) : std::string();
  if (!RunFindFieldNameDialog(parent, text) || text.empty()) return;

  const auto find = [&](HTREEITEM behind) {
    const CWaitCursor waiting;
    return behind ? findBehind(tree, behind, text) : tree.FindItemByText(text, /*contains=*/false);
  };
  const std::string notFound = resourceText(textId::searchTextNotFound);
  HTREEITEM found = selected ? find(selected) : 0;
  // Without a selection nothing has been searched yet, so there is no question to ask.
  if (!found && selected && atEnd == AtEndOfTree::AskFirst &&
      applicationMessageBox(notFound + resourceText(textId::askSearchFromTop), MB_YESNO, parent) != IDYES)
    return;
  // This search covers the whole tree, so it can end at the selected item again if no other one
  // fits.
  if (!found) found = find(0);
  if (!found) {
    applicationMessageBox(notFound, MB_OK, parent);
    return;
  }
  tree.SelectItem(found);
  tree.EnsureVisible(found);
}

}  // namespace vr
