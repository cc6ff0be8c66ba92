/*
 * Checks how pictures stored in a database, or placed in a header, come out on paper, in rendered
 * pages and in the preview picture. Tests make their picture bytes in memory or with Photos::draw,
 * and Photos::save puts them in a SQLite table and saves a report over it. The report is then
 * reopened and printed. The PDF is examined with pdfimages and pdftoppm, and rendered pages are
 * drawn into a bitmap. stripesAt turns a column of pixels into text, so that both routes can be
 * held against the same expected string.
 */
#include <filesystem>

#include "database/definition/database_definition.h"
#include "framework/document/summary_info.h"
#include "model/IReport.h"
#include "output/content/page_reader_api.h"
#include "pdf_pages.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/metafile.h"
#include "platform/draw/turned_jpeg.h"
#include "report/bands/layout_edits.h"
#include "report/definition/report_definition.h"
#include "report/document/report_template.h"
#include "report/fields/field_manager.h"
#include "report/objects/blob_object.h"
#include "report/objects/object_format.h"
#include "report/objects/ole_object.h"
#include "support/hex.h"
#include "support/orders_report.h"
#include "support/sqlite_rows.h"
#include "support/test_pch.h"
#include "support/turned_photo.h"

using namespace vr;

namespace {

// A database of photos, and a report that shows one below the other.
struct Photos : TestFolder {
  const std::string file = *this / "photos.rpt", pdf = *this / "photos.pdf";

  // Writes one row for each string, with NULL for an empty one. The design callback gets the
  // picture field once it is in the report, so it can reach the section and the definition from
  // it, and its changes are made before the report is saved.
  void save(const std::vector<std::string>& photos, const std::function<void(RDBlobFieldObject&)>& design) {
    SqliteDatabase database(*this / "photos.db");
    database.execute("CREATE TABLE photos(id INTEGER PRIMARY KEY, picture BLOB)");
    for (const std::string& bytes : photos) {
      std::string hex = hexOf(bytes);
      // Only the digits may stay, because an SQLite blob literal x'...' allows nothing else
      // between its quotes.
      std::erase_if(hex, [](char c) { return !std::isxdigit(uint8_t(c)); });
      const std::string value = bytes.empty() ? "NULL" : "x'" + hex + "'";
      database.execute("INSERT INTO photos(picture) VALUES (" + value + ")");
    }
    Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
    REQUIRE(document->OnNewDocument());
    RDReportDefinition& report = *document->GetReportDefinition();
    addOrdersTables(report.GetDatabaseDefinition(), {*this / "photos.db"}, {"Photos"});
    RDFieldDefinition* picture = nullptr;
    checkOrders(report.GetFieldManager().FindFieldByName("Photos.picture", picture));
    RDSection& details = *report.GetSection(AreaKind::Detail);
    SetSectionHeight(report, details, 1500, true);
    design(static_cast<RDBlobFieldObject&>(InsertObject(
        report, std::make_unique<RDBlobFieldObject>(&details, picture), details, {0, 0, 2880, 1440})));
    checkOrders(document->SaveToFile(file, false));
  }

  // A page of that size in points, as the program writes it in one of its formats.
  std::string draw(const char* format, const std::string& size, const std::string& shapes, const char* dpi) {
    // The PDF has no cross-reference table, so the tool that reads it has to find the objects by
    // scanning. The stream length is computed from the shapes, which may be empty for a white
    // page.
    writeFile(*this / "drawn.pdf",
              "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj 2 0 obj<</Type/Pages/Kids[3 0 R]/Count "
              "1>>endobj 3 0 obj<</Type/Page/Parent 2 0 R/Contents 4 0 R/MediaBox[0 0 " +
                  size + "]>>endobj 4 0 obj<</Length " + std::to_string(shapes.size()) + ">>stream\n" +
                  shapes + "\nendstream endobj trailer<</Root 1 0 R>>");
    // The folder is emptied first so that it holds just the new file. The first directory entry is
    // then the picture, whatever extension pdftoppm gave it.
    std::filesystem::remove_all(*this / "drawn");
    std::filesystem::create_directory(*this / "drawn");
    outputOf({"pdftoppm", "-r", dpi, format, "-singlefile", *this / "drawn.pdf", *this / "drawn/page"});
    return readFile(std::filesystem::directory_iterator(*this / "drawn")->path());
  }
};

// The stripes of pure colours down a column of the picture, with their heights in twips: "green600 blue600"
std::string stripesAt(const Bitmap& picture, int column, int twipsOfPixel) {
  std::string stripes;
  const auto colourAt = [&](int y) -> std::string {
    const uint32_t pixel = picture.row(y)[column];
    const int red = pixel >> 16 & 0xFF, green = pixel >> 8 & 0xFF, blue = pixel & 0xFF;
    // The wide thresholds allow for JPEG losses and smoothed edges. White gives an empty name, but
    // black falls through to blue, so a bitmap must be whitened before anything is drawn on it.
    return red > 200 && green > 200 ? "" : red > 128 ? "red" : green > blue ? "green" : "blue";
  };
  for (int y = 0, end; y < picture.height(); y = end) {
    const std::string colour = colourAt(y);
    for (end = y + 1; end < picture.height() && colourAt(end) == colour;) ++end;
    // Heights are rounded to 100 twips to forgive a pixel at an edge: 29 pixels of 20 twips are
    // 580 and read as 600. White gaps are left out, so stripes next to each other in the text need
    // not touch.
    if (!colour.empty())
      stripes += (stripes.empty() ? "" : " ") + colour +
                 std::to_string(std::lround((end - y) * twipsOfPixel / 100.0) * 100);
  }
  return stripes;
}

}  // namespace

