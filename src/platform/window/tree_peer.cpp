// Tree controls over the toolkit's view.
#include <QApplication>
#include <QHeaderView>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QTimer>
#include <QTreeView>

#include "platform/window/event_filter.h"
#include "platform/window/item_view.h"
#include "platform/window/keys.h"
#include "platform/window/script_run.h"
#include "platform/window/tree_model.h"

namespace vr {

namespace {
struct TreePeer;

// The toolkit draws, measures and moves; what happens to items is decided by the peer.
class Tree : public QTreeView {
 public:
  using QTreeView::QTreeView;
  // Set right after the view is made. The event handlers use it without a test.
  TreePeer* owner = nullptr;
  using QTreeView::scheduleDelayedItemsLayout;
  // AllEditTriggers makes Qt begin the edit whatever triggers the view is set to.
  bool editLabel(const QModelIndex& i) { return edit(i, AllEditTriggers, nullptr); }

 protected:
  void mousePressEvent(QMouseEvent*) override;
  void mouseMoveEvent(QMouseEvent*) override;
  void mouseReleaseEvent(QMouseEvent*) override;
  void mouseDoubleClickEvent(QMouseEvent*) override;
  void keyPressEvent(QKeyEvent*) override;
  void drawBranches(QPainter* p, const QRect& r, const QModelIndex& i) const override {
    p->fillRect(r, palette().base());  // a selection covers the text only
    QTreeView::drawBranches(p, r, i);
  }
  int sizeHintForColumn(int column) const override;
  void focusInEvent(QFocusEvent*) override { viewport()->update(); }  // the toolkit would choose an item
};

// Every way to another item leads through here: keys, searching by typing, the program. The items know
// themselves whether they are selected: the toolkit would search a list of all for each.
class Caret : public QItemSelectionModel {
 public:
  Caret(TreePeer& p, QAbstractItemModel* m) : QItemSelectionModel(m), peer_(p) {}
  void setCurrentIndex(const QModelIndex&, SelectionFlags) override;
  // Empty, so that Qt's own selection stays empty; TVIS_SELECTED in the node's state is what
  // counts.
  void select(const QModelIndex&, SelectionFlags) override {}
  void select(const QItemSelection&, SelectionFlags) override {}
  // Does the actual move for moveCaret. It calls the base class, since the override above would
  // lead back into moveCaret.
  void put(const QModelIndex& i) { QItemSelectionModel::setCurrentIndex(i, NoUpdate); }

 private:
  TreePeer& peer_;
};

// Answers the tree messages and turns mouse and key events into notices to the parent. A notice
// may run code that deletes items or the whole tree. So whoever goes on after one tests `object`
// first and then finds the node again by its handle: carry a handle across such a call, not a
// TreeNode pointer.
struct TreePeer : ItemViewPeer {
  Hosted<Tree>* tree;
  TreeItems* items;
  Caret* caretModel;
  // `pressed` is the item on which the button went down. `clicking` ends when that becomes a drag.
  HTREEITEM dropTarget = 0, pressed = 0;
  // Null except during Tree::keyPressEvent, where it points to a local variable of that method.
  HTREEITEM* goal = nullptr;  // where a key leads, while the toolkit handles it
  bool clicking = false;
  QPoint pressPoint;
  QTimer* editSoon;  // a second click on the caret edits it, unless it becomes a double click

  explicit TreePeer(const Creation& c) : ItemViewPeer(c) {
    tree = attach<Tree>(c);
    tree->owner = this;
    items = TreeItems::make(tree);
    tree->setModel(items->model());
    caretModel = new Caret(*this, items->model());
    // Must follow setModel, which installs a selection model of its own, and Qt wants both to work
    // on the same model.
    tree->setSelectionModel(caretModel);
    tree->setHeaderHidden(true);
    fitWidthToRows();
    tree->setUniformRowHeights(true);
    // This turns off Qt's handling of clicks and keys on branches. setExpanded, which setOpen
    // uses, still works.
    tree->setItemsExpandable(false);  // by the toolkit itself
    show(tree);
    filterEvents(client, [](QEvent* e) {  // the toolkit reports the right button as a wish for a menu besides
      return e->type() == QEvent::ContextMenu &&
             static_cast<QContextMenuEvent*>(e)->reason() == QContextMenuEvent::Mouse;
    });
    editSoon = new QTimer(tree);
    editSoon->setSingleShot(true);
    QObject::connect(editSoon, &QTimer::timeout, tree, [this] {
      // The caret is looked up when the time has run out, so no pointer to an item is held while
      // waiting.
      if (TreeNode* n = caret()) editLabel(n);
    });
    styleChanged(0);
  }
  // The toolkit measures rows anew after each change, so it measures only those that are in sight or near it.
  void fitWidthToRows() {
    constexpr int kRowsMeasured = 100;
    tree->header()->setStretchLastSection(false);
    tree->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    tree->header()->setResizeContentsPrecision(kRowsMeasured);
    // The width comes from the rows near the visible ones, so scrolling to others calls for a new
    // measurement.
    QObject::connect(tree->verticalScrollBar(), &QScrollBar::valueChanged, tree,
                     [this] { tree->resizeColumnToContents(0); });
  }
  void styleChanged(uint32_t) override {
    tree->setRootIsDecorated(style & TVS_LINESATROOT);
    checkBoxes = style & TVS_CHECKBOXES;
    alwaysShowsSelection = style & TVS_SHOWSELALWAYS;
  }

