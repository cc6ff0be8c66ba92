// The sheet for the rows and columns of a cross-tab, and for the values of a chart.
#include "designer/controls/picked_row.h"
#include "designer/grouping/grouped_orders.h"
#include "dialogs/grouping.h"
#include "engine/grids/commands/format_cross_tab.h"
#include "support/cross_tab.h"
#include "support/dialog_look.h"
#include "text_ids.h"

using namespace vr;

namespace {

// Checks seven controls of the page, and each must be visible exactly if it is in the list; with
// an empty list all seven must be hidden. The ids are copied into a vector because the function
// runs later, when the list of the call is gone.
std::function<bool(CDialog&)> showsOnly(std::initializer_list<uint16_t> shown) {
  using enum crossTabGroupPage::Id;
  return [shown = std::vector<uint16_t>(shown)](CDialog& page) {
    for (uint16_t id : std::initializer_list<uint16_t>{kCondition, kRowPrinted, kRowDate, kDate,
                                                       kOutlineOrder, kColumnPrinted, kColumnDate})
      if (page.GetDlgItem(id)->IsWindowVisible() != (std::ranges::count(shown, id) > 0)) return false;
    return true;
  };
}

// Opens the sheet's script with the order that needs named groups. The caller adds the steps for
// these and the button at the end.
DialogScript inSpecifiedOrder() {
  return DialogScript(textId::crossTabGroupOptions)
      .step("order", onPage(DialogScript(crossTabGroupPage::kTemplate)
                                .select(crossTabGroupPage::kOrder, "in specified order.")));
}

}  // namespace

TEST_CASE("the rows and columns of a cross-tab, and a chart's values, have an order and periods") {
  using enum crossTabGroupPage::Id;
  GroupedOrders report;
  const std::string before = report.stored();
  // The expected forming is the sort direction and the number of the condition. An empty one means
  // that the page leaves both as they are in a new design. The second and the last case change
  // nothing and still press OK, which must not set anything by itself.
  const struct {
    GroupingUse use;
    const char* field;
    DialogScript page;
    GroupForming forming;
  } cases[] = {
      {GroupingUse::CrossTabRow,
       "Orders.day",
       DialogScript(kTemplate)
           .select(kCondition, "for each month.")
           .select(kOrder, "in descending order.")
           .step("periods", showsOnly({kRowPrinted, kCondition, kRowDate, kDate}))
           .step("look", looksRight("cross-tab-row")),
       {vrDescendingOrder, 4}},
      {GroupingUse::CrossTabColumn,
       "Orders.day",
       DialogScript(kTemplate).step("periods", showsOnly({kColumnPrinted, kCondition, kColumnDate, kDate})),
       {}},
      {GroupingUse::CrossTabColumn,
       "Orders.product",
       DialogScript(kTemplate)
           .select(kOrder, 1)
           .step("no periods", showsOnly({}))
           .step("look", looksRight("cross-tab-column")),
       {vrDescendingOrder, 0}},
      {GroupingUse::ChartSort,
       "Orders.day",
       DialogScript(chartOrderPage::kTemplate)
           .select(chartOrderPage::kCondition, "for each year.")
           .select(chartOrderPage::kOrder, "in original order.")
           .step("look", looksRight("chart-sort")),
       {vrOriginalOrder, 7}},
      {GroupingUse::ChartSort, "Orders.quantity", DialogScript(chartOrderPage::kTemplate), {}},
  };
  for (auto& c : cases) {
    CAPTURE(c.field);
    const uint16_t caption =
        c.use == GroupingUse::ChartSort ? textId::chartSortOrder : textId::crossTabGroupOptions;
    // The same script runs with both buttons, each time on a new design. In the first case OK must
    // give descending order and condition 4, and Cancel the forming of a new design, although the
    // same choices were made.
    for (uint16_t button : {IDCANCEL, IDOK}) {
      GroupDesign design{RDGroupOptions(&report.field(c.field))};
      CHECK(report.ask(c.use, design, onSheet(caption, c.page).press(button)) == (button == IDOK));
      const GroupForming formed{design.options.GetSortDirection(), design.options.GetCondition()};
      CHECK((formed == (button == IDOK ? c.forming : GroupForming{})));
    }
  }
  // The sheet writes to the design that it was given, so even after OK the report is as it was.
  CHECK(report.stored() == before);
}

