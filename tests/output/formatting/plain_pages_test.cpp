// Random reports whose sections are one line high, against a plain count of lines.
#include "output/print/viewed.h"
#include "support/seeds.h"
#include "together/chance.h"

using namespace vr;

namespace {

// Random reports are laid out twice, by the formatter and by a simple model that counts lines, and
// both must agree. A seed gives a design and a list of items; the design is set as options on a
// real book and also handed to the model with the lines that the items produce. The model fills
// page after page, going back when lines must stay together, and writes the same text that the
// book reads. It remembers the page of each line, from which the pages of the groups follow, so
// its reading has to come first.
enum Band { OuterHeader, InnerHeader, Details, InnerFooter, OuterFooter, kBandCount };
// The order is that of Band. Header and footer of a group share a level, and for them the level
// less one is the index into Design::groups; details have no entry there.
constexpr size_t kLevels[kBandCount] = {1, 2, 3, 2, 1};

// An option that holds for all records (1), or for each second or third one by a formula.
struct Holds {
  size_t each = 0;  // 0: for none

  static Holds any(Chance& chance, bool isWanted, uint32_t times) {
    const size_t each = 1 + chance.below(3);
    return {isWanted && chance.oneIn(times) ? each : 0};
  }
  // Records count from 0 but the amounts in the formula from 1, hence the added one: with each = 3
  // it holds for records 2, 5 and 8.
  bool at(size_t record) const { return each && (record + 1) % each == 0; }
};

struct SectionDesign {
  Holds hidden, breaksBefore, breaksAfter, resetsNumber, liesAtBottom;
};

struct AreaDesign {
  bool hidden, breaksBefore, breaksAfter, resetsNumber, liesAtBottom, keepsTogether;
  std::vector<SectionDesign> sections;
};

struct Design {
  AreaDesign areas[kBandCount];
  struct {
    bool keepsTogether, repeatsHeader;
  } groups[2];
  int copies = 1;
  // A page has 5 to 11 lines and at most 3 are white, so even the first page has room for 2.
  size_t linesOnPage = 0, linesAbove = 0;  // The second are white space at the beginning of the report.

