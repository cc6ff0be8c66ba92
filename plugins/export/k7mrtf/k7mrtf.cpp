// The library of rich text: the one format that it offers.
#include "plugins/export/common/entries.h"
#include "plugins/export/common/pages/page_range_dialog.h"
#include "plugins/export/common/rtf/rtf_job.h"

namespace vr {

const FormatLibrary& formatLibrary() {
  static const OptionsForm options = optionsForm<ExportPageRangeOptions>();
  // The job takes the ranges and not the options, since k7mwordw uses it without options.
  const auto make = [](const FormatJobRequest& request) -> std::unique_ptr<FormatJob> {
    return std::make_unique<RtfJob>(request, pageRangesOf(request.options.as<ExportPageRangeOptions>()));
  };
  static const FormatLibrary library({
      {0, textId::exportRichText, "rtf", "application/rtf", ExportFeed::Pages, make, &options,
       askForPageRange, kPagePictures},
  });
  return library;
}

}  // namespace vr
