/*
 * Draws the items of a tree or table and lets their texts be edited in place, with a delegate that
 * asks the peer how each item looks. show() ties view, delegate and peer together and has to come
 * first, because drawing, measuring and scrolling use view_ and delegate_ unchecked. An edit
 * begins in createEditor(), which leaves the field in `editor`, and its outcome goes to edited()
 * as a text or as null. Painting and hit testing share one style option and one set of picture
 * sizes, so partAt() finds a part where it was painted.
 */
#include "platform/window/item_view.h"

#include <QAbstractItemView>
#include <QHelpEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QTextDocument>
#include <QToolTip>
#include <utility>

#include "platform/window/scroll.h"

namespace vr {

class ItemDelegate : public QStyledItemDelegate {
 public:
  ItemDelegate(ItemViewPeer& p, QObject* parent) : QStyledItemDelegate(parent), peer_(p) {}

  // Rebuilds outside of painting the option that an item is painted with, so that placeOf() can
  // ask the style where its parts lie. It passes through initStyleOption(), so pictures and bold
  // text count in the layout.
  QStyleOptionViewItem option(const QModelIndex& i) const {
    QStyleOptionViewItem o;
    o.initFrom(peer_.view_);
    o.widget = peer_.view_;
    o.rect = peer_.view_->visualRect(i);
    o.displayAlignment = Qt::AlignLeft | Qt::AlignVCenter;
    initStyleOption(&o, i);
    return o;
  }

  // Only the height is replaced. The width stays the natural one, which helpEvent() needs to tell
  // whether a text is cut off.
  QSize sizeHint(const QStyleOptionViewItem& o, const QModelIndex& i) const override {
    QSize s = QStyledItemDelegate::sizeHint(o, i);
    return peer_.rowHeight > 0 ? QSize(s.width(), peer_.rowHeight) : s;
  }

  // The editor is a window like every other, so that the program can set it up and read it.
  QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& i) const override {
    auto made = createControl(*findControlClass("EDIT"), {parent});
    auto* line = qobject_cast<QLineEdit*>(made->widget);
    line->setTextMargins(-2, 0, 0, 0);  // the text stays where it is
    // The text goes in before mayEdit() is called, so the program finds the field filled and can
    // still change it.
    quietly(*made, [&] { line->setText(i.data().toString()); });
    peer_.editor = made;
    // A persistent index follows its item when rows move and becomes invalid when the item is
    // deleted. The comparison with `i` below depends on that.
    editing_ = i;
    isTold_ = false;
    const bool mayEdit = peer_.mayEdit(i);
    if (mayEdit && made->widget && editing_ == i) return line;  // Who was asked may have deleted the item.
    made->destroy();
    return nullptr;
  }
  void setEditorData(QWidget* w, const QModelIndex&) const override {
    qobject_cast<QLineEdit*>(w)->selectAll();
  }
  // The model is not written here. The text goes to edited(), which decides what becomes of it.
  void setModelData(QWidget* w, QAbstractItemModel*, const QModelIndex& i) const override {
    std::string text = fromQt(qobject_cast<QLineEdit*>(w)->text());
    tell(i, &text);
  }
  // With text from x = 20 and a row that ends at x = 119, starts at y = 40 and is 18 high, the
  // field gets x = 19, y = 38, width 100 and height 22.
  void updateEditorGeometry(QWidget* w, const QStyleOptionViewItem& o, const QModelIndex& i) const override {
    QRect text = peer_.placeOf(i, ItemPart::Text), row = o.rect;
    // The field's frame lies around the text.
    w->setGeometry(text.left() - 1, row.top() - 2, row.right() - text.left() + 1, row.height() + 4);
  }

  // What is cut off is shown in full under the mouse.
  bool helpEvent(QHelpEvent* e, QAbstractItemView* v, const QStyleOptionViewItem& o,
                 const QModelIndex& i) override {
    if (e->type() != QEvent::ToolTip || !i.isValid()) return false;
    QRect cell = v->visualRect(i), seen = cell & v->viewport()->rect();
    // The comparison is with the visible part of the cell: a text that needs 80 pixels gets a tip
    // if only 60 of a 100 pixel cell are in sight. An empty text makes showText() hide a tip that
    // is still up.
    QString text = sizeHint(o, i).width() > seen.width() ? i.data().toString() : QString();
    if (Qt::mightBeRichText(text))  // Data may hold tags.
      text = "<span style=\"white-space:pre-wrap\">" + text.toHtmlEscaped() + "</span>";
    QToolTip::showText(e->globalPos(), text, v->viewport(), cell);
    return true;
  }

