// A small report (Book or Customers) as a viewer has it: pages of a few lines, read back as words.
#pragma once
#include "framework/base/variant.h"
#include "model/IReport.h"
#include "output/content/page_reader_api.h"
#include "output/formatting/book.h"
#include "output/print/print_export_job.h"
#include "output/print/view_context.h"
#include "support/byte_array.h"

namespace vr {

inline const GUID& kCaller = IReport::iid;

inline std::string wordsOn(const std::vector<PageSection>& sections) {
  std::string words;
  const auto add = [&](const std::string& more) {
    words += (words.empty() || more.empty() ? "" : " ") + more;
  };
  for (const PageSection& section : sections)
    for (const PageObject& object : section.objects) {
      for (const PageLine& line : object.lines)
        for (const PageText& text : line.texts) add(text.text);
      for (const PageSheet& subreport : object.subreport) add(wordsOn(subreport.sections));
    }
  return words;
}

inline Variant pathOf(const std::vector<int32_t>& numbers) {
  QMArray<int32_t> list;
  for (int32_t number : numbers) list.Add(number);
  Variant path;
  REQUIRE(MakeSafeArray(list, &path) == S_OK);
  return path;
}

// What stands on a page, from the stream that viewers get.
inline std::string wordsOfStream(const VARIANT& bytes) {
  PageContent content;
  must(readPage(::bytesOf(bytes), content));
  return wordsOn(content.sections);
}

template <class Report>
struct Viewed : Report {
  using Report::Report;
  void setUp(int32_t linesOnPage) {
    RDReportDefinition& report = this->report.definition();
    const int32_t paper =
        report.GetPrinter() ? report.GetPrinter()->GetPaperSize().cy : UnPrinter().GetPaperSize().cy;
    report.SetPageMargins({720, 720, 720, paper - 720 - linesOnPage * 240});
    this->fillTables();
    must(this->report.document().GetPrintExportJob(job));
  }
  // A second group within the first. Its sections, which show nothing, take no lines.
  void groupByItem() {
    this->report.addGroup(this->report.field("T.Item"));
    for (RDSection* section : this->report.definition().GetSections())
      if (section->GetObjects().IsEmpty()) section->SetHeight(0);
  }
  std::string show(uint32_t page, const ViewContext& view = {}, const std::string& selection = "") {
    Variant bytes;
    REQUIRE(job->RenderEPF(view, selection, page, &bytes, kCaller) == S_OK);
    return wordsOfStream(bytes);
  }
  void checkReady(VRPrintingProgress state) {
    CHECK(job->GetState() == state);
    CHECK_FALSE(this->report.document().IsPrintFormatting());
  }
  PrintExportJob* job = nullptr;
};

}  // namespace vr
