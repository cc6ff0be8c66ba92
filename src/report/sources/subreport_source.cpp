/*
 * Finds or reads the data that a subreport needs for one record of its parent report. The
 * parameters held for the subreport's document are copied and filled with the parent's link
 * values, and the copy then selects a data source from that document's manager. A source that is
 * missing or incomplete is read while it is a child of the parent's source. The public functions
 * differ in whether they take linked parameters or make them, and in whether a missing source may
 * be left unread.
 */
#include "report/sources/subreport_source.h"

#include "platform/window/wait_cursor.h"
#include "report/document/report_document.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/record_reader.h"

namespace vr {

// Works on a copy, so the link values of one record do not change the parameters held for the run.
// Without links, the copy is the result as it stands.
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

ErrorCode buildSource(const RDSubreportObject& subreport, const DSDataSourceParameters& parameters,
                      DSRecordReader& parent, SubreportReading how, bool onlyExisting,
                      DSDataSourceBase*& source, bool& ready) {
  DSDataSourceManager* sources = subreport.GetSubreportDocument()->GetDataSourceManager();
  if (!sources) return QMSetError(error::notSupported);

  DSDataSourceBase* found = sources->FindDataSource(parameters);
  // If only an existing source is wanted and there is none, the work counts as done: ready is true
  // while source stays null.
  ready = !found && onlyExisting;
  // When missing data may not be read, a source without usable records leaves ready false, and
  // that is no error.
  if (ready || (!how.readMissing && !(found && found->HasUsableRecords()))) return 0;
  const bool isNew = !found;
  if (isNew)
    if (auto e = sources->GetReadableDataSource(parameters, found, how.direct))
      return QMSetError(error::parameterValuesNotFound, e);
  // An earlier run may have been cancelled. A cancel of this one reaches the report around it too.
  if (!isNew && !parent.GetDataSource()->IsCancelled()) found->SetCancelled(false, CancelScope::OnlyThis);
  DataSourceHold held(found);
  const bool isNewChild = parent.AddChildSource(*found);  // So a cancel of the parent ends the reading.
  if (!found->HasSavedData() || !found->IsComplete()) {
    const CWaitCursor waiting;
    // The user is not asked whether to use the records read so far.
    found->SetAskBeforeStop(false);
    if (auto e = sources->ReadWithProgress(*found, isNew)) {
      // A child that was there before this call stays one. If the hold has lost the source, it
      // must not be touched any more.
      if (!isNewChild || !held) return e;
      if (!found->HasSavedData()) held.Set(nullptr);  // so that its release deletes it
      parent.GetDataSource()->ReleaseChild(*found);  // It would fail every later run of the report around it.
      return e;
    }
  }
  // A child added only for this reading is released unless the caller keeps it. One that has
  // raised alerts stays.
  if (isNewChild && !how.keep && found->raisedAlerts.empty()) parent.GetDataSource()->ReleaseChild(*found);
  source = found;
  ready = true;
  return 0;
}

}  // namespace

ErrorCode BuildSubreportSource(const RDSubreportObject& subreport, const DSDataSourceParameters& linked,
                               DSRecordReader& parent, SubreportReading how, DSDataSourceBase*& source) {
  // source is assigned only at the end of a successful build, so after a failure the caller finds
  // null.
  source = nullptr;
  bool ready = false;
  const ErrorCode failure = guarded(
      [&] { return buildSource(subreport, linked, parent, how, /*onlyExisting=*/false, source, ready); });
  return withCause(error::subreportDataNotRead, failure);
}

ErrorCode BuildSubreportSource(const RDSubreportObject& subreport, const DSReportParameters& run,
                               DSRecordReader& parent, SubreportReading how, DSDataSourceBase*& source) {
  source = nullptr;
  std::unique_ptr<DSDataSourceParameters> linked;
  if (auto e = guarded([&] { return UpdateSubreportParameters(subreport, run, parent, linked); }))
    return QMSetError(error::subreportDataNotRead, e);
  return BuildSubreportSource(subreport, *linked, parent, how, source);
}

// Reads ahead for a page. An on-demand subreport is not read for the first time here; it only uses
// a source that already exists.
ErrorCode PrepareSubreportSource(const RDSubreportObject& subreport, const InstanceRun& run,
                                 DSRecordReader& parent, bool& ready) {
  DSDataSourceBase* source = nullptr;
  const SubreportReading how{run.readMissing, run.direct};
  ready = false;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    std::unique_ptr<DSDataSourceParameters> linked;
    if (auto e = UpdateSubreportParameters(subreport, run.parameters, parent, linked)) return e;
    return buildSource(subreport, *linked, parent, how, subreport.IsOnDemand(), source, ready);
  });
  // source is null after a failure, and also for an on-demand subreport that has no source yet.
  if (source) source->ReleaseCaches();  // Nobody may read it soon.
  return withCause(error::subreportDataNotRead, failure);
}

}  // namespace vr
