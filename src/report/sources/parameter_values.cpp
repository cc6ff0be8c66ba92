/*
 * Works out which value a parameter has in a run and passes it on in the form each taker needs:
 * lists of field values, a ParameterContext, or driver values for the report's database. The first
 * two go through valueInRun, which prefers a given value and otherwise falls back on the one kept
 * for the records. The way to the database leaves ungiven values out instead, so that they do not
 * replace what the database holds.
 */
#include "report/sources/parameter_values.h"

#include "database/definition/database_definition.h"
#include "database/drivers/sql_params.h"
#include "report/definition/formatted_report.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_data_value.h"
#include "report/fields/field_manager.h"
#include "report/sources/data_source_base.h"
#include "report/sources/prompting_value.h"

namespace vr {

// A stored procedure runs with its own value where nobody was asked, so formulas get that too. Null if the
// run has no value. `ofRecords` are the parameters with which the records were read.
static const DSPromptingVarValue* valueInRun(const DSDataSourceParameters& parameters,
                                             const RDPromptingVarFieldDefinition& field,
                                             const DSDataSourceParameters& ofRecords) {
  const DSPromptingVarValue* held = parameters.FindPromptingValue(field.GetSequenceNumber());
  // A value that is held but not given stands for "the database decides", so only a parameter from
  // the database goes on to the fallback. The fallback is looked up in `ofRecords`, because the
  // database may have got another value since the records were read.
  if (!held || held->IsGiven() || !field.IsFromDatabase()) return held;
  return &ofRecords.GetDatabaseValue(*held->GetField());
}

// The view of a group within a group shows the records of the whole report.
static const DSDataSourceBase& sourceOfRecords(const DSDataSourceBase& shown) {
  const DSDataSourceBase* source = &shown;
  while (source->GetAttachedSource()) source = source->GetAttachedSource();
  return *source;
}

// Lists the discrete values first, then start and end of each range, with one flag per range. Two
// discrete values and one range give four values and one flag, so the ranges begin at
// values.size() - 2 * rangeFlags.size(), here 2. The field must be a parameter field, since the
// cast is unchecked. No value counts as success with both lists empty.
ErrorCode DSDataSourceBase::GetParameterValues(RDFieldDefinition& field,
                                               std::vector<Ref<DSDataValue>>& values,
                                               std::vector<uint8_t>& rangeFlags) {
  values.clear();
  rangeFlags.clear();
  const auto& parameter = static_cast<const RDPromptingVarFieldDefinition&>(field);
  const DSPromptingVarValue* held =
      valueInRun(*parameters_, parameter, sourceOfRecords(*this).GetParameters());
  if (!held) return 0;
  const auto add = [&](const void* bytes) {
    values.push_back(makeRef<DSCachedDataValue>(&field, bytes));
  };
  for (size_t i = 0; i < held->GetDiscreteCount(); ++i) add(held->GetDiscreteValue(i));
  for (size_t i = 0; i < held->GetRangeCount(); ++i) {
    const DSPromptingVarValue::Range& range = *held->GetRange(i);
    add(range.start.data());
    add(range.end.data());
    rangeFlags.push_back(range.info);
  }
  return 0;
}

ErrorCode DSDataSourceBase::PromptForParameters() {
  bool changed;
  return HandParametersToDatabase(*this, DatabaseParameters::OfQueries, changed);
}

ParameterContext ParameterContextOf(const DSDataSourceParameters& parameters) {
  return [&parameters](const RDPromptingVarFieldDefinition& field) -> FLRunValue {
    // The same parameters serve as run and as records here, so an ungiven value comes from their
    // own kept database values.
    const DSPromptingVarValue* held = valueInRun(parameters, field, parameters);
    if (!held) return {};
    const auto valueOf = [&](const void* bytes) {
      return bytes ? FLValueOfFieldData(field.GetValueType(), bytes) : FLRunValue();
    };
    // Where a range is open, its flags say so, and any value of the type will do.
    const auto boundOf = [&](const ValueBytes& bound) {
      return bound.IsNull() ? FLDefaultValue(FLTypeOfField(field.GetValueType())) : valueOf(bound.data());
    };
    std::vector<FLRunValue> values;
    for (size_t i = 0; i < held->GetDiscreteCount(); ++i)
      values.push_back(valueOf(held->GetDiscreteValue(i)));
    for (size_t i = 0; i < held->GetRangeCount(); ++i) {
      const DSPromptingVarValue::Range& range = *held->GetRange(i);
      values.push_back(FLMakeRange(boundOf(range.start), boundOf(range.end), range.info));
    }
    // A field that allows several values gets an array even for a single one; any other field gets
    // the first entry, and a discrete value comes before a range.
    if (values.empty()) return {};
    return field.AllowsMultipleValues() ? FLRunValue::Array(values) : values.front();
  };
}

ErrorCode HandParametersToDatabase(const DSDataSourceBase& source, DatabaseParameters which, bool& changed) {
  // Reset first and then only added to, so one parameter that differs is enough: true followed by
  // false stays true. After a failure the parameters before it have already been handed over.
  changed = false;
  const RDReportDefinition& definition = source.GetFormattedReport().GetDefinition();
  for (size_t i = 0; auto* parameter = definition.GetFieldManager().GetParameterField(i); ++i) {
    const bool isWanted = which == DatabaseParameters::All
                              ? parameter->IsFromDatabase()
                              : parameter->settings().parameterType == vrQueryParameter;
    if (!isWanted) continue;
    const DSPromptingVarValue* value =
        source.GetParameters().FindPromptingValue(parameter->GetSequenceNumber());
    if (value && !value->IsGiven()) continue;  // Nobody was asked, so the database keeps its own.
    bool differs = false;
    if (auto e = definition.GetDatabaseDefinition().SetParameterValues(
            parameter->GetDatabaseParameterName(),
            value ? value->BuildDriverValues() : std::vector<PhysDbParamValue>(), differs))
      return e;
    changed |= differs;
  }
  return 0;
}

}  // namespace vr
