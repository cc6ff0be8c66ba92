/*
 * Keeps the rows of list and combo boxes in the widget's item model and answers the messages both
 * have in common. A caller translates its own message into a RowMessage and passes the original
 * along, since wParam and lParam hold the row, text or data. Before rows go, the parent hears of
 * those with data. For display, showIn() gives the view a delegate that reads tabs, extent, height
 * and drawn from the same Rows object, and lets the program draw if it wants to.
 */
#include "platform/window/rows.h"

#include <QAbstractItemView>
#include <QFontMetrics>
#include <QPainter>
#include <QStandardItemModel>
#include <QStyledItemDelegate>

#include "platform/window/internal.h"
#include "platform/window/owner_draw.h"

namespace vr {

// The role under which a row's item carries the program's number; the text stays under the usual
// one.
static constexpr int kData = Qt::UserRole;

// Folding case first makes "Bee" and "bee" equal, so sorted rows that differ only in case stay in
// the order they were added.
int compareTexts(const QString& a, const QString& b) {
  return QString::localeAwareCompare(a.toCaseFolded(), b.toCaseFolded());
}
int Rows::count() const {
  return model->rowCount();
}
int Rows::find(std::string_view text, int after, bool whole) const {
  QString wanted = qt(text);
  // Begins behind `after` and wraps, so that row itself comes last: with 4 rows and after = 2 the
  // order is 3, 0, 1, 2. Without rows the loop does not run, and the remainder by 0 is never
  // taken.
  for (int n = count(), i = 0; i < n; ++i) {
    int row = (std::max(after, -1) + 1 + i) % n;
    QString t = model->index(row, 0).data().toString();
    if (whole ? !t.compare(wanted, Qt::CaseInsensitive) : t.startsWith(wanted, Qt::CaseInsensitive))
      return row;
  }
  return -1;
}

intptr_t Rows::answer(RowMessage what, const Msg& m) {
  int row = int(m.wParam);
  bool there = row >= 0 && row < count();
  auto text = [&] {
    return reinterpret_cast<const char*>(m.lParam);
  };
  switch (what) {
    case RowMessage::Add:
    case RowMessage::Insert: {
      QString t = qt(text());
      // Insert with a negative row appends, too. It ignores sorting, so a program that mixes it
      // with Add can upset the order on which the search below relies.
      if (what == RowMessage::Add || row < 0) row = count();
      if (row > count()) return LB_ERR;
      if (what == RowMessage::Add && sorted_) {
        int low = 0;  // the first row that comes after it
        // Halves the span until low and row meet at the place for the new text. Adding "Bee" to
        // ant, bee, cat: middle 1 is equal, so low becomes 2; middle 2 comes later, so row becomes
        // 2, behind the equal one.
        while (low < row) {
          int middle = (low + row) / 2;
          compareTexts(model->index(middle, 0).data().toString(), t) <= 0 ? low = middle + 1 : row = middle;
        }
      }
      auto* item = new QStandardItem(t);
      item->setEditable(false);
      model->insertRow(row, item);
      return row;
    }
    case RowMessage::Delete:
      if (!there) return LB_ERR;
      // The parent has to hear of it while the row still exists, since its data is read from the
      // model.
      deleted(row);
      if (row < count()) model->removeRow(row);  // The handler may have removed rows.
      return count();
    case RowMessage::Reset:
      allDeleted();
      model->removeRows(0, count());
      return 0;
    case RowMessage::Count: return count();
    case RowMessage::Text:
    case RowMessage::TextLength: {
      if (!there) return LB_ERR;
      std::string t = fromQt(model->index(row, 0).data().toString());
      // Taken before the text is moved away, which leaves t without a dependable size. It counts
      // the bytes of the converted string, not the characters on screen.
      intptr_t length = intptr_t(t.size());
      if (what == RowMessage::Text) *reinterpret_cast<std::string*>(m.lParam) = std::move(t);
      return length;
    }
    case RowMessage::Data: return there ? intptr_t(model->index(row, 0).data(kData).toULongLong()) : LB_ERR;
    case RowMessage::SetData:
      // The former value is overwritten without a WM_DELETEITEM; a program that owns what it
      // points to has to free it itself.
      return there && model->setData(model->index(row, 0), qulonglong(m.lParam), kData) ? 0 : LB_ERR;
    case RowMessage::Find: return find(text(), row, false);
    case RowMessage::FindExact: return find(text(), row, true);
  }
  return LB_ERR;
}

DRAWITEMSTRUCT Rows::item(int row, uint32_t state) const {
  return {.type = type_,
          .item = row,
          .action = ODA_DRAWENTIRE,
          .state = state,
          .data = uintptr_t(model->index(row, 0).data(kData).toULongLong())};
}
void Rows::deleted(int row) {
  DELETEITEMSTRUCT d{type_, control_.id, row, control_.handle,
                     uintptr_t(model->index(row, 0).data(kData).toULongLong())};
  // A row whose data is 0 goes silently. The structure lives on the stack, so the parent may use
  // it only while it handles the message.
  if (d.data) control_.sendParent({WM_DELETEITEM, control_.id, intptr_t(&d)});
}
void Rows::allDeleted() {
  for (int i = count(); i-- > 0;) deleted(i);
}
int Rows::measured(int row) {
  // The program is asked once, and its answer then serves for all rows. If it answers 0, nothing
  // is remembered: the toolkit's height applies and the next call asks again.
  if (!drawn || height) return height;
  MEASUREITEMSTRUCT m{type_, control_.id, row, 0, control_.widget->fontMetrics().height(), item(row, 0).data};
  control_.sendParent({WM_MEASUREITEM, control_.id, intptr_t(&m)});
  return height = m.height;
}

namespace {
class RowDelegate : public QStyledItemDelegate {
 public:
  RowDelegate(Peer& control, Rows& r, QObject* parent)
      : QStyledItemDelegate(parent), control_(control), rows_(r) {}

