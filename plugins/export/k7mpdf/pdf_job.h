// Pages as a PDF. They look as they do when they are printed. A thread of its own draws them, while the
// engine formats the next ones; the engine's callbacks hear only from its own thread.
#pragma once
#include <optional>

#include "platform/print/background_work.h"
#include "platform/print/pdf_target.h"
#include "plugins/export/common/pages/page_job.h"

namespace vr {

class PdfJob : public PageJob {
 public:
  explicit PdfJob(const FormatJobRequest&);
  void start() override;
  void page(uint32_t number, bool isLast, std::string_view content) override;
  void finish() override;
  std::vector<PageRange> pageRanges() override { return ranges_; }

 private:
  void write(const PageContent&) override;
  void choosePaper(const PageContent&);
  void link(const PageSheet&, const Rect& visible, Point origin);
  void handOver();  // Gives the engine what is written so far. Only on the engine's thread.

  const std::vector<PageRange> ranges_;
  const std::string title_;
  std::optional<PdfWriter> writer_;
  std::shared_ptr<PdfTarget> target_;  // for pages of one size
  std::mutex mutex_;
  std::string written_;     // waits for the engine's thread
  BackgroundWork drawing_;  // Declared last, so that it ends before all that it works with.
};

}  // namespace vr
