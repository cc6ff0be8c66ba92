// Database drivers call back into the data source that reads; no data source reads from them yet.
#include "report/sources/record_reader.h"

#include "report/needs/reading.h"

namespace vr {

void DSRecordReader::BindDatabaseToSource() {}

ErrorCode refreshDataSourceParameters(RDReportDocument&) {
  return 0;
}

}  // namespace vr
