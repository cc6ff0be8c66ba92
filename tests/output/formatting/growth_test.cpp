// What stands below an object that grows moves down with it.
#include <cmath>
#include <cstdio>
#include <iterator>
#include <map>
#include <random>
#include <set>
#include <sstream>

#include "output/formatting/book.h"
#include "report/bands/layout_edits.h"
#include "report/objects/drawing_object.h"
#include "report/text/line_runs.h"
#include "report/text/text_object.h"
#include "support/seeds.h"

using namespace vr;

namespace {

// A report with one record. Its objects are written as "a 0,2" for what stands at the left edge in the third
// line, and as "a*3 0,2" if it may grow and has three lines. In brackets it is a text, all others are fields;
// "[a]*3 0,2" has room for three lines.
struct Growing : Book {
  // Clears the header, the footer and the details down to a height of 0, so that design alone
  // decides what stands there and how high the section is. The page has four columns and forty
  // lines, and the details may be split over pages.
  explicit Growing(std::vector<std::string> items = {"a"}) : Book(std::move(items)) {
    for (RDSection* section : {&header(), &footer(), &details()}) {
      while (!section->GetObjects().IsEmpty())
        must(RemoveObject(report.definition(), *section->GetObjects()[0]));
      section->SetHeight(0);
    }
    options(details()).keepTogether = false;
    paper = {4 * kWidth, 40 * line};
  }

  // Must stand before line, which is measured from it.
  const FontRef font = report.definition().GetFontManager()->GetFont({.face = "Courier New", .size = 200});
  const int32_t line = int32_t(lineHeightOf(font->GetMetrics()));

  // Reads name, column and line in turn: "b 0.5,1" stands half a column in, one line down. The
  // section is made high enough for the lowest object. At least one object must be given, since
  // the last one is returned by reference.
  RDReportObject& design(RDSection& in, const std::string& objects) {
    RDReportObject* last = nullptr;
    std::istringstream all(objects);
    std::string text;
    char comma;
    for (double left, top; all >> text >> left >> comma >> top;) {
      RDReportObject& object = add(in, text);
      object.SetPosition({int32_t(left * kWidth), int32_t(top * line)});
      lowest_ = std::max(lowest_, object.GetPosition().y + object.GetHeight());
      in.SetHeight(std::max(in.GetHeight(), lowest_));
      // The name goes without its "*3", and places() looks it up by the object's address.
      names_[&object] = text.substr(0, text.find('*'));
      last = &object;
    }
    return *last;
  }
  void suppress(RDReportObject& object, std::string formula) {
    RDReportObjectFormat format = *object.GetObjectFormat();
    format.SetFormula(ObjectAttribute::Suppress, report.conditional(kFlagAttribute, std::move(formula)));
    must(object.SetObjectFormat(format));
  }
  // Takes columns and lines. The box stands 50 to the left of its column and 30 above and below
  // its lines. Objects end 100 before the next column, so the right edge lies in the middle of
  // that gap, and boxes of neighbouring columns share an edge.
  RDBoxObject& box(RDSection& in, Rect lines) {
    return static_cast<RDBoxObject&>(in.AddObject(
        std::make_unique<RDBoxObject>(DrawingSpan{&in,
                                                  {lines.left * kWidth - 50, lines.top * line - 30},
                                                  &in,
                                                  {lines.right * kWidth - 50, lines.bottom * line + 30}},
                                      DrawingPen{}, kNoColour, false)));
  }

  // "a0 b3 | b0": each object with its line on its page. One that goes on ends in "...".
  std::string places() {
    std::string all;
    for (uint32_t number = 1;; ++number) {
      // Pages are fetched one after the other until one says that it is the last, so the report
      // need not know their number before.
      const Ref<PFFormattedPage> one = page(number);
      for (auto& section : one->GetSections())
        for (auto& object : section->GetObjects())
          if (object->IsVisible())
            all += (all.empty() || all.ends_with(' ') ? "" : " ") + names_[&object->GetReportObject()] +
                   inLines(section->position.y + object->GetPosition().y) +
                   (object->IsContinued() ? "..." : "");
      if (one->lastPage) return all;
      all += " | ";
    }
  }
  // Takes back the 30 by which box() goes beyond its lines, so a box around the first line reads
  // "0-1".
  std::string boxes(uint32_t onPage = 1) {
    std::string all;
    for (auto& box : page(onPage)->GetBoxes())
      all += (all.empty() ? "" : " ") + inLines(box->GetRect().top + 30) + "-" +
             inLines(box->GetRect().bottom - 30);
    return all;
  }

