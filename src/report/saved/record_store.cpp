/*
 * Holds the current record and hands out field values, cached under the index that the data source
 * gives each field. GetValue first has the source describe the field, then tries the cache, and
 * only then turns to the record's bytes, a memo or a computation. A cached value belongs either to
 * the record alone (kNoLevel), until BeginRecord, or to a group level, until a start or end level
 * at or above it in the grouping is set. Values put in from outside are marked as stored and
 * travel through SaveCopy and RestoreCopy.
 */
#include "report/saved/record_store.h"

#include "framework/base/text.h"
#include "report/definition/record_copy.h"
#include "report/fields/field_data_value.h"
#include "report/fields/field_definition.h"
#include "report/fields/running_totals.h"
#include "report/saved/data_store.h"
#include "report/sources/data_source_base.h"

namespace vr {

// ---- Memo values

DSMemoValueBuffer::DSMemoValueBuffer(FieldType type, std::shared_ptr<DataStore> store, uint64_t position,
                                     uint32_t length)
    : type(type), store_(std::move(store)), position_(position), length_(length) {}

void DSMemoValueBuffer::set(ValueBytes bytes) {
  bytes_ = std::move(bytes);
  length_ = uint32_t(bytes_.size());
  // Without a store the bytes are the only copy, so Free leaves them alone.
  store_ = nullptr;
}

ErrorCode DSMemoValueBuffer::Load() {
  if (!bytes_.IsNull() || !length_ || !store_) return 0;
  return guarded([&]() -> ErrorCode {
    // Read into a separate buffer, so that after a failure bytes_ is still null and the next Load
    // tries again.
    RecordBytes read(length_);
    if (auto e = store_->readAt(position_, read)) return e;
    bytes_ = {read.data(), read.size()};
    return 0;
  });
}

void DSMemoValueBuffer::Free() {
  // Only what the store can supply again is dropped.
  if (store_) bytes_ = {};
}

// ---- Record objects

DSRecordStore::DSRecordStore(DSDataSourceBase* source, bool takeUse) {
  AttachDataSource(source, takeUse);
}

DSRecordStore::~DSRecordStore() = default;

void DSRecordStore::AttachDataSource(DSDataSourceBase* source, bool takeUse) {
  if (source == GetDataSource() && takeUse == bool(use_)) return;
  // The cache is indexed by the source's own numbering, which means nothing to another source. A
  // mere change in how the same source is held keeps the values.
  if (source != GetDataSource()) ClearValues();
  // At most one of source_ and use_ is set, and GetDataSource looks at use_ first.
  source_ = takeUse ? nullptr : source;
  use_ = takeUse ? std::make_unique<DataSourceUse>(source) : nullptr;
}

DSDataSourceBase* DSRecordStore::GetDataSource() const {
  return use_ ? use_->get() : source_;
}

void DSRecordStore::SetSequenceNumber(uint32_t sequence) {
  // The number takes the last four bytes of the record; a shorter record is left unchanged.
  if (record.size() >= sizeof sequence)
    std::memcpy(&record[record.size() - sizeof sequence], &sequence, sizeof sequence);
}

void DSRecordStore::SetStartLevel(uint16_t level) {
  forgetGroupsFrom(startLevel_ = level);
}

void DSRecordStore::SetEndLevel(uint16_t level) {
  forgetGroupsFrom(endLevel_ = level);
}

void DSRecordStore::forgetGroupsFrom(uint16_t level) {
  // Level 2 drops the values of levels 2, 3 and deeper, and keeps 0 and 1. Values of the single
  // record are left to BeginRecord.
  for (Cached& entry : values_)
    if (entry.level != kNoLevel && entry.level >= level) entry = {};
}

void DSRecordStore::BeginRecord() {
  for (Cached& entry : values_)
    if (entry.level == kNoLevel) entry = {};
}

void DSRecordStore::ClearValues() {
  values_.clear();
}

void DSRecordStore::LoadFrom(const DSRecordStore& before) {
  // When a group starts at level 2, only values of levels 0 and 1 are carried over. When none
  // starts, the limit is kNoLevel, which still keeps out the values of the previous record alone.
  const uint16_t firstNewLevel = startsGroup ? startLevel_ : kNoLevel;
  for (size_t i = 0; i < before.values_.size(); ++i)
    if (before.values_[i].level < firstNewLevel) cached(uint16_t(i)) = before.values_[i];
}

void DSRecordStore::Reset() {
  // The bytes in `record` and `formulas` stay; only SetEndOfData clears those too.
  ClearValues();
  memos.clear();
  number = kNoRecord;
  storedPosition = startLevel_ = endLevel_ = 0;
  endOfData = startsGroup = endsGroup = skipped = false;
  skipLevel = kNoLevel;
}

void DSRecordStore::SetEndOfData(uint32_t asked) {
  // Has to come first, since it resets both `number` and `endOfData`.
  Reset();
  number = asked;
  endOfData = true;
  record.clear();
  formulas.clear();
}

void DSRecordStore::ForgetValue(uint16_t index) {
  if (index < values_.size()) values_[index] = {};
}

Ref<RecordCopy> DSRecordStore::SaveCopy() const {
  auto copy = makeRef<RecordCopy>();
  // Values without the mark are left out of the copy; GetValue can obtain them anew.
  for (size_t i = 0; i < values_.size(); ++i)
    if (values_[i].stored) copy->values.push_back({uint16_t(i), values_[i].level, values_[i].value});
  return copy;
}

void DSRecordStore::RestoreCopy(const RecordCopy& copy) {
  // Values of the record alone must go first, or those absent from the copy would survive. Group
  // values stay unless the copy replaces them.
  BeginRecord();
  for (const auto& [index, level, value] : copy.values) cached(index) = {true, level, value, true};
}

// ---- Values

DSRecordStore::Cached& DSRecordStore::cached(uint16_t index) {
  // Growing the vector invalidates references to its entries, so none may be held across a call
  // that can reach this one.
  if (index >= values_.size()) values_.resize(index + 1u);
  return values_[index];
}

ErrorCode DSRecordStore::describe(const RDFieldDefinition& field, ValueDescription& description) const {
  DSDataSourceBase* source = GetDataSource();
  return source ? source->DescribeValue(field, description) : QMSetError(error::notSupported);
}

std::byte* DSRecordStore::recordWith(const FieldPlace& place) {
  RecordBytes& bytes = place.inFormulaRecord ? formulas : record;
  // A type without a fixed size needs a length, because the writers of text below use place.length
  // - 1.
  const bool hasRoom = FixedSizeOf(place.type) || place.length;
  return hasRoom && place.fits(bytes.size()) ? bytes.data() : nullptr;
}

ErrorCode DSRecordStore::GetValue(RDFieldDefinition& field, Ref<DSDataValue>& value) {
  value = nullptr;
  ValueDescription description;
  if (auto e = describe(field, description)) return e;
  // `known` is kept apart from the value, since null is a valid answer and is cached like any
  // other.
  if (const Cached& entry = cached(description.index); entry.known) {
    value = entry.value;
    return 0;
  }
  ErrorCode failure;
  switch (description.origin) {
    case ValueDescription::Origin::Record: value = takeFromRecord(field, description.place); break;
    case ValueDescription::Origin::Memo: failure = takeMemo(field, description.memoIndex, value); break;
    case ValueDescription::Origin::Computed:
      failure = GetDataSource()->ComputeValue(field, *this, value);
      break;
  }
  // The entry is looked up again because ComputeValue receives this object and may have enlarged
  // the cache. A failure is not cached, so the next call tries again.
  if (!failure) cached(description.index) = {true, description.level, value};
  return failure;
}

Ref<DSDataValue> DSRecordStore::takeFromRecord(RDFieldDefinition& field, const FieldPlace& place) {
  std::byte* bytes = recordWith(place);
  if (!bytes) return nullptr;
  std::byte* value = bytes + place.offset;
  if (!place.isPresent(bytes)) {
    // The default is written into the record itself and marked as present, so later reads of these
    // bytes find it too. Types without a fixed size get one byte, enough for an empty text.
    const void* standIn = GetDataSource()->ConvertsNullToDefault() ? defaultValueOf(place.type) : nullptr;
    if (!standIn) return nullptr;
    std::memcpy(value, standIn, std::max<size_t>(FixedSizeOf(place.type), 1));
    place.setPresent(bytes, true);
  }
  if (IsStringOrMemoType(place.type)) value[place.length - 1] = {};  // it may come from a file
  return makeRef<DSFieldDataValue>(&field, value);
}

ErrorCode DSRecordStore::takeMemo(RDFieldDefinition& field, uint16_t index, Ref<DSDataValue>& value) {
  // A missing or empty memo is no error: the value stays null and is cached as such.
  if (index >= memos.size() || !memos[index].GetLength()) return 0;
  DSMemoValueBuffer& memo = memos[index];
  if (auto e = memo.Load()) return e;
  auto loaded = makeRef<DSSpilledDataValue>(&field, nullptr, memo.GetLength(), 0);
  loaded->SetLoaded(ValueBytes::OfText(memo.GetBlock()));
  value = std::move(loaded);
  return 0;
}

ErrorCode DSRecordStore::SetFieldText(RDFieldDefinition& field, const void* bytes) {
  ValueDescription description;
  if (auto e = describe(field, description)) return e;
  SetFieldText(field, description, bytes);
  return 0;
}

void DSRecordStore::SetFieldText(RDFieldDefinition& field, const ValueDescription& description,
                                 const void* bytes) {
  // Values with no place in the record live in the cache alone. The last `true` marks them as
  // stored, so that SaveCopy includes them; null bytes make a known null.
  if (description.origin != ValueDescription::Origin::Record) {
    auto value = bytes ? makeRef<DSCachedDataValue>(&field, bytes) : nullptr;
    cached(description.index) = {true, description.level, std::move(value), true};
    return;
  }
  const FieldPlace& place = description.place;
  if (std::byte* target = recordWith(place)) {
    // For null only the presence changes, and the old bytes stay behind it.
    place.setPresent(target, bytes != nullptr);
    target += place.offset;
    if (bytes && IsStringOrMemoType(place.type)) {
      // One byte is kept for the closing 0: with length 5, "abcdef" keeps at most four bytes. The
      // rest of the field is zeroed, so nothing of a longer old text remains.
      const std::string_view text = cutText(valueText(bytes), place.length - 1u);
      // memmove allows `bytes` to point into this same record.
      std::memmove(target, bytes, text.size());
      std::memset(target + text.size(), 0, place.length - text.size());
    } else if (bytes) {
      std::memmove(target, bytes, FixedSizeOf(place.type) ? FixedSizeOf(place.type) : place.length);
    }
  }
  // The cached value is out of date now; the next GetValue takes the new bytes from the record.
  cached(description.index) = {};
}

// Bypasses the cache: each call goes to otherValues or to the running totals.
ErrorCode DSTotallerRecord::GetValue(RDFieldDefinition& field, Ref<DSDataValue>& value) {
  value = nullptr;
  if (!field.IsRunningTotalField())
    return otherValues ? otherValues(field, value) : QMSetError(error::notImplemented);
  auto* total = dynamic_cast<const RunningTotal*>(&field);
  // A field that calls itself a running total but is no RunningTotal object gets the same answer
  // as missing totals.
  if (!runningTotals || !total) return QMSetError(error::notImplemented);
  DSDataValue* found = nullptr;
  if (auto e = runningTotals->Lookup(*total, found)) return e;
  value = Ref<DSDataValue>(found);
  return 0;
}

}  // namespace vr
