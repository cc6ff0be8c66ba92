// Random reports whose sections are one line high, against a plain count of lines.
#include "output/print/viewed.h"
#include "together/chance.h"

using namespace vr;

namespace {

enum Band { OuterHeader, InnerHeader, Details, InnerFooter, OuterFooter, kBandCount };
constexpr size_t kLevels[kBandCount] = {1, 2, 3, 2, 1};

struct Design {
  struct {
    bool hidden, breaksBefore, breaksAfter, resetsNumber;
  } bands[kBandCount] = {};
  struct {
    bool keepsTogether, repeatsHeader;
  } groups[2] = {};
  int copies = 1;
  size_t linesOnPage = 0;

  explicit Design(Chance& chance) {
    for (auto& band : bands) band = {chance.oneIn(6), chance.oneIn(12), chance.oneIn(12), chance.oneIn(8)};
    for (auto& group : groups) group = {chance.oneIn(2), chance.oneIn(2)};
    if (chance.oneIn(4)) copies = 2;
    linesOnPage = 4 + chance.below(6);
  }
};

struct Line {
  std::string text;
  Band band;
};

// The items "aa0", "ab1" and "bc2" lie in the groups A and B, and within them in a, b and c.
std::vector<std::string> makeItems(Chance& chance) {
  std::vector<std::string> items;
  char outer = 'a', inner = 'a';
  for (uint32_t left = 1 + chance.below(14); left; --left) {
    items.push_back(std::string{outer, inner} + std::to_string(items.size()));
    const bool endsOuter = chance.oneIn(4);
    outer += endsOuter;
    inner += endsOuter || chance.oneIn(3);
  }
  return items;
}

std::vector<Line> linesOf(const std::vector<std::string>& items, int copies) {
  std::vector<Line> lines;
  for (size_t i = 0; i < items.size(); ++i) {
    const auto isApart = [&](size_t other, size_t letter) {
      return other >= items.size() || items[other][letter] != items[i][letter];
    };
    const std::string outer(1, char(items[i][0] - 'a' + 'A')), inner(1, items[i][1]);
    if (isApart(i - 1, 0)) lines.push_back({outer, OuterHeader});
    if (isApart(i - 1, 1)) lines.push_back({"<" + inner, InnerHeader});
    for (int copy = 0; copy < copies; ++copy) lines.push_back({items[i], Details});
    if (isApart(i + 1, 1)) lines.push_back({">" + inner, InnerFooter});
    if (isApart(i + 1, 0)) lines.push_back({"/" + outer, OuterFooter});
  }
  return lines;
}

// Puts line after line on a page. With one that has no room, its group may have to go to the next page.
class PlainPages {
 public:
  PlainPages(const Design& design, std::vector<Line> lines) : design_(design), lines_(std::move(lines)) {}

  std::string read() {
    std::string pages;
    for (int number = 1;;) {
      const size_t first = next_;
      pages += "p" + std::to_string(number);
      for (const std::string& text : fillPage()) pages += " " + text;
      pageOf_.resize(next_, pageOf_.empty() ? 1 : pageOf_.back() + 1);
      if (next_ == lines_.size()) return pages;
      pages += " | ";
      ++number;
      for (size_t i = first; i < next_; ++i)
        if (isShown(i) && design_.bands[lines_[i].band].resetsNumber) number = 1;
    }
  }

  // After reading: the paths of all groups of which something is shown, and the pages on which they begin.
  std::vector<std::pair<std::vector<int32_t>, uint32_t>> pagesOfGroups() const {
    std::vector<std::pair<std::vector<int32_t>, uint32_t>> groups;
    int32_t outer = -1, inner = -1;
    for (size_t header = 0; header < lines_.size(); ++header) {
      const Band band = lines_[header].band;
      if (band >= Details) continue;
      inner = band == OuterHeader ? -1 : inner + 1;
      outer += band == OuterHeader;
      size_t shown = header;
      const Band footer = band == OuterHeader ? OuterFooter : InnerFooter;
      while (!isShown(shown) && lines_[shown].band != footer) ++shown;
      if (!isShown(shown)) continue;
      groups.push_back({{outer}, pageOf_[shown]});
      if (band == InnerHeader) groups.back().first.push_back(inner);
    }
    return groups;
  }

 private:
  bool isShown(size_t line) const { return !design_.bands[lines_[line].band].hidden; }

