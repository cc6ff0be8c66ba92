// The formats that are fed with pages, by real reports.
#include <filesystem>
#include <regex>

#include "library_export.h"
#include "orders/orders_database.h"
#include "orders/orders_report.h"
#include "output/export/options_api.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/kept_report.h"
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
  std::string textOfPdf(const std::string& path, const std::string& first = "1",
                        const std::string& last = "99") {
    return outputOf({"pdftotext", "-f", first, "-l", last, path, "-"});
  }
};

// Each link of a document, and whether it leads to a file beside it or to a place within it.
std::vector<std::string> deadLinks(const std::string& folder, const std::string& html) {
  static const std::regex kLink("href=\"([^\"]*)\"");
  std::vector<std::string> dead;
  for (std::sregex_iterator link(html.begin(), html.end(), kLink), end; link != end; ++link) {
    const std::string to = (*link)[1];
    const bool leads = to[0] == '#' ? html.find("id=\"" + to.substr(1) + '"') != html.npos
                                    : std::filesystem::exists(folder + '/' + to);
    if (!leads) dead.push_back(to);
  }
  return dead;
}

size_t countOf(std::string_view text, std::string_view part) {
  size_t count = 0;
  for (size_t at = 0; (at = text.find(part, at)) != text.npos; at += part.size()) ++count;
  return count;
}

}  // namespace

TEST_CASE_FIXTURE(Orders, "An exported PDF says what the printed one says, and keeps to a range of pages") {
  const std::string printed = folder / "printed.pdf", exported = folder / "exported.pdf";
  report->printTo(printed);
  LibraryExport pdf("k7mpdf");
  writeFile(exported, pdf.run(report->document()));
  outputOf({"qpdf", "--check", exported});
  CHECK(textOfPdf(exported) == textOfPdf(printed));

  ExportPageRangeOptions range{.onlyRange = 1, .firstPage = 2, .lastPage = 3};
  writeFile(exported, pdf.run(report->document(), 0, &range));
  CHECK(textOfPdf(exported) == textOfPdf(printed, "2", "3"));
  range = {.onlyRange = 1, .firstPage = 50, .lastPage = 60};
  CHECK(pdf.tryRun(report->document(), 0, &range));
}

TEST_CASE_FIXTURE(Orders, "Rich text has a page for each of the report, and keeps to a range") {
  LibraryExport rtf("k7mrtf");
  const std::string all = rtf.run(report->document());
  CHECK(all.substr(0, 6) == "{\\rtf1");
  CHECK(countOf(all, "{") == countOf(all, "}"));
  CHECK(countOf(all, "\\pagebb") == 3);
  CHECK(countOf(all, "Orders by country and customer") ==
        2);  // the title of the document, and that of the report
  ExportPageRangeOptions range{.onlyRange = 1, .firstPage = 2, .lastPage = 2};
  CHECK(countOf(rtf.run(report->document(), 0, &range), "\\pagebb") == 0);
  CHECK(LibraryExport("k7mwordw").run(report->document()) == all);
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

TEST_CASE_FIXTURE(Orders, "The user is asked for the options that a client does not set") {
  auto script = [](uint16_t dialog) {
    return DialogScript(dialog).step("look", looksRight());
  };
  const std::string exported = folder / "exported.pdf", page = folder / "orders.html";
  LibraryExport pdf("k7mpdf"), text("k7mtext"), html("k7mhtml");
  script(50470).press(1001).setText(1002, "3").setText(1003, "2").press(IDOK).queue();
  writeFile(exported, pdf.run(report->document()));
  CHECK(countOf(textOfPdf(exported), "\f") == 2);

  script(50471).setText(1000, "50").press(IDOK).queue();
  const std::string lines = text.run(report->document(), 2);
  CHECK(countOf(lines.substr(0, lines.find('\f')), "\n") == 50);

  script(50472).setText(1000, page).check(1002).check(1003).press(IDOK).queue();
  html.run(report->document(), 3);
  CHECK(countOf(readFile(page), "href=") == 2);

  for (auto [library, format, dialog] :
       {std::tuple{&pdf, 0, 50470}, std::tuple{&text, 2, 50471}, std::tuple{&html, 3, 50472}}) {
    DialogScript(uint16_t(dialog)).press(IDCANCEL).queue();
    CHECK(library->tryRun(report->document(), uint32_t(format)) == error::userCancelled);
  }
  CHECK(DialogScript::failures() == "");
}