TEST_CASE("a cross-tab's rows in specified order need named groups") {
  GroupedOrders report;
  GroupDesign design{RDGroupOptions(&report.field("Orders.product"))};
  // Choosing the order alone is not enough: OK stays off until a group exists. Enter in the field
  // for the value adds one, and the OK that follows is accepted.
  CHECK(report.ask(GroupingUse::CrossTabRow, design,
                   inSpecifiedOrder()
                       .step("not yet", hasOk(false))
                       .step("groups", onPage(DialogScript(specifiedOrderPage::kTemplate)
                                                  .setText(specifiedOrderPage::kValue, "Lock")
                                                  .keys("{Enter}")))
                       .press(IDOK)));
  // The line below reads through this pointer, so the test has to end here if there are no groups.
  REQUIRE(design.options.GetSpecifiedGroups());
  // The typed value has become a condition on the field, with the value in quotes.
  CHECK(design.options.GetSpecifiedGroups()->ranges[0].condition == "{Orders.product} = \"Lock\"");
}

TEST_CASE("a value that is typed for a named group counts without Enter, and one that was added only once") {
  using enum specifiedOrderPage::Id;
  // What is still in the field when OK is pressed becomes a group, as Helmet does in the first
  // case. It must not when a group of that value exists already, nor when its group has just been
  // deleted and only the text is left.
  const struct {
    const char* what;
    DialogScript page;
    std::string names;
  } cases[] = {
      {"typed", DialogScript(kTemplate).setText(kValue, "Lock").keys("{Enter}").setText(kValue, "Helmet"),
       "Lock Helmet "},
      {"typed again", DialogScript(kTemplate).setText(kValue, "Lock").keys("{Enter}").setText(kValue, "Lock"),
       "Lock "},
      {"picked, and deleted",
       DialogScript(kTemplate)
           .setText(kValue, "Lock")
           .keys("{Enter}")
           .step("pick a value", picks(kValue, "Helmet"))
           .setText(kValue, "Helmet")  // as the mouse leaves it
           .press(kDelete),
       "Lock "},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    // A new report and a new design for each case, so no groups remain from the one before.
    GroupedOrders report;
    GroupDesign design{RDGroupOptions(&report.field("Orders.product"))};
    CHECK(report.ask(GroupingUse::CrossTabRow, design,
                     inSpecifiedOrder().step("groups", onPage(c.page)).press(IDOK)));
    REQUIRE(design.options.GetSpecifiedGroups());
    std::string names;
    // A blank follows each name, the last one included, which is why the expected names end in
    // one.
    for (const RDValueRange& range : design.options.GetSpecifiedGroups()->ranges) names += range.name + ' ';
    CHECK(names == c.names);
  }
}

