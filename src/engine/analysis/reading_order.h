// What of a report forbids to print a record as soon as it is read.
#pragma once
#include <cstdint>

namespace vr {

class DSReportAnalysis;

// Whether records are wanted in their final order already while they are read: somebody adds up as they come.
bool NeedsRecordOrder(const DSReportAnalysis&);

// The outermost level whose totals are needed before the last record of its group; 0 is the report. kNoIndex
// for none.
uint16_t ComputeSummaryLevel(const DSReportAnalysis&);

}  // namespace vr
