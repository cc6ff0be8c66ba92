// What the stored forms of value grids have in common.
#pragma once
#include <memory>
#include <span>
#include <vector>

#include "report/definition/sort_field.h"
#include "report/objects/object_records.h"

namespace vr {

// Ends the records of a grid like writeEndMark, but with a length in its header, which takes `lengthSize`
// bytes: stored reports have it so.
inline ErrorCode writeEmptyRecord(QMTSLVStream& stream, uint16_t tag, int lengthSize) {
  if (auto e = stream.BeginRecord(tag, kRecordVersion, lengthSize)) return e;
  return stream.EndRecord();
}

// Keys that are summaries are stored by the places of these: a count, the places, then the directions.
//
//   319 { count, places }   sort fields   320
//
// A key that is not among the summaries answers error::notSupported. A record that is missing leaves no keys.
ErrorCode transferSummarySorts(FieldSink&, std::vector<std::unique_ptr<RDSortField>>&,
                               std::span<RDFieldDefinition* const> summaries, CountedAs = CountedAs::Use);

}  // namespace vr
