// A report is grouped, summarized and sorted by its dialogs, one after the other, as a user does it.
#include "designer/grouping/summarized_orders.h"
#include "designer/sorting/group_sort_expert.h"
#include "designer/sorting/running_total_expert.h"
#include "designer/sorting/sort_records.h"
#include "dialogs/grouping.h"
#include "dialogs/running-total.h"
#include "dialogs/sort-order.h"
#include "output/print/pdf_pages.h"
#include "report/commands/formats/insert_field.h"
#include "text_ids.h"

using namespace vr;

namespace {

// Keeps the stored form of the report from before each step, so that undoing can be compared state
// by state. That works only if a step adds exactly one entry to the undo list.
struct Sitting : SummarizedOrders {
  void step(const std::function<void()>& what) {
    before_.push_back(stored());
    what();
  }
  // Goes back from the newest step to the oldest and keeps the state it leaves each time. These
  // pile up newest first, so the redo loop takes them from the back, oldest first. With seven
  // steps, before_[6] must come back after the first undo, and the last redo must give the state
  // that was there when this began.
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
  // The script has to be queued first, because DoModal returns only when the dialog is closed. The
  // expert hands over a name and a request, and the command made from them is what undo takes
  // back.
  void addRunningTotal() {
    DialogScript(runningTotalExpert::kTemplate)
        .expand(runningTotalExpert::kFields, "Orders")
        .select(runningTotalExpert::kFields, "quantity")
        .press(runningTotalExpert::kTakeSummarized)
        .check(runningTotalExpert::kResetByGroup)  // begins anew with the group
        .press(IDOK)
        .queue();
    RunningTotalExpert expert(nullptr, definition().GetFieldManager());
    REQUIRE(expert.DoModal() == IDOK);
    CHECK(DialogScript::failures() == "");
    must(submit<NewRunningTotalCommand>(expert.GetName(), expert.GetRequest()));
  }
  // Needs addRunningTotal() before it, since it finds the field by the name RTotal0 and
  // dereferences the result. The field starts at 6400, where two calls of insertSummary() leave
  // off: 2000 + 2 * 2200.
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
        // The printf of SQL writes neither currency signs nor thousands separators, so $1,234.50
        // has to become 1234.50 to match.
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
  using enum summaryPageOfGroup::Id;
  Sitting report;
  report.step([&] {
    report.insert(onSheet(textId::insertGroupCaption, DialogScript(groupPage::kTemplate)
                                                          .select(groupPage::kField, "day")
                                                          .select(groupPage::kOrder, "in descending order.")
                                                          .select(groupPage::kCondition, "for each month."))
                      .press(IDOK));
  });
  // The text must match the list's entry for the group made in the first step, whose descending
  // order shows as D.
  const auto inMonth = [] {
    return DialogScript(kTemplate).select(kGroup, "Group #1: Orders.day () - D");
  };
  report.step([&] {
    report.insertSummary(GroupingUse::InsertSummary,
                         onSheet(textId::insertSummaryCaption, inMonth()
                                                                   .select(kField, "price")
                                                                   .select(kOperation, "weighted average")
                                                                   .select(kSecond, "quantity"))
                             .press(IDOK));
  });
  report.step([&] {
    report.insertSummary(
        GroupingUse::InsertSummary,
        onSheet(textId::insertSummaryCaption,
                inMonth().select(kField, "quantity").select(kOperation, "sum").check(kPercentage))
            .press(IDOK));
  });
  report.step([&] { report.addRunningTotal(); });
  report.step([&] { report.showRunningTotal(); });
  // Descending is checked while quantity is the field just added, and id comes after it, so the
  // expected order is quantity DESC, id.
  report.step([&] {
    DialogScript(sortOrderDialog::kTemplate)
        .expand(sortOrderDialog::kFields, "Orders")
        .doubleClick(sortOrderDialog::kFields, "quantity")
        .check(sortOrderDialog::kDescending)
        .doubleClick(sortOrderDialog::kFields, "id")
        .press(IDOK)
        .queue();
    CHECK(sortRecords(report.document()));
    CHECK(DialogScript::failures() == "");
  });
  // Ranks the months by the first summary, the weighted average, as the query does. The query
  // gives places 1, 2 and 3 to the best months and caps the rest at 4, which makes one group of
  // them too.
  report.step([&] {
    DialogScript(groupSortExpert::kTemplate)
        .select(groupSortExpert::kType, "Top N")
        .select(groupSortExpert::kSummary, 0)
        .setText(groupSortExpert::kNumber, "3")
        .setText(groupSortExpert::kOthersName, "All others")
        .press(IDOK)
        .queue();
    CHECK(RunGroupSortExpert(nullptr, report.definition()));
    CHECK(DialogScript::failures() == "");
  });
  // Runs before the printing, so the printed report is the one that was undone to its start and
  // built again by redo.
  report.undoAndRedoAll();
  std::vector<std::string> expected;
  for (auto& row : report.orders.query(kExpected)) expected.push_back(row[0]);
  CHECK(report.printedLines() == expected);
}
