#include "viewer/has_records.h"

#include "client/viewer/page_source.h"

using namespace vr;

bool hasRecords(const client::Report& report) try {
  return report.HasSavedData() || !client::PageSource(report.get()).GetReadingMoment().empty();
} catch (const client::Failure&) {  // such as of a report that is at work
  return false;
}
