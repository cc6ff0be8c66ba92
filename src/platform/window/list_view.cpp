/*
 * Answers the messages of a SysListView32 control over the toolkit's item view, and tells the
 * parent by WM_NOTIFY what the user does. A row in `items` holds texts, image, data and the cut,
 * drop and check box bits, while selection and focus are kept by the view's selection model and
 * merged in when a state is read. List messages other than LVM_EDITLABEL are answered inside
 * quietly(), and tell() sends nothing while `quiet` is set. Changes to styles or image lists go
 * through styleChanged(), which derives the layout from them again. The CListCtrl methods at the
 * end pack their arguments into such messages.
 */
#include "platform/window/list_view.h"

#include <QAbstractItemView>
#include <QHeaderView>

#include "platform/window/rows.h"
#include "platform/window/script_run.h"
#include "platform/window/table_view.h"

namespace vr {

namespace {
struct TablePeer : TableViewPeer {
  // Both lists are kept, and styleChanged() copies the one that fits the layout into `images`.
  CImageList large, small;
  // LVS_EX_ bits, apart from `style`. A change shows only after styleChanged() has run.
  uint32_t extended = 0;

  using TableViewPeer::TableViewPeer;
  void made() override {
    TableViewPeer::made();
    auto* selection = view->selectionModel();
    // The rows that lose the selection are told first: going from row 2 to row 5 reports 2 as
    // deselected, then 5 as selected.
    QObject::connect(selection, &QItemSelectionModel::selectionChanged, view, [this](auto& on, auto& off) {
      tellSelected(off, LVIS_SELECTED, 0);
      tellSelected(on, 0, LVIS_SELECTED);
    });
    // Without a current row the index is invalid and its row is -1, which tell() drops.
    QObject::connect(selection, &QItemSelectionModel::currentRowChanged, view, [this](auto& to, auto& from) {
      tell(from.row(), LVIS_FOCUSED, 0);
      tell(to.row(), 0, LVIS_FOCUSED);
    });
    styleChanged(0);
  }

  // Derives all settings of the view from `style` and `extended`, so it can be run again after
  // either changes. The argument is not used.
  void styleChanged(uint32_t) override {
    uint32_t kind = style & LVS_TYPEMASK;
    // LVS_ICON and LVS_SMALLICON both flow across. They differ in where the image stands and in
    // which image list is used.
    shape.flow = kind == LVS_REPORT ? TableFlow::Rows
                 : kind == LVS_LIST ? TableFlow::Down
                                    : TableFlow::Across;
    shape.imagesAbove = kind == LVS_ICON;
    shape.showsHeader = !(style & LVS_NOCOLUMNHEADER);
    shape.wholeRows = extended & LVS_EX_FULLROWSELECT;
    view->setSelectionMode(style & LVS_SINGLESEL ? QAbstractItemView::SingleSelection
                                                 : QAbstractItemView::ExtendedSelection);
    view->setEditTriggers(style & LVS_EDITLABELS
                              ? QAbstractItemView::SelectedClicked | QAbstractItemView::EditKeyPressed
                              : QAbstractItemView::NoEditTriggers);
    head->header->setSectionsMovable(extended & LVS_EX_HEADERDRAGDROP);
    alwaysShowsSelection = style & LVS_SHOWSELALWAYS;
    checkBoxes = extended & LVS_EX_CHECKBOXES || style & LVS_CHECKBOXES;
    images = kind == LVS_ICON ? large : small;
    // Only rows without a state image get the empty box, so running this again keeps the checks: 0
    // becomes 0x1000, but 0x2000 stays.
    for (auto& r : items->rows)
      if (checkBoxes && !stateImageOf(r.state)) r.state |= 1 << 12;  // an empty check box
    layOut();
  }

  // ---- items

