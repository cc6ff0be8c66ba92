// Running totals that a seed decides, against sums made by hand. VR_SEEDS=FIRST-LAST tries others.
#include <random>

#include "client/Application.h"
#include "client/Database.h"
#include "client/DatabaseFieldDefinition.h"
#include "client/DatabaseFieldDefinitions.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FieldObject.h"
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/Report.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SortFields.h"
#include "support/folder.h"
#include "support/hosted_report.h"
#include "support/seeds.h"
#include "support/sqlite_rows.h"

using namespace vr;

namespace {

// One row of the table: region is 0 to 3, shop 0 to 2, and an empty optional is NULL in the
// database.
struct Sale {
  int id, region, shop;
  std::optional<std::string> product;
  std::optional<int> pieces;
};

enum class When { Always, ProductChanges, GroupBegins, FormulaHolds };

struct Plan {
  bool counts;  // else it sums up
  // Always means each record for evaluated. For reset it means no condition, so the total runs
  // through the whole report.
  When evaluated, reset;
  int group;  // for GroupBegins: the region is 1, the shop 2
};

// Keeps the same random rows twice: in an SQLite file that the report reads, and in memory for the
// totals made by hand. Rows and plan come from one generator, so another number or order of draws
// gives each seed another case.
class Sales {
 public:
  explicit Sales(uint32_t seed) : random_(seed) {
    static constexpr const char* kProducts[] = {"bell", "Bell", "lock", "", "é"};
    std::string statements =
        "BEGIN;CREATE TABLE sales(id INT, region INT, shop INT, product VARCHAR(9), pieces INT);";
    // They fit on one page.
    for (int id = 1; id <= 30; ++id) {
      // A braced list is evaluated from left to right, so region is drawn before shop with every
      // compiler.
      Sale sale{id, below(4), below(3)};
      if (below(6)) sale.product = kProducts[below(5)];
      // From -5 to 14, or NULL for one result of below(6) in six. A sum can therefore fall or
      // return to 0, which must not look like no sum at all.
      if (below(6)) sale.pieces = below(20) - 5;
      // The product is put between quotes as it is, so kProducts must not contain an apostrophe.
      statements += "INSERT INTO sales VALUES(" + std::to_string(id) + "," + std::to_string(sale.region) +
                    "," + std::to_string(sale.shop) + "," +
                    (sale.product ? "'" + *sale.product + "'" : "NULL") + "," +
                    (sale.pieces ? std::to_string(*sale.pieces) : "NULL") + ");";
      sales_.push_back(std::move(sale));
    }
    SqliteDatabase(file()).execute(statements + "COMMIT;");
    // Gives the order in which the report prints: region, shop, then id. The sort compares no ids;
    // it is stable, and the rows were made with rising ids.
    std::ranges::stable_sort(sales_, {}, [](const Sale& sale) { return std::pair(sale.region, sale.shop); });
  }

  // The limit 4 is the number of enumerators of When, so a new one needs a higher limit.
  Plan plan() { return {below(2) == 0, When(below(4)), When(below(4)), 1 + below(2)}; }

