// The analysis in the directory of saved data, and what a data source makes of it.
#include "engine/analysis/report_analysis.h"
#include "engine/datasources/data_source.h"

namespace vr {

ErrorCode DSReportAnalysis::SaveTSLV(QMTSLVStream&) {
  return QMSetError(error::notImplemented);
}
ErrorCode DSReportAnalysis::CompareWithReport(QMTSLVStream&) {
  return QMSetError(error::notImplemented);
}
ErrorCode DSDataSource::ApplyAnalysis(DSReportAnalysis&, const AnalysisRequest&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
