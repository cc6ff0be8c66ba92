/*
 * Makes a tree's fields draggable: OnMessage offers messages to the tracker first, whose move
 * callback asks the window under the pointer and whose drop callback sends it the selected fields.
 */
#include "designer/dragging/drag_drop_tree.h"

#include "framework/dialogs/private_messages.h"

namespace vr {

static bool hasField(VFieldListItem& item) {
  return item.GetField();
}

VDragDropTree::VDragDropTree(VSimpleTreeOwner& owner)
    : VSimpleTree(owner),
      drag_(*this, {.onMove =
                        [this](Point at) {
                          drag_.Show(findDropTarget(*this, at) ? dragPointer::Drop : dragPointer::NoDrop);
                        },
                    .onDrop =
                        [this](Point at) {
                          drop(at);
                        }}) {}

void VDragDropTree::OnBeginDrag(HTREEITEM node) {
  VFieldListItem* item = fieldItemOf(*this, node);
  if (!item || !hasField(*item)) return;
  // drop reads the selection, not this node, so a node outside the selection must become selected
  // first.
  if (!IsItemSelected(node)) SelectItem(node);
  drag_.Begin();
}

void VDragDropTree::drop(Point at) {
  CWnd* target = findDropTarget(*this, at);
  if (!target) return;
  QMPtrArray<VFieldListItem> items = selectedFieldItems(*this, hasField);
  // The array is a local one: the receiver may use its address only until SendMessage returns.
  if (!items.IsEmpty()) target->SendMessage(QM_DROP, 0, intptr_t(&items));
}

intptr_t VDragDropTree::OnMessage(const Msg& m) {
  if (const auto answer = drag_.Handle(m)) return *answer;
  return VSimpleTree::OnMessage(m);
}

}  // namespace vr
