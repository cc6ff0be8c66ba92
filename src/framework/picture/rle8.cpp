/*
 * Packs an 8-bit bitmap row by row, splitting each row into runs of equal pixels and literal
 * stretches; no run crosses into the next row.
 */
#include "framework/picture/rle8.h"

#include <algorithm>

#include "platform/draw/dib_layout.h"

namespace vr {
namespace {

constexpr size_t kLongestRun = 255, kShortestLiteral = 3;
constexpr char kEscape = 0, kEndOfRow = 0, kEndOfBitmap = 1;

// Needs at least one pixel. When all are equal, the minimum turns npos into the length.
size_t equalPixels(std::string_view pixels) {
  return std::min(pixels.find_first_not_of(pixels.front()), pixels.size());
}

// Up to the next three equal ones: for two it does not pay to stop.
size_t mixedPixels(std::string_view pixels) {
  for (size_t i = 0; i + 2 < pixels.size(); ++i)
    if (pixels[i] == pixels[i + 1] && pixels[i] == pixels[i + 2]) return i;
  return pixels.size();
}

void encodeRow(std::string_view row, std::string& to) {
  while (!row.empty()) {
    const std::string_view next = row.substr(0, kLongestRun);
    size_t count = mixedPixels(next);
    // After the escape, counts 1 and 2 have other meanings, so short stretches go out as runs: 7 9
    // 9 9 becomes 1,7 and 3,9.
    if (count >= kShortestLiteral) {
      to += {kEscape, char(count)};
      to += next.substr(0, count);
      if (count % 2) to += '\0';
    } else {
      count = equalPixels(next);
      to += {char(count), next.front()};
    }
    row.remove_prefix(count);
  }
  to += {kEscape, kEndOfRow};
}

}  // namespace

std::string encodeRle8(const DibLayout& dib, std::string_view rows) {
  std::string runs;
  // Takes only the width of a row; the padding up to the stride stays out.
  for (size_t y = 0; y < size_t(dib.height); ++y)
    encodeRow(rows.substr(y * dib.stride, size_t(dib.width)), runs);
  runs += {kEscape, kEndOfBitmap};
  return runs;
}

}  // namespace vr
