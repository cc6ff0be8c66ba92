// Pages to draw on, and what another program reads from them.
#pragma once
#include <cstdio>

#include "platform/print/printer.h"
#include "support/folder.h"
#include "text_tools.h"

namespace vr::textTest {

// Prints into a PDF file and has command line tools tell what is in it. Draw on context, with
// nextPage between pages, then call read or words once, as either ends the document; fonts needs
// the finished file and comes after that.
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
  std::string fonts() const { return outputOf({"pdffonts", job_.path()}); }  // once it was read
  std::map<std::string, Rect> words() {                                      // twips
    constexpr char kWord[] = R"( <word xMin="%lf" yMin="%lf" xMax="%lf" yMax="%lf">%99[^<])";
    auto twips = [](double points) {
      return int32_t(std::lround(points * kTwipsPerPoint));
    };
    std::map<std::string, Rect> found;
    for (const std::string& line : split(read("-bbox"), "\n")) {
      double left, top, right, bottom;
      char word[100];
      // The width of 99 leaves room for the closing zero. Lines that don't describe a word fill
      // fewer than five values and are skipped.
      if (std::sscanf(line.c_str(), kWord, &left, &top, &right, &bottom, word) != 5) continue;
      // Measured from the printable area, as drawing is. A word that occurs twice keeps its last
      // place.
      found[word] = Rect{twips(left), twips(top), twips(right), twips(bottom)}.moved(
          Point{} - context.GetPrintableOffset());
    }
    return found;
  }

 private:
  // The folder is declared before the job, so it exists first and goes last.
  TestFolder folder_;
  PrintJob job_{"PDF", folder_ / "text.pdf", DEVMODE()};

 public:
  QMDrawContext context;
};

inline std::string withoutSpace(std::string text) {
  // Without the cast, bytes of UTF-8 characters could be negative and would be erased too.
  std::erase_if(text, [](char c) { return uint8_t(c) <= ' '; });
  return text;
}

}  // namespace vr::textTest
