#pragma once
#include <optional>

#include "report/saved/record_store.h"
#include "report/sources/data_source_base.h"

namespace vr {

// The record whose group of that level holds at this one, counted as its source counts them. Behind the last
// record of a drill-down these are its own group and those around it; nothing if there is none.
inline std::optional<uint32_t> RecordInGroup(const DSRecordStore& record, uint16_t level) {
  if (!record.endOfData) return record.number;
  const DSDataSourceBase* source = record.GetDataSource();
  const DSDrillDownParameters* group = source ? source->GetParameters().GetDrillDownParameters() : nullptr;
  if (!group || level > group->groupLevel || !record.number) return {};
  return record.number - 1;
}

}  // namespace vr
