// What a data source asks of page formatting, which alone knows what stands on which page. The bodies lie in
// output/print.
#pragma once
#include "framework/base/error.h"

namespace vr {

class DSDataSourceBase;
class DSReportParameters;

// Whether all pages have been formatted, and have left the records of their subreports with the data source.
bool areAllPagesFormatted(const DSDataSourceBase&, const DSReportParameters&);
ErrorCode formatAllPages(DSDataSourceBase&, DSReportParameters&);  // A cancel answers error::userCancelled.

}  // namespace vr