 private:
  // Rounds to half lines: an object at 0.9 lines reads "1" and one at 2.9 reads "3". Small
  // differences in twips thus do not show, and "%g" leaves out a needless ".0".
  std::string inLines(int32_t twips) const {
    char text[20];
    std::snprintf(text, sizeof text, "%g", std::round(2. * twips / line) / 2);
    return text;
  }
  // The design height of a field is one line, whatever its text has; the lines after the first
  // make it grow. A text in brackets gets its full height in the design instead.
  RDReportObject& add(RDSection& in, const std::string& text) {
    const size_t star = text.find('*');
    const int lines = star == text.npos ? 1 : std::stoi(text.substr(star + 1));
    if (text[0] == '[') {
      RDReportObject& made = in.AddObject(RDTextObject::CreateWithText(&in, text.substr(0, star), font));
      made.SetSize({kWidth - 100, lines * line});
      return made;
    }
    // "a*3" becomes 'a' + chr (13) + '2' + chr (13) + '3', so the lines after the first read as
    // their numbers. Without a star the field is not set to grow.
    std::string formula = "'" + text.substr(0, star);
    for (int i = 2; i <= lines; ++i) formula += "' + chr (13) + '" + std::to_string(i);
    RDFieldObject& made = show(in, formula + "'");
    if (star != text.npos) letGrow(made, false);
    made.SetSize({kWidth - 100, line});
    return made;
  }

  std::map<const RDReportObject*, std::string> names_;
  int32_t lowest_ = 0;
};

}  // namespace

// An object moves only as far as something above it in its columns pushes it. In "a*3 0,0  b*2 0,1
// c 0,2", a grows by two lines and b goes from 1 to 3; b grows by one itself and ends at 5, where
// c then stands. In "a*3 0,0  b*5 1,0  c 0.5,1", c lies under both and follows b, which ends
// lower.
TEST_CASE("What stands below a growing object, and would be covered, moves down by as much") {
  const struct {
    const char *objects, *places;
    int32_t lines = 40;  // of a page
  } cases[] = {
      {"a*1 0,0  b 0,1", "a0 b1"},
      {"a*3 0,0  b 0,1", "a0 b3"},
      {"a*3 0,0  b 0,1.5", "a0 b3.5"},
      {"a*3 0,0  b 0,3", "a0 b3"},            // there is room
      {"a*3 0,0  b 1,0  c 1,1", "a0 b0 c1"},  // beside it
      {"b 0,1  a*3 0,0", "b3 a0"},            // whatever is drawn first
      {"a*3 0,0  b 0,1  c 0,2  d 0,5", "a0 b3 c4 d5"},
      {"a*3 0,0  b*2 0,1  c 0,2", "a0 b3 c5"},
      {"a*3 0,0  b*5 1,0  c 0.5,1", "a0 b0 c5"},
      {"a*3 0,0  b 0,0.9", "a0 b3"},    // closely set lines
      {"a*3 0,0  b 0,0.5", "a0 b0.5"},  // They cover each other in the design.
      // A text goes with the field that it names, and another column stays.
      {"[a] 0,0  a*3 1,0  [b] 0,1  b 1,1  c 2,1", "[a]0 a0 [b]3 b3 c1"},
      {"a*3 0,0  [b]*4 0,1", "a0 [b]3"},  // What stands in the line above it is none.
      {"a*3 1,0  b*3 1,1  c 1,2  [b]*4 0,1", "a0 b3 c6 [b]3"},
      // At the end of a page.
      {"a*3 0,0  b 0,1", "a0... | a0 b1", 2},
      {"a*3 0,0  b 0,1  c 1,1", "a0 c1 | b0", 3},
      {"a*3 0,0  b 0,1.5", "a0 | b0.5", 3},
      {"a*9 0,0  b 0,1  c 0,2", "a0... | a0... | a0 b1 c2", 4},
      {"a*4 0,0  b*3 0,1  c 0,2", "a0 b4... | b0 c1", 6},
      {"a*3 0,0  b 0,1  c 0,7", "a0 b3 | c2", 5},
      {"a*3 0,0  b 0,0.9", "a0 | b0", 3},  // closely set lines
      {"a*9 0,0  b 0,0.9", "a0... | a0... | a0 b1", 4},
      {"a*8 0,0  b 0,0.9  c 0,1.8", "a0... | a0 | b0 c1", 4},
  };
  // A new report for each case, as design adds to what is there already.
  for (auto& c : cases) {
    CAPTURE(std::string(c.objects));
    CAPTURE(c.lines);
    Growing report;
    report.design(report.details(), c.objects);
    report.paper.cy = c.lines * report.line;
    CHECK(report.places() == c.places);
  }
}

