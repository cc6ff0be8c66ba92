/*
 * Formats small grouped reports on low paper and checks which words land on which page and, where
 * order alone proves too little, where the sections lie. A test builds a Book, changes its design
 * and paper, and only then asks for pages, words or places. In the expected strings A is the
 * header of a group, a1 one of its records, /A its footer, and a bar parts two pages. Where a
 * design changes after it has been read, the formatters are reset before the next reading. Tables
 * hold the cases that differ only in design, and nested loops and random designs look for records
 * that are lost, doubled or overlaid.
 */
#include <sstream>

#include "book.h"
#include "report/bands/layout_edits.h"
#include "support/seeds.h"
#include "support/stream_look.h"
#include "together/chance.h"

using namespace vr;

namespace {

using Places = std::vector<Point>;

// The breaks stand between the lines and not behind the last one, so a count of 3 gives
// "1\r\n2\r\n3" and no blank fourth line. A count of 0 gives an empty text.
std::string numberedLines(int count) {
  std::string text;
  for (int i = 1; i <= count; ++i) text += (i > 1 ? "\r\n" : "") + std::to_string(i);
  return text;
}

// Below an empty report header of one line.
void showDetailsBelowSpace(Book& book) {
  book.section(AreaKind::Report, true).SetHeight(Book::kLine);
  // With the group's header and footer gone, only details follow the white line. On five lines of
  // paper they have four on the first page and five on the later ones.
  Book::options(book.header()).suppress = Book::options(book.footer()).suppress = true;
}

}  // namespace

