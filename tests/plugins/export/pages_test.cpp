// The formats that are fed with pages, by real reports.
#include <filesystem>
#include <random>
#include <regex>

#include "dialogs/export-pages.h"
#include "dialogs/export-records.h"
#include "library_export.h"
#include "office.h"
#include "output/export/options_api.h"
#include "output/print/pdf_pages.h"
#include "platform/base/percent.h"
#include "platform/window/script.h"
#include "report/bands/layout_edits.h"
#include "report/definition/report_definition.h"
#include "report/objects/blob_object.h"
#include "report/objects/object_format.h"
#include "report/objects/ole_object.h"
#include "support/dialog_look.h"
#include "support/hex.h"
#include "support/kept_report.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/sqlite_rows.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// The counts expected below, such as 4 pages, 3 section breaks and 12 links, belong to this number
// of orders. Another number may move the page breaks and change them.
constexpr int kOrders = 150;

// Members are destroyed in reverse order, so the report is closed before the folder that holds its
// files goes away.
struct Orders {
  TestFolder folder;
  std::unique_ptr<OpenReport> report;

  // The steps build on each other: the database is filled, the report over it is saved, and then
  // that file is opened.
  Orders() {
    SqliteDatabase database(folder / "orders.db");
    generateOrders(database, kOrders);
    saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
    report = std::make_unique<OpenReport>(folder / "orders.rpt");
  }
};

// Each link of a document, and whether it leads to a file beside it or to a place within it.
std::vector<std::string> deadLinks(const std::string& folder, const std::string& html) {
  static const std::regex kLink("href=\"([^\"]*)\"");
  // Gathers just the links that lead nowhere, so an empty result is the good one. A dead link that
  // occurs twice is listed twice.
  std::vector<std::string> dead;
  for (std::sregex_iterator link(html.begin(), html.end(), kLink), end; link != end; ++link) {
    const std::string to = (*link)[1];
    // "#p2" needs id="p2" in the same text. Other links are taken as names relative to the folder
    // and decoded first, so "a%20b.html" is looked for as "a b.html".
    const bool leads = to[0] == '#' ? html.find("id=\"" + to.substr(1) + '"') != html.npos
                                    : std::filesystem::exists(folder + '/' + percentDecoded(to));
    if (!leads) dead.push_back(to);
  }
  return dead;
}

}  // namespace

TEST_CASE_FIXTURE(Orders, "An exported PDF says what the printed one says, and keeps to a range of pages") {
  const std::string printed = folder / "printed.pdf", exported = folder / "exported.pdf";
  // The printed file is the reference: text is compared line by line and page by page, not byte by
  // byte.
  report->printTo(printed);
  LibraryExport pdf("k7mpdf");
  ExportPageRangeOptions range;
  writeFile(exported, pdf.run(report->document(), 0, &range));
  outputOf({"qpdf", "--check", exported});
  const std::vector<std::vector<std::string>> pages = linesOfPdf(printed);
  // The iterators below reach up to begin() + 3, so the test must stop here if there are fewer
  // pages.
  REQUIRE(pages.size() == 4);
  CHECK(linesOfPdf(exported) == pages);

  range = {.onlyRange = 1, .firstPage = 2, .lastPage = 3};
  writeFile(exported, pdf.run(report->document(), 0, &range));
  // Pages count from 1 and both ends belong to the range. Pages 2 to 3 are thus the elements 1 and
  // 2, and begin() + 3 is the excluded end.
  CHECK(linesOfPdf(exported) == std::vector(pages.begin() + 1, pages.begin() + 3));
  range = {.onlyRange = 1, .firstPage = 50, .lastPage = 60};
  // The range lies wholly behind the 4 pages. That has to be reported as an error, which is any
  // result other than zero.
  CHECK(pdf.tryRun(report->document(), 0, &range));
}

