// Pictures for tests: bitmaps put together by hand, and the files in tests/fuzz/picture.seeds, each of which
// has 32 by 16 pixels in four quarters of one colour.
#pragma once
#include <string>

#include "platform/draw/bitmap.h"
#include "platform/draw/bytes.h"
#include "platform/draw/dib_layout.h"
#include "support/folder.h"

inline std::string littleEndian(int size, std::initializer_list<uint32_t> values) {
  std::string bytes;
  for (uint32_t v : values) vr::append(bytes, v, size);
  return bytes;
}

struct Header {
  int32_t width = 1, height = 1;
  uint32_t bits = 24, compression = vr::BI_RGB, colours = 0, imageSize = 0, planes = 1;
  int32_t across = 0, down = 0;  // pixels a metre

  std::string operator+(const std::string& rest) const {
    return littleEndian(4, {40, uint32_t(width), uint32_t(height)}) + littleEndian(2, {planes, bits}) +
           littleEndian(4, {compression, imageSize, uint32_t(across), uint32_t(down), colours, 0}) + rest;
  }
};
inline std::string coreHeader(uint32_t width, uint32_t height, uint32_t bits) {
  return littleEndian(4, {12}) + littleEndian(2, {width, height, 1, bits});
}
inline std::string zeros(size_t count) {
  return std::string(count, '\0');
}

inline std::string samplePath(const std::string& name) {
  return sourceFolder() + "/tests/fuzz/picture.seeds/" + name;
}
inline std::string sample(const std::string& name) {
  return readFile(samplePath(name));
}

// The colours in the middle of the quarters, each of red, green and blue as 0, 8 (half) or F: "F00 0F0 00F
// 000".
inline std::string quartersOf(const vr::Bitmap& bitmap) {
  std::string text;
  for (int y : {1, 3})
    for (int x : {1, 3}) {
      const uint32_t pixel = bitmap.row(bitmap.height() * y / 4)[bitmap.width() * x / 4];
      if (!text.empty()) text += ' ';
      for (int shift : {16, 8, 0}) {
        const int level = pixel >> shift & 255;
        text += level < 4 ? '0' : level > 251 ? 'F' : std::abs(level - 128) < 4 ? '8' : '?';
      }
    }
  return text;
}
inline const std::string kColours = "F00 0F0 00F 000", kWhite = "FFF FFF FFF FFF";