TEST_CASE("Sections fill pages of five lines as their options say") {
  const struct {
    const char* name;
    // A lambda turns into this plain pointer only if it captures nothing, so a case can work on
    // nothing but the Book that it is given.
    void (*design)(Book&);
    const char* pages;
  } cases[] = {
      {"plain; the fifth line fits exactly", [](Book&) {}, "A a1 a2 a3 /A | B b1 b2 b3 b4 | /B C c1 /C"},
      {"one twip less", [](Book& b) { --b.paper.cy; }, "A a1 a2 a3 | /A B b1 b2 | b3 b4 /B C | c1 /C"},
      {"an empty report footer makes no page, neither for want of room",
       [](Book& b) { b.section(AreaKind::Report, false).SetHeight(2 * Book::kLine); },
       "A a1 a2 a3 /A | B b1 b2 b3 b4 | /B C c1 /C"},
      {"nor because it or what stands before it asks for one",
       [](Book& b) {
         // The breaks are asked for from both sides: by the area of the report footer and by the
         // group footer before it. Behind /B the request counts, and C begins a page although four
         // lines are free. Behind /C only the empty report footer is left, and no page follows.
         RDSection& end = b.section(AreaKind::Report, false);
         end.SetHeight(20);
         Book::options(*end.GetArea()).newPageBefore = Book::options(b.footer()).newPageAfter = true;
       },
       "A a1 a2 a3 /A | B b1 b2 b3 b4 | /B | C c1 /C"},
      {"nor does an empty report header, whatever comes behind it",
       [](Book& b) {
         RDSection& top = b.section(AreaKind::Report, true);
         top.SetHeight(Book::kLine);
         // Both the section and its area ask for the break, and neither gets it. The white line
         // itself still takes room: A a1 a2 a3 fill the other four lines, and /A goes over.
         Book::options(top).newPageAfter = Book::options(*top.GetArea()).newPageAfter = true;
       },
       "A a1 a2 a3 | /A B b1 b2 b3 | b4 /B C c1 /C"},
      {"nor a new page before the first group",
       [](Book& b) {
         // Ten lines would hold B and C together, with six and three lines. So the breaks before B
         // and C come from the option and not from want of room, while the one before A is left
         // out.
         b.paper.cy *= 2;
         b.section(AreaKind::Report, true).SetHeight(Book::kLine);
         Book::options(*b.header().GetArea()).newPageBefore = true;
       },
       "A a1 a2 a3 /A | B b1 b2 b3 b4 /B | C c1 /C"},
      {"nor a kept group that is longer than a page",
       [](Book& b) {
         // Group A needs five lines and the white header leaves four, yet A begins there, since a
         // move would leave a page with nothing on it. B does move away from /A, though its six
         // lines are too many for the new page as well.
         b.section(AreaKind::Report, true).SetHeight(Book::kLine);
         b.group->keepGroupTogether = true;
       },
       "A a1 a2 a3 | /A | B b1 b2 b3 b4 | /B C c1 /C"},
      {"nor a section that is longer than a page, which begins below the white space",
       [](Book& b) {
         // On the first page the white line leaves room for four lines of the section, so 5th and
         // 6th both go over. The later sections begin at the top, where five lines fit, and only
         // 6th goes over.
         showDetailsBelowSpace(b);
         b.show(b.details(), "'5th'").SetTop(4 * Book::kLine);
         b.show(b.details(), "'6th'").SetTop(5 * Book::kLine);
         b.details().SetHeight(6 * Book::kLine);
       },
       "a1 | 5th 6th | a2 5th | 6th | a3 5th | 6th | b1 5th | 6th | b2 5th | 6th | b3 5th | 6th | b4 5th | "
       "6th | c1 5th | 6th"},
      {"nor one that is longer, and begins with an object that needs the whole page",
       [](Book& b) {
         // The tall object takes all five lines. It can stand on the first page only because the
         // white line gives way, and 6th, which begins five lines down, has to go to the next
         // page.
         showDetailsBelowSpace(b);
         b.show(b.details(), "'tall'").SetHeight(5 * Book::kLine);
         b.show(b.details(), "'6th'").SetTop(5 * Book::kLine);
         b.details().SetHeight(6 * Book::kLine);
       },
       "a1 tall | 6th | a2 tall | 6th | a3 tall | 6th | b1 tall | 6th | b2 tall | 6th | b3 tall | 6th | "
       "b4 tall | 6th | c1 tall | 6th"},
      {"nor a page header, for which the white space leaves no room",
       [](Book& b) {
         // The white space alone is as high as the paper, and still the first page shows its
         // header and A. On the later pages the header takes one line of five, which leaves four
         // for the body, as in a1 a2 a3 /A.
         b.show(b.pageHeader(), "'^'");
         b.section(AreaKind::Report, true).SetHeight(5 * Book::kLine);
       },
       "^ A | ^ a1 a2 a3 /A | ^ B b1 b2 b3 | ^ b4 /B C c1 | ^ /C"},
      {"nor one that needs the whole page, to which the white space gives way",
       [](Book& b) {
         showDetailsBelowSpace(b);
         b.details().SetHeight(5 * Book::kLine);
       },
       "a1 | a2 | a3 | b1 | b2 | b3 | b4 | c1"},
      {"nor does white space behind the last group",
       [](Book& b) {
         // The white section comes behind the break that the footer asks for, so it opens the next
         // page: three white lines, then B b1. Behind /C the same three lines would stand alone on
         // a page, and that page is not made.
         b.addSection(b.footer()).SetHeight(3 * Book::kLine);
         Book::options(b.footer()).newPageAfter = true;
       },
       "A a1 a2 a3 /A | B b1 | b2 b3 b4 /B | C c1 | /C"},
      {"nor white space below the last details",
       [](Book& b) {
         Book::options(b.header()).suppress = Book::options(b.footer()).suppress = true;
         // Each record now takes two lines, the second one white. The first page holds a1, white,
         // a2, white, a3; the second begins with the white line of a3 and ends with that of b2;
         // the third ends with c1. The white line of c1 would need a fourth page and gets none.
         b.addSection(b.details()).SetHeight(Book::kLine);
       },
       "a1 a2 a3 | b1 b2 | b3 b4 c1"},
      {"but white details do if the page's header tells their record",
       [](Book& b) {
         b.show(b.pageHeader(), "'^' + {T.Item}");
         Book::options(b.header()).suppress = Book::options(b.footer()).suppress = true;
         // This takes away what the details show but not their height. The eight records can now
         // be told apart only by the page header, so the break behind each record must give eight
         // pages.
         must(RemoveObject(b.report.definition(), *b.details().GetObjects()[0]));
         Book::options(b.details()).newPageAfter = true;
       },
       "^a1 | ^a2 | ^a3 | ^b1 | ^b2 | ^b3 | ^b4 | ^c1"},
      {"and white group footers, too",
       [](Book& b) {
         b.show(b.pageHeader(), "'^' + {T.Group}");
         Book::options(b.header()).suppress = Book::options(b.details()).suppress = true;
         must(RemoveObject(b.report.definition(), *b.footer().GetObjects()[0]));
         Book::options(b.footer()).newPageAfter = true;
       },
       "^A | ^B | ^C"},
      {"also where the last group's details are hidden",
       [](Book& b) {
         b.show(b.pageHeader(), "'^' + {T.Group}");
         b.paper.cy *= 2;
         Book::options(b.header()).suppress = true;
         // This leaves group C with nothing but a white footer. Its page is made all the same,
         // because the page header names the group there.
         b.when(b.details(), SectionOption::Suppress, "{T.Group} = 'C'");
         must(RemoveObject(b.report.definition(), *b.footer().GetObjects()[0]));
         Book::options(b.footer()).newPageAfter = true;
       },
       "^A a1 a2 a3 | ^B b1 b2 b3 b4 | ^C"},
      {"page header and footer; the footer shows the last record of its page",
       [](Book& b) {
         // Header and footer take two of the five lines, so three are left for the body. The
         // second page ends with the header of B, which belongs to b1, and so its footer says $b1
         // although b1 itself is on the next page.
         b.show(b.pageHeader(), "'^' + {T.Item}");
         b.show(b.pageFooter(), "'$' + {T.Item}");
       },
       "^a1 A a1 a2 $a2 | ^a3 a3 /A B $b1 | ^b1 b1 b2 b3 $b3 | ^b4 b4 /B C $c1 | ^c1 c1 /C $c1"},
      {"without details a group has its first and its last record, and its total",
       [](Book& b) {
         // The amounts are 1 to 8 in the order of the records, which gives the totals 1 + 2 + 3 =
         // 6, 4 + 5 + 6 + 7 = 22 and 8. They must come out right although no detail is shown.
         Book::options(b.details()).suppress = true;
         b.show(b.header(), "{T.Item}");
         b.show(b.footer(), "{T.Item}");
         b.show(b.footer(), "ToText(Sum({T.Amount}, {T.Group}), 0)");
       },
       "A a1 /A a3 6 B b1 /B b4 22 C c1 | /C c1 8"},
      {"what counts records is given each of them, also without details",
       [](Book& b) {
         Book::options(b.details()).suppress = true;
         // The groups have three, four and one record, so the footers count 3, then 3 + 4 = 7,
         // then 8. Without the hidden records the count would stand still within a group.
         b.show(b.footer(), "ToText(RecordNumber, 0)");
       },
       "A /A 3 B /B 7 C | /C 8"},
      {"a kept group moves, unless it begins the page",
       [](Book& b) {
         // Group A leaves three of the eight lines, enough for B b1 b2, but B needs six and moves
         // as a whole. It leaves two lines, too few for the three of C.
         b.paper.cy = 8 * Book::kLine;
         b.group->keepGroupTogether = true;
       },
       "A a1 a2 a3 /A | B b1 b2 b3 b4 /B | C c1 /C"},
      {"a kept group that is longer than a page",
       [](Book& b) {
         // Group A has five lines and must be cut on paper of four. B moves because /A stands
         // before it, and is cut there in turn. C, with three lines, moves from the two that b4 /B
         // leave.
         b.paper.cy = 4 * Book::kLine;
         b.group->keepGroupTogether = true;
       },
       "A a1 a2 a3 | /A | B b1 b2 b3 | b4 /B | C c1 /C"},
      {"a kept group is not torn within a section that could be split",
       [](Book& b) {
         // Details of three lines make A 11 lines high, B 14 and C 5. Behind A there are three
         // lines free, in which the header of B and a part of b1 would fit, but B goes to the next
         // page and fills it exactly.
         b.paper.cy = 14 * Book::kLine;
         b.group->keepGroupTogether = true;
         Book::options(b.details()).keepTogether = false;
         b.show(b.details(), "'.'").SetTop(2 * Book::kLine);
         b.details().SetHeight(3 * Book::kLine);
       },
       "A a1 . a2 . a3 . /A | B b1 . b2 . b3 . b4 . /B | C c1 . /C"},
      {"a kept group without a header",
       [](Book& b) { b.group->keepGroupTogether = Book::options(b.header()).suppress = true; },
       "a1 a2 a3 /A | b1 b2 b3 b4 /B | c1 /C"},
      {"a repeated header knows that it is one",
       [](Book& b) {
         b.paper.cy = 3 * Book::kLine;
         b.group->repeatGroupHeader = true;
         // The plus sign marks the repetitions. They come where a page begins with further records
         // of a group, as before a3 and b3, and not where it begins with a footer, as with /B and
         // /C.
         b.show(b.header(), "If InRepeatedGroupHeader Then '+' Else ''");
       },
       "A a1 a2 | A + a3 /A | B b1 b2 | B + b3 b4 | /B C c1 | /C"},
      {"repeated headers that would fill the page are left out",
       [](Book& b) {
         // The paper has room for one line. A repeated header would take it and push the record on
         // to the next page, where the same would happen again.
         b.paper.cy = Book::kLine;
         b.group->repeatGroupHeader = Book::options(b.footer()).suppress = true;
       },
       "A | a1 | a2 | a3 | B | b1 | b2 | b3 | b4 | C | c1"},
      {"so are those that grow beyond the page",
       [](Book& b) {
         b.paper.cy = 3 * Book::kLine + 100;
         b.group->repeatGroupHeader = Book::options(b.footer()).suppress = true;
         // The text appears only in a repeated header: nine words of eight characters, the blank
         // included, which wrap into many lines. By its designed height the header would fit, so
         // it is the grown height that must decide.
         Book::letGrow(
             b.show(b.header(), "If InRepeatedGroupHeader Then ReplicateString('+++++++ ', 9) Else ''"));
       },
       "A a1 a2 | a3 B b1 | b2 b3 b4 | C c1"},
      {"and those that leave only a sliver",
       [](Book& b) {
         // Below a repeated header 20 twips would be left, which is too little for the line of a
         // record.
         b.paper.cy = Book::kLine + 20;
         b.group->repeatGroupHeader = Book::options(b.footer()).suppress = true;
       },
       "A | a1 | a2 | a3 | B | b1 | b2 | b3 | b4 | C | c1"},
      {"a new page before makes no empty first page",
       [](Book& b) {
         b.paper.cy *= 2;
         Book::options(*b.header().GetArea()).newPageBefore = true;
       },
       "A a1 a2 a3 /A | B b1 b2 b3 b4 /B | C c1 /C"},
      {"a new page after a hidden section; the header shows the record that is seen",
       [](Book& b) {
         b.paper.cy *= 2;
         b.show(b.pageHeader(), "'^' + {T.Group}");
         Book::options(b.footer()).suppress = true;
         // The break must work although the footer that asks for it is hidden, and so is the
         // section behind it. The condition is false at c1, so no page is asked for behind the
         // last group.
         b.when(b.footer(), SectionOption::NewPageAfter, "Not OnLastRecord");
         Book::options(b.addSection(b.footer())).suppress = true;
       },
       "^A A a1 a2 a3 | ^B B b1 b2 b3 b4 | ^C C c1"},
      {"a section at the bottom ends its page",
       [](Book& b) {
         b.paper.cy *= 2;
         // Five of the ten lines are still free behind group A, but they lie above its footer, so
         // B has to begin a new page.
         Book::options(b.footer()).printAtBottomOfPage = true;
       },
       "A a1 a2 a3 /A | B b1 b2 b3 b4 /B | C c1 /C"},
      {"blank sections take no room",
       [](Book& b) {
         RDSection& more = b.addSection(b.details());
         // Only a2 has the amount 2, so its second section is shown. For the other records the
         // text is empty and the section takes no line, or the first page could not hold A a1 a2 !
         // a3.
         b.show(more, "If {T.Amount} = 2 Then '!' Else ''");
         Book::options(more).suppressIfBlank = true;
       },
       "A a1 a2 ! a3 | /A B b1 b2 b3 | b4 /B C c1 /C"},
      {"an area that is kept together",
       [](Book& b) {
         // After A a1 - one line is free. It would hold a2 but not the dash below it, so both go
         // to the next page.
         b.paper.cy = 4 * Book::kLine;
         b.show(b.addSection(b.details()), "'-'");
         Book::options(*b.details().GetArea()).keepTogether = true;
       },
       "A a1 - | a2 - a3 - | /A B b1 - | b2 - b3 - | b4 - /B C | c1 - /C"},
      {"a group's header that is kept together is not the last on its page",
       [](Book& b) {
         // Group A leaves one line, just enough for the header of B. It moves nevertheless, for b1
         // would not fit below it.
         b.paper.cy = 6 * Book::kLine;
         Book::options(*b.header().GetArea()).keepTogether = true;
       },
       "A a1 a2 a3 /A | B b1 b2 b3 b4 /B | C c1 /C"},
      {"three copies",
       [](Book& b) {
         b.paper.cy = 9 * Book::kLine;
         // The copies are sections like others and may be parted by the end of a page: A and eight
         // copies fill the nine lines, and the third copy of a3 goes over.
         b.report.definition().GetDetailArea()->copiesToPrint = 3;
       },
       "A a1 a1 a1 a2 a2 a2 a3 a3 | a3 /A B b1 b1 b1 b2 b2 b2 | b3 b3 b3 b4 b4 b4 /B C c1 | c1 c1 /C"},
      {"hidden details", [](Book& b) { Book::options(*b.details().GetArea()).hideForDrillDown = true; },
       "A /A B /B C | /C"},
      {"a title page has no page header",
       [](Book& b) {
         b.paper.cy *= 4;
         b.show(b.pageHeader(), "'^'");
         b.show(b.section(AreaKind::Report, true), "'title'");
         // The groups have 14 lines and, with the page header, fit on one page of twenty. The only
         // break is therefore the one behind the title.
         Book::options(b.section(AreaKind::Report, true)).newPageAfter = true;
       },
       "title | ^ A a1 a2 a3 /A B b1 b2 b3 b4 /B C c1 /C"},
      {"page numbers begin again with each group",
       [](Book& b) {
         b.paper.cy = 4 * Book::kLine;
         // The total is that of the numbering and not of the report: groups A and B have two pages
         // and show 1/2 and 2/2, and C shows 1/1, though the report has five pages.
         b.show(b.pageFooter(), "ToText(PageNumber, 0) + '/' + ToText(TotalPageCount, 0)");
         Book::options(b.header()).newPageBefore = Book::options(b.footer()).resetPageNumberAfter = true;
       },
       "A a1 a2 1/2 | a3 /A 2/2 | B b1 b2 1/2 | b3 b4 /B 2/2 | C c1 /C 1/1"},
      {"they do so too where the footer's last section is hidden",
       [](Book& b) {
         b.show(b.pageFooter(), "ToText(PageNumber, 0)");
         // The reset belongs to the area, whose last section is hidden below, while the break
         // belongs to the first section. The number must still go back to 1 behind /A and /B.
         Book::options(*b.footer().GetArea()).resetPageNumberAfter = true;
         Book::options(b.footer()).newPageAfter = true;
         Book::options(b.addSection(b.footer())).suppress = true;
       },
       "A a1 a2 a3 1 | /A 2 | B b1 b2 b3 1 | b4 /B 2 | C c1 /C 1"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.name));
    // Each design changes its Book for good, so every case gets a new one.
    Book book;
    c.design(book);
    CHECK(book.read() == c.pages);
    CHECK(differenceOfStreams(book) == "");
  }
}

