// Reports that have their records and are changed again and again. Each time they show what a new report
// does.
#include <map>

#include "framework/base/date.h"
#include "server_report.h"
#include "support/seeds.h"

using namespace vr;

namespace {

// Wish::selection is an index into this list, and 0 stands for no selection. Several entries
// narrow or widen others, such as prices above 5, 10, 40 and 45, so a change may ask for fewer or
// for more records than were read before.
constexpr const char* kSelections[] = {
    "",
    "{goods.price} > 5",
    "{goods.price} > 5 and {goods.price} > 10",
    "{goods.price} in 12.5 to 1",
    "{goods.name} = 'anna'",
    "{goods.name} <> 'Anna'",
    "{goods.name} > 'Anna'",
    "not IsNull ({goods.country})",
    "{goods.country} = 'Peru' or {goods.price} > 40",
    "{goods.price} > 45",
    "{goods.day} > PrintDate - 100",
    "{goods.day} > CurrentDate - 100 and {goods.price} > 5",
    "{goods.id} mod 2 = Day (PrintDate) mod 2",
    "{@Much}",
    "{@Much} and {goods.price} > 5",
    "{goods.price} > {@Limit}",
    "Length ({goods.name}) = 4",
};

// Some leave records equal, which then come as their table has them.
constexpr const char* kSorts[] = {"goods.id", "", "goods.price", "goods.name", "goods.stock"};

// Serves as the key of the map of expected pages. Whatever pagesFor lets change the pages must be
// a member here, or two different wishes would share one expected text.
struct Wish {
  uint32_t selection = 0, limit = 0, day = 0;  // The report is printed on this day of a month, or today.
  uint32_t sort = 0;
  bool ignoresCase = true, hidesDetails = false, serverGroups = false, serverHelps = true;
  auto operator<=>(const Wish&) const = default;
};

struct ChangedReport : GoodsReport {
  explicit ChangedReport(BackEnd backEnd) : GoodsReport(backEnd) {
    // "Much" names "Limit", so a new text for "Limit" reaches the selection "{@Much}" only through
    // a second formula.
    addFormula("Limit", "0");
    addFormula("Much", "{goods.price} > {@Limit}");
    addGroup(field("goods.country"));
    show(summary(field("goods.price"), 1), &footer(1));
    show(summary(field("goods.id"), 0, vrSTCount), &footer(0));
  }
  // Applies the whole wish and not just what changed, so that a used report and a new one get the
  // same settings and may differ only by what they have read before.
  std::string pagesFor(const Wish& wish) {
    document().SetPrintDate(wish.day ? QMDateToDayNumber(2024, 1, wish.day) : kNoDate,
                            /*fixed=*/wish.day > 0);
    static_cast<RDFormulaFieldDefinition&>(field("@Limit")).SetFormulaText(std::to_string(wish.limit));
    select(kSelections[wish.selection]);
    // Takes the former sort field away first, so that at most one is there. A new report has none
    // to remove.
    definition().RemoveRecordSortField(0);
    if (*kSorts[wish.sort]) sortBy(kSorts[wish.sort]);
    definition().SetCaseInsensitiveCompare(wish.ignoresCase);
    definition().SetPerformGroupingOnServer(wish.serverGroups);
    database().options().useIndexForSpeed = wish.serverHelps;
    details().GetArea()->GetOptions().edit().hideForDrillDown = wish.hidesDetails;
    document().SetModified(true);
    document().ResetFormatters(false);
    must(readReport(document(), source));
    return pages();
  }
};

}  // namespace

TEST_CASE("A changed report shows the records that a new one reads, whatever it has read before") {
  forEachSeed({3}, [](uint32_t seed) {
    const auto below = [&](uint32_t end) {
      // The unsigned product wraps at 32 bits. The low eight bits are dropped because they repeat
      // after short periods in such a generator.
      seed = seed * 1'664'525 + 1'013'904'223;
      return (seed >> 8) % end;
    };
    for (BackEnd backEnd : kBackEnds) {
      CAPTURE(int(backEnd));
      std::map<Wish, std::string> expected;
      for (int reports = 0; reports < 6; ++reports) {
        ChangedReport report(backEnd);
        Wish wish;
        std::string selections;
        for (int changes = 0; changes < 20; ++changes) {
          switch (below(8)) {
            case 0: wish.limit = 6 * below(3); break;
            case 1:
            // Gives the days 0, 3, 6 and 9, where 0 is today.
            case 6: wish.day = 3 * below(4); break;
            case 2: wish.ignoresCase = below(2); break;
            case 3: wish.hidesDetails = below(2); break;
            case 4: wish.serverGroups = below(2); break;
            case 5: wish.serverHelps = below(2); break;
            case 7: wish.sort = below(std::size(kSorts)); break;
          }
          if (below(2)) wish.selection = below(std::size(kSelections));
          selections += std::string(kSelections[wish.selection]) + " on " + std::to_string(wish.day) +
                        " by " + kSorts[wish.sort] + "\n";
          CAPTURE(selections);
          // The pages of a new report are made once for a wish and then serve all six reports of
          // this back end.
          const auto [known, isNew] = expected.try_emplace(wish);
          if (isNew) known->second = ChangedReport(backEnd).pagesFor(wish);
          CHECK(report.pagesFor(wish) == known->second);
        }
      }
    }
  });
}
