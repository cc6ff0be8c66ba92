// Random double clicks and searches on the pages of random reports. What opens shows what is seen there, and
// the pointer has told it. VR_SEEDS=FIRST-LAST runs more of them.
#include <iterator>
#include <regex>
#include <set>
#include <sstream>

#include "chance.h"
#include "client/viewer/found_text.h"
#include "random_report.h"
#include "support/handles.h"
#include "support/seeds.h"
#include "support/shown_words.h"

using namespace vr;
using client::OpenableView;
using client::PageSource;
using client::ReportViewName;

namespace {

std::multiset<std::string> wordsIn(const std::string& text) {
  std::istringstream in(text);
  return {std::istream_iterator<std::string>(in), {}};
}

// The words of a group or subreport that the opened view lacks. Some tell of the place among the records or
// pages, which is another there.
std::string lacking(const std::string& opened, const std::string& seen) {
  static const std::regex kOfPlace("[-0-9.,()]+|True|False|begin|end|again|seen\\d+");
  const std::multiset<std::string> there = wordsIn(opened);
  std::string missing;
  for (const std::string& word : wordsIn(seen))
    if (!there.contains(word) && !std::regex_match(word, kOfPlace)) missing += word + " ";
  return missing;
}

class Reader {
 public:
  Reader(const client::Report& report, uint32_t seed) : source_(report.get()), chance_(seed) {}

  // Looks around in a view, and then in one that opens there.
  void read(const ReportViewName& view, int depth = 0) {
    std::vector<OpenableView> opened;
    for (int32_t number = 1; number <= kPages; ++number) {
      const PageContent page = source_.GetPage(view, number);
      for (const PageSection& section : page.sections)
        if (!section.objects.empty() && chance_.oneIn(4)) {
          const Rect place = section.objects[chance_.below(section.objects.size())].rect;
          if (auto found =
                  click(view, page, {anyIn(place.left, place.right), anyIn(place.top, place.bottom)}))
            opened.push_back(*found);
        }
      search(view, page);
      if (page.isLast) break;
    }
    if (depth < 2 && !opened.empty()) read(opened[chance_.below(opened.size())].name, depth + 1);
  }

 private:
  static constexpr int32_t kPages = 6;
  static constexpr size_t kMostPages = 100;

  int32_t anyIn(int32_t from, int32_t to) {
    return from + int32_t(chance_.below(size_t(std::max(to - from, 1))));
  }

  std::optional<OpenableView> click(const ReportViewName& view, const PageContent& page, Point place) {
    CAPTURE(view.group + view.subreport);
    CAPTURE(page.number);
    CAPTURE(place.x);
    CAPTURE(place.y);
    const auto opened = source_.GetViewAt(view, page, place);
    const bool hasGroups = view.subreport.empty() && !source_.GetGroupTree({}).groups.empty();
    if (opened) CHECK((PageSource::MayOpenAt(view, page, place, hasGroups) || !view.subreport.empty()));
    // Where objects or sections lie upon each other, the tests of the viewer say which of them opens.
    std::string seen;
    int objects = 0, sections = 0;
    for (const PageSection& section : page.sections) {
      sections += section.rect.contains(place);
      for (const PageObject& object : section.objects)
        if (object.rect.contains(place)) {
          ++objects;
          seen = !object.subreport.empty() ? wordsOn(object.subreport[0].sections)
                 : object.kind == PageObject::Kind::Field || object.kind == PageObject::Kind::Text
                     ? wordsOn({section})
                     : "";
        }
    }
    if (opened && objects == 1 && sections == 1)
      CHECK(lacking(wordsOnPages(source_, opened->name, kMostPages), seen) == "");
    return opened;
  }

  // A word of the page is found there or before, and marked.
  void search(const ReportViewName& view, const PageContent& page) {
    const std::multiset<std::string> words = wordsIn(wordsOn(page.sections));
    if (words.empty()) return;
    const std::string word = *std::next(words.begin(), ptrdiff_t(chance_.below(words.size())));
    // "…" and "####" stand for what has no room.
    if (word.find("…") != word.npos || word.find_first_not_of('#') == word.npos) return;
    CAPTURE(word);
    CHECK(!client::FindOnPage(page, word).empty());
    CHECK(source_.FindText(view, word, int32_t(page.number)) == int32_t(page.number));
  }

  PageSource source_;
  Chance chance_;
};

}  // namespace

TEST_CASE("What opens by a double click shows what is seen there") {
  const SampleDatabase shop(BackEnd::Sqlite, randomShop(BackEnd::Sqlite));
  const client::Application application = client::Application::create();
  forEachSeed({1, 2, 4}, [&](uint32_t seed) {
    const client::Report report = RandomReport::design(application, shop, seed).report;
    report.setDisplayProgressDialog(false);
    PageContent first;
    // A grid may not fit on a page.
    if (failureOf([&] { first = PageSource(report.get()).GetPage({}, 1); }).empty())
      Reader(report, seed).read({});
  });
}