// The notes belong to a2, whose name stands beside their first line. In the first case A and a1
// leave three lines for 1 2 3, the next page takes 4 to 8, and 9 10 11 a3 /A fill the last. Eleven
// lines fit on no page, so a kept section or memo moves once, to begin at the top, and is cut from
// there on.
TEST_CASE("A memo goes on over pages, and no line is lost or doubled") {
  const struct {
    const char* name;
    bool sectionKept, memoKept;
    const char* pages;
  } cases[] = {
      {"cut where the page ends", false, false, "A a1 a2 1 2 3 | 4 5 6 7 8 | 9 10 11 a3 /A"},
      {"its section first tries a new page", true, false, "A a1 | a2 1 2 3 4 5 | 6 7 8 9 10 | 11 a3 /A"},
      {"so does the memo, with what stands beside it", false, true,
       "A a1 | a2 1 2 3 4 5 | 6 7 8 9 10 | 11 a3 /A"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.name));
    Book book({"a1", "a2", "a3"}, numberedLines(11));
    // The memo and its section are kept together by separate options, and the cases set at most
    // one of them, so that each has to work alone.
    book.showNotes(book.details(), c.memoKept);
    Book::options(book.details()).keepTogether = c.sectionKept;
    CHECK(book.read() == c.pages);
  }
}

