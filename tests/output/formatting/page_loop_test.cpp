/*
 * Formats small reports and compares the words on their pages, in reading order and with "|"
 * between pages, with literal strings. Where Book gets no items of its own, eight records a1 to c1
 * have the amounts 1 to 8 in groups A, B and C, which gives the totals 6, 22, 8 and 36 and 14
 * lines with the headers and footers. The cases on Book design the report before they ask for a
 * page, since formatted pages and the states between them are kept. Several then drop these, or
 * ask for pages out of order, and expect the same words.
 */
#include <variant>

#include "formula/variables/value_set.h"
#include "framework/draw/font_manager.h"
#include "output/formatting/book.h"
#include "output/formatting/objects/lines_object.h"
#include "platform/window/window.h"
#include "report/fields/special_fields.h"
#include "report/text/editor/rich_text_editor.h"
#include "report/text/field_element.h"
#include "report/text/text_object.h"
#include "support/cross_tab.h"
#include "support/full_report.h"
#include "support/kept_report.h"

using namespace vr;

namespace {

// The footer takes one of the four lines, so the 14 lines of the body need five pages, three lines
// to each.
struct Counted : Book {
  Counted() {
    paper.cy = 4 * kLine;
    show(pageFooter(), "ToText(PageNumber, 0) + '/' + ToText(TotalPageCount, 0)");
  }
};

// One text of words and fields, beside what the section shows already.
void showText(Book& book, RDSection& in, std::vector<std::variant<const char*, RDFieldDefinition*>> parts) {
  const FontRef font =
      book.report.definition().GetFontManager()->GetFont({.face = "Courier New", .size = 200});
  // The section gets the text only when it is complete. Until then the paragraph refers to it by
  // the raw pointer, which stays good because moving the unique_ptr leaves the object where it is.
  auto text = std::make_unique<RDTextObject>(&in);
  RDParagraph& paragraph = text->AddParagraph(std::make_unique<RDParagraph>(text.get()));
  for (const auto& part : parts)
    if (const auto* field = std::get_if<RDFieldDefinition*>(&part))
      paragraph.AddElement(makeRef<RDFieldElement>(**field, font));
    else
      paragraph.AddElement(makeRef<RDTextElement>(std::get<const char*>(part), font.get(), Color{}));
  // The elements went straight into the paragraph, so the index of fields is built once they are
  // all there.
  text->RebuildFieldIndex();
  // Counts the objects before this one is added: with two in the section it begins at the third
  // column and is read after them.
  text->SetPosition({in.GetObjects().GetSize() * Book::kWidth, 0});
  text->SetSize({4 * Book::kWidth, Book::kLine});
  in.AddObject(std::move(text));
}

// The running total "Sum" of the amounts, for formulas. It lasts as long as the answer.
FieldReference runSum(Book& book) {
  RDRunningTotalFieldDefinition* total = nullptr;
  // With both conditions left at their defaults, each record is added and a new group does not
  // start the total again: after b3 it is 21, where group B alone would give 15.
  must(book.report.fields().GetRunningTotalField({&book.report.field("T.Amount")}, "Sum",
                                                 makeRef<RDRunningTotalCondition>(),
                                                 makeRef<RDRunningTotalCondition>(), total));
  FieldReference reference;
  reference.Set(total);
  return reference;
}

// Cancels from within the formatting, as soon as page 2 is done. The source must be set before the
// builder runs, because it is used without a check.
struct Cancelling : PFPageObserver {
  DSDataSourceBase* source = nullptr;
  void OnPageFormatted(uint32_t page, bool) override {
    if (page == 2) source->SetCancelled(true, CancelScope::OnlyThis);
  }
};

}  // namespace

TEST_CASE("Variables count each section once, and a page comes out the same at any time") {
  Book book;
  book.paper.cy = 4 * Book::kLine;
  // Each formula repeats the declarations because it sees only the variables that it declares
  // itself. The names are shared, so what one formula assigns the others read.
  const std::string printing = "WhilePrintingRecords; NumberVar all; NumberVar onPage; ";
  // The header comes first on a page, so it sets the page's sum back to zero before any record
  // adds to it.
  book.show(book.pageHeader(), printing + "onPage := 0; '^'");
  book.show(book.details(), printing + "all := all + 1; onPage := onPage + {T.Amount}; ToText(all, 0)");
  // This second details section lets a page end in the middle of a record. Page 2 begins with the
  // "-" of a2, and a2 must not be counted again there: the sum is 3, from a3 alone.
  book.show(book.addSection(book.details()), "'-'");
  book.show(book.pageFooter(), printing + "'=' + ToText(onPage, 0) + '/' + ToText(TotalPageCount, 0)");
  Book::options(book.header()).suppress = Book::options(book.footer()).suppress = true;
  // Five lines now: one each for page header and footer and three for the body. Eight records of
  // two lines make 16, hence six pages, the last with only the "-" of c1 and a sum of 0.
  book.paper.cy += Book::kLine;
  const std::string pages = book.read();
  CHECK(pages ==
        "^ a1 1 - a2 2 =3/6 | ^ - a3 3 - =3/6 | ^ b1 4 - b2 5 =9/6 | ^ - b3 6 - =6/6 | ^ b4 7 - c1 8 =15/6 | "
        "^ - =0/6");

  // Page 3 has to be made again by itself from the state kept at its beginning: the count goes on
  // from 3, and the sum is 4 + 5 = 9.
  book.formatter().DropCachedPages();
  CHECK(book.wordsOf(*book.page(3)) == "^ b1 4 - b2 5 =9/6");
  // With the states gone too, everything is formatted from the first record on, and the variables
  // must not keep what they held at the end of the first run.
  book.report.document().DiscardFormattedPages({.alsoStates = true, .recursive = true});
  CHECK(book.read() == pages);
}

