#include "platform/window/table_view.h"

#include <QAbstractItemView>
#include <QHeaderView>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

namespace vr {

class TableView : public QAbstractItemView {
 public:
  using QAbstractItemView::QAbstractItemView;
  using QAbstractItemView::scheduleDelayedItemsLayout;
  TableViewPeer* owner = nullptr;
  QHeaderView* header = nullptr;

  void begin(TableViewPeer&);  // before it is asked anything
  int rowAt(QPoint) const;
  int rowsInSight() const;
  int widestText(int column) const;
  bool editLabel(const QModelIndex& i) { return edit(i, AllEditTriggers, nullptr); }

  QRect visualRect(const QModelIndex&) const override;
  QModelIndex indexAt(const QPoint&) const override;
  void scrollTo(const QModelIndex&, ScrollHint = EnsureVisible) override;
  void doItemsLayout() override;

 protected:
  QModelIndex moveCursor(CursorAction, Qt::KeyboardModifiers) override;
  // The scroll bars count cells, but the horizontal one of rows under a header counts pixels.
  int horizontalOffset() const override {
    return horizontalScrollBar()->value() * (shape().flow == TableFlow::Down ? cell_.width() : 1);
  }
  int verticalOffset() const override { return verticalScrollBar()->value() * cell_.height(); }
  bool isIndexHidden(const QModelIndex&) const override { return false; }
  void setSelection(const QRect&, QItemSelectionModel::SelectionFlags) override;
  QRegion visualRegionForSelection(const QItemSelection&) const override { return viewport()->rect(); }
  void updateGeometries() override;
  void scrollContentsBy(int, int) override;
  void paintEvent(QPaintEvent*) override;
  void mousePressEvent(QMouseEvent*) override;
  void mouseReleaseEvent(QMouseEvent*) override;
  void mouseDoubleClickEvent(QMouseEvent*) override;
  void keyPressEvent(QKeyEvent*) override;

