// Database drivers call back into the data source that reads; no data source reads from them yet.
#include "report/sources/record_reader.h"

namespace vr {

void DSRecordReader::BindDatabaseToSource() {}

}  // namespace vr
