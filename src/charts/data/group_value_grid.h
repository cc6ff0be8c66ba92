// Shows the groups of the report that lie right below the object: its conditions follow those groups, and its
// summary moves along when the object does.
//
//   287 { level, summaries, number of conditions }   288
#pragma once
#include "charts/data/standard_value_grid.h"

namespace vr {

class RDGroupAreaPair;

class RDGroupValueGridDefinition : public RDStandardValueGridDefinition {
 public:
  explicit RDGroupValueGridDefinition(RDReportDefinition&);
  ~RDGroupValueGridDefinition() override;

  ValueGridKind GetKind() const override { return ValueGridKind::Group; }
  void AddConditionOptions(const RDGroupOptions&) override;
  void ReplaceConditionOptions(size_t, const RDGroupOptions&) override;
  void DeleteConditionOptions(size_t) override;
  void DeleteAllConditionOptions() override;
  // For older reports, which tell only how many there are: ResolveAfterLoad adds them.
  void SetStoredConditionCount(uint32_t count) { storedConditions_ = count; }

  void SetPlacement(const RDAreaPair*) override;
  // Takes the conditions from the groups right below the object, and summarizes for the innermost of them.
  void FollowGroups();
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  // For each summary the group of which its percentage was first taken; that is the whole again wherever it
  // can be. -1 until the percentage has moved. No stored form has it.
  std::vector<int16_t> GetPercentageLevels() const;
  void SetPercentageLevels(const std::vector<int16_t>&);

  ErrorCode ResolveAfterLoad() override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&) override;

 private:
  ErrorCode LoadTSLVBody(QMTSLVStream&) override;
  void follow(RDGroupAreaPair* group, RDGroupAreaPair* before);
  void rebuildConditions(size_t wanted);
  void retargetSummaries();
  RDSummaryFieldDefinition* moveTo(RDGroupAreaPair* innermost, Summary&) const;

  uint32_t storedConditions_ = 0;
  std::vector<RDGroupAreaPair*> sources_;  // of the conditions; null for options that are no group's
};

}  // namespace vr