  // ---- items as messages tell them

  TreeNode* caret() const { return items->at(tree->currentIndex()); }
  void mark(TreeNode& n, bool selected) {
    // Qt is not told of the selection, so the repaint has to be asked for here.
    n.state = selected ? n.state | TVIS_SELECTED : n.state & ~TVIS_SELECTED;
    client->update();
  }
  uint32_t stateOf(const TreeNode& n) const {
    // The drop target is one handle in the peer and not a bit in each node, so no two items can
    // have the mark at once.
    return n.state | (n.open ? TVIS_EXPANDED : 0) | (n.handle == dropTarget ? TVIS_DROPHILITED : 0);
  }
  TVITEM told(const TreeNode* n) const {
    // Null is allowed, for the caret may come from nothing or go to nothing.
    if (!n) return {};
    return {.mask = TVIF_HANDLE | TVIF_STATE | TVIF_PARAM,
            .item = n->handle,
            .state = stateOf(*n),
            .stateMask = ~0u,
            .data = n->data};
  }
  ItemLook look(const QModelIndex& i) const override {
    TreeNode* n = items->at(i);
    bool selected = n->state & TVIS_SELECTED;
    // A selected image of -1 means none was set, and the plain image serves for both.
    return {.image = selected && n->selectedImage >= 0 ? n->selectedImage : n->image,
            .stateImage = stateImageOf(n->state),
            .bold = bool(n->state & TVIS_BOLD),
            .pale = bool(n->state & TVIS_CUT),
            .selected = selected,
            .target = n->handle == dropTarget};
  }

  void take(TreeNode& n, const TVITEM& i) {
    if (i.mask & TVIF_TEXT) n.text = i.text;
    if (i.mask & TVIF_IMAGE) n.image = i.image;
    if (i.mask & TVIF_SELECTEDIMAGE) n.selectedImage = i.selectedImage;
    if (i.mask & TVIF_PARAM) n.data = i.data;
    if (i.mask & TVIF_CHILDREN && n.mayOpen != bool(i.children)) {
      n.mayOpen = i.children;
      // The view's layout remembers which rows have children, so the button would not follow
      // without a new one.
      tree->scheduleDelayedItemsLayout();
    }
    if (i.mask & TVIF_STATE) {
      constexpr uint32_t kKept = TVIS_CUT | TVIS_BOLD | TVIS_EXPANDEDONCE | TVIS_STATEIMAGEMASK;
      // Only bits that are both in stateMask and in kKept change. If a bold item gets stateMask
      // BOLD|CUT and state CUT, it loses bold, becomes pale, and keeps its check box.
      n.state = (n.state & ~(i.stateMask & kKept)) | (i.state & i.stateMask & kKept);
      // Sets the mark alone: the caret stays where it is and no notice goes out.
      if (i.stateMask & TVIS_SELECTED) mark(n, i.state & TVIS_SELECTED);
      // Opens or closes without asking the parent, unlike expand(). An item without children stays
      // closed, since key() relies on an open item having a first child.
      if (i.stateMask & TVIS_EXPANDED) setOpen(n, i.state & TVIS_EXPANDED && !n.children.empty());
      if (i.stateMask & TVIS_DROPHILITED) setDropTarget(i.state & TVIS_DROPHILITED ? n.handle : 0);
    }
    // Whatever changes but the selection may give the item another size.
    if (i.mask != TVIF_STATE || i.stateMask != TVIS_SELECTED) items->changed(n);
  }
  bool give(TVITEM& i) const {
    TreeNode* n = items->find(i.item);
    if (!n) return false;
    // Only the text depends on the mask. The other fields are filled in whether they were asked
    // for or not.
    if (i.mask & TVIF_TEXT) i.text = n->text;
    i.image = n->image;
    i.selectedImage = n->selectedImage;
    i.children = n->hasChildren();
    i.state = stateOf(*n);
    i.data = n->data;
    return true;
  }