TEST_CASE("A total is complete wherever it is shown") {
  const struct {
    const char* where;
    // A plain function pointer, so the lambdas below cannot capture and are given the book
    // instead.
    void (*design)(Book&);
    const char* pages;
  } cases[] = {
      {"the report's, at its beginning",
       [](Book& b) { b.show(b.section(AreaKind::Report, true), "'=' + ToText(Sum({T.Amount}), 0)"); },
       "=36 A a1 a2 a3 /A B b1 b2 b3 b4 /B C c1 /C"},
      {"the report's, on each page",
       [](Book& b) {
         // Seven lines are left for the body, so the 14 lines fill two pages. The first one
         // already shows 36, although the records from b2 on come later.
         b.paper.cy = 8 * Book::kLine;
         b.show(b.pageFooter(), "'=' + ToText(Sum({T.Amount}), 0)");
       },
       "A a1 a2 a3 /A B b1 =36 | b2 b3 b4 /B C c1 /C =36"},
      {"a group's, in its header",
       [](Book& b) { b.show(b.header(), "'=' + ToText(Sum({T.Amount}, {T.Group}), 0)"); },
       "A =6 a1 a2 a3 /A B =22 b1 b2 b3 b4 /B C =8 c1 /C"},
      {"a group's, beside each record",
       [](Book& b) { b.show(b.details(), "ToText({T.Amount} % Sum({T.Amount}, {T.Group}), 0)"); },
       "A a1 17 a2 33 a3 50 /A B b1 18 b2 23 b3 27 b4 32 /B C c1 100 /C"},
      {"an outer group's, in the footer of an inner one",
       [](Book& b) {
         // Each item is a group of its own, so the inner footer is printed once for each record
         // and repeats the outer group's total: "=6" three times for A.
         RDGroupAreaPair& inner = b.report.addGroup(b.report.field("T.Item"));
         for (RDArea* area : {&inner.GetHeaderArea(), &inner.GetFooterArea()})
           area->GetSections()[0]->SetHeight(0);
         b.options(b.details()).suppress = true;
         b.show(*inner.GetFooterArea().GetSections()[0], "'=' + ToText(Sum({T.Amount}, {T.Group}), 0)");
       },
       "A =6 =6 =6 /A B =22 =22 =22 =22 /B C =8 /C"},
      {"a group's, in the selection of groups",
       [](Book& b) {
         // Groups are tested by their finished totals: A has 6 and drops out, B with 22 and C with
         // 8 stay.
         RDReportDefinition& report = b.report.definition();
         must(report.SetSelectionFormula(*report.GetGroupSelectionFormula(), "Sum({T.Amount}, {T.Group}) > 7",
                                         FLSyntax::Vantrel));
       },
       "B b1 b2 b3 b4 /B C c1 /C"},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.where));
    Book book;
    // High enough for everything on one page. It is set before the design, so that the case about
    // page footers can make the paper lower.
    book.paper.cy = 30 * Book::kLine;
    c.design(book);
    CHECK(book.read() == c.pages);
  }
}

TEST_CASE("A text that grows in a page footer leaves their room to the sections below it") {
  Book book;
  book.paper.cy = 7 * Book::kLine;
  const auto [first, second] = book.fillPageFooter();
  // On pages 1 and 3 the "$" section needs the last line, and the text is cut after its first. On
  // page 2 that line is free and the text gets as far as "2".
  book.when(second, SectionOption::Suppress, "PageNumber = 2");
  // "&" is the last byte of "…", in which a cut text ends.
  CHECK(book.read() == "A a1 a2 a3 /A 1& $ | B b1 b2 b3 b4 1 2& | /B C c1 /C 1& $");
  // Counted from zero, 6 is the last of the seven lines: the growing text has not pushed "$" off
  // the paper. Page 2 is left out because the section is suppressed there.
  for (const uint32_t page : {1, 3}) CHECK(book.placesOf(second, page).at(0).y == 6);
}

TEST_CASE("A text that grows in a page footer takes the room of white paper below it") {
  Book book;
  book.paper.cy = 7 * Book::kLine;
  RDSection& first = book.pageFooter();
  // This section shows nothing but has the height of a line. The text above has two lines in an
  // object of one, and its second line goes into this room, so that neither the body loses a line
  // nor the text is cut.
  book.addSection(first).SetHeight(Book::kLine);
  Book::letGrow(book.show(first, "'1' + Chr(10) + '2'"), false);
  CHECK(book.read() == "A a1 a2 a3 /A 1 2 | B b1 b2 b3 b4 1 2 | /B C c1 /C 1 2");
}

