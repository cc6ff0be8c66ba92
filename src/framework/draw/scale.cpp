/*
 * Scales numbers between report and device units with one ratio for each axis, and turns points
 * and rectangles about a frame. Extents are only scaled, while positions also get the axis offset
 * added on the way to the device and taken off on the way back. That offset depends on the ratio
 * and the origin together, so the scaler's setters all end in SetOrigin, which computes it anew.
 */
#include "framework/draw/scale.h"

#include <algorithm>

#include "platform/base/numbers.h"

namespace vr {

int32_t QMScaler::Axis::toDeviceExtent(int32_t extent) const {
  return extent == kNoCoordinate ? extent : MulDiv(extent, numerator, denominator);
}

int32_t QMScaler::Axis::toDevicePosition(int32_t position) const {
  return position == kNoCoordinate ? position : within32Bits(int64_t(toDeviceExtent(position)) + offset);
}

int32_t QMScaler::Axis::fromDeviceExtent(int32_t extent) const {
  return MulDiv(extent, denominator, numerator);
}

int32_t QMScaler::Axis::fromDevicePosition(int32_t position) const {
  // The offset is in device units, so it has to go before the scaling.
  return fromDeviceExtent(within32Bits(int64_t(position) - offset));
}

void QMScaler::Axis::toDevice(std::span<const int32_t> from, int32_t* to, bool cumulative,
                              int32_t start) const {
  if (!cumulative) {
    for (int32_t extent : from) *to++ = toDeviceExtent(extent);
    return;
  }
  // Each result is the difference between two scaled running totals. At a ratio of 1 to 15, widths
  // of 10, 10 and 10 end at 10, 20 and 30, which round to 1, 1 and 2, so the results are 1, 0 and
  // 1; scaled singly they would be 1, 1 and 1.
  int32_t position = start, before = MulDiv(start, numerator, denominator);
  for (int32_t extent : from) {
    position = within32Bits(int64_t(position) + extent);
    int32_t scaled = MulDiv(position, numerator, denominator);
    *to++ = within32Bits(int64_t(scaled) - before);
    before = scaled;
  }
}

void QMScaler::Axis::fromDevice(std::span<const int32_t> from, int32_t* to) const {
  for (int32_t extent : from) *to++ = fromDeviceExtent(extent);
}

void QMScaler::SetRatios(int32_t xNumerator, int32_t xDenominator, int32_t yNumerator, int32_t yDenominator) {
  SetRatiosAndOrigin(xNumerator, xDenominator, yNumerator, yDenominator, origin_);
}

void QMScaler::SetRatiosAndOrigin(int32_t xNumerator, int32_t xDenominator, int32_t yNumerator,
                                  int32_t yDenominator, Point origin) {
  // This also sets the offsets back to 0, so SetOrigin must come after both assignments.
  x_ = {xNumerator, xDenominator};
  y_ = {yNumerator, yDenominator};
  SetOrigin(origin);
}

void QMScaler::SetOrigin(Point origin) {
  origin_ = origin;
  x_.offset = x_.toDeviceExtent(origin.x);
  y_.offset = y_.toDeviceExtent(origin.y);
}

// ---- Rotation. Either turn brings the frame's bottom right corner to its top left one.

Point QMRotation::RotatePoint(Point p) const {
  int64_t left = frame_.left, top = frame_.top, right = frame_.right, bottom = frame_.bottom;
  // In a frame of 0, 0, 100, 40 the point (0, 0) goes to (-40, 100) at 90 degrees, and to (40,
  // -100) at 270.
  if (angle_ == 90) return {within32Bits(left - bottom + p.y), within32Bits(right + top - p.x)};
  if (angle_ == 270) return {within32Bits(bottom + left - p.y), within32Bits(top - right + p.x)};
  return p;
}

Point QMRotation::UnrotatePoint(Point p) const {
  int64_t left = frame_.left, top = frame_.top, right = frame_.right, bottom = frame_.bottom;
  if (angle_ == 90) return {within32Bits(right + top - p.y), within32Bits(bottom - left + p.x)};
  if (angle_ == 270) return {within32Bits(right - top + p.y), within32Bits(bottom + left - p.x)};
  return p;
}

Rect QMRotation::between(Point corner, Point opposite) const {
  if (angle_ != 90 && angle_ != 270) return {};
  // After a turn the first corner need not be the top left one: (-40, 100) and (0, 0) become -40,
  // 0, 0, 100.
  return Rect{corner.x, corner.y, opposite.x, opposite.y}.normalized();
}

Rect QMRotation::RotateRect(const Rect& r) const {
  return between(RotatePoint(r.topLeft()), RotatePoint({r.right, r.bottom}));
}

Rect QMRotation::UnrotateRect(const Rect& r) const {
  return between(UnrotatePoint(r.topLeft()), UnrotatePoint({r.right, r.bottom}));
}

}  // namespace vr
