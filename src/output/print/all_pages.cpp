// Formats all pages for a data source that needs the records of every subreport.
#include "engine/datasources/all_pages.h"

#include "output/print/output_target.h"
#include "platform/window/wait_cursor.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

// Null as long as the document has no formatter for this pair of source and parameters.
PFReportFormatter* findFormatter(const DSDataSourceBase& source, const DSReportParameters& parameters) {
  return static_cast<PFReportFormatter*>(source.GetDocument()->FindFormatter(&source, &parameters));
}

}  // namespace

bool areAllPagesFormatted(const DSDataSourceBase& source, const DSReportParameters& parameters) {
  const PFReportFormatter* formatter = findFormatter(source, parameters);
  // Both are needed: the last page can be known while pages before it were made without their
  // subreports.
  return formatter && formatter->IsLastPageKnown() && formatter->HasSubreportsOfAllPages();
}

ErrorCode formatAllPages(DSDataSourceBase& source, DSReportParameters& parameters) {
  if (areAllPagesFormatted(source, parameters)) return 0;
  const CWaitCursor waiting;
  PFReportFormatter* formatter = findFormatter(source, parameters);
  // Pages made without their subreports are of no use here. Their states go too, so that the run
  // below starts over instead of building on them.
  if (formatter && !formatter->HasSubreportsOfAllPages()) formatter->DiscardPages(/*alsoStates=*/true);
  RDReportDocument& report = *source.GetDocument();
  PageOutputTarget output(report, source, parameters);
  PrintOutputContext measuring(report);
  uint32_t last = PageOutputTarget::kLastPage;
  Ref<PFFormattedPage> page;
  if (auto e = output.FormatPage(last, measuring, page)) return e;
  // A cancelled run comes back from FormatPage without an error. It becomes one here, or the
  // caller would take the records for complete.
  return output.IsCancelled() ? QMSetError(error::userCancelled) : 0;
}

}  // namespace vr
