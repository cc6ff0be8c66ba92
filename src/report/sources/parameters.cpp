/*
 * Holds what a run was asked for: a set has one entry per report, and an entry has values, a
 * drill-down and alerts. Copies are deep for values and drill-downs, while alerts are shared.
 * Beside its values an entry keeps those that the database had for the records; KeepDatabaseValues
 * must take them before the database gets others, and ReturnDatabaseValues can then restore them.
 * Comparisons and hashes leave out values that wait for their field to come into use.
 */
#include "report/sources/parameters.h"

#include "database/definition/database_definition.h"
#include "database/drivers/sql_params.h"
#include "formula/variables/value_set.h"
#include "framework/base/text.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_data_value.h"
#include "report/fields/field_manager.h"
#include "report/sources/prompting_value.h"

namespace vr {

// ---- A drill-down

DSDrillDownParameters::DSDrillDownParameters(const DSDrillDownParameters& other)
    : groupLevel(other.groupLevel),
      firstRecord(other.firstRecord),
      recordCount(other.recordCount),
      severalValues(other.severalValues),
      groupPath(other.groupPath),
      conditionField_(this, other.GetConditionField(), CountedAs::Hold),
      secondField_(this, other.GetSecondField(), CountedAs::Hold),
      conditionValue_(other.conditionValue_),
      secondValue_(other.secondValue_) {}

// The bytes are copied in the layout of the field's type. Without a field they are ignored and the
// value becomes null.
void DSDrillDownParameters::SetCondition(RDFieldDefinition* field, const void* bytes) {
  conditionValue_ = field ? DSFieldDataValue::CopyBytes(bytes, *field) : ValueBytes();
  conditionField_.Set(field);
}

void DSDrillDownParameters::SetSecond(RDFieldDefinition* field, const void* bytes) {
  secondValue_ = field ? DSFieldDataValue::CopyBytes(bytes, *field) : ValueBytes();
  secondField_.Set(field);
}

bool DSDrillDownParameters::IsEqual(const QMObject* object) const {
  auto* other = dynamic_cast<const DSDrillDownParameters*>(object);
  return other && other->groupPath == groupPath;
}

// Needed where both paths are empty and IsEqual would match any two drill-downs; the place of the
// records then tells them apart. The condition fields and their values are not compared.
bool DSDrillDownParameters::IsSamePath(const DSDrillDownParameters& other) const {
  return groupLevel == other.groupLevel && recordCount == other.recordCount &&
         firstRecord == other.firstRecord && severalValues == other.severalValues && IsEqual(&other);
}

void DSDrillDownParameters::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (hint != HintDeleted && hint != HintValueTypeChanged) return;
  // The bytes can only be read with the type of their field, so they go when the field does or
  // when its type changes. Both tests run, as one field may serve in both roles.
  if (conditionField_.Is(source)) conditionValue_ = {};
  if (secondField_.Is(source)) secondValue_ = {};
  // Nothing tells the group any more, so it has no records.
  firstRecord = -1;
  // Zero and not the initial -1, which would mean that the count is not known.
  recordCount = 0;
}

// ---- One report's

DSDataSourceParameters::DSDataSourceParameters(RDReportDocument* report,
                                               std::unique_ptr<DSDrillDownParameters> drillDown)
    : report_(report) {
  SetDrillDownParameters(std::move(drillDown));
}

// The kept database values are not copied. A copy takes what the database has when it is first
// asked, unless TakeDatabaseValuesOf gives it the former ones.
DSDataSourceParameters::DSDataSourceParameters(const DSDataSourceParameters& other)
    : report_(other.report_),
      drillDown_(other.drillDown_ ? std::make_unique<DSDrillDownParameters>(*other.drillDown_) : nullptr),
      path_(other.path_),
      alerts_(other.alerts_),
      alertAdded_(other.alertAdded_) {
  for (auto& value : other.values_) values_.push_back(std::make_unique<DSPromptingVarValue>(*value));
}

// Defined here because the header only declares DSPromptingVarValue, and destroying the values
// needs the whole type.
DSDataSourceParameters::~DSDataSourceParameters() = default;

void DSDataSourceParameters::SetDrillDownParameters(std::unique_ptr<DSDrillDownParameters> drillDown) {
  drillDown_ = std::move(drillDown);
  // The path is a copy, so a later change to the drill-down's own groupPath does not reach it.
  path_ = drillDown_ ? drillDown_->groupPath : GroupPath();
}

DSPromptingVarValue* DSDataSourceParameters::FindPromptingValue(uint16_t parameter) const {
  for (auto& value : values_)
    if (value->RefersTo(&parameter)) return value.get();
  return nullptr;
}

const void* DSDataSourceParameters::GetFirstValueOf(uint16_t parameter) const {
  const DSPromptingVarValue* value = FindPromptingValue(parameter);
  return value ? value->GetDiscreteValue(0) : nullptr;
}

