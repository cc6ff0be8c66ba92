#include "viewer/cancelled.h"

#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FieldDefinition.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/PrintingStatus.h"

using namespace vr;

static bool lacksValue(const client::Report& report) {
  for (const client::ParameterFieldDefinition& parameter : report.ParameterFields())
    if (parameter.as<client::FieldDefinition>().UseCount() && !parameter.NumberOfCurrentValues() &&
        !parameter.NumberOfCurrentRanges())
      return true;
  return false;
}

static bool canReadAgain(const client::Report& report) {
  for (const client::DatabaseTable& table : report.Database().Tables())
    if (!table.TestConnectivity()) return false;
  return true;
}

bool wasCancelled(const client::Report& report, const client::Failure& failure) {
  constexpr HRESULT kCancelled = HRESULT(0x80043B05);
  if (failure.status != kCancelled) return false;
  // Where no value is missing, a search or a long way to a page was cancelled. Then the records stay.
  if (!report.HasSavedData() || (lacksValue(report) && canReadAgain(report))) report.DiscardSavedData();
  return true;
}

void afterExport(const client::Report& report) {
  const bool isCancelled = report.PrintingStatus().Progress() == vrPrintingCancelled;
  if (isCancelled && !report.HasSavedData()) report.DiscardSavedData();  // Else the dialog was cancelled.
}
