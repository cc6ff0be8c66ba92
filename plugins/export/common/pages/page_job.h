// An export that is fed with pages. What it writes goes to the engine's one file, unless it opens another.
#pragma once
#include "output/content/page_reader_api.h"
#include "plugins/export/common/format_library.h"

namespace vr {

class PageJob : public FormatJob {
 public:
  void start() override { output_ = openOutput(); }
  void page(uint32_t number, bool isLast, std::string_view content) override;
  void finish() override { output_->finish(); }

 protected:
  virtual std::unique_ptr<FormatOutput> openOutput() { return engineOutput(job(), 0); }
  // The page's number is that of the report, also when only a part is exported.
  virtual void write(const PageContent&) = 0;

  FormatOutput& output() { return *output_; }

 private:
  std::unique_ptr<FormatOutput> output_;
};

std::vector<PageRange> pageRangesOf(const ExportPageRangeOptions&);  // None: all pages.
// The report's title, or its file's name without folder and extension. Empty for a report that has neither.
std::string titleOf(const ExportReportInfo&);

}  // namespace vr
