/*
 * Asks a PageSource for pages, groups, texts and prints, as a viewer of a report would, and
 * compares the answers with small reports whose content is known. A book or a SQLite table is set
 * up first, then a PageSource is made over the report, and pages are fetched by view and number.
 * An empty view name stands for the main report; GetViewAt gives the name of a further view, of a
 * group or a subreport, which goes back into GetPage. Some tests build a page by hand instead, so
 * that places and links can be checked with plain numbers.
 */
#include "client/viewer/page_source.h"

#include "client/Application.h"
#include "client/DatabaseTables.h"
#include "client/FieldObject.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/ParameterValue.h"
#include "client/ParameterValueInfo.h"
#include "client/ParameterValueInfos.h"
#include "client/ParameterValues.h"
#include "client/viewer/found_text.h"
#include "dialogs/print.h"
#include "framework/document/summary_info.h"
#include "orders/report_parts.h"
#include "output/formatting/objects/sheet.h"
#include "output/formatting/subreport/customers.h"
#include "output/print/pdf_pages.h"
#include "output/print/viewed.h"
#include "platform/window/script.h"
#include "support/handles.h"
#include "support/sample_database.h"
#include "support/seeds.h"
#include "together/chance.h"

using namespace vr;
using client::FindOnPage;
using client::PageSource;
using client::PlaceOfGroup;
using client::ReportViewName;

namespace {

// The callers pass on the pointer of the returned temporary, so the reference taken here lasts
// until the PageSource has been constructed and no longer.
ComPtr<IUnknown> unknownOf(RDReportDocument& report) {
  ComPtr<IUnknown> found;
  REQUIRE(report.ExternalQueryInterface(IUnknown::iid, found.outVoid()) == S_OK);
  return found;
}

std::string wordsOf(PageSource& source, const ReportViewName& view, int32_t page) {
  return wordsOn(source.GetPage(view, page).sections);
}

}  // namespace

TEST_CASE("Who shows a report finds its pages, groups and texts") {
  Viewed<Book> book;
  // Five lines fit on a page. The first takes A, its three records and /A, the second B and its
  // four records, and /B has to move to the third together with all of C.
  book.setUp(5);
  book.report.document().GetSummaryInfo()->SetTitle("Items");
  PageSource source(unknownOf(book.report.document()).get());
  CHECK(source.GetTitle() == "Items");
  CHECK(wordsOf(source, {}, 2) == "B b1 b2 b3 b4");
  // There is no page 9, so the last one, page 3, comes in its place.
  CHECK(wordsOf(source, {}, 9) == "/B C c1 /C");
  CHECK(source.GetLastPageNumber({}) == 3);
  CHECK(source.FindText({}, "c1", 1) == 3);
  // The search goes forward from the given page: a1 stands on page 1, so a search from page 2 ends
  // with 0, which means not found.
  CHECK(source.FindText({}, "a1", 2) == 0);

  const GroupTree tree = source.GetGroupTree({});
  REQUIRE(tree.roots.size() == 3);
  // The roots are indexes into tree.groups and not groups themselves.
  CHECK(tree.groups[tree.roots[2]].name == "C");
  CHECK(source.FindGroup({}, tree.groups[tree.roots[2]].path) == 3);
  // A path that leads to no group gives 0, whereas a view of such a group, as in the next line, is
  // a failure.
  CHECK(source.FindGroup({}, {7}) == 0);
  CHECK(failureOf([&] { source.GetPage({"7"}, 1); }) != "");
  // View 1 is the second group, counted from 0. Its pages are numbered anew, so B begins on page 1
  // here and not on page 2.
  CHECK(wordsOf(source, {"1"}, 1) == "B b1 b2 b3 b4");
}