  // Half of the reports lack each kind of option, so that the others are seen too.
  explicit Design(Chance& chance) {
    const bool breaks = chance.oneIn(2), resets = chance.oneIn(2), liesAtBottom = chance.oneIn(3),
               keeps = chance.oneIn(2), ofAreas = chance.oneIn(2), ofGroups = chance.oneIn(2);
    for (AreaDesign& area : areas) {
      // This assignment also leaves the area without sections; one to three are added below.
      area = {.hidden = ofAreas && chance.oneIn(10),
              .breaksBefore = ofAreas && breaks && chance.oneIn(10),
              .breaksAfter = ofAreas && breaks && chance.oneIn(10),
              .resetsNumber = ofAreas && resets && chance.oneIn(8),
              .liesAtBottom = liesAtBottom && chance.oneIn(6),
              .keepsTogether = keeps && chance.oneIn(2)};
      for (uint32_t left = 1 + chance.below(3); left; --left)
        area.sections.push_back({Holds::any(chance, true, 6), Holds::any(chance, breaks, 12),
                                 Holds::any(chance, breaks, 12), Holds::any(chance, resets, 10),
                                 Holds::any(chance, liesAtBottom, 8)});
    }
    for (auto& group : groups) group = {ofGroups && chance.oneIn(2), ofGroups && chance.oneIn(2)};
    if (chance.oneIn(4)) copies = 2;
    linesOnPage = 5 + chance.below(7);
    if (chance.oneIn(3)) linesAbove = 1 + chance.below(3);
  }
};

struct Line {
  std::string text;
  Band band;
  // Two copies of one record have the same band, section and record, and differ by this count
  // alone.
  size_t section, area;  // The second counts how often an area has begun.
  size_t record;
  bool endsArea;
};

// The items "aa0", "ab1" and "bc2" lie in the groups A and B, and within them in a, b and c.
std::vector<std::string> makeItems(Chance& chance) {
  std::vector<std::string> items;
  char outer = 'a', inner = 'a';
  for (uint32_t left = 1 + chance.below(14); left; --left) {
    items.push_back(std::string{outer, inner} + std::to_string(items.size()));
    const bool endsOuter = chance.oneIn(4);
    outer += endsOuter;
    // The inner letter also moves on when the outer one does, so no inner letter occurs in two
    // outer groups, and comparing it alone shows where an inner group begins.
    inner += endsOuter || chance.oneIn(3);
  }
  return items;
}

// The second section of the details of "aa0" shows "aa0.1".
std::vector<Line> linesOf(const Design& design, const std::vector<std::string>& items) {
  std::vector<Line> lines;
  size_t areas = 0;
  for (size_t i = 0; i < items.size(); ++i) {
    const auto add = [&](const std::string& text, Band band) {
      const size_t count = design.areas[band].sections.size();
      for (size_t section = 0; section < count; ++section)
        lines.push_back({section ? text + "." + std::to_string(section) : text, band, section, areas, i,
                         section + 1 == count});
      // One call is one area, so the count rises after all its sections and not with each of them.
      ++areas;
    };
    // For the first item i - 1 wraps round to the greatest number, which lies beyond the end and
    // counts as apart. So the first item opens both groups, and the last one closes both in the
    // same way.
    const auto isApart = [&](size_t other, size_t letter) {
      return other >= items.size() || items[other][letter] != items[i][letter];
    };
    const std::string outer(1, char(items[i][0] - 'a' + 'A')), inner(1, items[i][1]);
    if (isApart(i - 1, 0)) add(outer, OuterHeader);
    if (isApart(i - 1, 1)) add("<" + inner, InnerHeader);
    // Each copy is an area of its own with the same record, so options by formula hold for both or
    // for neither.
    for (int copy = 0; copy < design.copies; ++copy) add(items[i], Details);
    if (isApart(i + 1, 1)) add(">" + inner, InnerFooter);
    if (isApart(i + 1, 0)) add("/" + outer, OuterFooter);
  }
  return lines;
}

// Puts line after line on a page. With one that has no room, its area or group may have to go to the next
// page.
class PlainPages {
 public:
  // The design is kept by reference and has to outlive this object, while the lines are taken
  // over.
  PlainPages(const Design& design, std::vector<Line> lines) : design_(design), lines_(std::move(lines)) {}

  std::string read() {
    std::string pages;
    for (int number = 1;;) {
      const size_t first = next_;
      pages += "p" + std::to_string(number);
      for (const std::string& text : fillPage()) pages += " " + text;
      // The lines just placed get the page they stand on, counted from 1. This count runs on where
      // the printed number starts again.
      pageOf_.resize(next_, pageOf_.empty() ? 1 : pageOf_.back() + 1);
      if (next_ == lines_.size()) return pages;
      pages += " | ";
      ++number;
      bool hasBody = false;
      // The options of all lines on this page decide about the number of the next. A section
      // resets it if it is shown. An area resets it with its last shown line, or at its end if the
      // page has shown anything by then, even if the area itself is hidden.
      for (size_t i = first; i < next_; ++i) {
        hasBody |= isShown(i);
        if ((isShown(i) && (sectionOf(i).resetsNumber.at(lines_[i].record) ||
                            (areaOf(i).resetsNumber && isLastOfArea(i)))) ||
            (hasBody && lines_[i].endsArea && areaOf(i).resetsNumber))
          number = 1;
      }
    }
  }

  // After reading: the paths of all groups of which something is shown, and the pages on which they begin.
  std::vector<std::pair<std::vector<int32_t>, uint32_t>> pagesOfGroups() const {
    std::vector<std::pair<std::vector<int32_t>, uint32_t>> groups;
    int32_t outer = -1, inner = -1;
    for (size_t header = 0; header < lines_.size(); ++header) {
      const Band band = lines_[header].band;
      if (band >= Details || lines_[header].section) continue;
      // Groups are counted before it is known whether they show anything, so a hidden one still
      // takes a number. The second inner group of the first outer one is {0, 1}, and the inner
      // count begins anew with each outer group.
      inner = band == OuterHeader ? -1 : inner + 1;
      outer += band == OuterHeader;
      // The search runs from the header to the last line of the group's own footer. With a hidden
      // header the group begins where its first shown line stands, which may be on a later page.
      size_t shown = header;
      const Band footer = band == OuterHeader ? OuterFooter : InnerFooter;
      while (!isShown(shown) && !(lines_[shown].band == footer && lines_[shown].endsArea)) ++shown;
      if (!isShown(shown)) continue;
      groups.push_back({{outer}, pageOf_[shown]});
      if (band == InnerHeader) groups.back().first.push_back(inner);
    }
    return groups;
  }