  int count() const { return int(items->rows.size()); }
  bool there(int item) const { return item >= 0 && item < count(); }
  // Does not check its index, so callers need there() first.
  TableRow& row(int item) const { return items->rows[size_t(item)]; }
  int current() const { return view->currentIndex().row(); }
  bool selected(int item) const { return view->selectionModel()->isSelected(items->model()->index(item, 0)); }
  // A checked row that is selected and current gives 0x2000 | 2 | 1 = 0x2003.
  uint32_t stateOf(int item) const {
    return row(item).state | (selected(item) ? LVIS_SELECTED : 0) | (item == current() ? LVIS_FOCUSED : 0);
  }
  ItemLook look(const QModelIndex& i) const override {
    if (i.column()) return {.whole = shape.wholeRows};
    TableRow& r = row(i.row());
    return {.image = r.image,
            .stateImage = stateImageOf(r.state),
            .pale = bool(r.state & LVIS_CUT),
            .target = bool(r.state & LVIS_DROPHILITED),
            .whole = shape.wholeRows};
  }

  // Copies into the row just the parts that `i.mask` names. The row must exist and subItem must
  // not be negative, as neither is checked here.
  void take(int item, const LVITEM& i) {
    TableRow& r = row(item);
    if (i.mask & LVIF_TEXT) {
      // Rows hold only as many texts as were set: a text for column 3 in a row with one text makes
      // it four, with empty ones between.
      if (int(r.texts.size()) <= i.subItem) r.texts.resize(size_t(i.subItem) + 1);
      r.texts[size_t(i.subItem)] = i.text;
    }
    if (i.mask & LVIF_IMAGE && !i.subItem) r.image = i.image;
    if (i.mask & LVIF_PARAM) r.data = i.data;
    if (i.mask & LVIF_STATE) setState(item, item, i.state, i.stateMask);
    items->changed(item);
  }
  // Applies those bits of `state` that `mask` names to the rows from `first` to `last`, both
  // included. With state 0x2000 and mask 0xF000 a row at 0x1004 becomes 0x2004, so its cut mark
  // stays.
  void setState(int first, int last, uint32_t state, uint32_t mask) {
    // The toolkit keeps the selection and the focus.
    constexpr uint32_t kKept = LVIS_CUT | LVIS_DROPHILITED | LVIS_STATEIMAGEMASK;
    for (int i = first; i <= last; ++i)
      row(i).state = (row(i).state & ~(mask & kKept)) | (state & mask & kKept);
    auto* s = view->selectionModel();
    QItemSelection all(items->model()->index(first, 0), items->model()->index(last, 0));
    // Focus can be given but not taken away here, and of several rows the first gets it. NoUpdate
    // leaves the selection alone.
    if (mask & state & LVIS_FOCUSED) s->setCurrentIndex(all[0].topLeft(), QItemSelectionModel::NoUpdate);
    if (!(mask & LVIS_SELECTED)) return;
    // The selection model does not heed the view's selection mode, so a single selection has to
    // clear the old one itself.
    auto how = !(state & LVIS_SELECTED) ? QItemSelectionModel::Deselect
               : style & LVS_SINGLESEL  ? QItemSelectionModel::ClearAndSelect
                                        : QItemSelectionModel::Select;
    // Widened to whole rows, because selectedRows() counts only rows that are selected in all
    // columns.
    s->select(all, how | QItemSelectionModel::Rows);
  }
  int insert(const LVITEM& i) {
    int at = std::clamp(i.item, 0, count());
    if (style & LVS_SORTASCENDING) {
      QString text = qt(i.text);
      // Finds the place behind equal texts, so adding "b" to a, b, c answers 2. The search is
      // binary and needs the rows in this order already; the place asked for is ignored.
      auto after = std::ranges::partition_point(
          items->rows, [&](auto& r) { return compareTexts(qt(r.text()), text) <= 0; });
      at = int(after - items->rows.begin());
    }
    // The row must exist before take() can fill it. A state in `i` may then replace the empty box.
    items->insertRow(at, {.state = checkBoxes ? 1u << 12 : 0});
    take(at, i);
    return at;
  }
  // Fills in everything whatever `i.mask` says. For a missing row it leaves `i` untouched.
  bool give(LVITEM& i) const {
    if (!there(i.item)) return false;
    TableRow& r = row(i.item);
    i.text = r.text(i.subItem);
    i.image = r.image;
    i.state = stateOf(i.item);
    i.data = r.data;
    return true;
  }
  // Starts behind `after`, so -1 begins with row 0. With both flags a row must meet both, and with
  // none the next row is the answer.
  int next(int after, uint32_t flags) const {
    for (int i = after + 1; i < count(); ++i)
      if ((!(flags & LVNI_SELECTED) || selected(i)) && (!(flags & LVNI_FOCUSED) || i == current())) return i;
    return -1;
  }