// Each page begins with its first record's number. Those of the second table are above 1000.
TEST_CASE("Once a half-read report begins to read anew, all its pages show what it reads now") {
  // Makes 400 records with the numbers first + 1 to first + 400, thus 1 to 400 for 0 and 1001 to
  // 1400 for 1000. Only the last record has the given price; the text 'a' there makes the reading
  // fail at the very end.
  const auto tableOf = [](int first, const char* lastPrice) {
    return "DROP TABLE IF EXISTS goods; CREATE TABLE goods(id int, price int);"
           "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 400)"
           "INSERT INTO goods SELECT i + " +
           std::to_string(first) + ", iif(i = 400, " + lastPrice + ", 7) FROM n";
  };
  for (const bool fails : {false, true}) {
    // In this journal mode a writer does not have to wait for readers, so the table can be changed
    // while the report may still hold its query.
    const SampleDatabase shop(BackEnd::Sqlite,
                              "PRAGMA journal_mode = WAL;" + tableOf(0, fails ? "'a'" : "7"));
    const client::Report report = newReport(client::Application::create(), "Goods");
    report.setDisplayProgressDialog(false);
    report.setMorePrintEngineErrorMessages(false);
    report.Database().Tables().Add("goods", {}, {}, {}, "XQSODBC.DLL", shop.server());
    const client::Section details = band(report, "D", kLine);
    details.AddFieldObject("{goods.id}", 0, 0).setThousandsSeparators(false);
    details.AddFieldObject("{goods.price}", 3000, 0);
    PageSource source(report.get());
    const auto firstOf = [&](int32_t page) {
      // std::stoi stops at the first character that is no digit, so of all the words on the page
      // only the first record's number is left.
      return std::stoi(wordsOf(source, {}, page));
    };
    CHECK(firstOf(1) == 1);
    CHECK(firstOf(2) < 1000);
    // The first reading comes to its end in one of two ways: by the price that is no number, or by
    // the call below.
    if (fails)
      CHECK(failureOf([&] { source.GetPage({}, 7); }) != "");
    else
      report.SQLQueryString();  // which ends the query
    shop.execute("DROP TABLE goods");
    CHECK(firstOf(1) == 1);
    // Page 7 needs records that have not been read, and the table is gone. Page 1 has been made
    // already and can still be shown.
    CHECK(failureOf([&] { source.GetPage({}, 7); }) != "");
    CHECK(firstOf(1) == 1);  // The pages before stay until others can be read.
    shop.execute(tableOf(1000, "7"));
    // A late page is asked for first, so that it begins the new reading. Pages 1 and 2 must then
    // come from the new table as well; old ones beside new ones would make a report that never
    // existed.
    CHECK(firstOf(7) > 1000);
    CHECK(firstOf(1) == 1001);
    CHECK(firstOf(2) > 1000);
    CHECK(firstOf(7) > 1000);
  }
}

TEST_CASE("A page comes although the report has refused a request that was made within its events") {
  const SampleDatabase shop(BackEnd::Sqlite, "CREATE TABLE t(id int); INSERT INTO t VALUES (1), (2), (3)");
  const client::Report report = newReport(client::Application::create(), "Busy");
  report.setDisplayProgressDialog(false);
  report.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL", shop.server());
  const client::Section details = band(report, "D", kLine);
  details.AddFieldObject("{t.id}", 0, 0);
  PageSource source(report.get());
  std::string refusals;
  // The event comes while the page is being made, so this request reaches the report in the middle
  // of its work. It is refused once for each of the three records, and the page still has to come
  // out whole.
  const client::Listening listening = details.onFormat(
      [&](const client::Object&) { refusals += failureOf([&] { source.GetLastPageNumber({}); }) + " "; });
  CHECK(wordsOf(source, {}, 1) == "1 2 3");
  CHECK(refusals == "E_ACCESSDENIED E_ACCESSDENIED E_ACCESSDENIED ");
}

