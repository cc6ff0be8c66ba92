// A report of fields in groups, with totals.
#include "automation/report/printer_settings.h"
#include "charts/chart/chart_object.h"
#include "designer/experts/build/expert_report.h"
#include "framework/draw/logical_font.h"
#include "framework/print/printer.h"
#include "output/print/pdf_pages.h"
#include "report/bands/areas.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/text/text_object.h"

using namespace vr;

namespace {

// Has a space at either end, as it is put between a column list and a WHERE clause.
constexpr char kJoined[] = " FROM orders JOIN customers ON customers.id = customer ";

// A line break at the end adds no empty line, and an empty text gives no lines at all. Results of
// queries can thus be looped over directly.
std::vector<std::string> linesOf(const std::string& text) {
  std::vector<std::string> lines;
  std::istringstream all(text);
  for (std::string line; std::getline(all, line);) lines.push_back(line);
  return lines;
}

// The part of a report below its headings.
std::string below(const std::string& headings, const std::string& printed) {
  // Cuts after the first occurrence, and the 1 drops the line break behind the headings, so they
  // must not be the very end of the text. Without the headings the whole text is returned, which
  // makes a comparison fail and show it.
  const size_t end = printed.find(headings);
  return end == std::string::npos ? printed : printed.substr(end + headings.size() + 1);
}

}  // namespace

TEST_CASE("A field without totals leaves the records as they come, if that is its order") {
  ExpertReport report(ExpertKind::Standard);
  report.choose({"Orders.Product"});
  // The original order asks for no sorting. As the group has no total either, nothing of it should
  // remain in the report.
  report.addGroup("Orders.Product").options.SetSortDirection(vrOriginalOrder);
  report.build();
  CHECK(report.definition().GetRecordSortFields().IsEmpty());
  // The query has no ORDER BY for the same reason: both sides take the records as they are stored.
  CHECK(below("product", report.print()) == report.select("SELECT product FROM orders"));
}

TEST_CASE("Each group has its records in order, between its name and its total") {
  ExpertReport report(ExpertKind::Standard);
  report.choose({"Orders.Day", "Orders.Product", "Orders.Quantity", "Orders.Price"});
  report.addGroup("Customers.Country", {{"Orders.Quantity"}});
  report.addGroup("Customers.Name", {{"Orders.Quantity"}, {"Orders.Price", vrSTMaximum}});
  report.addGroup("Orders.Day")
      .options.SetSortDirection(vrDescendingOrder);  // Without a total it only sorts.
  report.settings().styleIndex = vrRFLeadingBreakStyle;
  report.build();
  // Three groups were added, but the day has no total and becomes a sort order instead of a group.
  CHECK(report.definition().GetNumberOfGroups() == 2);

  std::string expected;
  // Makes the line of one total. The columns bring their own format in quotes: for France and "'
  // %,d', sum(quantity)" the query reads SELECT 'France' || printf(' %,d', sum(quantity)), limited
  // to that country.
  const auto total = [&](const std::string& name, const std::string& columns, const std::string& condition) {
    return report.select("SELECT '" + name + "' || printf(" + columns + ")" + kJoined + "WHERE " + condition);
  };
  // The loops follow the report from the outside in: the country's name, each customer's name, the
  // records, the customer's total, and last the country's total.
  for (const std::string& country :
       linesOf(report.select("SELECT DISTINCT country FROM customers ORDER BY 1"))) {
    const std::string inCountry = "country = '" + country + "'";
    expected += country + '\n';
    for (const std::string& name : linesOf(report.select("SELECT name FROM customers WHERE " + inCountry))) {
      const std::string ofCustomer = "name = '" + name + "'";
      // Within a customer the days run backwards, as the third group asks, and orders.id settles
      // the order within one day. The %d turns the month '03' into 3, since dates are printed
      // without leading zeros.
      expected += name + '\n' +
                  report.select(
                      "SELECT printf('%d/%d/%d %s %d $%,.2f', strftime('%m', day), strftime('%d', day), "
                      "strftime('%Y', day), product, quantity, price)" +
                      std::string(kJoined) + "WHERE " + ofCustomer + " ORDER BY day DESC, orders.id") +
                  total(name, "' %,d $%,.2f', sum(quantity), max(price)", ofCustomer);
    }
    expected += total(country, "' %,d', sum(quantity)", inCountry);
  }
  const std::string printed = below("day product quantity price", report.print());
  // Compares as many characters as are expected, because the grand total and the foot of the page
  // come after them.
  CHECK(printed.substr(0, expected.size()) == expected);
  // The grand total must begin within the first 30 characters of the rest, which leaves room for
  // its label. If it is missing, npos is not below 30 and the check fails as well. The min keeps
  // substr within a text that is shorter than expected.
  CHECK(printed.substr(std::min(printed.size(), expected.size()))
            .find(report.select("SELECT printf('%,d $%,.2f', sum(quantity), max(price)) FROM orders")) < 30);
}

