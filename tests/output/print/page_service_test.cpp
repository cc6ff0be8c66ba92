// A report as a viewer sees it: page by page, by calls of which each leaves the report ready.
#include <filesystem>

#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/Report.h"
#include "framework/objects/automation_error.h"
#include "model/IReportEvent.h"
#include "output/formatting/subreport/customers.h"
#include "output/print/pdf_pages.h"
#include "output/print/viewed.h"
#include "platform/com/connection.h"
#include "platform/com/error_info.h"
#include "platform/window/script.h"
#include "report/fields/special_fields.h"
#include "support/cross_tab.h"
#include "support/handles.h"
#include "support/kept_report.h"
#include "support/orders_report.h"

using namespace vr;

namespace {

// Hears of each page before it is formatted, and afterwards.
struct FormatEvents : IDispatch {
  // Subscribes to the events of the document through its connection point. Declare the object
  // after the report it listens to, so that it is destroyed, and unsubscribed, first.
  explicit FormatEvents(RDReportDocument& document) {
    ComPtr<IConnectionPointContainer> points;
    REQUIRE(document.ExternalQueryInterface(IConnectionPointContainer::iid, (void**)points.out()) == S_OK);
    REQUIRE(points->FindConnectionPoint(IReportEvent::iid, point.out()) == S_OK);
    REQUIRE(point->Advise(this, &cookie) == S_OK);
  }
  // Besides unsubscribing, checks that each page reported as begun was also reported as finished,
  // even where a test cancelled or failed in between.
  ~FormatEvents() {
    CHECK(point->Unadvise(cookie) == S_OK);
    CHECK(pagesBegun == 0);
  }

  // May be empty, and may be replaced while the object is subscribed. It runs inside the
  // formatting of a page, so what it calls on the job meets a job that is busy.
  std::function<void(int32_t page)> before;
  ComPtr<IConnectionPoint> point;
  uint32_t cookie = 0;
  // Goes up before a page and down after it, so it is zero whenever no page is being formatted.
  int pagesBegun = 0;

  // Answers to whatever interface is asked for, as the caller uses the object through IDispatch
  // alone.
  HRESULT QueryInterface(const GUID&, void** object) override {
    *object = static_cast<IDispatch*>(this);
    return S_OK;
  }
  // The count is constant because the object lives on the stack of a test, and releasing it must
  // not delete it.
  uint32_t AddRef() override { return 1; }
  uint32_t Release() override { return 1; }
  HRESULT GetTypeInfoCount(uint32_t*) override { return E_NOTIMPL; }
  HRESULT GetTypeInfo(uint32_t, uint32_t, ITypeInfo**) override { return E_NOTIMPL; }
  HRESULT GetIDsOfNames(const GUID&, const char16_t* const*, uint32_t, uint32_t, int32_t*) override {
    return E_NOTIMPL;
  }
  HRESULT Invoke(int32_t id, const GUID&, uint32_t, uint16_t, DISPPARAMS* arguments, VARIANT*, EXCEPINFO*,
                 uint32_t*) override {
    constexpr int32_t kBeforeFormatPage = 2, kAfterFormatPage = 3;
    pagesBegun += (id == kBeforeFormatPage) - (id == kAfterFormatPage);
    // Automation passes arguments last one first, so element 0 is the last argument of the event,
    // here the page number.
    if (id == kBeforeFormatPage && before) before(VariantToLong(arguments->rgvarg[0]));
    return S_OK;
  }
};

}  // namespace

TEST_CASE("A viewer asks for pages") {
  Viewed<Book> book;
  book.setUp(5);
  CHECK(book.show(1) == "A a1 a2 a3 /A");
  CHECK(book.show(3) == "/B C c1 /C");
  // The page number goes in and comes out: a number past the end becomes the last page, 10 giving
  // 3, and 0 becomes the first.
  const struct { uint32_t wanted, reached; } cases[] = {{2, 2}, {10, 3}, {1, 1}, {0, 1}};
  for (auto& c : cases) {
    uint32_t page = c.wanted;
    CHECK(book.job->GetPage({}, page, kCaller) == S_OK);
    CHECK(page == c.reached);
    book.checkReady(vrPrintingCompleted);
  }
  uint32_t last = 0;
  CHECK(book.job->GetLastPageNumber({}, "", last, kCaller) == S_OK);
  CHECK(last == 3);
}

// The date is set between the two pages, so the second page and the save both meet a date that is
// not today's. The save must not replace it.
TEST_CASE("A save between two pages leaves them their date of printing") {
  const TestFolder folder;
  Viewed<Book> book;
  book.setUp(5);
  CHECK(book.show(1) == "A a1 a2 a3 /A");
  RDReportDocument& report = book.report.document();
  report.SetPrintDate(2451545, /*fixed=*/false);  // as if the first page had been shown that day
  must(report.SaveToFile(folder / "copy.rpt", /*withData=*/false));
  CHECK(book.show(3) == "/B C c1 /C");
  CHECK(report.GetPrintDate() == 2451545);
}

TEST_CASE("An export or a printing between two pages has the present date, and leaves them theirs") {
  const TestFolder folder;
  const std::string path = folder / "book.pdf";
  Viewed<Book> book;
  choosePdf(book.report.definition(), path);
  // The footer tells under which date a page was formatted; the day set below lies in the year
  // 2000. Viewed has a show of its own that hides the one of Book, hence the qualified call.
  book.Book::show(book.pageFooter(), "if Year(CurrentDate) = 2000 then 'then' else 'now'");
  book.setUp(6);
  CHECK(book.show(1) == "A a1 a2 a3 /A now");
  RDReportDocument& report = book.report.document();
  report.SetPrintDate(2451545, /*fixed=*/false);  // as if the first page had been shown that day
  book.job->displayProgress = false;
  const Variant none;
  ExportOptions& options = book.job->exportOptions;
  CHECK(options.SetFormatType(vrEFTPortableDocFormat) == S_OK);
  CHECK(options.SetDestinationType(vrEDTDiskFile) == S_OK);
  options.diskFileName = path;
  // The printing is followed at once by an export, with no page shown between them, and then by
  // another export after pages have been shown. The file is removed each time so that an old one
  // cannot pass for the new.
  for (const bool prints : {true, false, false}) {
    CAPTURE(prints);
    std::filesystem::remove(path);
    if (prints)
      CHECK(book.job->PrintOut(Variant(false), none, none, none, none, kCaller) == S_OK);
    else
      CHECK(book.job->Export(Variant(false), kCaller) == S_OK);
    CHECK(linesOfPdf(path).at(0).back() == "now");
    if (prints) continue;  // The next export must not take its date for that of the pages.
    CHECK(book.show(3) == "/B C c1 /C then");
    CHECK(book.show(1) == "A a1 a2 a3 /A then");
  }

  // Discarding the states as well drops the date that belonged to the pages, so new ones take the
  // present date.
  report.DiscardFormattedPages({.alsoStates = true, .recursive = true});
  CHECK(book.show(1) == "A a1 a2 a3 /A now");

  // Nor do new pages of a changed report take the date of those that an export has outlived.
  const std::string others = "{T.Item} <> 'a1'";
  // The first pass changes the selection to others, the second changes it back to none after an
  // export. Both therefore make new pages, and the date of the old ones must not reach them.
  for (const bool exports : {false, true}) {
    CAPTURE(exports);
    report.SetPrintDate(2451545, /*fixed=*/false);
    if (exports) CHECK(book.job->Export(Variant(false), kCaller) == S_OK);
    CHECK(book.show(1, {}, exports ? "" : others).ends_with("now"));
  }
}