// The first request for a field fixes its value: it is read from the database and kept, though the
// method is const. Later requests get the same one even if the database has changed. The reference
// survives further additions, since each value has its own allocation, but ends when the kept
// values are cleared or replaced.
const DSPromptingVarValue& DSDataSourceParameters::GetDatabaseValue(
    RDPromptingVarFieldDefinition& field) const {
  for (auto& value : databaseValues_)
    if (value->GetField() == &field) return *value;
  auto value = std::make_unique<DSPromptingVarValue>(&field);
  value->TakeDatabaseValues();
  return *databaseValues_.emplace_back(std::move(value));
}

void DSDataSourceParameters::KeepDatabaseValues() {
  // Without this, GetDatabaseValue would find the old values and not read the database again.
  databaseValues_.clear();
  const RDReportDefinition* definition = report_ ? report_->GetReportDefinition() : nullptr;
  if (!definition) return;
  for (size_t i = 0; auto* parameter = definition->GetFieldManager().GetParameterField(i); ++i)
    if (parameter->IsFromDatabase()) static_cast<void>(GetDatabaseValue(*parameter));
}

ErrorCode DSDataSourceParameters::ReturnDatabaseValues() const {
  for (auto& kept : databaseValues_) {
    const RDPromptingVarFieldDefinition* field = kept->GetField();
    const DSPromptingVarValue* value = field ? FindPromptingValue(field->GetSequenceNumber()) : nullptr;
    // Parameters that the run does not hold are passed over, and so are those for which neither
    // the run nor the database had a value.
    if (!value || !(value->IsGiven() || kept->IsGiven())) continue;
    // A given value wins over the kept one: with 5 given and 3 kept the database gets 5, and with
    // nothing given it gets 3.
    const DSPromptingVarValue& ofRecords = value->IsGiven() ? *value : *kept;
    bool changed;
    if (auto e = field->GetReportDefinition()->GetDatabaseDefinition().SetParameterValues(
            field->GetDatabaseParameterName(), ofRecords.BuildDriverValues(), changed))
      return e;
  }
  return 0;
}

DSDataSourceParameters DSDataSourceParameters::WithDatabaseValuesOf(
    const DSDataSourceParameters& records) const {
  DSDataSourceParameters result(*this);
  for (auto& kept : records.databaseValues_) {
    RDPromptingVarFieldDefinition* field = kept->GetField();
    DSPromptingVarValue* value = field ? result.FindPromptingValue(field->GetSequenceNumber()) : nullptr;
    if (!value || value->IsGiven() || !kept->IsGiven()) continue;
    // Read directly and not through GetDatabaseValue, which might answer with a kept value. If 3
    // was kept and the database now has 7, the result gets 3 as given; if it still has 3, the
    // value stays ungiven.
    DSPromptingVarValue now(field);
    now.TakeDatabaseValues();
    if (!now.IsSameValues(*kept)) value->CopyFrom(*kept);
  }
  return result;
}

void DSDataSourceParameters::TakeDatabaseValuesOf(DSDataSourceParameters& former) {
  databaseValues_ = std::move(former.databaseValues_);
}

void DSDataSourceParameters::SetValue(std::unique_ptr<DSPromptingVarValue> value) {
  // Values whose field is gone are dropped too. The new value must be added afterwards, or it
  // would match the test and be erased itself.
  std::erase_if(values_,
                [&](auto& held) { return !held->GetField() || held->GetField() == value->GetField(); });
  values_.push_back(std::move(value));
}

RDReportAlert* DSDataSourceParameters::FindAlert(std::string_view name) const {
  for (const Ref<RDReportAlert>& alert : alerts_)
    if (equalInAnyCase(alert->GetName(), name)) return alert.get();
  return nullptr;
}

void DSDataSourceParameters::AddAlert(RDReportAlert& alert) {
  // Names are compared without regard to case, so "Late" and "LATE" leave one alert. The flag is
  // set either way.
  if (!FindAlert(alert.GetName())) alerts_.emplace_back(&alert);
  alertAdded_ = true;
}

void DSDataSourceParameters::ReleaseAlerts() {
  alerts_.clear();
  alertAdded_ = false;
}

bool DSDataSourceParameters::IsEqual(const QMObject* object) const {
  auto* other = dynamic_cast<const DSDataSourceParameters*>(object);
  return other && IsEqual(*other, {});
}

static size_t countUsed(const DSDataSourceParameters::Values& values) {
  return size_t(std::ranges::count_if(values, [](auto& value) { return !value->waitsForUse; }));
}

