// What a data source makes of the analysis.
#include "engine/analysis/report_analysis.h"

#include "engine/datasources/data_source.h"

namespace vr {

ErrorCode DSDataSource::ApplyAnalysis(DSReportAnalysis&, const AnalysisRequest&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