TEST_CASE("Pictures have all their pixels in an export, and a JPEG its bytes") {
  KeptReport report{KeptReport::Bare()};
  const TestFolder& folder = report.folder;
  writeFile(folder / "white.pdf",
            "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj 2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>"
            "endobj 3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 400]>>endobj trailer<</Root 1 0 R>>");
  // At 72 dots an inch a point becomes one pixel, so the page of 600 by 400 points gives a JPEG of
  // that size. With -singlefile the name gets no page number.
  outputOf({"pdftoppm", "-r", "72", "-jpeg", "-singlefile", folder / "white.pdf", folder / "white"});
  const std::string jpeg = readFile(folder / "white.jpg");
  std::string hex = hexOf(jpeg);
  // A blob literal of SQLite takes nothing but hexadecimal digits between its quotes, so anything
  // else in the dump has to go.
  std::erase_if(hex, [](char c) { return !std::isxdigit(uint8_t(c)); });
  SqliteDatabase database(folder / "photos.db");
  database.execute("CREATE TABLE photos(picture BLOB)");
  database.execute("INSERT INTO photos VALUES (x'" + hex + "')");

  RDReportDefinition& definition = report.definition();
  addOrdersTables(definition.GetDatabaseDefinition(), {folder / "photos.db"}, {"Photos"});
  RDSection& details = report.details();
  // The height comes before the objects and exceeds both of them, which end at 400 and 300.
  SetSectionHeight(definition, details, 500, true);
  InsertObject(definition, std::make_unique<RDBlobFieldObject>(&details, &report.field("Photos.picture")),
               details, {0, 0, 600, 400});
  OwnedOleItem logo(new RDOleItem(report.document()));
  Bitmap colours(500, 300);  // more than a palette holds
  // Row and column make the colour: x 300 and y 2 give 0xFF02012C. From y 256 on the extra bit is
  // lost in the full alpha, so colours repeat, but 256 * 500 = 128000 different ones remain.
  for (int y = 0; y < colours.height(); ++y)
    for (int x = 0; x < colours.width(); ++x) colours.row(y)[x] = 0xFF000000 | uint32_t(y << 16 | x);
  // The item has to have its picture before the next statement moves it into the object, as logo
  // is empty after that.
  REQUIRE(logo->CreateStaticFromDib(colours));
  // The place is 500 units wide, at 1440 an inch about 104 dots of a printer with 300 an inch. All
  // 500 pixels must be found in the file nevertheless.
  InsertObject(definition, std::make_unique<RDOleObject>(&details, std::move(logo)), details,
               {700, 0, 1200, 300});

  ExportPageRangeOptions all;
  const std::string pdf = folder / "exported.pdf";
  writeFile(pdf, LibraryExport("k7mpdf").run(report.document(), 0, &all));
  // With -all, pdfimages writes a JPEG stream as it is stored, which allows the comparison of
  // bytes below. Files are numbered from 000 in the order of the pictures.
  outputOf({"pdfimages", "-all", pdf, folder / "found"});
  CHECK(readFile(folder / "found-000.jpg") == jpeg);
  const std::optional<Bitmap> found = readPicture(readFile(folder / "found-001.png"));
  REQUIRE(found);
  CHECK(std::pair(found->width(), found->height()) == std::pair(500, 300));
  // One sweep covers all 500 * 300 pixels, from the start of the first row to the end of the last.
  // It relies on rows that follow each other in memory without gaps.
  CHECK(std::equal(found->row(0), found->row(299) + 500, colours.row(0)));

  const std::string rtf = LibraryExport("k7mrtf").run(report.document(), 0, &all);
  CHECK(countOf(rtf, "\\jpegblip") == 1);
  CHECK(countOf(rtf, "\\pngblip") == 1);
  // No file name is set, so the document has to carry both pictures within itself.
  ExportHtmlOptions html;
  const std::string document = LibraryExport("k7mhtml").run(report.document(), 3, &html);
  CHECK(countOf(document, "data:image/jpeg;base64,/9j/") == 1);
  CHECK(countOf(document, "data:image/png;base64,iVBOR") == 1);
}