// One twip decides: a memo that begins at 360 leaves its first line beside a2, and one that begins
// at 361 goes over whole, while a2 stays where it is.
TEST_CASE("A memo that begins low in its section is not cut there, but goes to the next page") {
  const struct {
    int32_t top;
    const char* pages;
  } cases[] = {{360, "A a1 a2 1 | 2 3 4 /A"}, {361, "A a1 a2 | 1 2 3 4 /A"}};
  for (auto& c : cases) {
    CAPTURE(c.top);
    Book book({"a1", "a2"}, numberedLines(4));
    RDFieldObject& memo = book.showNotes(book.details(), false);
    memo.SetRect({memo.GetPosition().x, c.top, memo.GetPosition().x + 1400, c.top + 2 * Book::kLine});
    // The header and the section of a1 take five of the eight lines. The section of a2 is four
    // lines high and finds three, so it has to be split, which keepTogether would forbid.
    book.details().SetHeight(4 * Book::kLine);
    Book::options(book.details()).keepTogether = false;
    book.paper.cy = 8 * Book::kLine;
    CHECK(book.read() == c.pages);
  }
}

// Two sections of 400 twips leave a rest of 7 or 8 twips. With 7 the third section leaves no piece
// on the page, with 8 it does. Its text begins 100 twips down, so in either case the strip would
// show no letters.
TEST_CASE("A section does not leave a strip that nobody sees at the end of a page") {
  for (int32_t rest : {7, 8}) {
    Book book;
    Book::options(book.header()).suppress = true;
    Book::options(book.details()).keepTogether = false;
    book.details().GetObjects()[0]->SetTop(100);
    book.details().SetHeight(400);
    book.paper.cy = 2 * 400 + rest;
    CHECK(book.placesOf(book.details()).size() == (rest < 8 ? 2 : 3));
  }
}

