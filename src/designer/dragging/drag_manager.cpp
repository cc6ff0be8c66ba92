/*
 * Carries field items from a list or a tree into a list. ItemDrag holds the items and the present
 * receiver; its tracker's callbacks find the list under the pointer, let it mark a row and, on
 * release, hand it the drag. The receiving list makes no new row itself but tells its owner, and
 * may then take a moved row out of the source. Telling the owner runs code that can destroy
 * windows, so handles are kept across such calls and looked up again with windowFrom.
 */
#include "designer/dragging/drag_manager.h"

#include "designer/dragging/list_selection.h"
#include "framework/dialogs/private_messages.h"
#include "platform/window/application.h"
#include "platform/window/pointer.h"

namespace vr {

// ---- The side where a drag began

ItemDrag::ItemDrag(CWnd& source)
    : source_(source),
      tracker_(source, {.onMove = [this](Point at) { moveTo(at); },
                        .onDrop = [this](Point at) { drop(at); },
                        .onCancel =
                            [this] {
                              setReceiver(nullptr);
                            }}) {}

void ItemDrag::Begin(QMPtrArray<VFieldListItem> items) {
  if (items.IsEmpty()) return;
  items_ = std::move(items);
  tracker_.Begin();
}

std::optional<intptr_t> ItemDrag::Handle(const Msg& m) {
  return tracker_.Handle(m);
}

DragManagerListBox* ItemDrag::GetSourceList() const {
  return dynamic_cast<DragManagerListBox*>(&source_);
}

bool ItemDrag::Copies() const {
  const DragManagerListBox* list = GetSourceList();
  // GetKeyState is negative while the key is down. This is asked anew at each move and at the
  // drop, so pressing Ctrl in mid-drag turns a move into a copy.
  return !list || !list->CanMoveItems() || GetKeyState(VK_CONTROL) < 0;
}

// The present receiver has the first claim, even when the pointer is already just outside it and
// over another list; otherwise it could not scroll. The source itself counts only if it allows
// reordering.
DragManagerListBox* ItemDrag::findReceiver(Point onScreen) const {
  auto* present = dynamic_cast<DragManagerListBox*>(windowFrom(receiver_));
  if (present && present->KeepsDrag(onScreen)) return present;
  auto* under = dynamic_cast<DragManagerListBox*>(windowFromPoint(onScreen));
  return under && (under != &source_ || under->AllowsReorder()) ? under : nullptr;
}

void ItemDrag::setReceiver(DragManagerListBox* receiver) {
  auto* former = dynamic_cast<DragManagerListBox*>(windowFrom(receiver_));
  if (former && former != receiver) former->LeaveDrag();
  // A handle is stored instead of a pointer, so that a list destroyed during the drag is noticed
  // at the next lookup.
  receiver_ = receiver ? receiver->handle() : 0;
}

void ItemDrag::moveTo(Point at) {
  const Point onScreen = source_.ClientToScreen(at);
  DragManagerListBox* receiver = findReceiver(onScreen);
  setReceiver(receiver);
  if (receiver) receiver->MarkDrop(onScreen);
  tracker_.Show(!receiver              ? dragPointer::NoDrop
                : !Copies()            ? dragPointer::Move
                : items_.GetSize() > 1 ? dragPointer::DropSeveral
                                       : dragPointer::Drop);
}

void ItemDrag::drop(Point at) {
  const Point onScreen = source_.ClientToScreen(at);
  DragManagerListBox* receiver = findReceiver(onScreen);
  setReceiver(receiver);
  if (!receiver) return;
  receiver->MarkDrop(onScreen);
  // Cleared before the receiver acts: the next drag must not begin with this list as its present
  // receiver, and nothing here touches the drag's members after the owner has been told.
  receiver_ = 0;
  // A release in the scroll margin still finds the receiver but is no drop; the list just gets its
  // selection back.
  if (receiver->GetClientRect().contains(receiver->ScreenToClient(onScreen)))
    receiver->TakeDrop(*this);
  else
    receiver->LeaveDrag();
}

// ---- The lists

namespace {
enum : uint32_t { kIdleTimer = 1, kScrollTimer };
constexpr uint32_t kIdleMilliseconds = 1000, kScrollMilliseconds = 100;
constexpr int kScrollMargin = 8;  // pixels above and below a list
}  // namespace

DragManagerListBox::DragManagerListBox(CWnd* owner, uint16_t id, FieldItems& items, Options options,
                                       uint32_t flags)
    : OwnerDrawFieldListBox(owner, id, items, options.multiColumn, flags), options_(options), drag_(*this) {}

DragManagerListBox::~DragManagerListBox() {
  KillTimer(kIdleTimer);
}

void DragManagerListBox::InsertItem(std::unique_ptr<VFieldListItem> item, int index) {
  // Taken before the item is moved away, because the unique_ptr is empty by the time the row is
  // made.
  VFieldListItem& inserted = *item;
  GetItems().InsertAt(At{index}, std::move(item));
  InsertEntry(inserted, index);
  RefreshCurrent();
}

// Item and row go together, as one number serves as the index of both. The caller becomes the
// item's owner, which keeps it alive for the message sent after the removal.
std::unique_ptr<VFieldListItem> DragManagerListBox::RemoveItem(const VFieldListItem& item) {
  const int32_t row = GetItems().Find(&item);
  if (row == kNotFound) return nullptr;
  std::unique_ptr<VFieldListItem> removed = GetItems().RemoveAt(row);
  DeleteString(row);
  RefreshCurrent();
  return removed;
}

// ---- Where a drag would go

bool DragManagerListBox::KeepsDrag(Point onScreen) const {
  return GetClientRect().inflated(0, kScrollMargin).contains(ScreenToClient(onScreen));
}

void DragManagerListBox::MarkDrop(Point onScreen) {
  // Saved only at the first mark of a drag; a later call would save the mark itself.
  if (!formerSelection_) formerSelection_ = selectedRows(*this);
  const Point at = ScreenToClient(onScreen);
  const bool scrolls = at.y < 0 || at.y >= GetClientRect().bottom;
  // With top row 10, rows 16 high and y = 40 this is row 12; y = -3 gives row 9, just above the
  // view. The maximum avoids a division by zero.
  const int row = at.y < 0 ? GetTopIndex() - 1 : GetTopIndex() + at.y / std::max(GetItemHeight(), 1);
  if (const int last = GetCount() - 1; last >= 0) {
    clearSelection(*this);
    addToSelection(*this, std::clamp(row, 0, last));
    RefreshCurrent();
  }
  // The timer calls MarkDrop again with the cursor's position, so scrolling goes on while the
  // mouse rests beyond an edge.
  if (scrolls)
    SetTimer(kScrollTimer, kScrollMilliseconds);
  else
    KillTimer(kScrollTimer);
}

void DragManagerListBox::LeaveDrag() {
  KillTimer(kScrollTimer);
  if (!formerSelection_) return;
  // Emptying the saved selection makes a second call harmless and lets the next drag save a fresh
  // one.
  const std::vector<int> rows = *std::exchange(formerSelection_, std::nullopt);
  clearSelection(*this);
  for (const int row : rows) addToSelection(*this, row);
  RefreshCurrent();
}

// ---- What a drop does

void DragManagerListBox::TakeDrop(const ItemDrag& drag) {
  KillTimer(kScrollTimer);
  // The former selection is dropped, not restored: the marked row must stay current, since it
  // tells the owner where the new row belongs.
  formerSelection_.reset();
  if (drag.GetItems().GetSize() == 1)
    dropSingle(drag);
  else
    NotifyItemsDropped(drag.GetItems());
}

void DragManagerListBox::dropSingle(const ItemDrag& drag) {
  VFieldListItem& item = *drag.GetItems()[0];
  // Null for a copy and for a tree. With Ctrl held, even a drop on the list's own rows is
  // therefore a new item for the owner, not a reordering.
  DragManagerListBox* from = drag.Copies() ? nullptr : drag.GetSourceList();
  if (from == this) return moveWithin(item);
  // Fetched before the owner is told, since `from` may dangle afterwards. It is 0 when the source
  // keeps its row, and the function then ends after the message.
  const HWND source = from && from->RemovesMovedItems() ? from->handle() : 0;
  NotifyItemDropped(item);
  // The owner may have closed the source, or removed the item itself.
  if (!windowFrom(source) || from->GetItems().Find(&item) == kNotFound) return;
  // The first message goes out while the item is still in its list, the second when it is out but
  // not yet destroyed.
  NotifyItemRemoving(*from, item);
  if (const auto removed = from->RemoveItem(item)) NotifyItemRemoved(*from, *removed);
}

// The owner puts the row behind the current one, so that it takes the place of the marked one.
void DragManagerListBox::moveWithin(VFieldListItem& item) {
  const int marked = GetCurrentIndex();
  if (marked == GetItems().Find(&item)) return;
  NotifyItemRemoving(*this, item);
  const std::unique_ptr<VFieldListItem> moved = RemoveItem(item);
  if (!moved) return;
  clearSelection(*this);
  // Rows A B C D, A dropped on C: marked is 2, B C D remain, row 1 (C) becomes current and the
  // owner makes B C A D. D dropped on B: marked is 1, A becomes current, giving A D B C. Marked 0
  // gives -1, and the row goes to the front.
  SelectEntry(marked - 1);
  NotifyItemMoved(*moved);
}

void DragManagerListBox::OnDeleteKey() {
  const int row = GetCurrentIndex();
  if (row < 0 || row >= GetItems().GetSize()) return;
  VFieldListItem& item = *GetItems()[row];
  if (mayDelete_ && !mayDelete_(item)) return;
  if (item.IsContainer()) {
    // A container's row is not removed here; that is left to the owner.
    tellOwner(DM_DELETE_CONTAINER, *this, &item);
    return;
  }
  NotifyItemRemoving(*this, item);
  const std::unique_ptr<VFieldListItem> removed = RemoveItem(item);
  if (!removed) return;
  // The following row moves up into the selection. Deleting row 4 of five selects row 3, the new
  // last one; an emptied list gives -1.
  SelectEntry(std::min(row, GetCount() - 1));
  NotifyItemRemoved(*this, *removed);
}

// ---- What the owner is told

intptr_t DragManagerListBox::tellOwner(uint32_t message, const CWnd& list, const void* what) {
  CWnd* owner = GetOwnerDialog();
  // `list` is the one concerned, which for a removal may be the source of the drag. SendMessage
  // waits for the owner, so `what` may point to a local variable.
  return owner ? owner->SendMessage(message, list.handle(), intptr_t(what)) : 0;
}
void DragManagerListBox::NotifyItemDropped(VFieldListItem& item) {
  tellOwner(DM_ITEM_DROPPED, *this, &item);
}
void DragManagerListBox::NotifyItemMoved(VFieldListItem& item) {
  tellOwner(DM_ITEM_MOVED, *this, &item);
}
void DragManagerListBox::NotifyItemRemoving(const CWnd& from, VFieldListItem& item) {
  tellOwner(DM_ITEM_REMOVING, from, &item);
}
void DragManagerListBox::NotifyItemRemoved(const CWnd& from, VFieldListItem& item) {
  tellOwner(DM_ITEM_REMOVED, from, &item);
}
void DragManagerListBox::NotifyItemsDropped(const QMPtrArray<VFieldListItem>& items) {
  tellOwner(DM_ITEMS_DROPPED, *this, &items);
}
void DragManagerListBox::OnIdleTick() {
  const Point at = GetPressPoint();
  tellOwner(DM_IDLE, *this, &at);
}
void DragManagerListBox::OnActivity() {
  KillTimer(kIdleTimer);
  if (CWnd* owner = GetOwnerDialog()) owner->SendMessage(DM_ACTIVITY);
  SetTimer(kIdleTimer, kIdleMilliseconds);
}

// ---- Messages

void DragManagerListBox::OnBeginDrag() {
  QMPtrArray<VFieldListItem> items;
  // Containers are left out of a multiple selection, and a single row must be a field item.
  // Otherwise the array stays empty and no drag begins.
  if (HasMultipleSelection())
    GetSelectedItems(items, /*skipContainers=*/true);
  else if (VFieldListItem* item = GetCurrentItem(); item && item->IsFieldItem())
    items.Add(item);
  drag_.Begin(std::move(items));
}

intptr_t DragManagerListBox::OnMessage(const Msg& m) {
  // During a drag the tracker answers mouse and key messages, so they neither count as activity
  // nor reach the list's own handling.
  if (const auto answer = drag_.Handle(m)) return *answer;
  const HWND window = handle();  // The owner may destroy the list when it is told something.
  switch (m.id) {
    case WM_TIMER:
      if (m.wParam == kIdleTimer) OnIdleTick();
      if (m.wParam == kScrollTimer) MarkDrop(GetCursorPos());
      if (m.wParam == kIdleTimer || m.wParam == kScrollTimer) return 0;
      break;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
    case WM_MOUSEMOVE:
      OnActivity();
      // OnActivity and OnDeleteKey both run the owner's code, hence a lookup of the window after
      // each of them.
      if (m.id == WM_KEYDOWN && m.wParam == VK_DELETE && windowFrom(window)) OnDeleteKey();
      if (!windowFrom(window)) return 0;
      break;
    case WM_RBUTTONDOWN: {
      // The base class deals with the click before the current row is read.
      const intptr_t answer = OwnerDrawFieldListBox::OnMessage(m);
      const Point onScreen = windowFrom(window) ? ClientToScreen(m.point()) : Point{};
      if (windowFrom(window) && GetCurrentIndex() >= 0) tellOwner(DM_RIGHT_CLICK, *this, &onScreen);
      return answer;
    }
    // Nothing in this system sends it. By it, a window that knows only the list can reach the list's owner.
    case DM_RELAY: {
      CWnd* owner = GetOwnerDialog();
      return owner ? owner->SendMessage(DM_RELAYED, m.wParam, m.lParam) : 0;
    }
  }
  return OwnerDrawFieldListBox::OnMessage(m);
}

// ---- The trees

void DragManagerTree::OnBeginDrag(HTREEITEM node) {
  // The drag takes the selected nodes, so the pressed one has to be among them.
  if (!IsItemSelected(node)) SelectItem(node);
  drag_.Begin(selectedFieldItems(*this, [](const VFieldListItem& item) { return item.IsSelectable(); }));
}

intptr_t DragManagerTree::OnMessage(const Msg& m) {
  if (const auto answer = drag_.Handle(m)) return *answer;
  const HWND window = handle();
  if (m.id == WM_MOUSEMOVE || m.id == WM_KEYDOWN || m.id == WM_SYSKEYDOWN)
    if (CWnd* parent = GetParent()) parent->SendMessage(DM_ACTIVITY);
  return windowFrom(window) ? VSimpleTree::OnMessage(m) : 0;
}

}  // namespace vr
