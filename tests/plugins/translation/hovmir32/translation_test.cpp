// A viewer's HTML, from the report to the document.
#include <filesystem>
#include <fstream>
#include <regex>

#include "framework/base/variant.h"
#include "model/IReport.h"
#include "output/export/translator.h"
#include "output/formatting/book.h"
#include "output/print/print_export_job.h"
#include "output/print/view_context.h"
#include "output/print/viewed.h"
#include "support/folder.h"

using namespace vr;

namespace {

// A book with its print job and translator, which runs the whole way: the job renders a page or a
// tree to a stream file, the translator turns that into HTML at output, and the text is read back.
// Each call overwrites the output of the one before.
struct ViewedBook : Book {
  TestFolder folder;
  PrintExportJob* job = nullptr;
  PageExportTranslator translator;
  const std::string output = folder / "view.html", url = "http://host/view?report=7";

  ViewedBook() {
    fillTables();
    must(report.document().GetPrintExportJob(job));
    REQUIRE(translator.Load() == S_OK);
  }
  std::string document() const {
    std::ifstream file(output);
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    // The tidy program must be installed. It exits with 0 when it has neither errors nor warnings,
    // so a mere warning fails the check too.
    CHECK(std::system(("tidy -e -q '" + output + "'").c_str()) == 0);
    return text;
  }
  std::string page(uint32_t number, VRHTMLPageStyle style, bool links) {
    std::string stream;
    REQUIRE(job->RenderPageToFile({}, number, stream, IReport::iid) == S_OK);
    REQUIRE(translator.ConvertPage({stream, output, url, links}, {}, style, vrToolbarRefreshButton) == S_OK);
    std::filesystem::remove(stream);
    return document();
  }
  std::string tree(const GroupPath& open, bool links, const GroupPath& root = {}) {
    const Variant none = Variant::missing();
    std::string stream;
    REQUIRE(job->RenderTotallerHTML(nullptr, {.root = none, .mostGroups = none}, stream, IReport::iid) ==
            S_OK);
    REQUIRE(translator.ConvertTotaller({stream, output, url, links}, root, open) == S_OK);
    std::filesystem::remove(stream);
    return document();
  }
};

// "TEXT: what its link adds to the address", one after the other.
std::vector<std::string> linksIn(const std::string& html) {
  // The address already has a query, so what a link adds follows an escaped "&amp;". The raw
  // string needs its own delimiter because the pattern itself contains a parenthesis followed by a
  // quote. Links to other addresses don't match and are left out.
  static const std::regex kLink(
      R"re(<a[^>]* href="http://host/view\?report=7&amp;([^"]*)"[^>]*>(?:<span[^>]*>)?([^<]*))re");
  std::vector<std::string> links;
  for (std::sregex_iterator at(html.begin(), html.end(), kLink), end; at != end; ++at)
    links.push_back((*at)[2].str() + ": " + (*at)[1].str());
  return links;
}

}  // namespace

TEST_CASE("A page leads to other pages, and to the views of its groups") {
  ViewedBook book;
  const std::string page = book.page(1, vrToolbarAtTopPageStyle, true);
  CHECK(linksIn(page) == std::vector<std::string>{"Refresh: page=1&amp;refresh=1", "A: group=0",
                                                  "/A: group=0", "B: group=1", "/B: group=1", "C: group=2",
                                                  "/C: group=2"});
  // A text that isn't part of a group's header or footer stays a plain span.
  CHECK(page.find(">a2</span>") != std::string::npos);
  CHECK(linksIn(book.page(1, vrToolbarAtTopPageStyle, false)).empty());
}

TEST_CASE("The group tree is a nested list, whose groups lead to their pages") {
  ViewedBook book;
  GroupPath second;
  // The path leads to the second group, counted from 0, which is why B is the current one below.
  second.enter(1, 1);
  const std::string tree = book.tree(second, true);
  CHECK(linksIn(tree) == std::vector<std::string>{"A: find=0", "B: find=1", "C: find=2"});
  for (const int32_t group : {0, 1, 2}) {
    uint32_t page = 0;
    // The numbers in the find links are tried on the job itself, so they are known to lead to a
    // page.
    CHECK(book.job->GetPageNumberForGroup({}, "", pathOf({group}), page, IReport::iid) == S_OK);
    CHECK(page > 0);
  }
  CHECK(tree.find("target=\"VantrelViewerPageFrame\" class=\"current\">B</a>") != std::string::npos);
  CHECK(book.tree(second, true, second) == tree);  // It leads into the same view wherever it begins.
  // Without links the names remain as plain spans.
  CHECK(book.tree(second, false).find("<li><span>A</span></li>") != std::string::npos);
}
