// A report is grouped, summarized and sorted by its dialogs, one after the other, as a user does it.
#include "designer/grouping/summarized_orders.h"
#include "designer/sorting/group_sort_expert.h"
#include "designer/sorting/running_total_expert.h"
#include "designer/sorting/sort_records.h"
#include "output/print/pdf_pages.h"
#include "report/commands/formats/insert_field.h"

using namespace vr;

namespace {

struct Sitting : SummarizedOrders {
  void step(const std::function<void()>& what) {
    before_.push_back(stored());
    what();
  }
  void undoAndRedoAll() {
    std::vector<std::string> after;
    for (size_t i = before_.size(); i--;) {
      after.push_back(stored());
      must(document().Undo());
      CHECK(stored() == before_[i]);
    }
    for (; !after.empty(); after.pop_back()) {
      must(document().Redo());
      CHECK(stored() == after.back());
    }
  }
  void addRunningTotal() {
    DialogScript(22000)
        .expand(16407, "Orders")
        .select(16407, "quantity")
        .press(22003)
        .check(22018)  // begins anew with the group
        .press(IDOK)
        .queue();
    RunningTotalExpert expert(nullptr, definition().GetFieldManager());
    REQUIRE(expert.DoModal() == IDOK);
    CHECK(DialogScript::failures() == "");
    must(submit<NewRunningTotalCommand>(expert.GetName(), expert.GetRequest()));
  }
  void showRunningTotal() {
    must(submit<InsertFieldCommand>(
        *definition().GetFieldManager().FindRunningTotalFieldByName("RTotal0"),
        FieldInsertion{
            .section = details(), .rect = {6400, 0, 8400, 240}, .font = {.face = "Arial", .size = 200}}));
  }
  std::vector<std::string> printedLines() {
    OpenReport(save()).printTo(folder / "sitting.pdf");
    std::vector<std::string> lines;
    for (const auto& page : linesOfPdf(folder / "sitting.pdf"))
      for (std::string line : page) {
        std::erase_if(line, [](char c) { return c == '$' || c == ','; });
        lines.push_back(line);
      }
    return lines;
  }

 private:
  std::vector<std::string> before_;
};

// The three months with the highest average price, then all others; in each, the orders with what was sold up
// to then, and below them the average and the group's part of all that was sold.
constexpr char kExpected[] = R"(
  WITH months AS (SELECT strftime('%Y-%m', day) AS month, sum(price * quantity) / sum(quantity) AS average
                  FROM orders GROUP BY month),
       places AS (SELECT month, min(row_number() OVER (ORDER BY average DESC), 4) AS place FROM months),
       placed AS (SELECT * FROM orders JOIN places ON month = strftime('%Y-%m', day))
  SELECT line FROM (
    SELECT place, 0 AS below, row_number() OVER sorted AS number,
           printf('%.2f %d', id, sum(quantity) OVER sorted) AS line
    FROM placed WINDOW sorted AS (PARTITION BY place ORDER BY month DESC, quantity DESC, id)
    UNION ALL
    SELECT place, 1, 0, printf('%.2f %.2f%%', sum(price * quantity) / sum(quantity),
                               100.0 * sum(quantity) / (SELECT sum(quantity) FROM orders))
    FROM placed GROUP BY place)
  ORDER BY place, below, number)";

}  // namespace

TEST_CASE("a report that is grouped, summarized, sorted and cut in one sitting prints the figures of SQL") {
  Sitting report;
  report.step([&] {
    report.insert(onSheet(17119, DialogScript(16467)
                                     .select(16927, "day")
                                     .select(16928, "in descending order.")
                                     .select(17056, "for each month."))
                      .press(IDOK));
  });
  const auto inMonth = [] {
    return DialogScript(16471).select(16927, "Group #1: Orders.day () - D");
  };
  report.step([&] {
    report.insertSummary(
        GroupingUse::InsertSummary,
        onSheet(17120,
                inMonth().select(17036, "price").select(16930, "weighted average").select(17407, "quantity"))
            .press(IDOK));
  });
  report.step([&] {
    report.insertSummary(
        GroupingUse::InsertSummary,
        onSheet(17120, inMonth().select(17036, "quantity").select(16930, "sum").check(17410)).press(IDOK));
  });
  report.step([&] { report.addRunningTotal(); });
  report.step([&] { report.showRunningTotal(); });
  report.step([&] {
    DialogScript(16646)
        .expand(16407, "Orders")
        .doubleClick(16407, "quantity")
        .check(1660)
        .doubleClick(16407, "id")
        .press(IDOK)
        .queue();
    CHECK(sortRecords(report.document()));
    CHECK(DialogScript::failures() == "");
  });
  report.step([&] {
    DialogScript(16682)
        .select(1710, "Top N")
        .select(1713, 0)
        .setText(1719, "3")
        .setText(1724, "All others")
        .press(IDOK)
        .queue();
    CHECK(RunGroupSortExpert(nullptr, report.definition()));
    CHECK(DialogScript::failures() == "");
  });
  report.undoAndRedoAll();
  std::vector<std::string> expected;
  for (auto& row : report.orders.query(kExpected)) expected.push_back(row[0]);
  CHECK(report.printedLines() == expected);
}