// The letterhead's pixels are random, so that none are packed away.
TEST_CASE("A large letterhead on every page makes no large files") {
  constexpr size_t kRecords = 250, kPages = 4;
  KeptReport report(kRecords);
  RDReportDefinition& definition = report.definition();
  RDSection& header = *definition.GetSection(AreaKind::Page, 0);
  SetSectionHeight(definition, header, 720, true);
  Bitmap noise(1000, 500);
  // The fixed seed gives the same noise in every run, so the sizes compared below don't vary from
  // run to run.
  std::mt19937 random(1);
  for (int y = 0; y < noise.height(); ++y)
    for (int x = 0; x < noise.width(); ++x) noise.row(y)[x] = 0xFF000000 | uint32_t(random());
  OwnedOleItem logo(new RDOleItem(report.document()));
  REQUIRE(logo->CreateStaticFromDib(noise));
  InsertObject(definition, std::make_unique<RDOleObject>(&header, std::move(logo)), header,
               {0, 0, 1440, 720});

  // The place of 1440 by 720 units is 1 by half an inch, hence 300 by 150 dots of 3 bytes: 135000
  // bytes. whole is the size of the PNG with all 1000 by 500 pixels.
  const size_t whole = writePng(noise).size(), printed = 300 * 150 * 3;  // 300 dots an inch
  ExportPageRangeOptions all;
  const std::string rtf = LibraryExport("k7mrtf").run(report.document(), 0, &all);
  const size_t pages = countOf(rtf, "\\pngblip");
  CHECK(pages >= kPages);
  // Two digits for each of 135000 bytes make 270000, and the factor 2.5 leaves 67500 a page for
  // everything else. All the pixels of the noise would take about 3 million digits a page.
  CHECK(rtf.size() < pages * printed * 2.5);  // Each byte has two digits there.

  LibraryExport html("k7mhtml");
  ExportHtmlOptions options;
  const std::string document = html.run(report.document(), 3, &options);
  CHECK(countOf(document, "<img") == 1);
  CHECK(countOf(document, "<use") == pages - 2);
  // Base64 turns 3 bytes into 4 characters, so two copies of the picture take about 2.67 times its
  // size and three take 4 times. The limit therefore rules out a copy for each page.
  CHECK(document.size() < 3 * whole);

  const std::string first = html.settings / "a.html";
  options = {.fileName = first.c_str(), .separatedPages = 1};
  html.run(report.document(), 3, &options);
  // The second page refers to a picture named after the first file, so the pages share it.
  CHECK(countOf(readFile(html.settings / "a-2.html"), "src=\"./a-picture1.png\"") == 1);
  // The file beside the pages keeps the full width of 1000 pixels, unlike the rich text, which is
  // held to about the printed size.
  CHECK(readPicture(readFile(html.settings / "a-picture1.png"))->width() == noise.width());
}

TEST_CASE("A click on an object of an exported PDF leads to its link") {
  const struct {
    // An empty address means that no link may appear at all. In the other the blank becomes %20
    // and é its two UTF-8 bytes, %C3%A9. The parentheses get a backslash, because they delimit
    // strings in a PDF.
    std::string link, address;
  } cases[] = {{"https://example.org/a (é)", "/URI(https://example.org/a%20\\(%C3%A9\\))"},
               {"file:///etc/passwd", ""}};  // nobody is led to files
  for (auto& c : cases) {
    CAPTURE(c.link);
    // A new report for each case, so that the link of the case before is not still set.
    Orders orders;
    RDReportDocument& document = orders.report->document();
    // An object of the page header is repeated on all pages, which is why 4 links are expected
    // below.
    RDReportObject& shown = *document.GetReportDefinition()->GetSection(AreaKind::Page)->GetObjects()[0];
    // The format is a copy, so the changed link has to be handed back with SetObjectFormat.
    RDReportObjectFormat format = *shown.GetObjectFormat();
    format.edit().hyperlink = c.link;
    must(shown.SetObjectFormat(format));
    ExportPageRangeOptions all;
    const std::string pdf = LibraryExport("k7mpdf").run(document, 0, &all);
    CHECK(countOf(pdf, "/Subtype/Link") == (c.address.empty() ? 0 : 4));  // one on each page
    if (!c.address.empty()) CHECK(countOf(pdf, c.address) == 4);
    writeFile(orders.folder / "linked.pdf", pdf);
    outputOf({"qpdf", "--check", orders.folder / "linked.pdf"});
  }
}