TEST_CASE("Each viewer of a report prints with its own values for the parameters") {
  const SampleDatabase shop(BackEnd::Sqlite, "CREATE TABLE t(id int); INSERT INTO t VALUES (1), (2), (3)");
  const TestFolder folder;
  const client::Report report = client::Application::create().NewReport();
  report.setDisplayProgressDialog(false);
  report.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL", shop.server());
  // The report's own value is 3, which neither viewer is given, so a 3 on paper would show that a
  // viewer's values had been passed over.
  report.ParameterFields().Add("Id", vrNumberField).SetCurrentValue(3);
  report.setRecordSelectionFormula("{t.id} = {?Id}");
  report.Sections()["D"].AddFieldObject("{t.id}", 0, 0);
  report.SelectPrinter("PDF", "PDF", folder / "printed.pdf");
  // The values are nested: a value goes into a list, the list into an info that carries the
  // parameter's name, and the info into the collection that a PageSource takes.
  const auto givenFor = [](int32_t id) {
    const auto value = client::ParameterValue::create();
    value.setStartValue(id);
    const auto values = client::ParameterValues::create();
    values.Add(value);
    const auto info = client::ParameterValueInfo::create();
    info.setParameterName("Id");
    info.setParameterValues(values);
    const auto infos = client::ParameterValueInfos::create();
    infos.Add(info);
    return infos;
  };
  PageSource first(report.get(), givenFor(1)), second(report.get(), givenFor(2));
  // The first viewer prints again after the second, which shows that the second one's value has
  // not stayed behind in the report.
  for (const auto& [viewer, id] : {std::pair(&first, "1"), {&second, "2"}, {&first, "1"}}) {
    CAPTURE(id);
    // The answer to the dialog is queued before Print, since the dialog opens within that call and
    // would otherwise wait for somebody to press a button.
    DialogScript(printDialog::kTemplate).press(IDOK).queue();
    viewer->Print({}, {});
    CHECK(DialogScript::failures() == "");
    CHECK(linesOfPdf(folder / "printed.pdf") == std::vector<std::vector<std::string>>{{id}});
    // Whoever has just printed, the second viewer's page keeps to its own value.
    CHECK(wordsOf(second, {}, 1) == "2");
  }
}

TEST_CASE("A page tells where a group and a text stand") {
  Viewed<Book> book;
  book.setUp(9);
  PageSource source(unknownOf(book.report.document()).get());
  const PageContent first = source.GetPage({}, 1);
  const auto group = PlaceOfGroup(first, {1});
  REQUIRE(group);
  // A, its three records and /A take five lines of 240 each, so B begins at 1200.
  CHECK(group->top == 5 * 240);
  // Nine lines fit on the page: five of A, then B with b1, b2 and b3. C comes later and has no
  // place here.
  CHECK(!PlaceOfGroup(first, {2}));

  // The search pays no heed to letter case: B2 finds b2, and a finds A as well.
  const std::vector<client::TextPlace> texts = FindOnPage(first, "B2"), all = FindOnPage(first, "a");
  REQUIRE(texts.size() == 1);
  // A text place is a list of rectangles; words on one line need just one.
  REQUIRE(texts[0].size() == 1);
  // b2 is the third line of its group, so it must lie between 480 and 720 below the group's top. A
  // rectangle that equals its own intersection with that band lies wholly within it.
  CHECK(texts[0][0].intersected({0, group->top + 2 * 240, 10000, group->top + 3 * 240}) == texts[0][0]);
  REQUIRE(all.size() == 5);  // A a1 a2 a3 /A
  CHECK(std::ranges::is_sorted(all, {}, [](const client::TextPlace& place) { return place[0].top; }));
  CHECK(all[4][0].left > all[0][0].left);  // behind the "/"
  CHECK(FindOnPage(first, "c1").empty());
  // An empty text is found nowhere, although it could be said to stand everywhere.
  CHECK(FindOnPage(first, "").empty());
}

