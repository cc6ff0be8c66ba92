// A list box whose rows are field items of its dialog. It knows the current item, opens and closes tables by
// a double click, and keeps a button and a partner up to date.
//
//   FieldItems items_;
//   ItemListControl list_{this, kFields, items_};       // in the dialog
//   addFieldItems(items_, fields, list), list_.RefillEntries();
#pragma once
#include "designer/fields/field_list_item.h"
#include "framework/controls/drag_list_box.h"
#include "framework/dialogs/dialog_items.h"

namespace vr {

class ItemListControl;

// A control that acts on the list that had the focus last, such as a button that moves its rows.
// There is none yet.
class ItemListPartner {
 public:
  virtual ~ItemListPartner() = default;
  virtual void AttachList(ItemListControl&) = 0;
  virtual CWnd& GetButton() = 0;  // A double click in the list shows it pressed for a moment, and no more.
};

class ItemListControl : public ControlObject<QMDragListBox> {
 public:
  // The items stay those of the owner, and outlive the list.
  ItemListControl(CWnd* owner, uint16_t id, FieldItems& items, bool multiColumn = false, uint32_t flags = 0)
      : ControlObject(owner, id, flags), items_(items), multiColumn_(multiColumn) {}

  FieldItems& GetItems() const { return items_; }
  // Null unless exactly one row is selected, and that is a table or can be selected.
  VFieldListItem* GetCurrentItem() const { return currentItem_; }
  virtual int GetCurrentIndex() const;  // -1 unless exactly one row is selected
  virtual bool HasMultipleSelection() const;
  // Appends the items of the selected rows, and answers how many rows are selected.
  virtual int GetSelectedItems(QMPtrArray<VFieldListItem>&, bool skipContainers) const;

  virtual void ResetEntries();   // only the rows, not the items
  virtual void RefillEntries();  // a row for each item, behind those that are there
  virtual int InsertEntry(VFieldListItem&, int index = -1);  // only the row
  virtual int SelectEntryByText(std::string_view start, int after);
  virtual void SelectEntry(int index);  // -1: none

  virtual void SetPartner(ItemListPartner*);
  virtual void SetActionButton(CWnd*);  // The button is enabled while the current item can be grouped on.
  // Opens or closes the current item if it is a table. False: the double click means something else.
  virtual bool ToggleCurrentChildren();
  // Takes note of the selection. Call it after changing rows or selection by messages.
  virtual void RefreshCurrent();
  virtual void UpdateControls();

 protected:
  virtual void UpdateActionButton();
  virtual void OnEntrySetFocus();
  virtual void OnEntrySelChange();
  virtual bool OnEntryDblClk();  // True: it is dealt with.

  void SetupWindow() override;
  bool OnChildNotify(const Msg&, intptr_t& answer) override;
  intptr_t OnMessage(const Msg&) override;

 private:
  void updateColumnWidth();

  FieldItems& items_;
  const bool multiColumn_;
  VFieldListItem* currentItem_ = nullptr;
  ItemListPartner* partner_ = nullptr;
  CWnd* actionButton_ = nullptr;
};

}  // namespace vr