  HTREEITEM insert(const TVINSERTSTRUCT& s) {
    // No parent and TVI_ROOT both mean the top level. Any other handle must belong to an item, or
    // nothing is inserted and 0 comes back.
    TreeNode* parent = !s.parent || s.parent == TVI_ROOT ? &items->root : items->find(s.parent);
    if (!parent) return 0;
    TreeNode* before = items->find(s.after);
    // After an item in row 2 the new one gets row 3. If `after` is unknown or stands under another
    // parent, the new item goes to the end.
    int row = s.after == TVI_FIRST                 ? 0
              : s.after == TVI_SORT                ? items->sortedRow(*parent, s.item.text)
              : before && before->parent == parent ? before->row + 1
                                                   : int(parent->children.size());
    TreeNode* n = items->insert(*parent, row, s.item.text);
    // The number of the state image starts at bit 12, so this is image 1. It is set before take(),
    // so that a state given with the item can replace it.
    if (checkBoxes) n->state = 1 << 12;  // an empty check box
    take(*n, s.item);
    return n->handle;
  }

  // The caret leaves what is deleted first, and says so.
  bool remove(HTREEITEM h) {
    TreeNode* n = h == TVI_ROOT ? &items->root : items->find(h);
    if (!n) return false;
    if (TreeNode* c = caret(); c && (c == n || c->isWithin(*n))) {
      // The caret goes to the next sibling, else the previous one, else the parent. When
      // everything is deleted, all three are null.
      TreeNode* next = n->sibling(1) ? n->sibling(1) : n->sibling(-1) ? n->sibling(-1) : n->parent;
      // The root is no item and must not become the caret; deleting the last topmost item leaves
      // none.
      moveCaret(next && next->parent ? next : nullptr, TVC_UNKNOWN, true);
      // The handlers told of the move may have deleted the item themselves. Then the work is done,
      // and that counts as success.
      if (!object || (h != TVI_ROOT && !(n = items->find(h)))) return true;
    }
    // Read before the removal destroys `n`. It is null for the root.
    TreeNode* parent = n->parent;
    items->remove(*n);
    // A parent that lost its last child closes and forgets that it was ever opened, so expand()
    // will ask for children again even when the program calls it.
    if (parent && parent->parent && parent->children.empty()) {
      setOpen(*parent, false);
      parent->state &= ~TVIS_EXPANDEDONCE;
    }
    return true;
  }

  // ---- the caret

  // A handler may delete either item, or the tree. With `insist` it cannot refuse, for the present item goes
  // or is hidden.
  bool moveCaret(TreeNode* to, uint32_t action, bool insist = false) {
    TreeNode* from = caret();
    if (to == from) {
      // The caret is there already, so only the mark is renewed and no notice is sent.
      if (to) mark(*to, true);
      return true;
    }
    // A handle, because `to` may be gone when the handler returns. Here 0 means that no item shall
    // be the caret, which is allowed.
    HTREEITEM goal = to ? to->handle : 0;
    NMTREEVIEW n{{}, action, told(from), told(to), {}};
    bool refused = notifyParent(n, TVN_SELCHANGING);
    if (!object || (refused && !insist)) return false;
    endEditing();  // The toolkit would do so half-way, when the items must stay.
    // Opening the branches around the goal can send notices too, so the node is taken anew from
    // reveal(). Without a goal `to` stays null.
    if (!object || (goal && !(to = reveal(goal)))) return false;
    if ((from = caret())) mark(*from, false);  // Whoever was asked may have moved it.
    // A row at the edge does not move when it is clicked, for a second click is meant for it, too.
    tree->setAutoScroll(action == TVC_BYKEYBOARD || !isInSight(to));
    caretModel->put(items->indexOf(to));
    tree->setAutoScroll(true);
    if (to) mark(*to, true);
    client->update();
    // Filled in again, because the selected marks have changed since the first notice and `from`
    // may be another item by now.
    n = {{}, action, told(from), told(to), {}};
    notifyParent(n, TVN_SELCHANGED);
    // True says that the caret moved. The last notice may already have deleted the item again.
    return true;
  }
  void setDropTarget(HTREEITEM h) {
    dropTarget = h;
    client->update();
  }
  bool select(HTREEITEM h, uint32_t how) {
    TreeNode* n = items->find(h);
    // Handle 0 passes, for it takes away the caret or the drop target. An unknown handle fails.
    if (h && !n) return false;
    if (how == TVGN_CARET) return moveCaret(n, TVC_UNKNOWN);
    if (how == TVGN_DROPHILITE) {
      setDropTarget(h);
      return true;
    }
    if (how == TVGN_FIRSTVISIBLE && n) {
      tree->scrollTo(items->indexOf(n), Tree::PositionAtTop);
      return true;
    }
    return false;
  }

