// Texts, pictures and lines that only show something.
#include <QLabel>
#include <QMouseEvent>
#include <QPixmap>

#include "platform/draw/bitmap.h"
#include "platform/window/controls.h"
#include "platform/window/internal.h"
#include "platform/window/owner_draw.h"

namespace vr {

namespace {
// A text with room for one line only does not wrap: its last word would go where nobody sees it.
class Label : public QLabel {
 public:
  using QLabel::QLabel;
  // Wrapping needs more than one and a half line heights: with a line of 16 pixels, a height of 24
  // does not wrap and 25 does. The wish is kept in mayWrap_, so that resizeEvent can decide again
  // for the new height.
  void allowWrapping(bool allowed) {
    mayWrap_ = allowed;
    setWordWrap(allowed && contentsRect().height() > fontMetrics().height() * 3 / 2);
  }

 protected:
  bool event(QEvent* e) override {
    // The toolkit would give the focus to the buddy itself. While that is hidden, focusNamedField
    // handles the shortcut instead.
    if (e->type() != QEvent::Shortcut || !buddy() || buddy()->isVisible()) return QLabel::event(e);
    focusNamedField(*buddy());
    return true;
  }
  void resizeEvent(QResizeEvent* e) override {
    QLabel::resizeEvent(e);
    allowWrapping(mayWrap_);
  }

 private:
  bool mayWrap_ = false;
};

struct StaticPeer : Peer {
  Hosted<Label>* label;
  // The text as the program set it. The label cannot give it back, since it may lack the marks and
  // have other line breaks, or show a picture.
  std::string text_;
  QWidget* field = nullptr;  // that the text names

  explicit StaticPeer(const Creation& c) : Peer(c) {
    label = attach<Label>(c);
    label->setTextFormat(Qt::PlainText);
    letsMouseThrough = !(style & SS_NOTIFY);
    styleChanged(0);
  }

  uint32_t kind() const { return style & SS_TYPEMASK; }
  bool isPicture() const { return kind() == SS_BITMAP || kind() == SS_ICON; }

  void styleChanged(uint32_t) override {
    auto across = kind() == SS_CENTER  ? Qt::AlignHCenter
                  : kind() == SS_RIGHT ? Qt::AlignRight
                                       : Qt::AlignLeft;
    auto down = style & (WS_BORDER | SS_CENTERIMAGE) ? Qt::AlignVCenter : Qt::AlignTop;
    // SS_CENTERIMAGE centres a picture both ways, but a text only vertically.
    label->setAlignment(isPicture() && style & SS_CENTERIMAGE ? Qt::AlignCenter : across | down);
    label->allowWrapping(kind() <= SS_RIGHT);  // SS_LEFT, SS_CENTER and SS_RIGHT
    // Each setFrameStyle replaces the one before, so the later tests win: SS_SUNKEN overrides
    // WS_BORDER.
    if (style & WS_BORDER) label->setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
    if (kind() == SS_ETCHEDHORZ) label->setFrameStyle(QFrame::HLine | QFrame::Sunken);
    if (kind() == SS_ETCHEDVERT) label->setFrameStyle(QFrame::VLine | QFrame::Sunken);
    if (kind() == SS_ETCHEDFRAME) label->setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
    if (style & SS_SUNKEN) label->setFrameStyle(QFrame::Panel | QFrame::Sunken);
  }

  std::string text() const override { return text_; }
  // A picture's text is its number or name among the resources.
  void setText(std::string_view t) override {
    text_ = t;
    if (!isPicture()) return show();
    const auto picture = LoadBitmap(t, kind() == SS_ICON ? FileKind::Icon : FileKind::Picture);
    label->setPixmap(picture ? pixmap(*picture) : QPixmap());
  }
  void namesField(QWidget* w) override {
    if (style & SS_NOPREFIX || isPicture()) return;
    field = w;
    label->setBuddy(w);
    // What is shown depends on field, so a text set earlier has to be shown again.
    show();
  }
  // Without a field the toolkit would show the mark itself.
  void show() {
    // With a field the marks stay in, and the label underlines the letter and reacts to its key.
    // With SS_NOPREFIX there is never a buddy, so each & appears as written. Otherwise the marks
    // are taken out.
    bool marked = !(style & SS_NOPREFIX) && !field;
    QString shown = marked ? qt(withoutMarks(text_)) : qt(text_);
    // The pairs must go first, or each "\r\n" would become two line breaks.
    label->setText(shown.replace(u"\r\n"_qs, u"\n"_qs).replace(u'\r', u'\n'));
  }

  uint32_t colorKind() const override { return CTLCOLOR_STATIC; }

  void act(const Msg& m, Event& e) override {
    // The owner draws the whole control, so the label's own painting is skipped.
    if (m.id == WM_PAINT && kind() == SS_OWNERDRAW) return drawWhole(*this, ODT_STATIC, 0);
    if (m.id == WM_LBUTTONUP && style & SS_NOTIFY) return void(notifyParent(STN_CLICKED));
    if (m.id == WM_LBUTTONDBLCLK && style & SS_NOTIFY) return void(notifyParent(STN_DBLCLK));
    Peer::act(m, e);
  }

  intptr_t answer(const Msg& m) override {
    if (m.id == WM_GETDLGCODE) return DLGC_STATIC;
    if (m.id != STM_SETIMAGE) return Peer::answer(m);
    auto* b = reinterpret_cast<const Bitmap*>(m.lParam);
    // A null picture clears the label.
    label->setPixmap(b ? pixmap(*b) : QPixmap());
    return 0;
  }
};
}  // namespace

extern const ControlClass kStaticClass{"STATIC", makePeer<StaticPeer>, makeObject<CStatic>};

std::string withoutMarks(std::string_view t) {
  std::string shown;
  for (size_t i = 0; i < t.size(); ++i) {
    // Skips the mark and keeps what follows, even another mark: "&File" gives "File" and "A && B"
    // gives "A & B". A mark at the very end stays.
    if (t[i] == '&' && i + 1 < t.size()) ++i;
    shown += t[i];
  }
  return shown;
}

}  // namespace vr
