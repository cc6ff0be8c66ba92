// One summary that a level computes: over which field, how, and where its values come from.
#pragma once
#include <optional>

#include "engine/totals/summary.h"
#include "report/fields/summary_field.h"
#include "values/data_value.h"

namespace vr {

enum class SummaryFeed : uint8_t {
  Records,
  TotalledRecords,  // each record is the total of a group, and holds the summary field's own value
  None,             // of percentages, which other summaries give, and of what is supplied or never shown
  Merged,           // from a summary of a deeper level
};

// Describes one summary, and holds its fields. Should one be deleted all the same, it is null here.
class DSSummaryInfo {
 public:
  // The field is a summary field or a running total.
  DSSummaryInfo(RDSummaryFieldDefinitionBase&, StringCompare);

  RDSummaryFieldDefinitionBase* GetSummaryField() const { return summary_.get(); }
  RDFieldDefinition* GetSummarizedField() const { return summarized_.get(); }
  RDFieldDefinition* GetSecondField() const { return second_.get(); }
  RDFieldDefinition* GetValueField() const;  // The field that a record is asked for.
  VRSummaryType GetOperation() const { return operation_; }
  const SummaryKind& GetKind() const { return *kind_; }
  const SummaryMethod& GetMethod() const { return kSummaryMethods[operation_]; }
  uint16_t GetParameter() const { return parameter_; }
  bool IsPercentage() const { return operation_ == vrSTDPercentage; }
  // Whether it includes the groups below its own in a hierarchy.
  bool IsHierarchical() const { return hierarchical_; }
  // Only the first record of each group counts: a chart shows the field's value there, and sums up nothing.
  bool firstRecordOnly = false;

  // ---- Where its values come from; at first, from the records
  SummaryFeed GetFeed() const { return feed_; }
  uint16_t GetSourceLevel() const { return sourceLevel_; }
  uint16_t GetSourceIndex() const { return sourceIndex_; }
  void SetFeed(SummaryFeed);
  void SetSource(const DSSummaryInfo&, uint16_t level, uint16_t index);
  bool CanBeMergedFrom(const DSSummaryInfo& deeper) const;
  bool CanShareListWith(const DSSummaryInfo&) const;

  // ---- Values
  FieldType GetValueType() const { return valueType_; }
  bool IsNumeric() const { return IsNumericType(valueType_); }
  double ToNumber(const void* value) const {
    return valueType_ == FieldType::Number || valueType_ == FieldType::Currency
               ? valueAs<double>(value)
               : DSDataValue::ToDouble(valueType_, value);
  }
  double SecondToNumber(const void* value) const { return DSDataValue::ToDouble(secondType_, value); }
  bool CanKeepValues() const { return valueType_ == FieldType::String || FixedSizeOf(valueType_); }
  int CompareKept(const void* a, const void* b) const;  // Values of a numeric field are kept as numbers.

  // ---- Results
  FieldType GetResultType() const;
  int CompareResults(const SummarySlot&, const SummarySlot&) const;  // A missing result comes first.

 private:
  FieldReferenceTo<RDSummaryFieldDefinitionBase> summary_;
  FieldReference summarized_, second_;
  VRSummaryType operation_;
  const SummaryKind* kind_ = &summaryKindOf(operation_);
  uint16_t parameter_;
  bool hierarchical_;
  FieldType valueType_, secondType_;
  StringCompare text_;
  SummaryFeed feed_ = SummaryFeed::Records;
  uint16_t sourceLevel_ = 0, sourceIndex_ = 0;
};

// The summaries of one level, which all its groups share. It does not change once it has arrays.
class DSSummaryInfoList : public RefCounted {
 public:
  DSSummaryInfo& Add(RDSummaryFieldDefinitionBase& field, StringCompare text) {
    return infos_.emplace_back(field, text);
  }
  uint16_t size() const { return uint16_t(infos_.size()); }
  const DSSummaryInfo& operator[](size_t i) const { return infos_[i]; }
  DSSummaryInfo& operator[](size_t i) { return infos_[i]; }
  std::optional<uint16_t> Find(const RDFieldDefinition* summaryField) const;

 private:
  std::vector<DSSummaryInfo> infos_;
};

}  // namespace vr
