// Between report coordinates, 1440 an inch, and those of a device, and between a text's frame and the same
// turned.
#pragma once
#include <cstdint>
#include <span>

#include "platform/base/types.h"

namespace vr {

inline constexpr int32_t kNoCoordinate = 0x7FFFFFFF;  // stays what it is on its way to the device

class QMScaler {
 public:
  void SetRatios(int32_t xNumerator, int32_t xDenominator, int32_t yNumerator, int32_t yDenominator);
  void SetRatiosAndOrigin(int32_t xNumerator, int32_t xDenominator, int32_t yNumerator, int32_t yDenominator,
                          Point origin);
  void SetOrigin(Point);  // in report coordinates

  int32_t ToDeviceX(int32_t x) const;
  int32_t ToDeviceY(int32_t y) const;
  int32_t ToDeviceWidth(int32_t) const;
  int32_t ToDeviceHeight(int32_t) const;
  int32_t FromDeviceX(int32_t x) const;
  int32_t FromDeviceY(int32_t y) const;
  int32_t FromDeviceWidth(int32_t) const;
  int32_t FromDeviceHeight(int32_t) const;

  // Cumulative widths lie end to end from the start: their sum is scaled, so rounding does not add up.
  void ToDeviceXArray(std::span<const int32_t> from, int32_t* to, bool cumulative = false,
                      int32_t start = 0) const;
  void ToDeviceYArray(std::span<const int32_t> from, int32_t* to, bool cumulative = false,
                      int32_t start = 0) const;
  void FromDeviceXArray(std::span<const int32_t> from, int32_t* to) const;
  void FromDeviceYArray(std::span<const int32_t> from, int32_t* to) const;

 private:
  struct Ratio {
    int32_t numerator = 1, denominator = 1, offset = 0;
  } x_, y_;
  Point origin_;
};

// A frame turned by 90 or 270 degrees. For other angles points stay, and rectangles become empty.
class QMRotation {
 public:
  void Reset() { *this = {}; }
  void Set(const Rect& frame, uint16_t angle) { frame_ = frame, angle_ = angle; }
  uint16_t GetAngle() const { return angle_; }
  Point RotatePoint(Point) const;
  Point UnrotatePoint(Point) const;
  Rect RotateRect(const Rect&) const;  // normalised
  Rect UnrotateRect(const Rect&) const;

 private:
  Rect frame_;
  uint16_t angle_ = 0;
};

}  // namespace vr