TEST_CASE("A table shows the chart of each group") {
  ExpertReport report(ExpertKind::Standard);
  report.choose({"Orders.Product"});
  report.addGroup("Customers.Country", {{"Orders.Quantity"}});
  report.addGroup("Customers.Name", {{"Orders.Quantity"}});
  report.settings().styleIndex = vrRFTableStyle;
  // The chart goes with the inner group. Groups count from 0 at the outside, so the checks below
  // expect the outer header to be shown and the inner one not.
  report.addChart(1);
  report.build();
  const auto isShown = [&](uint16_t group) {
    return report.definition().GetGroupAreaPair(group)->GetHeaderArea().IsDrillDownVisible();
  };
  CHECK(isShown(0));
  CHECK_FALSE(isShown(1));
}

TEST_CASE("The title stands above a chart that begins the report, and above the columns when that has gone") {
  ExpertReport report(ExpertKind::Standard);
  report.choose({"Orders.Product"});
  report.addGroup("Customers.Country", {{"Orders.Quantity"}});
  report.build();
  // Tells whether the title lies in the given section, by positions in the layout's text: after
  // the section's own line and before the line of the next section. After the report header comes
  // the page header, and after that the group. A missing title gives npos, which is not less than
  // the end, so the answer is no.
  const auto titleIn = [&](AreaKind kind) {
    return report.layout().find("Title", report.layout().find(report.section(kind).GetShortDescription())) <
           report.layout().find('\n' +
                                report.section(kind == AreaKind::Report ? AreaKind::Page : AreaKind::Group)
                                    .GetShortDescription());
  };
  CHECK(titleIn(AreaKind::Page));
  // Kept so that the report without its chart can be compared with what it was before there was
  // one.
  const std::string plain = report.print();
  report.enterAgain();
  report.addChart();
  report.build();
  CHECK(titleIn(AreaKind::Report));
  report.checkSameWhenBuiltAgain();
  const RDReportObject& chart = *report.section(AreaKind::Report).GetObjects()[2];
  // The position in the list is fixed above, so this makes sure that it is the chart before its
  // place is compared with the first object.
  REQUIRE(chart.IsChartObject());
  CHECK(chart.GetPosition().y > report.section(AreaKind::Report).GetObjects()[0]->GetContentRect().bottom);
  report.enterAgain();
  // A null style means no chart. The title has to return to the page header, and the print must be
  // that of the first build.
  report.settings().chart.style = nullptr;
  report.build();
  CHECK(report.print() == plain);
}