TEST_CASE("A text that grows below the body, from the page header, has the whole page") {
  Book book({"a1", "a2"});
  Book::options(book.header()).suppress = Book::options(book.footer()).suppress = true;
  book.paper.cy = 6 * Book::kLine;
  RDSection &first = book.pageHeader(), &second = book.addSection(first);
  // An underlaid section leaves its room to what follows, so "$", a1 and a2 start at the top
  // again. The six lines of text can therefore fill all six of the paper on a single page.
  Book::options(first).underlaySection = true;
  Book::letGrow(book.show(first, "Replace ('1 2 3 4 5 6', ' ', Chr(10))"), false);
  book.show(second, "'$'");
  CHECK(book.read() == "1 2 3 4 5 6 $ a1 a2");
}

TEST_CASE("A text in the page header that is longer than the page leaves room for the body") {
  // Labels lay out the records differently from a plain report, so only what holds for both is
  // checked, not the whole text.
  for (const bool labels : {false, true}) {
    CAPTURE(labels);
    Book book({"a1", "a2"});
    Book::options(book.header()).suppress = Book::options(book.footer()).suppress = true;
    book.paper.cy = 6 * Book::kLine;
    RDSection &first = book.pageHeader(), &second = book.addSection(first);
    Book::letGrow(book.show(first, "Replace ('1 2 3 4 5 6 7 8 9', ' ', Chr(10))"), false);
    book.show(second, "'$'");
    if (labels) book.inColumns(ReportKind::Labels, true, 2 * Book::kLine);
    const std::string text = book.read();
    // No "|" stands between them, so the cut text, the second header section and the first record
    // share a page. Without room left for the body, a1 could not be there.
    CHECK(text.find("& $ a1") != text.npos);  // "&" is the last byte of "…", in which a cut text ends.
    CHECK(text.find("a2") != text.npos);
  }
}

TEST_CASE("A running total in the page footer ends with the page's last record") {
  Book book;
  book.paper.cy = 4 * Book::kLine;
  const FieldReference held = runSum(book);
  book.show(book.pageFooter(), "'=' + ToText({#Sum}, 0)");
  Book::options(book.footer()).suppress = true;
  // The test runs from the top for each subcase, so each one changes a fresh report.
  SUBCASE("that is shown") {
    Book::options(book.header()).suppress = true;
    CHECK(book.read() == "a1 a2 a3 =6 | b1 b2 b3 =21 | b4 c1 =36");
    // Page 2 is then made without page 1 before it, and its total must still include the 6 from
    // there: 6 + 4 + 5 + 6 = 21.
    book.formatter().DropCachedPages();
    CHECK(book.wordsOf(*book.page(2)) == "b1 b2 b3 =21");
  }
  SUBCASE("that is hidden") {
    Book::options(book.details()).suppress = true;
    // Two lines for the body, which the headers of A and B fill. The hidden records of B take no
    // room and so still belong to page 1, which gives 6 + 22 = 28.
    book.paper.cy = 3 * Book::kLine;
    CHECK(book.read() == "A B =28 | C =36");
  }
  SUBCASE("but not with those that a kept group takes along") {
    // The header of B would fit on the third line of page 1, but its footer would not, so the
    // whole group moves on. By then records of B have been read, and the total on page 1 must go
    // back to 6.
    Book::options(book.details()).suppress = book.group->keepGroupTogether = true;
    Book::options(book.footer()).suppress = false;
    CHECK(book.read() == "A /A =6 | B /B =28 | C /C =36");
  }
}

TEST_CASE("A formula that is suppressed if duplicated is not shown again behind footers and hidden records") {
  const struct {
    // What counts as a duplicate goes by all records, also those not printed. With OnFirstRecord,
    // a1 gives "+", the hidden a2 gives "-", and the "-" of a3 is left out because a2 had it
    // already.
    std::string formula, shown;
  } cases[] = {
      {"if {#Sum} > 0 then '+'", "A a1 + a3 /A B b1 b2 b3 b4 /B C c1 /C"},
      {"if PageNumber = 1 then '+'", "A a1 + a3 /A B b1 b2 b3 b4 /B C c1 /C"},
      {"if OnFirstRecord then '+' else '-'", "A a1 + a3 /A B b1 b2 b3 b4 /B C c1 /C"},
      {"if OnLastRecord then '+' else '-'", "A a1 - a3 /A B b1 b2 b3 b4 /B C c1 + /C"},
      {"if Previous({T.Amount}) > 0 then '+' else '-'", "A a1 a3 /A B b1 b2 b3 b4 /B C c1 /C"},
      {"if NextIsNull({T.Amount}) then '+' else '-'", "A a1 - a3 /A B b1 b2 b3 b4 /B C c1 + /C"},
  };
  for (auto& c : cases) {
    CAPTURE(c.formula);
    Book book;
    book.paper.cy = 30 * Book::kLine;
    const FieldReference held = runSum(book);
    RDFieldObject& shown = book.show(book.details(), "WhilePrintingRecords; " + c.formula);
    RDFieldFormat format = *shown.GetFieldFormat();
    // Compares the value with the previous one of this object, so group headers and footers that
    // come between two records must not make it appear again.
    format.common.edit().suppressIfDuplicated = true;
    must(shown.SetFieldFormat(format));
    // Hides the section for a2 only, while the record itself is still read and added to the
    // running total.
    book.when(book.details(), SectionOption::Suppress, "{T.Item} = 'a2'");
    CHECK(book.read() == c.shown);
  }
}

