// Deflates saved data onto the end of a stream. A piece gets either blocks, or one whole stream. Past 4 GB,
// which no offset in a file can tell, all answer error::diskFull.
#pragma once
#include "report/saved/stored_piece.h"

namespace vr {

class RecordArray;

class RecordCompressor {
 public:
  // Gives the bytes of one page, and for a block its count, stored width and plan.
  using PageSource = std::function<ErrorCode(size_t page, RecordBytes&, BlockRecord&)>;

  RecordCompressor(QMFileBase& target, PiecePlace& piece) : target_(target), piece_(piece) {}

  ErrorCode CompressArray(RecordArray&, Layout);  // Writes the array's closed pages.

  // ---- Blocks. Pages are asked for on the calling thread, and deflated on several.
  ErrorCode CompressPages(RecordArray&);  // Writes the array's closed pages.
  ErrorCode CompressPages(size_t count, const PageSource&);
  ErrorCode CompressBlock(const ByteSource&, BlockRecord);  // The block may have any size.

  // ---- Whole
  ErrorCode CompressStream(const ByteSource&);
  ErrorCode CompressBytes(std::span<const std::byte>);
  ErrorCode CompressInOne(size_t count, const PageSource&);

 private:
  ErrorCode append(const void*, size_t count);
  uint32_t end() const { return piece_.where.start + piece_.where.length; }

  QMFileBase& target_;
  PiecePlace& piece_;
};

}  // namespace vr