  // ---- branches

  void setOpen(TreeNode& n, bool open) {
    // The node's flag and the view's own record must change together, for walking the visible rows
    // goes by the flag and drawing by the view. Nobody is asked or told here; expand() does that.
    n.open = open;
    ++items->changeCount;
    tree->setExpanded(items->indexOf(&n), open);
  }
  bool expand(HTREEITEM h, uint32_t action, bool byUser) {
    TreeNode* n = items->find(h);
    if (!n) return false;
    bool open = action == TVE_TOGGLE ? !n->open : action == TVE_EXPAND;
    // An item that already stands as wanted is a success, without any notice.
    if (open == n->open) return true;
    if (!n->hasChildren()) return false;
    // A handler that inserts children may itself expand the item. Without this test the notice
    // would be sent again from within itself.
    if (n->opening) return true;  // whoever puts its children in may ask for it too
    // The user's doing is told each time; the program's only until the item has been opened once.
    bool tell = byUser || !(n->state & TVIS_EXPANDEDONCE);
    NMTREEVIEW m{{}, open ? TVE_EXPAND : TVE_COLLAPSE, {}, told(n), {}};
    n->opening = open;
    bool refused = tell && notifyParent(m, TVN_ITEMEXPANDING);
    // The handler may have deleted the item, so it is found again before `opening` is cleared.
    if (!object || !(n = items->find(h))) return false;
    n->opening = false;
    // An item with mayOpen set gets this far without children, to give the handler a chance to
    // insert them. If it inserted none, the item stays closed.
    if (refused || (open && n->children.empty())) return false;
    if (TreeNode* c = caret(); !open && c && c->isWithin(*n)) {  // it stays in sight
      // A caret inside the closing branch would end up on a hidden row, so it moves to the branch
      // itself, and the handler cannot refuse.
      moveCaret(n, TVC_UNKNOWN, true);
      if (!object || !(n = items->find(h))) return false;
    }
    setOpen(*n, open);
    if (open) n->state |= TVIS_EXPANDEDONCE;
    m.newItem = told(n);
    if (tell) notifyParent(m, TVN_ITEMEXPANDED);
    return true;
  }
  void expandBranch(TreeNode* n) {
    // The list grows while it is worked through, level by level. Children are read after their
    // parent was expanded, so those inserted by a handler are opened too, and items deleted
    // meanwhile are skipped.
    std::vector<HTREEITEM> open{n->handle};
    for (size_t i = 0; i < open.size() && object; ++i) {
      expand(open[i], TVE_EXPAND, true);
      if (!object || !(n = items->find(open[i]))) continue;
      for (auto& c : n->children) open.push_back(c->handle);
    }
  }
  // Opens the branches around the item; null when it went meanwhile.
  TreeNode* reveal(HTREEITEM h) {
    std::vector<HTREEITEM> around;
    for (TreeNode* n = items->find(h); n && n->parent; n = n->parent) around.push_back(n->handle);
    // From the outside in, without the item itself. For C in B in A the list is C, B, A, and the
    // loop expands A, then B, and stops before C.
    for (size_t i = around.size(); i-- > 1 && object;) expand(around[i], TVE_EXPAND, false);
    return object ? items->find(h) : nullptr;
  }
  bool ensureVisible(HTREEITEM h) {
    TreeNode* n = reveal(h);
    if (n) tree->scrollTo(items->indexOf(n));
    return n;
  }

  // ---- labels