  // Enter and Escape end the editing at once, and are not for the dialog.
  bool eventFilter(QObject* o, QEvent* e) override {
    if (e->type() != QEvent::KeyPress) return QStyledItemDelegate::eventFilter(o, e);
    int key = static_cast<QKeyEvent*>(e)->key();
    if (key != Qt::Key_Return && key != Qt::Key_Enter && key != Qt::Key_Escape)
      return QStyledItemDelegate::eventFilter(o, e);
    close(key == Qt::Key_Escape);
    return true;
  }
  // Giving up reports null directly; otherwise commitData makes the view call setModelData(),
  // which reports the text. Either report may destroy the field, so its widget is checked again
  // before closeEditor. Without an open field nothing happens.
  void close(bool cancel) {
    auto field = peer_.editor.lock();
    if (!field || !field->widget) return;
    if (cancel)
      tell(editing_, nullptr);
    else
      emit commitData(field->widget);
    if (field->widget) emit closeEditor(field->widget, NoHint);
  }

 protected:
  void initStyleOption(QStyleOptionViewItem* o, const QModelIndex& i) const override {
    QStyledItemDelegate::initStyleOption(o, i);
    // The base class has filled the option from the model by now, so what the look says is put on
    // top of it.
    ItemLook look = peer_.look(i);
    if (QPixmap p = peer_.picture(look); !p.isNull()) {
      o->features |= QStyleOptionViewItem::HasDecoration;
      // The style lays out in device-independent pixels: at a ratio of 2, a pixmap 32 pixels wide
      // takes up 16.
      o->decorationSize = p.deviceIndependentSize().toSize();
      o->icon = iconForOnce(std::move(p));
    }
    o->showDecorationSelected = look.whole;
    if (look.bold) {
      o->font.setBold(true);
      // The metrics do not follow the font by themselves, and a bold text would be measured too
      // narrow with the old ones.
      o->fontMetrics = QFontMetrics(o->font);
    }
    // The order matters. The look can add a selection, a missing focus may then take it away, and
    // a drop target is marked last so that it shows in either case.
    if (look.selected) o->state |= QStyle::State_Selected;
    if (!peer_.alwaysShowsSelection && !peer_.view_->hasFocus()) o->state &= ~QStyle::State_Selected;
    if (look.target) o->state |= QStyle::State_Selected | QStyle::State_Active;
    if (look.pale) o->palette.setColor(QPalette::Text, o->palette.color(QPalette::Disabled, QPalette::Text));
  }

 private:
  // Once for each editor. Whoever hears of it may move on to another item, and the toolkit commits again
  // then.
  void tell(const QModelIndex& i, const std::string* text) const {
    // The flag is set before edited() runs, so a commit that arrives during that call is dropped
    // as well. createEditor() clears it for the next field.
    if (!std::exchange(isTold_, true)) peer_.edited(i, text);
  }

  ItemViewPeer& peer_;
  mutable QPersistentModelIndex editing_;
  mutable bool isTold_ = false;
};

void ItemViewPeer::endEditing() {
  delegate_->close(/*cancel=*/false);
}

void ItemViewPeer::show(QAbstractItemView* v) {
  view_ = v;
  // The view is the delegate's parent and deletes it; setItemDelegate() alone would not take
  // ownership.
  delegate_ = new ItemDelegate(*this, v);
  actsOnCharacters = true;  // which search for an item
  v->setItemDelegate(delegate_);
  v->setEditTriggers(QAbstractItemView::NoEditTriggers);
  v->setHorizontalScrollMode(QAbstractItemView::ScrollPerPixel);
  for (auto* bar : {v->horizontalScrollBar(), v->verticalScrollBar()})
    sendScrolling(bar, *this, /*toParent=*/false);
}

HWND ItemViewPeer::editControl() const {
  auto e = editor.lock();
  return e && e->object ? e->handle : 0;
}

// ---- pictures

static constexpr int kGap = 2;  // between the state image and the image