TEST_CASE(
    "An amount with one currency symbol on each page has it in the first record that shows the amount") {
  const struct {
    // The symbol belongs to the first amount that really appears. In the third row a1 gives 1 - 1
    // = 0 and shows nothing, so a2 has the "$". In the fourth a1 is hidden, and a2 has it again.
    const char *hidden, *amount;  // the condition that hides details, and what each record shows
    bool inFooter;
    const char* shown;
  } cases[] = {
      {"False", "{T.Amount}", false, "A a1 $1.00 a2 2.00 /A B b1 3.00 /B"},
      {"False", "-{T.Amount}", false, "A a1 $-1.00 a2 -2.00 /A B b1 -3.00 /B"},
      {"False", "{T.Amount} - 1", false, "A a1 a2 $1.00 /A B b1 2.00 /B"},  // A zero is not shown.
      {"{T.Item} = 'a1'", "{T.Amount}", false, "A a2 $2.00 /A B b1 3.00 /B"},
      {"False", "{T.Amount}", true, "A a1 a2 /A $2.00 B b1 /B 3.00"},
      {"True", "{T.Amount}", true, "A /A $2.00 B /B 3.00"},
  };
  for (auto& c : cases) {
    CAPTURE(c.shown);
    Book book({"a1", "a2", "b1"});
    book.paper.cy = 20 * Book::kLine;
    // CCur turns the number into a currency value, so that the currency part of the format set
    // below applies to it.
    RDFieldObject& amount =
        book.show(c.inFooter ? book.footer() : book.details(), "CCur (" + std::string(c.amount) + ")");
    RDFieldFormat format = *amount.GetFieldFormat();
    // A floating symbol stands directly before the number, in front of its minus sign too, as in
    // "$-1.00".
    format.currency.edit().currencySymbolType = vrCSTFloatingSymbol;
    format.currency.edit().useOneSymbolPerPage = format.currency.edit().suppressIfZero = true;
    must(amount.SetFieldFormat(format));
    book.when(book.details(), SectionOption::Suppress, c.hidden);
    CHECK(book.read() == c.shown);
  }
}

TEST_CASE("The name of a group that has gone is empty") {
  Book book;
  book.paper.cy = 20 * Book::kLine;
  RDGroupNameFieldDefinition* name = nullptr;
  // Groups are counted from 0 here, so with one group in the report 1 names a group that does not
  // exist. The field is still made, and it prints nothing rather than failing.
  must(book.report.fields().GetGroupNameField(GroupOwner::Report, 1, name));  // pasted after it was deleted
  book.show(book.footer(), *name);
  CHECK(book.read() == "A a1 a2 a3 /A B b1 b2 b3 b4 /B C c1 /C");
}

