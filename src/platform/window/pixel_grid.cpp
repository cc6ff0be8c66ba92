#include "platform/window/pixel_grid.h"

#include <QWidget>
#include <cmath>

#include "platform/window/internal.h"
#include "platform/window/screen_pixels.h"

namespace vr {

static PixelGrid gridOf(const QTransform& toScreen, const QRect& units) {
  const auto pixelAt = [&](double x, double y) {
    const QPointF at = toScreen.map(QPointF(x, y));
    return QPoint(int(std::floor(at.x() + 0.5)), int(std::floor(at.y() + 0.5)));
  };
  const QPoint from = pixelAt(units.x(), units.y()),
               to = pixelAt(units.x() + units.width(), units.y() + units.height());
  const QPointF exact = toScreen.map(QPointF(units.topLeft())) - from;
  return {from,
          {std::max(to.x() - from.x(), 1), std::max(to.y() - from.y(), 1)},
          {toScreen.m11(), 0, 0, toScreen.m22(), exact.x(), exact.y()}};
}

PixelGrid PixelGrid::of(const QWidget& w) {
  const double scale = w.devicePixelRatioF();
  return gridOf(QTransform::fromScale(scale, scale), {w.mapTo(w.window(), QPoint()), w.size()});
}
PixelGrid PixelGrid::of(const QPainter& p, const QRect& units) {
  return gridOf(p.deviceTransform(), units);
}

std::shared_ptr<Bitmap> PixelGrid::makeBitmap() const {
  return std::make_shared<Bitmap>(size.cx, size.cy);
}

std::shared_ptr<DrawTarget> PixelGrid::target(std::shared_ptr<Bitmap> bitmap) const {
  const Size units{int32_t(std::lround(size.cx / toPixels.a)), int32_t(std::lround(size.cy / toPixels.d))};
  return bitmapTarget(std::move(bitmap), units, toPixels);
}

QRect PixelGrid::pixels(const QRect& units) const {
  const PointF from = toPixels({double(units.x()), double(units.y())}),
               to = toPixels({double(units.x() + units.width()), double(units.y() + units.height())});
  const QPoint first(int(std::floor(from.x)), int(std::floor(from.y)));
  return QRect(first, QPoint(int(std::ceil(to.x)) - 1, int(std::ceil(to.y)) - 1)) &
         QRect(0, 0, size.cx, size.cy);
}

void PixelGrid::show(QPainter& p, QPoint corner, const Bitmap& bitmap, const QRect& part) {
  const QTransform before = p.worldTransform(), toScreen = before.inverted() * p.deviceTransform();
  p.setWorldTransform(QTransform::fromTranslate(corner.x(), corner.y()) * toScreen.inverted());
  p.drawImage(part.topLeft(), qt(bitmap), part);
  p.setWorldTransform(before);
}

double PixelsPerUnit(const CWnd& w) {
  const Peer* p = Peer::of(&w);
  return p && p->client ? p->client->devicePixelRatioF() : 1;
}

}  // namespace vr
