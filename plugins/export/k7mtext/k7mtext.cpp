// The library of plain text: the formats that it offers, one for each layout of text_job.h.
#include "plugins/export/common/entries.h"
#include "plugins/export/k7mtext/lines_dialog.h"
#include "plugins/export/k7mtext/text_job.h"

namespace vr {
namespace {

// The layout is a template argument, so that each instance has the plain signature which the table
// below needs. The number of lines keeps its default of 0, so no form feeds are written.
template <TextLayout layout>
std::unique_ptr<FormatJob> makeTextJob(const FormatJobRequest& request) {
  return std::make_unique<TextJob>(request.report, layout);
}
// Here the number of lines comes from the options. With 0, TextJob begins a new page where the
// report does.
std::unique_ptr<FormatJob> makePaginatedTextJob(const FormatJobRequest& request) {
  return std::make_unique<TextJob>(request.report, TextLayout::Paginated,
                                   request.options.as<ExportPaginatedTextOptions>().linesPerPage);
}

}  // namespace

const FormatLibrary& formatLibrary() {
  using enum ExportFeed;
  // Static, as the table keeps its address. Only the third format has options; the other two give
  // null for both form and dialog.
  static const OptionsForm options = optionsForm<ExportPaginatedTextOptions>();
  static const FormatLibrary library({
      {0, textId::exportText, "txt", "text/plain", Pages, makeTextJob<TextLayout::Columns>, nullptr, nullptr,
       kPageTexts},
      {1, textId::exportTextWithTabs, "txt", "text/plain", Pages, makeTextJob<TextLayout::Tabs>, nullptr,
       nullptr, kPageTexts},
      {2, textId::exportPaginatedText, "txt", "text/plain", Pages, makePaginatedTextJob, &options,
       askForLinesOnPage, kPageTexts},
  });
  return library;
}

}  // namespace vr
