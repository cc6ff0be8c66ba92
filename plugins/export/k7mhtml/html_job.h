// Pages as HTML: all in one document, or each in a file of its own.
//
//   orders.html orders-2.html orders-3.html    separated pages, for which a client must name the file
//   orders-picture1.png                        their pictures, each once; one document has them within
//
// The documents are written when the last page has come: they begin with the styles of all.
#pragma once
#include "plugins/export/common/html/html_pages.h"
#include "plugins/export/common/pages/page_job.h"
#include "plugins/export/common/pages/spool.h"

namespace vr {

class HtmlJob : public PageJob {
 public:
  explicit HtmlJob(const FormatJobRequest&);
  void start() override {}  // Outputs are opened at the end.
  void finish() override;

 private:
  struct Written {
    uint32_t number;
    uint64_t begin, end;  // in the spool
  };
  struct Picture {
    size_t hash;          // of all its bytes; with 64 bits, no two pictures have the same by chance
    std::string name;     // of its file
    uint64_t begin, end;  // in the spool
  };

  void write(const PageContent&) override;
  void writeDocument(FormatOutput&);
  void writeFiles();
  std::string nameOf(size_t page) const;  // of its file, without the folder
  std::string linkTo(size_t page) const;
  std::string addressOf(const std::string& picture);
  void writePage(FormatOutput&, size_t page);

  const ExportHtmlOptions& options_;
  const std::string path_, title_;
  const bool separated_;
  HtmlPages html_;
  Spool spool_;
  std::vector<Written> pages_;
  std::vector<Picture> pictures_;  // of separated pages
};

}  // namespace vr
