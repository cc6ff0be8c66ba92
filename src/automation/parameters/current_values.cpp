/*
 * Finds, adds, replaces and removes the values that a run takes for a parameter. Reads look in the
 * main report's job. Writes go through changeValues, which for a subreport changes the parameters
 * of its own job first and then those in the main report's. Adding looks for duplicates before the
 * first write, so a refused duplicate changes neither. ValuesOfNewProcedures spans a change made
 * elsewhere: its constructor notes the database values, and Take later writes those that differ or
 * are named.
 */
#include "automation/parameters/current_values.h"

#include <algorithm>

#include "errors.h"
#include "output/print/print_export_job.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/sources/parameters.h"

namespace vr {
namespace {

// `running` has the job, and `report` is the one whose parameters are sought in it. They differ
// when a subreport's values are looked up in its main report. Throws if there are none even after
// filling.
DSDataSourceParameters& parametersIn(RDReportDocument& running, const RDReportDocument& report) {
  PrintExportJob* job = nullptr;
  QMThrowError(running.GetPrintExportJob(job));
  DSReportParameters* all = nullptr;
  QMThrowError(job->GetCurrentParameters(all));
  if (!all->Find(report)) QMThrowError(all->Fill(/*prompt=*/false));  // The subreport has come since.
  DSDataSourceParameters* own = all->Find(report);
  if (!own) QMThrowError(QMSetError(error::parametersNotCreated));
  return *own;
}

// A client may also run a subreport by itself, which then has parameters of its own. New ones begin with the
// main report's, so they come first.
template <class Change>
void changeValues(const RDPromptingVarFieldDefinition& field, Change change) {
  RDReportDocument& report = *field.GetReportDefinition()->GetDocument();
  // For a subreport `change` runs twice, so it must copy what it captures and not move it away. If
  // the second call throws, the first change stays.
  if (report.IsSubreport()) change(parametersIn(report, report));
  change(parametersIn(report.GetMainReport(), report));
}

DSPromptingVarValue& neededValues(DSDataSourceParameters& parameters, RDPromptingVarFieldDefinition& field) {
  if (DSPromptingVarValue* values = parameters.FindPromptingValue(field.GetSequenceNumber())) return *values;
  auto made = std::make_unique<DSPromptingVarValue>(&field);
  // This reference outlives the move below: the parameters take over the pointer, and the object
  // stays where it is.
  DSPromptingVarValue& values = *made;
  parameters.SetValue(std::move(made));
  return values;
}

void refuseSecond(const RDPromptingVarFieldDefinition& field, const DSPromptingVarValue::Range& range) {
  const DSPromptingVarValue* values = FindCurrentValues(field);
  bool exists = false;
  for (size_t i = 0; values && i < values->GetRangeCount(); ++i) exists |= *values->GetRange(i) == range;
  for (size_t i = 0; values && i < values->GetDiscreteCount(); ++i)
    exists |= ValueBytes::Copy(field.GetValueType(), values->GetDiscreteValue(i)) == range.start;
  if (exists) QMThrowError(QMSetError(error::parameterValueExists));
}

}  // namespace

const DSPromptingVarValue* FindCurrentValues(const RDPromptingVarFieldDefinition& field) {
  RDReportDocument& report = *field.GetReportDefinition()->GetDocument();
  return parametersIn(report.GetMainReport(), report).FindPromptingValue(field.GetSequenceNumber());
}

void GiveCurrentValue(RDPromptingVarFieldDefinition& field, const ValueBytes& value, Giving how) {
  // A null goes the way of Replace even under Giving::Add, and so skips the duplicate check.
  const bool replaces = how == Giving::Replace || value.IsNull();
  // A single value is looked up as a range that starts and ends with it: 5 is compared as 5 to 5.
  if (!replaces) refuseSecond(field, {value, value, DSPromptingVarValue::kBothBoundsIncluded});
  changeValues(field, [&](DSDataSourceParameters& parameters) {
    DSPromptingVarValue& values = neededValues(parameters, field);
    replaces ? values.SetSingleValue(value.data()) : values.AddValue(value.data());
  });
}

void AddCurrentRange(RDPromptingVarFieldDefinition& field, const DSPromptingVarValue::Range& range) {
  // A range without any bound value is the null value, which replaces whatever was there.
  if (range.start.IsNull() && range.end.IsNull()) return GiveCurrentValue(field, {}, Giving::Replace);
  refuseSecond(field, range);
  changeValues(field, [&](DSDataSourceParameters& parameters) {
    QMThrowError(neededValues(parameters, field).AddRange(range.start.data(), range.end.data(), range.info));
  });
}

void ClearCurrentValues(const RDPromptingVarFieldDefinition& field) {
  changeValues(field, [&](DSDataSourceParameters& parameters) {
    if (DSPromptingVarValue* values = parameters.FindPromptingValue(field.GetSequenceNumber()))
      values->RemoveAllValues();
  });
}

ValuesOfNewProcedures::ValuesOfNewProcedures(RDReportDefinition& report) : report_(report) {
  for (size_t i = 0; auto* field = report.GetFieldManager().GetParameterField(i); ++i)
    if (field->IsFromDatabase()) before_.emplace_back(field).TakeDatabaseValues();
}

void ValuesOfNewProcedures::Take(const DBParamList& given) const {
  for (size_t i = 0; auto* field = report_.GetFieldManager().GetParameterField(i); ++i) {
    if (!field->IsFromDatabase()) continue;
    DSPromptingVarValue now(field);
    now.TakeDatabaseValues();
    const auto before = std::ranges::find(before_, field, &DSPromptingVarValue::GetField);
    // A database value that went from 5 to 7 is copied. One that is still 5 is skipped unless
    // `given` names it, and so is a parameter that the constructor did not see.
    const bool isChanged = before != before_.end() && !now.IsSameValues(*before);
    if (!isChanged && !std::ranges::count(given, field->GetDatabaseParameterName(), &DBParamDesc::name))
      continue;
    changeValues(*field,
                 [&](DSDataSourceParameters& parameters) { neededValues(parameters, *field).CopyFrom(now); });
  }
}

}  // namespace vr
