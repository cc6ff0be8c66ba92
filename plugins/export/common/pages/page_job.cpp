#include "plugins/export/common/pages/page_job.h"

#include <filesystem>

namespace vr {

void PageJob::page(uint32_t number, bool isLast, std::string_view content) {
  PageContent page;
  if (readPage(content, page)) throw ExportFailure(kExportFailed);
  page.number = number;
  page.isLast = isLast;
  write(page);
}

std::vector<PageRange> pageRangesOf(const ExportPageRangeOptions& options) {
  if (!options.onlyRange) return {};
  return {{options.firstPage, options.lastPage}};
}

std::string titleOf(const ExportReportInfo& report) {
  if (report.title && *report.title) return report.title;
  const std::string name = report.fileName ? std::filesystem::path(report.fileName).stem().string() : "";
  // The engine gives this name to a report that has no file.
  return name == "~untitled" ? "" : name;  // Readers then show the name of the file that is written.
}

}  // namespace vr
