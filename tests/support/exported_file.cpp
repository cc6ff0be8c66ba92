/*
 * Exports a report to a file on disk, resetting its export options first so that settings of an
 * earlier export do not linger.
 */
#include "support/exported_file.h"

#include "client/ExportOptions.h"

namespace vr {

void exportTo(const client::Report& report, VRExportFormatType format, const std::string& path) {
  const client::ExportOptions options = report.ExportOptions();
  options.Reset();
  options.setFormatType(format);
  options.setDestinationType(vrEDTDiskFile);
  options.setDiskFileName(path);
  report.Export(false);
}

}  // namespace vr
