#pragma once
#include <optional>

#include "report/saved/record_store.h"
#include "report/sources/data_source_base.h"

namespace vr {

// Answers the number of a record in the group of the given level that is shown at `record`: of the record
// itself, or behind the end of the data the last one. There only a drill-down has groups, its own and those
// around it; for all others the answer is nothing.
inline std::optional<uint32_t> RecordInGroup(const DSRecordStore& record, uint16_t level) {
  if (!record.endOfData) return record.number;
  const DSDataSourceBase* source = record.GetDataSource();
  const DSDrillDownParameters* group = source ? source->GetParameters().GetDrillDownParameters() : nullptr;
  if (!group || level > group->groupLevel || !record.number) return {};
  return record.number - 1;
}

}  // namespace vr
