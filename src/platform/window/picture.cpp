/*
 * Measures and photographs windows through the toolkit widgets of their peers. isTextCut picks a
 * test by the kind of widget, and each test compares the room that the text needs in the widget's
 * font with the room it has. Windows without a peer get a harmless answer: a bitmap of one pixel,
 * a width of 0, or false.
 */
#include "platform/window/picture.h"

#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QPixmap>
#include <QPushButton>
#include <QStyleOptionComboBox>

#include "platform/window/internal.h"
#include "platform/window/style.h"

namespace vr {

Bitmap pictureOf(const CWnd& w) {
  Peer* p = Peer::of(&w);
  if (!p) return {1, 1};
  return fromQt(throughToolkit([&] { return p->widget->grab().toImage(); }));
}

int textWidthIn(const CWnd& w, std::string_view text) {
  Peer* p = Peer::of(&w);
  return p ? p->widget->fontMetrics().horizontalAdvance(qt(text)) : 0;
}

int rowWidthIn(const CWnd& w, std::string_view text) {
  Peer* p = Peer::of(&w);
  return p ? textWidthIn(w, text) + p->widget->fontMetrics().averageCharWidth() : 0;
}

// Wrapped text grows downwards within the given room, so it is mostly the height that shows a cut
// there. An ampersand counts as a mark only if the label has a buddy.
static bool isLabelCut(const QLabel& label) {
  QRect room = label.contentsRect();
  int flags = (label.wordWrap() ? Qt::TextWordWrap : 0) | (label.buddy() ? Qt::TextShowMnemonic : 0);
  QRect needed = label.fontMetrics().boundingRect(room, flags | Qt::TextExpandTabs, label.text().trimmed());
  // The last letter may reach a pixel beyond its own width.
  return needed.width() > room.width() + 1 || needed.height() > room.height();
}

// A text 50 pixels wide needs 54, so a push button of 53 cuts it. Other buttons also need room for
// their indicator.
static bool isButtonCut(const QAbstractButton& button) {
  constexpr int kEdges = 4;
  int needed = button.fontMetrics().size(Qt::TextShowMnemonic, button.text()).width() + kEdges;
  if (!qobject_cast<const QPushButton*>(&button))
    needed += button.style()->pixelMetric(QStyle::PM_IndicatorWidth);
  return needed > button.width();
}

// Measures only the current row, against the field without the arrow beside it.
static bool isChosenRowCut(const QComboBox& combo) {
  QStyleOptionComboBox o;
  o.initFrom(&combo);
  QRect room = combo.style()->subControlRect(QStyle::CC_ComboBox, &o, QStyle::SC_ComboBoxEditField, &combo);
  return combo.fontMetrics().horizontalAdvance(combo.currentText()) > room.width();
}

bool isTextCut(const CWnd& w) {
  Peer* p = Peer::of(&w);
  if (!p || p->text().empty()) return false;
  if (auto* label = qobject_cast<QLabel*>(p->widget)) return !label->text().isEmpty() && isLabelCut(*label);
  if (auto* frame = qobject_cast<QGroupBox*>(p->widget))
    return frame->minimumSizeHint().width() > frame->width();
  if (auto* button = qobject_cast<QAbstractButton*>(p->widget))
    // A text that names a picture is not shown.
    return (p->style & BS_TYPEMASK) != BS_OWNERDRAW && pictureNameOf(p->text()).empty() &&
           isButtonCut(*button);
  auto* combo = qobject_cast<QComboBox*>(p->widget);
  // Where the program draws the rows, the width of the text says nothing. A widget of any other
  // kind leaves combo null and answers false.
  bool drawn = p->style & (CBS_OWNERDRAWFIXED | CBS_OWNERDRAWVARIABLE);
  return combo && !combo->isEditable() && !drawn && isChosenRowCut(*combo);
}

}  // namespace vr
