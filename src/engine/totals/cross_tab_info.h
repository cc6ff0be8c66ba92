// What a cross-tab totals for each group of the report's level in whose area it stands.
#pragma once
#include "engine/grids/axis.h"
#include "engine/totals/totaller_info.h"

namespace vr {

class RDReportObject;

class DSCrossTabTotallerInfo {
 public:
  DSCrossTabTotallerInfo(const DSTotallerInfo&, uint16_t level, RDReportObject& crossTab);

  uint16_t GetLevel() const { return level_; }  // 0: once for the report
  RDReportObject& GetCrossTab() const { return crossTab_; }
  const DSSummaryInfoList& GetSummaries() const { return *summaries_; }  // of each cell
  using Groups = std::vector<std::unique_ptr<DSGroupSubtotalInfo>>;      // from the outermost
  const Groups& GetGroups(Axis axis) const { return groups_[axis]; }
  bool IsEmpty() const { return !summaries_->size(); }

 private:
  RDReportObject& crossTab_;
  uint16_t level_;
  Ref<DSSummaryInfoList> summaries_ = makeRef<DSSummaryInfoList>();
  PerAxis<Groups> groups_;
};

}  // namespace vr
