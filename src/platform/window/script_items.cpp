// Steps of scripts that click on the rows of controls.
#include <QApplication>
#include <QMouseEvent>
#include <QWidget>

#include "platform/window/internal.h"
#include "platform/window/script.h"
#include "platform/window/script_run.h"
#include "platform/window/tree.h"

namespace vr {

// `keep` holds the peer while the events run, as any of them may close the window. The check comes
// before each event, so a window that closes on the last release still gives true; callers that go
// on using it must look it up again.
bool clickOn(Peer& p, Rect box, uintptr_t keys, bool twice) {
  auto keep = p.shared_from_this();
  auto button = keys & MK_RBUTTON ? Qt::RightButton : Qt::LeftButton;
  Qt::KeyboardModifiers with;
  with.setFlag(Qt::ShiftModifier, keys & MK_SHIFT);
  with.setFlag(Qt::ControlModifier, keys & MK_CONTROL);
  constexpr auto kPress = QEvent::MouseButtonPress, kRelease = QEvent::MouseButtonRelease;
  std::vector events{kPress, kRelease};
  // A double click is press, release, double click, release: the second press arrives as the
  // double click event itself.
  if (twice) events.insert(events.end(), {QEvent::MouseButtonDblClick, kRelease});
  for (auto type : events) {
    if (!p.object || !p.widget) return false;
    QPoint place = qt(box).center();
    QWidget* part = p.client->childAt(place);  // A part of the control, unless it is a window of its own.
    QWidget* to = part && Peer::around(part) == &p ? part : p.client;
    QMouseEvent e(type, to->mapFrom(p.client, place), p.client->mapToGlobal(place), button,
                  type == kRelease ? Qt::NoButton : button, with);
    throughToolkit([&] { QApplication::sendEvent(to, &e); });
  }
  return true;
}

// A bar may have the id of what it holds. Pages and panels are dialogs with scripts of their own.
CWnd* controlIn(const CWnd& window, uint16_t id) {
  // A window without a class name is taken for a bar, and the control of the same id inside it is
  // preferred. If it holds none, the window itself is the result.
  if (CWnd* found = window.GetDlgItem(id)) {
    CWnd* held = found->GetClassName().empty() ? found->GetDlgItem(id) : nullptr;
    return held ? held : found;
  }
  // The search goes down through children that are not dialogs, so a control on a page is not
  // found from its sheet; `onPage` is the way there.
  for (CWnd* child : window.children())
    if (CWnd* found = dynamic_cast<CDialog*>(child) ? nullptr : controlIn(*child, id)) return found;
  return nullptr;
}

static DialogScript& onRow(DialogScript& script, std::string_view what, uint16_t control,
                           const std::string& text, std::function<bool(CWnd&, int row)> act) {
  return script.step(std::string(what) + " \"" + text + "\" of " + std::to_string(control), [=](CDialog& d) {
    CWnd* w = controlIn(d, control);
    if (!w || !w->IsWindowVisible() || !w->IsWindowEnabled()) return false;
    w->SetFocus();
    // Setting the focus runs handlers that may close the window, so it is tested again before its
    // peer is used.
    int row = *w ? Peer::of(w)->rowOf(text) : -1;
    return row >= 0 && act(*w, row);
  });
}
static bool clickSpot(CWnd& w, int row, Peer::Spot s, uintptr_t keys = 0, bool twice = false) {
  Rect r = Peer::of(&w)->spot(row, s);
  // An empty rectangle means that there is nothing to click, such as a row without a check box,
  // and the step fails.
  if (r.empty()) return false;
  clickOn(*Peer::of(&w), r, keys, twice);
  return true;
}

DialogScript& DialogScript::click(uint16_t control, std::string row, uintptr_t keys) {
  return onRow(*this, "click on", control, row,
               [=](CWnd& w, int i) { return clickSpot(w, i, Peer::Spot::Text, keys); });
}
DialogScript& DialogScript::doubleClick(uint16_t control, std::string row) {
  return onRow(*this, "double-click on", control, row,
               [](CWnd& w, int i) { return clickSpot(w, i, Peer::Spot::Text, 0, true); });
}
DialogScript& DialogScript::clickCheck(uint16_t control, std::string row) {
  return onRow(*this, "click on the check box of", control, row,
               [](CWnd& w, int i) { return clickSpot(w, i, Peer::Spot::Check); });
}
DialogScript& DialogScript::expand(uint16_t tree, std::string row, bool open) {
  return onRow(*this, open ? "expand" : "collapse", tree, row, [=](CWnd& w, int i) {
    auto* t = dynamic_cast<CTreeCtrl*>(&w);
    if (!t) return false;
    // The row number is turned into a tree item by asking which item lies at the corner of the
    // row's text.
    HTREEITEM item = t->HitTest(Peer::of(t)->spot(i, Peer::Spot::Text).topLeft());
    bool now = t->GetItemState(item, TVIS_EXPANDED);
    // A click on the expander toggles the branch, so it is sent only when the state differs from
    // the wanted one.
    return now == open || clickSpot(w, i, Peer::Spot::Expander);
  });
}

}  // namespace vr
