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

  int32_t ToDeviceX(int32_t x) const { return x_.toDevicePosition(x); }
  int32_t ToDeviceY(int32_t y) const { return y_.toDevicePosition(y); }
  int32_t ToDeviceWidth(int32_t width) const { return x_.toDeviceExtent(width); }
  int32_t ToDeviceHeight(int32_t height) const { return y_.toDeviceExtent(height); }
  int32_t FromDeviceX(int32_t x) const { return x_.fromDevicePosition(x); }
  int32_t FromDeviceY(int32_t y) const { return y_.fromDevicePosition(y); }
  int32_t FromDeviceWidth(int32_t width) const { return x_.fromDeviceExtent(width); }
  int32_t FromDeviceHeight(int32_t height) const { return y_.fromDeviceExtent(height); }

  // Cumulative widths lie end to end from the start: their sum is scaled, so rounding does not add up.
  void ToDeviceXArray(std::span<const int32_t> from, int32_t* to, bool cumulative = false,
                      int32_t start = 0) const {
    x_.toDevice(from, to, cumulative, start);
  }
  void ToDeviceYArray(std::span<const int32_t> from, int32_t* to, bool cumulative = false,
                      int32_t start = 0) const {
    y_.toDevice(from, to, cumulative, start);
  }
  void FromDeviceXArray(std::span<const int32_t> from, int32_t* to) const { x_.fromDevice(from, to); }
  void FromDeviceYArray(std::span<const int32_t> from, int32_t* to) const { y_.fromDevice(from, to); }

 private:
  struct Axis {
    int32_t numerator = 1, denominator = 1;
    int32_t offset = 0;  // the origin in device units

    int32_t toDeviceExtent(int32_t) const;
    int32_t toDevicePosition(int32_t) const;
    int32_t fromDeviceExtent(int32_t) const;
    int32_t fromDevicePosition(int32_t) const;
    void toDevice(std::span<const int32_t> from, int32_t* to, bool cumulative, int32_t start) const;
    void fromDevice(std::span<const int32_t> from, int32_t* to) const;
  };
  Axis x_, y_;
  Point origin_;
};

// A frame turned by 90 or 270 degrees. For other angles points stay, and rectangles become empty.
class QMRotation {
 public:
  void Reset() { *this = {}; }
  void Set(const Rect& frame, uint16_t angle) {
    frame_ = frame;
    angle_ = angle;
  }
  uint16_t GetAngle() const { return angle_; }
  Point RotatePoint(Point) const;
  Point UnrotatePoint(Point) const;
  Rect RotateRect(const Rect&) const;  // normalised
  Rect UnrotateRect(const Rect&) const;

 private:
  Rect between(Point corner, Point opposite) const;
  Rect frame_;
  uint16_t angle_ = 0;
};

}  // namespace vr
