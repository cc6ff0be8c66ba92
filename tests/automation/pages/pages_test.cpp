// Pages as programs get them, through a report's page engine.
#include "client/Pages.h"

#include "client/PageEngine.h"
#include "client/PageGenerator.h"
#include "client/Report.h"
#include "client/viewer/page_source.h"
#include "framework/objects/automation_error.h"
#include "model/IVantrelReportSourceEx.h"
#include "output/formatting/subreport/customers.h"
#include "output/print/viewed.h"
#include "support/charted_report.h"
#include "support/folder.h"
#include "support/handles.h"

using namespace vr;
using client::Page;
using client::PageEngine;
using client::PageGenerator;
using client::Pages;
using client::Value;

namespace {

constexpr VRRenderResultType kBytes = vrUISafeArrayType;
constexpr VRHTMLToolbarStyle kAllTools = VRHTMLToolbarStyle(3);
constexpr char kWrongType[] = "A value has the wrong type.";

// An array without numbers, as a script's empty variable gives it.
Value wholeReport() {
  // Static, because the returned value only refers to it and would otherwise point at a variable
  // that is gone.
  static Variant empty;
  Variant reference;
  reference.vt = VT_BYREF | VT_VARIANT;
  reference.pvarVal = &empty;
  return Value(reference);
}

// Adds the client's view to a viewed report. `open` must run before `engine` or `all` is used, and
// after the test has finished changing the report's layout.
template <class Report>
struct Paged : Viewed<Report> {
  template <class... A>
  explicit Paged(A&&... a) : Viewed<Report>(std::forward<A>(a)...) {}
  // `all` covers the whole report, with as many lines to a page as given.
  void open(int32_t linesOnPage) {
    this->setUp(linesOnPage);
    engine = handleOf<client::Report>(this->report.document()).PageEngine();
    all = engine.CreatePageGenerator(wholeReport());
  }
  PageEngine engine;
  PageGenerator all;
};

// Words of one page are separated by spaces and pages by " | ", so an expected text shows the page
// breaks as well.
std::string wordsOf(const PageGenerator& view) {
  std::string words;
  for (const Page& page : view.Pages())
    words += (words.empty() ? "" : " | ") + wordsOfStream(page.RenderEPF(kBytes));
  return words;
}

// What xmllint says against it; "" for a sound document.
std::string faultsOf(const std::string& html) {
  TestFolder folder;
  writeFile(folder / "page.html", html);
  // With --noout the tool prints no document, only its complaints.
  return outputOf({"xmllint", "--html", "--noout", folder / "page.html"});
}

}  // namespace

TEST_CASE("A client walks through a report's pages") {
  Paged<Book> book;
  book.open(5);
  const Pages pages = book.all.Pages();
  CHECK(pages.Count() == 3);
  // Five lines fit on a page: group A fills the first with header, three records and footer, and
  // the footer of B moves to the third.
  CHECK(wordsOf(book.all) == "A a1 a2 a3 /A | B b1 b2 b3 b4 | /B C c1 /C");
  CHECK(pages[3].IsLastPage());
  CHECK(!pages[2].IsLastPage());
  CHECK(pages[2].PageNumber() == 2);
  // Three steps up from a page lead to the report that it came from.
  CHECK(pages[2].Parent().Parent().Parent() == handleOf<client::Report>(book.report.document()));
  // Pages count from 1 to 3, so 0 and 4 are the nearest numbers outside.
  for (int32_t outside : {-1, 0, 4}) CHECK(failureOf([&] { pages[outside]; }) == "DISP_E_BADINDEX");
}

TEST_CASE("A client that walks through pages learns why there are none") {
  Paged<Book> book;
  book.open(5);
  RDReportDefinition& report = book.report.definition();
  // The formula lacks its second operand. Setting it reports the error, and the faulty formula is
  // met again when pages are asked for.
  CHECK(report.SetSelectionFormula(*report.GetGroupSelectionFormula(), "1 +", FLSyntax::Vantrel) != 0);
  CHECK(failureOf([&] { wordsOf(book.all); }).starts_with("@Group_Selection: A number"));
}