TEST_CASE("A page that need not wait for the count of pages says that it lacks it") {
  Viewed<Book> book;
  book.Book::show(book.pageFooter(), "ToText(TotalPageCount, 0)");
  book.setUp(6);
  // The start value 7 is neither of the two answers, so an output that was not written would show.
  const auto lacksCount = [&](uint32_t placeHolders) {
    book.job->SetPlaceHolderOptions(placeHolders);
    int16_t missing = 7;
    CHECK(book.job->IsMissingTotalPageCount({}, 1, missing, kCaller) == S_OK);
    return missing;
  };
  CHECK(lacksCount(vrDelayTotalPageCountCalc) == VARIANT_TRUE);
  // Without the option to delay, the question itself makes the job count the pages; the page shown
  // next has the number.
  CHECK(lacksCount(0) == VARIANT_FALSE);
  CHECK(book.show(1) == "A a1 a2 a3 /A 3");

  std::string path;
  // The job hands over a file that the caller has to remove, as the end of the test does.
  REQUIRE(book.job->RenderPageToFile({}, 3, path, kCaller) == S_OK);
  PageContent content;
  must(readPage(readFile(path), content));
  CHECK(wordsOn(content.sections) == "/B C c1 /C 3");
  std::filesystem::remove(path);
}

TEST_CASE("A page that ends elsewhere once the count of pages is known shows the true count") {
  Viewed<Book> book;
  book.when(book.footer(), SectionOption::Suppress, "TotalPageCount > 100");  // as long as it is unknown
  book.Book::show(book.pageFooter(), "ToText(PageNumber, 0) + '/' + ToText(TotalPageCount, 0)");
  book.setUp(13);
  // While the count is unknown the group footers are left out, and the remaining 11 lines and the
  // page footer fit on one page of 13. With the footers there are 14 lines beside the page footer,
  // so /C no longer fits and the count is 2.
  for (const uint32_t placeHolders : {uint32_t(vrDelayTotalPageCountCalc), 0u}) {
    book.job->SetPlaceHolderOptions(placeHolders);
    CHECK(book.show(1) == "A a1 a2 a3 /A B b1 b2 b3 b4 /B C 1/2");
  }
}

TEST_CASE("A viewer looks for a group") {
  Viewed<Book> book;
  book.setUp(5);
  const struct {
    std::initializer_list<int32_t> group;
    // Groups are numbered from 0, and a group is found where its heading stands: B is on page 2
    // although its footer is on page 3. There is no fourth group, so {3} gives page 0.
    uint32_t page;
  } cases[] = {{{0}, 1}, {{1}, 2}, {{2}, 3}, {{3}, 0}};
  for (auto& c : cases) {
    uint32_t page = 9;
    CHECK(book.job->GetPageNumberForGroup({}, "", pathOf(c.group), page, kCaller) == S_OK);
    CHECK(page == c.page);
    book.checkReady(c.page ? vrPrintingCompleted : vrPrintingFailed);
  }
}

TEST_CASE("A viewer looks for a text and for a record") {
  Viewed<Book> book;
  book.setUp(5);
  const struct {
    bool byFormula;
    const char* wanted;
    uint32_t from, page;
    HRESULT status = S_OK;
    VRSearchDirection direction = vrForward;
  } cases[] = {
      {false, "b3", 1, 2},
      {false, "c1", 2, 3},
      {false, "a1", 2, 0, automationStatus(31409)},
      {false, "a1", 3, 1, S_OK, vrBackward},
      {false, "b", 3, 3, S_OK, vrBackward},
      {false, "c1", 2, 0, automationStatus(31409), vrBackward},
      {true, "{T.Item} = 'b3'", 1, 2},
      {true, "{T.Item} > 'a1'", 3, 3},
      {true, "{T.Item} < 'b'", 3, 1, S_OK, vrBackward},
      {true, "{T.Item} = 'z'", 1, 0, automationStatus(31428)},
      {true, "{T.Amount} = 7", 1, 2},  // which the report does not show
      {true, "RecordNumber = 6", 1, 2},
      {true, "Previous({T.Item}) = 'b4'", 1, 3},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.wanted));
    uint32_t page = c.from;
    // The two methods take page and direction in opposite order.
    CHECK((c.byFormula ? book.job->SearchByFormula({}, "", c.wanted, page, c.direction, kCaller)
                       : book.job->SearchForText({}, "", c.wanted, c.direction, page, kCaller)) == c.status);
    CHECK(page == c.page);
    book.checkReady(c.page ? vrPrintingCompleted : vrPrintingFailed);
  }
  uint32_t page = 1;
  // The formula lacks its closing brace. That is an error of its own and must leave the job ready
  // for other calls.
  CHECK(book.job->SearchByFormula({}, "", "{T.Amount", page, vrForward, kCaller) != S_OK);
  book.checkReady(vrPrintingFailed);
}

// The maximum is not among the totals the report needs for its pages. The search must get it both
// when nothing has been read yet and when page 1 was already formatted without it; the largest
// item is c1, on page 3.
TEST_CASE("A record is found by a total that the report does not show, also after a page has been shown") {
  for (const bool isShown : {false, true}) {
    CAPTURE(isShown);
    Viewed<Book> book;
    book.setUp(5);
    if (isShown) book.show(1);
    uint32_t page = 1;
    CHECK(book.job->SearchByFormula({}, "", "{T.Item} = Maximum ({T.Item})", page, vrForward, kCaller) ==
          S_OK);
    CHECK(page == 3);
  }
}

TEST_CASE("A record is found by what a formula has counted up to it") {
  Viewed<Book> book;
  // The count is kept by a variable that grows with each printed record, so its value at a record
  // depends on the records formatted before it. A search cannot test a record on its own.
  book.Book::show(book.details(),
                  book.report.addFormula("Line", "WhilePrintingRecords; NumberVar n := n + 1"));
  book.setUp(5);
  REQUIRE(book.show(2) == "B b1 4.00 b2 5.00 b3 6.00 b4 7.00");
  REQUIRE(book.show(3) == "/B C c1 8.00 /C");
  // A group path is a depth followed by the group numbers, here one level deep and the second
  // group, B.
  const ViewContext second{.groupPath = {1, {1}}};
  const struct {
    const char* wanted;
    uint32_t from, page;
    VRSearchDirection direction = vrForward;
    ViewContext view = {};
  } cases[] = {
      {"{@Line} = 3", 1, 1},
      {"{@Line} = 7", 1, 2},
      {"{@Line} = 8", 1, 3},  // Its page begins with a footer of the record before.
      {"{@Line} = 9", 1, 0},
      {"{@Line} = 2", 3, 1, vrBackward},
      {"{@Line} = 4", 1, 1, vrForward, second},  // A group counts its own.
      {"{@Line} = 7", 1, 0, vrForward, second},
      {"PageNumber = 2", 1, 2},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.wanted));
    uint32_t page = c.from;
    const HRESULT status = book.job->SearchByFormula(c.view, "", c.wanted, page, c.direction, kCaller);
    CHECK(status == (c.page ? S_OK : automationStatus(31428)));
    CHECK(page == c.page);
    // The search must not disturb the count from which the page is made, or c1 would no longer be
    // number 8.
    CHECK(book.show(3) == "/B C c1 8.00 /C");
  }
}

