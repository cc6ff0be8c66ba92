// What of a report depends on the order in which its records are read.
#pragma once
namespace vr {

class DSReportAnalysis;
class RDFormattedReport;

// Whether records are wanted in their final order already while they are read: somebody adds up as they come.
// Then none is printed as soon as it is read.
bool NeedsRecordOrder(const DSReportAnalysis&);

// Whether a formula counts while records are read. It must see them as they lie in the database, whoever
// sorts them.
bool CountsWhileReading(const RDFormattedReport&);

}  // namespace vr
