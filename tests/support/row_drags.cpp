/*
 * Turns two row names into mouse positions and drags between them. The rows are looked up when the
 * step runs, not when it is made.
 */
#include "support/row_drags.h"

#include "framework/controls/tree_control.h"
#include "platform/window/controls.h"
#include "support/stage.h"

namespace vr {
namespace {

MousePlace placeOf(CDialog& page, const DragEnd& end) {
  CWnd& control = *page.GetDlgItem(end.control);
  Rect place = control.GetClientRect();
  if (auto* tree = dynamic_cast<QMTreeCtrl*>(&control)) {
    const HTREEITEM node = tree->FindItemByText(end.row, false);
    if (!node) return {};
    tree->EnsureVisible(node);
    if (!tree->IsItemSelected(node))  // Others that are selected with it go along.
      DialogScript(page.templateId()).click(end.control, end.row).run(page);  // brings it into view
    tree->GetItemRect(node, place, true);
  } else if (auto* plain = dynamic_cast<CTreeCtrl*>(&control)) {
    // An empty text skips the search and leaves the whole client area as the place; otherwise the
    // visible rows are compared one by one.
    HTREEITEM node = end.row.empty() ? 0 : plain->GetRootItem();
    while (node && plain->GetItemText(node) != end.row) node = plain->GetNextVisibleItem(node);
    if (!node && !end.row.empty()) return {};
    if (node) plain->GetItemRect(node, place, true);
  } else if (auto* list = dynamic_cast<CListBox*>(&control)) {
    place = list->GetItemRect(list->FindStringExact(-1, end.row));
  }
  return {&control, middleOf(place)};
}

}  // namespace

std::function<bool(CDialog&)> drag(DragEnd from, DragEnd to, std::string typed) {
  return [=](CDialog& page) {
    // The start is looked up last, because finding a row may scroll a tree and change its
    // selection, and the dragged row has to be the selected one.
    const MousePlace end = placeOf(page, to), start = placeOf(page, from);
    if (!start.window || !end.window) return false;
    // The mouse first moves 9 to the right of the start and then goes to the end.
    dragMouse({start, {start.window, start.at + Point{9, 0}}, end}, 0, [&] {
      if (!typed.empty()) DialogScript(page.templateId()).keys(typed).run(page);
    });
    return true;
  };
}

}  // namespace vr
