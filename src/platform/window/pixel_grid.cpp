/*
 * Maps toolkit units, which may be scaled by a fraction, to whole screen pixels. A grid holds the
 * corner and size in pixels and the transform from units to its bitmap; makeBitmap and target give
 * a canvas of that size, and show puts it back pixel for pixel.
 */
#include "platform/window/pixel_grid.h"

#include <QGuiApplication>
#include <QPainter>
#include <QScreen>
#include <QWidget>
#include <QWindow>
#include <cmath>

#include "platform/window/internal.h"
#include "platform/window/screen_pixels.h"

namespace vr {

// Rounds both edges and takes their difference, so neighbours meet without gap or overlap. At
// scale 1.5, a box from 1 to 2 covers pixels 2 to 3, and the next box starts at 3. The transform
// keeps the rest, here 1.5 - 2 = -0.5. The size is at least 1.
static PixelGrid gridOf(const QTransform& toScreen, const QRect& units) {
  const auto pixelAt = [&](double x, double y) {
    const QPointF at = toScreen.map(QPointF(x, y));
    return Point{int32_t(std::floor(at.x() + 0.5)), int32_t(std::floor(at.y() + 0.5))};
  };
  const Point from = pixelAt(units.x(), units.y()),
              to = pixelAt(units.x() + units.width(), units.y() + units.height());
  const QPointF exact = toScreen.map(QPointF(units.topLeft()));
  return {from,
          {std::max(to.x - from.x, 1), std::max(to.y - from.y, 1)},
          {toScreen.m11(), 0, 0, toScreen.m22(), exact.x() - from.x, exact.y() - from.y}};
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

// Rounds outwards, so that pixels covered in part are included, then cuts to the bitmap.
Rect PixelGrid::pixels(const Rect& units) const {
  const PointF from = toPixels({double(units.left), double(units.top)}),
               to = toPixels({double(units.right), double(units.bottom)});
  return Rect{int32_t(std::floor(from.x)), int32_t(std::floor(from.y)), int32_t(std::ceil(to.x)),
              int32_t(std::ceil(to.y))}
      .intersected({0, 0, size.cx, size.cy});
}

void PixelGrid::show(QPainter& p, Point corner, const Bitmap& bitmap, const Rect& part) {
  // Taking the world transform out of the device transform leaves what the painter applies after
  // it. Its inverse, set below, cancels that, so one bitmap pixel meets one device pixel.
  const QTransform before = p.worldTransform(), toScreen = before.inverted() * p.deviceTransform();
  p.setWorldTransform(QTransform::fromTranslate(corner.x, corner.y) * toScreen.inverted());
  p.drawImage(QPoint(part.left, part.top), qt(bitmap), qt(part));
  p.setWorldTransform(before);
}

// ---- screen_pixels.h

double PixelsPerUnit(const CWnd& w) {
  const Peer* p = Peer::of(&w);
  return p && p->client ? p->client->devicePixelRatioF() : 1;
}

Rect RoomOnPrimaryScreen() {
  return rectOf(QGuiApplication::primaryScreen()->availableGeometry());
}

// Needs a window that already has its native handle, and a valid index of a screen. The size in
// pixels is taken before the move and kept: 800 units at ratio 1 become 400 at ratio 2.
void DragToScreen(CWnd& w, size_t screen) {
  QWindow* const window = Peer::of(&w)->widget->windowHandle();
  const QSizeF pixels = QSizeF(window->size()) * window->devicePixelRatio();
  window->setScreen(QGuiApplication::screens()[qsizetype(screen)]);
  window->resize((pixels / window->devicePixelRatio()).toSize());
}

}  // namespace vr
