// Where the units of a widget lie on the pixels of its screen, for the .cpp files of this folder.
//
// With a scale of 1.25 a widget may begin within a pixel. Both its edges are rounded then, as the toolkit
// does, so that neighbours meet.
#pragma once
#include <QPainter>
#include <QRect>
#include <memory>

#include "platform/draw/bitmap.h"
#include "platform/draw/target.h"

namespace vr {

struct PixelGrid {
  QPoint corner;       // the pixel where the box of units begins
  Size size;           // in pixels
  Transform toPixels;  // from units, counted from the box, to pixels, counted from the corner
  bool operator==(const PixelGrid&) const = default;

  // A widget counts from the corner of its window.
  static PixelGrid of(const QWidget&);
  static PixelGrid of(const QPainter&, const QRect& units);

  std::shared_ptr<Bitmap> makeBitmap() const;
  std::shared_ptr<DrawTarget> target(std::shared_ptr<Bitmap>) const;
  QRect pixels(const QRect& units) const;  // All that the units touch.

  // Shows a part of a bitmap, pixel by pixel, where the painter has the corner.
  static void show(QPainter&, QPoint corner, const Bitmap&, const QRect& part);
};

}  // namespace vr
