/*
 * Tells enhanced metafiles from others and works out their frame and size from the header.
 * Metafile::read() keeps the bytes of an enhanced file as they are and hands anything else to
 * readOldMetafile(). MetafileFrame gives the frame in device units, from which size() goes back to
 * hundredths of a millimetre.
 */
#include "platform/draw/metafile.h"

#include "platform/base/units.h"
#include "platform/draw/emf_records.h"
#include "platform/draw/old_metafile.h"

namespace vr {
namespace {

bool isEnhanced(const Bytes& file) {
  // The size is tested first, since the fields read after it must lie within the file.
  return file.size() >= emf::SmallestHeader && file.u32(0) == emf::Header &&
         file.u32(emf::Signature) == emf::kSignature && file.u32(4) >= emf::SmallestHeader &&
         file.u32(4) <= file.size();
}

}  // namespace

MetafileFrame::MetafileFrame(const Bytes& file) {
  constexpr double kLeast = 10, kMost = 100000;
  auto resolution = [&](size_t offset) {
    double units = file.i32(emf::DeviceSize + offset),
           hundredths = file.i32(emf::DeviceMillimetres + offset) * 100.0;
    // Micrometres are finer than millimetres, but only a header that is long enough has them.
    if (file.u32(4) >= emf::HeaderSize && file.i32(emf::DeviceMicrometres + offset) > 0)
      hundredths = file.i32(emf::DeviceMicrometres + offset) / 10.0;
    // 1920 units on 508 mm are 1920 * 2540 / 50800 = 96 dpi. A resolution that is missing or out
    // of range becomes 96 as well.
    double dpi = hundredths > 0 ? units * kHundredthsPerInch / hundredths : 0;
    return dpi >= kLeast && dpi <= kMost ? dpi : 96.0;
  };
  double x = resolution(0), y = resolution(4);
  dpiX = int(x + 0.5);
  dpiY = int(y + 0.5);
  Rect frame = rectAt(file, emf::Frame);
  if (frame.empty()) {  // some writers know only what they drew on
    Rect drawn = rectAt(file, emf::Bounds);
    static_cast<RectF&>(*this) = {double(drawn.left), double(drawn.top), drawn.right + 1.0,
                                  drawn.bottom + 1.0};
  } else {
    static_cast<RectF&>(*this) = {frame.left * x / kHundredthsPerInch, frame.top * y / kHundredthsPerInch,
                                  frame.right * x / kHundredthsPerInch,
                                  frame.bottom * y / kHundredthsPerInch};
  }
}

std::optional<Metafile> Metafile::read(std::string_view bytes, Size sizeOfOldOne) {
  if (!isEnhanced(Bytes(bytes))) return readOldMetafile(bytes, sizeOfOldOne);
  Metafile result;
  result.bytes_ = bytes;
  return result;
}

Rect Metafile::bounds() const {
  Rect drawn = rectAt(Bytes(bytes_), emf::Bounds);
  // The header's bounds include the last pixel, while a Rect ends behind it.
  return {drawn.left, drawn.top, drawn.right + 1, drawn.bottom + 1};
}

Size Metafile::size() const {
  MetafileFrame frame{Bytes(bytes_)};
  return {limited(int64_t(frame.width() * kHundredthsPerInch / frame.dpiX + 0.5)),
          limited(int64_t(frame.height() * kHundredthsPerInch / frame.dpiY + 0.5))};
}

std::string Metafile::oldFormat() const {
  return writeOldMetafile(*this);
}

}  // namespace vr