// The page header disappears once the count of pages is known to be below 10. With it, a page of
// four lines has room for three others and c1 would stand on page 5; without it, c1 stands on page
// 4 and the heading of C on page 3. A search has to give the numbers of the final pages.
TEST_CASE("What is found stands on that page also where the count of pages decides what stands there") {
  Viewed<Book> book;
  book.Book::show(book.pageHeader(), "'^'");
  book.when(book.pageHeader(), SectionOption::Suppress, "TotalPageCount < 10");
  book.setUp(4);
  uint32_t page = 1;
  CHECK(book.job->SearchForText({}, "", "c1", vrForward, page, kCaller) == S_OK);
  CHECK(page == 4);
  CHECK(book.show(4) == "c1 /C");
  // Forgets the pages and the count, so that the search for the group also starts without knowing
  // them.
  book.report.document().DiscardFormattedPages({.alsoStates = true, .recursive = true});
  CHECK(book.job->GetPageNumberForGroup({}, "", pathOf({2}), page, kCaller) == S_OK);
  CHECK(page == 3);
}

// "of 3" can be found just when the pages have been counted, since the heading holds the total.
// Each text gets a new report, so that neither profits from the count made for the other.
TEST_CASE("The count of pages is found as a text before anybody has seen a page") {
  for (const char* text : {"of 3", "Page 1"}) {
    CAPTURE(std::string(text));
    Viewed<Book> book;
    RDSpecialVarFieldDefinition* count = nullptr;
    must(book.report.fields().GetSpecialVarField(vrSVTPageNofM, count));
    book.Book::show(book.pageHeader(), *count);
    book.setUp(6);
    uint32_t page = 1;
    CHECK(book.job->SearchForText({}, "", text, vrForward, page, kCaller) == S_OK);
    CHECK(page == 1);
  }
}

TEST_CASE("A text is found wherever a page shows it") {
  // Gives 0 if the text is nowhere. The status is dropped on purpose, as the page number tells
  // enough.
  const auto pageOf = [](const auto& book, const char* text) {
    uint32_t page = 1;
    static_cast<void>(book.job->SearchForText({}, "", text, vrForward, page, kCaller));
    return page;
  };
  Viewed<Customers> customers(std::vector<std::pair<std::string, int>>{{"Ana", 2}, {"Bo", 3}});
  customers.setUp(4);
  REQUIRE(customers.show(2) == "b3");
  // Main report and subreport are both searched: Bo is a customer's name, a2 and b3 are orders
  // within subreports, and b3 is the one that falls on page 2.
  for (const auto& [text, page] : {std::pair("Bo", 1u), {"a2", 1u}, {"b3", 2u}, {"c", 0u}}) {
    CAPTURE(std::string(text));
    CHECK(pageOf(customers, text) == page);
  }

  Viewed<Book> book;
  // The texts of a cross-tab come from its cells and headings, not from fields placed in a
  // section, and have to be found as well.
  addCrossTab(book.section(AreaKind::Report, true),
              {.rows = {"T.Group"}, .columns = {}, .summaries = {{"T.Amount"}}});
  book.setUp(30);
  for (const char* text : {"C", "Total"}) CHECK(pageOf(book, text) == 1);
}

TEST_CASE("In a group's view, its own pages count") {
  Viewed<Book> book;
  book.groupByItem();
  book.setUp(3);
  const ViewContext view{.groupPath = {1, {1}}};
  CHECK(book.show(1, view) == "B b1 b2");
  CHECK(book.show(2, view) == "b3 b4 /B");
  const struct {
    std::initializer_list<int32_t> group;
    uint32_t page;
  } cases[] = {{{1}, 1}, {{1, 1}, 1}, {{1, 2}, 2}, {{0}, 0}, {{2, 0}, 0}};
  for (auto& c : cases) {
    uint32_t page = 9;
    CHECK(book.job->GetPageNumberForGroup(view, "", pathOf(c.group), page, kCaller) == S_OK);
    CHECK(page == c.page);
  }
  uint32_t page = 9;
  // A start behind the last page is allowed when searching backwards: the 9 leads to page 2.
  CHECK(book.job->SearchByFormula(view, "", "{T.Item} = 'b4'", page, vrBackward, kCaller) == S_OK);
  CHECK(page == 2);
}

// The view of b4 is opened before that of B, the group around it. Then the selection leaves A just
// a3, so B's records begin two places earlier; b1 and b4 must still be found on pages 1 and 2 of
// B's view.
TEST_CASE("A group is found within the one around it, also where another selection has moved that") {
  Viewed<Book> book;
  book.groupByItem();
  book.setUp(3);
  const ViewContext around{.groupPath = {1, {1}}}, inner{.groupPath = {2, {1, 3}}};
  CHECK(book.show(1, inner) == "b4");  // Nobody has seen the group around it.
  for (const auto& [group, expected] : {std::pair(0, 1u), {3, 2u}}) {
    uint32_t page = 9;
    CHECK(book.job->GetPageNumberForGroup(around, "{T.Item} > 'a2'", pathOf({1, group}), page, kCaller) ==
          S_OK);
    CHECK(page == expected);
  }
}

TEST_CASE("Pages of a part are formatted once, however many of them a viewer asks for") {
  Viewed<Book> book;
  book.groupByItem();
  book.setUp(3);
  // Subscribes after setUp and before the first page, so the string below holds the pages in the
  // order of their formatting.
  FormatEvents events(book.report.document());
  std::string begun;
  events.before = [&](int32_t page) {
    begun += std::to_string(page) + " ";
  };
  const ViewContext view{.groupPath = {1, {1}}};
  // The third request is for a page that is already there, so no event may come for it.
  for (uint32_t page : {1, 2, 1}) CHECK(book.show(page, view) != "");
  CHECK(begun == "1 2 ");
}

TEST_CASE("A search that fails does not claim that nothing is there") {
  // The items have two characters, so the divisor is zero from the first record on.
  constexpr char kDividesByZero[] = "1 / (Length({T.Item}) - 2) > 0";
  Viewed<Book> book;
  book.setUp(5);
  const HRESULT divisionByZero = automationStatus(error::divisionByZero);
  uint32_t page = 1;
  CHECK(book.job->SearchByFormula({}, "", kDividesByZero, page, vrForward, kCaller) == divisionByZero);
  CHECK(page == 0);
  book.checkReady(vrPrintingFailed);
  // Here the failing formula is the selection, not what is sought, and the error has to come
  // through just the same.
  CHECK(book.job->GetPageNumberForGroup({}, kDividesByZero, pathOf({1}), page, kCaller) == divisionByZero);
  CHECK(book.job->SearchForText({}, kDividesByZero, "b", vrForward, page, kCaller) == divisionByZero);
  CHECK(page == 0);
  book.checkReady(vrPrintingFailed);
  // The failed selection must not stay with the report: without one, page 2 is whole.
  CHECK(book.show(2) == "B b1 b2 b3 b4");
}

// The message names the formula in which the error arose. In the first case @Shown is printed but
// @Share divides by zero, at a2, whose amount is 2; in the second @Share is sound and @Shown
// fails. An unknown field is named together with its formula.
TEST_CASE("A page that a formula keeps from being made is refused with the formula's name") {
  const struct {
    const char *share, *shown, *told;
  } cases[] = {
      {"1 / ({T.Amount} - 2)", "{@Share}", "@Share: Division by zero."},
      {"1", "{@Share} / 0", "@Shown: Division by zero."},
      {"1 + {T.Gone}", "{@Share}", "@Share, {T.Gone}: This field name is not known."},
  };
  for (auto& c : cases) {
    Viewed<Book> book;
    // Through a reference to Book, the show that places fields is called without the qualifier
    // that Viewed would need.
    Book& design = book;
    design.report.addFormula("Share", c.share);
    design.show(design.details(), design.report.addFormula("Shown", c.shown));
    book.setUp(5);
    Variant bytes;
    const HRESULT status = book.job->RenderEPF({}, "", 1, &bytes, kCaller);
    CHECK(TakeDescription(status) == c.told);
  }
}