TEST_CASE("No page ends with the heading of a group") {
  // Five reports of 300 to 316 orders. The page breaks fall at other records each time, so that a
  // heading could come last on some page if nothing kept it with its records.
  for (int orders = 300; orders < 320; orders += 4) {
    ExpertReport report(ExpertKind::Standard, orders);
    report.choose({"Orders.Id"});
    report.addGroup("Orders.Product", {{"Orders.Quantity"}});
    report.addGroup("Customers.Name", {{"Orders.Quantity"}});
    report.build();
    // Called for the file it leaves in the report's folder, which the next line reads page by
    // page.
    report.print();
    const auto pages = linesOfPdf(report.folder / "printed.pdf");
    REQUIRE(pages.size() > 5);
    for (const std::vector<std::string>& page : pages) {
      // The records are numbers and the totals hold numbers, but the names of products and
      // customers have no digits. A last line without a digit is therefore a heading.
      const std::string& last = page[page.size() - 2];  // above the page's number
      CHECK_MESSAGE(last.find_first_of("0123456789") != std::string::npos, last);
    }
  }
}

TEST_CASE("Totals stand below their columns, also where the label or the group's name would") {
  ExpertReport report(ExpertKind::Standard);
  report.choose({"Orders.Id", "Orders.Quantity", "Orders.Day", "Orders.Price", "Orders.Product"});
  // The group's own field is also among the totals, so its name and its total both want the same
  // column.
  report.addGroup("Orders.Quantity", {{"Orders.Id"}, {"Orders.Quantity"}, {"Orders.Price"}});
  report.settings().styleIndex = vrRFLeadingBreakStyle;
  report.build();
  // The same is checked in the group's footer, which has the group's name, and in the report's
  // footer, which has the label of the grand total.
  const RDAreaPair* pairs[] = {report.definition().GetGroupAreaPair(0),
                               report.definition().GetReportAreaPair()};
  for (const RDAreaPair* pair : pairs)
    for (const char* name : {"Orders.Id", "Orders.Quantity", "Orders.Price"}) {
      CAPTURE(name);
      const RDFieldDefinition& field = report.field(name);
      const RDReportObject* total =
          pair->GetFooterArea().GetSections()[0]->FindSummaryObject({&report.field(name)});
      REQUIRE(total);
      // The total must start exactly where its column does in the details; label and name have to
      // give way.
      CHECK(total->GetPosition().x ==
            report.definition().GetDetailArea()->FindFieldObject(field)->GetPosition().x);
    }
}

TEST_CASE("The rule below the headings stands below all lines of them") {
  constexpr char kLong[] = "Pieces that each customer has ordered at once on one day";
  ExpertReport report(ExpertKind::Standard);
  // Nine columns leave little width for each, so this heading has to break into several lines.
  report.field("Orders.Quantity").SetColumnHeading(kLong);
  report.choose({"Orders.Id", "Orders.Customer", "Orders.Day", "Orders.Product", "Orders.Quantity",
                 "Orders.Price", "Customers.Id", "Customers.Name", "Customers.Country"});
  report.settings().styleIndex = vrRFLeadingBreakStyle;
  report.build();
  const RDSection& header = report.section(AreaKind::Page);
  RDTextObject& heading = *header.FindTextObjectByText(kLong);
  // Makes sure that the heading really takes more than two lines; otherwise the last check would
  // prove little.
  REQUIRE(heading.MeasureText() > 2 * heading.GetFont()->GetMetrics().height);
  // Positions grow downwards, so the largest is the lowest rule. If there is no rule at all, the 0
  // remains and the check fails.
  int32_t lowestRule = 0;
  for (auto& object : header.GetObjects())
    if (object->IsDrawingObject()) lowestRule = std::max(lowestRule, object->GetPosition().y);
  CHECK(lowestRule >= heading.GetPosition().y + heading.MeasureText());
}

