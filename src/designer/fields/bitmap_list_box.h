// Lists of field items with a picture for each kind of row. Their templates say `ownerdraw`.
//
//   ControlObject<VBitmapListBox> fields_{this, kFields};   // tables open and close by a double click
//   ControlObject<VOrderListBox> rows_{this, kRows};        // the user's choice, in an order of its own
//
//   fields_.LoadFromFieldManager(fields, options);
//   fields_.Fill(FieldType::Number);
#pragma once
#include <functional>

#include "designer/dragging/field_drag_list_box.h"
#include "designer/fields/field_row_painter.h"

namespace vr {

class VBitmapListBox : public VFieldDragListBox {
 public:
  VBitmapListBox() { canDrag = false; }
  bool expandOnDoubleClick = true;

  // ---- The items, which are not its rows yet. What `append` answers is the answer.
  FieldItems& GetItems() { return items_; }
  ErrorCode LoadFromProvider(const std::function<ErrorCode(FieldItems&)>& append);
  ErrorCode LoadFromFieldManager(RDFieldManager&, const FieldListOptions&);

  // Makes the rows. With a type there are only fields of this type, and an open table has its row if it has
  // such a field.
  void Fill(FieldType only = FieldType::Unknown);
  VFieldListItem* GetItemOfRow(int row) const;  // null if there is no such row

  bool DrawItem(DRAWITEMSTRUCT&) override;
  bool MeasureItem(MEASUREITEMSTRUCT&) override;

 protected:
  bool OnChildNotify(const Msg&, intptr_t& answer) override;
  int insertRow(int row, VFieldListItem&, std::string_view text);  // at the end for -1

 private:
  bool shows(int32_t index) const;
  void toggleTable(VFieldListItem&);

  FieldItems items_;
  FieldType only_ = FieldType::Unknown;
  const FieldRowPainter painter_{/*withHeadings=*/false};
};

// Item i is row i.
class VOrderListBox : public VBitmapListBox {
 public:
  VOrderListBox() { canDrag = true; }
  bool modified = false;  // Something was dropped on it.

  VFieldListItem* GetItem(int index) const { return GetItemOfRow(index); }
  // Adding an item selects it, or the item that stands for the same field already.
  void AddItem(std::unique_ptr<VFieldListItem> item) { InsertItem(-1, std::move(item)); }
  void InsertItem(int index, std::unique_ptr<VFieldListItem>);  // appends at -1 and past the end
  virtual int FindItem(VFieldListItem&);                        // -1: it is not there
  std::unique_ptr<VFieldListItem> RemoveItem(int index);        // selects the next one, or else the last
  // Puts an item before the item that now stands at `to`. False: nothing has moved.
  bool MoveItem(int from, int to);
  void ResetContent();

 protected:
  virtual std::string GetRowText(VFieldListItem& item) const { return item.GetCaption(); }
  intptr_t OnMessage(const Msg&) override;
};

// Shows the fields' names, and one field as often as it is added. No dialog has such a list yet.
class VNamedOrderListBox : public VOrderListBox {
 public:
  int FindItem(VFieldListItem&) override;

 protected:
  std::string GetRowText(VFieldListItem& item) const override { return item.GetDisplayText(true); }
};

}  // namespace vr
