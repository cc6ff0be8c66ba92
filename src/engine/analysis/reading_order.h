// What of a report forbids to print a record as soon as it is read.
#pragma once
namespace vr {

class DSReportAnalysis;

// Whether records are wanted in their final order already while they are read: somebody adds up as they come.
bool NeedsRecordOrder(const DSReportAnalysis&);

}  // namespace vr
