// Types that everybody uses. Includes nothing heavy.
#pragma once
#include <cstdint>

namespace vr {

struct Point {
  int32_t x = 0, y = 0;
  constexpr bool operator==(const Point&) const = default;
  constexpr Point operator+(Point o) const { return {x + o.x, y + o.y}; }
  constexpr Point operator-(Point o) const { return {x - o.x, y - o.y}; }
};
struct Size {
  int32_t cx = 0, cy = 0;
  constexpr bool operator==(const Size&) const = default;
};
struct Rect {  // right and bottom lie outside
  int32_t left = 0, top = 0, right = 0, bottom = 0;
  constexpr bool operator==(const Rect&) const = default;
  constexpr int32_t width() const { return right - left; }
  constexpr int32_t height() const { return bottom - top; }
  constexpr Size size() const { return {width(), height()}; }
  constexpr Point topLeft() const { return {left, top}; }
  constexpr bool empty() const { return right <= left || bottom <= top; }
  constexpr bool contains(Point p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
  constexpr Rect moved(Point by) const { return {left + by.x, top + by.y, right + by.x, bottom + by.y}; }
  constexpr Rect inflated(int32_t dx, int32_t dy) const {
    return {left - dx, top - dy, right + dx, bottom + dy};
  }
  Rect normalized() const;
  Rect intersected(const Rect&) const;  // empty: all 0
  Rect united(const Rect&) const;       // an empty one does not count
};

enum class Color : uint32_t {};  // 0x00BBGGRR, as it is stored
constexpr Color rgb(uint8_t r, uint8_t g, uint8_t b) {
  return Color(r | g << 8 | b << 16);
}
constexpr uint8_t redOf(Color c) {
  return uint8_t(uint32_t(c));
}
constexpr uint8_t greenOf(Color c) {
  return uint8_t(uint32_t(c) >> 8);
}
constexpr uint8_t blueOf(Color c) {
  return uint8_t(uint32_t(c) >> 16);
}

int32_t MulDiv(int32_t a, int32_t b,
               int32_t c);  // a * b / c, rounded half away from 0; -1 when it does not fit

using HWND = uint32_t;  // serial numbers, never used again; 0 is none
using HDC = uint32_t;

}  // namespace vr
