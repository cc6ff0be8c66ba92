/*
 * Combines rectangles and scales whole numbers through 64 bits.
 */
#include "platform/base/types.h"

namespace vr {

Rect Rect::normalized() const {
  return {std::min(left, right), std::min(top, bottom), std::max(left, right), std::max(top, bottom)};
}

Rect Rect::intersected(const Rect& o) const {
  Rect r{std::max(left, o.left), std::max(top, o.top), std::min(right, o.right), std::min(bottom, o.bottom)};
  // Rectangles that merely touch have no common area and also give all 0.
  return r.empty() ? Rect{} : r;
}

Rect Rect::united(const Rect& o) const {
  // Without these tests, an empty rectangle at 0, 0 would stretch the result to that corner.
  if (empty()) return o;
  if (o.empty()) return *this;
  return {std::min(left, o.left), std::min(top, o.top), std::max(right, o.right), std::max(bottom, o.bottom)};
}

int32_t MulDiv(int32_t a, int32_t b, int32_t c) {
  if (!c) return -1;
  if (b == c) return a;  // A printer counts in twips, as reports do.
  int64_t product = int64_t(a) * b, divisor = c;
  if (divisor < 0) {
    product = -product;
    divisor = -divisor;
  }
  // Division cuts towards 0, so half the divisor is added with the product's sign: -3 * 1 / 2
  // becomes -4 / 2 = -2.
  int64_t result = (product + (product < 0 ? -divisor : divisor) / 2) / divisor;
  return result > INT32_MAX || result < INT32_MIN ? -1 : int32_t(result);
}

}  // namespace vr
