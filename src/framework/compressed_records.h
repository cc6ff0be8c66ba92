// Whole files within a record file, as dictionaries, query files and older reports keep them.
//
// Each piece of up to 32760 bytes is imploded by itself (files/implode.h) and is the data of one record. The
// records of a file follow each other and have one tag. Neither their number nor the file's length is stored:
// the file ends before a record of another tag, with a record without data, or with the last record.
#pragma once
#include "framework/files/compression.h"
#include "framework/files/tlv_file.h"

namespace vr {

// Writes the source from its position to its end. An empty one gives no record.
ErrorCode CompressToRecords(QMTLVFile& records, uint16_t tag, QMFileBase& source);  // Also: CompressToMemory.

struct RecordExpansion {
  // Counts the compressed bytes. Several files of one import share it.
  InputProgress* progress = nullptr;
  uint64_t mostBytes = UINT64_MAX;  // More than these count as damage: forged data cannot fill the disk.
};
// Appends the expanded file to the target. Answers error::endOfFile when the next record does not begin a
// file with this tag, and error::memoryFull for damaged data. After a failure the target holds what came
// before it. Also: DecompressFromMemory.
ErrorCode DecompressRecordsToFile(QMTLVFile& records, uint16_t tag, QMFileBase& target,
                                  const RecordExpansion& = {});

// Expands the next record alone. Fails like the operation above; `bytes` is then empty.
ErrorCode DecompressRecordToBuffer(QMTLVFile& records, uint16_t tag, std::string& bytes,
                                   size_t mostBytes = UINT16_MAX);

// The next record's data as they are. A record of another tag or with more data than `capacity` stays unread
// and answers error::endOfFile or error::invalidTlvRecord; one without data is read, and answers
// error::endOfFile.
ErrorCode ReadCompressedRecord(QMTLVFile& records, uint16_t tag, std::string& data,
                               size_t capacity = QMTLVFile::kMostData);

}  // namespace vr