// The lowest paper is one twip higher than a line, and the notes alone have nine lines. The three
// bits of the design keep the memo, the section and the group together in all eight combinations.
TEST_CASE("Every record and line appears once, on paper of any height") {
  for (int32_t height = Book::kLine + 1; height < 9 * Book::kLine; height += 173) {
    for (int design = 0; design < 8; ++design) {
      CAPTURE(height);
      CAPTURE(design);
      Book book({"a1", "a2", "b1"}, numberedLines(9));
      book.paper.cy = height;
      book.showNotes(book.details(), design & 1);
      book.show(book.details(), "'.'").SetTop(2 * Book::kLine);
      book.details().SetHeight(3 * Book::kLine + 50);
      Book::options(book.details()).keepTogether = design & 2;
      book.group->keepGroupTogether = design & 4;
      std::string words = " " + book.read() + " ";
      // The dots are counted apart from the rest, one for each of the three records, and are then
      // taken out, so that the comparison below does not depend on where a dot falls among the
      // lines of the memo.
      CHECK(std::ranges::count(words, '.') == 3);
      std::erase_if(words, [](char c) { return c == '|' || c == '.' || c == ' '; });
      // With bars and blanks gone too, the order of the rest is the same on all papers. A line
      // that is lost, doubled or out of order changes this string.
      CHECK(words == "Aa1a2123456789/ABb1/B");
    }
  }
}

