/*
 * Fills a list with a report's fields and drags them to windows that answer QM_QUERY_DROP. The
 * tracker's callbacks go through the virtual FindDropTarget and Drop, so the sibling list changes
 * the search and what is sent without touching the tracking.
 */
#include "designer/dragging/item_drag_lists.h"

#include "framework/dialogs/private_messages.h"

namespace vr {

VFieldItemDragList::VFieldItemDragList()
    : drag_(*this, {.onMove =
                        [this](Point at) {
                          drag_.Show(FindDropTarget(at) ? dragPointer::Drop : dragPointer::NoDrop);
                        },
                    .onDrop =
                        [this](Point at) {
                          Drop(at);
                        }}) {}

ErrorCode VFieldItemDragList::FillFromReport(RDFieldManager& fields, FieldListOptions options) {
  ResetContent();
  // Rows and items are cleared together and refilled in one order, since row numbers index items_.
  // After an error both stay empty.
  items_.DeleteAll();
  options.cubeFields = true;
  FieldList list;
  if (auto e = FieldListBuilder(fields, list, options).BuildFieldListWithDatabase()) return e;
  addFieldItems(items_, fields, list, options.memoAndBinary);
  for (const auto& item : items_) AddString(item->GetText());
  return 0;
}

bool VFieldItemDragList::CanDrag() {
  const int row = GetCurSel();
  return row >= 0 && row < items_.GetSize() && items_[row]->GetField();
}

void VFieldItemDragList::BeginDrag() {
  if (CanDrag()) drag_.Begin();
}

CWnd* VFieldItemDragList::FindDropTarget(Point at) {
  return findDropTarget(*this, at);
}

void VFieldItemDragList::Drop(Point at) {
  if (CWnd* target = FindDropTarget(at)) target->SendMessage(QM_DROP);
}

intptr_t VFieldItemDragList::OnMessage(const Msg& m) {
  if (const auto answer = drag_.Handle(m)) return *answer;
  return QMDragListBox::OnMessage(m);
}

CWnd* VSiblingFieldItemDragList::FindDropTarget(Point at) {
  Point onScreen;
  // Climbs to the direct child of the drop parent, so a control nested inside a sibling counts as
  // that sibling.
  CWnd* under = windowUnder(*this, at, onScreen);
  while (under && under->GetParent() != GetDropParent()) under = under->GetParent();
  if (!under || under == this) return nullptr;
  // The answer is read from the point, not from SendMessage: a receiver that leaves x as it was
  // refuses.
  const int x = onScreen.x;
  under->SendMessage(QM_QUERY_DROP, 0, intptr_t(&onScreen));
  return onScreen.x != x ? under : nullptr;
}

void VSiblingFieldItemDragList::Drop(Point at) {
  CWnd* target = FindDropTarget(at);
  if (!target) return;
  QMPtrArray<VFieldListItem> dragged;
  // The smaller count keeps the index valid for both rows and items.
  for (int row = 0; row < std::min(GetCount(), GetItems().GetSize()); ++row)
    if (GetSel(row) && GetItems()[row]->IsSelectable()) dragged.Add(GetItems()[row]);
  if (!dragged.IsEmpty()) target->SendMessage(QM_DROP, 0, intptr_t(&dragged));
}

}  // namespace vr