 private:
  const TableLook& shape() const { return owner->shape; }
  int count() const { return model() ? model()->rowCount() : 0; }
  void settle() const {
    const_cast<TableView*>(this)->executeDelayedItemsLayout();
  }                             // what waits to be laid out
  int inLine() const;           // cells of a column or row
  QRect cellOf(int row) const;  // in the content
  QSize roomOfRows() const;
  QStyleOptionViewItem option() const;
  QSize cell_{1, 1};
  bool onCheckBox_ = false;
};

void TableView::begin(TableViewPeer& p) {
  owner = &p;
  header = p.head->header;
  setModel(p.items->model());
  for (auto change : {&QHeaderView::sectionResized, &QHeaderView::sectionMoved})
    connect(header, change, this, [this] { scheduleDelayedItemsLayout(); });
  auto laidOut = [this] {
    scheduleDelayedItemsLayout();
  };
  connect(model(), &QAbstractItemModel::rowsInserted, this, laidOut);
  connect(model(), &QAbstractItemModel::rowsRemoved, this, laidOut);
  connect(model(), &QAbstractItemModel::columnsInserted, this, laidOut);
  connect(model(), &QAbstractItemModel::columnsRemoved, this, laidOut);
  connect(model(), &QAbstractItemModel::layoutChanged, this, laidOut);
}

// ---- where things are

QStyleOptionViewItem TableView::option() const {
  QStyleOptionViewItem o;
  initViewItemOption(&o);
  if (shape().imagesAbove) {
    o.decorationPosition = QStyleOptionViewItem::Top;
    o.displayAlignment = Qt::AlignHCenter | Qt::AlignTop;
  }
  return o;
}
int TableView::widestText(int column) const {
  int widest = 0;
  QStyleOptionViewItem o = option();
  for (int row = 0; row < count(); ++row)
    widest = std::max(widest, itemDelegate()->sizeHint(o, model()->index(row, column)).width());
  return widest;
}

// Rows are as high as the first: pictures of a list have one size.
void TableView::doItemsLayout() {
  QSize first = count() ? itemDelegate()->sizeHint(option(), model()->index(0, 0)) : QSize();
  int height = std::max(first.height(), fontMetrics().height());
  if (shape().flow == TableFlow::Rows)
    cell_ = {header->length(), height};
  else
    cell_ = {std::max(1, shape().cellWidth ? shape().cellWidth : widestText(0)), height};
  QAbstractItemView::doItemsLayout();
}

int TableView::inLine() const {
  if (shape().flow == TableFlow::Rows) return 1;
  return std::max(1, shape().flow == TableFlow::Down ? viewport()->height() / cell_.height()
                                                     : viewport()->width() / cell_.width());
}
QRect TableView::cellOf(int row) const {
  int line = row / inLine(), at = row % inLine();
  QPoint place = shape().flow == TableFlow::Down ? QPoint(line, at) : QPoint(at, line);
  return {QPoint(place.x() * cell_.width(), place.y() * cell_.height()), cell_};
}
int TableView::rowsInSight() const {
  settle();
  return shape().flow == TableFlow::Rows ? viewport()->height() / cell_.height()
                                         : std::max(1, viewport()->height() / cell_.height()) *
                                               std::max(1, viewport()->width() / cell_.width());
}

QRect TableView::visualRect(const QModelIndex& i) const {
  settle();
  if (!i.isValid()) return {};
  QRect r = cellOf(i.row()).translated(-horizontalOffset(), -verticalOffset());
  if (shape().flow != TableFlow::Rows) return i.column() ? QRect() : r;
  r.setLeft(header->sectionViewportPosition(i.column()));
  r.setWidth(header->sectionSize(i.column()));
  return r;
}
int TableView::rowAt(QPoint p) const {
  settle();
  p += QPoint(horizontalOffset(), verticalOffset());
  int x = p.x() / cell_.width(), y = p.y() / cell_.height();
  if (p.x() < 0 || p.y() < 0) return -1;
  int row = shape().flow == TableFlow::Rows   ? y
            : shape().flow == TableFlow::Down ? x * inLine() + y
                                              : y * inLine() + x;
  bool beside =
      shape().flow == TableFlow::Down ? y >= inLine() : shape().flow == TableFlow::Across && x >= inLine();
  return row < count() && !beside ? row : -1;
}
QModelIndex TableView::indexAt(const QPoint& p) const {
  int row = rowAt(p), column = shape().flow == TableFlow::Rows ? header->logicalIndexAt(p.x()) : 0;
  return row < 0 || column < 0 || (column && !shape().wholeRows) ? QModelIndex()
                                                                 : model()->index(row, column);
}

// ---- scrolling

// What the scroll bars of a table leave. It follows from the whole room: the viewport still shows which bars
// there were, and one bar may be needed only because of the other.
QSize TableView::roomOfRows() const {
  QSize room = maximumViewportSize();
  const int bar = style()->pixelMetric(QStyle::PM_ScrollBarExtent, nullptr, this);
  const int wide = header->length(), high = count() * cell_.height();
  bool across = wide > room.width();
  const bool down = high > room.height() - (across ? bar : 0);
  across = wide > room.width() - (down ? bar : 0);
  return room - QSize(down ? bar : 0, across ? bar : 0);
}

void TableView::updateGeometries() {
  int top = shape().flow == TableFlow::Rows && shape().showsHeader ? header->sizeHint().height() : 0;
  setViewportMargins(0, top, 0, 0);
  QRect v = viewport()->geometry();
  if (shape().flow == TableFlow::Rows) v.setSize(roomOfRows());
  header->setGeometry(v.left(), v.top() - top, v.width(), top);
  header->setVisible(top);

  int lines = (count() + inLine() - 1) / inLine(), high = std::max(1, v.height() / cell_.height());
  bool down = shape().flow == TableFlow::Down;
  int wide = down ? std::max(1, v.width() / cell_.width()) : v.width();
  verticalScrollBar()->setPageStep(high);
  verticalScrollBar()->setRange(0, down ? 0 : std::max(0, lines - high));
  horizontalScrollBar()->setSingleStep(down ? 1 : fontMetrics().averageCharWidth() * 2);
  horizontalScrollBar()->setPageStep(wide);
  horizontalScrollBar()->setRange(0, std::max(0, (down                              ? lines
                                                  : shape().flow == TableFlow::Rows ? header->length()
                                                                                    : 0) -
                                                     wide));
  QAbstractItemView::updateGeometries();
}
void TableView::scrollContentsBy(int, int) {
  header->setOffset(shape().flow == TableFlow::Rows ? horizontalOffset() : 0);
  updateEditorGeometries();
  viewport()->update();
}
void TableView::scrollTo(const QModelIndex& i, ScrollHint) {
  settle();
  if (!i.isValid()) return;
  QRect cell = cellOf(i.row());
  auto show = [](QScrollBar* bar, int at) {  // lines
    if (at < bar->value())
      bar->setValue(at);
    else if (at >= bar->value() + bar->pageStep())
      bar->setValue(at - bar->pageStep() + 1);
  };
  if (shape().flow == TableFlow::Down)
    show(horizontalScrollBar(), cell.left() / cell_.width());
  else
    show(verticalScrollBar(), cell.top() / cell_.height());
}

// ---- moving and selecting

QModelIndex TableView::moveCursor(CursorAction action, Qt::KeyboardModifiers) {
  if (!count()) return {};
  int row = currentIndex().row(), line = inLine(), page = std::max(1, rowsInSight() - 1);
  if (row < 0) return model()->index(0, 0);
  bool down = shape().flow == TableFlow::Down;
  // How many items the arrow keys pass: `across` to the left and right, `along` up and down.
  int across = shape().flow == TableFlow::Rows ? 0
               : down                          ? line
                                               : 1,
      along = down || shape().flow == TableFlow::Rows ? 1 : line;
  switch (action) {
    case MoveUp:
    case MovePrevious: row -= along; break;
    case MoveDown:
    case MoveNext: row += along; break;
    case MoveLeft: row -= across; break;
    case MoveRight: row += across; break;
    case MoveHome: row = 0; break;
    case MoveEnd: row = count() - 1; break;
    case MovePageUp: row = std::max(0, row - page); break;
    case MovePageDown: row = std::min(count() - 1, row + page); break;
  }
  return row < 0 || row >= count() ? currentIndex() : model()->index(row, 0);
}

void TableView::setSelection(const QRect& box, QItemSelectionModel::SelectionFlags how) {
  QRect r = box.normalized();
  QItemSelection all;
  for (int row = 0; row < count(); ++row) {
    QRect cell = cellOf(row).translated(-horizontalOffset(), -verticalOffset());
    if (shape().flow == TableFlow::Rows ? cell.top() <= r.bottom() && cell.bottom() >= r.top()
                                        : cell.intersects(r))
      all.select(model()->index(row, 0), model()->index(row, 0));
  }
  selectionModel()->select(all, how);
}

// ---- drawing

void TableView::paintEvent(QPaintEvent* e) {
  QPainter p(viewport());
  QStyleOptionViewItem plain = option();
  bool rows = shape().flow == TableFlow::Rows;
  int first = rows ? verticalScrollBar()->value() : 0;
  for (int row = first; row < count(); ++row) {
    if (rows && visualRect(model()->index(row, 0)).top() > e->rect().bottom()) break;
    for (int column = 0; column < (rows ? header->count() : 1); ++column) {
      QModelIndex i = model()->index(row, column);
      QStyleOptionViewItem o = plain;
      o.rect = visualRect(i);
      if (!o.rect.intersects(e->rect())) continue;
      if (selectionModel()->isSelected(model()->index(row, 0)) && (!column || shape().wholeRows))
        o.state |= QStyle::State_Selected;
      if (!column && row == currentIndex().row() && hasFocus()) o.state |= QStyle::State_HasFocus;
      itemDelegate()->paint(&p, o, i);
    }
  }
}

// ---- mouse and keys

void TableView::mousePressEvent(QMouseEvent* e) {
  onCheckBox_ = e->button() == Qt::LeftButton && owner->checked(e->position().toPoint());
  if (!onCheckBox_) QAbstractItemView::mousePressEvent(e);
}
void TableView::mouseReleaseEvent(QMouseEvent* e) {
  QPoint at = e->position().toPoint();
  if (!std::exchange(onCheckBox_, false)) QAbstractItemView::mouseReleaseEvent(e);
  if (e->button() == Qt::LeftButton || e->button() == Qt::RightButton)
    owner->clicked(e->button() == Qt::LeftButton ? NM_CLICK : NM_RCLICK, at);
}
void TableView::mouseDoubleClickEvent(QMouseEvent* e) {
  QPoint at = e->position().toPoint();
  if (e->button() == Qt::LeftButton && owner->checked(at)) return;
  QAbstractItemView::mouseDoubleClickEvent(e);
  if (e->button() == Qt::LeftButton) owner->clicked(NM_DBLCLK, at);
}
void TableView::keyPressEvent(QKeyEvent* e) {
  if (e->key() == Qt::Key_Space) owner->spacePressed();
  QAbstractItemView::keyPressEvent(e);
}

// ---- the peer

TableViewPeer::TableViewPeer(const Creation& c) : ItemViewPeer(c) {
  view = table_ = attach<TableView>(c);
  items = TableItems::make(view, 1);
}
void TableViewPeer::made() {
  auto h = std::make_shared<HeaderPeer>(Creation{view}, items);
  h->className = "SysHeader32";
  h->own = std::make_unique<CHeaderCtrl>();
  head = h.get();
  createWindow(h, {view}, nullptr);
  table_->begin(*this);
  view->setSelectionBehavior(TableView::SelectRows);
  show(view);
}
void TableViewPeer::layOut() {
  table_->scheduleDelayedItemsLayout();
}
int TableViewPeer::rowAt(QPoint p) const {
  return table_->rowAt(p);
}
int TableViewPeer::columnAt(QPoint p) const {
  return shape.flow == TableFlow::Rows ? head->header->logicalIndexAt(p.x()) : 0;
}
int TableViewPeer::widestText(int column) const {
  return table_->widestText(column);
}
bool TableViewPeer::editLabel(int row) {
  view->setFocus();
  return table_->editLabel(view->model()->index(row, 0));
}

}  // namespace vr
