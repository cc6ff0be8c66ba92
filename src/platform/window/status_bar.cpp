/*
 * Shows a row of texts, each in a label of its own, that the program sets and reads by index
 * through SB_ messages. CStatusBar only packs the arguments; the peer owns the labels. Pane 0
 * doubles as the text of the window.
 */
#include "platform/window/status_bar.h"

#include <QBoxLayout>
#include <QLabel>

#include "platform/window/internal.h"

namespace vr {

namespace {
struct StatusPeer : Peer {
  QHBoxLayout* line;
  std::vector<QLabel*> panes;

  explicit StatusPeer(const Creation& c) : Peer(c) {
    line = new QHBoxLayout(attach<QWidget>(c));
    line->setContentsMargins(2, 2, 2, 2);
    line->setSpacing(2);
    setPanes({0});  // one pane that is as wide as the bar
  }
  void setPanes(const std::vector<int>& widths) {
    // Deleting a label also takes it out of the layout. Its text goes with it, so the texts must
    // be set again after the panes change.
    for (QLabel* p : panes) delete p;
    panes.clear();
    for (int w : widths) {
      auto* p = new QLabel(widget);
      p->setTextFormat(Qt::PlainText);
      p->setFrameStyle(QFrame::Panel | QFrame::Sunken);
      p->setAttribute(Qt::WA_TransparentForMouseEvents);
      // A width of 0 ignores the text's own width and gets the only stretch: {0, 80} in a wide bar
      // leaves all but 80 pixels and the spacing to the first pane. Several zeros share the room.
      w ? p->setFixedWidth(w) : p->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
      line->addWidget(p, w ? 0 : 1);
      p->show();
      panes.push_back(p);
    }
  }
  std::string text() const override { return panes.empty() ? "" : fromQt(panes[0]->text()); }
  void setText(std::string_view t) override {
    if (!panes.empty()) panes[0]->setText(qt(t));
  }
  intptr_t answer(const Msg& m) override {
    // A negative pane arrives as a huge unsigned number and gives null here. For SB_SETPARTS
    // wParam is a count, and pane is not used.
    QLabel* pane = m.wParam < panes.size() ? panes[m.wParam] : nullptr;
    switch (m.id) {
      case WM_GETDLGCODE: return DLGC_STATIC;
      case SB_SETPARTS: {
        auto* widths = reinterpret_cast<const int*>(m.lParam);
        setPanes({widths, widths + m.wParam});
        return 1;
      }
      case SB_SETTEXT:
        if (pane) pane->setText(qt(reinterpret_cast<const char*>(m.lParam)));
        return pane != nullptr;
      case SB_GETTEXT: {
        auto& to = *reinterpret_cast<std::string*>(m.lParam);
        to = pane ? fromQt(pane->text()) : "";
        return intptr_t(to.size());
      }
    }
    return Peer::answer(m);
  }
};
}  // namespace

extern const ControlClass kStatusBarClass{"msctls_statusbar32", makePeer<StatusPeer>, makeObject<CStatusBar>};

bool CStatusBar::SetPaneText(int pane, std::string_view text, bool update) {
  // The copy supplies the terminating null that a string_view need not have, and it lives until
  // SendMessage has returned.
  bool set = SendMessage(SB_SETTEXT, uintptr_t(pane), intptr_t(std::string(text).c_str()));
  if (set && update) UpdateWindow();
  return set;
}
std::string CStatusBar::GetPaneText(int pane) const {
  std::string t;
  const_cast<CStatusBar*>(this)->SendMessage(SB_GETTEXT, uintptr_t(pane), intptr_t(&t));
  return t;
}

}  // namespace vr
