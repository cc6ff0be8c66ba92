/*
 * Shows numbered fields below two headings and keeps the selection on the fields. Create comes
 * first, then ShowHeadings, because fields are inserted, searched and sorted below the table item
 * it stores. An item's data tell the two sorts apart: 0 is a heading, and field 0 has 1. Scrolling
 * is reported to the dialog, which can pass it to a second tree.
 */
#include "designer/database/mapping/map_fields_tree.h"

#include <utility>

namespace vr {

void VMapFieldsTree::Create(CDialog& owner, uint16_t place) {
  constexpr uint32_t kStyle = WS_CHILD | WS_VISIBLE | WS_BORDER | WS_TABSTOP | TVS_HASBUTTONS | TVS_HASLINES |
                              TVS_LINESATROOT | TVS_SHOWSELALWAYS | TVS_DISABLEDRAGDROP;
  QMTreeCtrl::Create(kStyle, {}, &owner, id_);
  owner.PlaceOver(place, *this);
  VFieldTreeFiller::LoadImages(*this);
}

// ---- Headings and fields

void VMapFieldsTree::ShowHeadings(const std::string& database, FieldPicture picture,
                                  const std::string& table) {
  const HTREEITEM top = InsertRootItem(database, int(picture));
  table_ = InsertChildItem(top, table, int(FieldPicture::Table));
}

// A field's data are its number and 1, because those of a heading are 0.
HTREEITEM VMapFieldsTree::ShowField(size_t number, const std::string& name) {
  return InsertChildItem(table_, name, int(FieldPicture::DatabaseField), /*hasChildren=*/false, number + 1);
}

void VMapFieldsTree::RemoveFields() {
  SelectQuietly(0);
  while (const HTREEITEM field = GetFirstField()) DeleteItem(field);
}

// The selection is taken away first, or the tree would select the next field.
void VMapFieldsTree::RemoveSelectedField() {
  const HTREEITEM field = GetSelectedItem();
  SelectQuietly(0);
  DeleteItem(field);
}

void VMapFieldsTree::Open() {
  ExpandBranch(GetRootItem(), {.recursive = true});
}

HTREEITEM VMapFieldsTree::FindField(size_t number) const {
  // Ends with null if no field has the number, which SelectQuietly takes as no selection.
  HTREEITEM field = GetFirstField();
  while (field && GetItemData(field) != number + 1) field = GetNextSiblingItem(field);
  return field;
}

// ---- The selection

std::optional<size_t> VMapFieldsTree::GetSelectedField() const {
  const HTREEITEM selected = GetSelectedItem();
  const size_t data = selected ? GetItemData(selected) : 0;
  return data ? std::optional(data - 1) : std::nullopt;
}

void VMapFieldsTree::SelectQuietly(HTREEITEM field) {
  // Puts back the former value rather than true, so a tree that was already quiet stays so.
  const bool notified = std::exchange(notifyOwner, false);
  SelectItem(field);
  if (field) EnsureVisible(field);
  notifyOwner = notified;
}

// True refuses the selection.
bool VMapFieldsTree::OnSelChanging(HTREEITEM, HTREEITEM to) {
  // Selecting nothing is allowed, as SelectQuietly(0) needs it.
  const bool isHeading = to && !GetItemData(to);
  return isHeading;
}

intptr_t VMapFieldsTree::OnMessage(const Msg& m) {
  // A scroll that was passed on goes straight to the base class and is not reported again;
  // otherwise two trees would answer each other forever.
  if (m.id == VM_TREE_SCROLLED) return QMTreeCtrl::OnMessage({WM_VSCROLL, uintptr_t(m.lParam), 0});
  const intptr_t answer = QMTreeCtrl::OnMessage(m);
  if (m.id == WM_VSCROLL) GetParent()->SendMessage(VM_TREE_SCROLLED, id_, intptr_t(m.wParam));
  return answer;
}

}  // namespace vr
