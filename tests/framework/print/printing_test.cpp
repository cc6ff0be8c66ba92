// Pages that are drawn in twips, as other programs see them in the PDF.
#include <signal.h>
#include <sys/resource.h>

#include <filesystem>

#include "framework/draw/font_manager.h"
#include "framework/picture/global_dib.h"
#include "framework/print/printer.h"
#include "platform/draw/bitmap.h"
#include "support/folder.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// Members are built in this order and destroyed in reverse: the printer takes path and letter,
// fonts and dc need the printer, and page draws on dc. The folder therefore outlives everything
// that works inside it.
struct Job {
  TestFolder folder;
  const std::string path = folder / "report, final.pdf";
  const DEVMODE letter{.fields = DM_PAPERSIZE, .paperSize = DMPAPER_LETTER};
  std::unique_ptr<Printer> printer = CreatePrinterForReport("PDF", "PDF", path, &letter, false);
  FontManager fonts{printer.get()};
  std::unique_ptr<CDC> dc = printer->MakeDC();
  QMDrawContext page{*dc};
  Job() { page.SetReferenceContext(&printer->GetDrawContext()); }
};

}  // namespace

TEST_CASE_FIXTURE(Job, "a printed page has its words, lines, clipping and picture") {
  CHECK(page.GetPhysicalPageSize() == printer->GetPaperSize());  // also before the document begins
  LogicalFont* font = fonts.GetFont({.face = "Arial", .size = 240});
  REQUIRE(page.StartDoc("Sizes"));
  REQUIRE(page.StartPage());
  page.SelectFont(font);
  page.PlacedTextOut({{1440, 1440}, "Größe € of all orders"});
  page.SelectFont(font, 90);
  page.PlacedTextOut({{720, 6000}, "Reading upwards"});
  page.SelectFont(font, 270);
  page.PlacedTextOut({{11000, 3000}, "Going downwards"});
  page.SelectPen({.width = 60, .color = rgb(255, 0, 0)});
  page.MoveTo({2000, 3000});
  page.LineTo({6000, 3000});
  Bitmap green(1, 1);
  green.row(0)[0] = 0xFF00FF00;
  GlobalDib picture;
  REQUIRE_FALSE(picture.CreateFromBitmap(green));
  CHECK(page.DrawBitmap(picture, {2000, 8000, 4000, 9000}));
  const Brush blue{.color = rgb(0, 0, 255)};
  page.IntersectClipRect({2000, 4000, 4000, 6000});
  // The brush covers far more than the clip rectangle, so blue right of x 4000 would show that
  // clipping failed.
  page.FillRect({0, 0, 12000, 15000}, &blue);
  page.SelectClipRgn({});
  REQUIRE(page.EndPage());
  REQUIRE(page.StartPage());
  // The font does not carry over to a new page and has to be selected again.
  CHECK(page.GetFont() == nullptr);
  page.SelectFont(font);
  page.TextOutString({1440, 1440}, "Second page");
  REQUIRE(page.EndPage());
  REQUIRE(page.EndDoc());

  const std::string words = outputOf({"pdftotext", path, "-"});
  // pdftotext ends each page with a form feed, so the last phrase must open the second page.
  for (const char* phrase : {"Größe € of all orders", "Reading upwards", "Going downwards", "\fSecond page"})
    CHECK_MESSAGE(words.find(phrase) != words.npos, words);

  // At 72 dots per inch a pixel is 1440 / 72 = 20 twips, hence the division by 20 below.
  // -singlefile draws only the first page and adds .png to the name.
  outputOf({"pdftoppm", "-r", "72", "-png", "-singlefile", path, folder / "page"});
  const Bitmap pixels = readPicture(readFile(folder / "page.png")).value();
  // Points in pairs, one inside a shape and one just beyond: the line ends at x 6000, pixel 300,
  // and the probe at 6200 reads pixel 310, still white.
  const struct {
    Point twips;
    uint32_t colour;
  } cases[] = {
      {{4000, 3000}, 0xFF0000}, {{6200, 3000}, 0xFFFFFF},  // the line
      {{2100, 4100}, 0x0000FF}, {{4100, 5000}, 0xFFFFFF},  // the clipped area
      {{3900, 8900}, 0x00FF00}, {{3900, 9100}, 0xFFFFFF},  // the picture
  };
  for (auto& [twips, colour] : cases) CHECK((pixels.row(twips.y / 20)[twips.x / 20] & 0xFFFFFF) == colour);
}

TEST_CASE_FIXTURE(Job, "a job that does not end well leaves the old file whole") {
  // Each subcase runs with a fresh Job, so this file is there before every failure and is compared
  // after it.
  writeFile(path, "old");
  SUBCASE("aborted") {
    REQUIRE((page.StartDoc("x") && page.StartPage() && page.EndPage()));
    CHECK(page.EndDoc(true));
    CHECK_FALSE(page.StartPage());
  }
  SUBCASE("in a folder that is not there") {
    CHECK_FALSE(page.StartDoc("x", folder / "missing/report.pdf"));
    CHECK_FALSE(page.StartPage());
    CHECK_FALSE(page.EndDoc());
  }
  SUBCASE("in a forbidden folder") {
    CHECK_FALSE(page.StartDoc("x", "/proc/report.pdf"));  // to everybody
  }
  SUBCASE("on a full disk") {
    REQUIRE((page.StartDoc("x") && page.StartPage()));
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small{100, before.rlim_max};
    // By default SIGXFSZ ends the process; ignored, it lets a write past 100 bytes fail with an
    // error.
    auto handler = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    const bool printed = page.EndPage() && page.EndDoc();
    // The limit holds for the whole process, so it is lifted before the check can report anything.
    setrlimit(RLIMIT_FSIZE, &before);
    signal(SIGXFSZ, handler);
    CHECK_FALSE(printed);
  }
  CHECK(readFile(path) == "old");
  // The one entry is the old file, so no partial output stays beside it.
  CHECK(std::distance(std::filesystem::directory_iterator(folder.path), {}) == 1);
}

TEST_CASE_FIXTURE(Job, "an output file stands in for the port, for one document") {
  for (const std::string& file : {folder / "other.pdf", std::string()}) {
    // In the second round this shows that the first document went to other.pdf alone; the empty
    // name then falls back to path.
    CHECK_FALSE(std::filesystem::exists(path));
    REQUIRE((page.StartDoc("x", file) && page.StartPage() && page.EndPage() && page.EndDoc()));
    CHECK(readFile(file.empty() ? path : file).starts_with("%PDF"));
  }
  CHECK_FALSE(printer->GetDrawContext().StartDoc("only measures"));
}
