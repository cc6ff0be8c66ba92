// Stored as record 9:
//
//   crop      4 compact longs   left, top, right, bottom; a negative one is 0
//   scales    2 of 4 bytes      x, y
//   crop      4 of 4 bytes      the same with their signs; older reports end before them
//
// In an archive: the version, then the crop and the scales, 4 bytes each.
#include "framework/picture/picture_scale.h"

#include "framework/objects/record_form.h"
#include "platform/base/numbers.h"

namespace vr {
namespace {

// The steps stand in the order in which the fields are stored, so moving one changes the format.
// The signed crop must stay last, where older records end.
constexpr Step<PictureScale> kRecordSteps[] = {
    field<&PictureScale::crop>(As::CompactLong),
    field<&PictureScale::scaleX>(As::DWord),
    field<&PictureScale::scaleY>(As::DWord),
    field<&PictureScale::crop>(As::Long, {.group = 1}),
};
constexpr RecordForm<PictureScale> kRecordForm{9, 0x700, 1, kRecordSteps};

constexpr Step<PictureScale> kArchiveSteps[] = {
    field<&PictureScale::crop>(As::Long),
    field<&PictureScale::scaleX>(As::Long),
    field<&PictureScale::scaleY>(As::Long),
};
constexpr uint16_t kArchiveVersion = 0x500;
constexpr RecordForm<PictureScale> kArchiveForm{0, kArchiveVersion, 0, kArchiveSteps, kArchiveVersion};

// A margin at one side does not let the other be cut further.
void clampPair(int32_t& first, int32_t& second, int32_t size) {
  const int32_t room = std::max(size, PictureScale::kLeastVisible) - PictureScale::kLeastVisible;
  first = std::min(first, room);
  // The first side has precedence: with room for 900, cuts of 700 and 500 become 700 and 200. A
  // first of -100 counts as 0 here, so the second stops at 900, not 1000.
  second = std::min(second, room - std::max(first, 0));
}

void setScale(int32_t& scale, int64_t cropped, int64_t displayed) {
  // With nothing left of the picture there is no ratio, so the old scale stays.
  if (cropped <= 0) return;
  // Adding half the divisor rounds to the nearest. Equal lengths give exactly kFullSize, and a
  // negative displayed length ends as 0.
  const int64_t perMille = (cropped / 2 + displayed * PictureScale::kFullSize) / cropped;
  scale = int32_t(std::clamp<int64_t>(perMille, 0, INT32_MAX));
}

int32_t scaled(int64_t length, int32_t scale) {
  // The length is brought within 32 bits first, so that its product with the scale fits in 64.
  return within32Bits((within32Bits(length) * int64_t(scale) + PictureScale::kFullSize / 2) /
                      PictureScale::kFullSize);
}

}  // namespace

void PictureScale::ClampCrop(Size natural) {
  clampPair(crop.left, crop.right, natural.cx);
  clampPair(crop.top, crop.bottom, natural.cy);
}

void PictureScale::SetScale(Size natural, Size displayed) {
  setScale(scaleX, int64_t(natural.cx) - crop.left - crop.right, displayed.cx);
  setScale(scaleY, int64_t(natural.cy) - crop.top - crop.bottom, displayed.cy);
}

Size PictureScale::Apply(Size natural) const {
  return {scaled(int64_t(natural.cx) - crop.left - crop.right, scaleX),
          scaled(int64_t(natural.cy) - crop.top - crop.bottom, scaleY)};
}

Size PictureScale::UnscaleSize(Size displayed) const {
  // Undoes Apply, save for rounding: 500 at half of full scale, with 100 and 50 cut, gives 1000 +
  // 150 = 1150. The cut is added after the division because it is in unscaled units. A scale of 0
  // cannot be undone and leaves the length alone.
  auto unscaled = [](int64_t length, int32_t scale, int64_t cut) {
    return within32Bits((scale ? length * kFullSize / scale : length) + cut);
  };
  return {unscaled(displayed.cx, scaleX, int64_t(crop.left) + crop.right),
          unscaled(displayed.cy, scaleY, int64_t(crop.top) + crop.bottom)};
}

// Gives the place of the whole picture, shifted so that the part left by the crop begins at
// topLeft: with x at 1000, 200 cut at the left, half scale and a width of 2000, it runs from 900
// to 1900.
Rect PictureScale::PlacePicture(Point topLeft, Size natural) const {
  const int64_t left = int64_t(topLeft.x) - scaled(crop.left, scaleX),
                top = int64_t(topLeft.y) - scaled(crop.top, scaleY);
  return {within32Bits(left), within32Bits(top), within32Bits(left + scaled(natural.cx, scaleX)),
          within32Bits(top + scaled(natural.cy, scaleY))};
}

ErrorCode PictureScale::Transfer(FieldSink& sink) {
  return vr::Transfer(sink, *this, sink.Archive() ? kArchiveForm : kRecordForm);
}

ErrorCode PictureScale::Serialize(QMArchive& archive) {
  FieldSink sink(archive);
  return Transfer(sink);
}

// Transfer is not const because it also reads, so a copy is written.
ErrorCode PictureScale::Save(QMTSLVStream& records) const {
  FieldSink sink(records, true);
  return PictureScale(*this).Transfer(sink);
}

ErrorCode PictureScale::Read(QMTSLVStream& records) {
  FieldSink sink(records, false);
  return Transfer(sink);
}

}  // namespace vr
