// What a report's alerts say, to be put back after a reading that must not change it.
#pragma once
#include <string>
#include <utility>
#include <vector>

#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"

namespace vr {

class RaisedMessages {
 public:
  explicit RaisedMessages(const RDReportDefinition& report) {
    for (const Ref<RDReportAlert>& alert : report.GetReportAlerts())
      messages_.emplace_back(alert, alert->GetRaisedMessage());
  }
  void PutBack() const {
    for (const auto& [alert, message] : messages_) alert->SetAlertMessage(message);
  }

 private:
  std::vector<std::pair<Ref<RDReportAlert>, std::string>> messages_;
};

}  // namespace vr
