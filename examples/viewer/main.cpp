// Shows a report:  viewer FILE
#include <cstdio>

#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/ParameterValue.h"
#include "client/ParameterValueInfo.h"
#include "client/ParameterValueInfos.h"
#include "client/ParameterValues.h"
#include "client/Report.h"
#include "viewer/open_report.h"
#include "viewer/viewer_frame.h"

using namespace vr::client;

// What the report proposes for its parameters, so that it shows at once.
static ParameterValueInfos defaultValues(const Report& report) {
  const auto all = ParameterValueInfos::create();
  for (const ParameterFieldDefinition& parameter : report.ParameterFields()) {
    if (!parameter.NeedsCurrentValue() || !parameter.IsDefaultValueSet()) continue;
    const auto value = ParameterValue::create();
    const auto values = ParameterValues::create();
    const auto info = ParameterValueInfo::create();
    value.setStartValue(parameter.DefaultValue());
    values.Add(value);
    info.setParameterName(parameter.ParameterFieldName());
    info.setParameterValues(values);
    all.Add(info);
  }
  return all;
}

int main(int argc, char** argv) try {
  if (argc != 2) {
    fputs("usage: viewer FILE\n", stderr);
    return 2;
  }
  const Report report = openReport(Application::create(), argv[1]);
  ViewerFrame(report.get(), defaultValues(report)).DoModal();
} catch (const std::exception& e) {
  fprintf(stderr, "viewer: %s\n", e.what());
  return 1;
}
