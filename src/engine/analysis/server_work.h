// What the database server can do of a report's own work, and what of the report decides that.
#pragma once
#include <cstdint>

#include "framework/base/error.h"

namespace vr {

class DSDataSourceBase;
class DSReportAnalysis;

struct ServerWork {
  bool sorts = false;    // The records come in the order of the report's groups and sort fields.
  bool selects = false;  // It applies the whole record selection.
};

// Describes the next read to the report's database definition: its fields, groups, order and selection. With
// a data source, the selection has that one's parameter values and the range of its drill-down, so every
// query is described anew. Without one it has no values, and serves to lay out the records.
ErrorCode DescribeServerWork(const DSReportAnalysis&, DSDataSourceBase*, ServerWork&);

// Whether the saved records have all that the selections need. True where they hold details.
bool HasFieldsOfSelections(const DSReportAnalysis&);

// Whether records are wanted in their final order already while they are read.
bool NeedsRecordOrder(const DSReportAnalysis&);

// The outermost group level of which totals are needed before its last record: for any summary, or only for
// those that formulas or running totals use. kNoIndex for none.
enum class SummaryUse : uint8_t { Any, ByFormulas };
uint16_t ComputeSummaryLevel(const DSReportAnalysis&, SummaryUse);

}  // namespace vr