// The selection passed with a call replaces that of the report, and an empty one clears it. The
// reference is taken once and read again after each call, so the formula object has to stay the
// same.
TEST_CASE("A viewer's selection becomes the report's") {
  Viewed<Book> book;
  book.setUp(5);
  const RDFormulaFieldDefinition& selection = *book.report.definition().GetRecordSelectionFormula();
  CHECK(book.show(1, {}, "{T.Amount} > 7") == "C c1 /C");
  CHECK(selection.GetFormulaText() == "{T.Amount} > 7");
  CHECK(book.show(1) == "A a1 a2 a3 /A");
  CHECK(book.show(1, {}, "{T.Amount} > 7") == "C c1 /C");
  uint32_t last = 0;
  // A selection that cannot be compiled is refused and leaves the former one in place; the next
  // page shown without a selection then clears that.
  CHECK(book.job->GetLastPageNumber({}, "{T.Amount", last, kCaller) != S_OK);
  book.checkReady(vrPrintingFailed);
  CHECK(selection.GetFormulaText() == "{T.Amount} > 7");
  CHECK(book.show(1) == "A a1 a2 a3 /A");
  CHECK(selection.GetFormulaText() == "");
}

TEST_CASE("A viewer drills into a group") {
  Viewed<Book> book;
  book.setUp(5);
  ViewContext group;
  // The point lies in the first line of page 2, the heading of B. The call fills the context with
  // which the view of the group is opened afterwards.
  CHECK(book.job->DrillOnGraph({}, "", 2, 100, 100, group, kCaller) == S_OK);
  CHECK(group.groupPath == GroupPath{1, {1}});
  CHECK(group.groupName == "B");
  CHECK(group.drillDownLevel == 2);
  CHECK(group.containingPage == 2);
  CHECK(book.show(1, group) == "B b1 b2 b3 b4");
  ViewContext within;  // The heading leads to the group again.
  CHECK(book.job->DrillOnGraph(group, "", 1, 100, 100, within, kCaller) == S_OK);
  CHECK(within.containingGroupPath == group.groupPath);
  CHECK(within.containingGroupName == "B");
  CHECK(book.show(1, {.groupPath = {1, {2}}}) == "C c1 /C");

  // Nothing can be opened at these points, so the call fails and the context stays as it was, with
  // page 0.
  for (Point miss : {Point{100, 5000}, Point{-1, 0}, Point{100, 300}}) {
    ViewContext nothing;
    CHECK(book.job->DrillOnGraph({}, "", 2, miss.x, miss.y, nothing, kCaller) == automationStatus(31415));
    CHECK(nothing.containingPage == 0);
    book.checkReady(vrPrintingFailed);
  }
  uint32_t page = 1;
  // The report has three groups, so the path leads nowhere: the call fails and sets the page to 0.
  CHECK(book.job->GetPage({.groupPath = {1, {7}}}, page, kCaller) != S_OK);
  CHECK(page == 0);
  book.checkReady(vrPrintingFailed);

  // A report without records has no heading to hit, and must refuse in the same way.
  Viewed<Book> empty(std::vector<std::string>{});
  empty.setUp(5);
  CHECK(empty.job->DrillOnGraph({}, "", 1, 100, 100, within, kCaller) == automationStatus(31415));
}

TEST_CASE("A group that a viewer has drilled into stands without the page's header and footer, if wanted") {
  for (const bool all : {false, true}) {
    Viewed<Book> book;
    book.Book::show(book.pageHeader(), "'top'");
    book.Book::show(book.pageFooter(), "'bottom'");
    book.report.definition().SetShowAllHeadersOnDrillDown(all);
    book.setUp(6);
    // With the page's header and footer two of the six lines are taken, so four lines of the group
    // fit; without them its six lines fill the page. The ordinary page below has both in either
    // case.
    CHECK(book.show(1, {.groupPath = {1, {1}}}) == (all ? "top B b1 b2 b3 bottom" : "B b1 b2 b3 b4 /B"));
    CHECK(book.show(1) == "top A a1 a2 a3 bottom");
  }
}

TEST_CASE("What needs the count of pages waits for it, where a viewer allows that") {
  Viewed<Book> book;
  book.Book::show(book.pageFooter(), "ToText(TotalPageCount, 0)");
  book.setUp(6);
  // Renders page 1 anew and looks at the first object of its last section, the page footer. This
  // tells a place holder from a finished text.
  const auto footer = [&] {
    Variant bytes;
    REQUIRE(book.job->RenderEPF({}, "", 1, &bytes, kCaller) == S_OK);
    PageContent content;
    must(readPage(::bytesOf(bytes), content));
    const PageObject& object = content.sections.back().objects.at(0);
    return object.kind == PageObject::Kind::PlaceHolder ? "waits" : wordsOn({content.sections.back()});
  };
  book.job->SetPlaceHolderOptions(vrAllowPlaceHolders);
  CHECK(footer() == "waits");
  // Asking for the last page counts the pages. The same options then give the number in place of
  // the place holder.
  uint32_t last = 0;
  CHECK(book.job->GetLastPageNumber({}, "", last, kCaller) == S_OK);
  CHECK(footer() == "3");
}

TEST_CASE("A subreport opens also where another object lies upon its corner") {
  Viewed<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 2}, {"Bo", 3}});
  book.subreport->SetOnDemand(true);
  RDSection& details = book.report.details();
  // The name reaches over the left edge of the subreport, so the corner point belongs to both
  // objects.
  book.Customers::show(details, book.report.field("C.Name")).SetPosition({Customers::kWidth - 200, 0});
  book.setUp(5);
  // The context is written by hand and points at the corner of the subreport in the second line,
  // that of Bo.
  const ViewContext ofBo{
      .reportName = "Orders", .containingPage = 1, .x = Customers::kWidth, .y = Customers::kLine};
  CHECK(book.show(1, ofBo) == "b1 b2 b3");
}

TEST_CASE("A viewer opens a subreport on demand") {
  Viewed<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 2}, {"Bo", 7}});
  book.subreport->SetOnDemand(true);
  book.setUp(5);
  ViewContext orders;
  // The point lies a little inside the subreport, in the second line and thus in the record of Bo.
  // The context names the subreport and has no group path.
  const int32_t x = book.subreport->GetPosition().x + 100;
  CHECK(book.job->DrillOnGraph({}, "", 1, x, Customers::kLine + 100, orders, kCaller) == S_OK);
  CHECK(orders.reportName == "Orders");
  CHECK(orders.groupPath.count == 0);
  // The main page has room for five lines, yet the seven orders stand on one page of the view.
  CHECK(book.show(1, orders) == "b1 b2 b3 b4 b5 b6 b7");
  CHECK(book.show(1) == "Ana Orders Bo Orders");
  book.checkReady(vrPrintingCompleted);
}

