// Sections of the report and of its subreports count in a shared variable, and show the count. However they
// are divided among pages, each number stands there once.
#include <numeric>
#include <random>
#include <sstream>

#include "customers.h"
#include "support/seeds.h"

using namespace vr;

namespace {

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
    book_.paper.cy = int32_t(4 + below(5)) * Customers::kLine;
    for (const bool header : {true, false}) {
      if (below(2)) continue;
      count(*main.GetSection(AreaKind::Page, 0, 0, header));
      book_.paper.cy += Customers::kLine;
    }
  }

  std::vector<int> shown() {
    std::vector<int> numbers;
    std::istringstream words(book_.read());
    for (std::string word; words >> word;)
      if (word[0] == '#') numbers.push_back(std::stoi(word.substr(1)));
    std::ranges::sort(numbers);
    return numbers;
  }

 private:
  uint32_t below(uint32_t end) { return uint32_t(random_() % end); }

  std::vector<std::pair<std::string, int>> orders() {
    std::vector<std::pair<std::string, int>> orders;
    for (const char* name : {"Ana", "Ana", "Bo", "Cy"}) orders.emplace_back(name, below(5));
    return orders;
  }
  void count(RDSection& section, uint32_t lines = 1) {
    book_.showCount(section, "Count " + std::to_string(++formulas_));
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
      if (section.IsHeader() || below(2)) count(section, 1 + below(section.IsHeader() ? 5 : 1));
    }
  }

  std::mt19937 random_;
  Customers book_;
  int formulas_ = 0;
};

}  // namespace

TEST_CASE("What sections count is counted once, wherever pages end") {
  forEachSeed(seedsUpTo(60), [](uint32_t seed) {
    CAPTURE(seed);
    const std::vector<int> shown = Counts(seed).shown();
    std::vector<int> all(shown.size());
    std::iota(all.begin(), all.end(), 1);
    CHECK(shown == all);
  });
}
