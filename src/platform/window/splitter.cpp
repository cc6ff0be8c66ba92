/*
 * Wraps a QSplitter in a window. CreateStatic makes the peer that owns the orientation, and the
 * pane methods reach the QSplitter through splitterOf. That gives null while the window has no
 * such peer, so setting a size then does nothing and asking for one gives 0.
 */
#include "platform/window/splitter.h"

#include <QSplitter>

#include "platform/window/internal.h"
#include "platform/window/style.h"

namespace vr {

namespace {
struct SplitterPeer : Peer {
  Hosted<QSplitter>* splitter;
  SplitterPeer(const Creation& c, bool sideBySide) : Peer(c) {
    splitter = attach<QSplitter>(c);
    splitter->setOrientation(sideBySide ? Qt::Horizontal : Qt::Vertical);
    splitter->setChildrenCollapsible(false);
  }
};
QSplitter* splitterOf(const CWnd* w) {
  auto* p = dynamic_cast<SplitterPeer*>(Peer::of(w));
  return p ? p->splitter : nullptr;
}
}  // namespace

bool CSplitterWnd::CreateStatic(CWnd* parent, bool sideBySide, Rect r, uint16_t id) {
  if (*this || !parent || !*parent) return false;
  Creation c{Peer::of(parent)->client, id, {}, WS_CHILD | WS_VISIBLE};
  if (!createWindow(std::make_shared<SplitterPeer>(c, sideBySide), c, this)) return false;
  MoveWindow(r);
  ShowWindow();
  return true;
}

void CSplitterWnd::SetPaneSize(int pane, int extent) {
  QSplitter* s = splitterOf(this);
  if (!s || pane < 0 || pane >= s->count()) return;
  int all = s->orientation() == Qt::Horizontal ? s->width() : s->height();
  // The handles between the panes take room as well. With 406 pixels, three panes, handles of 3
  // and an extent of 100, the others get (406 - 100 - 6) / 2 = 150 each. A single pane would
  // divide by zero without the max.
  int others = (all - extent - (s->count() - 1) * s->handleWidth()) / std::max(1, s->count() - 1);
  QList<int> sizes(s->count(), std::max(0, others));
  sizes[pane] = extent;
  s->setSizes(sizes);
}
int CSplitterWnd::GetPaneSize(int pane) const {
  QSplitter* s = splitterOf(this);
  return s && pane >= 0 && pane < s->count() ? s->sizes()[pane] : 0;
}

}  // namespace vr
