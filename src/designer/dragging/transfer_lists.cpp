#include "designer/dragging/transfer_lists.h"

#include "designer/dragging/list_selection.h"
#include "platform/window/notifications.h"

namespace vr {

VTransferListBox::VTransferListBox(CWnd* owner, uint16_t id, uint32_t flags)
    : ControlObject(owner, id, flags),
      drag_(*this, {.onMove =
                        [this](Point at) {
                          drag_.Show(FindTarget(ClientToScreen(at)) ? GetDragCursor() : dragPointer::NoDrop);
                        },
                    .onDrop =
                        [this](Point at) {
                          CListBox* target = FindTarget(ClientToScreen(at));
                          if (!target) return;
                          Drop(*target);
                          target->SetFocus();
                          NotifyParent(*this, LBN_SELCHANGE);
                        }}) {}

void VTransferListBox::OnBeginDrag() {
  if (!selectedRows(*this).empty()) drag_.Begin();
}

intptr_t VTransferListBox::OnMessage(const Msg& m) {
  if (const auto answer = drag_.Handle(m)) return *answer;
  return ControlObject::OnMessage(m);
}

int VTransferListBox::CopyEntryTo(int index, CListBox& target) {
  if (index < 0 || index >= GetCount()) return LB_ERR;
  const int row = target.AddString(GetText(index));
  addToSelection(target, row);
  return row;
}

// Rows are transferred from the last to the first, so that those before it stay where they are.
void VTransferListBox::transferSelection(CListBox& target, const std::function<void(int row)>& transfer) {
  const std::vector<int> rows = selectedRows(*this);
  if (rows.empty()) return;
  clearSelection(target);
  for (size_t i = rows.size(); i-- > 0;) transfer(rows[i]);
}

void VTransferListBox::CopySelectionTo(CListBox& target) {
  transferSelection(target, [&](int row) { CopyEntryTo(row, target); });
}

CListBox* VPairedTransferListBox::FindTarget(Point onScreen) {
  if (!partner_ || !partner_->IsWindowVisible()) return nullptr;
  return partner_->GetClientRect().contains(partner_->ScreenToClient(onScreen)) ? partner_ : nullptr;
}

int VMoveListBox::MoveEntryTo(int index, CListBox& target) {
  const int row = CopyEntryTo(index, target);
  if (row >= 0) DeleteString(index);
  return row;
}

void VMoveListBox::MoveSelectionTo(CListBox& target) {
  transferSelection(target, [&](int row) { MoveEntryTo(row, target); });
}

}  // namespace vr