TEST_CASE("Words are found as one reads them, in spread lines and from right to left") {
  // Each row has one way in which the text on paper departs from the plain string: gaps widened by
  // justifying or by spacing, a break between lines, or Hebrew words, which run from right to left
  // while the 12 among them runs from left to right. The sought words are in reading order
  // throughout.
  const struct {
    const char *text, *sought;
    VRAlignment alignment = vrLeftAlign;
    int32_t spacing = 0;
  } kTexts[] = {
      {"a quick fox and a lazy dog", "quick fox", vrJustified},
      {"a quick fox and a lazy dog", "fox and a", vrJustified},  // over two lines
      {"write to anna.lindqvist@mail.example.com", "lindqvist@mail.example"},  // wider than its box
      {"one \u05d0\u05d1 \u05d2\u05d3 two", "\u05d0\u05d1 \u05d2\u05d3 two"},
      {"\u05d0\u05d1 12 \u05d2\u05d3 two", "\u05d0\u05d1 12 \u05d2\u05d3", vrRightAlign},
      {"\u05d0\u05d1 \u05d2\u05d3", "\u05d1 \u05d2", vrLeftAlign, 200},
  };
  for (const auto& row : kTexts) {
    CAPTURE(std::string(row.text));
    Viewed<Book> book({"a1"});
    RDFieldObject& field = book.Book::show(book.details(), "'" + std::string(row.text) + "'");
    // The box is one line high and too narrow for the longer texts, so it has to grow, and a match
    // may then go over two lines.
    field.SetSize({2400, Book::kLine});
    Sheet::editFormat(field, [&](auto& format) {
      format.horAlignment = row.alignment;
      format.canGrow = true;
    });
    Sheet::editFieldFormat(
        field, [&](RDFieldFormat& format) { format.string.edit().characterSpacing = row.spacing; });
    book.setUp(9);
    PageSource source(unknownOf(book.report.document()).get());
    // Words that are spread over two lines still count as one match.
    CHECK(FindOnPage(source.GetPage({}, 1), row.sought).size() == 1);
  }
}

TEST_CASE("Words are found and marked where a tab or a break stands between them") {
  // All of these must be found as "one two" with a plain space, whatever stands between the words.
  // In the first HTML text the second word is also half bold, so a match has to run on across a
  // change of font.
  const std::pair<const char*, VRTextFormat> kTexts[] = {
      {"one\ttwo", vrStandardText},         {"one\r\ntwo", vrStandardText},
      {"one \n\ntwo", vrStandardText},      {"<p>one</p><p>t<b>wo</b></p>", vrHTMLText},
      {"one<br>two", vrHTMLText},           {"{\\rtf1 one\\tab two}", vrRTFText},
      {"{\\rtf1 one\\par two}", vrRTFText},
  };
  for (const auto& [text, format] : kTexts)
    for (const bool isField : {true, false}) {
      CAPTURE(std::string(text));
      CAPTURE(isField);
      // The text is tried once as the value of a field and once within a text object; in the
      // second case the notes stay empty, so that it is not found twice.
      Viewed<Book> book({"a1", "a2"}, isField ? text : "");
      RDFieldObject& notes = book.showNotes(book.details(), true);
      Sheet::editFieldFormat(notes, [&](RDFieldFormat& of) { of.string.edit().textFormat = format; });
      if (!isField) {
        const FontRef font = book.report.definition().GetFontManager()->GetFont({.face = "Courier New"});
        auto& object = static_cast<RDTextObject&>(book.footer().AddObject(
            RDTextObject::CreateWithText(&book.footer(), format == vrStandardText ? text : "", font)));
        object.SetPosition({Book::kWidth, 0});
        object.SetSize({Book::kWidth, Book::kLine});
        // HTML and RTF come in by import, which is why the object was created empty for them;
        // plain text was already given when it was created.
        if (format != vrStandardText) must(object.ImportText(text, format));
        // The object is one line high, and a text with a break needs more than that.
        Sheet::editFormat(object, [](auto& of) { of.canGrow = true; });
      }
      book.setUp(20);
      PageSource source(unknownOf(book.report.document()).get());
      CHECK(source.FindText({}, "one two", 1) == 1);
      CHECK(FindOnPage(source.GetPage({}, 1), "one two").size() == 1);
    }
}

