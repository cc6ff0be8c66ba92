// Pages to draw on, and what another program reads from them.
#pragma once
#include <regex>

#include "platform/print/printer.h"
#include "support/folder.h"
#include "text_tools.h"

namespace vr::textTest {

class Pdf {
 public:
  Pdf() {
    REQUIRE_FALSE(job_.StartDoc("Letters"));
    context.AttachDC(job_);
    context.SetPrinterContext(true);
    REQUIRE(context.StartPage());
  }
  void nextPage() { REQUIRE((context.EndPage() && context.StartPage())); }
  std::string read(const char* how) {
    REQUIRE((context.EndPage() && context.EndDoc()));
    return outputOf({"pdftotext", how, job_.path(), "-"});
  }
  std::map<std::string, Rect> words() {  // twips
    const std::string page = read("-bbox");
    const std::regex word(R"re(xMin="(.*?)" yMin="(.*?)" xMax="(.*?)" yMax="(.*?)">(.*?)<)re");
    std::map<std::string, Rect> found;
    for (std::sregex_iterator m(page.begin(), page.end(), word), end; m != end; ++m) {
      auto twips = [&](size_t i) {
        return int32_t(std::lround(std::stod((*m)[i]) * kTwipsPerPoint));
      };
      found[(*m)[5]] =
          Rect{twips(1), twips(2), twips(3), twips(4)}.moved(Point{} - context.GetPrintableOffset());
    }
    return found;
  }

 private:
  TestFolder folder_;
  PrintJob job_{"PDF", folder_ / "text.pdf", DEVMODE()};

 public:
  QMDrawContext context;
};

inline std::string withoutSpace(std::string text) {
  std::erase_if(text, [](char c) { return uint8_t(c) <= ' '; });
  return text;
}

}  // namespace vr::textTest
