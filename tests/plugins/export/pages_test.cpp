// The formats that are fed with pages, by real reports.
#include <filesystem>
#include <regex>

#include "library_export.h"
#include "office.h"
#include "output/export/options_api.h"
#include "output/print/pdf_pages.h"
#include "platform/base/percent.h"
#include "platform/window/script.h"
#include "report/objects/object_format.h"
#include "support/dialog_look.h"
#include "support/kept_report.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

constexpr int kOrders = 150;

struct Orders {
  TestFolder folder;
  std::unique_ptr<OpenReport> report;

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
  std::vector<std::string> dead;
  for (std::sregex_iterator link(html.begin(), html.end(), kLink), end; link != end; ++link) {
    const std::string to = (*link)[1];
    const bool leads = to[0] == '#' ? html.find("id=\"" + to.substr(1) + '"') != html.npos
                                    : std::filesystem::exists(folder + '/' + percentDecoded(to));
    if (!leads) dead.push_back(to);
  }
  return dead;
}

}  // namespace

TEST_CASE_FIXTURE(Orders, "An exported PDF says what the printed one says, and keeps to a range of pages") {
  const std::string printed = folder / "printed.pdf", exported = folder / "exported.pdf";
  report->printTo(printed);
  LibraryExport pdf("k7mpdf");
  ExportPageRangeOptions range;
  writeFile(exported, pdf.run(report->document(), 0, &range));
  outputOf({"qpdf", "--check", exported});
  const std::vector<std::vector<std::string>> pages = linesOfPdf(printed);
  REQUIRE(pages.size() == 4);
  CHECK(linesOfPdf(exported) == pages);

  range = {.onlyRange = 1, .firstPage = 2, .lastPage = 3};
  writeFile(exported, pdf.run(report->document(), 0, &range));
  CHECK(linesOfPdf(exported) == std::vector(pages.begin() + 1, pages.begin() + 3));
  range = {.onlyRange = 1, .firstPage = 50, .lastPage = 60};
  CHECK(pdf.tryRun(report->document(), 0, &range));
}

TEST_CASE("A click on an object of an exported PDF leads to its link") {
  const struct {
    std::string link, address;
  } cases[] = {{"https://example.org/a (é)", "/URI(https://example.org/a%20\\(%C3%A9\\))"},
               {"file:///etc/passwd", ""}};  // nobody is led to files
  for (auto& c : cases) {
    CAPTURE(c.link);
    Orders orders;
    RDReportDocument& document = orders.report->document();
    RDReportObject& shown = *document.GetReportDefinition()->GetSection(AreaKind::Page)->GetObjects()[0];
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
  CHECK(countOf(all, "{") == countOf(all, "}"));
  CHECK(countOf(all, "\\sect") == 3);
  // Shapes lie above each other by their numbers in the whole document.
  CHECK(countOf(all, "\\shpz0{") == 1);
  CHECK(countOf(all, "Orders by country and customer") ==
        2);  // the title of the document, and that of the report
  range = {.onlyRange = 1, .firstPage = 2, .lastPage = 2};
  CHECK(countOf(rtf.run(report->document(), 0, &range), "\\sect") == 0);
  CHECK(LibraryExport("k7mwordw").run(report->document()) == all);
}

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
  const std::string target = html.settings / "orders 1.html";
  const struct {
    const char* fileName;
    bool navigator, separated;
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
      if (entry.path().extension() != ".html") continue;
      ++files;
      CHECK(deadLinks(html.settings.path, readFile(entry.path())).empty());
    }
    CHECK(files == c.files);
    const std::string first = c.fileName ? readFile(target) : delivered;
    CHECK(deadLinks(html.settings.path, first).empty());
    CHECK(countOf(first, "href=") == c.links);
    CHECK(countOf(first, "class=\"page\"") == (c.files > 1 ? 1 : 4));
    for (auto& entry : std::filesystem::directory_iterator(html.settings.path))
      if (entry.path().extension() == ".html") std::filesystem::remove(entry.path());
  }
}

TEST_CASE("A document that cannot be written leaves what was there") {
  KeptReport report(3);
  LibraryExport html("k7mhtml");
  for (const char* place : {"missing/a.html", "folder.html"})
    for (const int separated : {0, 1}) {
      std::filesystem::create_directories(html.settings / "folder.html/full");
      const std::string path = html.settings / place;
      ExportHtmlOptions options{.fileName = path.c_str(), .separatedPages = separated};
      CHECK(html.tryRun(report.document(), 3, &options));
      CHECK(std::filesystem::exists(html.settings / "folder.html/full"));
      for (auto& entry : std::filesystem::directory_iterator(html.settings.path))
        CHECK(entry.path().filename().string()[0] != '.');
    }
}

TEST_CASE_FIXTURE(Orders, "Of several pages none changes when one of them cannot be written") {
  const std::string first = folder / "orders.html";
  writeFile(first, "before");
  std::filesystem::create_directories(folder / "orders-3.html/full");
  ExportHtmlOptions options{.fileName = first.c_str(), .separatedPages = 1};
  CHECK(LibraryExport("k7mhtml").tryRun(report->document(), 3, &options));
  CHECK(QMGetCurrentError()->GetRootMessage().find("orders-3.html\" cannot be written") != std::string::npos);
  CHECK(readFile(first) == "before");
  CHECK(!std::filesystem::exists(folder / "orders-2.html"));
}

TEST_CASE_FIXTURE(Orders, "The user is asked for the options that a client does not set") {
  const std::string page = folder / "orders.html", document = folder / "orders.xml";
  const struct {
    const char* library;
    uint32_t format;
    DialogScript script;
    std::function<bool(const std::string& delivered)> isRight;
  } cases[] = {
      {"k7mpdf", 0, DialogScript(50470).press(1001).setText(1002, "3").setText(1003, "2"),
       [&](const std::string& pdf) {
         writeFile(folder / "exported.pdf", pdf);
         return linesOfPdf(folder / "exported.pdf").size() == 2;
       }},
      {"k7mtext", 2, DialogScript(50471).setText(1000, "50"),
       [](const std::string& text) {
         return countOf(text.substr(0, text.find('\f')), "\n") == 50;
       }},
      {"k7mhtml", 3, DialogScript(50472).setText(1000, page).check(1002).check(1003),
       [&](const std::string&) {
         return countOf(readFile(page), "href=") == 2;
       }},
      {"k7mxml", 0, DialogScript(50464).setText(1000, document).check(1002, false),
       [&](const std::string&) {
         return readFile(document).starts_with("<?xml");
       }},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.library));
    LibraryExport library(c.library);
    DialogScript(c.script).step("look", looksRight()).press(IDOK).queue();
    CHECK(c.isRight(library.run(report->document(), c.format)));
    DialogScript(c.script.templateId()).press(IDCANCEL).queue();
    CHECK(library.tryRun(report->document(), c.format) == error::userCancelled);
  }
  CHECK(DialogScript::failures() == "");
}
