#include "framework/compressed_records.h"

#include <algorithm>
#include <cstring>

#include "framework/base/error.h"
#include "framework/files/implode.h"

namespace vr {

constexpr size_t kPieceSize = 32760;

static ByteSource sourceOver(std::string_view bytes) {
  return [bytes](void* to, size_t room, size_t& got) mutable -> ErrorCode {
    got = std::min(room, bytes.size());
    std::memcpy(to, bytes.data(), got);
    bytes.remove_prefix(got);
    return 0;
  };
}

// Reads a whole piece. Only the last one of a file is shorter.
static ErrorCode readPiece(QMFileBase& source, std::string& piece) {
  piece.resize(kPieceSize);
  size_t size = 0;
  while (size < kPieceSize) {
    size_t got = 0;
    const ErrorCode e = source.Read(piece.data() + size, kPieceSize - size, got);
    if (e && e != error::endOfFile) return e;
    size += got;
    if (e || !got) break;
  }
  piece.resize(size);
  return 0;
}

ErrorCode CompressToRecords(QMTLVFile& records, uint16_t tag, QMFileBase& source) {
  return guarded([&]() -> ErrorCode {
    for (std::string piece(kPieceSize, '\0'); piece.size() == kPieceSize;) {
      if (auto e = readPiece(source, piece)) return e;
      if (piece.empty()) break;
      std::string data;
      if (auto e = implode(sourceOver(piece), [&](const void* bytes, size_t count) -> ErrorCode {
            data.append(static_cast<const char*>(bytes), count);
            return 0;
          }))
        return e;
      if (auto e = records.WriteRecord(tag, data)) return e;
    }
    return 0;
  });
}

ErrorCode ReadCompressedRecord(QMTLVFile& records, uint16_t tag, std::string& data, size_t capacity) {
  data.clear();
  uint16_t found, length;
  if (auto e = records.PeekRecordHeader(found, length)) return e;
  if (found != tag) return QMSetError(error::endOfFile);
  if (length > capacity) return QMSetError(error::invalidTlvRecord);
  if (auto e = records.ReadRecord(found, data)) return e;
  return data.empty() ? QMSetError(error::endOfFile) : 0;
}

ErrorCode DecompressRecordsToFile(QMTLVFile& records, uint16_t tag, QMFileBase& target,
                                  const RecordExpansion& options) {
  return guarded([&]() -> ErrorCode {
    std::string data;
    if (auto e = ReadCompressedRecord(records, tag, data)) return e;
    ExpandedOutput output(target, options.mostBytes, /*growAhead=*/false, /*firstReservation=*/0);
    return output.take([&](const ByteSink& write) -> ErrorCode {
      for (;;) {
        if (options.progress) options.progress->advance(data.size());
        if (auto e = explode(sourceOver(data), write)) return e;
        if (auto e = ReadCompressedRecord(records, tag, data)) return e == error::endOfFile ? 0 : e;
      }
    });
  });
}

ErrorCode DecompressRecordToBuffer(QMTLVFile& records, uint16_t tag, std::string& bytes, size_t mostBytes) {
  bytes.clear();
  const ErrorCode result = guarded([&]() -> ErrorCode {
    std::string data;
    if (auto e = ReadCompressedRecord(records, tag, data)) return e;
    return explode(sourceOver(data), [&](const void* piece, size_t count) -> ErrorCode {
      if (count > mostBytes - bytes.size()) return damagedCompressedData();
      bytes.append(static_cast<const char*>(piece), count);
      return 0;
    });
  });
  if (result) bytes.clear();
  return result;
}

}  // namespace vr
