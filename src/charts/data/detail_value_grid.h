// Shows the records themselves: its values, for each record, for each value of up to three conditions, or
// over all records. Its summaries belong to no group of the report.
//
//   294 { numbers of summaries and conditions, flags }   summaries   conditions   sorts   sorts   295
//   sorts   319 { places of the summaries }   sort fields   320
#pragma once
#include <array>
#include <span>

#include "charts/data/standard_value_grid.h"
#include "report/definition/sort_field.h"

namespace vr {

class FieldSink;
class RDGroupAreaPair;

class RDDetailValueGridDefinition : public RDStandardValueGridDefinition {
 public:
  static constexpr size_t kMostConditions = 3, kSortedConditions = 2;
  using SortFields = std::vector<std::unique_ptr<RDSortField>>;
  using SortLists = std::array<SortFields, kSortedConditions>;

  explicit RDDetailValueGridDefinition(RDReportDefinition&);
  // The options of the report's own group by that field, if there is one; else new ones, in original order if
  // that is asked for.
  static std::unique_ptr<RDGroupOptions> BuildGroupOptions(RDFieldDefinition&, RDReportDefinition&,
                                                           bool originalOrder);

  ValueGridKind GetKind() const override { return ValueGridKind::Detail; }
  bool IsForEachRecord() const { return forEachRecord_; }
  bool IsForAllRecords() const { return forAllRecords_; }
  bool IsOnChange() const { return !forEachRecord_ && !forAllRecords_; }
  void SetForEachRecord(bool);  // Drops the conditions in any case.
  // What one value for each record has no use for. It comes back as long as its fields are there.
  void PutConditionsAside();
  void TakeConditionsBack();
  void SetForAllRecords(bool forAllRecords) { forAllRecords_ = forAllRecords; }
  // The stored record ended before the flag for all records. The chart then finds out what it should say.
  bool IsOldForm() const { return oldForm_; }

  void AddConditionOptions(const RDGroupOptions&) override;              // Does nothing when there are three.
  void ReplaceConditionOptions(size_t, const RDGroupOptions&) override;  // Does nothing for the third.
  void DeleteConditionOptions(size_t) override;
  void RemoveSummaryFieldAt(size_t) override;
  void ClearSummaryFields() override;
  bool RemoveField(const RDFieldDefinition*) override;

  // How the groups of the first and of the second condition are ordered, and which of them a top N keeps.
  // Each key is one of its summaries.
  const SortFields& GetSortFields(size_t condition) const { return sorts_[condition]; }
  void AddSortField(size_t condition, std::unique_ptr<RDSortField>);

  // What a chart of an older report shows. ResolveAfterLoad makes summaries and a condition of it.
  void SetLegacyFields(std::span<RDFieldDefinition* const> values, RDFieldDefinition* condition);

  bool UsesPrintTimeFields() const override;
  bool HasPercentageSummary() const override;
  bool GathersDataWhileReading() const override { return CanGatherDataWhileReading(); }
  bool CanGatherDataWhileReading() const override;
  void CollectOrderFormulas(FieldCollector&, bool ownOrder) const override;
  void SetSerialId(uint16_t) override;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  ErrorCode ResolveAfterLoad() override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&) override;

 private:
  ErrorCode LoadTSLVBody(QMTSLVStream&) override;
  static std::unique_ptr<RDGroupOptions> ownCopy(const RDGroupOptions&);
  void attach(size_t condition);
  void takeSortsOfGroup(const RDGroupAreaPair*);
  std::vector<RDFieldDefinition*> summaryFields() const;
  ErrorCode transferArchivedRest(FieldSink&);

  bool forEachRecord_ = false, forAllRecords_ = false, oldForm_ = false;
  SortLists sorts_, sortsAside_;
  std::vector<std::unique_ptr<RDGroupOptions>> conditionsAside_;
  // The conditions' fields and formulas are named after it. There is none until the grid has an owner.
  std::optional<uint16_t> firstGroupNumber_;
  std::vector<FieldReference> legacyValues_;
  FieldReference legacyCondition_;
};

}  // namespace vr