TEST_CASE("The groups of a subreport open from its view") {
  Viewed<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 2}, {"Bo", 3}});
  RDReportDefinition& lines = *book.subreport->GetSubreportDefinition();
  RDFieldDefinition& item = Customers::field(lines, "O.Item");
  // The subreport gets a group for each item, whose heading repeats the item. The footer has no
  // height, so a group takes two lines: its heading and its one record.
  lines.InsertGroupAreaPair(std::make_unique<RDGroupAreaPair>(0, &lines))
      .SetGroupCondition(RDGroupOptions(&item, 0, vrAscendingOrder));
  book.Customers::show(*lines.GetSection(AreaKind::Group, 0, 0, true), item);
  lines.GetSection(AreaKind::Group, 0, 0, false)->SetHeight(0);
  book.subreport->SetOnDemand(true);
  book.setUp(9);
  ViewContext orders, second, again;
  const int32_t x = book.subreport->GetPosition().x + 100;
  REQUIRE(book.job->DrillOnGraph({}, "", 1, x, Customers::kLine + 100, orders, kCaller) == S_OK);
  CHECK(book.show(1, orders) == "b1 b1 b2 b2 b3 b3");
  // The third line of the view, after the heading and the record of b1, is the heading of b2.
  REQUIRE(book.job->DrillOnGraph(orders, "", 1, 100, 2 * Customers::kLine + 100, second, kCaller) == S_OK);
  CHECK(second.groupName == "b2");
  CHECK(book.show(1, second) == "b2 b2");
  // Drilling on the heading within the view of the group leads to the same group again.
  CHECK(book.job->DrillOnGraph(second, "", 1, 100, 100, again, kCaller) == S_OK);
  CHECK(book.show(1, again) == "b2 b2");
}

TEST_CASE("A subreport opens after a cancel") {
  Viewed<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 2}, {"Bo", 3}});
  book.subreport->SetOnDemand(true);
  // Beside the subreport that opens on demand there is a second one printed in place, which is why
  // the orders appear on the main page too.
  book.addSubreport();
  book.setUp(9);
  ViewContext orders;
  CHECK(book.show(1) == "Ana Orders a1 a2 Bo Orders b1 b2 b3");
  const int32_t x = book.subreport->GetPosition().x + 100;
  REQUIRE(book.job->DrillOnGraph({}, "", 1, x, 100, orders, kCaller) == S_OK);
  // The context was obtained before the cancel and before the pages and states went. Opening it
  // has to rebuild what it needs from the report.
  book.job->CancelPrinting();
  book.report.document().DiscardFormattedPages({.alsoStates = true, .recursive = true});
  CHECK(book.show(1, orders) == "a1 a2");
}

// Both records of Ana have the same orders, but not the same value.
TEST_CASE("A subreport that a viewer opens has the shared variables that it has on the page") {
  for (const bool onDemand : {true, false}) {
    CAPTURE(onDemand);
    Viewed<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 1}, {"Bo", 4}, {"Ana", 1}});
    book.subreport->SetOnDemand(onDemand);
    // Both reports declare the same shared variable. The main report adds 10 for each record
    // before the subreport is reached, so the records of Ana, Bo and Ana give 10, 20 and 30.
    const std::string variable = "whileprintingrecords; shared numberVar n; ";
    RDReportDefinition& lines = *book.subreport->GetSubreportDefinition();
    book.Customers::show(
        book.report.details(),
        Customers::addFormula(book.report.definition(), "Count", variable + "n := n + 10; totext(n, 0)"));
    book.Customers::show(*lines.GetSection(AreaKind::Detail),
                         Customers::addFormula(lines, "Shared", variable + "'#' + totext(n, 0)"));
    book.setUp(20);
    const int32_t x = book.subreport->GetPosition().x + 100;
    // On demand, a record takes one line. Printed in place, the first record of Ana takes two
    // lines, since both orders of that name are listed, and Bo takes four.
    const int32_t bo = 100 + (onDemand ? 1 : 2) * Customers::kLine,
                  lastAna = bo + (onDemand ? 1 : 4) * Customers::kLine;
    const std::pair<int32_t, const char*> cases[] = {{100, "a1 #10 a1 #10"},
                                                     {bo, "b1 #20 b2 #20 b3 #20 b4 #20"},
                                                     {lastAna, "a1 #30 a1 #30"},
                                                     {100, "a1 #10 a1 #10"}};
    for (auto& [y, words] : cases) {
      ViewContext view;
      CHECK(book.job->DrillOnGraph({}, "", 1, x, y, view, kCaller) == S_OK);
      CHECK(book.show(1, view) == words);
    }
  }
}

// Here the subreport has all orders, whichever record opens it.
TEST_CASE("Views of one subreport keep their pages and their shared variables to themselves") {
  Viewed<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 4}, {"Bo", 1}});
  book.subreport->SetOnDemand(true);
  // Without its link and its selection the subreport no longer depends on the record of the main
  // report. What still differs between its views is the shared variable.
  book.subreport->SetPromptingVarLinks(nullptr);
  const std::string variable = "whileprintingrecords; shared numberVar n; ";
  RDReportDefinition& lines = *book.subreport->GetSubreportDefinition();
  must(lines.SetSelectionFormula(*lines.GetRecordSelectionFormula(), "", FLSyntax::Vantrel));
  book.Customers::show(book.report.details(), Customers::addFormula(book.report.definition(), "Count",
                                                                    variable + "n := n + 10; totext(n, 0)"));
  book.Customers::show(*lines.GetSection(AreaKind::Detail),
                       Customers::addFormula(lines, "Shared", variable + "'#' + totext(n, 0)"));
  book.setUp(2);
  // With the margins of the main report the subreport also gets pages of two lines, so that a3 and
  // a4 stand on page 2.
  lines.SetPageMargins(book.report.definition().GetOwnPageMargins());
  const int32_t x = book.subreport->GetPosition().x + 100;
  ViewContext ana, bo;
  CHECK(book.job->DrillOnGraph({}, "", 1, x, 100, ana, kCaller) == S_OK);
  CHECK(book.job->DrillOnGraph({}, "", 1, x, 100 + Customers::kLine, bo, kCaller) == S_OK);

  FormatEvents events(*lines.GetDocument());
  std::string formatted;
  events.before = [&](int32_t page) {
    formatted += std::to_string(page) + " ";
  };
  CHECK(book.show(2, ana) == "a3 #10 a4 #10");
  CHECK(book.show(2, bo) == "a3 #20 a4 #20");
  book.report.document().DiscardFormattedPages({});
  CHECK(book.show(2, ana) == "a3 #10 a4 #10");
  // Each of the two views has formatted its pages 1 and 2 once. The third request, after the pages
  // of the main report were discarded, added nothing.
  CHECK(formatted == "1 2 1 2 ");

  // The subreport's own job prints it without a main report around it, so nothing has added to the
  // variable and it stays 0.
  PrintExportJob* own = nullptr;
  must(lines.GetDocument()->GetPrintExportJob(own));
  Variant bytes;
  REQUIRE(own->RenderEPF({}, "", 1, &bytes, kCaller) == S_OK);
  CHECK(wordsOfStream(bytes) == "a1 #0 a2 #0");
}