 private:
  const AreaDesign& areaOf(size_t line) const { return design_.areas[lines_[line].band]; }
  const SectionDesign& sectionOf(size_t line) const { return areaOf(line).sections[lines_[line].section]; }
  // The record is given apart from the line because a repeated header obeys its formulas for the
  // record that begins the new page, not for its own.
  bool isShownAt(size_t line, size_t record) const {
    return !areaOf(line).hidden && !sectionOf(line).hidden.at(record);
  }
  bool isShown(size_t line) const { return isShownAt(line, lines_[line].record); }
  // Whether the area shows nothing after the line.
  bool isLastOfArea(size_t line) const {
    while (!lines_[line].endsArea)
      if (isShown(++line)) return false;
    return true;
  }
  // The lines of an area follow each other without a gap, so the section number is the distance to
  // its first line.
  size_t beginOfArea(size_t line) const { return line - lines_[line].section; }

  // They follow the record with which the page begins. A header that goes on is repeated as far as it came.
  std::vector<std::string> repeatedHeaders() const {
    // Hidden lines at the start of the page are passed over: the first shown one decides which
    // groups go on.
    size_t shown = next_;
    while (shown < lines_.size() && !isShown(shown)) ++shown;
    std::vector<std::string> headers;
    for (const Band header : {OuterHeader, InnerHeader}) {
      const size_t level = kLevels[header];
      if (shown == lines_.size()) break;
      const bool goesOn = lines_[shown].band == header && lines_[shown].section;
      // A header is repeated for lines of a deeper level. Before a record both are, before an
      // inner footer just the outer one, and before an outer footer none.
      if (!goesOn && level >= kLevels[lines_[shown].band]) break;
      size_t begin = shown;
      while (lines_[begin].band != header) --begin;
      begin = beginOfArea(begin);
      if (!design_.groups[level - 1].repeatsHeader) continue;
      // Lines from next_ on have not been printed yet and will come by themselves, so repeating
      // them would show them twice.
      for (size_t i = begin; i < next_ && lines_[i].area == lines_[begin].area; ++i)
        if (isShownAt(i, lines_[shown].record)) headers.push_back(lines_[i].text);
    }
    // It is all or nothing: five repeated headers on a page of five lines would leave no room for
    // the body, and the report would never end.
    return headers.size() < design_.linesOnPage ? headers : std::vector<std::string>();
  }

