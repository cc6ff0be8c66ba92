// The widths of characters in one font of one size, for those who measure much: a look into a flat table and
// an addition for each character. Contexts measure through the same class, so both agree to the unit.
//
//   Advances::Sum sum;
//   for (char32_t c : word) advances.add(sum, c);
//   if (advances.width(sum) > room) ...
//
// A sum is exact and rounded only by width(): the widths of two pieces need not add up to that of the whole.
#pragma once
#include <algorithm>
#include <cmath>
#include <span>

#include "platform/draw/font_face.h"

namespace vr {

class Advances {
 public:
  struct Sum {
    int64_t units = 0;  // In the units of the face: whole numbers add up alike everywhere.
    double ems = 0;     // The width of characters that come from other faces.
  };

  Advances() = default;  // nothing has a width
  Advances(const FontFace& face, double em)
      : face_(&face), common_(face.commonLetters()), unitsPerEm_(face.unitsPerEm), em_(em) {}

  void add(Sum& sum, char32_t c) const {
    if (c < common_.size() && common_[c].glyph)
      sum.units += common_[c].advance;
    else
      addRare(sum, c);
  }
  Sum sumOf(std::string_view text) const;

  double exactWidth(Sum sum) const { return (double(sum.units) / unitsPerEm_ + sum.ems) * em_; }
  int32_t width(Sum sum) const { return int32_t(std::min(std::floor(exactWidth(sum) + 0.5), 2e9)); }
  int32_t width(std::string_view text) const { return width(sumOf(text)); }

 private:
  void addRare(Sum&, char32_t) const;
  const FontFace* face_ = nullptr;
  std::span<const FontFace::Letter> common_;
  double unitsPerEm_ = 1, em_ = 0;
};

}  // namespace vr
