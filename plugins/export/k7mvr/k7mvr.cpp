// The report itself as a file. The engine writes it, with its data; this library only offers the two formats.
#include "plugins/export/common/entries.h"

namespace vr {

const FormatLibrary& formatLibrary() {
  using enum ExportFeed;
  static const FormatLibrary library({
      {0, textId::exportReportFile, "rpt", "application/octet-stream", ReportFile, makeFormatJob<FormatJob>},
      {1, textId::exportOlderReportFile, "rpt", "application/octet-stream", OlderReportFile,
       makeFormatJob<FormatJob>},
  });
  return library;
}

}  // namespace vr