// The first column has its ends at 2, 4, 6 and 8 lines, the second at 2, 3, 5, 7 and 9, so beyond
// the top no height cuts both between objects. The page must still be filled as far as each column
// allows.
TEST_CASE("Objects beside each other that end at different heights leave no page white") {
  Growing report;
  RDSection& details = report.details();
  report.design(details, "a 0,0  b 0,2  c 0,4  d 0,6  e 1,0  f 1,1  g 1,3  h 1,5  i 1,7");
  // The objects become two lines high after design has placed them, so e and f overlap by a line
  // on purpose. The cast holds because none of the names is in brackets.
  for (const auto& object : details.GetObjects()) {
    object->SetSize({object->GetWidth(), 2 * report.line});
    report.letGrow(static_cast<RDFieldObject&>(*object), false);
  }
  // design left the section 8 lines high for objects of one line; i now ends at 9.
  details.SetHeight(9 * report.line);
  report.paper.cy = 7 * report.line + 20;
  // On a page of 7 lines, h ends exactly at its foot. d would end at 8 and i at 9, so both start
  // at the top of the next page, though they stood a line apart.
  CHECK(report.places() == "a0 b2 c4 e0 f1 g3 h5 | d0 i0");
}

// The footer keeps its design height at the foot of the 40 lines: two lines start at 38, four at
// 36. With "a*3 0,0  b*2 0,1  c 0,3", a takes the free line and pushes b from 37 to 38, both are
// cut, and c stays at 39.
TEST_CASE(
    "Page headers grow with their texts; in a page footer they are cut, so that what stands below stays") {
  const struct {
    bool header;
    const char *objects, *places, *words;
  } cases[] = {
      {true, "a*3 0,0  b 0,1", "a0 b3", "a 2 3 b"},
      // The words are those that the screen draws, which has "&" for "…".
      {false, "a*3 0,0  b 0,1", "a38 b39", "a& b"},
      {false, "a*3 0,0  b 0,3", "a36 b39", "a 2 3 b"},
      {false, "a*3 0,0  b*2 0,1  c 0,3", "a36 b38 c39", "a 2& b& c"},
      {false, "a*3 0,0  b 1,1", "a38 b39", "a 2& b"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.objects));
    Growing report;
    report.design(c.header ? report.pageHeader() : report.pageFooter(), c.objects);
    report.show(report.details(), "''");
    CHECK(report.places() == std::string(c.places));
    CHECK(report.read() == c.words);
  }
}

// The edges of a box move with what they frame. Around b and c, the box from 1 to 5 becomes 3 to
// 7, as both move down by two lines. Two boxes that share an edge grow together, though b has one
// line; with a column between them the second stays at one line. A box with room enough for the
// grown text keeps its height.
TEST_CASE("A box goes with what it frames, and lines that meet keep meeting") {
  const struct {
    const char* objects;
    std::vector<Rect> boxes;  // in columns and lines
    const char *places, *moved;
  } cases[] = {
      {"a*3 0,0  b 0,1", {{0, 0, 1, 1}}, "a0 b3", "0-3"},
      {"a*3 0,0  b 0,2", {{0, 0, 1, 1}}, "a0 b4", "0-3"},  // The box would cover it.
      {"a*3 0,0  b 0,1", {{0, 1, 1, 2}}, "a0 b3", "3-4"},
      {"a*3 0,0  b 0,1  c 0,4", {{0, 1, 1, 5}}, "a0 b3 c6", "3-7"},
      {"a*3 0,0  b 0,1  c 0,5", {{0, 0, 1, 2}}, "a0 b3 c5", "0-4"},
      {"a*3 0,0  b 1,0", {{0, 0, 1, 1}, {1, 0, 2, 1}}, "a0 b0", "0-3 0-3"},  // cells of a table
      {"a*3 0,0  b 2,0", {{0, 0, 1, 1}, {2, 0, 3, 1}}, "a0 b0", "0-3 0-1"},
      {"a*3 0,0  b 1,0", {{0, 0, 2, 5}}, "a0 b0", "0-5"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.objects));
    Growing report;
    report.design(report.details(), c.objects);
    for (const Rect& box : c.boxes) report.box(report.details(), box);
    CHECK(report.places() == c.places);
    CHECK(report.boxes() == c.moved);
  }
}

