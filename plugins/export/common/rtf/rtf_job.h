#pragma once
#include "plugins/export/common/pages/page_job.h"
#include "plugins/export/common/pages/spool.h"
#include "plugins/export/common/rtf/rtf_pages.h"

namespace vr {

// A report as one RTF document. Its head lists the fonts and colours of all pages, so the pages wait in a
// spool until the last one has come.
class RtfJob : public PageJob {
 public:
  explicit RtfJob(const FormatJobRequest& request, std::vector<PageRange> ranges = {})
      : ranges_(std::move(ranges)), title_(titleOf(request.report)) {}

  std::vector<PageRange> pageRanges() override { return ranges_; }
  void finish() override {
    output().write(pages_.GetHead(title_));
    body_.copyTo(output(), 0, body_.size());
    output().write(kRtfEnd);
    PageJob::finish();
  }

 private:
  void write(const PageContent& page) override {
    std::string rtf;
    pages_.Write(page, rtf);
    body_.write(rtf);
  }

  const std::vector<PageRange> ranges_;
  const std::string title_;
  RtfPages pages_;
  Spool body_;
};

}  // namespace vr