TEST_CASE("Each view of a report has its own pages") {
  Paged<Book> book;
  book.open(5);
  // Group paths count from 0, so {1} is B and {2} is C. In its own view B starts on a fresh page,
  // and its footer goes alone to a second one.
  const PageGenerator group = book.engine.CreatePageGenerator(pathOf({1}), 1);
  CHECK(group.DrillDownLevel() == 1);
  CHECK(wordsOf(group) == "B b1 b2 b3 b4 | /B");
  CHECK(book.all.GetPageNumberForGroup(pathOf({2})) == 3);
  // For a group that does not exist the page number is 0, not a failure.
  CHECK(book.all.GetPageNumberForGroup(pathOf({9})) == 0);

  // The point lies in group B on page 2, so drilling there must give the same pages as the view
  // made from the path. The containing path is empty because the drill started from the whole
  // report.
  const PageGenerator drilled = book.all.DrillOnGraph(2, 100, 100);
  CHECK(wordsOf(drilled) == wordsOf(group));
  CHECK(drilled.GroupName() == "B");
  CHECK(drilled.ContainingPageNumber() == 2);
  CHECK(drilled.ContainingGroupPath().isEmpty());
  CHECK(failureOf([&] { book.all.DrillOnMap(2, 100, 5000); }).starts_with("Drilled on an area"));
  // Neither a plain number as the group path nor a text as the level is converted; both fail for
  // their type.
  CHECK(failureOf([&] { book.engine.CreatePageGenerator(7); }) == kWrongType);
  CHECK(failureOf([&] { book.engine.CreatePageGenerator(wholeReport(), "1"); }) == kWrongType);
}

TEST_CASE("A subreport on demand opens in a view of its own") {
  Paged<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 2}, {"Bo", 7}});
  book.subreport->SetOnDemand(true);
  // This field covers 600 to 800 from the left edge of the subreport. The drill below goes to 100
  // from that edge and so meets the subreport beside it.
  RDFieldObject& uponItsMiddle = book.Customers::show(book.report.details(), book.report.field("C.Name"));
  uponItsMiddle.SetPosition(book.subreport->GetPosition() + Point{600, 0});
  uponItsMiddle.SetSize({200, Customers::kLine});
  book.open(5);
  const int32_t x = book.subreport->GetPosition().x + 100;
  // One line down plus 100 lies in the second record, Bo's, and so the seven orders of Bo appear
  // and not the two of Ana.
  const PageGenerator orders = book.all.DrillOnSubreport(1, x, Customers::kLine + 100);
  CHECK(orders.ReportName() == "Orders");
  CHECK(wordsOf(orders) == "b1 b2 b3 b4 b5 b6 b7");
  // A view made from the subreport's view stays with that subreport, although it is asked for the
  // whole report.
  const PageGenerator again = orders.CreateSubreportPageGenerator(wholeReport());
  CHECK(again.ReportName() == "Orders");
  CHECK(again.xOffset() == orders.xOffset());
  CHECK(wordsOf(again) == wordsOf(orders));
}

TEST_CASE("A client looks for a text") {
  Paged<Book> book;
  book.open(5);
  const struct {
    const char* text;
    int32_t from, page;
  } cases[] = {{"b3", 1, 2}, {"c1", -4, 3}, {"a1", 2, 0}};
  // The two searches report a miss differently. For "a1" from page 2 on, SearchForText fails and
  // sets the page to 0, while FindText returns false and leaves the 2. A start of -4 is accepted,
  // and "c1" is found on page 3.
  for (auto& c : cases) {
    int32_t page = c.from;
    CHECK(failureOf([&] { book.all.SearchForText(c.text, vrForward, page); }) ==
          (c.page ? "" : "The text cannot be found in the report."));
    CHECK(page == c.page);

    // The page goes in as a 16-bit number and must come back as one, with its type unchanged.
    Variant number(int16_t(c.from));
    CHECK(book.all.FindText(c.text, vrForward, number) == (c.page != 0));
    CHECK(number.vt == VT_I2);
    CHECK(number.iVal == (c.page ? c.page : c.from));
  }
  Variant text("1");
  CHECK(failureOf([&] { book.all.FindText("b3", vrForward, text); }) == kWrongType);
}

