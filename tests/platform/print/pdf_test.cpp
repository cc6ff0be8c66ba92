// What stands in the PDF that a job writes, seen by other programs.
#include <doctest/doctest.h>
#include <malloc.h>

#include "platform/draw/bitmap.h"
#include "platform/print/pdf_writer.h"
#include "platform/print/printer.h"
#include "support/folder.h"

using namespace vr;

namespace {

DEVMODE a4(int16_t orientation = DMORIENT_PORTRAIT) {
  DEVMODE mode;
  mode.fields = DM_PAPERSIZE | DM_ORIENTATION;
  mode.paperSize = DMPAPER_A4;
  mode.orientation = orientation;
  return mode;
}

// The height is negated because a negative LOGFONT height means that of the characters, not of the
// whole cell. Angles are tenths of a degree: 900 runs straight up.
LOGFONT font(const char* face, int32_t height, int32_t escapement = 0) {
  LOGFONT f;
  f.faceName = face;
  f.height = -height;
  f.escapement = f.orientation = escapement;
  return f;
}

// Prints one page, lets qpdf check the file and returns its path. A second call with the same
// folder overwrites the first file, so a test must read what it needs before that.
template <typename Draw>
std::string onePage(const TestFolder& folder, Draw draw, const std::string& title = "A page") {
  std::string path = folder / "page.pdf";
  PrintJob job("PDF", path, a4());
  REQUIRE_FALSE(job.StartDoc(title));
  draw(job.StartPage());
  REQUIRE_FALSE(job.EndPage());
  REQUIRE_FALSE(job.EndDoc());
  CHECK(job.path() == path);
  CHECK(outputOf({"qpdf", "--check", path}).find("No syntax or stream encoding errors") != std::string::npos);
  return path;
}

bool contains(const std::string& text, const std::string& part) {
  return text.find(part) != std::string::npos;
}

// A page as pixels, one for each 20 twips: 72 an inch.
struct Picture {
  int width = 0;
  std::string pixels;
  explicit Picture(const std::string& pdf) {
    // Without smoothing each pixel has a pure colour that can be compared exactly. The tool
    // appends .ppm to the name it is given.
    outputOf({"pdftoppm", "-r", "72", "-aa", "no", "-aaVector", "no", "-singlefile", pdf, pdf});
    std::string bytes = readFile(pdf + ".ppm");
    int height = 0, head = 0;
    // %n stores how many characters were read but does not count as a result, hence 2. One white
    // space character separates the header from the pixels, hence the + 1 below.
    REQUIRE(sscanf(bytes.c_str(), "P6 %d %d 255%n", &width, &height, &head) == 2);
    pixels = bytes.substr(size_t(head) + 1);
  }
  uint32_t at(int xTwips, int yTwips) const {  // 0xRRGGBB
    // Three bytes a pixel and no padding between rows: the point 1500, 1500 is pixel 75 of row 75.
    // Behind the last pixel the result is 1, which no test expects as a colour. An x beyond the
    // width would run into the next row.
    size_t i = size_t(yTwips / 20 * width + xTwips / 20) * 3;
    return i + 2 < pixels.size()
               ? uint8_t(pixels[i]) << 16 | uint8_t(pixels[i + 1]) << 8 | uint8_t(pixels[i + 2])
               : 1;
  }
};

}  // namespace

