// The surface's zoom, as the fraction numerator / denominator. It rounds as the report's own drawing does. At
// 96 pixels an inch and without zoom a pixel is 15 twips. So `numerator` pixels are always a whole number of
// twips: 15 times `denominator`.
#pragma once
#include <numeric>

#include "platform/base/types.h"

struct Scale {
  int16_t numerator = 1, denominator = 1;

  static Scale of(int percent) {
    const int common = std::gcd(percent, 100);
    return {int16_t(percent / common), int16_t(100 / common)};
  }
  int percent() const { return 100 * numerator / denominator; }

  int32_t toPixels(int32_t twips) const { return vr::MulDiv(twips, numerator, kTwips * denominator); }
  int32_t toTwips(int32_t pixels) const { return vr::MulDiv(pixels, kTwips * denominator, numerator); }
  vr::Point toTwips(vr::Point pixel) const { return {toTwips(pixel.x), toTwips(pixel.y)}; }
  vr::Rect toPixels(const vr::Rect& r) const {
    return {toPixels(r.left), toPixels(r.top), toPixels(r.right), toPixels(r.bottom)};
  }
  vr::Rect toTwips(const vr::Rect& r) const {
    return {toTwips(r.left), toTwips(r.top), toTwips(r.right), toTwips(r.bottom)};
  }
  // The number of pixels, made larger until it is a whole number of twips.
  int32_t whole(int32_t pixels) const { return (pixels + numerator - 1) / numerator * numerator; }

 private:
  static constexpr int32_t kTwips = 15;  // a pixel
};
