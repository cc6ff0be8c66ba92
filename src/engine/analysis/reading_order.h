// What of a report depends on the order in which its records are read.
#pragma once
namespace vr {

class DSReportAnalysis;
class RDFormattedReport;

// Whether records are wanted in their final order already while they are read: somebody adds up as they come.
// Then none is printed as soon as it is read.
bool NeedsRecordOrder(const DSReportAnalysis&);

// Whether a formula or a selection counts while records are read, or groups of a cross-tab stand in original
// order. These must see the records as they lie in the database, whoever sorts them.
bool NeedsOrderOfDatabase(const RDFormattedReport&);

}  // namespace vr
