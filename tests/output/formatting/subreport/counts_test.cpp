// Sections of the report and of its subreports count in a shared variable, and show the count. However they
// are divided among pages, each number stands there once.
#include <numeric>
#include <random>
#include <sstream>

#include "customers.h"
#include "support/seeds.h"

using namespace vr;

namespace {

// The bars that read() puts between pages are left out and the words are sorted, so two reports
// compare equal if they show the same words, however these fall on pages.
std::vector<std::string> wordsOn(Customers& pages) {
  std::vector<std::string> words;
  std::istringstream text(pages.read());
  for (std::string word; text >> word;)
    if (word != "|") words.push_back(word);
  std::ranges::sort(words);
  return words;
}

// A report made up from a seed: the orders, the groups, the heights and the sections that count
// are drawn from random_ in a fixed order, so a seed that fails builds the same report again. A
// draw that is added or moved changes what the seeds give.
struct Counts {
  explicit Counts(uint32_t seed) : random_(seed), book_(orders()) {
    std::vector<RDReportDefinition*> reports = {book_.subreport->GetSubreportDefinition()};
    if (below(2)) reports.push_back(book_.addSubreport().GetSubreportDefinition());
    for (RDReportDefinition* lines : reports) {
      addDetails(*lines);
      if (!below(3)) addGroup(*lines, "O.Item");
    }
    RDReportDefinition& main = book_.report.definition();
    if (below(2)) addGroup(main, "C.Name");
    // From 4 to 8 lines, 960 to 1920. Each page header or footer that counts makes the paper one
    // line higher, so the lines left between them stay as drawn here.
    book_.paper.cy = int32_t(4 + below(5)) * Customers::kLine;
    for (const bool header : {true, false}) {
      if (below(2)) continue;
      count(*main.GetSection(AreaKind::Page, 0, 0, header));
      book_.paper.cy += Customers::kLine;
    }
  }

  std::vector<int> shown() {
    std::vector<int> numbers;
    for (const std::string& word : wordsOn(book_))
      if (word[0] == '#') numbers.push_back(std::stoi(word.substr(1)));
    // Sorted again as numbers, since as words "#10" comes before "#2".
    std::ranges::sort(numbers);
    return numbers;
  }

 private:
  uint32_t below(uint32_t end) { return uint32_t(random_() % end); }

  std::vector<std::pair<std::string, int>> orders() {
    std::vector<std::pair<std::string, int>> orders;
    // The two records called Ana share their orders, as the link goes by name: with 2 and 3
    // orders, each of them shows all 5.
    for (const char* name : {"Ana", "Ana", "Bo", "Cy"}) orders.emplace_back(name, below(5));
    return orders;
  }
  void count(RDSection& section, uint32_t lines = 1) {
    book_.showCount(section, "Count " + std::to_string(++formulas_));
    // showCount leaves the section one line high, so the height has to be set after it.
    section.SetHeight(int32_t(lines) * Customers::kLine);
  }
  void addDetails(RDReportDefinition& lines) {
    RDSection& first = *lines.GetSection(AreaKind::Detail);
    count(first);
    for (uint32_t more = below(3); more > 0; --more) {
      RDSection& next = lines.InsertSection(first.CreateSection(1));
      count(next, 1 + below(2));
      next.GetDesignOptions().edit().keepTogether = !below(3);
    }
  }
  void addGroup(RDReportDefinition& to, const char* on) {
    RDGroupAreaPair& group =
        to.InsertGroupAreaPair(std::make_unique<RDGroupAreaPair>(to.GetNumberOfGroups(), &to));
    group.SetGroupCondition(RDGroupOptions(&Customers::field(to, on)));
    group.repeatGroupHeader = below(2);
    group.keepGroupTogether = !below(4);
    for (RDArea* area : {&group.GetHeaderArea(), &group.GetFooterArea()}) {
      RDSection& section = *area->GetSections()[0];
      section.GetDesignOptions().edit().keepTogether = false;
      section.SetHeight(0);
      // A header counts in each group added here and is 1 to 5 lines high, which can be more than
      // the smallest page of 4. A footer counts half the time, in one line, as below(1) gives 0;
      // otherwise it keeps its height of 0.
      if (section.IsHeader() || below(2)) count(section, 1 + below(section.IsHeader() ? 5 : 1));
    }
  }