bool DSDataSourceParameters::IsEqual(const DSDataSourceParameters& other, ParameterComparing how) const {
  if (&other == this) return true;
  if (other.report_ != report_ || countUsed(other.values_) != countUsed(values_)) return false;
  // One direction is enough: the numbers of used values are equal and each field has at most one,
  // so when every value here has its match, `other` has none left over. A value that lost its
  // field matches nothing.
  const auto hasSame = [&](auto& value) {
    if (value->waitsForUse) return true;
    const RDPromptingVarFieldDefinition* field = value->GetField();
    const DSPromptingVarValue* same = field ? other.FindPromptingValue(field->GetSequenceNumber()) : nullptr;
    return same && !same->waitsForUse && value->IsSameValues(*same);
  };
  if (!std::ranges::all_of(values_, hasSame)) return false;

  // When no drill-down is expected, this one's own is disregarded and `other` must have none.
  const DSDrillDownParameters* wanted = how.noDrillDownExpected ? nullptr : drillDown_.get();
  if (bool(wanted) != bool(other.drillDown_)) return false;
  if (wanted &&
      !(path_.count ? wanted->IsEqual(other.drillDown_.get()) : wanted->IsSamePath(*other.drillDown_)))
    return false;

  if (how.noAlertsExpected) return !other.HasAlerts();
  // Alerts count as the same by name, not by object.
  return alertAdded_ == other.alertAdded_ && alerts_.size() == other.alerts_.size() &&
         std::ranges::all_of(other.alerts_, [&](auto& alert) { return FindAlert(alert->GetName()); });
}

// The order of the values does not matter.
size_t DSDataSourceParameters::GetHashOfValues() const {
  // Leaves out waiting values just as IsEqual does, or equal parameters could differ in their
  // hash. Drill-down and alerts are not part of it, so equal hashes do not prove equality.
  size_t hash = countUsed(values_);
  for (auto& value : values_)
    if (!value->waitsForUse) hash += value->GetHash();
  return hash;
}

// ---- The parameters of a tree

// A page that is formatted again makes a new set of the same values.
static bool haveSameValues(const FLVariableValueSet* one, const FLVariableValueSet* other) {
  return one == other || (one && other && one->HasSameValues(*other));
}

// Serials are 16 bits wide and wrap from 65535 to 0, so they repeat after 65536 sets.
DSReportParameters::DSReportParameters(RDReportDocument* report) : report_(report), serial_(nextSerial_++) {}

// The copy gets a serial of its own and is in no document's list. The shared variables are the
// same object, not a copy.
DSReportParameters::DSReportParameters(const DSReportParameters& other) : DSReportParameters(other.report_) {
  for (auto& entry : other.entries_) AddCopy(*entry);
  sharedAtStart = other.sharedAtStart;
}

DSReportParameters::~DSReportParameters() {
  NotifyDependents(HintDeleted);
  if (listedIn_) listedIn_->RemoveParameterSet(*this);
}

ErrorCode DSReportParameters::Create(RDReportDocument& report, Ref<DSReportParameters>& result, bool prompt) {
  result = nullptr;
  auto made = makeRef<DSReportParameters>(&report);
  // A cancelled prompt is an error here as well, so the new set is dropped and `result` stays
  // null. Without a prompt the call can succeed with values still missing.
  if (auto e = made->Fill(prompt)) return e;
  result = std::move(made);
  return 0;
}

DSDataSourceParameters* DSReportParameters::Find(const RDReportDocument& report) const {
  for (auto& entry : entries_)
    if (entry->RefersTo(&report)) return entry.get();
  return nullptr;
}

void DSReportParameters::AddCopy(const DSDataSourceParameters& parameters) {
  // Copied before the erasing, because `parameters` may be the very entry that is about to be
  // replaced.
  auto copy = std::make_unique<DSDataSourceParameters>(parameters);
  std::erase_if(entries_, [&](auto& entry) { return entry->RefersTo(copy->report_); });
  entries_.push_back(std::move(copy));
}

void DSReportParameters::Remove(const RDReportDocument& report) {
  std::erase_if(entries_, [&](auto& entry) { return entry->RefersTo(&report); });
}

bool DSReportParameters::AnyHasAlerts() const {
  return std::ranges::any_of(entries_, &DSDataSourceParameters::HasAlerts);
}

// Serials are not compared, so a set and its copy can be equal. The order of the entries does not
// matter, and a report that `other` lacks gives a null entry, which IsEqual answers with false.
bool DSReportParameters::IsEqual(const QMObject* object) const {
  auto* other = dynamic_cast<const DSReportParameters*>(object);
  return other && other->optionWord == optionWord && other->report_ == report_ &&
         other->entries_.size() == entries_.size() &&
         std::ranges::all_of(
             entries_,
             [&](auto& entry) { return entry->report_ && entry->IsEqual(other->Find(*entry->report_)); }) &&
         haveSameValues(sharedAtStart.get(), other->sharedAtStart.get());
}

}  // namespace vr
