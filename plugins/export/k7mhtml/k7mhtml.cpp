// The library of HTML: the formats that it offers.
#include "plugins/export/common/entries.h"
#include "plugins/export/k7mhtml/html_dialog.h"
#include "plugins/export/k7mhtml/html_job.h"

namespace vr {

const FormatLibrary& formatLibrary() {
  static const OptionsForm options = optionsForm<ExportHtmlOptions>({offsetof(ExportHtmlOptions, fileName)});
  const auto format = [](uint32_t id, uint32_t name) -> LibraryFormat {
    return {id,
            name,
            "html",
            "text/html",
            ExportFeed::Pages,
            makeFormatJob<HtmlJob>,
            &options,
            askForHtmlOptions,
            kPagePictures};
  };
  // Clients may still ask for the first three, which were for older browsers. All four write the same.
  static const FormatLibrary library(
      {format(0, 0), format(1, 0), format(2, 0), format(3, textId::exportHtml)});
  return library;
}

}  // namespace vr