TEST_CASE("A subreport that is shown goes on with its date while another one is printed on the next day") {
  Viewed<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 5}});
  RDReportDefinition& lines = *book.subreport->GetSubreportDefinition();
  RDReportDefinition& others = *book.addSubreport().GetSubreportDefinition();
  // Both subreports lose their link, so they can be printed by their own jobs without a record of
  // the main report.
  for (RDReportDefinition* each : {&lines, &others})
    must(each->SetSelectionFormula(*each->GetRecordSelectionFormula(), "", FLSyntax::Vantrel));
  book.Customers::show(
      *lines.GetSection(AreaKind::Detail),
      Customers::addFormula(lines, "Day", "whileprintingrecords; '#' + ToText (CurrentDate - PrintDate, 0)"));
  const TestFolder folder;
  choosePdf(book.report.definition(), folder / "others.pdf");
  book.setUp(2);
  lines.SetPageMargins(book.report.definition().GetOwnPageMargins());
  PrintExportJob *own = nullptr, *other = nullptr;
  must(lines.GetDocument()->GetPrintExportJob(own));
  must(others.GetDocument()->GetPrintExportJob(other));

  FormatEvents events(*lines.GetDocument());
  // Starts as a failure, so the test also notices if the event for page 2 does not come.
  HRESULT status = E_FAIL;
  events.before = [&](int32_t page) {
    if (page != 2) return;
    // In TZ strings the sign is reversed: EAST-24 is 24 hours ahead of UTC, which moves the local
    // date one day on. tzset makes the C library take the change. Both are undone before
    // formatting goes on.
    setenv("TZ", "EAST-24", 1);  // It is the next day.
    tzset();
    const Variant missing;
    status = other->PrintOut(Variant(false), missing, missing, missing, missing, kCaller);
    setenv("TZ", "UTC", 1);
    tzset();
  };
  Variant bytes;
  const HRESULT shown = own->RenderEPF({}, "", 2, &bytes, kCaller);
  CAPTURE(takeErrorInfo().description);
  REQUIRE(shown == S_OK);
  CHECK(status == S_OK);
  // The subreport shows how far its current date is from its print date. A 1 on page 2 would mean
  // that the other printing had changed the day in the middle of the run.
  CHECK(wordsOfStream(bytes) == "a3 #0 a4 #0");
}

TEST_CASE(
    "A subreport's own pages go on with their date after an export, and new ones have the present date") {
  const TestFolder folder;
  Viewed<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 2}});
  RDReportDefinition& lines = *book.subreport->GetSubreportDefinition();
  must(lines.SetSelectionFormula(*lines.GetRecordSelectionFormula(), "", FLSyntax::Vantrel));
  book.Customers::show(
      *lines.GetSection(AreaKind::Detail),
      Customers::addFormula(lines, "Day", "if Year (CurrentDate) = 2000 then 'then' else 'now'"));
  choosePdf(book.report.definition(), folder / "book.pdf");
  book.setUp(9);
  PrintExportJob* own = nullptr;
  must(lines.GetDocument()->GetPrintExportJob(own));
  const auto show = [&](const std::string& selection) {
    Variant bytes;
    REQUIRE(own->RenderEPF({}, selection, 1, &bytes, kCaller) == S_OK);
    return wordsOfStream(bytes);
  };
  const Variant none;
  const struct {
    bool discards;
    const char *selection, *shown;
  } cases[] = {
      {false, "", "a1 then a2 then"}, {true, "", "a1 now a2 now"}, {false, "{O.Item} = 'a2'", "a2 now"}};
  for (auto& c : cases) {
    CAPTURE(std::string(c.shown));
    CHECK(show("") == "a1 now a2 now");
    book.report.document().SetPrintDate(2451545, /*fixed=*/false);  // as if they had been shown that day
    CHECK(book.job->PrintOut(Variant(false), none, none, none, none, kCaller) == S_OK);
    if (c.discards) lines.GetDocument()->DiscardFormattedPages({.alsoStates = true, .recursive = true});
    CHECK(show(c.selection) == c.shown);
    // Gives the next case a fresh start, which its first check relies on.
    book.report.document().ResetFormatters(true);
  }
}

TEST_CASE("A refused group that is opened has its name, also if it is formed on numbers") {
  Viewed<Book> book(std::vector<std::string>{"a1", "a2", "a3"});
  RDReportDefinition& report = book.report.definition();
  RDGroupOptions options(&book.report.field("T.Amount"), 0, vrAscendingOrder);
  // The groups are formed on a number, but their names come from a formula, so the name cannot be
  // derived from the group's value alone.
  options.SetGroupNameFormula(&book.report.addFormula("Name", "'No' + ToText({T.Amount}, 0)"));
  options.groupNameSource = RDGroupOptions::kNameFromFormula;
  book.group->SetGroupCondition(options);
  RDGroupNameFieldDefinition* name = nullptr;
  must(book.report.fields().GetGroupNameField(GroupOwner::Report, 0, name));
  // Replaces what the heading showed by the group's name. With details and footer suppressed, the
  // page consists of the names alone.
  book.header().RemoveObject(*book.header().GetObjects()[0]);
  book.Book::show(book.header(), *name);
  Book::options(book.footer()).suppress = Book::options(book.details()).suppress = true;
  // The group selection refuses the second group, so the report shows No1 and No3. The path {1}
  // still counts the refused group and opens No2.
  must(report.SetSelectionFormula(*report.GetGroupSelectionFormula(), "{T.Amount} <> 2", FLSyntax::Vantrel));
  book.setUp(20);
  CHECK(book.show(1) == "No1 No3");
  CHECK(book.show(1, {.groupPath = {1, {1}}}) == "No2");
}

TEST_CASE("A viewer that cancels gets the last page that was finished") {
  const struct {
    int32_t cancelAt;
    uint32_t wanted, reached;
  } cases[] = {{1, 10, 1}, {2, 10, 1}, {3, 10, 2}, {3, 2, 2}};
  for (auto& c : cases) {
    CAPTURE(c.cancelAt);
    Viewed<Book> book;
    book.setUp(5);
    FormatEvents events(book.report.document());
    bool cancelled = false;
    events.before = [&](int32_t page) {
      // The exchange lets just the first arrival at this page cancel, so that formatting it again
      // can succeed.
      if (page == c.cancelAt && !std::exchange(cancelled, true)) book.job->CancelPrinting();
    };
    uint32_t page = c.wanted;
    CHECK(book.job->GetPage({}, page, kCaller) == S_OK);
    CHECK(page == c.reached);
    book.checkReady(page ? vrPrintingCompleted : vrPrintingCancelled);

    cancelled = false;
    CHECK(book.job->GetLastPageNumber({}, "", page, kCaller) == S_OK);
    // The flag was reset above, so it tells whether the count itself met the cancel. A page
    // already finished is not begun again, and then the count succeeds with 3.
    CHECK(page == (cancelled ? 0 : 3));  // No other page is taken for the last one.
    events.before = {};
    CHECK(book.show(3) == "/B C c1 /C");
  }
}

TEST_CASE("After a search was cancelled, the next one finds what is there") {
  Viewed<Book> book;
  book.setUp(5);
  FormatEvents events(book.report.document());
  // c1 stands on page 3, so the search has to pass page 2 and is stopped there. The second search
  // starts from the page number that the first one left.
  events.before = [&](int32_t page) {
    if (page == 2) book.job->CancelPrinting();
  };
  uint32_t page = 1;
  CHECK(book.job->SearchByFormula({}, "", "{T.Item} = 'c1'", page, vrForward, kCaller) != S_OK);
  book.checkReady(vrPrintingCancelled);
  events.before = {};
  CHECK(book.job->SearchByFormula({}, "", "{T.Item} = 'c1'", page, vrForward, kCaller) == S_OK);
  CHECK(page == 3);
}