TEST_CASE("A double click opens a group, but not the one that is shown") {
  Viewed<Book> book;
  book.setUp(5);
  PageSource source(unknownOf(book.report.document()).get());
  const PageContent second = source.GetPage({}, 2);
  // The second page begins with the header of B, so a point 100 from the top lies within that
  // line.
  const auto group = source.GetViewAt({}, second, {100, 100});
  REQUIRE(group);
  CHECK(group->title == "B");
  CHECK(wordsOf(source, group->name, 1) == "B b1 b2 b3 b4");
  // In the view of B its header is on the page too, but opening it would lead back to the same
  // view.
  CHECK(!source.GetViewAt(group->name, source.GetPage(group->name, 1), {100, 100}));
  // The lines are 240 high, so 300 falls into the second one, which is the record b1.
  CHECK(!source.GetViewAt({}, second, {100, 300}));    // a record
  CHECK(!source.GetViewAt({}, second, {100, 50000}));  // below all
}

TEST_CASE("Where two groups' headers share a line, a double click opens the group whose name is there") {
  Viewed<Book> book;
  book.setUp(5);
  PageSource source(unknownOf(book.report.document()).get());
  const Rect line{0, 0, 900, 100};
  // Both headers cover the whole line, 0 to 900, and their names take 0 to 300 and 300 to 600. The
  // section alone cannot decide; the object under the point has to.
  PageContent page{{.sections = {{.kind = PageSection::GroupHeader,
                                  .group = 0,
                                  .rect = line,
                                  .objects = {{.rect = {0, 0, 300, 100}}}},
                                 {.kind = PageSection::GroupHeader,
                                  .group = 1,
                                  .rect = line,
                                  .objects = {{.rect = {300, 0, 600, 100}}}}}}};
  // The sections name their groups by index into this list. The path {0, 2} makes Paris a group
  // within France, which is {0}.
  page.groups = {{.path = {0}, .name = "France"}, {.path = {0, 2}, .name = "Paris"}};
  // At 650 there is no name, and the inner group opens. Where France, view 0, is shown already, a
  // click upon its name opens Paris instead.
  const struct {
    const char* view;
    int32_t x;
    const char* opens;
  } cases[] = {
      {"", 50, "France"}, {"", 350, "Paris"}, {"", 650, "Paris"}, {"0", 50, "Paris"}, {"0", 350, "Paris"}};
  for (const auto& [view, x, opens] : cases) {
    CAPTURE(view);
    CAPTURE(x);
    const auto group = source.GetViewAt({view}, page, {x, 50});
    REQUIRE(group);
    CHECK(group->title == opens);
    // What the pointer promises has to agree with what the click does.
    CHECK(PageSource::MayOpenAt({view}, page, {x, 50}));
  }
}

TEST_CASE("A double click opens a subreport, wherever its records stand") {
  // On demand or not, with a title formula or without: four pairs, so that neither setting hides a
  // fault of the other.
  for (const auto& [onDemand, withTitle] :
       {std::pair(false, false), {true, false}, {false, true}, {true, true}}) {
    CAPTURE(onDemand);
    CAPTURE(withTitle);
    Viewed<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 1}, {"Bo", 2}});
    book.subreport->SetOnDemand(onDemand);
    if (withTitle) {
      auto& title = Customers::addFormula(book.report.definition(), "Title", "'Of ' + {C.Name}");
      book.subreport->SetPreviewTabCaptionFormula(&title);
    }
    book.setUp(5);
    PageSource source(unknownOf(book.report.document()).get());
    // One line and 100 down is the line of the second customer, Bo; the first would open even if
    // records were mixed up.
    const Point place{book.subreport->GetPosition().x + 100, Customers::kLine + 100};
    const auto orders = source.GetViewAt({}, source.GetPage({}, 1), place);
    REQUIRE(orders);
    // The title is worked out for the record that was clicked: Bo and not Ana. Without a formula
    // the subreport's name serves.
    CHECK(orders->title == (withTitle ? "Of Bo" : "Orders"));
    CHECK(wordsOf(source, orders->name, 1) == "b1 b2");
    // Within the subreport's own view the same point opens nothing further.
    CHECK(!source.GetViewAt(orders->name, source.GetPage(orders->name, 1), {100, 100}));
  }
}

