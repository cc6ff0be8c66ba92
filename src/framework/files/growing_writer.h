// Appends to a file whose length is not known before. The file is extended ahead of the data in growing
// steps, and cut to its true length by Finish. A QMFileBuffer cannot be extended: give it the file below.
#pragma once
#include "framework/files/file.h"

namespace vr {

class QMGrowingFileWriter {
 public:
  struct Growth {
    uint64_t first = 0;       // bytes to reserve when the first ones come
    uint64_t step = 0;        // 0: never ahead; else at least 4096
    bool growing = true;      // each step is half as long again as the one before
    uint64_t cap = 10485760;  // Steps grow up to this.
  };
  // With a buffer size of 0 every write goes to the file.
  QMGrowingFileWriter(QMFileBase&, size_t bufferSize, Growth);
  ~QMGrowingFileWriter();  // finishes; its errors are lost
  QMGrowingFileWriter(const QMGrowingFileWriter&) = delete;
  ErrorCode Write(const void*, size_t count);
  ErrorCode Finish();
  uint64_t GetWritten() const { return written_ + used_; }

 private:
  ErrorCode start();
  ErrorCode reserve(uint64_t end);
  ErrorCode writeOut(const void*, size_t count);
  ErrorCode writeBuffer();

  QMFileBase& file_;
  size_t bufferSize_, used_ = 0;
  std::unique_ptr<uint8_t[]> buffer_;
  Growth growth_;
  uint64_t start_ = 0, reservedEnd_ = 0, written_ = 0;
  bool started_ = false;
};

}  // namespace vr
