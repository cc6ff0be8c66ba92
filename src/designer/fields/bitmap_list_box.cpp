/*
 * Keeps a list box in step with a list of field items that it owns: the item data of a row is a
 * bare pointer to an item. Loading only fills items_; Fill then makes the rows and leaves out what
 * its type rejects, so the two can differ in number. The ordered list instead inserts and removes
 * on both sides at the same index.
 */
#include "designer/fields/bitmap_list_box.h"

#include "framework/dialogs/private_messages.h"
#include "platform/window/message.h"
#include "report/fields/field_definition.h"
#include "report/fields/field_manager.h"

namespace vr {

// ---- The items

ErrorCode VBitmapListBox::LoadFromProvider(const std::function<ErrorCode(FieldItems&)>& append) {
  // The rows go first, because they point at the items that are deleted next.
  ResetContent();
  items_.DeleteAll();
  return append(items_);
}

ErrorCode VBitmapListBox::LoadFromFieldManager(RDFieldManager& fields, const FieldListOptions& options) {
  return LoadFromProvider([&](FieldItems& items) {
    FieldList list;
    if (auto e = FieldListBuilder(fields, list, options).BuildFieldListWithDatabase()) return e;
    addFieldItems(items, fields, list, options.memoAndBinary);
    return ErrorCode{};
  });
}

// ---- The rows

void VBitmapListBox::Fill(FieldType only) {
  only_ = only;
  CListBox::ResetContent();
  for (int32_t i = 0; i < items_.GetSize(); ++i)
    if (shows(i)) insertRow(-1, *items_[i], items_[i]->GetCaption());
}

bool VBitmapListBox::shows(int32_t index) const {
  VFieldListItem& item = *items_[index];
  if (only_ == FieldType::Unknown) return true;
  if (item.IsDatabaseField() || item.IsReportField()) return item.GetValueType() == only_;
  if (!item.IsTable() || !item.AreChildrenAdded()) return true;
  // An open table's columns are the run of database fields right behind it. With the table at 3
  // and its columns at 4 to 6, the scan ends at 7, or earlier at a column of the wanted type.
  for (++index; index < items_.GetSize() && items_[index]->IsDatabaseField(); ++index)
    if (items_[index]->GetValueType() == only_) return true;
  return false;
}

int VBitmapListBox::insertRow(int row, VFieldListItem& item, std::string_view text) {
  row = InsertString(row, text);
  SetItemData(row, reinterpret_cast<uintptr_t>(&item));
  return row;
}

VFieldListItem* VBitmapListBox::GetItemOfRow(int row) const {
  // For a missing row the list box itself would answer LB_ERR, which is -1 and would pass for a
  // pointer.
  return row < 0 || row >= GetCount() ? nullptr : reinterpret_cast<VFieldListItem*>(GetItemData(row));
}

bool VBitmapListBox::DrawItem(DRAWITEMSTRUCT& draw) {
  if (const VFieldListItem* item = GetItemOfRow(draw.item))
    painter_.Draw(draw, item, GetText(draw.item), GetFont());
  return true;
}

bool VBitmapListBox::MeasureItem(MEASUREITEMSTRUCT& item) {
  FieldRowPainter::Measure(item, *this);
  return true;
}

// ---- Tables that open and close

bool VBitmapListBox::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id == WM_COMMAND && m.code() == LBN_DBLCLK && expandOnDoubleClick)
    if (VFieldListItem* item = GetItemOfRow(GetCurSel()); item && item->IsTable()) toggleTable(*item);
  return VFieldDragListBox::OnChildNotify(m, answer);
}

void VBitmapListBox::toggleTable(VFieldListItem& table) {
  int32_t change = 0;
  if (auto e = table.ToggleChildren(items_, items_.Find(&table), /*indent=*/true, change))
    return QMReportError(QMSetError(error::tableListNotBuilt, e), GetParent());
  // Fill makes all rows anew, so the scroll position is saved here and the selection found again
  // by the table's address.
  const int top = GetTopIndex();
  Fill(only_);
  SetTopIndex(top);
  for (int row = 0; row < GetCount(); ++row)
    if (GetItemOfRow(row) == &table) SetCurSel(row);
}

// ---- Lists with an order

void VOrderListBox::InsertItem(int index, std::unique_ptr<VFieldListItem> item) {
  int row = FindItem(*item);
  if (row < 0) {
    // InsertString answers the real row: an append to five rows gives 5, not -1, and the item goes
    // into the list at that index. Moving the unique_ptr leaves the object where it is, so the
    // row's pointer stays good.
    row = insertRow(index < GetCount() ? index : -1, *item, GetRowText(*item));
    GetItems().InsertAt(At{row}, std::move(item));
  }
  SetCurSel(row);
}

int VOrderListBox::FindItem(VFieldListItem& item) {
  const RDFieldDefinition* field = item.GetField();
  for (int row = 0; field && row < GetCount(); ++row)
    if (GetItem(row)->StandsFor(*field)) return row;
  return -1;
}

int VNamedOrderListBox::FindItem(VFieldListItem& item) {
  return GetItems().Find(&item);
}

std::unique_ptr<VFieldListItem> VOrderListBox::RemoveItem(int index) {
  if (!GetItem(index)) return nullptr;
  DeleteString(index);
  // After the last of three rows goes, min(2, 1) selects row 1; after the only row, -1 clears the
  // selection.
  SetCurSel(std::min(index, GetCount() - 1));
  return GetItems().RemoveAt(index);
}

bool VOrderListBox::MoveItem(int from, int to) {
  if (from == to || !GetItem(from)) return false;
  // Removal shifts what follows: moving 1 to 4 inserts at 3, before the item that stood at 4,
  // while 3 to 1 needs no correction.
  InsertItem(from < to ? to - 1 : to, RemoveItem(from));
  return true;
}

void VOrderListBox::ResetContent() {
  CListBox::ResetContent();
  GetItems().DeleteAll();
}

intptr_t VOrderListBox::OnMessage(const Msg& m) {
  switch (m.id) {
    case WM_DESTROY: ResetContent(); break;
    case QM_QUERY_DROP: return true;
    case QM_DROP:
      modified = true;
      if (CWnd* parent = GetParent()) parent->SendMessage(m.id, m.wParam, m.lParam);
      return 0;
  }
  return VBitmapListBox::OnMessage(m);
}

}  // namespace vr
