// The words on a report's pages.
//
//   PageWords words;
//   CHECK(words.of(*page) == "A a1 a2");
//   CHECK(words.ofReport(document) == "A a1 a2 | a3 /A");
#pragma once
#include "framework/draw/draw_context.h"
#include "output/formatting/page_builder.h"

namespace vr {

class PageWords {
 public:
  static constexpr Size kPaper{11906, 16838};

  PageWords();
  QMDrawContext& context() { return context_; }
  std::string of(const PFFormattedPage&);
  std::string drawn();  // on the context, since the words were last asked for
  // Prepares and reads the report's records as a print job does, and formats all pages. The records stay.
  std::string ofReport(RDReportDocument&, Size paper = kPaper);
  std::string ofSource(DSDataSourceBase&, Size paper = kPaper);

 private:
  struct Device;
  std::shared_ptr<Device> device_;
  CDC dc_;
  QMDrawContext context_;
  DataSourceUse source_;
};

}  // namespace vr