TEST_CASE("every word is found") {
  struct Row {
    LOGFONT font;
    const char* text;
  };
  const Row rows[] = {
      {font("Arial", 200), "Größe €"},
      {font("Times New Roman", 200), "Ωμέγα καὶ ἄλφα"},
      {font("Courier New", 160), "f(x) = \\alpha"},  // brackets and a backslash
      {font("Arial", 200), "hard\u00A0space"},       // a search means a plain one
      {font("Arial", 200), "5 \u03A9 or 5 \u2126"},  // one glyph, two characters
      {font("Arial", 200, 900), "upwards"},
      {font("Arial", 200, 300), "slanted words"},
      {font("Arial", 200, 1800), "reversed"},
  };
  TestFolder folder;
  std::string path = onePage(folder, [&](CDC& dc) {
    int32_t y = 1000;
    for (auto& row : rows) {
      dc.SelectFont(row.font);
      // y is raised before it is used, so the first row stands at 2500.
      dc.TextOut({4000, y += 1500}, row.text);
    }
  });
  std::string text = outputOf({"pdftotext", path, "-"});
  for (auto& row : rows) {
    std::string wanted = row.text;
    // The hard space is two bytes in UTF-8, so two are replaced by one.
    if (size_t hard = wanted.find("\u00A0"); hard != wanted.npos) wanted.replace(hard, 2, " ");
    CAPTURE(wanted);
    CHECK(contains(text, wanted));
  }
  std::string fonts = outputOf({"pdffonts", path});
  // The plus sign ends the tag of a font that is embedded in part. The space after the name rules
  // out other styles such as a bold one.
  for (const char* name : {"+LiberationSans ", "+LiberationSerif ", "+LiberationMono "})
    CHECK(contains(fonts, name));
  CHECK(readFile(path).size() < 60'000);  // parts of fonts that are 300 KB and more
}

TEST_CASE("what the clip hides is not found") {
  TestFolder folder;
  std::string path = onePage(folder, [](CDC& dc) {
    dc.SelectFont(font("Arial", 200));
    dc.SelectClipRects({{2000, 2000, 6000, 6000}});
    // Each of these lies wholly beyond one side of the clip: left, right, above, below. The next
    // four cross one side each and must stay in the text, although only a part is visible.
    for (Point at : {Point{500, 3000}, {7000, 3000}, {3000, 1000}, {3000, 7000}}) dc.TextOut(at, "hidden");
    for (Point at : {Point{1800, 3000}, {5900, 3000}, {3000, 1900}, {3000, 5900}}) dc.TextOut(at, "cut");
    dc.TextOut({3000, 3000}, "shown");
  });
  const std::string found = outputOf({"pdftotext", path, "-"});
  CHECK(contains(found, "shown"));
  CHECK(contains(found, "cut"));
  CHECK_FALSE(contains(found, "hidden"));
}

TEST_CASE("a page looks as it was drawn") {
  constexpr Color red = rgb(255, 0, 0), blue = rgb(0, 0, 255);
  TestFolder folder;
  Picture page(onePage(folder, [&](CDC& dc) {
    dc.FillSolidRect({1000, 1000, 2000, 2000}, red);
    dc.SelectPen({PenStyle::Solid, 100, blue});
    dc.MoveTo({3000, 1500});
    dc.LineTo({5000, 1500});

    Bitmap halves(2, 2);  // the left half green, the right lower quarter transparent
    halves.row(0)[0] = halves.row(1)[0] = 0xFF00FF00;
    halves.row(0)[1] = 0xFF0000FF;
    // With alpha 0 the colour must not show: the page stays white there.
    halves.row(1)[1] = 0x00123456;
    dc.DrawBitmap(halves, {1000, 3000, 3000, 5000}, {0, 0, 2, 2});
    dc.DrawBitmap(halves, {5000, 3000, 6000, 4000}, {1, 0, 2, 1});  // a part of it

    dc.SaveDC();
    // Two separate rectangles: the gap between them at x 2500 must stay white, which a single
    // enclosing box would not give.
    dc.SelectClipRects({{1000, 6000, 2000, 7000}, {3000, 6000, 4000, 7000}});
    dc.FillSolidRect({0, 0, 10000, 10000}, red);
    dc.RestoreDC();

    dc.FillSolidRect({1000, 8000, 2000, 9000}, rgb(0, 0, 0));
    // Overlaps the right half of the black square: 1500 to 2000 turns white, and the bare paper
    // from 2000 to 2500 turns black.
    dc.InvertRect({1500, 8000, 2500, 9000});

    // Four rows of clear bits take the text colour and four of set bits the background, so bands
    // are 4 * 15 = 60 twips high. From the top at 9600, 9630 is in a blue band, 9690 in a red one
    // and 9750 in the next blue one.
    Brush stripes{BrushStyle::Pattern, {}, 0, {0, 0, 0, 0, 255, 255, 255, 255}};  // cells of 15 twips
    dc.SetTextColor(blue);
    dc.SetBkColor(red);
    dc.FillRect({1200, 9600, 2400, 10800}, stripes);
  }));
  struct Row {
    int x, y;
    uint32_t color;
  };
  // Points just outside guard the edges: 980 and 2020 lie a pixel or so beyond the area from 1000
  // to 2000. The line is 100 wide around 1500, so 1420 and 1580 are outside it.
  constexpr Row rows[] = {
      {1500, 1500, 0xFF0000}, {980, 1500, 0xFFFFFF},  {2020, 1500, 0xFFFFFF},  // area
      {4000, 1500, 0x0000FF}, {4000, 1420, 0xFFFFFF}, {4000, 1580, 0xFFFFFF},  // line
      {1500, 3500, 0x00FF00}, {1500, 4500, 0x00FF00}, {2500, 3500, 0x0000FF},
      {2500, 4500, 0xFFFFFF},                                                  // picture
      {5500, 3500, 0x0000FF}, {4900, 3500, 0xFFFFFF},                          // its part
      {1500, 6500, 0xFF0000}, {2500, 6500, 0xFFFFFF}, {3500, 6500, 0xFF0000},  // clip
      {1200, 8500, 0x000000}, {1800, 8500, 0xFFFFFF}, {2200, 8500, 0x000000},  // inverted
      {1800, 9630, 0x0000FF}, {1800, 9690, 0xFF0000}, {1800, 9750, 0x0000FF},  // pattern
  };
  for (auto& row : rows) {
    CAPTURE(row.x);
    CAPTURE(row.y);
    CHECK(page.at(row.x, row.y) == row.color);
  }
}

TEST_CASE("what was selected holds on the next page") {
  TestFolder folder;
  PrintJob job("PDF", folder / "pages.pdf", a4());
  REQUIRE_FALSE(job.StartDoc("two"));
  CDC& first = job.StartPage();
  first.SelectFont(font("Courier New", 300));
  first.SetTextColor(rgb(255, 0, 0));
  first.SelectClipRects({{0, 0, 3000, 3000}});
  REQUIRE_FALSE(job.EndPage());
  CDC& second = job.StartPage();
  // Font, colour and clip were set on the first page and are not selected again.
  second.TextOut({1000, 1000}, "ABC");
  second.FillSolidRect({2500, 2000, 4000, 2500}, rgb(0, 0, 255));
  // The second page is still open, and EndDoc has to end it as well.
  REQUIRE_FALSE(job.EndDoc());
  CHECK(contains(outputOf({"pdffonts", "-f", "2", job.path()}), "LiberationMono"));
  // Picture renders only the first page of a file, so the second is taken out into a file of its
  // own.
  outputOf({"qpdf", job.path(), "--pages", ".", "2", "--", folder / "second.pdf"});
  Picture page(folder / "second.pdf");
  CHECK(page.at(2900, 2200) == 0x0000FF);
  // The rectangle reaches to 4000, but the clip from the first page ends at 3000.
  CHECK(page.at(3100, 2200) == 0xFFFFFF);
}

TEST_CASE("a JPEG picture keeps its bytes") {
  TestFolder folder;
  std::string path = onePage(folder, [](CDC& dc) {
    dc.FillSolidRect({0, 0, 12000, 8000}, rgb(200, 100, 50));
  });
  // The JPEG is made from a page of our own, so the test needs no picture file.
  outputOf({"pdftoppm", "-r", "8", "-jpeg", "-singlefile", path, folder / "picture"});
  std::string jpeg = readFile(folder / "picture.jpg");
  path = onePage(folder, [&](CDC& dc) {
    CHECK(drawJpeg(dc, jpeg, {1000, 1000, 3000, 4000}));
    CHECK(drawJpeg(dc, jpeg, {4000, 1000, 6000, 4000}));
    // A picture cut off within its header is refused, and nothing of it may disturb the page.
    for (size_t length : {0, 3, 10, 40}) CHECK_FALSE(drawJpeg(dc, jpeg.substr(0, length), {0, 0, 100, 100}));
    dc.DrawBitmap(Bitmap(8, 8), {1000, 8000, 2000, 9000}, {0, 0, 8, 8});  // pixels again
  });
  outputOf({"pdfimages", "-all", path, folder / "found"});
  // With -all a JPEG is extracted as it is stored, so equal bytes mean that it was not packed
  // anew.
  CHECK(readFile(folder / "found-000.jpg") == jpeg);
  std::string list = outputOf({"pdfimages", "-list", path});
  CHECK(contains(list, "jpeg"));
  CHECK(readFile(path).size() < jpeg.size() + 3000);  // twice on the page, once in the file
  // A CDC that only measures cannot take the JPEG as it is, and the caller learns that from the
  // result.
  CDC elsewhere = CDC::forMeasuring();
  CHECK_FALSE(drawJpeg(elsewhere, jpeg, {0, 0, 9, 9}));
}

TEST_CASE("pages have the paper's size, and the document its title") {
  TestFolder folder;
  // The title has letters beyond ASCII and brackets, which also delimit strings in a PDF.
  std::string path = onePage(
      folder, [](CDC&) {}, "Größe (1)");
  std::string information = outputOf({"pdfinfo", path});
  CHECK(contains(information, "Größe (1)"));
  CHECK(contains(information, "(A4)"));
  PrintJob job("PDF", path, a4(DMORIENT_LANDSCAPE));
  REQUIRE_FALSE(job.StartDoc("wide"));
  for (int i = 0; i < 3; ++i) {
    job.StartPage();
    REQUIRE_FALSE(job.EndPage());
  }
  REQUIRE_FALSE(job.EndDoc());
  information = outputOf({"pdfinfo", path});
  // Points are twips divided by 20: 16839 / 20 = 841.95 and 11907 / 20 = 595.35, with the long
  // side first for landscape.
  CHECK(contains(information, "841.95 x 595.35"));
  CHECK(contains(information, "Pages:           3"));
}

TEST_CASE("the same pages give the same bytes, however long each takes to pack") {
  const auto write = [] {
    std::string pdf;
    PdfWriter writer([&](std::string_view bytes) { pdf += bytes; });
    for (size_t page = 0; page < 50; ++page) {
      // Every third page has 300,000 bytes and the others 100, so a small page can be packed long
      // before the large one ahead of it. The order in the file must not follow that.
      writer.addPage(600, 800, "", std::string(page % 3 ? 100 : 300'000, char('a' + page % 26)));
      // A stream between pages takes its number while earlier pages may still be packing, so
      // numbers must not depend on timing either.
      if (page % 7 == 0) writer.writeStream(writer.newNumber(), "", "a picture of the next page");
    }
    CHECK(writer.finish("") == 0);
    return pdf.substr(0, pdf.find("/CreationDate"));  // It and the identity differ.
  };
  const std::string once = write();
  CHECK(once.size() > 1000);
  CHECK(write() == once);
}

#ifndef __SANITIZE_ADDRESS__  // it keeps what was freed
TEST_CASE("memory does not grow with the pages") {
  TestFolder folder;
  PrintJob job("PDF", folder / "long.pdf", a4());
  REQUIRE_FALSE(job.StartDoc("long"));
  size_t after1000 = 0;
  for (int page = 0; page < 10'000; ++page) {
    CDC& dc = job.StartPage();
    dc.SelectFont(font("Arial", 200));
    for (int row = 0; row < 20; ++row) dc.TextOut({1000, 1000 + row * 300}, std::to_string(page * 20 + row));
    REQUIRE_FALSE(job.EndPage());
    // Measured after a thousand pages, when fonts and buffers have been set up. The 9000 pages or
    // so that follow may then add a megabyte in all, about 111 bytes each.
    if (page == 1000) after1000 = mallinfo2().uordblks;
  }
  // Checked before EndDoc, while the job still holds whatever it keeps about its pages.
  CHECK(mallinfo2().uordblks < after1000 + 1'000'000);
  REQUIRE_FALSE(job.EndDoc());
  // The last row of the last page is 9999 * 20 + 19 = 199999, so the document is complete to its
  // end.
  CHECK(contains(outputOf({"pdftotext", "-f", "10000", "-l", "10000", job.path(), "-"}), "199999"));
}
#endif