  int rowOf(std::string_view text) const override {
    for (int i = 0; i < count(); ++i)
      if (row(i).text() == text) return i;
    return -1;
  }
  bool choose(int item) override { return there(item) && clickOn(*this, spot(item, Spot::Text)); }
  Rect spot(int item, Spot s) override {
    QModelIndex i = items->model()->index(item, 0);
    // Scrolling comes first, since the rectangle depends on where the row then lies.
    view->scrollTo(i);
    return rectOf(placeOf(i, s == Spot::Check ? ItemPart::State : ItemPart::Text));
  }

  // ---- what the user does

  void tell(int item, uint32_t before, uint32_t now) {
    // The row is checked for each notification, as the handler of an earlier one may have removed
    // it.
    if (quiet || !there(item)) return;
    NMLISTVIEW n{{}, item, 0, now, before, row(item).data, {}};
    notifyParent(n, LVN_ITEMCHANGED);
  }
  void tellSelected(const QItemSelection& changed, uint32_t before, uint32_t now) {
    std::vector<int> rows;  // a handler may change the list
    for (auto& range : changed)
      for (int i = range.top(); i <= range.bottom(); ++i) rows.push_back(i);
    for (int i : rows) tell(i, before, now);
  }
  void clicked(int32_t code, QPoint at) override {
    int item = rowAt(at);
    // A click beside the rows is told too, with item -1 and data 0.
    NMLISTVIEW n{{}, item, columnAt(at), 0, 0, there(item) ? row(item).data : 0, {at.x(), at.y()}};
    notifyParent(n, code);
  }
  bool checked(QPoint at) override {
    QModelIndex i = view->indexAt(at);
    bool hit = checkBoxes && i.isValid() && !i.column() && partAt(i, at) == ItemPart::State;
    if (hit) toggleCheck(i.row());
    return hit;
  }
  void spacePressed() override {
    if (checkBoxes && current() >= 0) toggleCheck(current());
  }
  // Image 2 becomes 1 and anything else becomes 2: 0x1000 turns into 0x2000. `state` refers into
  // the row and must not be used after tell(), whose handler may change the list.
  void toggleCheck(int item) {
    uint32_t& state = row(item).state;
    uint32_t before = state & LVIS_STATEIMAGEMASK, now = (stateImageOf(state) == 2 ? 1 : 2) << 12;
    state = (state & ~LVIS_STATEIMAGEMASK) | now;
    items->changed(item);
    tell(item, before, now);
  }

  NMLVDISPINFO info(const QModelIndex& i) const {
    NMLVDISPINFO n;
    n.item.item = i.row();
    give(n.item);
    return n;
  }
  bool mayEdit(const QModelIndex& i) override {
    NMLVDISPINFO n = info(i);
    // `object` is looked at after the parent has answered, because the handler may have changed
    // it.
    return !notifyParent(n, LVN_BEGINLABELEDIT) && object;
  }
  void edited(const QModelIndex& i, const std::string* text) override {
    if (!i.isValid()) return;
    // A persistent index follows its row when the handler inserts or removes others, and turns
    // invalid when the row itself goes.
    QPersistentModelIndex item = i;
    NMLVDISPINFO n = info(i);
    n.cancelled = !text;
    if (text) n.item.text = *text;
    // The parent hears of a cancelled edit too, but then nothing is stored. What is stored is the
    // text in `n`, which the handler may have altered.
    if (notifyParent(n, LVN_ENDLABELEDIT) && text && object && item.isValid())
      take(item.row(), {.mask = LVIF_TEXT, .text = n.item.text});
  }