TEST_CASE("Pictures from a database print; a JPEG keeps its bytes, and one that repeats is stored once") {
  Photos folder;
  Bitmap green(40, 20);
  for (int y = 0; y < 20; ++y) std::fill_n(green.row(y), 40, 0xFF00C000);
  // At 72 dpi a point is a pixel, so this is a white JPEG of 40 x 20 pixels.
  const std::string png = writePng(green), jpeg = folder.draw("-jpeg", "40 20", "", "72");
  folder.save({png, jpeg, "", png, "damaged"}, [](RDBlobFieldObject&) {});
  OpenReport(folder.file).printTo(folder.pdf);
  writeFile(folder / "found.txt", outputOf({"pdfimages", "-list", folder.pdf}));
  // Two heading lines are skipped, then the encoding and the object number are printed. The first
  // and fourth rows share object 2, and the NULL and damaged rows add no picture.
  CHECK(outputOf({"awk", "NR > 2 { printf \"%s %s|\", $9, $11 }", folder / "found.txt"}) ==
        "image 2|jpeg 3|image 2|");
  outputOf({"pdfimages", "-all", folder.pdf, folder / "found"});
  // pdfimages counts from 000, so 001 is the second picture, the JPEG.
  CHECK(readFile(folder / "found-001.jpg") == jpeg);
}

TEST_CASE("A photo that a telephone took upright stands so on paper, in the viewer and on web pages") {
  Photos folder;
  // Green at the left, blue at the right, as the sensor lay. Seen upright, green is above.
  const std::string stored =
      folder.draw("-jpeg", "80 40", "0 1 0 rg 0 0 40 40 re f 0 0 1 rg 40 0 40 40 re f", "72");
  folder.save({turnedPhoto(stored, 6)}, [](RDBlobFieldObject& photo) {
    RDReportObjectFormat format = *photo.GetObjectFormat();
    format.edit().canGrow = true;
    checkOrders(photo.SetObjectFormat(format));
  });
  OpenReport report(folder.file);
  report.printTo(folder.pdf);
  outputOf({"pdftoppm", "-r", "72", "-png", "-singlefile", folder.pdf, folder / "page"});
  // At 72 dpi a pixel is 20 twips. Column 40 lies 4 pixels inside the picture, past a margin of 36
  // pixels, or 720 twips.
  CHECK(stripesAt(*readPicture(readFile(folder / "page.png")), 36 + 4, 20) == "green600 blue600");
  writeFile(folder / "found.txt", outputOf({"pdfimages", "-list", folder.pdf}));
  // Width and height have changed places from the stored 80 x 40, so the pixels themselves were
  // turned, and the result is still a JPEG.
  CHECK(outputOf({"awk", "NR > 2 { printf \"%s %s %s\", $4, $5, $9 }", folder / "found.txt"}) == "40 80 jpeg");

  std::string path;
  REQUIRE(report.job().RenderPageToFile({}, 1, path, IReport::iid) == S_OK);
  PageContent content;
  checkOrders(readPage(readFile(path), content));
  std::filesystem::remove(path);
  REQUIRE(content.pictures.size() == 1);
  CHECK(orientationOfJpeg(bytesOf(content.pictures[0])) == kNotTurned);  // A browser would turn it again.
  const auto drawn = std::make_shared<Bitmap>(200, 200);
  CDC dc = CDC::onBitmap(drawn);
  dc.PatBlt({0, 0, 200, 200}, WHITENESS);
  drawPage(content, dc);
  // Here a pixel is 15 twips and the page starts at its margins, so column 4 needs no offset. Each
  // stripe is 40 pixels, 600 twips.
  CHECK(stripesAt(*drawn, 4, 15) == "green600 blue600");
}

TEST_CASE("A logo in the header of each page is stored once") {
  Photos folder;
  folder.save({"", "", ""}, [](RDBlobFieldObject& photo) {
    RDReportDefinition& report = *photo.GetReportDefinition();
    // Two details of 9000 twips do not fit on one page, so the three rows make three pages, each
    // with the header. The rows are NULL, which leaves the logo as the only picture in the list.
    SetSectionHeight(report, *photo.GetSection(), 9000, true);
    RDSection& header = *report.GetSection(AreaKind::Page, 0);
    SetSectionHeight(report, header, 1500, true);
    OwnedOleItem logo(new RDOleItem(*report.GetDocument()));
    REQUIRE(logo->CreateStaticFromDib(Bitmap(40, 20)));
    InsertObject(report, std::make_unique<RDOleObject>(&header, std::move(logo)), header, {0, 0, 2880, 1440});
  });
  OpenReport(folder.file).printTo(folder.pdf);
  writeFile(folder / "found.txt", outputOf({"pdfimages", "-list", folder.pdf}));
  CHECK(outputOf({"awk", "NR > 2 { printf \"%s %s|\", $1, $11 }", folder / "found.txt"}) == "1 2|2 2|3 2|");
}

