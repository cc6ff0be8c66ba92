/*
 * Hands a control's notice to its peer, which sends it to the parent; without a peer nothing is
 * sent.
 */
#include "platform/window/notifications.h"

#include "platform/window/internal.h"

namespace vr {

void NotifyParent(CWnd& control, uint16_t code) {
  if (Peer* p = Peer::of(&control)) throughToolkit([&] { p->notifyParent(code); });
}

intptr_t NotifyParent(CWnd& control, NotifyHeader& notice, int32_t code) {
  Peer* p = Peer::of(&control);
  return p ? throughToolkit([&] { return p->notifyParent(notice, code); }) : 0;
}

}  // namespace vr
