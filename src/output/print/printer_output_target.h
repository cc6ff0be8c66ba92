// Prints the pages of one run on the main report's printer.
#pragma once
#include "output/print/output_target.h"

namespace vr {

struct PrintJobSettings;

// The title that programs show above the PDF, and the system's queue beside the job.
std::string PrintedTitleOf(RDReportDocument&);

class PrinterOutputTarget : public PageOutputTarget {
 public:
  using PageOutputTarget::PageOutputTarget;

  // Every page is formatted with the whole report known.
  ErrorCode FormatPage(uint32_t& number, QMDrawContext& measuring, Ref<PFFormattedPage>&) override;
  // All copies make one document. When it fails, is cancelled or has no pages, nothing is printed and no file
  // changes. A cancel between two pages is no error.
  ErrorCode PrintPages(const PrintJobSettings&);

 private:
  struct Sheets;
  ErrorCode prepareData();
  ErrorCode printPass(Sheets&, const PrintJobSettings&);
  // Tells the user of a failure that is no cancel, and answers it. What fails while sheets go to the printer,
  // and a first page that the report does not have, are only answered.
  ErrorCode reported(ErrorCode);
};

}  // namespace vr