TEST_CASE("Pages and the group tree go to browsers") {
  Paged<Book> book;
  book.open(5);
  const Page page = book.all.Pages()[2];
  const std::string html = bytesOf(page.RenderHTML(true, vrToolbarPageStyle, kAllTools, "view?", kBytes));
  CHECK(html.find("b3") != std::string::npos);
  // The second of three pages has a next one, so the toolbar must refer to page 3.
  CHECK(html.find("page=3") != std::string::npos);
  CHECK(faultsOf(html) == "");

  const Value tree = book.all.RenderTotallerHTML(wholeReport(), 1, 0, {}, pathOf({1}), true, "view?", kBytes);
  CHECK(bytesOf(tree).find("find=1") != std::string::npos);
  CHECK(faultsOf(bytesOf(tree)) == "");
  // Engine and view must give the same tree, also when one hands it out as a string and the other
  // as an array.
  CHECK(bytesOf(book.engine.RenderTotallerETF(wholeReport(), 1, 0, {}, vrBSTRType)) ==
        bytesOf(book.all.RenderTotallerETF(wholeReport(), 1, 0, {}, kBytes)));

  const auto render = [&](int style, int tools, VRRenderResultType type) {
    return failureOf(
        [&] { page.RenderHTML(false, VRHTMLPageStyle(style), VRHTMLToolbarStyle(tools), "", type); });
  };
  // Style 0 is accepted with tools 1 further down, so here it is the tools of 0 that are refused,
  // and in the next line the style 5. A string as the result is not implemented for HTML.
  CHECK(render(0, 0, kBytes) == "E_INVALIDARG");
  CHECK(render(5, 1, kBytes) == "E_INVALIDARG");
  CHECK(render(0, 1, vrBSTRType) == "E_NOTIMPL");
  // Neither the pages rendered nor the refused calls may leave temporary files behind.
  CHECK(filesIn(temporaryFolder(), "htm*").empty());
}

TEST_CASE("A browser gets a chart also after a viewer has shown it") {
  ChartedReport report;
  report.addChart(report.section(AreaKind::Report), report.style());
  const client::Report shown = handleOf<client::Report>(report.document());
  const PageEngine engine = shown.PageEngine();
  const Page page = engine.CreatePageGenerator(wholeReport()).Pages()[1];
  const auto html = [&] {
    return bytesOf(page.RenderHTML(false, vrPlainPageStyle, kAllTools, "", kBytes));
  };
  // Taken before a viewer has touched the report, as the measure for both later renderings.
  const std::string before = html();
  CHECK(before.find("<img") != std::string::npos);
  // The viewer's request goes through the same report. It must change neither the browser's page
  // nor the value format option.
  client::PageSource(shown.get()).GetPage({}, 1);
  CHECK(html() == before);
  CHECK(engine.ValueFormatOptions() == vrAllowComplexFieldFormatting);
  engine.setPlaceHolderOptions(vrAllowPlaceHolders);  // for a viewer that fetches charts later
  CHECK(html() == before);
  // The option is kept for the viewer even though the HTML above came out with its chart as
  // before.
  CHECK(engine.PlaceHolderOptions() == vrAllowPlaceHolders);
}