// It would answer otherwise whenever somebody asks it again.
TEST_CASE("A double click opens the records of the page, also where a link counts") {
  for (const bool onDemand : {false, true}) {
    CAPTURE(onDemand);
    Viewed<Customers> book(
        std::vector<std::pair<std::string, int>>{{"A", 1}, {"B", 1}, {"C", 1}, {"D", 1}, {"E", 1}});
    // The count rises with each printing of the formula. The first customer gets n = 1, thus Chr
    // (66), which is B, and the fifth gets 5 mod 5 = 0, thus A. So each customer shows the orders
    // of the next one, and the link's value cannot be told from the customer's name.
    auto& next = Customers::addFormula(book.report.definition(), "Next",
                                       "WhilePrintingRecords; NumberVar n := n + 1; Chr (65 + n mod 5)");
    // The link takes its value from the counting formula from now on, and no longer from the name.
    book.subreport->GetPromptingVarLinks()->GetLinks()[0]->SetMainReportField(&next);
    book.subreport->SetOnDemand(onDemand);
    book.setUp(9);
    PageSource source(unknownOf(book.report.document()).get());
    const PageContent page = source.GetPage({}, 1);
    CHECK(wordsOn(page.sections) ==
          (onDemand ? "A Orders B Orders C Orders D Orders E Orders" : "A b1 B c1 C d1 D e1 E a1"));
    std::string opened;
    // All the subreports are opened twice, since the count must not move the answers on when the
    // same place is asked again.
    for (int time = 0; time < 2; ++time)
      for (const PageSection& section : page.sections) {
        const auto orders =
            source.GetViewAt({}, page, section.objects.at(1).rect.topLeft() + Point{100, 100});
        REQUIRE(orders);
        opened += wordsOf(source, orders->name, 1) + ' ';
      }
    CHECK(opened == "b1 c1 d1 e1 a1 b1 c1 d1 e1 a1 ");
  }
}

// What a double click upon the second object of each section opens.
static std::string wordsBehindSecondObjects(PageSource& source, const PageContent& page) {
  std::string opened;
  for (const PageSection& section : page.sections) {
    // at() throws where a section has fewer than two objects, so this suits only pages on which
    // every section has a second one.
    const auto orders = source.GetViewAt({}, page, section.objects.at(1).rect.topLeft() + Point{100, 100});
    REQUIRE(orders);
    opened += wordsOf(source, orders->name, 1) + ' ';
  }
  return opened;
}

TEST_CASE("Where a condition shows one of two subreports, a double click opens that one") {
  for (const bool onDemand : {false, true}) {
    CAPTURE(onDemand);
    Viewed<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 1}, {"Bo", 1}});
    RDSubreportObject& other = book.addSubreport();
    // Both subreports lie in the same place, so the position alone does not tell which one is
    // meant.
    other.SetPosition(book.subreport->GetPosition());
    RDReportDefinition& lines = *other.GetSubreportDefinition();
    // The second subreport prints this word behind each order, which is how the result tells the
    // two apart.
    book.Customers::show(*lines.GetSection(AreaKind::Detail),
                         Customers::addFormula(lines, "Other", "'other'"));
    for (RDSubreportObject* object : {book.subreport, &other}) {
      object->SetOnDemand(onDemand);
      RDReportObjectFormat format = *object->GetObjectFormat();
      // The conditions exclude each other: for Ana the second subreport is suppressed, for Bo the
      // first. Hence a1 without the mark, and b1 with it.
      format.SetFormula(
          ObjectAttribute::Suppress,
          book.report.conditional(kFlagAttribute, object == &other ? "{C.Name} = 'Ana'" : "{C.Name} = 'Bo'"));
      // The format was changed in a copy, which counts for nothing until it is set.
      must(object->SetObjectFormat(format));
    }
    book.setUp(5);
    PageSource source(unknownOf(book.report.document()).get());
    const PageContent page = source.GetPage({}, 1);
    CHECK(wordsBehindSecondObjects(source, page) == "a1 b1 other ");
  }
}