TEST_CASE("Pages with subreports are whole after a cancel") {
  const char* const pages[] = {"Ana a1 a2 a3 a4 a5", "a6 a7 Bo b1 b2 b3", "Cy c1 c2 c3 c4 c5"};
  for (int32_t cancelAt : {1, 2, 3}) {
    CAPTURE(cancelAt);
    Viewed<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 7}, {"Bo", 3}, {"Cy", 5}});
    book.setUp(5);
    FormatEvents events(book.report.document());
    bool cancelled = false;
    events.before = [&](int32_t page) {
      if (page == cancelAt && !std::exchange(cancelled, true)) book.job->CancelPrinting();
    };
    // Page 10 does not exist, so without a cancel the last page would come. Cancelled at page 3 it
    // is page 2, at index 1; cancelled at page 1 or 2 it is page 1.
    CHECK(book.show(10) == pages[std::max(cancelAt - 2, 0)]);
    // Going backwards, page 3 has to be made beyond the point of the cancel before the earlier
    // pages are looked at.
    for (uint32_t page : {3, 2, 1}) CHECK(book.show(page) == pages[page - 1]);
  }
}

TEST_CASE("After a print was cancelled while its pages were counted, all pages are counted anew") {
  const TestFolder folder;
  std::vector<std::string> whole;
  // No page has the number 0, so the first round runs without a cancel and supplies the pages with
  // which the others are compared.
  for (int32_t cancelAt : {0, 1, 2, 3}) {
    CAPTURE(cancelAt);
    Viewed<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 7}, {"Bo", 3}, {"Cy", 1}});
    RDReportDefinition& report = book.report.definition();
    choosePdf(report, folder / "book.pdf");
    RDSection& cover = *report.GetSection(AreaKind::Report);
    book.addSubreport(cover);
    cover.SetHeight(Customers::kLine);
    cover.GetDesignOptions().edit().newPageAfter = true;
    // The footer needs the total, so the pages have to be counted before they can be printed, and
    // the cancel falls into that count.
    book.Customers::show(*report.GetSection(AreaKind::Page, 0, 0, /*header=*/false),
                         Customers::addFormula(report, "Pages", "'of ' + ToText(TotalPageCount, 0)"));
    book.setUp(5);
    FormatEvents events(book.report.document());
    bool cancelled = false;
    events.before = [&](int32_t page) {
      if (page == cancelAt && !std::exchange(cancelled, true)) book.job->CancelPrinting();
    };
    const Variant none;
    // The status is not checked, as a cancelled run may report it in its own way; the state of the
    // job is checked next.
    static_cast<void>(book.job->PrintOut(Variant(false), none, none, none, none, kCaller));
    CHECK(book.job->GetState() == (cancelAt ? vrPrintingCancelled : vrPrintingCompleted));
    std::vector<std::string> shown;
    for (uint32_t page : {1, 2, 3, 4, 5}) shown.push_back(book.show(page));
    if (!cancelAt) whole = shown;
    CHECK(shown == whole);
    CHECK(shown[0] == "a1 a2 a3 a4");
  }
}

TEST_CASE("While a viewer waits for a page, others are refused") {
  Viewed<Book> book;
  book.setUp(5);
  FormatEvents events(book.report.document());
  int refused = 0;
  // The calls come from within the event for a page, while the job is formatting. They have to be
  // refused at once, before they change the selection, the pages or the records.
  events.before = [&](int32_t) {
    uint32_t page = 1;
    int32_t rows = 1;
    int16_t missing = 0;
    std::string text;
    Variant bytes;
    ViewContext drilled;
    const Variant none = Variant::missing();
    const HRESULT all[] = {
        book.job->GetPage({}, page, kCaller),
        book.job->GetLastPageNumber({}, "{T.Amount} > 7", page, kCaller),
        book.job->IsMissingTotalPageCount({}, 1, missing, kCaller),
        book.job->GetPageNumberForGroup({}, "", pathOf({0}), page, kCaller),
        book.job->SearchForText({}, "", "a", vrForward, page, kCaller),
        book.job->SearchByFormula({}, "", "true", page, vrForward, kCaller),
        book.job->DrillOnGraph({}, "", 1, 1, 1, drilled, kCaller),
        book.job->RenderEPF({}, "", 1, &bytes, kCaller),
        book.job->RenderPageToFile({}, 1, text, kCaller),
        book.job->RenderTotallerETF({}, "", {.root = none, .mostGroups = none}, &bytes, kCaller),
        book.job->RenderTotallerHTML(nullptr, {.root = none, .mostGroups = none}, text, kCaller),
        book.job->Output({}, kCaller),
        book.job->ReadRecords(kCaller, true),
        book.job->GetNextRows(1, rows, &bytes, {}, kCaller),
        book.job->GetSQLQueryString(kCaller, text),
    };
    for (HRESULT status : all) CHECK(status == E_ACCESSDENIED);
    // Returns no status. Whether it was ignored shows in the page below, which must come out
    // whole.
    book.job->DiscardSavedData();
    ++refused;
  };
  CHECK(book.show(3) == "/B C c1 /C");
  // The event came once for each of the pages 1 to 3, so the calls were refused during each of
  // them.
  CHECK(refused == 3);
  book.checkReady(vrPrintingCompleted);
}

TEST_CASE("The group tree comes as a stream") {
  Viewed<Book> book;
  book.report.addGroup(book.report.field("T.Item"));
  book.setUp(5);
  const Variant none = Variant::missing();
  Variant whole, second, outermost;
  CHECK(book.job->RenderTotallerETF({}, "", {.root = none, .mostGroups = none}, &whole, kCaller) == S_OK);
  // Children are counted from 1, so a start at 3 leaves out A and B.
  CHECK(book.job->RenderTotallerETF({}, "", {.root = none, .firstChild = 3, .mostGroups = none}, &second,
                                    kCaller) == S_OK);
  for (const char* name : {"A", "B", "C"}) {
    // The names end with a zero byte in the stream. Including it keeps a chance letter among the
    // other bytes from counting as a name.
    const std::string stored = std::string(name) + '\0';
    CHECK(bytesOf(whole).find(stored) != std::string::npos);
    CHECK((bytesOf(second).find(stored) != std::string::npos) == (*name == 'C'));
  }
  CHECK(book.job->RenderTotallerETF({}, "", {.root = none, .levels = 1, .mostGroups = none}, &outermost,
                                    kCaller) == S_OK);
  CHECK(bytesOf(whole).find("b2") != std::string::npos);
  CHECK(bytesOf(outermost).find("b2") == std::string::npos);
  // The root is wanted as something other than a plain number, or as a missing argument, which
  // stands for the whole tree.
  CHECK(book.job->RenderTotallerETF({}, "", {.root = Variant(1), .mostGroups = none}, &whole, kCaller) ==
        DISP_E_TYPEMISMATCH);
}

TEST_CASE("A file becomes an array of bytes, and goes") {
  TestFolder folder;
  const std::string path = folder / "page";
  // The length is given so that the zero byte and what follows it are part of the file.
  writeFile(path, std::string("a\0b", 3));
  Variant bytes;
  // A type that is not supported leaves the file alone; after the successful call below it is
  // gone.
  CHECK(PrintExportJob::LoadFileIntoVariant(path, &bytes, VT_BSTR) == E_NOTIMPL);
  CHECK(std::filesystem::exists(path));
  CHECK(PrintExportJob::LoadFileIntoVariant(path, &bytes, VT_ARRAY | VT_UI1) == S_OK);
  CHECK(bytesOf(bytes) == std::string("a\0b", 3));
  CHECK_FALSE(std::filesystem::exists(path));
}