TEST_CASE(
    "A group on numbers or dates has the name that its author gave it, and a period that of its first day") {
  // Each group is expected as "x is x": first from the name field by itself, then from the same
  // field inside a text. A row may leave out the last two members, which then suppress nothing and
  // take the name from the formula if there is one.
  const struct {
    const char* on;
    int32_t condition;
    std::string name, few;  // the formula of all names, and of a named group
    std::string shown;
    // CurrentFieldValue is the number that the group stands for, not its name, so the formula
    // compares with 2 and not with "No2". Only the field by itself goes; the text beside it still
    // reads "is No2".
    std::string hidden = "";  // when the field alone is suppressed
    int32_t nameSource = RDGroupOptions::kNameFromFormula;
  } cases[] = {
      {"{T.Amount}", 0, "'No' + ToText({T.Amount}, 0)", "", "No1 is No1 No2 is No2 No3 is No3"},
      {"{T.Amount}", 0, "'No' + ToText({T.Amount}, 0)", "", "No1 is No1 is No2 No3 is No3",
       "CurrentFieldValue = 2"},
      {"{T.Amount}", 0, "'No' + ToText({T.Amount}, 0)", "", "1.00 is 1.00 2.00 is 2.00 3.00 is 3.00", "", 0},
      {"{T.Amount}", 0, "", "{@On} < 3", "Few is Few Others is Others"},
      {"{T.Amount}", 0, "", "", "1.00 is 1.00 2.00 is 2.00 3.00 is 3.00"},
      {"Date(2024, 4 * {T.Amount}, 9)", int32_t(DatePeriod::Quarter), "", "",
       "4/2024 is 4/2024 7/2024 is 7/2024 10/2024 is 10/2024"},
      {"Date(2024, {T.Amount}, 9)", int32_t(DatePeriod::Month), "", "",
       "1/2024 is 1/2024 2/2024 is 2/2024 3/2024 is 3/2024"},
      {"Date(2020 + {T.Amount}, 5, 9)", int32_t(DatePeriod::Year), "", "",
       "2021 is 2021 2022 is 2022 2023 is 2023"},
      {"Date(2024, {T.Amount}, 18)", int32_t(DatePeriod::HalfMonth), "", "",
       "1/16/2024 is 1/16/2024 2/16/2024 is 2/16/2024 3/16/2024 is 3/16/2024"},
      {"CDateTime(2024, {T.Amount}, 9, 14, 15, 16)", int32_t(DatePeriod::Month), "", "",
       "1/2024 is 1/2024 2/2024 is 2/2024 3/2024 is 3/2024"},
      {"CDateTime(2024, {T.Amount}, 9, 14, 15, 16)", int32_t(DatePeriod::Week), "", "",
       "1/7/2024 is 1/7/2024 2/4/2024 is 2/4/2024 3/3/2024 is 3/3/2024"},
      {"CDateTime(2024, 5, 9, {T.Amount}, 15, 16)", kDateTimeBySecond + int32_t(TimePeriod::Hour), "", "",
       "5/9/20241:00AM is 5/9/20241:00AM 5/9/20242:00AM is 5/9/20242:00AM 5/9/20243:00AM is 5/9/20243:00AM"},
      {"CTime({T.Amount}, 15, 16)", int32_t(TimePeriod::Hour), "", "",
       "1:00AM is 1:00AM 2:00AM is 2:00AM 3:00AM is 3:00AM"},
  };
  // The amounts are 1, 2 and 3. By quarter, months 4, 8 and 12 begin at 4, 7 and 10. By half month
  // the 18th belongs to the 16th, and by week January 9, 2024, a Tuesday, belongs to Sunday the
  // 7th.
  for (auto& c : cases) {
    CAPTURE(c.shown);
    Book book({"a1", "a2", "a3"});
    book.paper.cy = 20 * Book::kLine;
    Book::options(book.details()).suppress = Book::options(book.footer()).suppress = true;
    // Takes away the object that the header has from the start, so that only the names under test
    // are read.
    book.header().RemoveObject(*book.header().GetObjects()[0]);

    RDGroupOptions options(&book.report.addFormula("On", c.on), c.condition,
                           c.few.empty() ? vrAscendingOrder : vrSpecifiedOrder);
    // With "{@On} < 3" the values 1 and 2 are gathered under "Few", and 3, which no named group
    // takes, goes to "Others".
    const RDValueRangeList named{{{"Few", c.few}}, OthersMode::Together};
    if (!c.few.empty()) options.SetSpecifiedGroups(&named);
    if (!c.name.empty()) options.SetGroupNameFormula(&book.report.addFormula("Name", c.name));
    options.groupNameSource = c.nameSource;
    book.group->SetGroupCondition(options);

    RDGroupNameFieldDefinition* name = nullptr;
    must(book.report.fields().GetGroupNameField(GroupOwner::Report, 0, name));
    RDFieldObject& object = book.show(book.header(), *name);
    // Wide enough for the longest name, a date with an hour.
    object.SetWidth(3000);
    RDFieldFormat format = *object.GetFieldFormat();
    format.common.edit().suppressIfDuplicated = true;  // No two groups have the same name.
    must(object.SetFieldFormat(format));
    if (!c.hidden.empty()) {
      RDReportObjectFormat hiding = *object.GetObjectFormat();
      hiding.SetFormula(ObjectAttribute::Suppress, book.report.conditional(kFlagAttribute, c.hidden, name));
      must(object.SetObjectFormat(hiding));
    }
    showText(book, book.header(), {"is ", name});
    CHECK(book.read() == c.shown);
    // Rows without a period end here; the names in the group tree are compared only for dates and
    // times.
    if (!c.condition) continue;
    // Puts the names from the group paths into the same "x is x" form, so that the tree is held to
    // the text that was printed.
    std::string inTree, text;
    for (auto& section : book.page(1)->GetSections())
      if (GroupPath path; section->GetGroupPath(path, &text) && &section->GetSection() == &book.header()) {
        std::erase(text, ' ');  // Hours have blanks for missing digits.
        inTree += (inTree.empty() ? "" : " ") + text + " is " + text;
      }
    CHECK(inTree == c.shown);
  }
}

TEST_CASE(
    "Texts that a formula makes of a group's number begin at the left; Others stands below the numbers") {
  // By formula there are two groups, named a1 and a2 by text, with default alignment. Otherwise no
  // amount is over 9, so both records fall into one group "Others", which is aligned to the right
  // like the numbers it stands among.
  for (const bool byFormula : {true, false}) {
    CAPTURE(byFormula);
    Book book({"a1", "a2"});
    book.header().RemoveObject(*book.header().GetObjects()[0]);
    RDGroupOptions options(&book.report.field("T.Amount"), 0,
                           byFormula ? vrAscendingOrder : vrSpecifiedOrder);
    const RDValueRangeList none{{{"None", "{T.Amount} > 9"}}, OthersMode::Together};
    if (byFormula) {
      options.SetGroupNameFormula(&book.report.addFormula("Name", "{T.Item}"));
      options.groupNameSource = RDGroupOptions::kNameFromFormula;
    } else {
      options.SetSpecifiedGroups(&none);
    }
    book.group->SetGroupCondition(options);
    RDGroupNameFieldDefinition* name = nullptr;
    must(book.report.fields().GetGroupNameField(GroupOwner::Report, 0, name));
    RDFieldObject& object = book.show(book.header(), *name);

    const auto page = book.page(1);
    size_t shown = 0;
    for (auto& section : page->GetSections())
      for (auto& piece : section->GetObjects()) {
        // Compared by address, which tells this field object from whatever else is on the page.
        if (&piece->GetReportObject() != &object) continue;
        ++shown;
        const auto& paragraphs = *dynamic_cast<PFFormattedLinesObject&>(*piece).GetParagraphs();
        CHECK(paragraphs[0]->GetFormat().alignment == (byFormula ? vrDefaultAlign : vrRightAlign));
      }
    // The checks in the loop would pass unnoticed if no piece were met, so the number of pieces is
    // checked as well.
    CHECK(shown == (byFormula ? 2 : 1));
  }
}

