/*
 * Gathers the values of one group into a row of slots, one for each description in the list, and
 * turns them into results. Init or CopyFrom lays out the slots, then AddValue and the merges fill
 * them. Sums, counts and means live in the slot itself, while an operation with a create method
 * gets a DSSummary with its first value. Finish replaces all this by plain results, after which
 * adding and merging have no effect.
 */
#include "engine/totals/summary_array.h"

#include <cmath>

#include "engine/totals/record_field.h"
#include "framework/base/decimal_result.h"
#include "report/fields/field_data_value.h"

namespace vr {
namespace {

// A count that a totalled record holds.
uint32_t countOf(double hundredths) {
  const double count = hundredths / kNumberScale;
  // Fractions are cut off, so 250 hundredths count 2. Negative numbers and NaN fail the test and
  // give 0. Without the upper limit the cast of a larger number would be undefined.
  return count > 0 ? uint32_t(std::min<double>(count, UINT32_MAX)) : 0;
}

// The slot holds a sum and a number of values, no quotient, so that means can be merged: sums of
// 1000 from 2 values and 3000 from 3 give 4000 / 5 = 800, where averaging 500 and 1000 would give
// 750.
void addToMean(SummarySlot& mean, double sum, uint32_t count) {
  mean = {SummarySlot::Mean, mean.summed + count, {.number = mean.number + sum}};
}

// Equal sums of decimal numbers are equal, in whichever order these came.
SummarySlot computed(double result) {
  // A whole number of hundredths needs no correction. Other results may carry a binary rounding
  // error and move to the nearest decimal, or stay as they are if there is none.
  const bool mayMiss = !isWholeHundredths(result);
  return SummarySlot::OfNumber(mayMiss ? nearestDecimal(result, result).value_or(result) : result);
}

SummarySlot copyOfResult(const DSSummaryInfo& info, const void* result, DSTotallerArena& arena) {
  if (!result) return {};
  const FieldType type = info.GetResultType();
  if (info.GetKind().result == SummaryResult::Count) return SummarySlot::OfCount(valueAs<uint32_t>(result));
  if (IsNumericType(type)) return SummarySlot::OfNumber(valueAs<double>(result));
  const std::string_view bytes = bytesOfValue(type, result);
  if (bytes.empty()) return {};
  return SummarySlot::OfBytes(std::memcpy(arena.Allocate(bytes.size()), bytes.data(), bytes.size()));
}

}  // namespace

void DSSummaryArray::Init(const DSSummaryInfoList& infos, DSTotallerArena& arena) {
  infos_ = &infos;
  finished_ = false;
  slots_ = infos.size() ? static_cast<SummarySlot*>(arena.Allocate(infos.size() * sizeof *slots_)) : nullptr;
  for (uint16_t i = 0; i < infos.size(); ++i)
    new (slots_ + i) SummarySlot(infos[i].GetKind().result == SummaryResult::Count ? SummarySlot::OfCount(0)
                                                                                   : SummarySlot{});
}

void DSSummaryArray::CopyFrom(const DSSummaryArray& other, DSTotallerArena& arena) {
  Clear();
  infos_ = other.infos_;
  if (!other.slots_) return;
  Init(*infos_, arena);
  // The slots are fresh here, so merging builds separate live summaries in this arena. Finished
  // results cannot be merged and are copied one by one.
  if (!other.finished_) return Merge(other, arena);
  for (uint16_t i = 0; i < GetSize(); ++i) SetResult(i, other.GetResultBytesAt(i), arena);
}

void DSSummaryArray::CopyResults(const DSSummaryArray& other, DSTotallerArena& arena) {
  Init(*other.infos_, arena);
  for (uint16_t i = 0; i < GetSize(); ++i) {
    // The local slot must outlive the next statement, because data() points into it for numbers
    // and counts.
    const SummarySlot result = other.GetResult(i);
    SetResult(i, result.data(), arena);
  }
}

void DSSummaryArray::TakeFrom(DSSummaryArray& other) {
  infos_ = other.infos_;
  slots_ = other.slots_;
  finished_ = other.finished_;
  other.Clear();
}

RDSummaryFieldDefinitionBase* DSSummaryArray::GetSummaryField(uint16_t index) const {
  return infos_ && index < infos_->size() ? (*infos_)[index].GetSummaryField() : nullptr;
}

ErrorCode DSSummaryArray::FindIndex(const RDFieldDefinition& summaryField, uint16_t& index) const {
  index = infos_ ? infos_->Find(&summaryField).value_or(kNoIndex) : kNoIndex;
  return index == kNoIndex ? QMSetError(error::notSupported) : ErrorCode{};
}

// ---- While it is live

DSSummary& DSSummaryArray::liveSummary(uint16_t index, DSTotallerArena& arena) {
  // Only for operations with a create method: AddValue deals with the others before it comes here,
  // and mergeSlot comes only when the source slot is live. The new pointer replaces the 0 of a
  // distinct count.
  SummarySlot& slot = slots_[index];
  if (slot.state == SummarySlot::Live) return *slot.live;
  const DSSummaryInfo& info = (*infos_)[index];
  slot = {SummarySlot::Live, 0, {.live = info.GetMethod().create(arena, info)}};
  // Only the first of those that can share has a list to share. Until it has one, this summary uses its own.
  for (uint16_t earlier = 0; earlier < index; ++earlier) {
    // With sharing summaries at 1, 3 and 5, those at 3 and 5 both look to 1 alone, so a reader
    // never depends on another reader.
    if (!info.CanShareListWith((*infos_)[earlier])) continue;
    if (slots_[earlier].state == SummarySlot::Live) slot.live->ShareListOf(*slots_[earlier].live);
    break;
  }
  return *slot.live;
}

ErrorCode DSSummaryArray::AddValue(uint16_t index, const void* value, const void* second,
                                   DSTotallerArena& arena) {
  if (!value || !slots_ || finished_) return 0;
  const DSSummaryInfo& info = (*infos_)[index];
  SummarySlot& slot = slots_[index];
  switch (info.GetOperation()) {
    // An Empty slot holds the number 0, so the first value needs no case of its own. A sum of 5
    // and -5 ends as Zero, which is a result, unlike Empty.
    case vrSTSum: slot = SummarySlot::OfNumber(slot.number + info.ToNumber(value)); return 0;
    case vrSTCount:
      // Totalled records bring counts of their own: three with counts 2, 4 and 1 add 7, not 3.
      slot.count += info.GetFeed() == SummaryFeed::TotalledRecords ? countOf(info.ToNumber(value)) : 1;
      return 0;
    case vrSTAverage:
      if (info.IsNumeric()) addToMean(slot, info.ToNumber(value), 1);
      return 0;
    case vrSTDPercentage: return 0;
    default: break;
  }
  const SummaryKind& kind = info.GetKind();
  // Keeps the rule of DSSummary::AddValue that the second value is null only where the operation
  // has no second field.
  if (kind.hasSecondField() && !second) return 0;
  if (slot.state != SummarySlot::Live) {
    if (kind.needsNumbers() && !info.IsNumeric()) return 0;
    if (!info.CanKeepValues()) return QMSetError(error::memoryFull);  // memos and blobs
  }
  liveSummary(index, arena).AddValue(info, value, second, arena);
  return 0;
}

ErrorCode DSSummaryArray::AddRecord(uint16_t index, DSRecordStore& record, bool firstOfGroup,
                                    DSTotallerArena& arena) {
  if (index >= GetSize()) return 0;
  return SummaryFeeder(*infos_, index, nullptr).Feed(*this, record, firstOfGroup, arena);
}

ErrorCode DSSummaryArray::AddRecordForField(const RDFieldDefinition& field, DSRecordStore& record,
                                            bool firstOfGroup, DSTotallerArena& arena) {
  uint16_t index;
  if (auto e = FindIndex(field, index)) return e;
  return AddRecord(index, record, firstOfGroup, arena);
}

ErrorCode DSSummaryArray::AddRecordForIndexes(DSRecordStore& record, std::span<const uint16_t> indexes,
                                              bool firstOfGroup, DSTotallerArena& arena) {
  for (uint16_t index : indexes)
    if (auto e = AddRecord(index, record, firstOfGroup, arena)) return e;
  return 0;
}

void DSSummaryArray::mergeSlot(uint16_t index, const SummarySlot& other, DSTotallerArena& arena) {
  SummarySlot& slot = slots_[index];
  switch (other.state) {
    case SummarySlot::Live: return liveSummary(index, arena).Merge(*other.live, (*infos_)[index], arena);
    case SummarySlot::Zero:
    // Zero is merged like any number, so that a group whose parts sum to 0 gets the result 0
    // instead of none.
    case SummarySlot::Number: slot = SummarySlot::OfNumber(slot.number + other.number); return;
    case SummarySlot::Mean: return addToMean(slot, other.number, other.summed);
    case SummarySlot::Count:  // also a distinct count that has had no value
      // For a distinct count this slot may be Live while the other has had no value. The union
      // then holds a pointer, which must not be touched as a count.
      if (other.count) slot.count += other.count;
      return;
    default: return;
  }
}

void DSSummaryArray::Merge(const DSSummaryArray& other, DSTotallerArena& arena) {
  // Finished arrays are passed over because their state is gone: a finished mean, for example, no
  // longer knows its number of values.
  if (finished_ || other.finished_ || !other.slots_) return;
  for (uint16_t i = 0; i < GetSize(); ++i) mergeSlot(i, other.slots_[i], arena);
}

void DSSummaryArray::Merge(const DSSummaryArray& other, std::span<const uint16_t> indexes,
                           DSTotallerArena& arena) {
  if (finished_ || other.finished_) return;
  for (uint16_t i : indexes) mergeSlot(i, other.slots_[i], arena);
}

void DSSummaryArray::MergeFromSubtotal(const DSSummaryArray& deeper, std::span<const uint16_t> indexes,
                                       DSTotallerArena& arena) {
  if (finished_ || deeper.finished_) return;
  // The index counts in this list, the source index in the deeper one: a summary at 2 with source
  // index 0 takes in slot 0 there.
  for (uint16_t i : indexes) mergeSlot(i, deeper.slots_[(*infos_)[i].GetSourceIndex()], arena);
}

ErrorCode DSSummaryArray::ResetSummary(const RDFieldDefinition& field, DSTotallerArena& arena) {
  uint16_t index;
  if (auto e = FindIndex(field, index); e || !slots_) return e;
  SummarySlot& slot = slots_[index];
  if (slot.state == SummarySlot::Live)
    slot.live->Reset(arena);
  else
    slot = slot.state == SummarySlot::Count ? SummarySlot::OfCount(0) : SummarySlot{};
  return 0;
}

// From the last to the first: the memory of a list serves the next group once all its readers have ended.
void DSSummaryArray::Finish(DSTotallerArena& arena) {
  for (uint16_t i = GetSize(); i--;) {
    // Means are divided and sums corrected now, since GetResultBytesAt later answers the bytes of
    // the slot as they lie.
    if (slots_[i].state == SummarySlot::Mean || slots_[i].state == SummarySlot::Number)
      slots_[i] = GetResult(i);
    if (slots_[i].state != SummarySlot::Live) continue;
    DSSummary& summary = *slots_[i].live;
    // Copy first and reset afterwards, as the bytes may belong to the summary. The slot that
    // GetResult answers lasts until the end of this statement, so data() may point into it.
    slots_[i] = copyOfResult((*infos_)[i], GetResult(i).data(), arena);
    summary.Reset(arena);
  }
  finished_ = true;
}

// ---- Finished results

ErrorCode DSSummaryArray::ComputePercentage(const RDFieldDefinition& percentage, const void* total) {
  uint16_t index;
  if (auto e = FindIndex(percentage, index)) return e;
  const DSSummaryInfo& info = (*infos_)[index];
  const double whole = info.SecondToNumber(total);
  // The part is the result of another summary in this list, found by its field. If that one is a
  // mean or live, it must be finished first, or there is no part.
  const std::optional<uint16_t> share = infos_->Find(info.GetSummarizedField());
  const void* part = share ? GetResultBytesAt(*share) : nullptr;
  // A part of 2500 and a whole of 20000 hundredths give 0.125 * 10000 = 1250, which is 12.50
  // percent. Without a part, or with a whole of 0 or NaN, the slot stays as it was.
  if (part && whole != 0 && !std::isnan(whole))
    slots_[index] = SummarySlot::OfNumber(info.ToNumber(part) / whole * (100 * kNumberScale));
  return 0;
}

void DSSummaryArray::SetResult(uint16_t index, const void* bytes, DSTotallerArena& arena) {
  const DSSummaryInfo& info = (*infos_)[index];
  const bool noCount = !bytes && info.GetKind().result == SummaryResult::Count;
  slots_[index] = noCount ? SummarySlot::OfCount(0) : copyOfResult(info, bytes, arena);
  finished_ = true;
}

ErrorCode DSSummaryArray::GetResultBytes(const RDFieldDefinition& field, const void*& bytes) const {
  uint16_t index;
  const ErrorCode failure = FindIndex(field, index);
  bytes = GetResultBytesAt(index);
  return failure;
}

const void* DSSummaryArray::GetResultBytesAt(uint16_t index) const {
  return index < GetSize() && slots_[index].IsResult() ? slots_[index].data() : nullptr;
}

// ---- At any time

SummarySlot DSSummaryArray::GetResult(uint16_t index) const {
  if (index >= GetSize()) return {};
  const SummarySlot& slot = slots_[index];
  const DSSummaryInfo& info = (*infos_)[index];
  if (slot.state == SummarySlot::Mean) return computed(slot.number / slot.summed);
  // Only the answer is corrected. The slot keeps the raw sum, so corrections do not pile up while
  // values still arrive.
  if (slot.state == SummarySlot::Number && info.GetOperation() == vrSTSum) return computed(slot.number);
  return slot.state == SummarySlot::Live ? slot.live->GetResult(info) : slot;
}

Ref<DSDataValue> DSSummaryArray::GetValueAt(uint16_t index) const {
  const SummarySlot result = GetResult(index);
  if (!result.data()) return nullptr;
  const DSSummaryInfo& info = (*infos_)[index];
  return makeRef<DSCachedDataValue>(info.GetSummaryField(),
                                    ValueBytes::Copy(info.GetResultType(), result.data()));
}

ErrorCode DSSummaryArray::GetValue(const RDFieldDefinition& field, Ref<DSDataValue>& value) const {
  uint16_t index;
  const ErrorCode failure = FindIndex(field, index);
  value = GetValueAt(index);
  return failure;
}

int DSSummaryArray::Compare(const DSSummaryArray& other, const RDFieldDefinition& field) const {
  // One index serves both arrays, so they must have the same list. Without a list or the field
  // they compare as equal.
  const std::optional<uint16_t> index = infos_ ? infos_->Find(&field) : std::nullopt;
  return index ? (*infos_)[*index].CompareResults(GetResult(*index), other.GetResult(*index)) : 0;
}

}  // namespace vr
