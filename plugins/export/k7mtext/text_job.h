// Pages as plain text:
//
//   Columns     each text at its place, in cells of one width
//   Tabs        a tab between the objects of a row
//   Paginated   as Columns, with a form feed after so many lines; after none: where the report begins a page
//
// Only where the report's own pages are kept, each has its page header and footer. Otherwise the text is one
// long page: with the first page header that shows, and without page footers.
#pragma once
#include "plugins/export/common/pages/page_job.h"
#include "plugins/export/k7mtext/text_rows.h"

namespace vr {

enum class TextLayout { Columns, Tabs, Paginated };

class TextJob : public PageJob {
 public:
  TextJob(const ExportReportInfo& report, TextLayout layout, uint16_t linesOnPage = 0)
      : layout_(layout), linesOnPage_(linesOnPage), objects_(report) {}

 private:
  void write(const PageContent&) override;
  void chooseCell(const PageContent&);
  void writeLine(std::string_view);
  std::string inColumns(const TextRow&) const;
  static std::string withTabs(const TextRow&);

  const TextLayout layout_;
  const uint16_t linesOnPage_;
  FontTable fonts_;
  KnownObjects objects_;
  int32_t cell_ = 0;  // its width in twips
  bool any_ = false, hasHeader_ = false;
  uint32_t lines_ = 0;  // since the last form feed
};

}  // namespace vr