TEST_CASE("Of two subreports in the same place, a double click opens the one that has records") {
  // The second round swaps the customers, so each subreport is once the one with Ana's records.
  // The order in which the two were added therefore cannot decide.
  for (const char* ofFirst : {"Ana", "Bo"}) {
    CAPTURE(ofFirst);
    Viewed<Customers> book(std::vector<std::pair<std::string, int>>{{"Ana", 1}, {"Bo", 1}});
    RDSubreportObject& other = book.addSubreport();
    other.SetPosition(book.subreport->GetPosition());
    for (RDSubreportObject* object : {book.subreport, &other}) {
      RDReportDefinition& lines = *object->GetSubreportDefinition();
      // Adds a condition on the linked name to the selection: one subreport takes orders for the
      // named customer alone, the other for everybody else. For each customer exactly one of them
      // has records and the other is empty.
      must(lines.SetSelectionFormula(*lines.GetRecordSelectionFormula(),
                                     std::string("{O.Customer} = {?Name} and {?Name} ") +
                                         (object == &other ? "<> '" : "= '") + ofFirst + "'",
                                     FLSyntax::Vantrel));
    }
    book.setUp(5);
    PageSource source(unknownOf(book.report.document()).get());
    const PageContent page = source.GetPage({}, 1);
    CHECK(wordsOn(page.sections) == "Ana a1 Bo b1");
    CHECK(wordsBehindSecondObjects(source, page) == "a1 b1 ");
  }
}

// VR_SEEDS=FIRST-LAST runs more of them.
TEST_CASE("Of subreports that overlap, a double click opens the one that is seen there") {
  forEachSeed({18, 47, 57}, [](uint32_t seed) {
    Chance chance(seed);
    std::vector<std::pair<std::string, int>> orders;
    // A customer may come out with no orders at all, which leaves that line's subreports without
    // records.
    for (const char* name : {"Ana", "Bo", "Cy"}) orders.emplace_back(name, chance.below(4));
    Viewed<Customers> book(orders);
    std::vector<RDSubreportObject*> all{book.subreport};
    while (all.size() < 4) all.push_back(&book.addSubreport());
    for (size_t i = 0; i < all.size(); ++i) {
      RDReportDefinition& lines = *all[i]->GetSubreportDefinition();
      // Prints the subreport's own number beside its orders, as all four would otherwise show the
      // same words.
      book.Customers::show(*lines.GetSection(AreaKind::Detail),
                           Customers::addFormula(lines, "Mark", "'" + std::to_string(i) + "'"));
      // Three columns and three rows of places for four subreports, in small steps, so that they
      // often cover one another in part or in full.
      all[i]->SetPosition({int32_t(chance.below(3)) * 750, int32_t(chance.below(3)) * 120});
      // About one subreport in three gets the condition, which hides it for Bo and Cy but not for
      // Ana.
      if (!chance.oneIn(3)) continue;
      RDReportObjectFormat format = *all[i]->GetObjectFormat();
      format.SetFormula(ObjectAttribute::Suppress,
                        book.report.conditional(kFlagAttribute, "{C.Name} >= 'Bo'"));
      must(all[i]->SetObjectFormat(format));
    }
    // Short pages split the subreports at ever other places.
    book.setUp(3 + int32_t(chance.below(9)));
    PageSource source(unknownOf(book.report.document()).get());
    for (int32_t number = 1, last = source.GetLastPageNumber({}); number <= last; ++number) {
      const PageContent page = source.GetPage({}, number);
      for (const PageSection& section : page.sections)
        for (const PageObject& below : section.objects) {
          const Point place = below.rect.topLeft() + Point{5, 5};
          // Works out the expected answer from the page: later objects lie above earlier ones, so
          // the last one that covers the place and has words is the one that is seen. Empty
          // subreports hide nothing.
          std::string seen;
          for (const PageObject& object : section.objects)
            if (object.rect.contains(place) && !object.subreport.empty())
              if (const std::string words = wordsOn(object.subreport[0].sections); !words.empty())
                seen = words;
          // Where no words are seen, nothing is claimed about the click.
          if (seen.empty()) continue;
          const auto opened = source.GetViewAt({}, page, place);
          REQUIRE(opened);
          std::string words;
          // The opened view has page breaks of its own, so the words of all its pages are joined
          // before the comparison.
          for (int32_t i = 1, end = source.GetLastPageNumber(opened->name); i <= end; ++i)
            words += wordsOf(source, opened->name, i) + " ";
          CAPTURE(words);
          // The page may show just a part of a subreport that is split between pages, so its words
          // have to be contained in the view and need not be all of it.
          CHECK(words.find(seen) != words.npos);
        }
    }
  });
}

