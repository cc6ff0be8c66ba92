// What detail and group grids share: a list of summaries, and a list of conditions with options of their own.
#pragma once
#include <optional>
#include <vector>

#include "charts/data/value_grid_definition.h"
#include "report/fields/summary_field.h"
#include "report/objects/group_options.h"

namespace vr {

class RDStandardValueGridDefinition : public RDValueGridDefinitionBase {
 public:
  // ---- Summaries, also called values. They are used for as long as they are here.
  size_t GetSummaryCount() const { return summaries_.size(); }
  RDSummaryFieldDefinition* GetSummaryField(size_t) const;  // null past the end
  std::optional<size_t> FindSummaryField(const RDFieldDefinition&) const;
  // False if the value is shown as it is, without being summarized.
  bool IsSummarized(size_t summary) const;
  void SetSummarized(size_t summary, bool);
  void AddSummaryField(RDSummaryFieldDefinition&);
  void ReplaceSummaryField(size_t, RDSummaryFieldDefinition&);  // Only tests call it.
  virtual void RemoveSummaryFieldAt(size_t);
  virtual void ClearSummaryFields();

  // ---- Conditions, also called "On change of" fields. The options are copies.
  size_t GetConditionCount() const final { return conditions_.size(); }
  RDGroupOptions* GetConditionOptions(size_t) const;   // null past the end
  RDFieldDefinition* GetConditionField(size_t) const;  // null past the end
  virtual void AddConditionOptions(const RDGroupOptions&) = 0;
  virtual void ReplaceConditionOptions(size_t, const RDGroupOptions&) = 0;
  virtual void DeleteConditionOptions(size_t) = 0;
  virtual void DeleteAllConditionOptions() { conditions_.clear(); }

  bool RemoveField(const RDFieldDefinition*) override;
  bool IsComplete() const override;
  void GetUsedFields(FieldCollector&, FieldWalk) const override;
  bool CanGatherDataWhileReading() const override { return true; }

 protected:
  using RDValueGridDefinitionBase::RDValueGridDefinitionBase;

  struct Summary {
    FieldReferenceTo<RDSummaryFieldDefinition> field;
    bool summarized = true;
    int16_t wholeLevel = -1;  // See RDGroupValueGridDefinition::GetPercentageLevels.
  };
  std::vector<Summary> summaries_;
  std::vector<std::unique_ptr<RDGroupOptions>> conditions_;
};

}  // namespace vr