TEST_CASE("The page is turned where portrait has no room for readable columns, and stays so") {
  // The turn comes between 8 and 12 columns: 2 + 3 and 6 + 2 still fit in portrait, 8 + 4 and 9 +
  // 4 don't.
  const struct {
    int texts, numbers;
    bool isTurned;
  } cases[] = {{2, 3, false}, {6, 2, false}, {8, 4, true}, {9, 4, true}};
  for (auto& c : cases) {
    CAPTURE(c.texts);
    ExpertReport report(ExpertKind::Standard);
    // Makes fields of equal formulas under numbered names, since each needs a name of its own. The
    // texts are long and the amounts are multiplied by 1000, so that the columns need real width.
    const auto add = [&](int count, const std::string& name, const std::string& formula) {
      for (int i = 0; i < count; ++i) {
        RDFormulaFieldDefinition* field = nullptr;
        must(report.definition().GetFieldManager().AddFormulaField(name + std::to_string(i), {}, field));
        field->SetFormulaText(formula);
        report.settings().AddField(*field);
      }
    };
    add(c.texts, "Text", "'Delivered to the neighbours'");
    add(c.numbers, "Amount", "{Orders.Price} * 1000");
    report.build();
    const Size paper = report.definition().GetPrinter()->GetPaperSize();
    CHECK((paper.cx > paper.cy) == c.isTurned);
    const std::string printed = report.print();
    CHECK(printed.find("Delivered") != std::string::npos);
    // A number that has no room in its field is printed as a row of these signs.
    CHECK(printed.find("##") == std::string::npos);
    report.checkSameWhenBuiltAgain();

    // Stands for the user turning the paper by hand. In a DEVMODE a value counts only when its
    // flag is set in the fields, so both are needed.
    must(ChangePrinterSettings(report.document(), [](DEVMODE& settings) {
      settings.orientation = DMORIENT_PORTRAIT;
      settings.fields |= DM_ORIENTATION;
    }));
    report.enterAgain();
    // Something is changed so that the expert has real work to do. With 11 columns left the page
    // would still be crowded, yet it must not be turned again.
    report.settings().fields.pop_back();
    report.build();
    const Size chosen = report.definition().GetPrinter()->GetPaperSize();
    CHECK(chosen.cx < chosen.cy);  // The user has turned it back.
  }
}

TEST_CASE("Groups are formed on a column with braces in its name") {
  // In formulas a field stands in braces, so a closing brace within its name could end it too
  // early. The names have a pair of braces, one in the middle, and nothing else.
  for (const std::string name : {"Share {net}", "a}b", "}"}) {
    CAPTURE(name);
    ExpertReport report(ExpertKind::Standard);
    // The quotes let SQL accept any of these names. The table must exist before it is added to the
    // report below.
    report.database.execute("CREATE TABLE parts(\"" + name +
                            "\" VARCHAR(20)); INSERT INTO parts VALUES ('half')");
    addOrdersTables(report.definition().GetDatabaseDefinition(), {report.folder / "orders.db"}, {"Parts"});
    // Lives until the end of the loop, because the calls below take pointers into it.
    const std::string column = "Parts." + name;
    report.choose({column.c_str()});
    report.addGroup(column.c_str(), {{column.c_str(), vrSTCount}});
    report.build();
    // The first line below the column's heading is the name of the group, which shows that the
    // group was formed on the right column.
    CHECK(below(name, report.print()).starts_with("half\n"));
  }
}

TEST_CASE("The bold names of groups are whole, however narrow their column is") {
  for (int32_t style = 0; style < kFormatStyleCount; ++style) {
    CAPTURE(style);
    ExpertReport report(ExpertKind::Standard);
    RDFormulaFieldDefinition* sent = nullptr;
    must(report.definition().GetFieldManager().AddFormulaField("Sent", {}, sent));
    // A quantity of 5 gives 10:05:59. Such a time is long for one of ten columns, and in bold, as
    // the group's name, it is wider still.
    sent->SetFormulaText("Time (10, {Orders.Quantity}, 59)");
    must(sent->Compile());
    report.choose({"Orders.Id", "Orders.Day", "Orders.Product", "@Sent", "Orders.Quantity", "Orders.Price",
                   "Orders.Customer", "Customers.Id", "Customers.Name", "Customers.Country"});
    report.addGroup("@Sent", {{"Orders.Quantity"}});
    report.settings().styleIndex = style;
    report.build();
    // A name that is cut short ends with this sign. It must not occur in any style.
    CHECK(report.print().find("…") == std::string::npos);
  }
}
