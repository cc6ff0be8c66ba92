// A browser follows the links of a viewer's documents: each leads to something that the report has.
#include <filesystem>
#include <map>
#include <regex>

#include "automation/pages/view_text.h"
#include "output/export/translator.h"
#include "output/formatting/subreport/customers.h"
#include "output/print/viewed.h"
#include "platform/base/percent.h"
#include "support/folder.h"

using namespace vr;

namespace {

// Takes a link apart as a viewer would and asks the job for what it names. A key that the link
// lacks reads as an empty string, which stands for the first page or for no group.
bool leads(PrintExportJob& job, const std::string& query) {
  std::map<std::string, std::string> asked;
  // Values end at "&" or ";", so a query can be read with its "&amp;" still escaped: "amp" is
  // followed by ";" and not by "=", and is passed over as a key.
  static const std::regex kPart("(\\w+)=([^&;]*)");
  for (std::sregex_iterator at(query.begin(), query.end(), kPart), end; at != end; ++at)
    asked[(*at)[1]] = percentDecoded((*at)[2].str());
  ViewContext view{.groupPath = GroupPathFrom(asked["group"]).value};
  if (TakeSubreportView(asked["subreport"], view)) return false;

  const std::string group = asked["find"] + asked["open"];
  uint32_t page = asked["page"].empty() ? 1 : uint32_t(std::stoul(asked["page"]));
  const uint32_t wanted = page;
  // The job can answer with a page other than the one asked for, so success isn't enough and the
  // number must come back unchanged.
  if (group.empty()) return job.GetPage(view, page, kCaller) == S_OK && page == wanted;
  const Variant path = GroupPathArray(GroupPathFrom(group).value);
  return job.GetPageNumberForGroup(view, "", path, page, kCaller) == S_OK && page > 0;
}

template <class Report>
struct Browsed : Viewed<Report> {
  using Viewed<Report>::Viewed;

  // Answers how many links the document has.
  int follow(const std::string& stream,
             const std::function<HRESULT(const PageExportTranslator::Conversion&)>& convert) {
    REQUIRE(translator.Load() == S_OK);
    REQUIRE(convert({stream, output, "v", true}) == S_OK);
    std::filesystem::remove(stream);
    const std::string html = readFile(output);
    static const std::regex kLink("href=\"([^\"]*)\"");
    int count = 0;
    // A bad link fails its CHECK but doesn't end the loop, so the count covers the whole document.
    for (std::sregex_iterator at(html.begin(), html.end(), kLink), end; at != end; ++at, ++count) {
      const std::string link = (*at)[1];
      CAPTURE(link);
      CHECK((link.starts_with("v?") && leads(*this->job, link)));
    }
    return count;
  }
  int followPage(uint32_t number, const ViewContext& view = {}) {
    std::string stream;
    // The base class depends on the template's parameter, so its members are found through this.
    REQUIRE(this->job->RenderPageToFile(view, number, stream, kCaller) == S_OK);
    return follow(stream, [&](auto& conversion) {
      return translator.ConvertPage(conversion, view.groupPath, vrToolbarAtTopPageStyle, vrToolbarSearchBox);
    });
  }
  int followTree(uint16_t levels) {
    const Variant none;
    std::string stream;
    REQUIRE(this->job->RenderTotallerHTML(nullptr, {.root = none, .levels = levels, .mostGroups = none},
                                          stream, kCaller) == S_OK);
    return follow(stream, [&](auto& conversion) { return translator.ConvertTotaller(conversion, {}, {}); });
  }

  TestFolder folder;
  // The path is built from the folder, which must therefore be declared before it.
  const std::string output = folder / "view.html";
  PageExportTranslator translator;
};

}  // namespace

TEST_CASE("Every link of the navigator, of a page and of the group tree leads somewhere") {
  Browsed<Book> book;
  book.groupByItem();
  book.setUp(3);
  std::vector<int> links;
  for (uint32_t number = 1; number <= 5; ++number) links.push_back(book.followPage(number));
  for (uint32_t number = 1; number <= 2; ++number)
    links.push_back(book.followPage(number, {.groupPath = {1, {1}}}));
  for (uint16_t levels : {0, 1}) links.push_back(book.followTree(levels));
  // The counts stand in the order of the calls: pages 1 to 5 of the whole report, two pages of one
  // group's view, then the tree with levels 0 and with levels 1.
  CHECK(links == std::vector{2, 5, 3, 5, 3, 1, 2, 11, 6});

  Browsed<Customers> customers(std::vector<std::pair<std::string, int>>{{"Ana", 2}, {"Bo", 3}});
  customers.subreport->SetOnDemand(true);
  customers.setUp(5);
  // The subreport is opened on demand, and the page with two customers is expected to hold two
  // links.
  CHECK(customers.followPage(1) == 2);
}