  bool editLabel(TreeNode* n) {
    if (!n || !(style & TVS_EDITLABELS)) return false;
    HTREEITEM h = n->handle;
    // The item becomes the caret and comes into sight before the editor opens on it. Both steps
    // may run handlers, so the node is found anew for the last one.
    return moveCaret(n, TVC_UNKNOWN) && ensureVisible(h) && tree->editLabel(items->indexOf(items->find(h)));
  }
  bool mayEdit(const QModelIndex& i) override {
    NMTVDISPINFO n{{}, told(items->at(i))};
    n.item.text = items->at(i)->text;
    // A true answer from the parent forbids the edit. `object` is tested after the notice, since
    // the handler may have deleted the tree.
    return !notifyParent(n, TVN_BEGINLABELEDIT) && object;
  }
  void edited(const QModelIndex& i, const std::string* text) override {
    TreeNode* item = items->at(i);
    if (!item) return;
    HTREEITEM h = item->handle;
    // A null `text` means that the edit was given up. The parent hears of that too, but nothing is
    // stored.
    NMTVDISPINFO n{{}, told(item), !text};
    if (text) n.item.text = *text;
    // Here a true answer accepts the new text. The item is found again, since the handler may have
    // deleted it.
    if (!notifyParent(n, TVN_ENDLABELEDIT) || !text || !object || !(item = items->find(h))) return;
    item->text = n.item.text;
    items->changed(*item);
  }

  // ---- places

  uint32_t hit(QPoint at, TreeNode*& n) const {
    // Only the height decides: x is 0, so a point left or right of the text still finds the item
    // of that row.
    QModelIndex i = tree->indexAt({0, at.y()});
    n = items->at(i);
    if (!n) return TVHT_NOWHERE;
    int left = tree->visualRect(i).left();
    // A topmost item has a button only if the style also asks for lines at the root.
    bool button =
        style & TVS_HASBUTTONS && n->hasChildren() && (n->parent->parent || style & TVS_LINESATROOT);
    // The button fills the last step of the indentation. With a step of 20 and an item that begins
    // at 40, x from 20 to 39 is the button and anything less is indentation.
    if (at.x() < left)
      return button && at.x() >= left - tree->indentation() ? TVHT_ONITEMBUTTON : TVHT_ONITEMINDENT;
    switch (partAt(i, at)) {
      case ItemPart::State: return TVHT_ONITEMSTATEICON;
      case ItemPart::Image: return TVHT_ONITEMICON;
      case ItemPart::Text: return TVHT_ONITEMLABEL;
      // A gap before the text counts as the image, and what lies behind the text as the right
      // side.
      default: return at.x() < placeOf(i, ItemPart::Text).left() ? TVHT_ONITEMICON : TVHT_ONITEMRIGHT;
    }
  }
  TreeNode* visibleAt(int row) const {
    // Rows count from 0 over the open branches only. The walk is linear and gives null past the
    // end and in an empty tree.
    TreeNode* n = items->root.children.empty() ? nullptr : items->root.children[0].get();
    while (n && row-- > 0) n = n->nextVisible();
    return n;
  }
  bool isVisible(const TreeNode* n) const {
    // The item's own state does not matter, only that of the branches around it. The root is left
    // out, for it is not kept as open.
    for (TreeNode* p = n->parent; p && p->parent; p = p->parent)
      if (!p->open) return false;
    return true;
  }

  bool isInSight(const TreeNode* n) const {
    return n && tree->isVisible() && client->rect().intersects(tree->visualRect(items->indexOf(n)));
  }

  int rowOf(std::string_view text) const override {
    int row = 0;
    for (TreeNode* n = visibleAt(0); n; n = n->nextVisible(), ++row)
      if (n->text == text) return row;
    return -1;
  }
  bool choose(int row) override {
    return row >= 0 && visibleAt(row) && clickOn(*this, spot(row, Spot::Text));
  }
  Rect spot(int row, Spot s) override {
    QModelIndex i = items->indexOf(visibleAt(row));
    // Scrolling comes first, because the rectangles below are relative to the visible part and
    // would be out of date after it.
    tree->scrollTo(i);
    if (s != Spot::Expander) return rectOf(placeOf(i, s == Spot::Check ? ItemPart::State : ItemPart::Text));
    QRect r = tree->visualRect(i);
    // The same strip that hit() takes for the button: one step of indentation left of the item.
    return rectOf(QRect(r.left() - tree->indentation(), r.top(), tree->indentation(), r.height()));
  }

