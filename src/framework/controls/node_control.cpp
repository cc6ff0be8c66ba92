// The two pictures of a pair or a check box follow each other in their image list, the first at an even
// number. A pair's id is the number of its second picture; a check box's id is that too, but negative.
#include "framework/controls/node_control.h"

#include <algorithm>
#include <utility>

#include "framework/draw/button_colours.h"

namespace vr {

bool CNodeCtrl::SubclassDlgItem(uint16_t id, CWnd& parent) {
  return CTreeCtrl::SubclassDlgItem(id, parent) && InitControl();
}

bool CNodeCtrl::InitControl() {
  SetUserValue(0);
  return true;
}

// ---- Pictures and fonts

int CNodeCtrl::addPictures(CImageList& list, uint32_t kind, const Bitmap& first, const Bitmap& second) {
  if (!list) list = CImageList(pictureSize_.value_or(Size{first.width(), first.height()}));
  // The state image 0 means that there is none, so the first two places stay unused.
  const int count = kind == TVSIL_STATE && !list.GetImageCount() ? 4 : 2;
  for (int i = 0; i < count; ++i) {
    const Bitmap& picture = i % 2 ? second : first;
    int width = std::min(picture.width(), list.GetImageSize().cx);
    list.Add(withTransparentCorner(partOf(picture, {0, 0, width, picture.height()})));
  }
  SetImageList(list, kind);
  return list.GetImageCount() - 1;
}

int CNodeCtrl::DefinePicture(const Bitmap& unselected, const Bitmap& selected) {
  if (checkBoxes_.GetImageCount() > stateImageOf(TVIS_STATEIMAGEMASK)) return 0;
  return -addPictures(checkBoxes_, TVSIL_STATE, unselected, selected);
}

int CNodeCtrl::DefinePicturePair(const Bitmap& closed, const Bitmap& open) {
  return addPictures(pairs_, TVSIL_NORMAL, closed, open);
}

int CNodeCtrl::DefineFont(const LOGFONT& font) {
  fonts_.push_back(font);
  return int(fonts_.size());
}

void CNodeCtrl::updatePictures(HTREEITEM node) {
  TVITEM item{
      .mask = TVIF_IMAGE | TVIF_SELECTEDIMAGE | TVIF_STATE, .item = node, .stateMask = TVIS_STATEIMAGEMASK};
  if (!GetItem(item)) return;
  auto oneOfTwo = [](int image, bool second) {
    return image - image % 2 + second;
  };
  int checkBox = stateImageOf(item.state);
  if (item.image < 0 && !checkBox) return;
  if (item.image >= 0) item.image = oneOfTwo(item.image, item.state & TVIS_EXPANDED);
  if (checkBox) item.state = INDEXTOSTATEIMAGEMASK(oneOfTwo(checkBox, item.state & TVIS_SELECTED));
  SetItem(item);
}

int CNodeCtrl::GetNotifyPicture() const {
  TVITEM item{.mask = TVIF_IMAGE | TVIF_STATE, .item = notice_.node};
  GetItem(item);
  if (notice_.part == TVHT_ONITEMSTATEICON) return -(stateImageOf(item.state) | 1);
  return notice_.part == TVHT_ONITEMICON && item.image >= 0 ? item.image | 1 : 0;
}

// ---- Records

NodeRecord CNodeCtrl::CreateRecord() {
  auto record = NodeRecord(++lastRecord_);
  records_[record].item = {.mask = TVIF_TEXT | TVIF_PARAM | TVIF_IMAGE | TVIF_STATE | TVIF_CHILDREN,
                           .stateMask = TVIS_STATEIMAGEMASK};
  return record;
}

CNodeCtrl::Record* CNodeCtrl::find(NodeRecord record) {
  auto found = records_.find(record);
  return found == records_.end() ? nullptr : &found->second;
}

bool CNodeCtrl::SetRecordText(NodeRecord record, std::string_view text) {
  Record* found = find(record);
  if (found) found->item.text = text;
  return found;
}

bool CNodeCtrl::SetRecordData(NodeRecord record, uintptr_t data) {
  Record* found = find(record);
  if (found) found->item.data = data;
  return found;
}

bool CNodeCtrl::SetRecordFont(NodeRecord record, int font) {
  Record* found = find(record);
  if (!found || font < 1 || size_t(font) > fonts_.size()) return false;
  found->font = font;
  return true;
}

bool CNodeCtrl::SetRecordPicture(NodeRecord record, int pair) {
  Record* found = find(record);
  if (!found || pair % 2 == 0 || !pairs_.GetImage(pair)) return false;
  found->item.image = pair - 1;
  found->item.children = 1;
  return true;
}

bool CNodeCtrl::SetRecordStatePicture(NodeRecord record, int checkBox) {
  Record* found = find(record);
  if (!found || (checkBox && !checkBoxes_.GetImage(-checkBox))) return false;
  found->item.state = checkBox ? INDEXTOSTATEIMAGEMASK(-checkBox - 1) : 0;
  return true;
}

bool CNodeCtrl::insert(NodeRecord record, HTREEITEM parent, HTREEITEM after) {
  Record* found = find(record);
  if (!found) return false;
  if (found->font && found->font != std::exchange(shownFont_, found->font))
    SetFont(fonts_[size_t(found->font - 1)]);
  found->item.item = InsertItem({parent ? parent : TVI_ROOT, after, found->item});
  return found->item.item;
}

bool CNodeCtrl::InsertRecord(HTREEITEM parent, NodeRecord record) {
  return insert(record, parent, TVI_LAST);
}

bool CNodeCtrl::InsertRecordAtPosition(int position, NodeRecord record) {
  HTREEITEM next = GetNodeAtIndex(position);
  if (!next) return position >= 0 && insert(record, 0, TVI_LAST);
  HTREEITEM previous = GetPrevSiblingItem(next);
  return insert(record, GetParentNode(next), previous ? previous : TVI_FIRST);
}

bool CNodeCtrl::InsertRecordAfter(HTREEITEM sibling, NodeRecord record) {
  return sibling && insert(record, GetParentNode(sibling), sibling);
}

HTREEITEM CNodeCtrl::FindRecordNode(NodeRecord record) const {
  auto found = records_.find(record);
  return found == records_.end() ? 0 : found->second.item.item;
}

// ---- Nodes

void CNodeCtrl::DeleteChildNodes(HTREEITEM node) {
  if (!node) return;
  std::vector<HTREEITEM> children;
  for (HTREEITEM child = GetFirstChild(node); child; child = GetNextSibling(child)) children.push_back(child);
  // From the last one on, no other has to move up.
  for (auto child = children.rbegin(); child != children.rend(); ++child) DeleteNode(*child);
}

void CNodeCtrl::DeleteNode(HTREEITEM node) {
  if (!node) return;
  HTREEITEM parent = GetParentNode(node);
  DeleteItem(node);
  updatePictures(parent);
}

bool CNodeCtrl::ExpandNode(HTREEITEM node, bool expand) {
  if (!node || !GetFirstChild(node) || !Expand(node, expand ? TVE_EXPAND : TVE_COLLAPSE)) return false;
  updatePictures(node);
  return true;
}

void CNodeCtrl::MarkNodeChildless(HTREEITEM node) {
  SetItem({.mask = TVIF_CHILDREN | TVIF_IMAGE, .item = node, .image = -1, .children = 0});
}

int CNodeCtrl::GetNodeLevel(HTREEITEM node) const {
  int level = 0;
  for (HTREEITEM above = GetParentNode(node); above; above = GetParentNode(above)) ++level;
  return level;
}

bool CNodeCtrl::HitTest(Point at) {
  hitNode_ = GetClientRect().contains(at) ? CTreeCtrl::HitTest(at) : 0;
  return hitNode_;
}

// ---- The focus and the selection

void CNodeCtrl::SetFocusNode(HTREEITEM node) {
  if (node != GetFocusNode()) SelectItem(node);
}

void CNodeCtrl::SelectNode(HTREEITEM node, bool select) {
  SetItemState(node, select ? TVIS_SELECTED : 0, TVIS_SELECTED);
  updatePictures(node);
}

void CNodeCtrl::SelectAll(bool select) {
  for (HTREEITEM node = GetRootItem(); node; node = nextItemInDepth(*this, node))
    if (IsNodeSelected(node) != select) SelectNode(node, select);
}

int CNodeCtrl::GetSelectedCount() const {
  int count = 0;
  for (HTREEITEM node = GetRootItem(); node; node = nextItemInDepth(*this, node))
    count += IsNodeSelected(node);
  return count;
}

void CNodeCtrl::selectByPress(HTREEITEM node, uintptr_t keys) {
  if (multiSelect_ && keys & MK_CONTROL) {
    SelectNode(node, !IsNodeSelected(node));
  } else if (multiSelect_ && keys & MK_SHIFT && GetFocusNode()) {
    int from = GetNodeIndex(GetFocusNode()), to = GetNodeIndex(node);
    SelectAll(false);
    for (int position = std::min(from, to); position <= std::max(from, to); ++position)
      SelectIndex(position, true);
  } else {
    SelectAll(false);
    SelectNode(node, true);
  }
  SetFocusNode(node);
}

// The plain tree has moved the selection with its caret.
void CNodeCtrl::caretMoved(const NMTREEVIEW& move) {
  SelectNode(move.oldItem.item, multiSelect_ && oldWasSelected_);
  SelectNode(move.newItem.item, !multiSelect_ || newWasSelected_);
}

// ---- What the user does

CNodeCtrl::Notice CNodeCtrl::noticeAt(Point at) const {
  Notice notice;
  notice.node = CTreeCtrl::HitTest(at, &notice.part);
  return notice;
}

intptr_t CNodeCtrl::OnMessage(const Msg& m) {
  switch (m.id) {
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: {
      Notice press = noticeAt(m.point());
      if (m.id == WM_LBUTTONDOWN && press.part & TVHT_ONITEM) selectByPress(press.node, m.wParam);
      return withUserInput(m, press);
    }
    case WM_KEYDOWN:
      if (m.wParam == VK_SPACE && multiSelect_) SelectNode(GetFocusNode(), !IsNodeSelected(GetFocusNode()));
      [[fallthrough]];
    case WM_CHAR: return withUserInput(m, {GetFocusNode()});
  }
  return CTreeCtrl::OnMessage(m);
}

intptr_t CNodeCtrl::withUserInput(const Msg& m, Notice input) {
  const HWND window = handle();
  input_ = input;
  intptr_t answer = CTreeCtrl::OnMessage(m);
  if (windowFrom(window)) input_.reset();
  return answer;
}

// When the program opens or closes the node, no input of the user is being handled, and no hook is called.
void CNodeCtrl::userOpensOrCloses(HTREEITEM node) {
  if (!input_ || input_->node != node) return;
  notice_ = *std::exchange(input_, {});
  if (GetNotifyFlag163())
    OnNodeClick();
  else
    OnNodeActivate();
}

bool CNodeCtrl::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id != WM_NOTIFY) return CTreeCtrl::OnChildNotify(m, answer);
  auto event = [&]() -> auto& {
    return *reinterpret_cast<const NMTREEVIEW*>(m.lParam);
  };
  switch (int32_t(m.code())) {
    case TVN_SELCHANGING:
      oldWasSelected_ = event().oldItem.state & TVIS_SELECTED;
      newWasSelected_ = event().newItem.state & TVIS_SELECTED;
      return false;
    case TVN_SELCHANGED: caretMoved(event()); return false;
    case TVN_ITEMEXPANDING: userOpensOrCloses(event().newItem.item); return false;
    case TVN_ITEMEXPANDED: updatePictures(event().newItem.item); return false;
    case TVN_BEGINDRAG:
      notice_ = noticeAt(event().at);
      OnNodeBeginDrag();
      return false;
    case NM_CLICK:
    case NM_DBLCLK:
      input_.reset();
      notice_ = noticeAt(event().at);
      if (notice_.node && int32_t(m.code()) == NM_CLICK)
        OnNodeClick();
      else if (notice_.node)
        OnNodeActivate();
      answer = 1;  // The plain tree would select, or open.
      return true;
  }
  return false;
}

}  // namespace vr