  std::vector<std::string> fillPage() {
    std::vector<std::string> texts = repeatedHeaders();
    const size_t first = next_, repeated = texts.size();
    // The white space stands on the first page alone, where no line has been placed before.
    const size_t room = design_.linesOnPage - (first ? 0 : design_.linesAbove);
    // This is what makes going back possible: if the page ends before line n, the texts are cut to
    // the count noted for n.
    std::vector<size_t> before;  // the texts before each line
    // The place of a break that an option wants, and those of a group and of headers that stay with what
    // follows.
    std::optional<size_t> wantedBreak, keptGroup, heading;
    bool isFull = false;
    for (; next_ < lines_.size(); ++next_) {
      const Line& line = lines_[next_];
      const AreaDesign& area = areaOf(next_);
      const SectionDesign& section = sectionOf(next_);
      // Bands before Details are headers. The page has a body once it holds more than the repeated
      // headers.
      const bool isHeader = line.band<Details, hasBody = texts.size()> repeated;
      before.push_back(texts.size());
      // A header after a record or footer starts a new run of headers. One directly after another
      // header belongs to the same run and moves with it.
      if (isHeader && next_ && lines_[next_ - 1].band >= Details) heading.reset();
      // A group that begins the page is not noted, since moving it would gain nothing and the page
      // would stay empty. While an outer group is kept, the inner ones within it need no place of
      // their own.
      if (isHeader && !line.section && hasBody && !keptGroup &&
          design_.groups[kLevels[line.band] - 1].keepsTogether)
        keptGroup = next_;
      // A hidden line can want a break too, but it takes effect with the next shown line. The
      // first place that is wanted stays, and none is taken at the start of the page.
      if ((section.breaksBefore.at(line.record) || (!line.section && area.breaksBefore)) && next_ != first &&
          !wantedBreak)
        wantedBreak = next_;
      if (isShown(next_)) {
        // With nothing on the page yet, a break would leave it empty.
        if (!hasBody) wantedBreak.reset();
        const size_t begin = beginOfArea(next_);
        // Moving an area helps if it began on this page with something above it. The comparison
        // with first has to come before the subtraction, which would otherwise wrap.
        const bool staysWhole = area.keepsTogether && begin >= first && before[begin - first] > repeated;
        if (wantedBreak || isFull || texts.size() == room) {
          next_ = wantedBreak ? *wantedBreak : staysWhole ? begin : next_;
          next_ = std::min(next_, keptGroup.value_or(next_));
          if (!wantedBreak) next_ = std::min(next_, heading.value_or(next_));
          texts.resize(before[next_ - first]);
          return texts;
        }
        if (!isHeader)
          heading.reset();
        else if (staysWhole && !heading)
          heading = begin;
        texts.push_back(line.text);
        // Nothing can follow a section at the bottom of the page. If the whole area lies there,
        // its other sections still have to fit, so the page is closed at the end of the area.
        isFull = section.liesAtBottom.at(line.record) && !area.liesAtBottom;
      }
      // The break may lie behind the last line of all. No shown line comes after it then, so no
      // empty page is added.
      if (section.breaksAfter.at(line.record) && !wantedBreak) wantedBreak = next_ + 1;
      if (!line.endsArea) continue;
      if (area.breaksAfter && !wantedBreak) wantedBreak = next_ + 1;
      // Just the lines on this page count, as the area may have begun on an earlier one.
      for (size_t i = std::max(first, beginOfArea(next_)); i <= next_; ++i)
        isFull |= area.liesAtBottom && isShown(i);
      // The kept group is complete with its own footer or that of a group around it, and a later
      // break need not return to its header.
      if (keptGroup && line.band > Details && kLevels[line.band] <= kLevels[lines_[*keptGroup].band])
        keptGroup.reset();
    }
    // This is reached when all lines are used up, so the page is the last one.
    return texts;
  }

