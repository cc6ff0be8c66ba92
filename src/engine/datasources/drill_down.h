// Shows the records of one group of another data source as if they were a whole report. It has no records of
// its own: nearly all it answers is its parent's, with the numbers of records counted from the group's first.
#pragma once
#include "report/sources/data_source_base.h"

namespace vr {

class DSDrillDownDataSource : public DSDataSourceBase {
 public:
  DSDrillDownDataSource(DSDataSourceBase& parent, const DSDataSourceParameters&);
  explicit DSDrillDownDataSource(RDFormattedReport&);  // LoadTSLV follows
  ~DSDrillDownDataSource() override;

  SourceKind GetSourceKind() const override { return SourceKind::DrillDown; }
  DSDataSourceBase* GetEffectiveSource() override { return GetAttachedSource(); }
  // Call it when the parent was read again.
  ErrorCode RefreshGroupRange();

 private:
  const DSDrillDownParameters* group();  // asks the parent for it on first need; null if there is none

  std::vector<uint32_t> storedList_;  // read from a file, and written again
};

}  // namespace vr