TEST_CASE("An underlay lies beneath its group, whose footer comes below both") {
  Book book;
  book.paper.cy *= 4;
  book.header().SetHeight(2 * Book::kLine);
  Book::options(book.header()).underlaySection = true;
  SUBCASE("with footers") {
    CHECK(book.placesOf(book.header()) == Places{{0, 0}, {0, 4}, {0, 9}});
    CHECK(book.placesOf(book.details()).back() == Point{0, 9});
    CHECK(book.placesOf(book.footer()) == Places{{0, 3}, {0, 8}, {0, 11}});
  }
  SUBCASE("without") {
    book.header().SetHeight(4 * Book::kLine);
    Book::options(book.footer()).suppress = true;
    CHECK(book.placesOf(book.header()) == Places{{0, 0}, {0, 4}, {0, 8}});
  }
}

TEST_CASE("Details stand in columns and labels, and footers below all of them") {
  Book book({"a1", "a2", "a3", "a4", "a5", "a6", "a7", "a8", "a9"});
  book.paper.cy = 4 * Book::kLine;
  SUBCASE("down, then across") {
    book.inColumns(ReportKind::MultipleColumns, true);
    CHECK(book.read() == "A a1 a2 a3 a4 a5 a6 | a7 a8 a9 /A");
    CHECK(book.placesOf(book.details()) == Places{{0, 1}, {0, 2}, {0, 3}, {2100, 1}, {2100, 2}, {2100, 3}});
  }
  SUBCASE("down, with room left in each column") {
    // The extra 100 twips are too little for a fourth record, so the columns break as before.
    book.paper.cy += 100;
    book.inColumns(ReportKind::MultipleColumns, true);
    CHECK(book.read() == "A a1 a2 a3 a4 a5 a6 | a7 a8 a9 /A");
    CHECK(book.placesOf(book.details()).back() == Point{2100, 3});
  }
  SUBCASE("across, then down") {
    book.inColumns(ReportKind::MultipleColumns, false);
    CHECK(book.read() == "A a1 a2 a3 a4 a5 a6 | a7 a8 a9 /A");
    CHECK(book.placesOf(book.details(), 2) == Places{{0, 0}, {2100, 0}, {0, 1}});
    CHECK(book.placesOf(book.footer(), 2) == Places{{0, 2}});
  }
  SUBCASE("labels") {
    Book::options(book.header()).suppress = Book::options(book.footer()).suppress = true;
    for (bool down : {false, true}) {
      Book::options(book.details()).printAtBottomOfPage = down;  // Labels have their places all the same.
      book.inColumns(ReportKind::Labels, down, 2 * Book::kLine);
      // The same Book is read twice with different designs, and without the reset the second
      // reading could give pages of the first.
      book.report.document().ResetFormatters(true);
      CHECK(book.read() == "a1 a2 a3 a4 | a5 a6 a7 a8 | a9");
      // Both directions give the same words on the same pages, two by two labels of two lines on
      // paper of four. Only the places tell one from the other.
      CHECK(book.placesOf(book.details()) == (down ? Places{{0, 0}, {0, 2}, {2100, 0}, {2100, 2}}
                                                   : Places{{0, 0}, {2100, 0}, {0, 2}, {2100, 2}}));
    }
  }
}

