#include "output/export/job/format_output.h"

#include "framework/base/path.h"
#include "framework/document/summary_info.h"
#include "output/export/library.h"
#include "platform/system/file.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

constexpr std::string_view kExtension = ".rpt";

}  // namespace

// Without a file, the name is the report's title, as far as a file can have that name.
std::string reportFileNameOf(RDReportDocument& document) {
  RDReportDocument& main = document.GetMainReport();
  main.SetTitle(main.GetTitle());  // This takes the summary's title instead, if there is one.
  const std::string path = main.GetDefaultSaveName(/*replace=*/true);  // by the title, if it has no path
  if (!main.GetPathName().empty()) return path;
  const std::string name = fileNameOf(path);
  return name.empty() || name == kExtension ? "~untitled.rpt" : name;
}

ExportFormatDescription::ExportFormatDescription(RDReportDocument& document, const ExportFormatInfo& format,
                                                 ExportHandle handle, const ExportFileList* files)
    : baseName_(QMSplitPath(reportFileNameOf(document)).name) {
  const SummaryInfo* summary = document.IsSubreport() ? nullptr : document.GetSummaryInfo();
  record_ = {.formatId = format.formatId,
             .format = handle,
             .reportFileName = keep(reportFileNameOf(document)),
             .title = keep(summary ? summary->GetTitle() : document.GetReportName()),
             .comments = summary ? keep(summary->GetComments()) : nullptr};
  AddFiles(files);
}

void ExportFormatDescription::AddFiles(const ExportFileList* files) {
  if (!files || files->count <= record_.count) return;
  auto& list = lists_.emplace_back(record_.files, record_.files + record_.count);
  for (uint32_t i = record_.count; i < files->count; ++i) {
    const ExportFileInfo info = wholeRecord(*files->files[i]);
    list.push_back(&files_.emplace_back(ExportFileSpec{
        .writtenByLibrary = info.writtenByLibrary,
        .fileName = keep(info.fileName),
        .mimeType = keep(info.mimeType),
        .documentType = keep(info.documentType),
        .program = keep(info.program),
        .temporaryFolder = keep(temporaryFolder()),
        .suggestedName =
            keep((baseName_.empty() ? "*" : baseName_) + "." + (info.extension ? info.extension : "*")),
        .extension = keep(info.extension)}));
  }
  record_.count = uint32_t(list.size());
  record_.files = list.data();
}

const char* ExportFormatDescription::keep(std::string text) {
  return texts_.emplace_back(std::move(text)).c_str();
}

}  // namespace vr