// The report shows no ids, so its file has none.
TEST_CASE("A viewer of a saved report selects and searches by a column that the file lacks") {
  for (const bool hasDatabase : {true, false}) {
    CAPTURE(hasDatabase);
    KeptReport report(4);
    // Making the pages reads the records, so the file saved next has records to keep.
    report.pages();
    KeptReport opened(report.save());
    // From here the database cannot be reached, and whatever the file lacks cannot be fetched.
    if (!hasDatabase) opened.database().server().openAnswer = DriverCode::ServerNotOpened;
    PrintExportJob* job = nullptr;
    must(opened.document().GetPrintExportJob(job));
    job->displayProgress = false;
    const auto show = [&](const std::string& selection) {
      Variant bytes;
      return job->RenderEPF({}, selection, 1, &bytes, kCaller) == S_OK ? wordsOfStream(bytes) : "failed";
    };
    const auto search = [&] {
      uint32_t page = 1;
      return job->SearchByFormula({}, "", "{O.Id} = 2", page, vrForward, kCaller) == S_OK ? page : 0;
    };
    const std::string all = "s 2.00 r 3.00 q 4.00 p 5.00";
    // The record with id 2 is on page 1, so the result equals true if the database answers, and 0,
    // or false, if not.
    CHECK(search() == hasDatabase);  // before any page is there
    CHECK(show("") == all);
    CHECK(show("{O.Id} = 2") == (hasDatabase ? "r 3.00" : "failed"));
    CHECK(show("") == all);  // What a selection left out comes back without it.
    CHECK(search() == hasDatabase);
    CHECK(show("") == all);
    CHECK(show("{O.Id} = 3") == (hasDatabase ? "q 4.00" : "failed"));
  }
}

TEST_CASE("Records stay until those for another value of a parameter have been read") {
  constexpr const char* kDriverFailure = "Error detected by database DLL.";
  KeptReport made(4);
  made.show(made.details(), made.addParameter("Rate", FieldType::Number));
  // The current value is set through the client interface; the parameter is number 1 in a
  // collection that counts from 1.
  const auto give = [](const client::Report& report, double rate) {
    report.ParameterFields()[1].SetCurrentValue(rate);
  };
  const auto show = [](KeptReport& report) {
    PrintExportJob* job = nullptr;
    must(report.document().GetPrintExportJob(job));
    Variant bytes;
    return job->RenderEPF({}, "", 1, &bytes, kCaller) == S_OK ? wordsOfStream(bytes) : "failed";
  };
  give(handleOf<client::Report>(made.document()), 1);
  const std::string first = show(made);
  KeptReport opened(made.save());
  const auto client = handleOf<client::Report>(opened.document());
  CHECK(show(opened) == first);

  // The opened report has the records for the value 1 and cannot read others. With 2 it has to
  // fail, and returning to 1 must still find the old records.
  opened.database().server().openAnswer = DriverCode::ServerNotOpened;
  give(client, 2);
  CHECK(show(opened) == "failed");
  give(client, 1);
  CHECK(show(opened) == first);
  give(client, 2);
  // Saving with the value 2 makes the report try the database, and the script answers the message
  // about its failure.
  DialogScript::answer(kDriverFailure, IDOK);
  const std::string path = opened.folder / "while away.rpt";
  must(opened.document().SaveToFile(path, false));
  static_cast<void>(DialogScript::failures());
  give(client, 1);
  CHECK(show(opened) == first);
  // The file was written while the value was 2, but its records are still those for 1. Once that
  // value is given they can be shown without a database.
  KeptReport saved(path);
  saved.database().server().openAnswer = DriverCode::ServerNotOpened;
  const auto clientOfSaved = handleOf<client::Report>(saved.document());
  give(clientOfSaved, 1);
  CHECK(show(saved) == first);
}

TEST_CASE("A formula that fails for a former value of a parameter leaves the next run alone") {
  KeptReport report(1);
  report.addParameter("Rate", FieldType::Number);
  report.show(report.details(), report.addFormula("Share", "{?Rate}"));
  const auto client = handleOf<client::Report>(report.document());
  const auto show = [&](double rate) {
    client.ParameterFields()[1].SetCurrentValue(rate);
    PrintExportJob* job = nullptr;
    must(report.document().GetPrintExportJob(job));
    Variant bytes;
    return job->RenderEPF({}, "", 1, &bytes, kCaller) == S_OK ? wordsOfStream(bytes) : "failed";
  };
  CHECK(show(0) == "s 2.00 0.00");
  // The formula now fails for 0, the value of the run before. The run with 4 must not be spoilt by
  // evaluating it with that former value: 10 / 4 is 2.50.
  report.setFormula("@Share", "10 / {?Rate}");
  CHECK(show(4) == "s 2.00 2.50");
  CHECK(show(0) == "failed");
  // The same after a run that really failed: the value 0 is still the former one, and 10 / 5 gives
  // 2.00.
  CHECK(show(5) == "s 2.00 2.00");
}

TEST_CASE("A selection whose records cannot be read leaves a viewer the former one with its records") {
  for (const bool isGrouped : {false, true}) {
    CAPTURE(isGrouped);
    KeptReport report(4);
    if (isGrouped) report.addGroup(report.field("O.Amount"));
    PrintExportJob* job = nullptr;
    must(report.document().GetPrintExportJob(job));
    const auto show = [&](const std::string& selection) {
      Variant bytes;
      return job->RenderEPF({}, selection, 1, &bytes, kCaller) == S_OK ? wordsOfStream(bytes) : "failed";
    };
    CHECK(show("{O.Amount} > 3") == "q 4.00 p 5.00");
    report.database().server().openAnswer = DriverCode::ServerNotOpened;
    // The first selection wants a record that was not read, the second a column that the report
    // does not use. Both need the database.
    for (const char* other : {"{O.Amount} > 2", "{O.Id} = 2"}) {
      CHECK(show(other) == "failed");
      // The selection text goes back together with the records; otherwise the page below would be
      // asked of the wrong formula.
      CHECK(report.definition().GetRecordSelectionFormula()->GetFormulaText() == "{O.Amount} > 3");
    }
    CHECK(show("{O.Amount} > 3") == "q 4.00 p 5.00");
  }
}

TEST_CASE("A viewer's selection without the report's parameter leaves the saved records and their value") {
  const auto show = [](KeptReport& report, const std::string& selection) -> std::string {
    PrintExportJob* job = nullptr;
    must(report.document().GetPrintExportJob(job));
    Variant bytes;
    return job->RenderEPF({}, selection, 1, &bytes, kCaller) == S_OK ? wordsOfStream(bytes) : "failed";
  };
  KeptReport made(4);
  made.addParameter("Least", FieldType::Number);
  const auto client = handleOf<client::Report>(made.document());
  // With 2.5 as the least amount, the record s with 2.00 is not read and so is not in the saved
  // file.
  client.setRecordSelectionFormula("{O.Amount} > {?Least}");
  client.ParameterFields()[1].SetCurrentValue(2.5);
  const std::string all = "r 3.00 q 4.00 p 5.00";
  CHECK(show(made, "") == all);
  KeptReport opened(made.save());
  opened.database().server().openAnswer = DriverCode::ServerNotOpened;
  CHECK(show(opened, "") == all);
  // The selection does not mention the parameter, but it works on the saved records: s, with 2.00,
  // would also be below 5 and still does not appear, as it was not saved.
  CHECK(show(opened, "{O.Amount} < 5") == "r 3.00 q 4.00");
  CHECK(show(opened, "") == all);
  // Naming the parameter again shows that its value 2.5 has outlived the selections without it.
  CHECK(show(opened, "{O.Amount} > {?Least}") == all);
}