  HTREEITEM next(uint32_t code, HTREEITEM of) const {
    TreeNode* n = items->find(of);
    // Handle 0 and TVI_ROOT stand for the root, so TVGN_CHILD then gives the first topmost item.
    if (!n && (!of || of == TVI_ROOT)) n = &items->root;
    if (!n) return 0;
    // Null and the root both become 0, so a topmost item has no parent as far as the program can
    // tell.
    auto handle = [](const TreeNode* found) {
      return found && found->parent ? found->handle : 0;
    };
    switch (code) {
      case TVGN_ROOT: return handle(visibleAt(0));
      case TVGN_CARET: return handle(caret());
      // The stored handle may outlast its item, so it is given out only while the item exists.
      case TVGN_DROPHILITE: return items->find(dropTarget) ? dropTarget : 0;
      // The topmost row now in view, which after scrolling differs from the first row that
      // TVGN_ROOT gives.
      case TVGN_FIRSTVISIBLE: return handle(items->at(tree->indexAt({0, 0})));
      case TVGN_CHILD: return n->children.empty() ? 0 : n->children[0]->handle;
      case TVGN_PARENT: return handle(n->parent);
      case TVGN_NEXT: return handle(n->sibling(1));
      case TVGN_PREVIOUS: return handle(n->sibling(-1));
      case TVGN_NEXTVISIBLE: return n->parent ? handle(n->nextVisible()) : 0;
      case TVGN_PREVIOUSVISIBLE: return n->parent ? handle(n->previousVisible()) : 0;
    }
    return 0;
  }

  intptr_t answer(const Msg& m) override {
    switch (m.id) {
      case TVM_INSERTITEM: return insert(*reinterpret_cast<const TVINSERTSTRUCT*>(m.lParam));
      // A missing handle means everything, just as TVI_ROOT does.
      case TVM_DELETEITEM: return remove(m.lParam ? HTREEITEM(m.lParam) : TVI_ROOT);
      case TVM_GETITEM: return give(*reinterpret_cast<TVITEM*>(m.lParam));
      case TVM_SETITEM: {
        auto& i = *reinterpret_cast<const TVITEM*>(m.lParam);
        TreeNode* n = items->find(i.item);
        if (n) take(*n, i);
        return n != nullptr;
      }
      case TVM_GETNEXTITEM: return next(uint32_t(m.wParam), HTREEITEM(m.lParam));
      case TVM_SELECTITEM: return select(HTREEITEM(m.lParam), uint32_t(m.wParam));
      // TVE_TOGGLE has the bits of both TVE_COLLAPSE and TVE_EXPAND, so the mask keeps the action
      // and drops other flags.
      case TVM_EXPAND: return expand(HTREEITEM(m.lParam), uint32_t(m.wParam) & TVE_TOGGLE, false);
      case TVM_ENSUREVISIBLE: return ensureVisible(HTREEITEM(m.lParam));
      case TVM_GETCOUNT: return items->count();
      case TVM_GETCHANGECOUNT: return items->changeCount;
      // Whole rows only: a height of 200 with rows of 18 gives 11. The lower limit of 1 avoids a
      // division by zero.
      case TVM_GETVISIBLECOUNT: return client->height() / std::max(1, int(answer({TVM_GETITEMHEIGHT})));
      case TVM_SORTCHILDREN: {
        // Sorts the direct children only; the order within their branches stays.
        TreeNode* n = !m.lParam || m.lParam == TVI_ROOT ? &items->root : items->find(HTREEITEM(m.lParam));
        if (n) items->sortChildren(*n);
        return n != nullptr;
      }
      case TVM_EDITLABEL: return editLabel(items->find(HTREEITEM(m.lParam))) ? editControl() : 0;
      case TVM_GETEDITCONTROL: return editControl();
      case TVM_HITTEST: {
        auto& h = *reinterpret_cast<TVHITTESTINFO*>(m.lParam);
        TreeNode* n;
        h.flags = hit({h.at.x, h.at.y}, n);
        return h.item = n ? n->handle : 0;
      }
      case TVM_GETITEMRECT: {  // the rectangle comes with the item in it
        auto& r = *reinterpret_cast<Rect*>(m.lParam);
        TreeNode* n = items->find(HTREEITEM(r.left));
        // An item in a closed branch has no row, and the caller's rectangle is left as it was.
        if (!n || !isVisible(n)) return 0;
        QModelIndex i = items->indexOf(n);
        QRect row = tree->visualRect(i);
        r = rectOf(m.wParam ? placeOf(i, ItemPart::Text)
                            : QRect(0, row.top(), client->width(), row.height()));
        // The rectangle is filled in even for a row scrolled out of sight; the answer then says 0.
        return client->rect().intersects(row);
      }
      case TVM_SETIMAGELIST:
        (m.wParam == TVSIL_STATE ? stateImages : images) = *reinterpret_cast<const CImageList*>(m.lParam);
        tree->scheduleDelayedItemsLayout();
        return 0;
      case TVM_GETIMAGELIST:
        *reinterpret_cast<CImageList*>(m.lParam) = m.wParam == TVSIL_STATE ? stateImages : images;
        return 0;
      case TVM_SETITEMHEIGHT: {
        // The old height is the answer, so it is measured before the new one is set.
        int before = int(answer({TVM_GETITEMHEIGHT}));
        rowHeight = int(m.wParam);
        tree->scheduleDelayedItemsLayout();
        return before;
      }
      case TVM_GETITEMHEIGHT:
        // All rows have the same height, so the first speaks for the rest. An empty tree has none
        // to measure and goes by the font.
        return items->count() ? tree->visualRect(items->indexOf(visibleAt(0))).height()
                              : tree->fontMetrics().height();
      case TVM_SETINDENT: tree->setIndentation(int(m.wParam)); return 0;
      case TVM_GETINDENT: return tree->indentation();
    }
    return ItemViewPeer::answer(m);
  }

