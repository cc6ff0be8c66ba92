/*
 * Exports a subreport as a nested job of the same session, from the record at which the outer
 * reader stands. A scope ties the subreport's formula interface to that reader for the whole
 * nested run, and variables are taken from the reader before the run.
 */
#include "output/export/job/export_job.h"
#include "report/definition/formula_interface.h"
#include "report/document/report_document.h"
#include "report/objects/subreport_object.h"
#include "report/sources/subreport_source.h"

namespace vr {

// A subreport begins with the shared variables of its moment, and what it does to them holds from then on,
// unless pages show only a link to it.
int32_t RecordExportJob::ExportSubreport(const ExportRecord* record, ExportHandle handle) {
  RDReportObject* object = session_.GetLayout().Find(record).object;
  if (!reader_ || !object || !object->IsSubreportObject()) return kExportWrongObject;
  const auto& subreport = static_cast<const RDSubreportObject&>(*object);
  RDReportDocument* document = subreport.GetSubreportDocument();
  if (!document) return kExportWrongObject;
  // A subreport that lacks a record counts as exported, not as failed, and no job is started.
  if (subreport.LacksRecord(*reader_)) return kExportDone;

  const ErrorCode failure = guarded([&]() -> ErrorCode {
    const RDReportFormulaInterface::WithinReport within(*document->GetFormulaInterface(), *reader_);
    DSDataSourceBase* source = nullptr;
    if (auto e = BuildSubreportSource(subreport, session_.GetParameters(), *reader_, {}, source)) return e;
    if (!source) return 0;
    // `before` stays null unless the subreport is on demand, and that alone decides whether the
    // variables are put back after the run.
    Ref<FLVariableValueSet> shared, before;
    if (auto e = reader_->EvaluateVariables(shared, FLValueSetKind::SharedOnly)) return e;
    if (subreport.IsOnDemand())
      if (auto e = reader_->EvaluateVariables(before, FLValueSetKind::Printing)) return e;
    ExportJob job(session_, handle, *document, *source);
    job.SetSharedVariables(std::move(shared));
    if (auto e = job.Run()) return e;
    return before ? reader_->RestoreVariables(before.get()) : ErrorCode();
  });
  // Whatever went wrong inside, the library gets this one code.
  return failure ? kExportNoMemory : kExportDone;
}

}  // namespace vr
