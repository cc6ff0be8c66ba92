// Random reports whose sections and objects are hidden by conditions. Exports that go through the records
// show the same records and totals as the pages. VR_SEEDS=FIRST-LAST runs more of them.
#include <set>
#include <sstream>

#include "client/Area.h"
#include "client/Areas.h"
#include "client/viewer/page_source.h"
#include "random_looks.h"
#include "random_report.h"
#include "random_selection.h"
#include "report/document/report_document.h"
#include "support/exported_file.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/seeds.h"
#include "support/shown_words.h"

using namespace vr;
using client::Application;
using client::Report;

// "#12" of a record, "N1=3" and "S1=45" of a group.
static std::set<std::string> recordsAndTotalsIn(std::string text) {
  for (char& c : text)
    if (c == '<' || c == '>') c = ' ';
  std::istringstream words(text);
  std::set<std::string> found;
  for (std::string word; words >> word;) {
    const bool isRecord = word.size() > 1 && word[0] == '#' && isdigit(uint8_t(word[1])),
               isTotal = word.find('=') == 2 && (word[0] == 'N' || word[0] == 'S');
    if (isRecord || isTotal) found.insert(word);
  }
  return found;
}

static std::string wordsOfPages(const Report& report) {
  report.setDisplayProgressDialog(false);
  client::PageSource source(report.get());
  return wordsOnPages(source);
}

static std::string without(const std::set<std::string>& words, const std::set<std::string>& others) {
  std::string left;
  for (const std::string& word : words)
    if (!others.contains(word)) left += word + " ";
  return left;
}

TEST_CASE("Sheets and XML have the records and totals that pages show, whatever conditions hide") {
  const SampleDatabase shop(BackEnd::Sqlite, randomShop(BackEnd::Sqlite));
  const Application application = Application::create();
  const TestFolder folder("/dev/shm");
  forEachSeed({1, 2, 3}, [&](uint32_t seed) {
    const Report report = RandomReport::design(application, shop, seed).report;
    // A header counts again on each page that repeats it.
    for (const client::Area& area : report.Areas())
      if (area.Kind() == vrGroupHeader) area.setRepeatGroupHeader(false);
    Chance chance(seed);
    const std::string conditions = hideRandomly(*documentOf(report.get()).GetReportDefinition(), chance);
    CAPTURE(conditions);
    std::string words;
    if (!failureOf([&] { words = wordsOfPages(report); }).empty()) return;  // A grid may not fit on a page.
    const std::set<std::string> shown = recordsAndTotalsIn(words);
    for (const VRExportFormatType format : {vrEFTXML, vrEFTExcel80, vrEFTExcel80Tabular}) {
      CAPTURE(format);
      const std::string path = folder / "exported";
      exportTo(report, format, path);
      const std::set<std::string> exported = recordsAndTotalsIn(
          format == vrEFTXML ? readFile(path) : outputOf({"unzip", "-p", path, "xl/worksheets/*.xml"}));
      CHECK(without(shown, exported) == "");
      CHECK(without(exported, shown) == "");
    }
  });
}
