#include "viewer/cancelled.h"

#include "client/PrintingStatus.h"

using namespace vr;

static void letAskAgain(const client::Report& report) {
  if (!report.HasSavedData()) report.DiscardSavedData();
}

bool wasCancelled(const client::Report& report, const client::Failure& failure) {
  constexpr HRESULT kCancelled = HRESULT(0x80043B05);
  if (failure.status != kCancelled) return false;
  letAskAgain(report);
  return true;
}

void afterExport(const client::Report& report) {
  if (report.PrintingStatus().Progress() == vrPrintingCancelled) letAskAgain(report);
}
