// Database drivers call back into the data source that reads; there are no drivers yet.
#include "engine/datasources/record_reader.h"

#include "report/neighbours.h"

namespace vr {

void DSRecordReader::BindDatabaseToSource() {}

ErrorCode refreshDataSourceParameters(RDReportDocument&) {
  return 0;
}

}  // namespace vr
