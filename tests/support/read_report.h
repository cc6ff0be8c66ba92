// Reading a report's tables, as a print job does.
//
//   DataSourceUse source;
//   must(readReport(document, source));
//   auto reader = makeRef<DSRecordReader>(*source);
//   must(reader->Open({}));
#pragma once
#include "report/sources/data_source_base.h"

namespace vr {

// Finds or makes the data source, and brings it up to date with the report. Its last use ends it.
// Without parameters, they have their default values.
ErrorCode prepareSource(RDReportDocument&, DataSourceUse&, const DSDataSourceParameters* = nullptr);
// Then reads all that is missing.
ErrorCode readReport(RDReportDocument&, DataSourceUse&, DSReadProgressListener* = nullptr);

}  // namespace vr