  // ---- messages

  int widthOf(int column, int wanted) const {
    if (wanted == LVSCW_AUTOSIZE) return widestText(column);
    return wanted == LVSCW_AUTOSIZE_USEHEADER ? head->header->sectionSizeHint(column) : std::max(0, wanted);
  }

  intptr_t answer(const Msg& m) override {
    if (m.id == WM_NOTIFY) {  // from the header
      auto& n = *reinterpret_cast<NMHEADER*>(m.lParam);
      // A click on a column title goes on to the parent with item -1 and the column as subItem.
      NMLISTVIEW click{{}, -1, n.item};
      return head && n.from == head->handle && n.code == HDN_ITEMCLICK ? notifyParent(click, LVN_COLUMNCLICK)
                                                                       : 0;
    }
    if (m.id < LVM_GETIMAGELIST || m.id > LVM_SETEXTENDEDLISTVIEWSTYLE) return ItemViewPeer::answer(m);
    if (m.id == LVM_EDITLABEL) {
      // Answers 0 if the row is missing, the style forbids editing or the edit does not start.
      if (!there(int(m.wParam)) || !(style & LVS_EDITLABELS)) return 0;
      return editLabel(int(m.wParam)) ? editControl() : 0;
    }
    return quietly(*this, [&] { return answerList(m); });
  }

