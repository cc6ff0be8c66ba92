#include "platform/window/picture.h"

#include <QPixmap>
#include <QWidget>

#include "platform/window/internal.h"

namespace vr {

Bitmap pictureOf(const CWnd& w) {
  Peer* p = Peer::of(&w);
  if (!p) return {1, 1};
  return fromQt(throughToolkit([&] { return p->widget->grab().toImage(); }));
}

}  // namespace vr
