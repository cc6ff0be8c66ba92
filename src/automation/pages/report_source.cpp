/*
 * Carries out the requests of viewers on the report's print job and reports the outcome to a sink.
 * A request parses its view, then hands its work to run, directly or through find when the answer
 * is a page number. There the prompted values are applied, the work fills a Variant, and the sink
 * gets that or the failure. Cancel, Update and the getters at the end bypass this path and speak
 * to no sink.
 */
#include "automation/pages/report_source.h"

#include "automation/pages/rendered_view.h"
#include "automation/report/job.h"
#include "engine/datasources/data_source.h"
#include "model/IVantrelViewerSink.h"
#include "olap/cubes/cube_info.h"
#include "olap/grid/olap_grid_definition.h"
#include "olap/grid/olap_grid_object.h"
#include "platform/window/wait_cursor.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/document/report_tree.h"
#include "report/saved/reading_moment.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/parameter_values.h"

namespace vr {

template <class Call>
void ReportSource::tell(int32_t sink, Call call) {
  // Cookie 0 means that nobody listens. The outcome of the notification is dropped, so a sink that
  // fails cannot change the course of the request.
  if (sink) static_cast<void>(sinks_.notify<IVantrelViewerSink>(call, uint32_t(sink)));
}

Status ReportSource::run(int32_t sink, const PromptingInfo& prompting, Kind kind, const Work& work) {
  const CWaitCursor waiting;
  tell(sink, [](IVantrelViewerSink& viewer) { return viewer.RequestStarted(/*reserved=*/0); });
  Variant result, message;
  // The prompted values are applied in the same served call as the work and ahead of it, so the
  // work already sees them, and a failure of either ends up in `status`.
  const HRESULT status = runServed(IVantrelReportSourceEx::iid, *this, Need::Idle, [&]() -> Status {
    prompting.Apply(*document());
    return work(jobOf(*this), result);
  });
  if (failed(status)) {
    // A failure replaces the kind and whatever the work has put into `result`. The viewer then
    // gets kind 4, the status as a number and its description as the message.
    kind = Kind::Failure;
    result = Variant(int32_t(status));
    message = Variant(TakeDescription(status));
  }
  tell(sink, [&](IVantrelViewerSink& viewer) {
    return viewer.TakeResult(Variant(int32_t(kind)), result, message);
  });
  tell(sink, [](IVantrelViewerSink& viewer) { return viewer.RequestFinished(/*reserved=*/0, 0); });
  return {};
}

// ---- Pages and the group tree

Status ReportSource::GetPage(int32_t sink, Text view, Text subreport, Text selection,
                             const PromptingInfo& prompting, int32_t page, const VARIANT& valueFormat) {
  // Parsed ahead of run, as in the other requests with a view: a malformed text is refused before
  // the sink has heard of a start.
  const ViewContext shown = ViewFrom(view, subreport);
  return run(sink, prompting, Kind::Content, [&](PrintExportJob& job, Variant& bytes) {
    // A value that is no integer, a missing one included, selects the format that keeps
    // paragraphs.
    const uint32_t options = IsVariantInteger(valueFormat) ? uint32_t(VariantToLong(valueFormat))
                                                           : uint32_t(vrAllowComplexFieldFormatting);
    // Saved before SetValueFormatOptions changes the job. This is the report's table with the
    // default filled in, so after the first request the job's options name a value format even
    // where no program chose one.
    const PFOptionTable ofReport = PageOptionsFor(job.pageOptions);
    job.SetValueFormatOptions(options);
    const HRESULT status =
        job.RenderEPF(shown, selection, uint32_t(page), &bytes, IVantrelReportSourceEx::iid);
    // Who asks for the next page may want other formats, or be unable to read such pictures.
    job.pageOptions = ofReport;
    return status;
  });
}

Status ReportSource::GetTotaller(int32_t sink, Text view, Text subreport, Text selection,
                                 const PromptingInfo& prompting, int32_t firstChild, int16_t levels,
                                 const VARIANT& mostGroups) {
  const ViewContext shown = ViewFrom(view, subreport);
  return run(sink, prompting, Kind::Content, [&](PrintExportJob& job, Variant& bytes) {
    // Stays empty because this request has no argument for a root; the view alone says which part
    // of the report is meant.
    const Variant root;
    return job.RenderTotallerETF(shown, selection,
                                 {.root = root,
                                  .firstChild = uint32_t(std::max(firstChild, 0)),
                                  .levels = uint16_t(levels),
                                  .mostGroups = mostGroups},
                                 &bytes, IVantrelReportSourceEx::iid);
  });
}

// ---- Where things stand

Status ReportSource::find(int32_t sink, const PromptingInfo& prompting, Kind kind, const Find& find) {
  return run(sink, prompting, kind, [&](PrintExportJob& job, Variant& page) {
    // Serves as both input and output: the searches put their first page into it before they call
    // the job, the other requests leave it at 0.
    uint32_t number = 0;
    const HRESULT status = find(job, number);
    // Stored even when the search failed, which does no harm because run then puts the status in
    // its place.
    page = Variant(int32_t(number));
    return status;
  });
}

Status ReportSource::GetLastPageNumber(int32_t sink, Text view, Text subreport, Text selection,
                                       const PromptingInfo& prompting, Reserved) {
  const ViewContext shown = ViewFrom(view, subreport);
  return find(sink, prompting, Kind::Position, [&](PrintExportJob& job, uint32_t& page) {
    return job.GetLastPageNumber(shown, selection, page, IVantrelReportSourceEx::iid);
  });
}

Status ReportSource::FindGroup(int32_t sink, Text view, Text subreport, Text selection,
                               const PromptingInfo& prompting, Text group, Reserved) {
  const ViewContext shown = ViewFrom(view, subreport);
  // The job takes the group as an array, so "2-1" becomes the numbers 2 and 1. ViewFrom is used
  // for its parsing, which refuses a malformed path.
  const Variant path = GroupPathArray(ViewFrom(group).groupPath);
  return find(sink, prompting, Kind::Position, [&](PrintExportJob& job, uint32_t& page) {
    return job.GetPageNumberForGroup(shown, selection, path, page, IVantrelReportSourceEx::iid);
  });
}

Status ReportSource::FindText(int32_t sink, Text view, Text subreport, Text selection,
                              const PromptingInfo& prompting, int32_t from, int32_t, Text text,
                              VRSearchDirection direction, Reserved) {
  const ViewContext shown = ViewFrom(view, subreport);
  return find(sink, prompting, Kind::Position, [&](PrintExportJob& job, uint32_t& page) {
    // Pages count from 1, so a start of 0 or -5 means the first page. The job overwrites the
    // number with the page it found.
    page = uint32_t(std::max(from, 1));
    return job.SearchForText(shown, selection, text, direction, page, IVantrelReportSourceEx::iid);
  });
}

Status ReportSource::Search(int32_t sink, Text view, Text subreport, Text selection,
                            const PromptingInfo& prompting, int32_t from, int32_t, Text formula, Text,
                            Reserved) {
  const ViewContext shown = ViewFrom(view, subreport);
  // Differs from FindText in its kind, 5 instead of 2, by which the sink can tell the two answers
  // apart. The direction is fixed to forward, as the request has no argument for it.
  return find(sink, prompting, Kind::Found, [&](PrintExportJob& job, uint32_t& page) {
    page = uint32_t(std::max(from, 1));
    return job.SearchByFormula(shown, selection, formula, page, vrForward, IVantrelReportSourceEx::iid);
  });
}

Status ReportSource::DrillGraph(int32_t sink, Text view, Text subreport, Text selection,
                                const PromptingInfo& prompting, int32_t page, int32_t x, int32_t y, Text,
                                Reserved, Reserved) {
  const ViewContext shown = ViewFrom(view, subreport);
  return run(sink, prompting, Kind::DrillDown, [&](PrintExportJob& job, Variant& path) {
    // Filled by the job with the view that lies behind the point. Only its group path goes to the
    // viewer, as an array of numbers.
    ViewContext drilled;
    const HRESULT status =
        job.DrillOnGraph(shown, selection, uint32_t(page), x, y, drilled, IVantrelReportSourceEx::iid);
    path = GroupPathArray(drilled.groupPath);
    return status;
  });
}

// ---- The report itself

// Logs on to the servers of grids before their values go, so that who gives up keeps them.
static ErrorCode openCubes(RDReportDocument& report) {
  // Covers the grids of the reports that forEachReport visits and stops at the first error. The
  // cubes found are not kept; what counts is that FindCube succeeded, and 0 stands for success.
  return forEachReport(report, [](RDReportDocument& each) -> ErrorCode {
    for (RDReportObject* object : each.GetReportDefinition()->GetOlapGrids()) {
      ComPtr<IOlapCube> cube;
      if (auto e = static_cast<RDOlapGridObject&>(*object).GetDefinition().GetCubeInfo()->FindCube(cube))
        return e;
    }
    return 0;
  });
}

// The job applies the prompted values itself, since the parameters' earlier values go with the records.
Status ReportSource::Refresh(int32_t sink, const PromptingInfo& prompting) {
  // The empty prompting makes the Apply in run return at once. The real values go in through the
  // callback below, at the moment the job chooses.
  return run(sink, {}, Kind::Position, [&](PrintExportJob& job, Variant& firstPage) {
    if (auto e = openCubes(*document())) return ErrorCodeToHResult(IVantrelReportSourceEx::iid, e);
    // Set before the records are read, since a failure replaces it anyway.
    firstPage = Variant(int32_t(1));
    return job.Refresh(IVantrelReportSourceEx::iid, [&] { prompting.Apply(*document()); });
  });
}

void ReportSource::Cancel(int32_t) {
  // Goes straight to the job, because run demands an idle report and a request to cancel comes
  // while the job is busy.
  jobOf(*this).CancelPrinting();
}

void ReportSource::Update(int32_t) {
  // While the report is not idle nothing happens, and the caller is not told.
  if (!failed(reportAdmits(document(), Need::Idle))) document()->ResetFormatters(/*recursive=*/false);
}

std::string ReportSource::GetTitle() const {
  // The title from the summary comes first; the document's own title is used only when that one is
  // empty.
  const std::string title = document()->GetSummaryTitle();
  return title.empty() ? document()->GetTitle() : title;
}

bool ReportSource::HasAllRecords() const {
  return jobOf(*this).HasAllRecords();
}

std::string ReportSource::GetReadingMoment() const {
  DSReportParameters* run = nullptr;
  QMThrowError(jobOf(*this).GetCurrentParameters(run));
  // Follows the report's own parameters in the current run to the data source that was opened with
  // them. If a link of this chain is missing the answer is an empty text, whereas a failure to get
  // the run's parameters is thrown.
  const DSDataSourceParameters* own = run->Find(*document());
  DSDataSourceBase* found = own ? document()->GetDataSourceManager()->FindDataSource(*own) : nullptr;
  // A dynamic_cast of null yields null, so the test below covers both a source that was not found
  // and one of another type.
  const auto* source = dynamic_cast<DSDataSource*>(found);
  if (!source || source->GetDataDate() == kNoDate) return {};
  return FormatReadingMoment(source->GetDataDate(), source->GetDataTime());
}

}  // namespace vr
