// The records of a page, as their readers take them.
#pragma once
#include <algorithm>

#include "framework/objects/record_stream.h"
#include "platform/base/numbers.h"

namespace vr {

class PageRecords : public QMTSLVStream {
 public:
  static constexpr uint16_t kVersion = 0x550;
  explicit PageRecords(QMFileBase* file) : QMTSLVStream(file, kVersion) {}

  // Reads fields until one fails. What a field is stored as follows from its type: words and lengths are
  // compact.
  template <class... Fields>
  ErrorCode Read(Fields&... fields) {
    ErrorCode failure = 0;
    static_cast<void>((... || (failure = readField(fields))));
    return failure;
  }

 private:
  ErrorCode readField(uint8_t& v) { return ReadByte(v); }
  ErrorCode readField(uint16_t& v) { return ReadCompactWord(v); }
  ErrorCode readField(int32_t& v) { return ReadCompactLong(v); }
  ErrorCode readField(uint32_t& v) { return ReadDWord(v); }
  ErrorCode readField(std::string& v) { return ReadString(v); }
  ErrorCode readField(Point& v) { return ReadCompactPoint(v); }
  ErrorCode readField(Size& v) { return ReadCompactSize(v); }
  ErrorCode readField(Rect& v) { return ReadCompactRect(v); }
  ErrorCode readField(Color& v) {
    uint32_t colour = 0;
    const ErrorCode e = ReadDWord(colour);
    v = Color(colour);
    return e;
  }
};

// Sums of places and lengths that may be forged.
constexpr int32_t placeOnPage(int64_t twips) {
  return within32Bits(twips);
}
constexpr Rect rectOnPage(Point at, Size size) {
  return {at.x, at.y, placeOnPage(int64_t(at.x) + size.cx), placeOnPage(int64_t(at.y) + size.cy)};
}
constexpr Rect movedOnPage(const Rect& r, Point by) {
  return {placeOnPage(int64_t(r.left) + by.x), placeOnPage(int64_t(r.top) + by.y),
          placeOnPage(int64_t(r.right) + by.x), placeOnPage(int64_t(r.bottom) + by.y)};
}
constexpr Rect withoutInsets(const Rect& r, const Rect& insets) {
  return {placeOnPage(int64_t(r.left) + insets.left), placeOnPage(int64_t(r.top) + insets.top),
          placeOnPage(int64_t(r.right) - insets.right), placeOnPage(int64_t(r.bottom) - insets.bottom)};
}

}  // namespace vr
