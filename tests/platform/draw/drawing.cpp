/*
 * Turns a bitmap's pixels into letters, so that a test can draw through a context and compare the
 * outcome with a string.
 */
#include "drawing.h"

using namespace vr;

std::string asText(const Bitmap& bitmap) {
  std::string text;
  for (int y = 0; y < bitmap.height(); ++y) {
    for (int x = 0; x < bitmap.width(); ++x) {
      char c = '+';
      // The mask drops the top byte, so 0xFFFF0000 and 0x00FF0000 both give 'r', and a pixel of 0
      // gives '#'.
      switch (bitmap.row(y)[x] & 0xFFFFFF) {
        case 0x000000: c = '#'; break;
        case 0xFFFFFF: c = '.'; break;
        case 0xFF0000: c = 'r'; break;
        case 0x00FF00: c = 'g'; break;
        case 0x0000FF: c = 'b'; break;
        case 0xFFFF00: c = 'y'; break;
      }
      text += c;
    }
    text += '\n';
  }
  return text;
}

std::string drawn(Size size, const std::function<void(CDC&)>& draw) {
  auto bitmap = std::make_shared<Bitmap>(size.cx, size.cy);
  CDC dc = CDC::onBitmap(bitmap);
  draw(dc);
  // The context still lives here and shares the bitmap, so drawing has to reach the pixels at
  // once.
  return asText(*bitmap);
}

LOGFONT fontOf(std::string_view face, int32_t height) {
  LOGFONT font;
  font.faceName = face;
  font.height = height;
  return font;
}
