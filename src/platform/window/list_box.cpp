/*
 * Runs a list box on a QListView: ListPeer turns LB_ messages into calls on the view and its
 * selection model, and CListBox offers the messages as methods. The rows are kept in a Rows
 * object, either the peer's own or that of a combo box. Messages about the contents go there by
 * way of rowMessage(), the other list messages to answerList(). What the user selects or
 * double-clicks reaches the parent through the connections of listen().
 */
#include "platform/window/list_box.h"

#include <QListView>
#include <QScrollBar>
#include <QStandardItemModel>

namespace vr {

namespace {
// Makes a protected function of the toolkit public.
class RowView : public QListView {
 public:
  using QListView::QListView;
  using QListView::scheduleDelayedItemsLayout;
};
}  // namespace

// Without `ofCombo` the peer uses its own rows, gives them a model and starts to listen. With it,
// `rows` refers to the combo box's rows, and model, drawing and notifications are not set up here.
ListPeer::ListPeer(const Creation& c, Rows* ofCombo)
    : Peer(c), ownRows(*this, ODT_LISTBOX, c.style & LBS_SORT), rows(ofCombo ? *ofCombo : ownRows) {
  list = attach<RowView>(c);
  if (!ofCombo) {
    rows.model = new QStandardItemModel(list);
    rows.drawn = style & (LBS_OWNERDRAWFIXED | LBS_OWNERDRAWVARIABLE);
    list->setModel(rows.model);
    rows.showIn(list);
  }
  list->setEditTriggers(QListView::NoEditTriggers);
  list->setHorizontalScrollMode(QListView::ScrollPerPixel);
  // With uniform sizes the view measures one row and takes its height for the rest, which would be
  // wrong where rows differ in height.
  list->setUniformItemSizes(!(style & LBS_OWNERDRAWVARIABLE));
  if (style & LBS_MULTICOLUMN) {
    list->setFlow(QListView::TopToBottom);
    list->setWrapping(true);
  }
  if (multiple())
    list->setSelectionMode(style & LBS_EXTENDEDSEL ? QListView::ExtendedSelection
                                                   : QListView::MultiSelection);
  // Comes after the multiple modes, so LBS_NOSEL wins over them.
  if (style & LBS_NOSEL) list->setSelectionMode(QListView::NoSelection);
  if (!ofCombo) listen();
}

// Has to run after setModel(), which gives the view a new selection model; a connection to an
// earlier one would hear nothing.
void ListPeer::listen() {
  QObject::connect(list->selectionModel(), &QItemSelectionModel::selectionChanged, list,
                   [this] { notifyParent(LBN_SELCHANGE); });
  QObject::connect(list, &QListView::doubleClicked, list, [this] { notifyParent(LBN_DBLCLK); });
}

bool ListPeer::multiple() const {
  return style & (LBS_MULTIPLESEL | LBS_EXTENDEDSEL);
}
void ListPeer::focusChanged(bool has) {
  notifyParent(has ? LBN_SETFOCUS : LBN_KILLFOCUS);
}

QModelIndex ListPeer::index(int row) const {
  return rows.model->index(row, 0);
}
bool ListPeer::selected(int row) const {
  return list->selectionModel()->isRowSelected(row, {});
}
// The selection is a list of ranges in no set order. Ranges 5 to 5 and 1 to 2 come out as 1, 2, 5,
// with doubles removed.
std::vector<int> ListPeer::selectedRows() const {
  std::vector<int> found;
  for (const QItemSelectionRange& range : list->selectionModel()->selection())
    for (int row = range.top(), last = range.bottom(); row <= last; ++row) found.push_back(row);
  std::ranges::sort(found);
  found.erase(std::unique(found.begin(), found.end()), found.end());
  return found;
}
// With multiple selection this is the row with the caret, selected or not; otherwise it is the
// selected row. Either way -1 means none.
int ListPeer::current() const {
  if (multiple()) return list->currentIndex().row();
  // While the mouse is dragged to another row, the toolkit selects that before it makes it the current one.
  const std::vector<int> chosen = selectedRows();
  return chosen.empty() ? -1 : chosen.front();
}
// Takes its ends in either order and cuts them to the rows there are: 7 to 20 in a list of ten
// rows becomes 7 to 9. Rows outside the range keep their state.
void ListPeer::select(int first, int last, bool on) {
  if (!rows.count()) return;
  if (first > last) std::swap(first, last);
  QItemSelection range(index(std::max(0, first)), index(std::min(last, rows.count() - 1)));
  list->selectionModel()->select(range, on ? QItemSelectionModel::Select : QItemSelectionModel::Deselect);
}
void ListPeer::setCurrent(int row) {
  if (row < 0) {
    // The toolkit keeps the current row and the selection apart, so both are cleared.
    list->setCurrentIndex({});
    list->clearSelection();
  } else {
    list->setCurrentIndex(index(row));
  }
}
bool ListPeer::choose(int row) {
  if (row < 0 || row >= rows.count()) return false;
  list->scrollTo(index(row));
  setCurrent(row);
  return true;
}
int ListPeer::rowOf(std::string_view text) const {
  return rows.find(text, -1, true);
}

// The parent may act on a key first: -2 when that is all, else the row that the key is about, or -1.
void ListPeer::act(const Msg& m, Event& e) {
  if (m.id == WM_KEYDOWN && parent()) {
    // The caret row travels in the upper half beside the key: 'A' (0x41) at row 3 is sent as
    // 0x30041. Without a current row, 0 is sent.
    uintptr_t caret = uint16_t(std::max(0, list->currentIndex().row()));
    intptr_t row = sendParent({WM_VKEYTOITEM, m.wParam | caret << 16, intptr_t(handle)});
    // The parent may have destroyed the list while it handled the message, so the widget is
    // checked before anything else is touched.
    if (row == -2 || !widget) return;
    if (row >= 0 && row < rows.count()) setCurrent(int(row));
  }
  Peer::act(m, e);
}

Rect ListPeer::spot(int row, Spot s) {
  // Scrolling comes first, so that the rectangle lies within the visible part of the list.
  list->scrollTo(index(row));
  QRect r = list->visualRect(index(row));
  // The rows of a CCheckListBox have their check boxes at the left.
  return vr::rectOf(s == Spot::Check ? QRect(r.left() + 2, r.top(), r.height(), r.height()) : r);
}

// Translates the list box's numbers into the messages that Rows understands. An empty result means
// that answerList() has to deal with the message.
std::optional<RowMessage> ListPeer::rowMessage(uint32_t id) {
  static constexpr std::pair<uint32_t, RowMessage> kMessages[] = {
      {LB_ADDSTRING, RowMessage::Add},
      {LB_INSERTSTRING, RowMessage::Insert},
      {LB_DELETESTRING, RowMessage::Delete},
      {LB_RESETCONTENT, RowMessage::Reset},
      {LB_GETCOUNT, RowMessage::Count},
      {LB_GETTEXT, RowMessage::Text},
      {LB_GETTEXTLEN, RowMessage::TextLength},
      {LB_GETITEMDATA, RowMessage::Data},
      {LB_SETITEMDATA, RowMessage::SetData},
      {LB_FINDSTRING, RowMessage::Find},
      {LB_FINDSTRINGEXACT, RowMessage::FindExact}};
  for (auto& [message, what] : kMessages)
    if (message == id) return what;
  return {};
}

intptr_t ListPeer::answer(const Msg& m) {
  if (m.id == WM_GETDLGCODE) return DLGC_WANTARROWS | DLGC_WANTCHARS;
  // Rows borrowed from a combo box outlive this list and are not reported as deleted. The message
  // itself still goes on to Peer::answer() below.
  if (m.id == WM_DESTROY && &rows == &ownRows) rows.allDeleted();
  if (m.id < LB_ADDSTRING || m.id > LB_ITEMFROMPOINT) return Peer::answer(m);
  return quietly(*this, [&]() -> intptr_t {
    if (auto what = rowMessage(m.id)) return rows.answer(*what, m);
    return answerList(m);
  });
}

intptr_t ListPeer::answerList(const Msg& m) {
  // A -1 arrives as a huge unsigned number and becomes -1 again by the cast.
  int row = int(m.wParam);
  bool there = row >= 0 && row < rows.count();
  switch (m.id) {
    case LB_GETCURSEL: return current();
    case LB_SETCURSEL:
      // A row of -1 passes this check and clears the selection, yet the answer is LB_ERR, as in
      // Windows.
      if (multiple() || row >= rows.count()) return LB_ERR;
      setCurrent(row);
      return there ? row : LB_ERR;
    case LB_GETSEL: return there ? selected(row) : LB_ERR;
    case LB_SETSEL: {  // the row in lParam, -1 for all
      int which = int(m.lParam);
      if (!multiple() || which >= rows.count()) return LB_ERR;
      select(which < 0 ? 0 : which, which < 0 ? rows.count() - 1 : which, m.wParam);
      // NoUpdate moves the caret without touching the selection that was just made.
      if (which >= 0) list->selectionModel()->setCurrentIndex(index(which), QItemSelectionModel::NoUpdate);
      return 0;
    }
    case LB_SELITEMRANGEEX:  // from the higher to the lower deselects
      if (!multiple()) return LB_ERR;
      // 2 and 5 select rows 2 to 5, while 5 and 2 deselect the same rows.
      select(row, int(m.lParam), row <= int(m.lParam));
      return 0;
    case LB_GETSELCOUNT: return multiple() ? intptr_t(selectedRows().size()) : LB_ERR;
    case LB_GETSELITEMS: {
      std::vector<int> found = selectedRows();
      // wParam is the number of ints that the buffer holds. With five rows selected and room for
      // three, the lowest three are copied.
      found.resize(std::min(found.size(), m.wParam));
      std::ranges::copy(found, reinterpret_cast<int*>(m.lParam));
      return multiple() ? intptr_t(found.size()) : LB_ERR;
    }
    case LB_SELECTSTRING: {
      int found = rows.find(reinterpret_cast<const char*>(m.lParam), row, false);
      // Without a match the selection stays as it was.
      if (found >= 0) setCurrent(found);
      return found;
    }
    // The row under the top left corner is the first one in sight. An empty list has none there
    // and answers 0.
    case LB_GETTOPINDEX: return std::max(0, list->indexAt({1, 1}).row());
    case LB_SETTOPINDEX:
      if (there) list->scrollTo(index(row), QListView::PositionAtTop);
      return there ? 0 : LB_ERR;
    case LB_GETCARETINDEX: return std::max(0, list->currentIndex().row());
    case LB_SETCARETINDEX:
      if (there) list->selectionModel()->setCurrentIndex(index(row), QItemSelectionModel::NoUpdate);
      return there ? 0 : LB_ERR;
    case LB_GETANCHORINDEX: return anchor;
    case LB_SETANCHORINDEX: anchor = row; return 0;
    case LB_GETITEMRECT:
      if (!there) return LB_ERR;
      *reinterpret_cast<Rect*>(m.lParam) = rectOf(list->visualRect(index(row)));
      return 1;
    // The row is in the lower 16 bits, and bit 16 says that the point is outside. A point below
    // the last of four rows gives 0x10003.
    case LB_ITEMFROMPOINT: {
      Point p = m.point();
      QModelIndex i = list->indexAt({p.x, p.y});
      bool outside = !list->viewport()->rect().contains(p.x, p.y) || !i.isValid();
      int nearest = i.isValid() ? i.row() : std::max(0, rows.count() - 1);
      return nearest | (outside ? 0x10000 : 0);
    }
    case LB_GETITEMHEIGHT:
      // An empty list has no row to measure, so the larger of the rows' own measure and the font's
      // height stands in.
      return rows.count() ? list->sizeHintForRow(std::max(0, row))
                          : std::max(rows.measured(0), list->fontMetrics().height());
    case LB_SETITEMHEIGHT:
      rows.height = int(m.lParam);
      list->doItemsLayout();
      return 0;
    case LB_SETTABSTOPS: {
      auto* stops = reinterpret_cast<const int*>(m.lParam);
      // A single stop repeats, so without any there is one every 32 dialog units.
      rows.tabs = row ? std::vector<int>(stops, stops + row) : std::vector<int>{32};
      list->doItemsLayout();
      return 1;
    }
    case LB_GETHORIZONTALEXTENT: return rows.extent;
    case LB_SETHORIZONTALEXTENT:
      rows.extent = row;
      // The layout is put off, so that many changes in a row cost one pass. The cast holds because
      // the constructor attaches a RowView.
      static_cast<RowView*>(list)->scheduleDelayedItemsLayout();  // It may grow with each row that comes.
      return 0;
    // A column is as wide as the grid's cells, and a cell needs a height too, which is taken from
    // the first row.
    case LB_SETCOLUMNWIDTH: list->setGridSize({row, list->sizeHintForRow(0)}); return 0;
  }
  return LB_ERR;
}

static std::shared_ptr<Peer> makeList(const Creation& c) {
  return std::make_shared<ListPeer>(c, nullptr);
}
extern const ControlClass kListBoxClass{"LISTBOX", makeList, makeObject<CListBox>};

// ---- the object

int CListBox::AddString(std::string_view t) {
  // The copy supplies the closing zero that a string_view need not have. It lives until the end of
  // the whole expression, hence until SendMessage() has returned.
  return int(SendMessage(LB_ADDSTRING, 0, intptr_t(std::string(t).c_str())));
}
int CListBox::InsertString(int index, std::string_view t) {
  return int(SendMessage(LB_INSERTSTRING, uintptr_t(index), intptr_t(std::string(t).c_str())));
}
std::vector<int> CListBox::GetSelItems() const {
  // A negative count, which LB_GETSELCOUNT gives for a list with single selection, becomes an
  // empty vector.
  std::vector<int> rows(size_t(std::max(0, GetSelCount())));
  ask(LB_GETSELITEMS, rows.size(), intptr_t(rows.data()));
  return rows;
}
std::string CListBox::GetText(int index) const {
  std::string t;
  // lParam points to a std::string here and not to a character buffer as in Windows, so no length
  // has to be asked for first.
  ask(LB_GETTEXT, uintptr_t(index), intptr_t(&t));
  return t;
}
uintptr_t CListBox::GetItemData(int index) const {
  return uintptr_t(const_cast<CListBox*>(this)->SendMessage(LB_GETITEMDATA, uintptr_t(index)));
}
int CListBox::FindString(int after, std::string_view start) const {
  return ask(LB_FINDSTRING, uintptr_t(after), intptr_t(std::string(start).c_str()));
}
int CListBox::FindStringExact(int after, std::string_view t) const {
  return ask(LB_FINDSTRINGEXACT, uintptr_t(after), intptr_t(std::string(t).c_str()));
}
int CListBox::SelectString(int after, std::string_view start) {
  return ask(LB_SELECTSTRING, uintptr_t(after), intptr_t(std::string(start).c_str()));
}
Rect CListBox::GetItemRect(int index) const {
  Rect r;
  ask(LB_GETITEMRECT, uintptr_t(index), intptr_t(&r));
  return r;
}
int CListBox::ItemFromPoint(Point p, bool& outside) const {
  // x goes into the lower 16 bits and y into the next 16. The casts keep a negative x from
  // spilling into y: x = -1 becomes 0xFFFF.
  int found = ask(LB_ITEMFROMPOINT, 0, uint16_t(p.x) | intptr_t(uint16_t(p.y)) << 16);
  outside = found & 0x10000;
  return found & 0xFFFF;
}
void CListBox::SetTabStops(const std::vector<int>& dialogUnits) {
  SendMessage(LB_SETTABSTOPS, dialogUnits.size(), intptr_t(dialogUnits.data()));
}
// What ownItem() takes is answered with 1 and goes no further; the base class gets the rest.
bool CListBox::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (ownItem(*this, m)) {
    answer = 1;
    return true;
  }
  return CWnd::OnChildNotify(m, answer);
}

}  // namespace vr
