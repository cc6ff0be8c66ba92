// Data sources that are loaded from a report's file, and the values of parameter fields.
#include "engine/analysis/report_analysis.h"
#include "engine/datasources/data_source.h"
#include "engine/datasources/drill_down.h"

namespace vr {
namespace {

template <class... Arguments>
ErrorCode notBuilt(Arguments...) {
  return QMSetError(error::notImplemented);
}

ErrorCode createAnalysis(RDFormattedReport& report, Ref<DSDataSourceAnalysis>& analysis) {
  return guarded([&] { analysis = makeRef<DSReportAnalysis>(report); });
}

}  // namespace

const DataSourceFactories kEngineDataSources{createAnalysis, DSDataSource::Create,
                                             DSDrillDownDataSource::Create, notBuilt, notBuilt};

}  // namespace vr