TEST_CASE("Groups show the same whether or not their hidden details are read") {
  const struct {
    // A header is evaluated at the first record of its group and a footer at the last. Next
    // therefore gives a2 in the header of A but b1 in its footer, and RecordNumber gives 1 and 3.
    std::string formula, shown;
  } cases[] = {
      {"{T.Item}", "A a1 /A a3 B b1 /B b4 C c1 /C c1"},
      {"ToText(Sum({T.Amount}, {T.Group}), 0)", "A 6 /A 6 B 22 /B 22 C 8 /C 8"},
      {"ToText(GroupNumber, 0)", "A 1 /A 1 B 2 /B 2 C 3 /C 3"},
      {"ToText(RecordNumber, 0)", "A 1 /A 3 B 4 /B 7 C 8 /C 8"},
      {"If OnLastRecord Then 'end' Else Next({T.Item})", "A a2 /A b1 B b2 /B c1 C end /C end"},
      {"If OnFirstRecord Then 'start' Else Previous({T.Item})", "A start /A a2 B a3 /B b3 C b4 /C b4"}};
  for (auto& c : cases) {
    CAPTURE(c.formula);
    Book book;
    book.paper.cy = 9 * Book::kLine;
    // With the details hidden only six lines print, but the records must still be passed one by
    // one, or the footers would show values of the wrong record.
    Book::options(book.details()).suppress = true;
    book.show(book.header(), c.formula);
    book.show(book.footer(), c.formula);
    CHECK(book.read() == c.shown);
  }
}

TEST_CASE("Page 1 begins with the variables that the document holds") {
  Book book({"a1", "a2"});
  book.show(book.details(), "WhilePrintingRecords; NumberVar n := n + 1; ToText(n, 0)");
  // The first run leaves n at 2 in the data source, and that is the value handed to the document
  // next.
  CHECK(book.read() == "A a1 1 a2 2 /A");
  RDReportDocument& document = book.report.document();
  document.SetVariableValues(
      FLVariableValueSet::Create(*book.source->GetVariableValues(), FLValueSetKind::All).get());
  // The pages and states of the first run began with n unset. They have to go for page 1 to be
  // made from the new values, so that n continues with 3 and 4.
  document.DiscardFormattedPages({.alsoStates = true, .recursive = true});
  CHECK(book.read() == "A a1 3 a2 4 /A");
}

TEST_CASE("A page beyond the end is the last one") {
  Book book;
  // Goes in as the page wanted and comes back as the page reached: 50 becomes 3.
  uint32_t number = 2;
  must(book.builder().FormatUpToPage(number, book.paper));
  // Page 2 ends with b4, the seventh record. That there is just one more page is not known yet.
  CHECK(book.formatter().GetPageCountSoFar() == 2);
  CHECK(book.formatter().GetFormattedRecordCount() == 7);
  CHECK_FALSE(book.formatter().IsLastPageKnown());
  number = 50;
  must(book.builder().FormatUpToPage(number, book.paper));
  CHECK(number == 3);
  CHECK(book.formatter().GetPageCountSoFar() == 3);
  CHECK(book.formatter().GetFormattedRecordCount() == 8);
}

TEST_CASE_FIXTURE(Counted,
                  "Pages are counted in steps, and an early page is made again once the count is known") {
  PFPageBuilder early = builder();
  early.progressive = true;
  uint32_t number = 1;
  must(early.FormatUpToPage(number, paper));
  // Page 1 was made without the count of pages, so it is given only to a caller that accepts such
  // a page. A plain request gets nothing.
  CHECK(formatter().GetPage(1, {.progressive = true}));
  CHECK_FALSE(formatter().GetPage(1, {}));

  bool changed = false;
  // Up to three pages are allowed, but the callback ends the step after the first, so the count
  // goes from 1 to 2.
  must(builder().FormatAllPages(paper, changed, 3, [] { return true; }));
  CHECK((changed && formatter().GetPageCountSoFar() == 2));
  // Without a callback the step uses its full allowance of two pages, from 2 to 4.
  must(builder().FormatAllPages(paper, changed, 2));
  CHECK(formatter().GetPageCountSoFar() == 4);
  // The callback ends this step after one page too, but that is the fifth and last, so the end is
  // known.
  must(builder().FormatAllPages(paper, changed, 0, [] { return true; }));
  CHECK(formatter().IsLastPageKnown());
  // The first page now shows the 5 that it could not have when it was made early.
  CHECK(wordsOf(*page(1)) == "A a1 a2 1/5");
}