  const Design& design_;
  const std::vector<Line> lines_;
  std::vector<uint32_t> pageOf_;  // each line
  size_t next_ = 0;
};

// Each row ties the option that takes a formula to the plain one and to the wish in the design.
constexpr struct {
  SectionOption option;
  bool RDSectionOptionsInstance::*plain;
  Holds SectionDesign::*wanted;
} kOptions[] = {
    {SectionOption::Suppress, &RDSectionOptionsInstance::suppress, &SectionDesign::hidden},
    {SectionOption::NewPageBefore, &RDSectionOptionsInstance::newPageBefore, &SectionDesign::breaksBefore},
    {SectionOption::NewPageAfter, &RDSectionOptionsInstance::newPageAfter, &SectionDesign::breaksAfter},
    {SectionOption::ResetPageNumberAfter, &RDSectionOptionsInstance::resetPageNumberAfter,
     &SectionDesign::resetsNumber},
    {SectionOption::PrintAtBottomOfPage, &RDSectionOptionsInstance::printAtBottomOfPage,
     &SectionDesign::liesAtBottom}};

void dress(Book& book, RDSection& section, const SectionDesign& design) {
  for (const auto& [option, plain, wanted] : kOptions) {
    const size_t each = (design.*wanted).each;
    // For all records the plain option is set; for each second or third one it stays off and a
    // formula such as "{T.Amount} mod 2 = 0" decides.
    Book::options(section).*plain = each == 1;
    if (each > 1) book.when(section, option, "{T.Amount} mod " + std::to_string(each) + " = 0");
  }
}

void dress(Book& book, const Design& design) {
  // The first two letters of an item make the inner group, so "aa0" and "ab1" are apart within A.
  RDGroupAreaPair& inner = book.report.addGroup(book.report.addFormula("Inner", "{T.Item}[1 to 2]"));
  book.show(*inner.GetHeaderArea().GetSections()[0], "'<' + {T.Item}[2]");
  book.show(*inner.GetFooterArea().GetSections()[0], "'>' + {T.Item}[2]");
  // The page header prints the number that the model writes as "p1", and it takes one line of each
  // page.
  book.show(book.pageHeader(), "'p' + ToText(PageNumber, 0)");

  // The order has to be that of Band, since the design is read with the same index. The texts are
  // needed again for further sections, which add ".1" or ".2" to them.
  const std::pair<RDArea&, const char*> areas[kBandCount] = {{*book.header().GetArea(), "{T.Group}"},
                                                             {inner.GetHeaderArea(), "'<' + {T.Item}[2]"},
                                                             {*book.details().GetArea(), "{T.Item}"},
                                                             {inner.GetFooterArea(), "'>' + {T.Item}[2]"},
                                                             {*book.footer().GetArea(), "'/' + {T.Group}"}};
  for (size_t i = 0; i < kBandCount; ++i) {
    const auto& [area, text] = areas[i];
    const AreaDesign& wanted = design.areas[i];
    RDSectionOptionsInstance& options = Book::options(area);
    options.suppress = wanted.hidden;
    options.newPageBefore = wanted.breaksBefore;
    options.newPageAfter = wanted.breaksAfter;
    options.resetPageNumberAfter = wanted.resetsNumber;
    options.printAtBottomOfPage = wanted.liesAtBottom;
    options.keepTogether = wanted.keepsTogether;
    for (size_t s = 0; s < wanted.sections.size(); ++s) {
      RDSection& section = s ? book.addSection(*area.GetSections()[0]) : *area.GetSections()[0];
      if (s) book.show(section, text + std::string(" + '.") + std::to_string(s) + "'");
      dress(book, section, wanted.sections[s]);
    }
  }
  for (size_t i = 0; i < 2; ++i) {
    RDGroupAreaPair& group = i ? inner : *book.group;
    group.keepGroupTogether = design.groups[i].keepsTogether;
    group.repeatGroupHeader = design.groups[i].repeatsHeader;
  }
  // The report's header gets a height but no text, which makes the white lines that the model
  // takes from its first page.
  book.section(AreaKind::Report, true).SetHeight(int32_t(design.linesAbove) * Book::kLine);
  book.report.definition().GetDetailArea()->copiesToPrint = uint16_t(design.copies);
  // One line more than the model counts, for the page header.
  book.paper.cy = int32_t(design.linesOnPage + 1) * Book::kLine;
}

}  // namespace

TEST_CASE("Pages break where a plain count of lines breaks them, and groups are found there") {
  forEachSeed(seedsUpTo(300), [&](uint32_t seed) {
    Chance chance(seed);
    // The design is drawn before the items, and from the same source, so changing the number of
    // draws in it changes the items of a seed too.
    const Design design(chance);
    const std::vector<std::string> items = makeItems(chance);
    Viewed<Book> book(items);
    dress(book, design);
    PlainPages plain(design, linesOf(design, items));
    CHECK(book.read() == plain.read());

    // The job gets the same page height as the book, page header included, or its groups would
    // stand on other pages.
    book.setUp(int32_t(design.linesOnPage + 1));
    for (const auto& [group, expected] : plain.pagesOfGroups()) {
      uint32_t page = 0;
      CHECK(book.job->GetPageNumberForGroup({}, "", pathOf(group), page, kCaller) == S_OK);
      // The page is the position in the report, not the printed number, which an option may have
      // set back to 1.
      CHECK(page == expected);
    }
  });
}
