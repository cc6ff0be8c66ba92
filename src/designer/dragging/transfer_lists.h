// Pairs of lists between which the user drags rows.
//
//   VMoveListBox available_{this, kAvailable}, chosen_{this, kChosen};
//
//   available_.SetPartner(&chosen_), chosen_.SetPartner(&available_);
//
// Only texts travel: owners keep what belongs to a row by its text.
#pragma once
#include "designer/dragging/drag_tracker.h"
#include "framework/controls/drag_list_box.h"
#include "framework/dialogs/dialog_items.h"

namespace vr {

// A list whose selected rows are copied to the list where they are dropped. After a drop the target has the
// focus, and the owner hears LBN_SELCHANGE from this list.
class VTransferListBox : public ControlObject<QMDragListBox> {
 public:
  VTransferListBox(CWnd* owner, uint16_t id, uint32_t flags = 0);

  // The new row, which is selected; -1: there is no such row here.
  virtual int CopyEntryTo(int index, CListBox& target);
  // The rows become the target's only selected ones. Without a selection nothing changes.
  virtual void CopySelectionTo(CListBox& target);

 protected:
  virtual CListBox* FindTarget(Point onScreen) = 0;  // null: no drop there
  virtual void Drop(CListBox& target) { CopySelectionTo(target); }
  virtual std::string_view GetDragCursor() const { return dragPointer::Drop; }

  void transferSelection(CListBox& target, const std::function<void(int row)>& transfer);
  bool IsDragDistance(Point way) const override { return way != Point{}; }
  void OnBeginDrag() override;
  intptr_t OnMessage(const Msg&) override;

 private:
  DragTracker drag_;
};

class VPairedTransferListBox : public VTransferListBox {
 public:
  using VTransferListBox::VTransferListBox;
  void SetPartner(CListBox* partner) { partner_ = partner; }

 protected:
  CListBox* FindTarget(Point onScreen) override;

 private:
  CListBox* partner_ = nullptr;
};

// As VPairedTransferListBox, but the rows are moved, not copied.
class VMoveListBox : public VPairedTransferListBox {
 public:
  using VPairedTransferListBox::VPairedTransferListBox;
  virtual int MoveEntryTo(int index, CListBox& target);
  virtual void MoveSelectionTo(CListBox& target);

 protected:
  void Drop(CListBox& target) override { MoveSelectionTo(target); }
  std::string_view GetDragCursor() const override { return dragPointer::Move; }
};

// A plain list whose rows carry data.
class VDragDropListBox : public TDialogListBox {
 public:
  using TDialogListBox::TDialogListBox;
  virtual int AddEntry(std::string_view text, uintptr_t data) {
    const int row = AddString(text);
    SetItemData(row, data);
    return row;
  }
  virtual std::string GetEntryText(int index) const { return GetText(index); }
  virtual uintptr_t GetEntryData(int index) const { return GetItemData(index); }
};

}  // namespace vr
