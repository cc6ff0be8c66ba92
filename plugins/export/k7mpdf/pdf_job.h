// Pages as a PDF. They look as they do when they are printed.
#pragma once
#include <optional>

#include "platform/print/pdf_target.h"
#include "plugins/export/common/pages/page_job.h"

namespace vr {

class PdfJob : public PageJob {
 public:
  explicit PdfJob(const FormatJobRequest&);
  void start() override;
  void finish() override;
  std::vector<PageRange> pageRanges() override { return ranges_; }

 private:
  void write(const PageContent&) override;
  void choosePaper(const PageContent&);

  const std::vector<PageRange> ranges_;
  const std::string title_;
  std::optional<PdfWriter> writer_;
  std::shared_ptr<PdfTarget> target_;  // for pages of one size
};

}  // namespace vr