// An empty size means that there is nothing to draw. State image 0 stands for none, and with check
// boxes the size comes from the style instead of the list of state images.
Size ItemViewPeer::pictureSize(const ItemLook& l, bool state) const {
  if (!state) return images.GetImage(l.image) ? images.GetImageSize() : Size{};
  if (!l.stateImage) return {};
  if (!checkBoxes) return stateImages.GetImage(l.stateImage) ? stateImages.GetImageSize() : Size{};
  return {view_->style()->pixelMetric(QStyle::PM_IndicatorWidth, nullptr, view_),
          view_->style()->pixelMetric(QStyle::PM_IndicatorHeight, nullptr, view_)};
}

// Joins state image and image into one pixmap, since an item has room for a single decoration. A
// state of 13 by 13 and an image of 16 by 16 give 31 by 16, with the state at y = 1 and the image
// at x = 15.
QPixmap ItemViewPeer::picture(const ItemLook& l) const {
  Size state = pictureSize(l, true), image = pictureSize(l, false);
  int gap = state.cx && image.cx ? kGap : 0;
  const QSize size(state.cx + gap + image.cx, std::max(state.cy, image.cy));
  if (size.isEmpty()) return {};
  const double scale = view_->devicePixelRatioF();
  QPixmap both((QSizeF(size) * scale).toSize());
  // Set before the painter starts, so that the drawing below can use device-independent
  // coordinates.
  both.setDevicePixelRatio(scale);
  both.fill(Qt::transparent);
  QPainter p(&both);
  QRect box(0, (size.height() - state.cy) / 2, state.cx, state.cy);
  if (state.cx && checkBoxes) {
    QStyleOptionViewItem o;
    o.initFrom(view_);
    o.rect = box;
    o.state |= l.stateImage == 2 ? QStyle::State_On : QStyle::State_Off;
    view_->style()->drawPrimitive(QStyle::PE_IndicatorItemViewItemCheck, &o, &p, view_);
  } else if (state.cx) {
    p.drawPixmap(box.topLeft(), pixmap(*stateImages.GetImage(l.stateImage)));
  }
  if (image.cx)
    p.drawPixmap(state.cx + gap, (size.height() - image.cy) / 2, pixmap(*images.GetImage(l.image)));
  return both;
}

// The style knows one rectangle for the joined picture, which is split here as picture() put it
// together. If it starts at x = 4 and the state is 13 wide, the state covers 4 to 16 and the image
// starts at 19.
QRect ItemViewPeer::placeOf(const QModelIndex& i, ItemPart part) const {
  QStyleOptionViewItem o = delegate_->option(i);
  if (part == ItemPart::Text) return view_->style()->subElementRect(QStyle::SE_ItemViewItemText, &o, view_);
  QRect r = view_->style()->subElementRect(QStyle::SE_ItemViewItemDecoration, &o, view_);
  int state = pictureSize(look(i), true).cx;
  if (part == ItemPart::State) r.setWidth(state);
  if (part == ItemPart::Image && state) r.setLeft(r.left() + state + kGap);
  return r;
}
// Only x is compared, so the full height of the row counts. A part without width is skipped, and
// the gap between the two pictures belongs to None.
ItemPart ItemViewPeer::partAt(const QModelIndex& i, QPoint at) const {
  for (auto part : {ItemPart::State, ItemPart::Image, ItemPart::Text})
    if (QRect r = placeOf(i, part); r.width() > 0 && at.x() >= r.left() && at.x() <= r.right()) return part;
  return ItemPart::None;
}

// ---- messages

void ItemViewPeer::focusChanged(bool has) {
  NotifyHeader n;
  notifyParent(n, has ? NM_SETFOCUS : NM_KILLFOCUS);
}

intptr_t ItemViewPeer::answer(const Msg& m) {
  switch (m.id) {
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_HSCROLL:
    case WM_VSCROLL:
      // Called for its effect alone: the scroll bars have their right range only after the pending
      // layout is done.
      view_->visualRect(view_->model()->index(0, 0));  // lays out what has changed
      scrollBy(m.id == WM_HSCROLL ? view_->horizontalScrollBar() : view_->verticalScrollBar(), m.wParam);
      return 0;
  }
  return Peer::answer(m);
}

}  // namespace vr
