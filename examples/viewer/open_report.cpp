/*
 * Opens reports with failures that name the file, and builds parameter values for a run without
 * questions. A failure of openReport goes through failureOfFile, which keeps its status and puts
 * the file's name before the text from reasonOf. proposedValues takes no part in that: it reads a
 * report that is already open and fills a collection of its own.
 */
#include "viewer/open_report.h"

#include <filesystem>

#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/ParameterValue.h"
#include "client/ParameterValueInfo.h"
#include "client/ParameterValues.h"

using namespace vr;

// Its own words for a file that holds no whole report are "Invalid TLV record." and "Dos error."
std::string reasonOf(const client::Failure& failure) {
  constexpr HRESULT kInvalidRecord = HRESULT(0x80043AE3), kUnreadable = HRESULT(0x80043AC2);
  const bool isDamaged = failure.status == kInvalidRecord || failure.status == kUnreadable;
  return isDamaged ? "It is damaged, or no report." : failure.what();
}

client::Failure failureOfFile(const std::string& path, const char* whatFails,
                              const client::Failure& failure) {
  // Only the last part of the path is told: "/data/orders.rpt" becomes "orders.rpt".
  const std::string name = std::filesystem::path(path).filename();
  // The status stays that of the first failure, so a caller can still tell the cases apart by it.
  return {failure.status, name + ' ' + whatFails + ". " + reasonOf(failure)};
}

client::Report openReport(const client::Application& application, const std::string& path,
                          VROpenReportMethod method) try {
  return application.OpenReport(path, method);
} catch (const client::Failure& failure) {
  throw failureOfFile(path, "cannot be opened", failure);
}

client::ParameterValueInfos proposedValues(const client::Report& report) {
  const auto all = client::ParameterValueInfos::create();
  for (const client::ParameterFieldDefinition& parameter : report.ParameterFields()) {
    if (!parameter.NeedsCurrentValue()) continue;
    // No default leaves nothing to propose, and two leave a choice. One such parameter drops also
    // what was gathered before it: with 1 default for the first and 3 for the second, the result
    // is empty.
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
