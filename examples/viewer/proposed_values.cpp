/*
 * Walks the report's parameters and wraps the single default of each that still needs a value, as
 * a value in a list under the parameter's name. The result holds all of them or none.
 */
#include "viewer/proposed_values.h"

#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/ParameterValue.h"
#include "client/ParameterValueInfo.h"
#include "client/ParameterValues.h"

using namespace vr;

client::ParameterValueInfos proposedValues(const client::Report& report) {
  const auto all = client::ParameterValueInfos::create();
  for (const client::ParameterFieldDefinition& parameter : report.ParameterFields()) {
    // A parameter that needs no value is skipped before its defaults are counted, so it cannot
    // empty the result.
    if (!parameter.NeedsCurrentValue()) continue;
    if (parameter.NumberOfDefaultValues() != 1) return client::ParameterValueInfos::create();
    const auto value = client::ParameterValue::create();
    const auto values = client::ParameterValues::create();
    const auto info = client::ParameterValueInfo::create();
    value.setStartValue(parameter.DefaultValue());
    values.Add(value);
    info.setParameterName(parameter.ParameterFieldName());
    info.setParameterValues(values);
    all.Add(info);
  }
  return all;
}
