// The numbers of charts and maps. Each kind of their definition takes them from elsewhere:
//
//   value_grid_fill.cpp       the report's own groups, below the one in whose area the object stands
//   detail_grid_fill.cpp      that group's records, each for itself or in groups of the object's own
//   cross_tab_grid_fill.cpp   a cross-tab of the report
//   olap_grid_fill.cpp        an OLAP grid of the report
#pragma once
#include <functional>

#include "engine/totals/subtotal_handle.h"

namespace vr {

class DSAnalysisGrid;
class DSDataSourceBase;
class DSRecordReader;
class DSRecordStore;
class RDCrossTabValueGridDefinition;
class RDDetailValueGridDefinition;
class RDOlapValueGridDefinition;
class RDStandardValueGridDefinition;

// Fills an empty grid for the group of the reader's record, all of whose records are read for it. Without
// records it stays empty. Every failure is error::valueGridNotFilled. Also called GetGridValue.
ErrorCode FillValueGrid(DSRecordReader&, DSAnalysisGrid&);

// ---- Of its kinds

inline constexpr uint32_t kMostGridGroups = 65535;  // below one group; others are left out

// Adds the groups below a subtotal. With two levels, the groups of the second are the series.
ErrorCode FillFromSubtotals(DSTotallerBase&, const DSSubtotalHandle&, size_t levels,
                            const RDStandardValueGridDefinition&, DSAnalysisGrid&);
// Of a group below the parent, finds the one within it that such a series shows there. Null if it has none.
ErrorCode FindGroupOfSeries(DSTotallerBase&, const DSSubtotalHandle& parent, const DSSubtotalHandle& group,
                            size_t series, SubtotalHandle& found);
// Adds the subtotal itself as a group. Its summaries are the series.
ErrorCode FillFromSubtotal(const DSSubtotalHandle&, std::string_view name,
                           const RDStandardValueGridDefinition&, DSAnalysisGrid&);
// Visits a group's records as they are kept.
ErrorCode ReadKeptRecords(DSDataSourceBase&, const DSSubtotalHandle& group,
                          const std::function<ErrorCode(DSRecordStore&)>& visit);
ErrorCode FillFromDetails(DSRecordReader&, const DSSubtotalHandle& group, const RDDetailValueGridDefinition&,
                          DSAnalysisGrid&);
ErrorCode FillValueGridFromCrossTab(DSRecordReader&, const RDCrossTabValueGridDefinition&, DSAnalysisGrid&);
ErrorCode FillValueGridFromOlapGrid(DSRecordReader&, const RDOlapValueGridDefinition&, DSAnalysisGrid&);

}  // namespace vr
