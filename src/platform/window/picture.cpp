#include "platform/window/picture.h"

#include <QPixmap>
#include <QWidget>

#include "platform/window/internal.h"

namespace vr {

Bitmap pictureOf(const CWnd& w) {
  Peer* p = Peer::of(&w);
  if (!p) return {1, 1};
  QImage seen =
      throughToolkit([&] { return p->widget->grab().toImage(); }).convertToFormat(QImage::Format_ARGB32);
  Bitmap b(std::max(1, seen.width()), std::max(1, seen.height()));
  for (int y = 0; y < seen.height(); ++y)
    std::copy_n(reinterpret_cast<const uint32_t*>(seen.constScanLine(y)), seen.width(), b.row(y));
  return b;
}

}  // namespace vr
