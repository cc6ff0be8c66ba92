// What follows when the members that a report reads have changed.
#pragma once
#include "report/commands/report_command.h"
#include "report/document/report_document.h"
#include "report/sources/data_source_manager.h"

namespace vr {

// Discards the saved data and marks the report as modified. Nothing before the change can be undone.
inline ErrorCode OnMembersChanged(RDReportDocument& report) {
  return guarded([&] {
    if (DSDataSourceManager* sources = report.GetDataSourceManager()) sources->DiscardSavedData(false);
    report.SetModified(true);
    return report.SubmitCommand(std::make_unique<HistoryBarrierCommand>(report));
  });
}

}  // namespace vr
