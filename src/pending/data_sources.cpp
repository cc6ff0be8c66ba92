// The engine's own data sources and their analysis: not built until records
// are read from databases. A data source that has all its records by itself runs without them.
#include "report/sources/data_source_base.h"

namespace vr {
namespace {

template <class... Arguments>
ErrorCode notBuilt(Arguments...) {
  return QMSetError(error::notImplemented);
}

class NoAnalysis : public DSDataSourceAnalysis {
 public:
  ErrorCode Analyse(const AnalysisRequest&) override { return 0; }
  ErrorCode ApplyTo(DSDataSourceBase& source, const AnalysisRequest&) override {
    if (!source.IsComplete()) return notBuilt();
    source.SetCancelled(false, CancelScope::OnlyThis);
    source.SetStopRequested(false);
    return 0;
  }
  ErrorCode GetResult(bool&) override { return 0; }
  ErrorCode CheckStorable() const override { return notBuilt(); }
  ErrorCode SaveTSLV(QMTSLVStream&) override { return notBuilt(); }
  ErrorCode CompareWithReport(QMTSLVStream&) override { return notBuilt(); }
};

ErrorCode createAnalysis(RDFormattedReport&, Ref<DSDataSourceAnalysis>& analysis) {
  analysis = makeRef<NoAnalysis>();
  return 0;
}

}  // namespace

const DataSourceFactories kEngineDataSources{createAnalysis, notBuilt, notBuilt, notBuilt, notBuilt};

}  // namespace vr
