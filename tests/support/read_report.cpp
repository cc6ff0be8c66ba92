/*
 * Gets a report's data source, has its manager prepare it, and can then read all its records,
 * stopping at the first error.
 */
#include "support/read_report.h"

#include "report/document/report_document.h"
#include "report/sources/data_source_manager.h"

namespace vr {

ErrorCode prepareSource(RDReportDocument& document, DataSourceUse& use,
                        const DSDataSourceParameters* parameters) {
  DSDataSourceManager& manager = *document.GetDataSourceManager();
  DSDataSourceBase* source = nullptr;
  if (auto e = manager.GetDataSource(parameters ? *parameters : DSDataSourceParameters(&document), source))
    return e;
  use.Set(source);
  const ErrorCode failure = manager.PrepareDataSources(source, {});
  // Preparing may leave another source in the pointer, or none, so the use is set again. No source
  // and no error counts as not supported.
  use.Set(source);
  return failure || source ? failure : QMSetError(error::notSupported);
}

ErrorCode readReport(RDReportDocument& document, DataSourceUse& use, DSReadProgressListener* listener) {
  if (auto e = prepareSource(document, use)) return e;
  return use->ReadAllRecords(listener);
}

}  // namespace vr
