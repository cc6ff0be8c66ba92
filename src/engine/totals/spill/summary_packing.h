// The results of summaries as bytes.
//
//   states   2 bits for each summary, from the lowest up: 0 full | 1 no value | 2 zero | 3 compact
//   values   of those that are full or compact, in their order
//
//   value of                full                  compact
//   a number, a currency    8 bytes               4: a float that has the same value
//   a count                 4 bytes               2
//   a text                  with the 0 at its end
//   another type            as in a record
#pragma once
#include "engine/totals/summary_array.h"

namespace vr {

void packSummaries(const DSSummaryArray&, std::string& bytes);  // appends them
// The array comes initialised for the summaries that were packed. What is read leaves the bytes. Damage
// answers error::summariesNotUnpacked.
ErrorCode unpackSummaries(std::string_view& bytes, DSSummaryArray&, DSTotallerArena&);
// Whether the bytes hold results of just these summaries, as far as one can tell.
bool arePackedFor(const DSSummaryInfoList&, std::string_view bytes);

// The same, with their length in front, in 2 bytes. Results that are too long for it cannot be packed. They
// answer error::summariesNotPacked, and so do bytes that end before the length says.
ErrorCode packSummariesWithLength(const DSSummaryArray&, std::string& bytes);
ErrorCode unpackSummariesWithLength(std::string_view& bytes, DSSummaryArray&, DSTotallerArena&);

}  // namespace vr
