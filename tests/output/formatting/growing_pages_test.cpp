// Random reports with texts of several lines. Each line stands there once and in its order, and a search
// finds it there. What is kept together stands on one page if it fits there.
#include <sstream>

#include "output/print/viewed.h"
#include "report/bands/layout_edits.h"
#include "support/seeds.h"
#include "together/chance.h"

using namespace vr;

namespace {

// One section of a random design. dress turns it into a formula and options for the report, and
// linesOf works out from the same numbers which lines must come out.
struct GrowingSection {
  int lines;      // of its text
  uint32_t each;  // The others have one line.
  bool isKept, isTextKept;

  // The record counts from 0: with each = 3, records 0 and 1 have one line, and record 2 has them
  // all. This must agree with the "mod" in formulaOf, and each must be at least 1.
  int linesAt(size_t record) const { return (record + 1) % each ? 1 : lines; }
};

struct GrowingArea {
  const char* text;
  bool isKept;
  std::vector<GrowingSection> sections;
};

// The group's header, its details and its footer.
struct GrowingDesign {
  // The order is header, details, footer; linesOf and dress pick the areas by these positions.
  GrowingArea areas[3] = {{"{T.Group}"}, {"{T.Item}"}, {"'/' + {T.Group}"}};
  bool keepsGroup, repeatsHeader;
  size_t linesOnPage;

  // The members draw from chance in the order of their declaration, so moving them gives other
  // designs for the same seeds. A page has 6 to 14 lines and a section at most 6, so a section
  // alone fits on an empty page.
  explicit GrowingDesign(Chance& chance)
      : keepsGroup(chance.oneIn(2)), repeatsHeader(chance.oneIn(4)), linesOnPage(6 + chance.below(9)) {
    for (GrowingArea& area : areas) {
      area.isKept = chance.oneIn(4);
      // A header that is repeated speaks of another record, and stays as long as it was.
      const uint32_t most = &area == areas ? 1 : 3;
      for (uint32_t left = 1 + chance.below(2); left; --left)
        area.sections.push_back(
            {1 + int(chance.below(6)), 1 + chance.below(most), chance.oneIn(3), chance.oneIn(4)});
    }
  }
};

struct GrowingLine {
  std::string word;  // "a1/0.2" is the third line in the first section of the details of "a1".
  size_t group, area, section;
  bool isAreaKept, isSectionKept;
};

// Works out the lines without the formatter. The items a0, a1, b2 give the areas A, a0, a1, /A, B,
// b2, /B. The numbers of group, area and section run on and are not reused, so a unit is a run of
// lines with the same number.
std::vector<GrowingLine> linesOf(const GrowingDesign& design, const std::vector<std::string>& items) {
  std::vector<GrowingLine> lines;
  size_t group = 0, areas = 0, sections = 0;
  for (size_t i = 0; i < items.size(); ++i) {
    const auto add = [&](const GrowingArea& area, const std::string& text) {
      ++areas;
      for (size_t s = 0; s < area.sections.size(); ++s, ++sections)
        for (int line = 0; line < area.sections[s].linesAt(i); ++line)
          lines.push_back({text + "/" + std::to_string(s) + "." + std::to_string(line), group, areas,
                           sections, area.isKept, area.sections[s].isKept});
    };
    // A group is known by the first letter of its items, so items of one group must follow each
    // other.
    const std::string name(1, char(std::toupper(items[i][0])));
    if (!i || items[i - 1][0] != items[i][0]) {
      ++group;
      add(design.areas[0], name);
    }
    add(design.areas[1], items[i]);
    if (i + 1 == items.size() || items[i + 1][0] != items[i][0]) add(design.areas[2], "/" + name);
  }
  return lines;
}

// For {T.Item}, section 0, two lines and each = 3 this gives: If {T.Amount} mod 3 = 0 Then
// {T.Item} + '/0.0' + Chr (10) + {T.Item} + '/0.1' Else {T.Item} + '/0.0'. The words have no
// blanks, as ReadPages splits the pages at white space.
std::string formulaOf(const std::string& text, size_t section, const GrowingSection& design) {
  const auto line = [&](int number) {
    return text + " + '/" + std::to_string(section) + "." + std::to_string(number) + "'";
  };
  std::string all = line(0);
  for (int number = 1; number < design.lines; ++number) all += " + Chr (10) + " + line(number);
  return "If {T.Amount} mod " + std::to_string(design.each) + " = 0 Then " + all + " Else " + line(0);
}

void dress(Book& book, const GrowingDesign& design) {
  RDArea* const areas[] = {book.header().GetArea(), book.details().GetArea(), book.footer().GetArea()};
  for (size_t i = 0; i < std::size(areas); ++i) {
    const GrowingArea& wanted = design.areas[i];
    Book::options(*areas[i]).keepTogether = wanted.isKept;
    RDSection& first = *areas[i]->GetSections()[0];
    // The object that the book has put there goes first, or its words would stand among the
    // expected ones.
    must(RemoveObject(book.report.definition(), *first.GetObjects()[0]));
    for (size_t s = 0; s < wanted.sections.size(); ++s) {
      RDSection& section = s ? book.addSection(first) : first;
      Book::options(section).newPageAfter = false;
      Book::options(section).keepTogether = wanted.sections[s].isKept;
      Book::letGrow(book.show(section, formulaOf(wanted.text, s, wanted.sections[s])),
                    wanted.sections[s].isTextKept);
    }
  }
  book.group->keepGroupTogether = design.keepsGroup;
  book.group->repeatGroupHeader = design.repeatsHeader;
  book.paper.cy = int32_t(design.linesOnPage) * Book::kLine;
}

struct ReadPages {
  std::vector<std::string> words;          // each once
  std::map<std::string, size_t> pageOf;    // where it came first
  std::vector<size_t> repeatedWords{{0}};  // on each page