  intptr_t answerList(const Msg& m) {
    // For the column messages this is the column. The cast brings back the -1 that was sent as an
    // unsigned number.
    int item = int(m.wParam);
    switch (m.id) {
      case LVM_GETITEMCOUNT: return count();
      case LVM_INSERTITEM: return insert(*reinterpret_cast<const LVITEM*>(m.lParam));
      case LVM_GETITEM: return give(*reinterpret_cast<LVITEM*>(m.lParam));
      case LVM_SETITEM: {
        auto& i = *reinterpret_cast<const LVITEM*>(m.lParam);
        if (there(i.item) && i.subItem >= 0) take(i.item, i);
        return there(i.item);
      }
      case LVM_SETITEMSTATE: {
        auto& i = *reinterpret_cast<const LVITEM*>(m.lParam);
        if (item >= count() || !count()) return 0;
        // A negative item stands for all rows: in a list of five, -1 sets rows 0 to 4.
        setState(std::max(0, item), item < 0 ? count() - 1 : item, i.state, i.stateMask);
        // Needed because setState(), unlike take(), does not report the rows as changed.
        view->viewport()->update();
        return 1;
      }
      case LVM_DELETEITEM:
        if (!there(item)) return 0;
        items->removeRow(item);
        return 1;
      case LVM_DELETEALLITEMS: items->clear(); return 1;
      case LVM_GETNEXTITEM: return next(item, uint32_t(m.lParam));
      case LVM_GETSELECTEDCOUNT: return view->selectionModel()->selectedRows().size();
      case LVM_ENSUREVISIBLE:
        if (there(item)) view->scrollTo(items->model()->index(item, 0));
        return there(item);
      case LVM_GETITEMRECT:
        if (there(item)) {
          QRect r = view->visualRect(items->model()->index(item, 0));
          // The first column's rectangle is stretched over all columns.
          if (shape.flow == TableFlow::Rows) r.setWidth(head->header->length());
          *reinterpret_cast<Rect*>(m.lParam) = rectOf(r);
        }
        return there(item);
      // The halves are signed, so 0xFFFF is read as -1.
      case LVM_HITTEST: return rowAt({int16_t(m.lParam), int16_t(m.lParam >> 16)});
      case LVM_GETTOPINDEX: return std::max(0, rowAt({0, 0}));
      case LVM_GETEDITCONTROL: return editControl();

      case LVM_INSERTCOLUMN: return head->insert(item, *reinterpret_cast<const HDITEM*>(m.lParam));
      case LVM_DELETECOLUMN: return head->remove(item);
      case LVM_GETHEADER: return head->handle;
      case LVM_GETCOLUMNWIDTH:
        // Outside the report layout the column is ignored and the first row's width is the answer.
        return shape.flow == TableFlow::Rows ? head->header->sectionSize(item)
                                             : view->visualRect(items->model()->index(0, 0)).width();
      case LVM_SETCOLUMNWIDTH:
        if (shape.flow == TableFlow::Rows)
          head->header->resizeSection(item, widthOf(item, int(m.lParam)));
        else
          shape.cellWidth = int(m.lParam);
        layOut();
        return 1;

      case LVM_SETIMAGELIST: {
        auto& l = *reinterpret_cast<const CImageList*>(m.lParam);
        (m.wParam == LVSIL_STATE ? stateImages : m.wParam == LVSIL_SMALL ? small : large) = l;
        // `images` is a copy, so it has to be chosen again.
        styleChanged(style);
        return 0;
      }
      case LVM_GETIMAGELIST:
        *reinterpret_cast<CImageList*>(m.lParam) = m.wParam == LVSIL_STATE   ? stateImages
                                                   : m.wParam == LVSIL_SMALL ? small
                                                                             : large;
        return 0;
      case LVM_SETEXTENDEDLISTVIEWSTYLE: {  // wParam: which of them, 0 for all
        // With `extended` at 0x24, wParam 4 and lParam 0 switch off only the check boxes: 0x20
        // stays and 0x24 is answered.
        uint32_t before = extended, mask = m.wParam ? uint32_t(m.wParam) : ~0u;
        extended = (extended & ~mask) | (uint32_t(m.lParam) & mask);
        styleChanged(style);
        return before;
      }
    }
    return 0;
  }
};
}  // namespace

extern const ControlClass kTableClass{"SysListView32", makePeer<TablePeer>, makeObject<CListCtrl>};

// ---- the object

int CListCtrl::InsertColumn(int at, std::string_view title, uint32_t format, int width) {
  // The message carries a pointer to this local item, so it must be sent and not posted.
  HDITEM i{HDI_TEXT | HDI_FORMAT | HDI_WIDTH, width, std::string(title), format};
  return int(SendMessage(LVM_INSERTCOLUMN, uintptr_t(at), intptr_t(&i)));
}
int CListCtrl::InsertItem(int at, std::string_view text, int image) {
  return InsertItem({.mask = LVIF_TEXT | LVIF_IMAGE, .item = at, .text = std::string(text), .image = image});
}
bool CListCtrl::SetItemState(int item, uint32_t state, uint32_t mask) {
  // `mask` may stay 0, since LVM_SETITEMSTATE looks only at the state and its mask.
  LVITEM i{.state = state, .stateMask = mask};
  return SendMessage(LVM_SETITEMSTATE, uintptr_t(item), intptr_t(&i));
}
int CListCtrl::HitTest(Point p) const {
  // Without the 16-bit casts a negative x would overwrite y. The point {-1, 2} is packed as
  // 0x2FFFF and unpacked as -1 and 2.
  return int(ask(LVM_HITTEST, 0, uint16_t(p.x) | intptr_t(uint16_t(p.y)) << 16));
}
CImageList CListCtrl::GetImageList(uint32_t kind) const {
  CImageList l;
  ask(LVM_GETIMAGELIST, kind, intptr_t(&l));
  return l;
}

}  // namespace vr