TEST_CASE("A footer comes below the underlays of all columns") {
  Book book({"a1", "a2", "a3"}, numberedLines(4));
  book.showNotes(book.details(), false);
  Book::options(book.details()).underlaySection = true;
  book.show(book.addSection(book.details()), "'-'");
  book.inColumns(ReportKind::MultipleColumns, false);
  book.paper.cy = 9 * Book::kLine;
  CHECK(book.placesOf(book.details()) == Places{{0, 1}, {2100, 1}, {0, 2}});
  CHECK(book.placesOf(book.footer()) == Places{{0, 4}});
}

TEST_CASE("A text that grows in a label leaves their room to the sections below it") {
  Book book({"a1", "a2"});
  Book::options(book.header()).suppress = Book::options(book.footer()).suppress = true;
  RDSection &second = book.addSection(book.details()), &third = book.addSection(second);
  Book::letGrow(book.show(second, "'1' + Chr(10) + '2' + Chr(10) + '3' + Chr(10) + '4'"), false);
  book.show(third, "'$'");
  // A label has four lines. One goes to the item and one to the dollar sign, so two are left for
  // the four lines of the text.
  book.inColumns(ReportKind::Labels, true, 4 * Book::kLine);
  book.paper.cy = 8 * Book::kLine;
  CHECK(book.read() == "a1 1 2& $ a2 1 2& $");  // "&" is the last byte of "…", in which a cut text ends.
  // Without the third section the text gets its line as well and shows three of its four.
  Book::options(third).suppress = true;
  book.report.document().ResetFormatters(true);
  CHECK(book.read() == "a1 1 2 3& a2 1 2 3&");

  // White paper needs no room.
  Book::options(third).suppress = false;
  must(third.DeleteObject(*third.GetObjects()[0]));
  book.report.document().ResetFormatters(true);
  CHECK(book.read() == "a1 1 2 3& a2 1 2 3&");
}

TEST_CASE("A footer comes below all labels, also below those without a height") {
  Book book({"a1", "a2", "a3", "a4", "a5"});
  book.paper.cy = 4 * Book::kLine;
  book.inColumns(ReportKind::Labels, true);
  // The header leaves three lines: a1 to a3 fill the first column, and a4 and a5 leave one line
  // free in the second. The footer needs a line below both columns, so it goes to the next page.
  CHECK(book.read() == "A a1 a2 a3 a4 a5 | /A");
}