  // Has to stand before book_: members are initialised in this order, and orders() draws from it
  // to make book_.
  std::mt19937 random_;
  Customers book_;
  int formulas_ = 0;
};

// The sections of the report, and those of each subreport, show one or the other of two formulas. These count
// in a variable of their report, or in one that all share.
std::string wordsOfSharedFormulas(uint32_t seed, int32_t linesOfPage) {
  // The height of the page takes no part in the draws, so calls with the same seed build the same
  // design on different paper.
  std::mt19937 random(seed);
  const auto below = [&](uint32_t end) {
    return int32_t(random() % end);
  };
  Customers book({{"Ana", 1 + below(5)}, {"Bo", below(4)}, {"Cy", 2}});
  book.paper.cy = linesOfPage * Customers::kLine;
  const auto fill = [&](RDReportDefinition& report, int sections, bool addsSubreports) {
    std::array<RDFormulaFieldDefinition*, 2> formulas;
    for (RDFormulaFieldDefinition*& formula : formulas) {
      const std::string name = "F" + std::to_string(&formula - &formulas[0]);
      const std::string variable = below(2) ? "shared numberVar all" : "global numberVar own";
      // The last three letters are the variable's name, "all" or "own". This gives for instance
      // "shared numberVar all; all := all + 1; 'F0=' + totext(all, 0)".
      const std::string total = variable.substr(variable.size() - 3);
      formula = &Customers::addFormula(report, name,
                                       "whileprintingrecords; " + variable + "; " + total + " := " + total +
                                           " + 1; '" + name + "=' + totext(" + total + ", 0)");
    }
    RDSection* section = report.GetSection(AreaKind::Detail);
    for (int i = 0; i < sections; ++i) {
      if (i) section = &report.InsertSection(section->CreateSection(1));
      // Read before show(), which sets the section to one line; below, the section gets this
      // height back unless the formula's line needs more.
      const int32_t line = below(3), height = section->GetHeight();
      RDFieldObject& object = book.show(*section, *formulas[size_t(below(2))]);
      object.SetPosition({object.GetPosition().x, line * Customers::kLine});
      section->SetHeight(std::max(height, (line + 1) * Customers::kLine));
      section->GetDesignOptions().edit().keepTogether = !below(4);
      if (i && addsSubreports && below(2)) book.addSubreport(*section);
    }
  };
  fill(book.report.definition(), 1 + below(3), /*addsSubreports=*/true);
  // The subreports are counted after the report itself was filled, so those added there are filled
  // as well. With 0 sections a subreport gets the formulas but shows neither.
  for (int32_t i = 0; i < book.report.document().GetSubreportCount(); ++i)
    fill(*book.report.document().GetSubreport(i)->GetReportDefinition(), below(3), /*addsSubreports=*/false);

  std::string all;
  for (const std::string& word : wordsOn(book)) all += word + ' ';
  return all;
}

}  // namespace

TEST_CASE("What sections count is counted once, wherever pages end") {
  forEachSeed(seedsUpTo(60), [](uint32_t seed) {
    CAPTURE(seed);
    const std::vector<int> shown = Counts(seed).shown();
    std::vector<int> all(shown.size());
    // A number that is lost or shown twice breaks the run: 1 2 2 4 is not 1 2 3 4.
    std::iota(all.begin(), all.end(), 1);
    CHECK(shown == all);
  });
}

TEST_CASE("Sections that show the same formula agree, wherever pages end") {
  forEachSeed(seedsUpTo(40), [](uint32_t seed) {
    CAPTURE(seed);
    const std::string shown = wordsOfSharedFormulas(seed, 80);  // on one page
    for (const int32_t lines : {5, 8, 40}) {
      CAPTURE(lines);
      CHECK(wordsOfSharedFormulas(seed, lines) == shown);
    }
  });
}
