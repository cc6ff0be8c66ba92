/*
 * Lets the owner steer a drag of a list's rows. StartDrag notes the start and whether several rows
 * go; during the drag, tellOwner sends the owner both screen points, and its answer to
 * VM_FIELD_DRAG picks the pointer. The release sends VM_FIELD_DROP, whose answer is ignored.
 */
#include "designer/dragging/field_drag_list_box.h"

#include "designer/dragging/list_selection.h"
#include "framework/dialogs/private_messages.h"
#include "platform/window/pointer.h"

namespace vr {

VFieldDragListBox::VFieldDragListBox()
    : drag_(*this,
            {.onMove = [this](Point at) { drag_.Show(pointerFor(tellOwner(VM_FIELD_DRAG, at), several_)); },
             .onDrop =
                 [this](Point at) {
                   tellOwner(VM_FIELD_DROP, at);
                 }}) {}

void VFieldDragListBox::StartDrag() {
  const size_t rows = selectedRows(*this).size();
  if (!canDrag || rows == 0) return;
  several_ = rows > 1;
  start_ = ClientToScreen(GetPressPoint());
  drag_.Begin();
}

intptr_t VFieldDragListBox::tellOwner(uint32_t message, Point at) {
  // Lives only until SendMessage returns, so an owner that needs it later must copy it.
  const VFieldDrag drag{this, start_, ClientToScreen(at)};
  CWnd* owner = GetOwnerWindow();
  return owner ? owner->SendMessage(message, 0, intptr_t(&drag)) : intptr_t(DragAnswer::None);
}

intptr_t VFieldDragListBox::OnMessage(const Msg& m) {
  if (const auto answer = drag_.Handle(m)) return *answer;
  return QMDragListBox::OnMessage(m);
}

void VFieldDragListBox::DrawDropMark(std::optional<Point> onScreen) {
  const int row = onScreen ? ListBoxItemFromPoint(*this, ScreenToClient(*onScreen)) : -1;
  // Without a rectangle the mark goes.
  if (row >= 0 || !onScreen) showDropMark(*this, row >= 0 ? std::optional(GetItemRect(row)) : std::nullopt);
}

int ListBoxItemFromPoint(const CListBox& list, Point at) {
  const Rect area = list.GetClientRect();
  const int height = list.GetItemHeight();
  if (height < 1 || at.x < area.left || at.x > area.right || at.y < area.top || at.y > area.bottom) return -1;
  // Top row 5, height 16 and y = 40 give row 7; in a list of seven rows that is past the last,
  // hence -1.
  const int row = list.GetTopIndex() + at.y / height;
  return row < list.GetCount() ? row : -1;
}

}  // namespace vr
