/*
 * Checks when the grouping sheet may be finished, by calling canFinish on a report that is already
 * grouped by the year of a day and by product. Each row gives the use, the design at the start,
 * the design now and a name formula. The two groups must be there before the rows are checked,
 * because several refusals depend on them.
 */
#include "designer/grouping/group_rules.h"

#include "designer/grouping/grouped_orders.h"

using namespace vr;

TEST_CASE("a group is made or changed when it is new, complete and another than before") {
  GroupedOrders report;
  constexpr int32_t kMonths = 4, kYears = 7;
  // An empty field name gives options with a null field, which stands for nothing chosen yet.
  const auto by = [&](const char* field, int32_t condition = 0, VRSortDirection order = vrAscendingOrder) {
    return GroupDesign{RDGroupOptions(*field ? &report.field(field) : nullptr, condition, order)};
  };
  for (const GroupDesign& group : {by("Orders.day", kYears), by("Orders.product")})
    must(report.document().SubmitCommand(
        std::make_unique<InsertGroupCommand>(report.document(), NewGroup{group.options})));

  const GroupDesign years = by("Orders.day", kYears), none = by("");
  const struct {
    const char* what;
    GroupingUse use;
    GroupDesign given, now;
    // Kept apart from the designs: the row "another name" has equal designs, and this text alone
    // makes it a change.
    std::string nameFormula;
    bool can;
  } cases[] = {
      {"no field", GroupingUse::InsertGroup, none, none, "", false},
      {"a new field", GroupingUse::InsertGroup, none, by("Orders.id"), "", true},
      {"one that is grouped by", GroupingUse::InsertGroup, none, by("Orders.product"), "", false},
      {"in another order", GroupingUse::InsertGroup, none, by("Orders.product", 0, vrDescendingOrder), "",
       false},
      {"by another period", GroupingUse::InsertGroup, none, by("Orders.day", kMonths), "", true},
      {"named groups without any", GroupingUse::InsertGroup, none, by("Orders.id", 0, vrSpecifiedOrder), "",
       false},
      {"nothing changed", GroupingUse::ChangeGroup, years, years, "", false},
      {"another order", GroupingUse::ChangeGroup, years, by("Orders.day", kYears, vrDescendingOrder), "",
       true},
      {"another name", GroupingUse::ChangeGroup, years, years, "\"A year\"", true},
      {"the field of another group", GroupingUse::ChangeGroup, years, by("Orders.product"), "", false},
      {"a cross-tab's row as it was", GroupingUse::CrossTabRow, years, years, "", true},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    // A product group in another order is still a duplicate, but days by month may stand beside
    // days by year. An unchanged design is refused for ChangeGroup and accepted for CrossTabRow.
    CHECK(canFinish(report.definition(), {c.use, c.given, c.now, c.nameFormula}) == c.can);
  }
}
