// Gives a new report something of all that its definition stores, but for report objects.
#pragma once
#include "report/definition/report_alert.h"
#include "report/definition/sort_field.h"
#include "report/fields/bursting_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"
#include "support/test_report.h"

namespace vr {

RDReportAlert& addAlert(TestReport& report, std::string name, std::string condition,
                        std::string message = {});

RDRunningTotalFieldDefinition& addRunningTotal(TestReport& report, std::string name, RDFieldDefinition& of);

void fillReport(TestReport& report);

}  // namespace vr