TEST_CASE("Browsers get the bold words of formatted texts, whoever has asked for a page before") {
  // Passes the plain format with a single request, whereas programChoosesPlain sets it as an
  // option of the engine. Only the latter may reach the browser's page.
  const auto viewerGetsPlainPage = [](Paged<Book>& book) {
    ComPtr<IVantrelReportSourceEx> source;
    REQUIRE(book.report.document().ExternalQueryInterface(IVantrelReportSourceEx::iid, source.outVoid()) ==
            S_OK);
    const Variant none, plain{int32_t(vrIncludeFieldValues)};
    REQUIRE(source->GetPage(0, nullptr, nullptr, nullptr, none, 1, plain) == S_OK);
  };
  const auto programChoosesPlain = [](Paged<Book>& book) {
    book.engine.setValueFormatOptions(vrIncludeFieldValues);
  };
  // `calls` run in order on an opened report before the HTML is rendered. The last row shows that
  // a viewer's page does not undo what the program has chosen.
  const struct {
    const char* before;
    std::vector<std::function<void(Paged<Book>&)>> calls;
    bool isBold;
  } cases[] = {
      {"nothing", {}, true},
      {"a page",
       {[](Paged<Book>& book) {
         book.all.Pages()[1].RenderEPF(kBytes);
       }},
       true},
      {"a viewer's page without formats", {viewerGetsPlainPage}, true},
      {"a program's choice", {programChoosesPlain}, false},
      {"that, and then a viewer's page", {programChoosesPlain, viewerGetsPlainPage}, false},
  };
  for (auto& c : cases) {
    CAPTURE(c.before);
    Paged<Book> book(std::vector<std::string>{"a1", "a2"}, "one <b>bold</b> word");
    RDFieldObject& notes = book.Book::show(book.details(), book.report.field("T.Notes"));
    notes.SetWidth(4000);
    // The format is edited on a copy and set again; with it the tags in the notes are read as HTML
    // instead of being shown.
    RDFieldFormat format = *notes.GetFieldFormat();
    format.string.edit().textFormat = vrHTMLText;
    must(notes.SetFieldFormat(format));
    book.open(5);
    for (auto& call : c.calls) call(book);
    const std::string html =
        bytesOf(book.all.Pages()[1].RenderHTML(false, vrPlainPageStyle, kAllTools, "", kBytes));
    CAPTURE(html);
    // Finding the word first makes sure that a missing weight means plain text and not an empty
    // page.
    CHECK(html.find("word") != std::string::npos);
    // 700 is the weight of bold in style sheets.
    CHECK((html.find("700 ") != std::string::npos) == c.isBold);
  }
}

TEST_CASE("Browsers get the report's own records after a viewer has selected others") {
  Paged<Book> book;
  book.open(5);
  ComPtr<IVantrelReportSourceEx> source;
  REQUIRE(book.report.document().ExternalQueryInterface(IVantrelReportSourceEx::iid, source.outVoid()) ==
          S_OK);
  const auto tree = [&] {
    return bytesOf(book.all.RenderTotallerHTML(wholeReport(), 1, 0, {}, wholeReport(), false, "", kBytes));
  };
  const auto lastPage = [&] {
    return bytesOf(book.all.Pages()[3].RenderHTML(false, vrPlainPageStyle, kAllTools, "", kBytes));
  };
  // Both are rendered while no viewer has selected anything, so they come from all records.
  const std::string wholeTree = tree(), wholePage = lastPage();
  // The first pair names std::function to fix the type of the list; the second lambda then
  // converts to it.
  for (const auto& [render, whole] : {std::pair{std::function(tree), wholeTree}, {lastPage, wholePage}}) {
    const Variant none;
    const Bstr selection("{T.Item} = 'a1'");
    // The viewer's selection leaves only a1. Were it to stick, the tree would lose groups and the
    // report its third page. It is requested again before each rendering, so that one cannot hide
    // the effect on the other.
    REQUIRE(source->GetPage(0, nullptr, nullptr, selection.get(), none, 1, none) == S_OK);
    CHECK(render() == whole);
  }
}

TEST_CASE("The options of pages are the report's") {
  Paged<Book> book;
  book.open(5);
  // A second engine object from the same report; what is set through `book.engine` must be read
  // through this one.
  const PageEngine other = handleOf<client::Report>(book.report.document()).PageEngine();
  book.engine.setImageOptions(vrJPEGImageType);
  book.engine.setPlaceHolderOptions(vrAllowPlaceHolders);
  book.engine.setValueFormatOptions(VRValueFormatType(3));
  CHECK(other.ImageOptions() == vrJPEGImageType);
  CHECK(other.PlaceHolderOptions() == vrAllowPlaceHolders);
  CHECK(other.ValueFormatOptions() == VRValueFormatType(3));
  // Values outside the range are refused: 3 is too much for placeholders but fits the value
  // formats, which refuse 7.
  CHECK(failureOf([&] { other.setImageOptions(vrImageUnknown); }) == "E_INVALIDARG");
  CHECK(failureOf([&] { other.setPlaceHolderOptions(VRPlaceHolderType(3)); }) == "E_INVALIDARG");
  CHECK(failureOf([&] { other.setValueFormatOptions(VRValueFormatType(7)); }) == "E_INVALIDARG");
  // Rendering an EPF page sets the value formats back to vrAllowComplexFieldFormatting, and the
  // other engine sees that too.
  book.all.Pages()[1].RenderEPF(kBytes);
  CHECK(other.ValueFormatOptions() == vrAllowComplexFieldFormatting);
}
