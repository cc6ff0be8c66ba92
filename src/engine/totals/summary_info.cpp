/*
 * Describes one summary: which field it reads, where its values come from, when it may take in the
 * state of another summary or share its list, and how values and results are typed and ordered.
 * SetFeed and SetSource change the origin of the values after construction and the value type with
 * it. Comparisons and the result type build on that type, so the origin must be settled before
 * values arrive.
 */
#include "engine/totals/summary_info.h"

#include <cmath>

namespace vr {
namespace {

FieldType typeOf(const RDFieldDefinition* field) {
  return field ? field->GetValueType() : FieldType::Unknown;
}

// What is not a number comes last, so that sorting has a true order.
int compareNumbers(double a, double b) {
  // Both comparisons are false for NaN, so the difference decides: 1 - 0 puts NaN after 5, and two
  // NaNs are equal.
  return a < b ? -1 : a > b ? 1 : std::isnan(a) - std::isnan(b);
}

}  // namespace

// The types are read from summarized_ and second_, so these members must be declared before
// valueType_ and secondType_. An operation without a second field leaves second_ null and its type
// Unknown.
DSSummaryInfo::DSSummaryInfo(RDSummaryFieldDefinitionBase& field, StringCompare text)
    : summary_(nullptr, &field, CountedAs::Hold),
      summarized_(nullptr, field.GetSummarizedField(), CountedAs::Hold),
      second_(nullptr,
              takesSecondField(field.GetSummaryOperation()) ? field.GetSecondarySummarizedField() : nullptr,
              CountedAs::Hold),
      operation_(field.GetSummaryOperation()),
      parameter_(field.GetOperationParameter()),
      hierarchical_(field.GetHierarchicalSummaryType() == vrSummaryAcrossHierarchy),
      valueType_(typeOf(summarized_.get())),
      secondType_(typeOf(second_.get())),
      text_(text) {}

RDFieldDefinition* DSSummaryInfo::GetValueField() const {
  return feed_ == SummaryFeed::TotalledRecords ? summary_.get() : summarized_.get();
}

// ---- Where its values come from

void DSSummaryInfo::SetFeed(SummaryFeed feed) {
  feed_ = feed;
  valueType_ = typeOf(GetValueField());
}

void DSSummaryInfo::SetSource(const DSSummaryInfo& source, uint16_t level, uint16_t index) {
  feed_ = SummaryFeed::Merged;
  // Merged state holds values as the source kept them, so they must be compared in the type of the
  // source.
  valueType_ = source.valueType_;
  sourceLevel_ = level;
  sourceIndex_ = index;
}

bool DSSummaryInfo::CanBeMergedFrom(const DSSummaryInfo& deeper) const {
  // A deeper summary that keeps the 5 largest can serve one that needs 3, but with only 3 kept the
  // fifth largest could be missing.
  const bool keepsOnlyN = operation_ == vrSTDNthLargest || operation_ == vrSTDNthSmallest;
  return deeper.summarized_.get() == summarized_.get() && deeper.operation_ == operation_ &&
         (!GetKind().hasSecondField() || deeper.second_.get() == second_.get()) &&
         (!keepsOnlyN || deeper.parameter_ >= parameter_);
}

// Two summaries share the list of their values if they get the same ones at the same time. Running totals
// never do, since they have conditions of their own.
bool DSSummaryInfo::CanShareListWith(const DSSummaryInfo& other) const {
  auto shares = [](const DSSummaryInfo& info) {
    return info.GetMethod().sharesList && info.summary_ && !info.summary_->IsRunningTotalField();
  };
  // Besides the field, everything that decides which records arrive must agree, or one list would
  // hold values that the other summary never got.
  return shares(*this) && shares(other) && GetValueField() == other.GetValueField() && feed_ == other.feed_ &&
         sourceLevel_ == other.sourceLevel_ && hierarchical_ == other.hierarchical_ &&
         firstRecordOnly == other.firstRecordOnly;
}

// ---- Values and results

int DSSummaryInfo::CompareKept(const void* a, const void* b) const {
  return IsNumeric() ? compareNumbers(valueAs<double>(a), valueAs<double>(b))
                     : ValueOrder::Exact(valueType_, text_)(a, b);
}

FieldType DSSummaryInfo::GetResultType() const {
  const SummaryResult result = GetKind().result;
  if (result == SummaryResult::Count) return FieldType::Int32s;
  if (result == SummaryResult::Value && !IsNumeric()) return valueType_;
  // Currency stays Currency unless the kind answers a Number. Other numeric types become Number.
  return result != SummaryResult::Number && valueType_ == FieldType::Currency ? valueType_
                                                                              : FieldType::Number;
}

// Among minimums that are no numbers, the smaller one counts as the greater result.
int DSSummaryInfo::CompareResults(const SummarySlot& a, const SummarySlot& b) const {
  // A missing result comes before any other, and two missing ones are equal.
  if (!a.data() || !b.data()) return (a.data() != nullptr) - (b.data() != nullptr);
  if (a.state == SummarySlot::Count) return a.count < b.count ? -1 : a.count > b.count;
  if (a.state != SummarySlot::Bytes) return compareNumbers(a.number, b.number);
  // For the minimums "apple" and "pear" the operands are swapped, so "apple" compares as the
  // greater one.
  const int order = operation_ == vrSTMinimum ? CompareKept(b.bytes, a.bytes) : CompareKept(a.bytes, b.bytes);
  return std::clamp(order, -1, 1);
}

std::optional<uint16_t> DSSummaryInfoList::Find(const RDFieldDefinition* summaryField) const {
  for (uint16_t i = 0; summaryField && i < size(); ++i)
    if (infos_[i].GetSummaryField() == summaryField) return i;
  return {};
}

}  // namespace vr
