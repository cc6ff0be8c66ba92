// Each expert of the gallery, from a new report to the printed one. standard_run_test.cpp has the first.
#include <algorithm>

#include "client/DReport.h"
#include "report/document/report_template.h"
#include "support/handles.h"
#include "support/orders_shop.h"
#include "support/stage.h"

namespace vr {
namespace {

using namespace report_expert;

// Takes a new report through the gallery and the named expert and gives back its printed lines.
// The steps need not press OK, which is added here. Both scripts and the answer are queued first,
// because reportExpert opens the dialogs one after the other before it returns.
std::vector<std::string> runExpert(OrdersShop& shop, const char* name, const DialogScript& steps) {
  const Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  REQUIRE(document->OnNewDocument());
  DialogScript(16819).select(1021, name).press(IDOK).queue();  // the gallery
  DialogScript(steps).press(IDOK).queue();
  // Meets the question that kClearLinks raises in the steps from expert().
  DialogScript::answer("remove all the links", IDYES);
  // A result other than zero counts as a failure here, so a run that went wrong is noticed before
  // the lines are compared.
  CHECK_FALSE(handleOf<client::DReport>(*document).reportExpert(0, {}, {}));
  CHECK(DialogScript::failures() == "");
  return shop.print(*document);
}

// Counts lines, not occurrences: a line that has the part twice adds one.
size_t count(const std::vector<std::string>& lines, const std::string& part) {
  return size_t(
      std::ranges::count_if(lines, [&](auto& line) { return line.find(part) != std::string::npos; }));
}

// Its first two steps: the tables, and their link.
DialogScript expert() {
  // The order matters: the tables must be there before they can be linked, and the existing links
  // are cleared so that linking by key starts from none.
  return DialogScript(kExpert)
      .step("choose tables", OrdersShop::addsTables({"orders", "customers"}))
      .step("data", onPage(DialogScript(kDataPage).press(kOther)))
      .step("links", onPage(DialogScript(kLinksPage).press(kClearLinks).check(kByKey).press(kLink)));
}
// Another dialog had it before.
bool hasKeyboard(CDialog&) {
  // Pumps messages until some window of this thread has the focus, so that keys typed in the next
  // step have a place to go.
  return pumpUntil([] { return CWnd::GetFocus() != nullptr; });
}
DialogScript chooseFields(std::initializer_list<const char*> fields) {
  DialogScript page(kFieldsPage);
  // Only customers is expanded. The callers also name day and quantity from orders, which are
  // clicked without expanding anything.
  page.expand(kFieldTree, "customers");
  for (const char* field : fields) page.click(kFieldTree, field).press(kAddField);
  return page;
}

DialogScript withFields(std::initializer_list<const char*> fields) {
  // Goes straight to the tab instead of pressing Next, so the calling test continues from the
  // Fields page.
  return expert().select(kTabs, "Fields").step("fields", onPage(chooseFields(fields)));
}

}  // namespace

TEST_CASE("The label expert prints a label for each customer") {
  OrdersShop shop;
  const auto lines = runExpert(shop, "Mail Label",
                               withFields({"name", "country"})
                                   .press(kNext)
                                   .step("label", onPage(DialogScript(kLabelPage).select(kLabelType, 5))));
  // The names come from the database, so the test holds for whatever customers the shop has. A
  // customer left out or printed on two labels fails it.
  for (const std::string& name : shop.column("SELECT name FROM customers")) CHECK(count(lines, name) == 1);
}

TEST_CASE("The letter expert prints a letter with the customer's name") {
  OrdersShop shop;
  // The field is inserted first and the text is typed around it: "!" goes behind it, Ctrl+Home
  // moves to the start, and "Dear " goes in front. The result is "Dear ", the name and "!".
  const auto lines = runExpert(shop, "Form Letter",
                               expert()
                                   .select(kTabs, "Form Letter")
                                   .step("text", onPage(DialogScript(kLetterPage)
                                                            .select(kLetterSection, "Details ")
                                                            .expand(kLetterFields, "customers")
                                                            .select(kLetterFields, "name")
                                                            .press(kAddToText)
                                                            .step("wait for the keyboard", hasKeyboard)
                                                            .keys("!{Ctrl+Home}Dear "))));
  // Customers without orders are left out by the join. One with several orders may get several
  // letters, so more than zero is enough.
  for (const std::string& name :
       shop.column("SELECT DISTINCT c.name FROM orders o JOIN customers c ON c.id = o.customer"))
    CHECK(count(lines, "Dear " + name + "!") > 0);
}

TEST_CASE("The form expert prints the fields without headings") {
  OrdersShop shop;
  const auto lines = runExpert(shop, "Form", withFields({"name", "country"}));
  // The heading of the field would contain "name", so no line may have it. The check below makes
  // sure that the values themselves were printed.
  CHECK(count(lines, "name") == 0);
  CHECK(count(lines, shop.column("SELECT name FROM customers")[0]) > 0);
}

TEST_CASE("The cross-tab expert prints a grid of sums") {
  OrdersShop shop;
  // The country makes the rows and the quantity the sums. No column is added, so a row has just
  // its one total to compare.
  const auto lines = runExpert(shop, "Cross-Tab",
                               expert()
                                   .select(kTabs, "Cross-Tab")
                                   .step("grid", onPage(DialogScript(kCrossTabPage)
                                                            .expand(kFieldTree, "customers")
                                                            .click(kFieldTree, "country")
                                                            .press(kAddRow)
                                                            .click(kFieldTree, "quantity")
                                                            .press(kAddSummary))));
  // The query joins the country and its sum with a space, the form in which a printed row has to
  // show them, such as a country with sum 12 as its name and " 12". Exactly one line may match, so
  // split or repeated rows fail.
  for (const std::string& row : shop.column("SELECT c.country || ' ' || sum(o.quantity) FROM orders o JOIN "
                                            "customers c ON c.id = o.customer GROUP BY c.country"))
    CHECK(count(lines, row) == 1);
}

TEST_CASE("The drill-down expert prints sums, and hides the details") {
  OrdersShop shop;
  // The day is chosen as a field so that the details have something recognizable to hide. The
  // group by country is added before the drill page, where the section to hide is selected by its
  // index.
  const auto lines = runExpert(shop, "Drill Down",
                               withFields({"day", "quantity"})
                                   .press(kNext)
                                   .step("groups", onPage(DialogScript(kGroupPage)
                                                              .expand(kGroupTree, "customers")
                                                              .click(kGroupTree, "country")
                                                              .press(kAddGroup)))
                                   .press(kNext)
                                   .select(kTabs, "Drill")
                                   .step("hide", onPage(DialogScript(kDrillPage).select(kSections, 1))));
  CHECK(count(lines, "/2023") + count(lines, "/2024") == 0);  // the days of the orders
  // The countries have to remain although the days are gone, so an empty print cannot pass.
  for (const std::string& country :
       shop.column("SELECT DISTINCT c.country FROM orders o JOIN customers c ON c.id = o.customer"))
    CHECK(count(lines, country) > 0);
}

TEST_CASE("The subreport expert runs once more for the report within") {
  OrdersShop shop;
  // Queued only when the step runs, after the outer expert is already open. Both experts use the
  // same template, kExpert, so the order in which their scripts are queued matters.
  const auto makesSubreport = [](CDialog&) {
    DialogScript(kExpert)
        .step("choose a table", OrdersShop::addsTables({"customers"}))
        .step("data", onPage(DialogScript(kDataPage).press(kOther)))
        .press(kNext)
        .step("fields", onPage(DialogScript(kFieldsPage).click(kFieldTree, "country").press(kAddField)))
        .press(IDOK)
        .queue();
    return true;
  };
  // The scripts are nested as the pages are: the expert holds the subreport page, which holds the
  // source page. There the inner script is queued first, and then kSubreportExpert is pressed to
  // start the inner expert.
  const auto lines = runExpert(
      shop, "Subreport",
      expert()
          .select(kTabs, "Fields")
          .step("fields", onPage(DialogScript(kFieldsPage).click(kFieldTree, "quantity").press(kAddField)))
          .select(kTabs, "Subreport")
          .step("subreport", onPage(DialogScript(kSubreportPage)
                                        .step("source", onPage(DialogScript(kSubreportSource)
                                                                   .setText(kSubreportName, "Countries")
                                                                   .step("within", makesSubreport)
                                                                   .press(kSubreportExpert))))));
  CHECK(count(lines, "quantity") > 0);
  // The main report has quantity as its only field, so a country in the print has to come from the
  // subreport.
  CHECK(count(lines, shop.column("SELECT country FROM customers")[0]) > 0);
}

}  // namespace vr