TEST_CASE("The pointer tells what a double click opens") {
  using Kind = PageObject::Kind;
  // The header is the band from 0 to 100; the field, the subreport and the chart lie side by side
  // below it, each 300 wide.
  const PageContent page{
      {.sections = {{.kind = PageSection::GroupHeader, .group = 0, .rect = {0, 0, 900, 100}},
                    {.rect = {0, 100, 900, 200},
                     .objects = {{.kind = Kind::Field, .rect = {0, 100, 300, 200}},
                                 {.kind = Kind::Subreport, .rect = {300, 100, 600, 200}},
                                 {.kind = Kind::Chart, .rect = {600, 100, 900, 200}}}}}}};
  // The same page with its group listed. Without that list the header's index 0 leads to nothing,
  // and a click there opens nothing.
  PageContent grouped = page;
  grouped.groups = {{.path = {0}, .name = "France"}};
  const client::ReportViewName main, subreport{.subreport = "Orders"};
  const struct {
    const PageContent& page;
    const client::ReportViewName& shown;
    const char* opens;  // header, field, subreport, chart
    // Tells of groups in the report that this page does not list. It is enough for the chart to
    // open, 0010 becoming 0011, but not for the header.
    bool reportHasGroups = false;
  } cases[] = {{grouped, main, "1011"},
               {page, main, "0010"},
               {page, main, "0011", true},
               {grouped, subreport, "1001"}};
  for (const auto& each : cases) {
    std::string opens;
    // The first point is in the header, the others are in the field, the subreport and the chart,
    // in the order of the digits in opens.
    for (const Point place : {Point{50, 50}, {50, 150}, {350, 150}, {650, 150}})
      opens += PageSource::MayOpenAt(each.shown, each.page, place, each.reportHasGroups) ? '1' : '0';
    CHECK(opens == each.opens);
  }
}

TEST_CASE("A click follows the topmost link, also within a subreport") {
  // The inner object's place is given in the coordinates of the page and not from the corner of
  // the subreport around it.
  const PageObject inner{.rect = {200, 0, 300, 100}, .link = "http://inner"};
  const PageSheet subreport{.sections = {{.objects = {inner}}}};
  const PageSheet page{
      .sections = {
          {.objects = {{.rect = {0, 0, 100, 100}, .link = "http://below"},
                       {.rect = {50, 0, 150, 100}, .link = "http://above"},
                       {.rect = {60, 0, 70, 100}},
                       {.rect = {200, 0, 400, 100}, .link = "http://around", .subreport = {subreport}}}}}};
  // At 55 two links overlap and the later one wins. At 65 an object without a link lies on top and
  // lets the click through. At 250 the link within the subreport goes before that of the subreport
  // itself, which answers at 350, where nothing lies within it.
  const std::pair<int32_t, const char*> cases[] = {
      {10, "http://below"},  {55, "http://above"},   {65, "http://above"}, {180, ""},
      {250, "http://inner"}, {350, "http://around"},
  };
  for (const auto& [x, link] : cases) CHECK(client::LinkAt(page, {x, 50}) == link);
}