  // "A/0.0 a0/0.0 | A/0.0 a1/0.0" gives three words, with a1/0.0 on page 1, counted from 0. The
  // second A/0.0 is a repeated header and counts as one repeated word of that page.
  explicit ReadPages(const std::string& pages) {
    std::istringstream in(pages);
    for (std::string word; in >> word;) {
      if (word == "|")
        repeatedWords.push_back(0);
      else if (pageOf.emplace(word, repeatedWords.size() - 1).second)
        words.push_back(word);
      else
        ++repeatedWords.back();
    }
  }

  // Answers the first line of a unit that is torn though a page has room for it.
  std::string findTorn(const std::vector<GrowingLine>& lines, size_t GrowingLine::*unit, size_t room,
                       const std::function<bool(const GrowingLine&)>& isKept) const {
    // Comparing the pages of the first and the last line is enough, because the test has checked
    // before that the words stand in order.
    for (size_t first = 0, end; first < lines.size(); first = end) {
      for (end = first; end < lines.size() && lines[end].*unit == lines[first].*unit;) ++end;
      // Throws for a word that was not printed, so the words must have been compared before.
      const size_t from = pageOf.at(lines[first].word), to = pageOf.at(lines[end - 1].word);
      // Repeated header lines take room too. A kept unit of 4 lines on two pages, one of which
      // repeats 1 line, is torn if the page has room for 5 or more.
      if (isKept(lines[first]) && from != to &&
          end - first + std::max(repeatedWords[from], repeatedWords[to]) <= room)
        return lines[first].word;
    }
    return "";
  }
};

}  // namespace

TEST_CASE("What is kept together stands on one page if it fits there, also where its texts could be split") {
  forEachSeed(seedsUpTo(400), [&](uint32_t seed) {
    Chance chance(seed);
    const GrowingDesign design(chance);
    std::vector<std::string> items;
    // Three groups of one to four items. The number runs on over the groups, as in a0 a1 b2, so
    // that each item is met once.
    for (char group = 'a'; group < 'd'; ++group)
      for (uint32_t left = 1 + chance.below(4); left; --left)
        items.push_back(group + std::to_string(items.size()));
    Viewed<Book> book(items);
    dress(book, design);
    const std::string text = book.read();
    CAPTURE(text);
    const ReadPages pages(text);
    const std::vector<GrowingLine> lines = linesOf(design, items);
    std::vector<std::string> words;
    for (const GrowingLine& line : lines) words.push_back(line.word);
    // This must hold before findTorn is called, which relies on the order and on finding every
    // word.
    REQUIRE(pages.words == words);
    const size_t room = design.linesOnPage;
    CHECK(pages.findTorn(lines, &GrowingLine::section, room, &GrowingLine::isSectionKept) == "");
    CHECK(pages.findTorn(lines, &GrowingLine::area, room, &GrowingLine::isAreaKept) == "");
    CHECK(pages.findTorn(lines, &GrowingLine::group, room, [&](auto&) { return design.keepsGroup; }) == "");

    // A second book is asked for this page at once, without its earlier pages being read first. It
    // must show the same words as the book that was read from the start.
    const uint32_t page = 1 + chance.below(pages.repeatedWords.size());
    Book other(items);
    dress(other, design);
    CHECK(other.wordsOf(*other.page(page)) == book.wordsOf(*book.page(page)));

    book.setUp(int32_t(design.linesOnPage));
    const std::string& word = words[chance.below(words.size())];
    uint32_t found = 1;
    CHECK(book.job->SearchForText({}, "", word, vrForward, found, kCaller) == S_OK);
    // pageOf counts from 0, the search from 1. Under a repeated header the first page with the
    // word is the right one.
    CHECK(found == pages.pageOf.at(word) + 1);
  });
}