TEST_CASE("A page that is made before the count of pages is known shows no text that needs it") {
  Book book;
  book.paper.cy = 4 * Book::kLine;
  // Four fields of one width each stand side by side in the footer, and the text after them takes
  // four more, so the default width might not hold them.
  book.paper.cx = 9 * Book::kWidth;
  RDFieldDefinition& count = *book.report.fields().FindSpecialVarField(vrSVTTotalPageCount);
  RDSection& footer = book.pageFooter();
  book.show(footer, "'p' + ToText(PageNumber, 0)");
  book.show(footer, count);
  book.show(footer, "TotalPageCount");
  RDFieldDefinition& formula = *book.show(footer, "'of' + ToText(TotalPageCount, 0)").GetFieldDefinition();
  showText(book, footer, {"all ", &count, " ", &formula});

  PFPageBuilder early = book.builder();
  early.progressive = true;
  uint32_t number = 1;
  must(early.FormatUpToPage(number, book.paper));
  // The two count fields and the whole "of" formula stay blank, while the text keeps its own word
  // "all" and leaves out only its fields.
  CHECK(book.wordsOf(*book.formatter().GetPage(1, {.progressive = true})) == "A a1 a2 p1 all");
  // The plain request makes the page again with the true count. Alone the count has the two
  // decimals of a number field, inside a text it is a bare 5.
  CHECK(book.wordsOf(*book.page(1)) == "A a1 a2 p1 5.00 5.00 of5 all 5 of5");
}

TEST_CASE("What stands on a page may follow from the count of pages, and moves what comes behind it") {
  const struct {
    const char *hidden, *pages;
  } cases[] = {
      {"TotalPageCount > 100", "A a1 a2 1/5 | a3 /A B 2/5 | b1 b2 b3 3/5 | b4 /B C 4/5 | c1 /C 5/5"},
      // Without the footers there are 4 pages, and with them 5: no count is true.
      {"TotalPageCount = 5", "A a1 a2 1/5 | a3 B b1 2/5 | b2 b3 b4 3/5 | C c1 4/5"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.hidden);
    // Asking for page 99 first runs to the end, so the count is known before page 1 is read. Both
    // orders must give the same pages.
    for (const bool lastFirst : {false, true}) {
      Book book;
      book.paper.cy = 4 * Book::kLine;
      book.when(book.footer(), SectionOption::Suppress, c.hidden);
      book.show(book.pageFooter(), "ToText(PageNumber, 0) + '/' + ToText(TotalPageCount, 0)");
      if (lastFirst) book.page(99);
      CHECK(book.read() == c.pages);
    }
  }
}

TEST_CASE(
    "A page header that the count hides gives its room to the lines, whichever page is asked for first") {
  Book book;
  book.paper.cy = 4 * Book::kLine;
  book.show(book.pageHeader(), "'^'");
  // The header hides only if the count is below 10, which holds here. All four lines then go to
  // the body, and 14 lines make four pages.
  book.when(book.pageHeader(), SectionOption::Suppress, "TotalPageCount < 10");
  // Page 2 comes first on purpose: where it begins depends on whether page 1 had three or four
  // lines for its body, and so on the count.
  CHECK(book.wordsOf(*book.page(2)) == "/A B b1 b2");
  CHECK(book.read() == "A a1 a2 a3 | /A B b1 b2 | b3 b4 /B C | c1 /C");
}

TEST_CASE(
    "Pages are formatted for their sizes again only where the count of pages can move what is on them") {
  // Counts formatted pages, including those made a second time, which the page count of the
  // formatter does not.
  struct Counting : PFPageObserver {
    int pages = 0;
    void OnPageFormatted(uint32_t, bool) override { ++pages; }
  };
  const struct {
    const char* shown;
    void (*design)(Book&, RDFieldObject&);
    // True where the count can change the size of something or a variable that later pages go on
    // from. A text of fixed size or a background colour moves nothing, so one pass is enough.
    bool again;
  } cases[] = {
      {"ToText(TotalPageCount, 0)", [](Book&, RDFieldObject&) {}, false},
      {"ToText(TotalPageCount, 0)",
       [](Book& book, RDFieldObject&) { book.options(book.header()).suppressIfBlank = true; }, true},
      {"ToText(TotalPageCount, 0)",
       [](Book&, RDFieldObject& object) {
         RDReportObjectFormat format = *object.GetObjectFormat();
         format.edit().canGrow = true;
         must(object.SetObjectFormat(format));
       },
       true},
      {"'a colour'",
       [](Book& book, RDFieldObject& object) {
         RDAdornmentType border = *object.GetAdornment();
         border.SetFormula(BorderAttribute::BackColour,
                           book.report.conditional(kNumberAttribute, "TotalPageCount"));
         must(object.SetAdornment(border));
       },
       false},
      {"WhilePrintingRecords; NumberVar n := TotalPageCount; ToText(n, 0)", [](Book&, RDFieldObject&) {},
       true},
      {"'a variable'",
       [](Book& book, RDFieldObject&) {
         // The formula always ends in False and hides nothing, but evaluating it assigns the count
         // to a variable, and that alone asks for a second pass.
         book.when(book.pageFooter(), SectionOption::Suppress,
                   "WhilePrintingRecords; NumberVar n := TotalPageCount; False");
       },
       true},
  };
  for (const auto& c : cases) {
    // The place in the table, because several rows show the same formula and could not be told
    // apart by it.
    CAPTURE(&c - cases);
    Book book;
    book.paper.cy = 4 * Book::kLine;
    c.design(book, book.show(book.header(), c.shown));
    Counting told;
    PFPageBuilder builder = book.builder();
    builder.pageObserver = &told;
    bool changed = false;
    must(builder.FormatAllPages(book.paper, changed));
    const int pages = int(book.formatter().GetPageCountSoFar());
    // Equal numbers mean that each page was formatted once; more calls than pages mean that some
    // were formatted again.
    CHECK((c.again ? told.pages > pages : told.pages == pages));
  }
}