  // ---- mouse and keys

  intptr_t click(int32_t code, QPoint at) {
    TreeNode* n;
    hit(at, n);
    NMTREEVIEW m{{}, 0, {}, told(n), {at.x(), at.y()}};
    // A true answer means that the parent has dealt with the click, and the callers then do
    // nothing further.
    return notifyParent(m, code);
  }
  void press(QMouseEvent& e) {
    editSoon->stop();
    TreeNode* n;
    uint32_t where = hit(pressPoint = e.position().toPoint(), n);
    // A press on the button or the indentation leaves this 0, and then neither a drag nor a move
    // of the caret can follow.
    pressed = where & TVHT_ONITEM ? n->handle : 0;
    // The button acts at once on the press, so the release after it must not count as a click. The
    // caret, by contrast, waits for the release.
    clicking = where != TVHT_ONITEMBUTTON;
    if (!clicking && e.button() == Qt::LeftButton) expand(n->handle, TVE_TOGGLE, true);
  }
  void move(QMouseEvent& e) {
    // No item has handle 0, so this is null when nothing was pressed or a drag has already been
    // told.
    TreeNode* n = items->find(pressed);
    if (!n || !e.buttons() ||
        (e.position().toPoint() - pressPoint).manhattanLength() < QApplication::startDragDistance())
      return;
    // Cleared before the notice, so each press starts one drag at most, and the release that ends
    // it is no click.
    pressed = 0;
    clicking = false;
    if (style & TVS_DISABLEDRAGDROP) return;
    NMTREEVIEW m{{}, 0, {}, told(n), {pressPoint.x(), pressPoint.y()}};
    notifyParent(m, e.buttons() & Qt::LeftButton ? TVN_BEGINDRAG : TVN_BEGINRDRAG);
  }
  void release(QMouseEvent& e) {
    QPoint at = e.position().toPoint();
    // Both fields are cleared before anything can return or call a handler, so no press is left
    // over.
    HTREEITEM h = std::exchange(pressed, 0);
    bool left = e.button() == Qt::LeftButton;
    if (!std::exchange(clicking, false) || (!left && e.button() != Qt::RightButton)) return;
    if (click(left ? NM_CLICK : NM_RCLICK, at) || !left || !object) return;
    TreeNode *n, *was = caret();
    // Looked up after the notice, because its handler may have changed or scrolled the tree.
    uint32_t where = hit(at, n);
    // The button must come up on the item where it went down. After a press on the indentation `h`
    // is 0, which matches no item.
    if (!n || n->handle != h) return;
    if (checkBoxes && where == TVHT_ONITEMSTATEICON) return toggleCheck(*n);
    // Only a click on the label of the item that was already the caret begins an edit, and only
    // once the time for a double click has passed. press() and doubleClick() stop the timer.
    if (n == was && where == TVHT_ONITEMLABEL && style & TVS_EDITLABELS && tree->hasFocus())
      return editSoon->start(QApplication::doubleClickInterval());
    moveCaret(n, TVC_BYMOUSE);
  }
  void doubleClick(QMouseEvent& e) {
    editSoon->stop();
    TreeNode* n;
    uint32_t where = hit(e.position().toPoint(), n);
    // Qt reports the second of two quick clicks as a double click. On a button it counts as
    // another press, so the branch toggles twice.
    if (where == TVHT_ONITEMBUTTON) return press(e);
    HTREEITEM h = n ? n->handle : 0;
    if (e.button() != Qt::LeftButton || click(NM_DBLCLK, e.position().toPoint()) || !object) return;
    if (where & TVHT_ONITEM) expand(h, TVE_TOGGLE, true);
  }
  void toggleCheck(TreeNode& n) {
    // Image 2 becomes 1, and any other image becomes 2. The bits outside the mask stay as they
    // are.
    n.state = (n.state & ~TVIS_STATEIMAGEMASK) | (stateImageOf(n.state) == 2 ? 1 : 2) << 12;
    items->changed(n);
  }

