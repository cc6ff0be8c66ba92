#include "report/sources/prompting_value.h"

#include "database/definition/database_definition.h"
#include "database/drivers/sql_params.h"
#include "report/definition/report_definition.h"
#include "report/hints.h"

namespace vr {
namespace {

std::string driverBytesOf(const ValueBytes& value) {
  return value.IsNull() ? std::string() : std::string(static_cast<const char*>(value.data()), value.size());
}

}  // namespace

DSPromptingVarValue::DSPromptingVarValue(RDPromptingVarFieldDefinition* field) {
  SetField(field);
}

DSPromptingVarValue::DSPromptingVarValue(RDPromptingVarFieldDefinition& field, const void* raw)
    : DSPromptingVarValue(&field) {
  SetSingleValue(raw);
}

DSPromptingVarValue::DSPromptingVarValue(const DSPromptingVarValue& other)
    : QMAssociationItem(other), waitsForUse(other.waitsForUse) {
  CopyFrom(other);
}

void DSPromptingVarValue::CopyFrom(const DSPromptingVarValue& other) {
  field_.Set(other.GetField());
  values_ = other.values_;
  rangeKind_ = other.rangeKind_;
  valuesSet_ = other.valuesSet_;
}

void DSPromptingVarValue::SetField(RDPromptingVarFieldDefinition* field) {
  const bool takesRanges = field && field->AllowsRangeValues();
  if (takesRanges != rangeKind_) RemoveAllValues();
  field_.Set(field);
  rangeKind_ = takesRanges;
}

bool DSPromptingVarValue::RefersTo(const void* fieldId) const {
  return field_ && field_->GetSequenceNumber() == valueAs<uint16_t>(fieldId);
}

// ---- Giving values

ValueBytes DSPromptingVarValue::copyOf(const void* raw) const {
  return field_ ? ValueBytes::Copy(field_->GetValueType(), raw) : ValueBytes();
}

void DSPromptingVarValue::add(Range range) {
  if (!field_) return;
  if (!field_->AllowsMultipleValues()) values_.clear();
  valuesSet_ = true;
  keep(std::move(range));
}

// Formulas ask the flags whether there is a bound. Two null ones are a range only where the flags say so, and
// else no value.
void DSPromptingVarValue::keep(Range range) {
  constexpr uint8_t kOpen = vrRangeNoLowerBound | vrRangeNoUpperBound;
  if (range.start.IsNull() && range.end.IsNull() && (range.info & kOpen) != kOpen) return;
  if (range.start.IsNull()) range.info = (range.info & ~vrRangeIncludeLowerBound) | vrRangeNoLowerBound;
  if (range.end.IsNull()) range.info = (range.info & ~vrRangeIncludeUpperBound) | vrRangeNoUpperBound;
  values_.push_back(std::move(range));
}

void DSPromptingVarValue::SetSingleValue(const void* raw) {
  const ValueBytes value = copyOf(raw);  // It may be one of those that go.
  RemoveAllValues();
  AddValue(value.data());
}

void DSPromptingVarValue::AddValue(const void* raw) {
  add({copyOf(raw), copyOf(raw), kBothBoundsIncluded});
}

ErrorCode DSPromptingVarValue::AddRange(const void* start, const void* end, uint8_t rangeInfo) {
  if (!rangeKind_) return QMSetError(error::notSupported);
  add({copyOf(start), copyOf(end), rangeInfo});
  return 0;
}

void DSPromptingVarValue::RemoveAllValues() {
  values_.clear();
  valuesSet_ = false;
}

// ---- What it holds

const void* DSPromptingVarValue::GetDiscreteValue(size_t index) const {
  return index < GetDiscreteCount() ? values_[index].start.data() : nullptr;
}

const DSPromptingVarValue::Range* DSPromptingVarValue::GetRange(size_t index) const {
  return index < GetRangeCount() ? &values_[index] : nullptr;
}

bool DSPromptingVarValue::IsSameValues(const DSPromptingVarValue& other) const {
  return rangeKind_ == other.rangeKind_ && values_ == other.values_;
}

size_t DSPromptingVarValue::GetHash() const {
  const auto hashOf = [](const ValueBytes& value) {
    return std::hash<std::string_view>()({static_cast<const char*>(value.data()), value.size()});
  };
  size_t hash = rangeKind_;
  for (const auto& [start, end, info] : values_) hash = (hash * 31 + hashOf(start)) * 31 + hashOf(end) + info;
  return hash;
}

bool DSPromptingVarValue::IsNullValue() const {
  return field_ && field_->settings().nullAllowed && values_.empty() && valuesSet_;
}

bool DSPromptingVarValue::IsComplete(bool valueRequired) const {
  if (!field_ || !field_->IsUsed()) return false;
  if (valueRequired && values_.empty() && !IsNullValue()) return false;
  return field_->AllowsRangeValues() == rangeKind_;
}

// ---- The exchange with the database

std::vector<PhysDbParamValue> DSPromptingVarValue::BuildDriverValues() const {
  std::vector<PhysDbParamValue> list;
  for (const auto& [start, end, info] : values_) {
    if (info == kBothBoundsIncluded && start == end)
      list.push_back({.value = driverBytesOf(start)});
    else
      list.push_back(
          {.value = driverBytesOf(start), .end = driverBytesOf(end), .isRange = true, .inclusion = info});
  }
  return list;
}

void DSPromptingVarValue::SetFromDriverValues(std::span<const PhysDbParamValue> list) {
  RemoveAllValues();
  if (!field_) return;
  const auto boundOf = [&](const std::string& bytes) {
    const bool isWhole = !bytes.empty() && bytes.size() >= FixedSizeOf(field_->GetValueType());
    return copyOf(isWhole ? bytes.c_str() : nullptr);
  };
  for (const PhysDbParamValue& given : list) {
    Range range{boundOf(given.value), boundOf(given.end), given.inclusion};
    if (!rangeKind_ || !given.isRange) range = {range.start, range.start, kBothBoundsIncluded};
    keep(std::move(range));
  }
  valuesSet_ = !values_.empty();
}

void DSPromptingVarValue::TakeDatabaseValues() {
  const RDReportDefinition* report = field_ ? field_->GetReportDefinition() : nullptr;
  if (!report) return;
  const auto current = report->GetDatabaseDefinition().GetParameterValues(field_->GetDatabaseParameterName());
  if (!current) return;
  SetFromDriverValues(*current);
  valuesSet_ |= field_->settings().nullAllowed;
}

void DSPromptingVarValue::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (!field_.Is(source)) return;
  if (hint != HintDeleted && hint != HintValueTypeChanged && hint != HintParameterOptionsChanged) return;
  SetField(nullptr);
  RemoveAllValues();
}

}  // namespace vr
