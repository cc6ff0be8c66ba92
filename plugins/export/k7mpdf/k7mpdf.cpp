// The library of PDF: the one format that it offers.
#include "plugins/export/common/entries.h"
#include "plugins/export/common/pages/page_range_dialog.h"
#include "plugins/export/k7mpdf/pdf_job.h"

namespace vr {

const FormatLibrary& formatLibrary() {
  static const OptionsForm options = optionsForm<ExportPageRangeOptions>();
  static const FormatLibrary library({
      {0, textId::exportPdf, "pdf", "application/pdf", ExportFeed::Pages, makeFormatJob<PdfJob>, &options,
       askForPageRange, kPageVectors | kPagePictures},
  });
  return library;
}

}  // namespace vr