  // Builds the report that totalsByHand imitates, with one text such as "7=12" for each record.
  // Groups and sort order must match the sort in the constructor.
  client::Report design(const Plan& plan) const {
    const client::Report report = client::Application::create().NewReport();
    report.Database().Tables().Add("sales", {}, {}, {}, "XQSODBC.DLL", file());
    const auto fields = report.Database().Tables()[1].Fields();
    report.AddGroup(0, fields.GetItemByName("region"), vrGCAnyValue, vrAscendingOrder);
    report.AddGroup(1, fields.GetItemByName("shop"), vrGCAnyValue, vrAscendingOrder);
    report.RecordSortFields().Add(fields.GetItemByName("id"), vrAscendingOrder);
    const client::RunningTotalFieldDefinition total = report.RunningTotalFields().Add("Total");
    total.SetSummarizedField("{sales.pieces}");
    total.setSummaryType(plan.counts ? vrSTCount : vrSTSum);
    // For Always no setter is called, and the defaults of a new running total stand.
    if (plan.evaluated == When::ProductChanges) total.SetEvaluateConditionField("{sales.product}");
    if (plan.evaluated == When::GroupBegins) total.setEvaluateGroupNumber(int16_t(plan.group));
    if (plan.evaluated == When::FormulaHolds) total.setEvaluateConditionFormula("{sales.id} mod 3 = 0");
    if (plan.reset == When::ProductChanges) total.SetResetConditionField("{sales.product}");
    if (plan.reset == When::GroupBegins) total.setResetGroupNumber(int16_t(plan.group));
    if (plan.reset == When::FormulaHolds) total.setResetConditionFormula("{sales.id} mod 3 = 0");
    // A total that is null prints "none", so the comparison tells it from a total of 0.
    report.FormulaFields().Add("Shown",
                               "ToText({sales.id}, 0) & \"=\" & "
                               "(if IsNull({#Total}) then \"none\" else ToText({#Total}, 0))");
    report.Sections()["D"].AddFieldObject("{@Shown}", 0, 0).setWidth(4000);
    return report;
  }

  // Goes through the sorted rows and resets before it evaluates, so a record that starts the total
  // anew is itself part of it. For ids 1, 2 and 3 with pieces 5, NULL and 4, a sum of each record
  // that is reset where the id divides by 3 gives "1=5 2=5 3=4".
  std::string totalsByHand(const Plan& plan) const {
    std::string totals;
    std::optional<int> total;
    const Sale* before = nullptr;
    for (const Sale& sale : sales_) {
      const auto holds = [&](When when) {
        switch (when) {
          case When::ProductChanges: return !before || !sameProduct(*before, sale);
          case When::GroupBegins:
            // A new region begins a new shop group even if the shop number stays the same, so the
            // region is compared for both groups.
            return !before || before->region != sale.region || (plan.group == 2 && before->shop != sale.shop);
          case When::FormulaHolds: return sale.id % 3 == 0;
          default: return false;
        }
      };
      if (holds(plan.reset)) total.reset();
      // NULL pieces are neither counted nor summed. A sum that has met no value stays empty and
      // prints "none", while a count prints 0.
      if ((plan.evaluated == When::Always || holds(plan.evaluated)) && sale.pieces)
        total = total.value_or(0) + (plan.counts ? 1 : *sale.pieces);
      totals += (before ? " " : "") + std::to_string(sale.id) + "=" +
                (total || plan.counts ? std::to_string(total.value_or(0)) : "none");
      before = &sale;
    }
    return totals;
  }

  std::string saved() const { return folder_ / "sales.rpt"; }

 private:
  std::string file() const { return folder_ / "sales.db"; }
  // The standard fixes the numbers of std::mt19937 but not those of its distributions, so the
  // plain remainder gives a seed the same rows with every library.
  int below(uint32_t limit) { return int(random_() % limit); }
  // "Bell" is no other product than "bell".
  static bool sameProduct(const Sale& a, const Sale& b) {
    // NULL stays apart from the empty product, since an empty optional equals no string.
    const auto folded = [](const Sale& sale) {
      return sale.product == "Bell" ? "bell" : sale.product;
    };
    return folded(a) == folded(b);
  }

  TestFolder folder_;
  std::mt19937 random_;
  std::vector<Sale> sales_;
};

}  // namespace

TEST_CASE("Running totals count what their conditions say, in each run and in the saved report") {
  // The last one begins with a product that is null.
  forEachSeed({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 8000033}, [](uint32_t seed) {
    Sales sales(seed);
    const Plan plan = sales.plan();
    const client::Report report = sales.design(plan);
    const std::string expected = sales.totalsByHand(plan);
    // The second run would show a total that the first one had left behind.
    for (int run = 0; run < 2; ++run) CHECK(pagesOf(documentOf(report.get())) == expected);
    report.Save(sales.saved());
    // Opened by another application object, so the conditions must come from the file.
    const client::Report opened = client::Application::create().OpenReport(sales.saved());
    CHECK(pagesOf(documentOf(opened.get())) == expected);
  });
}
