// A data source over rows in memory. Make it when the report's design is finished; the report's manager then
// hands it to whoever asks for the report's records.
//
//   DataSourceUse source;
//   must(MemorySource::Create(document, rows, source));
//   auto reader = makeRef<DSRecordReader>(*source);
//   must(reader->Open({}));
#pragma once
#include "report/sources/data_source_base.h"
#include "support/memory_rows.h"

namespace vr {

class MemorySource : public DSDataSourceBase {
 public:
  // Registers it, and reads, selects, totals and sorts all rows. It ends with its last use.
  static ErrorCode Create(RDReportDocument&, MemoryRows, DataSourceUse&, DSReadProgressListener* = nullptr);
};

}  // namespace vr