  QSize sizeHint(const QStyleOptionViewItem& o, const QModelIndex& i) const override {
    QSize s = QStyledItemDelegate::sizeHint(o, i);
    // Measured by the same function that paints, so the width fits what is drawn; without a
    // painter it only reckons.
    if (!rows_.tabs.empty()) s.setWidth(endOfTabs(o, i.data().toString(), nullptr));
    if (int h = rows_.measured(i.row())) s.setHeight(h);
    return s.expandedTo({rows_.extent, 0});
  }

  void paint(QPainter* p, const QStyleOptionViewItem& option, const QModelIndex& i) const override {
    QStyleOptionViewItem o = option;
    initStyleOption(&o, i);
    if (rows_.drawn) {
      uint32_t state = (o.state & QStyle::State_Selected ? ODS_SELECTED : 0) |
                       (o.state & QStyle::State_HasFocus ? ODS_FOCUS : 0) |
                       (o.state & QStyle::State_Enabled ? 0 : ODS_DISABLED);
      // The program paints the entire row, so neither background nor text of the toolkit comes
      // first.
      return drawItem(control_, *p, o.rect, rows_.item(i.row(), state));
    }
    if (rows_.tabs.empty() || !o.text.contains(u'\t')) return QStyledItemDelegate::paint(p, option, i);
    // With its text taken out, the style draws just the background and selection. The parts are
    // then painted over it at their stops.
    QString text = std::exchange(o.text, {});
    o.widget->style()->drawControl(QStyle::CE_ItemViewItem, &o, p, o.widget);
    auto role = o.state & QStyle::State_Selected ? QPalette::HighlightedText : QPalette::Text;
    p->setPen(o.palette.color(o.state & QStyle::State_Enabled ? QPalette::Active : QPalette::Disabled, role));
    endOfTabs(o, text, p);
  }

 private:
  // Each part of the text begins at its stop; answers where the last one ends.
  int endOfTabs(const QStyleOptionViewItem& o, const QString& text, QPainter* p) const {
    double unit = o.fontMetrics.averageCharWidth() / 4.0;  // a dialog unit
    int at = 2, end = at;
    size_t next = 0;
    for (const QString& part : text.split(u'\t')) {
      if (p) p->drawText(o.rect.adjusted(at, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine, part);
      end = at + o.fontMetrics.horizontalAdvance(part);
      // With the one stop 32 and a unit of 2 pixels, stops lie at 66, 130, 194 and so on. A first
      // part that ends at 70 has passed 66, so the next begins at 130.
      auto stop = [&] {  // a single stop repeats
        return 2 + int(unit * (rows_.tabs.size() == 1 ? rows_.tabs[0] * int(next + 1) : rows_.tabs[next]));
      };
      while ((rows_.tabs.size() == 1 || next < rows_.tabs.size()) && stop() <= end) ++next;
      // Behind the last stop the parts are two characters apart.
      at = rows_.tabs.size() == 1 || next < rows_.tabs.size() ? stop() : end + int(unit * 8);
    }
    return end;
  }

  Peer& control_;
  Rows& rows_;
};
}  // namespace

void Rows::showIn(QAbstractItemView* v) {
  // A view does not own its delegate; as its child, the delegate goes with it. It refers to this
  // object, which must therefore last as long as the view draws.
  v->setItemDelegate(new RowDelegate(control_, *this, v));
}

}  // namespace vr