TEST_CASE("a cross-tab calls its periods by their first or last dates, as the user has chosen") {
  GroupedOrders report;
  RDCrossTabObject& grid =
      addCrossTab(*report.definition().GetSection(AreaKind::Report),
                  {.rows = {{"Orders.day"}}, .summaries = {{"Orders.quantity", vrSTSum}}});
  // Both rounds use the same grid, so the second one starts with the options that the first has
  // set and must change the date's choice back.
  for (const bool last : {false, true}) {
    CAPTURE(last);
    auto& row = dynamic_cast<RDCrossTabGroup&>(*grid.GetDefinition().GetLast(Axis::Rows));
    GroupDesign design{row.GetGroupOptions()};
    CHECK(report.ask(GroupingUse::CrossTabRow, design,
                     onSheet(textId::crossTabGroupOptions,
                             DialogScript(crossTabGroupPage::kTemplate)
                                 .select(crossTabGroupPage::kCondition, "for each month.")
                                 .select(crossTabGroupPage::kDate, last ? "the last date in the period"
                                                                        : "the first date in the period"))
                         .press(IDOK)));
    // The options are set on the group itself here, without a command.
    row.SetGroupOptions(design.options);
    // Has SQLite work out the same dates. For a day in February 2024 the last date goes from
    // 2024-02-01 by a month to 2024-03-01 and back by a day to 2024-02-29.
    const std::string named =
        last ? "date(day, 'start of month', '+1 month', '-1 day')" : "date(day, 'start of month')";
    std::string dates;
    // Month and day are written without leading zeros, as in 3/5/2024. They are trimmed apart,
    // since one ltrim over the whole date would reach just the month. The newest period comes
    // first.
    for (const auto& month : report.orders.query("SELECT DISTINCT ltrim(strftime('%m', " + named +
                                                 "), '0') || '/' || ltrim(strftime('%d/%Y', " + named +
                                                 "), '0') FROM orders ORDER BY day DESC"))
      dates += month[0] + " ";
    CHECK(report.pages().find(dates) != std::string::npos);  // The last row is drawn first.
  }
}

TEST_CASE("Rows of a cross-tab on numbers show the names that the user gives them from their beginning") {
  // The names come either from another field, chosen on the sheet, or from named groups, set on
  // the options directly.
  for (const bool byField : {true, false}) {
    CAPTURE(byField);
    GroupedOrders report;
    RDCrossTabObject& grid =
        addCrossTab(*report.definition().GetSection(AreaKind::Report),
                    {.rows = {{"Orders.quantity"}}, .summaries = {{"Orders.id", vrSTCount}}});
    const auto& row = dynamic_cast<RDCrossTabGroup&>(*grid.GetDefinition().GetLast(Axis::Rows));
    GroupDesign design{row.GetGroupOptions()};
    std::vector<std::string> names{"Few pieces", "Many pieces"};
    if (byField) {
      // Takes the product of the first order by id that has a quantity of 1, and expects it as the
      // name of that row. The data must contain such an order.
      names = report.orders.query("SELECT product FROM orders WHERE quantity = 1 ORDER BY id")[0];
      CHECK(report.ask(
          GroupingUse::CrossTabRow, design,
          onSheet(textId::crossTabGroupOptions, DialogScript(crossTabGroupPage::kTemplate)
                                                    .press(crossTabGroupPage::kCustomize)
                                                    .select(crossTabGroupPage::kNameField, "product"))
              .press(IDOK)));
    } else {
      // Quantities below 5 form one named group. The rest is put together in a second one, which
      // gets the other name.
      const RDValueRangeList few{{{names[0], "{Orders.quantity} < 5"}}, OthersMode::Together};
      design.options.SetSortDirection(vrSpecifiedOrder);
      design.options.SetSpecifiedGroups(&few);
      design.options.SetSpecifiedOthersName(names[1]);
    }
    // Describes the grid as it is and replaces just the options of its one row, so the command
    // leaves the remaining settings as they were.
    VCrossTabDescription changed;
    grid.GetDefinition().Describe(changed);
    changed.groups.rows[0].options = design.options;
    must(report.document().SubmitCommand(
        std::make_unique<FormatCrossTabCommand>(report.document(), grid, changed)));
    // The blank in front lets a name be found that begins the text, as the search below looks for
    // a blank before it.
    const std::string pages = " " + report.pages();
    // Looks for the first word alone, " Few" for "Few pieces". The end of a name may thus be
    // missing where the row is too narrow, but its beginning may not.
    for (const std::string& name : names)
      CHECK(pages.find(" " + name.substr(0, name.find(' '))) != std::string::npos);
  }
}