TEST_CASE_FIXTURE(Counted, "A cancel ends the counting with an error, and the way to a page without one") {
  Cancelling user;
  PFPageBuilder cancelled = builder();
  user.source = source.get();
  cancelled.pageObserver = &user;
  SUBCASE("counting") {
    bool changed = false;
    // An incomplete count is of no use to the caller, so cancelling is reported as an error here.
    CHECK(cancelled.FormatAllPages(paper, changed) == error::userCancelled);
  }
  SUBCASE("on the way") {
    uint32_t number = 5;
    cancelled.progressive = true;
    must(cancelled.FormatUpToPage(number, paper));
    // On the way to page 5 the call succeeds with the page it got to, and that page remains
    // available.
    CHECK(number == 2);
    CHECK(formatter().GetCachedPage(2));
  }
  // Runs after either subcase: both stop at page 2, where the observer cancelled.
  CHECK(formatter().GetPageCountSoFar() == 2);
  // The cancel stays with the source until it is taken back. Afterwards formatting goes on from
  // there and reaches the true last page.
  source->SetCancelled(false, CancelScope::OnlyThis);
  CHECK(wordsOf(*page(5)) == "c1 /C 5/5");
}

TEST_CASE("However many records print nothing, a page keeps only a few placeholders") {
  std::vector<std::string> items;
  // The letter changes with each item and comes round after 26, so the records spread over many
  // groups, whose headers and footers are hidden as well.
  for (int i = 0; i < 500; ++i) items.push_back(char('a' + i % 26) + std::to_string(i));
  Book book(items);
  for (RDSection* hidden : {&book.header(), &book.details(), &book.footer()})
    Book::options(*hidden).suppress = true;
  // The limit does not depend on the 500 records: a placeholder for each hidden section would
  // exceed it many times over.
  CHECK(book.page(1)->GetSections().size() < 6);
}

namespace {

RDTextObject& addText(RDSection& section, const char* text) {
  LogicalFont* font =
      section.GetReportDefinition()->GetFontManager()->GetFont({.face = "Arial", .size = 200});
  RDReportObject& added = section.AddObject(RDTextObject::CreateWithText(&section, text, font));
  // Far to the right, so that the text is read after the other words of the section, as the checks
  // for the end of the output need.
  added.SetRect({5000, 0, 8000, 240});
  return static_cast<RDTextObject&>(added);
}

}  // namespace

TEST_CASE("A text that somebody types in is printed as it stands in the editor") {
  KeptReport report(1);
  CWnd window;
  SUBCASE("in a section") {
    RDTextObject& text = addText(report.details(), "old");
    // Formats the report once before the edit, so the second reading also shows that pages already
    // made are not used again.
    CHECK(report.pages().ends_with(" old"));
    must(text.BeginInPlaceEdit(window));
    // Goes in before the old text, which gives "newold". Nothing closes the editor, so the pages
    // are read while the edit is still under way.
    must(editorOf(text).Insert("new"));
    CHECK(report.pages().ends_with(" newold"));
  }
  SUBCASE("in a cross-tab") {
    RDTextObject* label = nullptr;
    addCrossTab(*report.definition().GetSection(AreaKind::Report),
                {.rows = {{"O.City"}}, .columns = {{"O.Id"}}, .summaries = {{"O.Amount"}}})
        .ForEachObject([&](RDReportObject& object) {
          // Keeps the first text object met in the cross-tab; later ones leave it as it is.
          if (!label) label = dynamic_cast<RDTextObject*>(&object);
        });
    // Ends the test here if the cross-tab has no text object, since the pointer is used next.
    REQUIRE(label);
    must(label->BeginInPlaceEdit(window));
    must(editorOf(*label).Insert("new"));
    CHECK(report.pages().find("new") != std::string::npos);
  }
  SUBCASE("in a subreport that is shown by itself") {
    RDReportDefinition& subreport = addSubreport(report.document());
    must(subreport.FinishLoading());
    RDTextObject& text = addText(*subreport.GetSection(AreaKind::Report), "old");
    must(text.BeginInPlaceEdit(window));
    must(editorOf(text).Insert("new"));
    // Reads the document of the subreport itself, not the pages of the main report, so that the
    // text is the only word.
    CHECK(report.words.ofReport(*subreport.GetDocument()) == "newold");
  }
}