TEST_CASE_FIXTURE(Orders, "Rich text has a page for each of the report, and keeps to a range") {
  LibraryExport rtf("k7mrtf");
  ExportPageRangeOptions range;
  const std::string all = rtf.run(report->document(), 0, &range);
  CHECK(all.substr(0, 6) == "{\\rtf1");
  // Groups in rich text nest by braces, and one left open or closed twice would spoil the rest of
  // the document.
  CHECK(countOf(all, "{") == countOf(all, "}"));
  // The breaks stand between the pages: 4 pages have 3, and the single page of the range below has
  // none.
  CHECK(countOf(all, "\\sect") == 3);
  // Shapes lie above each other by their numbers in the whole document.
  CHECK(countOf(all, "\\shpz0{") == 1);
  CHECK(countOf(all, "Orders by country and customer") ==
        2);  // the title of the document, and that of the report
  range = {.onlyRange = 1, .firstPage = 2, .lastPage = 2};
  CHECK(countOf(rtf.run(report->document(), 0, &range), "\\sect") == 0);
  // This library is run without options and has to give the same bytes as the full range of the
  // other.
  CHECK(LibraryExport("k7mwordw").run(report->document()) == all);
}

// The condition is evaluated when the test is registered, before any test runs, so hasOffice()
// can't depend on something a test sets up.
TEST_CASE_FIXTURE(Orders, "LibreOffice shows rich text on as many pages as the report has" *
                              doctest::skip(!hasOffice())) {
  ExportPageRangeOptions all;
  writeFile(folder / "orders.rtf", LibraryExport("k7mrtf").run(report->document(), 0, &all));
  convertToPdf({folder / "orders.rtf"}, folder.path);
  CHECK(linesOfPdf(folder / "orders.pdf").size() == 4);
}

TEST_CASE_FIXTURE(Orders,
                  "HTML is one document, or one for each page, and its navigator leads to all of them") {
  LibraryExport html("k7mhtml");
  // The blank in the name is deliberate: links between the pages have to encode it, and deadLinks
  // decodes it before it looks for the file.
  const std::string target = html.settings / "orders 1.html";
  const struct {
    const char* fileName;
    bool navigator, separated;
    // One document with a navigator has the 12 links of all its pages together. When the pages are
    // separated, the first file has just its own 2.
    size_t files, links;  // beside each other; in the first
  } cases[] = {
      {nullptr, false, false, 0, 0},        {nullptr, true, false, 0, 12},
      {nullptr, true, true, 0, 12},  // Without a name there is one document.
      {target.c_str(), true, false, 1, 12}, {target.c_str(), false, true, 4, 0},
      {target.c_str(), true, true, 4, 2},
  };
  for (auto& c : cases) {
    ExportHtmlOptions options{
        .fileName = c.fileName, .pageNavigator = c.navigator, .separatedPages = c.separated};
    const std::string delivered = html.run(report->document(), 3, &options);
    size_t files = 0;
    for (auto& entry : std::filesystem::directory_iterator(html.settings.path)) {
      // Whatever else lies in the settings folder must not be counted as a page.
      if (entry.path().extension() != ".html") continue;
      ++files;
      CHECK(deadLinks(html.settings.path, readFile(entry.path())).empty());
    }
    CHECK(files == c.files);
    // With a name the document is read from its file, without one it is what the library
    // delivered.
    const std::string first = c.fileName ? readFile(target) : delivered;
    CHECK(deadLinks(html.settings.path, first).empty());
    CHECK(countOf(first, "href=") == c.links);
    // Separated pages leave one page in the first file, otherwise all 4 are in the one document.
    CHECK(countOf(first, "class=\"page\"") == (c.files > 1 ? 1 : 4));
    // The next case counts files from zero and may write the same names, so none of these may
    // stay.
    for (auto& entry : std::filesystem::directory_iterator(html.settings.path))
      if (entry.path().extension() == ".html") std::filesystem::remove(entry.path());
  }
}

