// The two sides of a grid. What holds for rows holds for columns with the directions exchanged, so it is
// written once, for an Axis: rows follow each other downwards, columns to the right.
//
//   along(axis, size)    the length in which rows, or columns, add up: a height for rows, a width for columns
//   across(axis, size)   the length that they share
//   along(axis, rect)    the two edges, as `begin` and `end`
//
// These functions answer references, so that the values can be set.
#pragma once
#include <type_traits>
#include <utility>

#include "platform/base/types.h"

namespace vr {

enum class Axis : uint8_t { Rows, Columns };
inline constexpr Axis kAxes[] = {Axis::Rows, Axis::Columns};
constexpr Axis other(Axis axis) {
  return axis == Axis::Rows ? Axis::Columns : Axis::Rows;
}

// One value for the rows and one for the columns.
template <class T>
struct PerAxis {
  T rows{}, columns{};
  constexpr T& operator[](Axis axis) { return axis == Axis::Rows ? rows : columns; }
  constexpr const T& operator[](Axis axis) const { return axis == Axis::Rows ? rows : columns; }
  constexpr void Transpose() { std::swap(rows, columns); }
  bool operator==(const PerAxis&) const = default;
};

template <class T>
struct AxisEdges {
  T& begin;
  T& end;
  constexpr int32_t length() const { return end - begin; }
};

template <class T>
constexpr auto& along(Axis axis, T& pointOrSize) {
  if constexpr (std::is_same_v<std::remove_const_t<T>, Size>)
    return axis == Axis::Rows ? pointOrSize.cy : pointOrSize.cx;
  else
    return axis == Axis::Rows ? pointOrSize.y : pointOrSize.x;
}
constexpr AxisEdges<int32_t> along(Axis axis, Rect& r) {
  return axis == Axis::Rows ? AxisEdges<int32_t>{r.top, r.bottom} : AxisEdges<int32_t>{r.left, r.right};
}
constexpr AxisEdges<const int32_t> along(Axis axis, const Rect& r) {
  return axis == Axis::Rows ? AxisEdges<const int32_t>{r.top, r.bottom}
                            : AxisEdges<const int32_t>{r.left, r.right};
}
template <class T>
constexpr decltype(auto) across(Axis axis, T& pointSizeOrRect) {
  return along(other(axis), pointSizeOrRect);
}

constexpr Point pointOf(Axis axis, int32_t along, int32_t across) {
  return axis == Axis::Rows ? Point{across, along} : Point{along, across};
}
constexpr Size sizeOf(Axis axis, int32_t along, int32_t across) {
  return axis == Axis::Rows ? Size{across, along} : Size{along, across};
}

}  // namespace vr
