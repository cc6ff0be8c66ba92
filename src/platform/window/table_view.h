// The toolkit's view of a list control: rows under a header, or cells of one size that flow down or across.
#pragma once
#include <QAbstractItemView>
#include <QHeaderView>
#include <QScrollBar>

#include "platform/window/table_model.h"

namespace vr {

enum class TableFlow : uint8_t { Rows, Down, Across };

class TableView : public QAbstractItemView {
 public:
  using QAbstractItemView::QAbstractItemView;
  using QAbstractItemView::scheduleDelayedItemsLayout;
  QHeaderView* header = nullptr;
  TableFlow flow = TableFlow::Rows;
  bool showsHeader = true;
  bool wholeRows = false;    // the other columns belong to the item too
  bool imagesAbove = false;  // the texts
  int cellWidth = 0;         // that a program wants for cells; 0: the widest text's

  void begin(QHeaderView*, TableModel*);  // before it is asked anything
  int rowAt(QPoint) const;                // in any column; -1: none
  int firstRow() const { return rowAt({0, 0}); }
  int rowsInSight() const;
  int widestText(int column) const;
  bool editLabel(const QModelIndex& i) { return edit(i, AllEditTriggers, nullptr); }
  std::function<void(int32_t code, QPoint)> clicked;  // NM_: after the view has seen to it
  std::function<bool(QPoint)> checked;                // a click on a check box, true: it was one
  std::function<void()> spacePressed;

  QRect visualRect(const QModelIndex&) const override;
  QModelIndex indexAt(const QPoint&) const override;
  void scrollTo(const QModelIndex&, ScrollHint = EnsureVisible) override;
  void doItemsLayout() override;

 protected:
  QModelIndex moveCursor(CursorAction, Qt::KeyboardModifiers) override;
  int horizontalOffset() const override {
    return horizontalScrollBar()->value() * (flow == TableFlow::Down ? cell_.width() : 1);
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
  int count() const { return model() ? model()->rowCount() : 0; }
  void settle() const {
    const_cast<TableView*>(this)->executeDelayedItemsLayout();
  }                             // what waits to be laid out
  int inLine() const;           // cells of a column or row
  QRect cellOf(int row) const;  // in the content
  QStyleOptionViewItem option() const;
  QSize cell_{1, 1};
  bool onCheckBox_ = false;
};

}  // namespace vr
