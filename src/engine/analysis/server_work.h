// What the database server does of a report's own work.
#pragma once
#include <vector>

#include "report/selection/range_tree.h"

namespace vr {

class DSDataSourceBase;
class DSRecordReader;
class DSReportAnalysis;
class RDSummaryFieldDefinition;

struct ServerWork {
  bool sorts = false;        // The records come in the order of the report's groups and sort fields.
  bool selects = false;      // Only records come that the selections select, and that belong to the group.
  bool narrows = false;      // Some records that are not selected may not come.
  bool groups = false;       // Each record is a group's, with the summaries of GetServerSummaries.
  SelectionRangeNode group;  // what the records of a drill-down have in common, as conditions say it
  std::vector<DrilledGroups> groupsOfPath;  // the same, as groups are formed
  // Whether `group` holds the selections too, as they were when the groups were formed.
  bool groupHoldsSelections = false;
};

// Describes the next read to the report's database definition: its fields, groups, order and selection. With
// a data source, the selection has that one's parameter values and the ranges of its drill-down, so every
// query is described anew. Without one there is no selection: that serves to lay out the records, which are
// the same.
ErrorCode DescribeServerWork(const DSReportAnalysis&, DSDataSourceBase*, ServerWork&);
// Describes the next read and prepares it, so that the driver is asked once only.
ErrorCode PrepareServerWork(const DSReportAnalysis&, DSDataSourceBase&, ServerWork&);
// Whether the reader's record belongs to the group. A server that selects may still deliver records of a
// group that looks the same.
ErrorCode IsInGroup(const ServerWork&, DSRecordReader&, bool& isIn);

// The summaries that the server is asked for, in the order of the request. None where details are read.
std::vector<RDSummaryFieldDefinition*> GetServerSummaries(const DSReportAnalysis&);

// Whether the saved records have all that the selections need. True where they hold details.
bool HasFieldsOfSelections(const DSReportAnalysis&);

}  // namespace vr