TEST_CASE("A report's preview picture takes no more of a photo than file dialogs show") {
  constexpr uint32_t kGreen = 0xFF00C000;
  Photos folder;
  Bitmap photo(2000, 1000);
  // One fill covers the whole photo, which relies on the rows lying one after another in memory.
  std::fill_n(photo.row(0), 2000 * 1000, kGreen);
  folder.save({writePng(photo)}, [](RDBlobFieldObject&) {});
  OpenReport report(folder.file);
  // This has to be set before printing, as the thumbnail is read afterwards.
  report.document().SetSavePreview(true);
  report.printTo(folder.pdf);
  const std::string block = report.document().GetSummaryInfo()->GetThumbnail();
  // At four bytes a pixel the full photo would take 8,000,000 bytes.
  CHECK(block.size() < 200'000);
  const auto picture = Metafile::read(std::string_view(block).substr(16), {21000, 29700});
  REQUIRE(picture);
  const auto page = std::make_shared<Bitmap>(210, 297);  // a pixel for each millimetre
  CDC::onBitmap(page).PlayMetafile(*picture, {0, 0, 210, 297});
  // The field is 2880 x 1440 twips, or 2 x 1 inches, which is about 51 x 25 millimetres and as
  // many pixels. The tolerance of 5 percent allows for rounding at the edges.
  CHECK(std::count(page->row(0), page->row(0) + 210 * 297, kGreen) == doctest::Approx(51 * 25).epsilon(0.05));
}

TEST_CASE("Pictures of four formats are cropped, grow, and go on at the next page") {
  // Green above blue, at the left of both a red strip that the report cuts off. 600 x 300 twips.
  constexpr char kShapes[] =
      "1 0 0 rg 0 0 7.5 15 re f 0 1 0 rg 7.5 7.5 22.5 7.5 re f 0 0 1 rg 7.5 0 22.5 7.5 re f";
  Photos folder;
  std::vector<std::string> photos;
  // At 96 dpi the page becomes 40 x 20 pixels of 15 twips. The PNG must come first, because the
  // bitmap file below is made from photos[0].
  for (const char* format : {"-png", "-jpeg", "-tiff"})
    photos.push_back(folder.draw(format, "30 15", kShapes, "96"));
  photos.push_back(writeBitmapFile(*readPicture(photos[0])));
  folder.save(photos, [](RDBlobFieldObject& photo) {
    // The crop of 150 twips is the width of the red strip, 7.5 points. The scale makes a stripe of
    // 150 twips 600 high, so each picture takes 1200.
    photo.RestoreCropScale({{150, 0, 0, 0}, 4000, 4000});
    RDReportObjectFormat format = *photo.GetObjectFormat();
    format.edit().canGrow = true;
    // Both the picture and its section must be allowed to split, or the third picture would not be
    // divided between the pages.
    format.edit().keepTogether = false;
    checkOrders(photo.SetObjectFormat(format));
    RDReportDefinition& report = *photo.GetReportDefinition();
    for (RDSection* section : report.GetSections()) {
      SetSectionHeight(report, *section, section == photo.GetSection() ? 100 : 0, true);
      section->GetDesignOptions().edit().keepTogether = false;
    }
    // The bottom margin takes what is left of the paper, so that exactly 2800 twips remain for the
    // details on each page.
    report.SetPageMargins({720, 720, 720, report.GetPrinter()->GetPaperSize().cy - 720 - 2800});
  });
  OpenReport report(folder.file);
  report.printTo(folder.pdf);
  // Four pictures of 1200 make 4800 twips. The first page holds 600 + 600 + 600 + 600 + 400 =
  // 2800, and the other 200 of the third green stripe open the second page.
  const char* const pages[] = {"green600 blue600 green600 blue600 green400",
                               "green200 blue600 green600 blue600"};
  for (int page : {1, 2}) {
    CAPTURE(page);
    const std::string number = std::to_string(page);
    outputOf({"pdftoppm", "-r", "72", "-png", "-f", number, "-singlefile", folder.pdf, folder / number});
    CHECK(stripesAt(*readPicture(readFile(folder / (number + ".png"))), 36 + 4, 20) == pages[page - 1]);

    std::string path;
    REQUIRE(report.job().RenderPageToFile({}, uint32_t(page), path, IReport::iid) == S_OK);
    PageContent content;
    checkOrders(readPage(readFile(path), content));
    std::filesystem::remove(path);
    const auto drawn = std::make_shared<Bitmap>(200, 200);
    CDC dc = CDC::onBitmap(drawn);
    dc.PatBlt({0, 0, 200, 200}, WHITENESS);
    drawPage(content, dc);
    CHECK(stripesAt(*drawn, 4, 15) == pages[page - 1]);
  }
}