  // What the keys mean here besides moving.
  bool key(QKeyEvent& e) {
    NMTVKEYDOWN k{{}, keyCode(e)};
    notifyParent(k, TVN_KEYDOWN);
    TreeNode* n = object ? caret() : nullptr;
    // True keeps the key from the toolkit. With the tree gone, it stops keyPressEvent from
    // touching it; with the tree there but no caret, Qt handles the key.
    if (!n) return !object;
    bool pad = e.modifiers() & Qt::KeypadModifier;
    switch (e.key()) {
      case Qt::Key_Left:
        // An open branch closes first; the next press goes to the parent. A topmost item has
        // nowhere to go, since its parent is the root.
        n->open ? expand(n->handle, TVE_COLLAPSE, true)
                : n->parent->parent&& moveCaret(n->parent, TVC_BYKEYBOARD);
        return true;
      case Qt::Key_Right:
        // An open item has a first child, which take(), expand() and remove() see to.
        n->open ? moveCaret(n->children[0].get(), TVC_BYKEYBOARD) : expand(n->handle, TVE_EXPAND, true);
        return true;
      case Qt::Key_Backspace:
        if (n->parent->parent) moveCaret(n->parent, TVC_BYKEYBOARD);
        return true;
      case Qt::Key_Plus:
        if (pad) expand(n->handle, TVE_EXPAND, true);
        // Plus, minus and asterisk act from the number pad only. Elsewhere they go on to Qt, as
        // characters for the search by typing.
        return pad;
      case Qt::Key_Minus:
        if (pad) expand(n->handle, TVE_COLLAPSE, true);
        return pad;
      case Qt::Key_Asterisk:
        if (pad) expandBranch(n);
        return pad;
      case Qt::Key_F2: return editLabel(n);
      case Qt::Key_Space:
        if (checkBoxes) toggleCheck(*n);
        return checkBoxes;
    }
    return false;
  }
};

// At the end of a long tree the toolkit forgets to measure the last row.
int Tree::sizeHintForColumn(int column) const {
  QModelIndex last;
  // Follows the last child down through the open branches to the bottom row and counts the steps
  // of indentation. Without decoration at the root the count starts at -1, so a topmost item has 0
  // steps and its child 1.
  int levels = rootIsDecorated() ? 0 : -1;
  for (; model()->rowCount(last) && (!last.isValid() || isExpanded(last)); ++levels)
    last = model()->index(model()->rowCount(last) - 1, 0, last);
  return std::max(QTreeView::sizeHintForColumn(column),
                  levels * indentation() + sizeHintForIndex(last).width());
}
void Tree::mousePressEvent(QMouseEvent* e) {
  owner->press(*e);
}
void Tree::mouseMoveEvent(QMouseEvent* e) {
  owner->move(*e);
}
void Tree::mouseReleaseEvent(QMouseEvent* e) {
  owner->release(*e);
}
void Tree::mouseDoubleClickEvent(QMouseEvent* e) {
  owner->doubleClick(*e);
}
// Whoever hears that the caret moves may delete items. So it moves when the toolkit is done with them.
void Tree::keyPressEvent(QKeyEvent* e) {
  if (owner->key(*e)) return;
  HTREEITEM goal = 0;
  // While this is set, Caret::setCurrentIndex only notes the handle of the item the key leads to.
  // If Qt calls it more than once, the last item counts.
  owner->goal = &goal;
  QTreeView::keyPressEvent(e);
  // Must be cleared before moveCaret, or moves asked for by a handler would only be noted down and
  // not made.
  owner->goal = nullptr;
  // 0 means that the key led to no other item, and the caret stays.
  if (goal) owner->moveCaret(owner->items->find(goal), TVC_BYKEYBOARD);
}
void Caret::setCurrentIndex(const QModelIndex& i, SelectionFlags) {
  TreeNode* const to = peer_.items->at(i);
  // Outside key handling, a wish of the toolkit to change the current item becomes a proper move
  // at once, with its notices and the chance to refuse.
  if (!peer_.goal)
    peer_.moveCaret(to, TVC_BYKEYBOARD);
  else if (to)
    *peer_.goal = to->handle;
}
}  // namespace

// Without `extern` a constant at namespace scope would be local to this source file and could not
// be used from elsewhere.
extern const ControlClass kTreeClass{"SysTreeView32", makePeer<TreePeer>, makeObject<CTreeCtrl>};

}  // namespace vr
