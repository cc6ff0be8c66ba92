#include "viewer/cancelled.h"

#include <algorithm>

#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/PrintingStatus.h"
#include "viewer/has_records.h"
#include "viewer/log_on.h"
#include "viewer/subreports.h"

using namespace vr;

static bool lacksValue(const client::Report& report) {
  for (const client::ParameterFieldDefinition& parameter : report.ParameterFields())
    if (parameter.NeedsCurrentValue()) return true;
  return std::ranges::any_of(subreportsOf(report), [](const client::SubreportObject& subreport) {
    return lacksValue(subreport.OpenSubreport());
  });
}

static bool canReadAgain(const client::Report& report) {
  for (const client::DatabaseTable& table : report.Database().Tables())
    if (!table.TestConnectivity()) return false;
  return true;
}

bool wasCancelled(const client::Report& report, const client::Failure& failure) {
  if (dynamic_cast<const LogOnCancelled*>(&failure)) return true;  // It came before the questions for values.
  constexpr HRESULT kCancelled = HRESULT(0x80043B05);              // the library's error userCancelled
  if (failure.status != kCancelled) return false;
  // Where no value is missing, a search or a long way to a page was cancelled. Then the records stay.
  if (lacksValue(report) && (!hasRecords(report) || canReadAgain(report))) report.DiscardSavedData();
  return true;
}

void afterExport(const client::Report& report) {
  const bool isCancelled = report.PrintingStatus().Progress() == vrPrintingCancelled;
  // Where the report has records, it was the export's dialog that was cancelled, and they stay. Whether the
  // records are complete does not tell that: a subreport that was never shown has none.
  if (isCancelled && lacksValue(report) && !hasRecords(report)) report.DiscardSavedData();
}