TEST_CASE("A document that cannot be written leaves what was there") {
  KeptReport report(3);
  LibraryExport html("k7mhtml");
  // Two ways to fail: the folder of the first path doesn't exist, and the second path is itself a
  // folder.
  for (const char* place : {"missing/a.html", "folder.html"})
    for (const int separated : {0, 1}) {
      // The inner folder keeps folder.html from being empty, because a plain remove would succeed
      // on an empty one. Where both exist already, the call does nothing.
      std::filesystem::create_directories(html.settings / "folder.html/full");
      const std::string path = html.settings / place;
      ExportHtmlOptions options{.fileName = path.c_str(), .separatedPages = separated};
      CHECK(html.tryRun(report.document(), 3, &options));
      CHECK(std::filesystem::exists(html.settings / "folder.html/full"));
      // No entry whose name begins with a dot may stay behind after the failure.
      for (auto& entry : std::filesystem::directory_iterator(html.settings.path))
        CHECK(entry.path().filename().string()[0] != '.');
    }
}

TEST_CASE_FIXTURE(Orders, "Of several pages none changes when one of them cannot be written") {
  const std::string first = folder / "orders.html";
  writeFile(first, "before");
  // A folder takes the name of the third page. The first two could be written, so the test shows
  // that they are not put in place before the third has failed.
  std::filesystem::create_directories(folder / "orders-3.html/full");
  ExportHtmlOptions options{.fileName = first.c_str(), .separatedPages = 1};
  CHECK(LibraryExport("k7mhtml").tryRun(report->document(), 3, &options));
  // The message has to name the page that failed, not the file the client asked for.
  CHECK(QMGetCurrentError()->GetRootMessage().find("orders-3.html\" cannot be written") != std::string::npos);
  // The old content of the first page must survive, and the second page, which didn't exist
  // before, must not appear.
  CHECK(readFile(first) == "before");
  CHECK(!std::filesystem::exists(folder / "orders-2.html"));
}

TEST_CASE_FIXTURE(Orders, "The user is asked for the options that a client does not set") {
  const std::string page = folder / "orders.html", document = folder / "orders.xml";
  const struct {
    const char* library;
    uint32_t format;
    DialogScript script;
    // The PDF and the text are judged by what is delivered. HTML and XML go to the names typed
    // into their dialogs, so those checks read the files instead.
    std::function<bool(const std::string& delivered)> isRight;
  } cases[] = {
      {"k7mpdf", 0,
       DialogScript(pageRangeDialog::kTemplate)
           .press(pageRangeDialog::kOnlyRange)
           .keys("3")
           .setText(pageRangeDialog::kLast, "2"),
       [&](const std::string& pdf) {
         writeFile(folder / "exported.pdf", pdf);
         return linesOfPdf(folder / "exported.pdf").size() == 2;
       }},
      {"k7mtext", 2, DialogScript(linesPerPageDialog::kTemplate).setText(linesPerPageDialog::kLines, "50"),
       [](const std::string& text) {
         // The first form feed ends the first page, and the 50 line ends before it are the number
         // entered in the dialog.
         return countOf(text.substr(0, text.find('\f')), "\n") == 50;
       }},
      {"k7mhtml", 3,
       DialogScript(htmlDialog::kTemplate)
           .setText(htmlDialog::kFile, page)
           .check(htmlDialog::kNavigator)
           .check(htmlDialog::kSeparated),
       [&](const std::string&) {
         // Navigator and separated pages together give the first file 2 links, as in the test of
         // HTML above.
         return countOf(readFile(page), "href=") == 2;
       }},
      {"k7mxml", 0,
       DialogScript(xmlDialog::kTemplate)
           .setText(xmlDialog::kFile, document)
           .check(xmlDialog::kPictures, false),
       [&](const std::string&) {
         return readFile(document).starts_with("<?xml");
       }},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.library));
    LibraryExport library(c.library);
    // The script is queued before the export starts, since the dialog opens during run. A copy is
    // extended, so the case itself stays as it was written.
    DialogScript(c.script).step("look", looksRight()).press(IDOK).queue();
    CHECK(c.isRight(library.run(report->document(), c.format)));
    // The second run gets a script that does nothing but cancel, and the export has to end with
    // the error for that instead of using default options.
    DialogScript(c.script.templateId()).press(IDCANCEL).queue();
    CHECK(library.tryRun(report->document(), c.format) == error::userCancelled);
  }
  // What went wrong inside a dialog is collected while the scripts play, so it is asked for once
  // at the end.
  CHECK(DialogScript::failures() == "");
}