TEST_CASE("In columns and labels of any size each record has a place of its own") {
  forEachSeed(seedsUpTo(60), [](uint32_t seed) {
    Chance chance(seed);
    std::vector<std::string> items;
    std::string expected;
    // The reference that emplace_back returns puts the same item into the list of records and into
    // the expected text.
    for (const char group : {'a', 'b', 'c'})
      for (uint32_t i = 1, count = 1 + chance.below(20); i <= count; ++i)
        expected += items.emplace_back(group + std::to_string(i)) + ' ';
    Book book(items);
    book.paper = {9000, int32_t(6 + chance.below(12)) * Book::kLine};
    book.inColumns(chance.oneIn(2) ? ReportKind::Labels : ReportKind::MultipleColumns, chance.oneIn(2),
                   int32_t(chance.below(3)) * Book::kLine);
    SectionLayoutRecord& layout = book.report.definition().settings.layout;
    layout.width += int32_t(chance.below(3000));
    layout.verticalGap = int32_t(chance.below(2) * chance.below(300));
    layout.formatGroups = chance.oneIn(2);

    std::string shown;
    for (uint32_t number = 1;; ++number) {
      const Ref<PFFormattedPage> page = book.page(number);
      std::vector<Rect> taken;
      for (auto& section : page->GetSections()) {
        if (section->IsTransient()) continue;
        const Rect place = section->GetRect();
        // Each section is compared with those before it on its page, so that every pair is tried
        // once.
        for (const Rect& other : taken) CHECK(place.intersected(other).empty());
        taken.push_back(place);
      }
      std::istringstream words(book.wordsOf(*page));
      // Only the records begin with a small letter: headers begin with a capital and footers with
      // a slash, and both are passed over.
      for (std::string word; words >> word;)
        if (std::islower(word[0])) shown += word + ' ';
      if (page->lastPage) break;
    }
    // One comparison finds a record that is missing, doubled or out of order, on whatever page it
    // stands.
    CHECK(shown == expected);
  });
}

TEST_CASE("No column goes on below a footer at the bottom of the page") {
  for (bool down : {false, true}) {
    Book book;
    // Group A leaves places free in its columns, whether they are filled down or across. Once /A
    // stands at the bottom, b1 must not take one of them.
    Book::options(book.header()).suppress = Book::options(book.footer()).printAtBottomOfPage = true;
    book.inColumns(ReportKind::MultipleColumns, down);
    CHECK(book.read() == "a1 a2 a3 /A | b1 b2 b3 b4 /B | c1 /C");
  }
}

TEST_CASE("Repeated headers that leave no room for a label are left out") {
  Book book({"a1", "a2", "a3", "a4", "a5"});
  book.group->repeatGroupHeader = Book::options(book.footer()).suppress = true;
  book.inColumns(ReportKind::Labels, true, 3 * Book::kLine);
  // A repeated header would leave two lines and 100 twips, too little for a label of three lines.
  // The first header stands alone on its page for the same reason.
  book.paper.cy = 3 * Book::kLine + 100;
  CHECK(book.read() == "A | a1 a2 | a3 a4 | a5");
}

TEST_CASE("A report of one record shows it; one of none shows its frame, or nothing") {
  CHECK(Book({"a1"}).read() == "A a1 /A");
  // The list is empty on purpose, for a Book made without arguments has the records a1 to c1.
  Book empty(std::vector<std::string>{});
  empty.show(empty.section(AreaKind::Report, true), "'title'");
  empty.show(empty.section(AreaKind::Report, false), "'end'");
  SUBCASE("its frame") {
    CHECK(empty.read() == "title end");
  }
  SUBCASE("nothing") {
    empty.report.definition().SetSuppressPrintingIfNoRecords(true);
    // There is no first page to be had, and the formatter must know that the report has ended, or
    // a caller would go on waiting for pages.
    CHECK_FALSE(empty.page(1));
    CHECK(empty.formatter().IsLastPageKnown());
  }
}

TEST_CASE("A page without room for its body is an error") {
  Book book;
  SUBCASE("the header fills it") {
    // A header exactly as high as the paper does fit, but leaves a body without height, which is
    // an error just like a header that is one twip higher.
    book.pageHeader().SetHeight(book.paper.cy);
  }
  SUBCASE("the header does not fit") {
    book.pageHeader().SetHeight(book.paper.cy + 1);
  }
  SUBCASE("the footer does not fit") {
    book.pageFooter().SetHeight(book.paper.cy + 1);
  }
  SUBCASE("no label fits") {
    Book::options(book.header()).suppress = true;
    book.inColumns(ReportKind::Labels, true, book.paper.cy + 1);
  }
  uint32_t number = 1;
  // The call itself reports only that the pages were not formatted. The reason is the root code of
  // the current error.
  CHECK(book.builder().FormatUpToPage(number, book.paper) == error::pageRangeNotFormatted);
  CHECK(QMGetCurrentError()->GetRootCode() == error::noRoomForBody);

  // After a request to stop, the report ends there.
  book.source->SetStopRequested(true);
  // Page 5 is asked for and page 1 is given, which is now the last one.
  CHECK(book.page(5)->GetPageNumber() == 1);
  CHECK(book.formatter().IsLastPageKnown());
}
