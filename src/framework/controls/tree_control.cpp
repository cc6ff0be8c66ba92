#include "framework/controls/tree_control.h"

#include <algorithm>
#include <utility>

#include "framework/base/text.h"
#include "framework/dialogs/private_messages.h"
#include "framework/draw/shared_gdi.h"
#include "platform/base/text.h"
#include "platform/system/locale.h"
#include "platform/window/frame.h"

namespace vr {

bool QMTreeCtrl::Create(uint32_t style, Rect place, CWnd* parent, uint16_t id, bool multiSelect) {
  return CreateEx(0, style, place, parent, id, multiSelect);
}

bool QMTreeCtrl::CreateEx(uint32_t exStyle, uint32_t style, Rect place, CWnd* parent, uint16_t id,
                          bool multiSelect) {
  return CTreeCtrlEx::Create(style, exStyle, place, parent, id, multiSelect);
}

// ---- Filling

static void putCheck(TVITEM& item, int check, bool inImage) {
  if (inImage) {
    item.mask |= TVIF_IMAGE | TVIF_SELECTEDIMAGE;
    item.image = item.selectedImage = check;
  } else {
    item.mask |= TVIF_STATE;
    item.stateMask = TVIS_STATEIMAGEMASK;
    item.state = INDEXTOSTATEIMAGEMASK(std::max(check, 0));
  }
}

HTREEITEM QMTreeCtrl::InsertItem(std::string_view text, HTREEITEM parent, HTREEITEM after, int check,
                                 bool hasChildren, uintptr_t data) {
  TVINSERTSTRUCT insert{parent ? parent : TVI_ROOT,
                        after ? after : TVI_LAST,
                        {.mask = TVIF_TEXT | TVIF_CHILDREN | TVIF_PARAM,
                         .text = std::string(text),
                         .children = hasChildren,
                         .data = data}};
  if (check != kNoCheck) putCheck(insert.item, check, checksInImage);
  return CTreeCtrl::InsertItem(insert);
}

HTREEITEM QMTreeCtrl::InsertRootItem(std::string_view text, int check, bool hasChildren, uintptr_t data) {
  return InsertItem(text, 0, 0, check, hasChildren, data);
}

HTREEITEM QMTreeCtrl::InsertChildItem(HTREEITEM parent, std::string_view text, int check, bool hasChildren,
                                      uintptr_t data) {
  return InsertItem(text, parent, 0, check, hasChildren, data);
}

bool QMTreeCtrl::DeleteAllItems() {
  bool notified = std::exchange(notifyOwner, false);
  bool deleted = CTreeCtrl::DeleteAllItems();
  notifyOwner = notified;
  return deleted;
}

int QMTreeCtrl::GetItemCheck(HTREEITEM item) const {
  TVITEM asked{.mask = TVIF_IMAGE | TVIF_STATE, .item = item};
  GetItem(asked);
  return checksInImage ? asked.image : stateImageOf(asked.state);
}

bool QMTreeCtrl::SetItemCheck(HTREEITEM item, int check) {
  TVITEM changed{.item = item};
  putCheck(changed, check, checksInImage);
  return SetItem(changed);
}

int QMTreeCtrl::SetImageListFromBitmap(const Bitmap* strip) {
  constexpr int kSide = 16;
  constexpr Color kWhite = rgb(255, 255, 255);
  if (!images_) {
    images_ = CImageList(Size{kSide, kSide});
    images_.Add(Bitmap(kSide, kSide), kWhite);  // State image 0 means that there is none.
  }
  int first = strip ? images_.Add(*strip, kWhite) : images_.GetImageCount();
  SetImageList(images_, checksInImage ? TVSIL_NORMAL : TVSIL_STATE);
  return first;
}

// ---- Asking

bool QMTreeCtrl::NeedsChildren(HTREEITEM item) const {
  return CTreeCtrl::ItemHasChildren(item) && !GetChildItem(item);
}

bool QMTreeCtrl::IsItemVisible(HTREEITEM item) const {
  Rect text;
  return GetItemRect(item, text, /*textOnly=*/true);
}

static bool itemTextMatches(std::string text, std::string_view sought, bool contains) {
  QMString::TrimLeftSpaces(text);
  if (contains) return toUpper(text).find(toUpper(sought)) != std::string::npos;
  size_t length = characterCount(sought);
  return characterCount(text) >= length &&
         !CompareString(LOCALE_USER_DEFAULT, NORM_IGNORECASE, QMString::Left(text, int32_t(length)), sought);
}

HTREEITEM QMTreeCtrl::FindItemByText(std::string_view sought, bool contains) {
  for (HTREEITEM top = GetRootItem(); top; top = GetNextSiblingItem(top))
    if (HTREEITEM found = FindItemInBranch(top, sought, contains)) return found;
  return 0;
}

HTREEITEM QMTreeCtrl::FindItemInBranch(HTREEITEM branch, std::string_view sought, bool contains) {
  for (HTREEITEM item = branch; item; item = nextItemInDepth(*this, item, branch)) {
    if (itemTextMatches(GetItemText(item), sought, contains)) return item;
    if (NeedsChildren(item)) OnItemExpanding(item, true);
  }
  return 0;
}

HTREEITEM QMTreeCtrl::FindItemAfter(HTREEITEM item, std::string_view sought, bool contains) {
  while (item) {
    if (NeedsChildren(item)) OnItemExpanding(item, true);
    item = nextItemInDepth(*this, item);
    if (item && itemTextMatches(GetItemText(item), sought, contains)) return item;
  }
  return FindItemByText(sought, contains);
}

// ---- Selecting and opening

void QMTreeCtrl::SelectNextItem(HTREEITEM item) {
  HTREEITEM next = GetNextSiblingItem(item);
  if (HTREEITEM nextParent = GetNextSiblingItem(GetParentItem(item)); !next && nextParent)
    next = GetChildItem(nextParent);
  SelectItem(0);  // The item does not stay selected if the parent refuses the next one.
  SelectItem(next);
}

void QMTreeCtrl::ExpandBranch(HTREEITEM item, BranchChange change) {
  if (!ItemHasChildren(item)) return;
  Expand(item, change.expand);
  if (!change.recursive) return;
  for (HTREEITEM child = GetChildItem(item); child; child = GetNextSiblingItem(child))
    ExpandBranch(child, {.recursive = true});
}

// ---- Messages

static bool movesInTree(const Msg& m) {
  switch (m.id) {
    case WM_KEYDOWN: return m.wParam == VK_BACK || (m.wParam >= VK_PRIOR && m.wParam <= VK_DOWN);
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK: return true;
  }
  return false;
}

bool QMTreeCtrl::PreTranslateMessage(const Msg& m) {
  if (interactive || !movesInTree(m)) return CTreeCtrlEx::PreTranslateMessage(m);
  OnLockedInput();
  return true;
}

intptr_t QMTreeCtrl::OnMessage(const Msg& m) {
  switch (m.id) {
    case WM_CREATE:
      if (CTreeCtrlEx::OnMessage(m) == -1) return -1;
      SetFont(GetParent() ? GetParent()->GetFont() : GetSharedDialogFont());
      return 0;
    case WM_SETFOCUS:
      if (acceptFocus) break;
      passFocusOn();
      return 0;
    case WM_INITMENUPOPUP: UpdateMenu(*reinterpret_cast<CMenu*>(m.wParam)); return 0;
  }
  return CTreeCtrlEx::OnMessage(m);
}

void QMTreeCtrl::passFocusOn() {
  CWnd* frame = GetParent();
  while (frame && frame != GetTopLevelParent() && !dynamic_cast<CFrameWnd*>(frame))
    frame = frame->GetParent();
  if (frame) frame->SetFocus();
}

// The outermost window is asked first, so that the nearest one has the last word.
void QMTreeCtrl::UpdateMenu(CMenu& menu) {
  std::vector<CWnd*> targets{this};
  while (targets.back() != GetTopLevelParent()) targets.push_back(targets.back()->GetParent());
  for (auto target = targets.rbegin(); target != targets.rend(); ++target) menu.UpdateCommands(**target);
}

bool QMTreeCtrl::OnTreeNotify(const NotifyHeader& notice, intptr_t& answer) {
  const HWND window = handle();
  answer = askHook(notice);
  return answer || !windowFrom(window) || CTreeCtrlEx::OnTreeNotify(notice, answer);
}

// True is the notice's answer, and keeps it from the parent.
bool QMTreeCtrl::askHook(const NotifyHeader& notice) {
  auto event = [&]() -> auto& {
    return static_cast<const NMTREEVIEW&>(notice);
  };
  auto label = [&]() -> auto& {
    return static_cast<const NMTVDISPINFO&>(notice);
  };
  switch (notice.code) {
    case TVN_ITEMEXPANDING: return OnItemExpanding(event().newItem.item, event().action == TVE_EXPAND);
    case TVN_SELCHANGING: return OnSelChanging(event().oldItem.item, event().newItem.item);
    case TVN_BEGINLABELEDIT: return OnBeginLabelEdit(label().item.item);
    case TVN_ENDLABELEDIT:
      if (label().cancelled) return OnEndLabelEdit(label().item.item, {});
      return OnEndLabelEdit(label().item.item, label().item.text);
    case TVN_ITEMEXPANDED: OnItemExpanded(event().newItem.item, event().action == TVE_EXPAND); break;
    case TVN_SELCHANGED: OnSelChanged(event().oldItem.item, event().newItem.item); break;
    case TVN_BEGINDRAG: OnBeginDrag(event().newItem.item); break;
    case NM_CLICK: OnClick(event().at); break;
    case NM_RCLICK: OnItemRClick(itemUnder(event().at)); break;
    case NM_DBLCLK:
      if (HTREEITEM item = itemUnder(event().at)) OnItemDblClick(item);
      break;
  }
  return false;
}

HTREEITEM QMTreeCtrl::itemUnder(Point at) const {
  uint32_t part = 0;
  HTREEITEM item = HitTest(at, &part);
  return part & TVHT_ONITEM ? item : 0;
}

// A click on the selected item announces it once more.
void QMTreeCtrl::OnClick(Point at) {
  const HWND window = handle();
  uint32_t part = 0;
  HTREEITEM item = HitTest(at, &part);
  if (part & TVHT_ONITEM && item == GetSelectedItem()) {
    if (OnSelChanging(item, item) || !windowFrom(window)) return;
    postToOwner(QM_TREE_SEL_CHANGED, item);
  }
  OnItemClick(item, part);
}

// ---- Hooks

bool QMTreeCtrl::askOwner(uint32_t message, HTREEITEM item) {
  return notifyOwner && GetParent() && GetParent()->SendMessage(message, GetDlgCtrlID(), item);
}

void QMTreeCtrl::postToOwner(uint32_t message, HTREEITEM item) {
  if (notifyOwner && GetParent()) GetParent()->PostMessage(message, GetDlgCtrlID(), item);
}

bool QMTreeCtrl::OnItemExpanding(HTREEITEM item, bool expanding) {
  return askOwner(expanding ? QM_TREE_EXPANDING : QM_TREE_COLLAPSING, item);
}

void QMTreeCtrl::OnItemExpanded(HTREEITEM item, bool expanded) {
  postToOwner(expanded ? QM_TREE_EXPANDED : QM_TREE_COLLAPSED, item);
}

bool QMTreeCtrl::OnSelChanging(HTREEITEM, HTREEITEM to) {
  return askOwner(QM_TREE_SEL_CHANGING, to);
}

void QMTreeCtrl::OnSelChanged(HTREEITEM, HTREEITEM to) {
  postToOwner(QM_TREE_SEL_CHANGED, to);
}

bool QMTreeCtrl::OnBeginLabelEdit(HTREEITEM item) {
  return askOwner(QM_TREE_BEGIN_LABEL_EDIT, item);
}

bool QMTreeCtrl::OnEndLabelEdit(HTREEITEM item, std::optional<std::string_view>) {
  return askOwner(QM_TREE_END_LABEL_EDIT, item);
}

void QMTreeCtrl::OnItemRClick(HTREEITEM item) {
  askOwner(QM_TREE_RIGHT_CLICK, item);
}

void QMTreeCtrl::OnItemDblClick(HTREEITEM item) {
  askOwner(QM_TREE_DOUBLE_CLICK, item);
}

void QMTreeCtrl::OnBeginDrag(HTREEITEM item) {
  askOwner(QM_TREE_BEGIN_DRAG, item);
}

}  // namespace vr
