// The messages by which the framework's controls and dialogs talk to the windows around them.
#pragma once
#include <cstdint>

namespace vr {

// ---- Modeless dialogs
// To the owner when the dialog closes; when WM_CLOSE closes it, twice: before that, so that the owner may
// delete it, and when its window goes. wParam is the template's id, lParam the QMModelessDialog.
inline constexpr uint32_t QM_MODELESS_CLOSED = 0x502;
// The owner was shown or hidden. wParam tells whether the owner is shown now.
inline constexpr uint32_t QM_OWNER_SHOWN = 0x503;
// Asks a TDialog whether it may be closed.
inline constexpr uint32_t QM_QUERY_CLOSE = 0x61A;

// ---- From a QMTreeCtrl to its parent. wParam is the tree's id, lParam the item.
inline constexpr uint32_t QM_TREE_EXPANDING = 0x520;     // Sent. Non-zero prevents it.
inline constexpr uint32_t QM_TREE_COLLAPSING = 0x521;    // Sent. Non-zero prevents it.
inline constexpr uint32_t QM_TREE_EXPANDED = 0x522;      // Posted.
inline constexpr uint32_t QM_TREE_COLLAPSED = 0x523;     // Posted.
inline constexpr uint32_t QM_TREE_SEL_CHANGING = 0x524;  // Sent. Non-zero prevents it.
inline constexpr uint32_t QM_TREE_SEL_CHANGED = 0x525;   // Posted.
inline constexpr uint32_t QM_TREE_RIGHT_CLICK = 0x526;   // Sent. The item is 0 when none is under the mouse.
inline constexpr uint32_t QM_TREE_DOUBLE_CLICK = 0x527;  // Sent.
inline constexpr uint32_t QM_TREE_BEGIN_DRAG = 0x528;    // Sent.
inline constexpr uint32_t QM_TREE_BEGIN_LABEL_EDIT = 0x529;  // Sent. Non-zero cancels it.
inline constexpr uint32_t QM_TREE_END_LABEL_EDIT = 0x530;    // Sent. Non-zero accepts the new text.

// ---- From a combo box to the windows around it, until one answers non-zero: the user pressed Enter. wParam
// is the combo box's id.
inline constexpr uint32_t QM_COMBO_ENTER = 0x531;

// ---- Drags between lists
// To the window under the mouse, which answers non-zero if it takes a drop. lParam points to a Point on the
// screen.
inline constexpr uint32_t QM_QUERY_DROP = 0x609;
// To the window on which entries were dropped. The sender says what lParam is.
inline constexpr uint32_t QM_DROP = 0x60A;
// From a VFieldDragListBox to its parent, with the VFieldDrag as lParam: the button was released; the mouse
// moves. The answer to the second is a DragAnswer.
inline constexpr uint32_t VM_FIELD_DROP = 0x508, VM_FIELD_DRAG = 0x509;

// ---- From a VTreeControl to its parent. Posted, with the tree as lParam: TREE_CLICK or TREE_DOUBLE_CLICK.
inline constexpr uint32_t VM_TREE_CLICK = 0x61E;
inline constexpr uintptr_t TREE_CLICK = 1194, TREE_DOUBLE_CLICK = 1184;
// Sent, with the VTreeDrag as lParam: a drag is about to begin, which non-zero allows; the mouse moves, which
// takes a DragAnswer; the button was released.
inline constexpr uint32_t VM_TREE_BEGIN_DRAG = 0x61F, VM_TREE_DRAG = 0x620, VM_TREE_DROP = 0x621;

// ---- From a drag manager's list to its owner. wParam is the list, as a handle, unless something else is
// said; lParam a VFieldListItem.
inline constexpr uint32_t DM_ITEM_DROPPED = 0x9F2;  // The item is to get a row behind the list's current one.
// The same, after the list has lost the item's row. The item goes when the owner has answered.
inline constexpr uint32_t DM_ITEM_MOVED = 0x9F3;
// The item's row goes, and has gone. wParam is the list that loses it.
inline constexpr uint32_t DM_ITEM_REMOVING = 0x9F4, DM_ITEM_REMOVED = 0x9F5;
inline constexpr uint32_t DM_DELETE_CONTAINER = 0x9F6;  // The Delete key was pressed on a table.
inline constexpr uint32_t DM_RIGHT_CLICK = 0x9F8;       // lParam points to a Point on the screen.
inline constexpr uint32_t DM_ITEMS_DROPPED = 0x9F9;     // lParam points to the array of the items.
inline constexpr uint32_t DM_IDLE = 0x9FC;      // Each second without input. lParam points to the last press.
inline constexpr uint32_t DM_ACTIVITY = 0x9FD;  // A key or the mouse, outside a drag. Also from trees.
// A list hands the first on to its owner as the second. Nothing in this system sends the first.
inline constexpr uint32_t DM_RELAY = 0xDE8, DM_RELAYED = 0xDE9;

// ---- From a BalloonHelpWnd to its owner, which dismisses it. DM_ACTIVITY has the same number; no window
// handles both.
inline constexpr uint32_t QM_DISMISS_BALLOON = 0x9FD;

// ---- Posted by a VComboBoxEx to itself, to set its text. wParam tells how often to post it again first;
// nothing here gives more than 0.
inline constexpr uint32_t QM_COMBO_SET_TEXT = 0x47B;

// ---- From a VTabButtonStrip to its owner. wParam is the tab's index, lParam the strip's window.
inline constexpr uint32_t QM_TAB_SELECTED = 0xA01;
inline constexpr uint32_t QM_TAB_ACTIVATED = 0xA09;

// Whether a control tells by this message that the user has done something.
constexpr bool isPrivateNotification(uint32_t message) {
  return (message >= QM_TREE_EXPANDING && message <= QM_COMBO_ENTER) || message == QM_DROP ||
         message == VM_FIELD_DROP || (message >= VM_TREE_CLICK && message <= VM_TREE_DROP) ||
         (message >= DM_ITEM_DROPPED && message <= DM_ITEMS_DROPPED);
}

}  // namespace vr
