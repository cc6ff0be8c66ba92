// Where the units of a widget lie on the pixels of its screen, for the .cpp files of this folder.
//
// With a scale of 1.25 a widget may begin within a pixel. Both its edges are rounded then, as the toolkit
// does, so that neighbours meet.
#pragma once
#include <memory>

#include "platform/draw/bitmap.h"
#include "platform/draw/target.h"

class QPainter;
class QRect;
class QWidget;

namespace vr {

struct PixelGrid {
  Point corner;        // the pixel where the box of units begins
  Size size;           // in pixels
  Transform toPixels;  // from units, counted from the box, to pixels, counted from the corner
  bool operator==(const PixelGrid&) const = default;

  // A widget counts from the corner of its window.
  static PixelGrid of(const QWidget&);
  static PixelGrid of(const QPainter&, const QRect& units);

  std::shared_ptr<Bitmap> makeBitmap() const;
  std::shared_ptr<DrawTarget> target(std::shared_ptr<Bitmap>) const;
  Rect pixels(const Rect& units) const;  // All that the units touch.

  // Shows a part of a bitmap, pixel by pixel, where the painter has the corner.
  static void show(QPainter&, Point corner, const Bitmap&, const Rect& part);
};

}  // namespace vr