  std::vector<std::string> repeatedHeaders() const {
    size_t shown = next_;
    while (shown < lines_.size() && !isShown(shown)) ++shown;
    std::vector<std::string> headers;
    for (const Band header : {OuterHeader, InnerHeader}) {
      const size_t level = kLevels[header];
      if (shown == lines_.size() || level >= kLevels[lines_[shown].band]) break;
      size_t begin = shown;
      while (lines_[begin].band != header) --begin;
      if (begin < next_ && isShown(begin) && design_.groups[level - 1].repeatsHeader)
        headers.push_back(lines_[begin].text);
    }
    return headers.size() < design_.linesOnPage ? headers : std::vector<std::string>();
  }

  std::vector<std::string> fillPage() {
    std::vector<std::string> texts = repeatedHeaders();
    const size_t first = next_, repeated = texts.size();
    std::vector<size_t> before;  // the texts before each line
    std::optional<size_t> wantedBreak, keptGroup;
    for (; next_ < lines_.size(); ++next_) {
      const Band band = lines_[next_].band;
      const size_t level = kLevels[band];
      const bool hasBody = texts.size() > repeated;
      before.push_back(texts.size());
      if (band < Details && hasBody && !keptGroup && design_.groups[level - 1].keepsTogether)
        keptGroup = next_;
      if (design_.bands[band].breaksBefore && next_ != first && !wantedBreak) wantedBreak = next_;
      if (isShown(next_)) {
        if (!hasBody) wantedBreak.reset();
        if (wantedBreak || texts.size() == design_.linesOnPage) {
          next_ = std::min(wantedBreak.value_or(next_), keptGroup.value_or(next_));
          texts.resize(before[next_ - first]);
          return texts;
        }
        texts.push_back(lines_[next_].text);
      }
      if (design_.bands[band].breaksAfter && !wantedBreak) wantedBreak = next_ + 1;
      if (keptGroup && band > Details && level <= kLevels[lines_[*keptGroup].band]) keptGroup.reset();
    }
    return texts;
  }

  const Design& design_;
  const std::vector<Line> lines_;
  std::vector<uint32_t> pageOf_;  // each line
  size_t next_ = 0;
};

void dress(Book& book, const Design& design) {
  RDGroupAreaPair& inner = book.report.addGroup(book.report.addFormula("Inner", "{T.Item}[1 to 2]"));
  RDSection& innerHeader = *inner.GetHeaderArea().GetSections()[0];
  RDSection& innerFooter = *inner.GetFooterArea().GetSections()[0];
  book.show(innerHeader, "'<' + {T.Item}[2]");
  book.show(innerFooter, "'>' + {T.Item}[2]");
  book.show(book.pageHeader(), "'p' + ToText(PageNumber, 0)");

  RDSection* const sections[] = {&book.header(), &innerHeader, &book.details(), &innerFooter, &book.footer()};
  for (size_t i = 0; i < kBandCount; ++i) {
    RDSectionOptionsInstance& options = Book::options(*sections[i]);
    options.suppress = design.bands[i].hidden;
    options.newPageBefore = design.bands[i].breaksBefore;
    options.newPageAfter = design.bands[i].breaksAfter;
    options.resetPageNumberAfter = design.bands[i].resetsNumber;
    Book::options(*sections[i]->GetArea()).newPageAfter = false;
  }
  for (size_t i = 0; i < 2; ++i) {
    RDGroupAreaPair& group = i ? inner : *book.group;
    group.keepGroupTogether = design.groups[i].keepsTogether;
    group.repeatGroupHeader = design.groups[i].repeatsHeader;
  }
  book.report.definition().GetDetailArea()->copiesToPrint = uint16_t(design.copies);
  book.paper.cy = int32_t(design.linesOnPage + 1) * Book::kLine;
}

}  // namespace

TEST_CASE("Pages break where a plain count of lines breaks them, and groups are found there") {
  for (uint32_t seed = 1; seed <= 200; ++seed) {
    CAPTURE(seed);
    Chance chance(seed);
    const Design design(chance);
    const std::vector<std::string> items = makeItems(chance);
    Viewed<Book> book(items);
    dress(book, design);
    PlainPages plain(design, linesOf(items, design.copies));
    CHECK(book.read() == plain.read());

    book.setUp(int32_t(design.linesOnPage + 1));
    for (const auto& [group, expected] : plain.pagesOfGroups()) {
      uint32_t page = 0;
      CHECK(book.job->GetPageNumberForGroup({}, "", pathOf(group), page, kCaller) == S_OK);
      CHECK(page == expected);
    }
  }
}