namespace {

// The checks let edges differ by this much, so that rounding does not count as a fault.
constexpr int32_t kUnseen = 20;  // twips
// Put before a formula, it makes that formula use the one variable n, so that the count made in
// one section can be printed in another.
const std::string kCounting = "WhilePrintingRecords; NumberVar n; ";

struct RandomSection {
  bool isWhole;     // It may go on over pages.
  int32_t overlap;  // of closely set lines
};

// For three records. But for lines that are set closely, nothing covers anything.
RandomSection designAtRandom(Growing& report, uint32_t seed) {
  // The same seed must give the same design, because the test builds two reports from it. The
  // first values of this generator follow its seed closely, so three of them are dropped.
  std::minstd_rand random(seed * 7919u);
  random.discard(3);
  // Gives 0 to limit - 1; the limit must be above 0.
  const auto below = [&](int32_t limit) {
    return int32_t(random() % uint32_t(limit));
  };
  RDSection* const sections[] = {&report.pageHeader(), &report.pageFooter(), &report.header()};
  // 0 is the page header, 1 the page footer, 2 the header; 3 to 7 are the details, which are thus
  // chosen five times in eight.
  const int32_t chosen = below(8);
  RDSection& in = chosen < 3 ? *sections[chosen] : report.details();
  if (chosen < 3) report.show(report.details(), "'.'").SetPosition({0, 0});
  // The places, as column and line, that objects have in the design. An object that would touch a
  // taken one is left out, and its letter stays unused.
  std::set<std::pair<int32_t, int32_t>> taken;
  bool isCounted = false;
  for (int i = 0, count = 2 + below(9); i < count; ++i) {
    const int32_t column = below(3), line = below(6), columns = 1 + (below(4) == 0);
    const int32_t lines = below(2) ? 1 : 1 + below(4);
    std::set<std::pair<int32_t, int32_t>> own;
    // Goes through the places row by row: with two columns and two lines, the number 3 is the
    // right one in the second line.
    for (int32_t one = 0; one < columns * lines; ++one)
      own.insert({column + one % columns, line + one / columns});
    if (std::ranges::any_of(own, [&](const auto& place) { return taken.contains(place); })) continue;
    taken.merge(own);
    const std::string name(1, char('a' + i)), at = " " + std::to_string(column) + "," + std::to_string(line);
    std::string kind = name;
    if (below(5) == 0)
      kind = "[" + name + "]";
    else if (below(2) == 0)
      kind += "*" + std::to_string(1 + below(9));
    RDReportObject& object = report.design(in, kind + at);
    // Replaces the size that design has given, so the section may have to become higher again
    // below.
    object.SetSize({columns * Book::kWidth - 100, lines * report.line});
    in.SetHeight(std::max(in.GetHeight(), object.GetContentRect().bottom));
    if (below(6) == 0) report.suppress(object, "{T.Item} = 'b'");
    // Only one counts: the others may come first where it moves to the next page.
    if (std::exchange(isCounted, isCounted || below(6) == 0) != isCounted)
      report.suppress(object, kCounting + "n := n + 1; n mod 3 = 0");
  }
  for (int i = below(3); i > 0; --i) {
    const int32_t column = below(3), line = below(5);
    report.box(in, {column, line, column + 1 + below(2), line + 1 + below(3)});
  }
  // The end of the report prints the count, so a formula that runs once too often or too seldom
  // changes the words. Without an object that counts it reads "=0".
  report.show(report.section(AreaKind::Report, false), kCounting + "'=' + ToText (n, 0)");
  report.options(in).keepTogether = below(3) == 0;
  report.options(in).suppressIfBlank = below(4) == 0;
  // Pages have 4 to 19 lines, at times with a part of a line more. In a page header or footer the
  // section stands on every page, so 50 lines are added.
  report.paper.cy = (4 + below(16) + (chosen < 2 ? 50 : 0)) * report.line + below(2) * below(report.line);
  // Comes last, when the places are settled: each object but the drawings gets up to 49 twips
  // higher, and so reaches into the line below it.
  const int32_t overlap = below(3) ? 0 : below(50);
  for (auto& object : in.GetObjects())
    if (!object->IsDrawingObject()) object->SetHeight(object->GetHeight() + overlap);
  in.SetHeight(in.GetHeight() + overlap);
  // Page headers and footers, 0 and 1, are not whole: their words can be repeated or cut, and may
  // differ from those on a tall page.
  return {chosen > 1, overlap};
}

// The slack is for the top and the bottom alone; at the sides the inner one must lie fully within.
bool contains(const Rect& outer, const Rect& inner, int32_t slack = kUnseen) {
  return outer.left <= inner.left && outer.right >= inner.right && outer.top <= inner.top + slack &&
         outer.bottom + slack >= inner.bottom;
}

// What covers something else, or has left a box that frames it in the design.
std::string faultsOn(const PFFormattedPage& page, int32_t overlap) {
  // Answers the first fault as a page and a height in the section, or an empty string if there is
  // none.
  const auto name = [&](const PFFormattedObject& object) {
    return "page " + std::to_string(page.GetPageNumber()) + ", at " + std::to_string(object.GetPosition().y);
  };
  for (auto& section : page.GetSections())
    for (auto& one : section->GetObjects()) {
      if (!one->IsVisible()) continue;
      const Rect place = one->GetRect(), design = one->GetReportObject().GetContentRect();
      for (auto& other : section->GetObjects()) {
        const Rect others = other->GetRect();
        // Two objects cover each other if they share some width and more height than kUnseen and
        // the overlap of the design. With no overlap, 20 twips in common pass and 21 do not.
        if (one != other && other->IsVisible() && place.left < others.right && others.left < place.right &&
            place.top + kUnseen + overlap < others.bottom && others.top + kUnseen + overlap < place.bottom)
          return "covered: " + name(*one);
      }
      for (auto& object : section->GetSection().GetObjects()) {
        if (!object->IsBoxObject()) continue;
        const auto& box = static_cast<const RDBoxObject&>(*object);
        const Rect frame{box.GetPosition().x, box.GetPosition().y, box.endPoint.x, box.endPoint.y};
        // Looks for the same box as drawn on this page. Its place counts from the page and that of
        // the object from its section, so the section's position is added.
        const auto framesIt = [&](auto& drawn) {
          return &drawn->GetReportObject() == &box &&
                 contains(drawn->GetRect(), place.moved(section->position), kUnseen + overlap);
        };
        // The box goes 30 beyond its lines and the slack adds 20, so an object made 49 higher
        // still counts as framed by it. A box that is not drawn on this page at all is a fault
        // too.
        if (contains(frame, design) && std::ranges::none_of(page.GetBoxes(), framesIt))
          return "outside its box: " + name(*one);
      }
    }
  return "";
}

// Makes texts comparable whatever their order and page breaks: "b a | a" becomes "a a b ". The
// multiset keeps words that occur twice, so a doubled one shows.
std::string sortedWords(const std::string& pages) {
  std::istringstream all(pages);
  std::multiset<std::string> words{std::istream_iterator<std::string>(all), {}};
  std::string sorted;
  for (const std::string& word : words)
    if (word != "|") sorted += word + " ";
  return sorted;
}

}  // namespace

