#include "framework/objects/bits.h"

#include "framework/objects/record_form.h"

namespace vr {

static int32_t bytesFor(int32_t bits) {
  return int32_t((int64_t(bits) + 7) / 8);
}

void QMClearBit(uint8_t* bytes, uint32_t bit) {
  bytes[bit / 8] &= uint8_t(~(1 << bit % 8));
}

void QMSetBitRange(uint8_t* bytes, uint32_t first, uint32_t last) {
  if (first > last) return;
  for (uint32_t i = first / 8; i <= last / 8; ++i) {
    const int fromFirst = i == first / 8 ? 0xFF << first % 8 : 0xFF;
    const int toLast = i == last / 8 ? 0xFF >> (7 - last % 8) : 0xFF;
    bytes[i] |= uint8_t(fromFirst & toLast);
  }
}

void QMBitArray::SetBitCount(int32_t count) {
  count = std::max(count, 0);
  bytes_.SetSize(bytesFor(count));
  const int32_t kept = std::min(count, count_);
  // The last byte that is kept may hold bits beyond those.
  if (kept % 8) bytes_[kept / 8] &= uint8_t((1 << kept % 8) - 1);
  std::fill(bytes_.begin() + bytesFor(kept), bytes_.end(), 0);
  count_ = count;
}

void QMBitArray::SetBit(int32_t i, bool value) {
  if (value)
    QMSetBitRange(bytes_.GetData(), uint32_t(i), uint32_t(i));
  else
    QMClearBit(bytes_.GetData(), uint32_t(i));
}

void QMBitArray::MoveBits(int32_t from, int32_t to, int32_t count) {
  for (int32_t n = 0; n < count; ++n) {
    const int32_t i = from < to ? count - 1 - n : n;
    SetBit(to + i, GetBit(from + i));
  }
}

void QMBitArray::SetBytes(QMByteArray bytes) {
  bytes.SetSize(std::max(bytes.GetSize(), bytesFor(count_)));
  bytes_ = std::move(bytes);
}

void QMBitArray::CopyFrom(const QMBitArray& other) {
  bytes_ = other.bytes_;
  count_ = other.count_;
}

ErrorCode QMBitArray::Transfer(QMArchive& archive) {
  static constexpr Step<QMBitArray> kSteps[] = {
      field<&QMBitArray::count_>(As::Long),
      valueList<&QMBitArray::bytes_, As::Byte>(As::Long),
  };
  FieldSink sink(archive);
  if (archive.IsStoring()) return TransferFields(sink, *this, kSteps);
  QMBitArray stored;
  if (auto e = TransferFields(sink, stored, kSteps)) return e;
  if (stored.count_ < 0 || bytesFor(stored.count_) > stored.bytes_.GetSize())
    return QMSetError(error::archiveGenericError);
  *this = std::move(stored);
  return 0;
}

}  // namespace vr
