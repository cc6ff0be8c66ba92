// The messages by which the framework's controls and dialogs talk to the windows around them.
#pragma once
#include <cstdint>

namespace vr {

// ---- Modeless dialogs
// To the owner when the dialog closes. wParam is the template's id, lParam the QMModelessDialog.
inline constexpr uint32_t QM_MODELESS_CLOSED = 0x502;
// From the owner. wParam tells whether the owner is shown now.
inline constexpr uint32_t QM_OWNER_SHOWN = 0x503;
// To a TDialog, which answers whether it may be closed.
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

// ---- From a BalloonHelpWnd to its owner, which dismisses it.
inline constexpr uint32_t QM_DISMISS_BALLOON = 0x9FD;

// ---- Posted by a VComboBoxEx to itself, to set its text. wParam tells how often to post it again first.
inline constexpr uint32_t QM_COMBO_SET_TEXT = 0x47B;

// ---- From a VTabButtonStrip to its owner. wParam is the tab's index, lParam the strip's window.
inline constexpr uint32_t QM_TAB_SELECTED = 0xA01;
inline constexpr uint32_t QM_TAB_ACTIVATED = 0xA09;

// Whether a control tells by this message that the user has done something.
constexpr bool isPrivateNotification(uint32_t message) {
  return (message >= QM_TREE_EXPANDING && message <= QM_COMBO_ENTER) || message == QM_DROP;
}

}  // namespace vr
