#include "report/sources/subreport_source.h"

#include "platform/window/wait_cursor.h"
#include "report/document/report_document.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/record_reader.h"

namespace vr {

ErrorCode UpdateSubreportParameters(const RDSubreportObject& subreport, const DSReportParameters& run,
                                    DSRecordReader& parent,
                                    std::unique_ptr<DSDataSourceParameters>& parameters) {
  const RDReportDocument* document = subreport.GetSubreportDocument();
  const DSDataSourceParameters* held = document ? run.Find(*document) : nullptr;
  if (!held) return QMSetError(error::parameterValuesNotFound);
  parameters = std::make_unique<DSDataSourceParameters>(*held);
  const RDSubreportPromptingVarLinkObject* links = subreport.GetPromptingVarLinks();
  return links ? parent.GetLinkValues(*links, *parameters) : 0;
}

namespace {

ErrorCode prepareSource(const RDSubreportObject& subreport, const InstanceRun& run, DSRecordReader& parent,
                        bool& ready) {
  std::unique_ptr<DSDataSourceParameters> parameters;
  if (auto e = UpdateSubreportParameters(subreport, run.parameters, parent, parameters)) return e;
  DSDataSourceManager* sources = subreport.GetSubreportDocument()->GetDataSourceManager();
  if (!sources) return QMSetError(error::notSupported);

  DSDataSourceBase* source = sources->FindDataSource(*parameters);
  if (!source && subreport.IsOnDemand()) return 0;
  if (!run.readMissing && !(source && source->HasSavedData())) {
    ready = false;
    return 0;
  }
  const bool isNew = !source;
  if (isNew)
    if (auto e = sources->GetDataSource(*parameters, source, run.direct))
      return QMSetError(error::parameterValuesNotFound, e);
  parent.AddChildSource(*source);
  if (!source->HasSavedData() || !source->IsReadingComplete()) {
    const CWaitCursor waiting;
    source->SetAskBeforeStop(false);
    if (auto e = sources->ReadWithProgress(*source, isNew)) return e;
  }
  source->ReleaseCaches();
  return 0;
}

}  // namespace

ErrorCode PrepareSubreportSource(const RDSubreportObject& subreport, const InstanceRun& run,
                                 DSRecordReader& parent, bool& ready) {
  ready = true;
  const ErrorCode failure = guarded([&] { return prepareSource(subreport, run, parent, ready); });
  return failure ? QMSetError(error::subreportDataNotRead, failure) : 0;
}

}  // namespace vr