TEST_CASE("However much grows, nothing is covered or lost, and each page is the same however it is reached") {
  forEachSeed(seedsUpTo(60), [&](uint32_t seed) {
    Growing report({"a", "b", "c"}), tall({"a", "b", "c"});
    designAtRandom(tall, seed);
    const auto [isWhole, overlap] = designAtRandom(report, seed);
    // Set after designAtRandom, which chooses a height of its own. Apart from the paper the two
    // reports are alike.
    tall.paper.cy = 200 * tall.line;
    const std::string pages = report.read(), places = report.places();
    if (isWhole) CHECK(sortedWords(pages) == sortedWords(tall.read()));
    uint32_t number = 1;
    // When the loop ends, number is that of the last page, which is asked for again below.
    for (Ref<PFFormattedPage> page = report.page(1);; page = report.page(++number)) {
      CHECK(faultsOn(*page, overlap) == "");
      if (page->lastPage) break;
    }
    // Drops the pages and the states kept with them, so that the last page is now made without the
    // earlier ones at hand. Its words, with the count from the whole report, must be those after
    // the last bar.
    report.report.document().DiscardFormattedPages({.alsoStates = true, .recursive = true});
    const std::string atOnce = report.wordsOf(*report.page(number));
    CHECK(atOnce == (number == 1 ? pages : pages.substr(pages.rfind("| ") + 2)));
    // The places are read once more from the first page on, after the last page was made ahead of
    // them.
    CHECK(report.places() == places);
  });
}
