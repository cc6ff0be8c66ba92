// Sets of bits. Bit i is bit i % 8 of byte i / 8, the lowest first.
#pragma once
#include "framework/base/object.h"

namespace vr {

void QMClearBit(uint8_t* bytes, uint32_t bit);
void QMSetBitRange(uint8_t* bytes, uint32_t first, uint32_t last);  // both included

class QMBitArray : public QMObject {
 public:
  int32_t GetBitCount() const { return count_; }
  void SetBitCount(int32_t);  // new bits are 0
  bool GetBit(int32_t i) const { return bytes_[i / 8] >> i % 8 & 1; }
  void SetBit(int32_t i, bool);
  void MoveBits(int32_t from, int32_t to, int32_t count);  // the ranges may overlap
  const QMByteArray& GetBytes() const { return bytes_; }
  void SetBytes(QMByteArray);  // the count of bits stays; bytes that it needs beyond these are 0
  void CopyFrom(const QMBitArray&);
  // The count of bits, the count of bytes (4 each), the bytes. Counts that do not fit each other are refused.
  virtual ErrorCode Transfer(QMArchive&);

 private:
  int32_t count_ = 0;
  QMByteArray bytes_;
};

}  // namespace vr
