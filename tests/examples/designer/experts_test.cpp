// Each expert of the gallery, from a new report to its preview and its printed pages.
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <set>
#include <sstream>

#include "designer/experts/pages/label_types.h"
#include "designer_user.h"
#include "dialogs/cross-tab.h"
#include "dialogs/form-letter.h"
#include "dialogs/insert-subreport.h"
#include "dialogs/mailing-labels.h"
#include "dialogs/report-expert.h"
#include "dialogs/report-fields.h"
#include "dialogs/report-gallery.h"
#include "dialogs/subreport-links.h"
#include "platform/draw/bitmap.h"
#include "support/expert_ids.h"
#include "support/orders_shop.h"
#include "support/stage.h"

namespace vr::report_expert {
namespace {

// Plays one expert from File|New to a PDF and returns the printed lines. The window is left
// without saving, so what a test checks comes from the printed file alone. The name picks the
// expert in the gallery and also tells its pictures apart, as in "expert-Form",
// "expert-preview-Form" and "printed-Form".
std::vector<std::string> runExpert(OrdersShop& shop, const char* name, const DialogScript& steps) {
  DesignWindow window;
  sit(window, vr::steps()
                  .step("new",
                        [&](CDialog& d) {
                          // The scripts are queued in the order in which the dialogs appear, the
                          // gallery and then the expert, and all before the menu command that sets
                          // them off.
                          DialogScript(reportGallery::kTemplate)
                              .select(reportGallery::kExperts, name)
                              .press(IDOK)
                              .queue();  // the gallery
                          // The caller's steps stop short of OK, which is added here to a copy, as
                          // the script passed in is const.
                          DialogScript(steps).press(IDOK).queue();
                          // Meant for the question that follows kClearAllLinks, which expert()
                          // presses on the links page.
                          DialogScript::answer("remove all the links", IDYES);
                          return chooseInMenu("File|New")(d);
                        })
                  .step("look", looksRight("expert-" + std::string(name)))
                  .step("preview", chooseInMenu("View|Preview"))
                  .step("look", looksRight("expert-preview-" + std::string(name)))
                  .step("print", printAll(shop.folder / "printed.pdf"))
                  .step("leave", leave()));
  shop.lookAtFirstPage("printed-" + std::string(name));
  std::vector<std::string> lines;
  // The pages are joined into one list, so a count taken from it covers the whole print and not
  // one page.
  for (const auto& page : linesOfPdf(shop.folder / "printed.pdf"))
    lines.insert(lines.end(), page.begin(), page.end());
  return lines;
}

// Counts lines, not occurrences: a line that holds the part twice counts once. The part may also
// lie within a longer word, so a check for an exact number needs a text that no other line
// contains.
size_t count(const std::vector<std::string>& lines, const std::string& part) {
  return size_t(
      std::ranges::count_if(lines, [&](auto& line) { return line.find(part) != std::string::npos; }));
}

// The expert's first two steps: the tables, and their link.
DialogScript expert() {
  using enum expertLinksPage::Id;
  // The links are cleared before the smart link is asked for by key, so the link in the report is
  // one that this page has just made. The unqualified names are those of expertLinksPage.
  return DialogScript(reportExpert::kTemplate)
      .step("choose tables", OrdersShop::addsTables({"orders", "customers"}))
      .step("data", onPage(DialogScript(expertDataPage::kTemplate).press(expertDataPage::kOther)))
      .step("links",
            onPage(DialogScript(kTemplate).press(kClearAllLinks).check(kByKey).press(kSmartLinkAll)));
}
// Another dialog had it before.
bool hasKeyboard(CDialog&) {
  // Pumps messages until some window has the focus and returns the outcome as that of the step.
  // Typed keys need this, as they go to the window with the focus.
  return pumpUntil([] { return CWnd::GetFocus() != nullptr; });
}
// The fields are added one by one in the order given, which is also the order of their columns.
// Only the customers branch is expanded here; the drill-down test picks quantity, a field of
// orders, without expanding its table.
DialogScript chooseFields(std::initializer_list<const char*> fields) {
  DialogScript page(expertFieldsPage::kTemplate);
  page.expand(kFieldTree, "customers");
  for (const char* field : fields) page.click(kFieldTree, field).press(expertFieldsPage::kAdd);
  return page;
}

// The script ends on the Fields tab, and callers count on that: a kNext after it leads to the
// label page in one test and to the groups in another.
DialogScript withFields(std::initializer_list<const char*> fields) {
  return expert().select(reportExpert::kTabs, "Fields").step("fields", onPage(chooseFields(fields)));
}

}  // namespace

TEST_CASE("The standard expert prints the columns that were chosen") {
  OrdersShop shop;
  const auto lines = runExpert(shop, "Standard", withFields({"name", "country"}));
  // Name and country are joined by a space, as they stand next to each other on a printed line.
  // This also checks the order in which the fields were chosen.
  for (const std::string& customer : shop.column("SELECT name || ' ' || country FROM customers"))
    CHECK(count(lines, customer) > 0);
}

// The columns and rows of the sheet in which a text begins at the corner of a label.
static std::set<std::pair<long, long>> labelsOnPage(const std::string& pdf, int page,
                                                    const MailingLabelType& sheet) {
  std::set<std::pair<long, long>> labels;
  const std::string number = std::to_string(page);
  // The same number as first and last page limits the output to that page. With -bbox each word
  // comes on a line of its own with the corners of its box.
  std::istringstream lines(outputOf({"pdftotext", "-bbox", "-f", number, "-l", number, pdf, "-"}));
  for (std::string line; std::getline(lines, line);) {
    double x = 0, y = 0;  // points
    // The blank at the start of the format skips any indentation. Lines that describe no word
    // yield fewer than two numbers and are passed over.
    if (sscanf(line.c_str(), " <word xMin=\"%lf\" yMin=\"%lf\"", &x, &y) != 2) continue;
    // A point is 20 twips, the unit of the sheet's measures. The distance from the margin is
    // divided by a label plus its gap, so a corner gives a whole number. With a left margin of
    // 400, a width of 3600 and a gap of 144, a word at 207.2 points gives (4144 - 400) / 3744 = 1,
    // the second column.
    const double column = (x * 20 - sheet.margins.left) / (sheet.label.width + sheet.label.horizontalGap),
                 row = (y * 20 - sheet.margins.top) / (sheet.label.height + sheet.label.verticalGap);
    // The tolerance is a fiftieth of the step from one label to the next, which allows for
    // rounding in the PDF. In a step of 3744 twips that is about 75 twips, or less than 4 points.
    const auto isWhole = [](double place) {
      return std::abs(place - std::round(place)) < 0.02;
    };
    // Both places must be whole, so later words of a line and lines further down in a label drop
    // out. The set holds each label once.
    if (isWhole(column) && isWhole(row)) labels.insert({std::lround(column), std::lround(row)});
  }
  return labels;
}

TEST_CASE("The label expert prints a label for each customer, each in its place on the sheet") {
  OrdersShop shop(700);
  // This text serves twice and must equal the display name exactly: it selects the entry in the
  // expert's list, and below it finds the measures of the same sheet.
  const std::string type = "63.5 x 38.1 mm (A4, 21 labels)";
  const auto lines = runExpert(
      shop, "Mail Label",
      withFields({"name", "country"})
          .press(reportExpert::kNext)
          .step("label", onPage(DialogScript(labelPage::kTemplate).select(labelPage::kType, type))));
  const std::vector<std::string> names = shop.column("SELECT name FROM customers");
  // One line for each customer, neither none nor two. This needs names of which none is part of
  // another.
  for (const std::string& name : names) CHECK(count(lines, name) == 1);

  const std::vector<MailingLabelType> types = LoadMailingLabelTypes();
  const auto sheet = std::ranges::find(types, type, [](auto& one) { return GetLabelDisplayName(one.label); });
  // Stops the test here, as the checks below dereference the iterator.
  REQUIRE(sheet != types.end());
  const std::string pdf = shop.folder / "printed.pdf";
  std::set<std::pair<long, long>> whole;
  // Three columns by seven rows are the 21 labels of the type chosen above.
  for (long column = 0; column < 3; ++column)
    for (long row = 0; row < 7; ++row) whole.insert({column, row});
  CHECK(labelsOnPage(pdf, 1, *sheet) == whole);
  // The first page is full, so the second holds the rest: 30 customers would leave 9. This can
  // hold for at most 42 customers, as a third page is not looked at.
  CHECK(labelsOnPage(pdf, 2, *sheet).size() == names.size() - whole.size());
}

TEST_CASE("The letter expert prints an imported text with the customer's name") {
  using enum formLetterTextPage::Id;
  OrdersShop shop;
  // The text starts with the exclamation mark because the greeting is put in front of it after the
  // import: Ctrl+Home goes to the start, "Dear " is typed, and the field is added behind that. For
  // a customer Ann it prints "Dear Ann!".
  writeFile(shop.folder / "letter.txt", "!\nYour order is on its way.\n");
  const auto lines = runExpert(
      shop, "Form Letter",
      expert()
          .select(reportExpert::kTabs, "Form Letter")
          .step("text", onPage(DialogScript(kTemplate)
                                   .select(kSection, "Details ")
                                   .step("a file", OrdersShop::choosesFile(shop.folder / "letter.txt"))
                                   .press(kImport)
                                   .step("wait for the keyboard", hasKeyboard)
                                   .keys("{Ctrl+Home}Dear ")
                                   .expand(kFields, "customers")
                                   .select(kFields, "name")
                                   .press(kAdd))));
  // The join leaves out customers without orders, for whom no letter is expected.
  for (const std::string& name :
       shop.column("SELECT DISTINCT c.name FROM orders o JOIN customers c ON c.id = o.customer"))
    CHECK(count(lines, "Dear " + name + "!") > 0);
  // Greeting and body must be on equally many lines, so no letter may lack one of them, however
  // many letters a customer gets.
  CHECK(count(lines, "Your order is on its way.") == count(lines, "Dear "));
}

TEST_CASE("The form expert prints the fields over a picture, without headings") {
  OrdersShop shop;
  // The width matters, as the last check looks for it among the images of the PDF.
  Bitmap form(300, 40);
  for (int y = 0; y < form.height(); ++y) std::fill_n(form.row(y), form.width(), 0xFFF2E3B0);
  writeFile(shop.folder / "form.png", writePng(form));
  const auto lines = runExpert(
      shop, "Form",
      withFields({"name", "country"})
          .select(reportExpert::kTabs, "Form")
          .step("picture", onPage(DialogScript(formLetterPicturePage::kTemplate)
                                      .select(formLetterPicturePage::kSection, "Details ")
                                      .step("a file", OrdersShop::choosesFile(shop.folder / "form.png"))
                                      .press(formLetterPicturePage::kAdd))));
  // A heading would print the field's name, as "quantity" does in the subreport test. The check
  // relies on customers whose names do not contain this word.
  CHECK(count(lines, "name") == 0);
  CHECK(count(lines, shop.column("SELECT name FROM customers")[0]) > 0);
  // The list gives the width of each image in a column. The blanks on both sides keep 300 from
  // matching within a longer number such as 1300.
  CHECK(outputOf({"pdfimages", "-list", shop.folder / "printed.pdf"}).find(" 300 ") != std::string::npos);
}

TEST_CASE("The cross-tab expert prints a grid of sums") {
  OrdersShop shop;
  const auto lines = runExpert(shop, "Cross-Tab",
                               expert()
                                   .select(reportExpert::kTabs, "Cross-Tab")
                                   .step("grid", onPage(DialogScript(crossTabFieldsPage::kTemplate)
                                                            .expand(kFieldTree, "customers")
                                                            .click(kFieldTree, "country")
                                                            .press(crossTabFieldsPage::kAddRow)
                                                            .click(kFieldTree, "quantity")
                                                            .press(crossTabFieldsPage::kAddSummary))));
  // Each row of the grid is expected as the country followed by its sum on one line. Orders of 2
  // and 3 from France would need exactly one line with "France 5".
  for (const std::string& row : shop.column("SELECT c.country || ' ' || sum(o.quantity) FROM orders o JOIN "
                                            "customers c ON c.id = o.customer GROUP BY c.country"))
    CHECK(count(lines, row) == 1);
}

TEST_CASE("The drill-down expert prints sums, and hides the details") {
  using enum expertGroupPage::Id;
  OrdersShop shop;
  const auto lines = runExpert(
      shop, "Drill Down",
      withFields({"day", "quantity"})
          .press(reportExpert::kNext)
          .step(
              "groups",
              onPage(DialogScript(kTemplate).expand(kTree, "customers").click(kTree, "country").press(kAdd)))
          .press(reportExpert::kNext)
          .select(reportExpert::kTabs, "Drill")
          .step("hide",
                onPage(DialogScript(expertDrillPage::kTemplate).select(expertDrillPage::kSections, 1))));
  // The day was chosen as a field, so its absence shows that the details are hidden. The counts
  // are unsigned, so their sum is 0 only if both are.
  CHECK(count(lines, "/2023") + count(lines, "/2024") == 0);  // the days of the orders
  // The countries come from the group and must still print when the details do not.
  for (const std::string& country :
       shop.column("SELECT DISTINCT c.country FROM orders o JOIN customers c ON c.id = o.customer"))
    CHECK(count(lines, country) > 0);
}

TEST_CASE("The subreport expert runs once more for the report within, which is linked to each record") {
  using enum reportExpert::Id;
  OrdersShop shop;
  // The inner expert has the same template as the outer one, which is already running. Its script
  // is therefore queued in the step just before kExpert is pressed. With a single table it has no
  // links to make.
  const auto makesSubreport = [](CDialog&) {
    DialogScript(kTemplate)
        .step("choose a table", OrdersShop::addsTables({"customers"}))
        .step("data", onPage(DialogScript(expertDataPage::kTemplate).press(expertDataPage::kOther)))
        .press(kNext)
        .step("fields", onPage(DialogScript(expertFieldsPage::kTemplate)
                                   .click(kFieldTree, "country")
                                   .press(expertFieldsPage::kAdd)))
        .press(IDOK)
        .queue();
    return true;
  };
  const auto lines = runExpert(
      shop, "Subreport",
      expert()
          .select(kTabs, "Fields")
          .step("fields", onPage(DialogScript(expertFieldsPage::kTemplate)
                                     .click(kFieldTree, "quantity")
                                     .press(expertFieldsPage::kAdd)))
          .select(kTabs, "Subreport")
          .step("subreport",
                onPage(DialogScript(insertSubreportPage::kTemplate)
                           .step("source", onPage(DialogScript(subreportSourceStep::kTemplate)
                                                      .setText(subreportSourceStep::kName, "Countries")
                                                      .select(subreportSourceStep::kSection, "Details ")
                                                      .step("within", makesSubreport)
                                                      .press(subreportSourceStep::kExpert)))
                           .select(insertSubreportPage::kTabs, "Link")
                           .step("link", onPage(DialogScript(subreportLinksPage::kTemplate)
                                                    .expand(kFieldTree, "orders")
                                                    .select(kFieldTree, "customer")
                                                    .press(subreportLinksPage::kAdd)
                                                    .select(subreportLinksPage::kSubreportField, "id"))))));
  CHECK(count(lines, "quantity") > 0);
  // A linked subreport shows just the country of its order's customer, so a country stands on as
  // many lines as it has orders: three orders from Spain need three lines. Without the link, other
  // customers' countries would appear under each order and the counts would be too high.
  for (const auto& row : shop.database.query(
           "SELECT country, count(*) FROM orders JOIN customers c ON c.id = customer GROUP BY country"))
    CHECK(std::to_string(count(lines, row[0])) == row[1]);
}

}  // namespace vr::report_expert
