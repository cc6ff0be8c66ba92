// Has the user sort the records, as the designer does.
#pragma once
#include "designer/sorting/sort_order_dialog.h"
#include "report/commands/fields/sort_records.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "support/test_report.h"

namespace vr {

// The dialog works on copies of the report's sort fields. Cancelling returns false before any
// command is made, so the report is untouched.
inline bool sortRecords(RDReportDocument& document) {
  RDReportDefinition& report = *document.GetReportDefinition();
  QMOwnerArray<RDSortField> keys;
  for (int32_t i = 0; i < report.GetRecordSortFields().GetSize(); ++i)
    keys.Add(std::make_unique<RDSortField>(*report.GetRecordSortFields()[i]));
  if (!RunSortOrderDialog(nullptr, report, keys)) return false;
  // These pointers still belong to keys, which therefore has to live until the command has been
  // submitted.
  std::vector<const RDSortField*> sorts;
  for (int32_t i = 0; i < keys.GetSize(); ++i) sorts.push_back(keys[i]);
  must(document.SubmitCommand(std::make_unique<SortRecordsCommand>(document, sorts)));
  return true;
}

}  // namespace vr
