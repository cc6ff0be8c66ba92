// What is done with a finished page: its lines and boxes, its picture, finding things on it, keeping it.
#include "output/formatting/book.h"
#include "output/formatting/page_cache.h"
#include "platform/draw/bitmap.h"
#include "report/fields/special_fields.h"
#include "report/objects/drawing_object.h"

using namespace vr;

namespace {

// The tests here format small reports page by page and compare what the finished pages hold with
// compact strings, pixel colours or positions. A report is designed through the sections of a
// book, and asking the book for a page gives the page to look at. Because the design decides where
// pages break, all changes to it come before the first page is asked for. The later tests search
// pages for objects, texts and groups, and the last one keeps handmade pages in a cache without
// drawing them.
constexpr int32_t kLine = Book::kLine;
constexpr Color kRed = rgb(255, 0, 0), kGreen = rgb(0, 255, 0), kBlue = rgb(0, 0, 255);
// Pixels are read with the opaque alpha in the top byte, then red, green and blue, so kRed shows
// up in a picture as 0xFFFF0000.
constexpr uint32_t kWhite = 0xFFFFFFFF;

// "A a1 a2 a3 /A | B b1 b2 b3 b4 | /B C c1 /C"
struct Drawn : Book {
  using Book::Book;
  // The box belongs to the section in which it starts, even when it ends in another one. Each end
  // is measured from the top of its own section, so a bottom of kLine means one line into the end
  // section.
  RDBoxObject& box(RDSection& from, int32_t top, RDSection& to, int32_t bottom, Color fill = kNoColour) {
    return static_cast<RDBoxObject&>(from.AddObject(std::make_unique<RDBoxObject>(
        DrawingSpan{&from, {100, top}, &to, {1900, bottom}}, DrawingPen{}, fill, false)));
  }
  RDLineObject& rule(RDSection& in, int32_t y, DrawingPen pen = {}) {
    return static_cast<RDLineObject&>(
        in.AddObject(std::make_unique<RDLineObject>(DrawingSpan{&in, {0, y}, &in, {3000, y}}, pen)));
  }
  // From top to bottom in lines, "(" and ")" for an open edge, and behind "@" the left edge in later columns.
  std::string shapes() {
    std::string all;
    // The last page ends the loop. The bar is added before the next page is read, so pages without
    // shapes still count: "[0,3] |  | " is three pages with one box on the first.
    for (uint32_t number = 1;; ++number) {
      const Ref<PFFormattedPage> one = page(number);
      for (auto* list : {&one->GetBoxes(), &one->GetLines()})
        for (auto& shape : *list) {
          // Dividing by kLine drops the rest, so a piece lower than one line ends where it starts,
          // as in "(0,0]".
          const Rect& rect = shape->GetRect();
          all += (shape->IsTopEdgeDrawn() ? "[" : "(") + std::to_string(rect.top / kLine) + "," +
                 std::to_string(rect.bottom / kLine) + (shape->IsBottomEdgeDrawn() ? "]" : ")") +
                 (rect.left > 100 ? "@" + std::to_string(rect.left) : "");
        }
      if (one->lastPage) return all;
      all += " | ";
    }
  }
};

// An inch has 1440 twips, so one pixel covers 15 of them, and a point at 2500 twips falls on pixel
// 166.
uint32_t pixelAt(const Bitmap& picture, Point twips) {  // 96 dots an inch
  return picture.row(twips.y / 15)[twips.x / 15];
}

// The path is one level deep and names a group by its number alone.
GroupPath pathOf(uint32_t group) {
  return {1, {group}};
}

}  // namespace

// The expected strings follow from the row of lines above. With a box from header to footer, page
// 1 holds "A a1 a2 a3 /A" and gives "[0,5]"; B fills page 2 and leaves its footer to page 3, so
// its box is open there and goes on as "(0,1]" before C's "[1,4]".
TEST_CASE("Lines and boxes across sections, columns and pages") {
  const struct {
    const char* what;
    // A plain function pointer is enough because the designs capture nothing; all they change is
    // the book they are given.
    void (*design)(Drawn&);
    const char* shapes;
  } cases[] = {
      {"around each record", [](Drawn& b) { b.box(b.details(), 0, b.details(), kLine); },
       "[1,2][2,3][3,4] | [1,2][2,3][3,4][4,5] | [2,3]"},
      {"around each group", [](Drawn& b) { b.box(b.header(), 0, b.footer(), kLine); },
       "[0,5] | [0,5) | (0,1][1,4]"},
      {"closed at page breaks",
       [](Drawn& b) { b.box(b.header(), 0, b.footer(), kLine).closeAtPageBreak = true; },
       "[0,5] | [0,5] | [0,1][1,4]"},
      {"a line under each header", [](Drawn& b) { b.rule(b.header(), kLine); }, "[1,1] | [1,1] | [2,2]"},
      {"from each header to the first record",
       [](Drawn& b) {
         b.box(b.header(), 0, b.details(), kLine);
         // Four lines to a page give "A a1 a2 a3 | /A B b1 b2 | b3 b4 /B C | c1 /C". C's header is
         // the last line of page 3, so its box has to wait for c1 on page 4.
         b.paper.cy = 4 * kLine;
       },
       "[0,2] | [1,3] | [3,4) | (0,1]"},
      {"from each header to records that only a view of the group shows",
       [](Drawn& b) {
         b.box(b.header(), 0, b.details(), kLine);
         Drawn::options(*b.details().GetArea()).hideForDrillDown = true;
         // Without records the pages are "A /A B | /B C /C". A and C close their boxes at the
         // header's end, but B's header is cut off from what follows by the page break: its box
         // stays open and has no piece on page 2.
         b.paper.cy = 3 * kLine;
       },
       "[0,1][2,3) | [1,2]"},
      {"from the report's header to the first record",
       [](Drawn& b) {
         RDSection& first = b.section(AreaKind::Report, true);
         b.show(first, "'Title'");
         // Title, A and a1 take the first three lines. The report's header comes once, so the
         // later pages have no box.
         b.box(first, 0, b.details(), kLine);
       },
       "[0,3] |  | "},
      {"its footer is suppressed",
       [](Drawn& b) {
         b.box(b.header(), 0, b.footer(), kLine);
         b.options(b.footer()).suppress = true;
         // All groups fit on one page here. Without footers they are 4, 5 and 2 lines high, and
         // each box ends with the last record of its group.
         b.paper.cy = 20 * kLine;
       },
       "[0,4][4,9][9,11]"},
      {"its header is suppressed",
       [](Drawn& b) {
         b.box(b.header(), 0, b.footer(), kLine);
         b.options(b.header()).suppress = true;
         // With the footers back and the headers gone the heights are again 4, 5 and 2, so the
         // string is the same, though each box now starts at a first record.
         b.paper.cy = 20 * kLine;
       },
       "[0,4][4,9][9,11]"},
      {"its end section was removed",
       [](Drawn& b) {
         RDSection& end = b.addSection(b.footer());
         b.box(b.header(), 0, end, 3 * kLine);
         // With its end section gone, the box shrinks to the header in which it starts and no
         // longer reaches for the 3 lines it was given.
         b.report.definition().RemoveSection(end, true);
       },
       "[0,1] | [0,1] | [1,2]"},
      {"from the page header to the page footer",
       [](Drawn& b) {
         b.show(b.pageHeader(), "'^'");
         b.show(b.pageFooter(), "'_'");
         b.box(b.pageHeader(), 0, b.pageFooter(), kLine);
         // Header and footer leave 7 lines for the body, and its 14 lines fill two pages.
         b.paper.cy = 9 * kLine;
       },
       "[0,9] | [0,9]"},
      {"in each column",
       [](Drawn& b) {
         b.box(b.header(), 0, b.footer(), kLine);
         b.inColumns(ReportKind::MultipleColumns, true);
         b.report.definition().settings.layout.formatGroups = true;
         b.paper.cy = 8 * kLine;
       },
       "[0,5][5,8)(0,3]@2200[3,6]@2200"},
      {"around all columns of each group",
       [](Drawn& b) {
         b.box(b.header(), 0, b.footer(), kLine);
         b.inColumns(ReportKind::MultipleColumns, false);
         // Records fill a row before the next one starts, so the three of A take two rows. With
         // header and footer that makes 4 lines, as it does for B, and the page is full.
         b.paper.cy = 8 * kLine;
       },
       "[0,4][4,8] | [0,3]"},
      {"around all columns of each group, whose footer is suppressed",
       [](Drawn& b) {
         b.box(b.header(), 0, b.footer(), kLine);
         b.options(b.footer()).suppress = true;
         b.inColumns(ReportKind::MultipleColumns, false);
         // Without footers the groups take 3, 3 and 2 lines. The boxes have to enclose the whole
         // last row, also where it holds one record, as in A.
         b.paper.cy = 8 * kLine;
       },
       "[0,3][3,6][6,8]"},
      {"the same upon a high picture",
       [](Drawn& b) {
         b.box(b.header(), 0, b.footer(), kLine);
         b.options(b.footer()).suppress = true;
         b.inColumns(ReportKind::MultipleColumns, false);
         b.pageHeader().SetHeight(7 * kLine);
         // The body is printed over the header that underlies it, so these 7 lines take no room
         // and the boxes stay where they were in the case before.
         b.options(b.pageHeader()).underlaySection = true;
         b.paper.cy = 8 * kLine;
       },
       "[0,3][3,6][6,8]"},
      {"around all columns of each group, and over pages",
       [](Drawn& b) {
         b.box(b.header(), 0, b.footer(), kLine);
         b.inColumns(ReportKind::MultipleColumns, true);
         // Records now run down before they go to the next column. A's three fill the page below
         // their header and push the footer to page 2, while B's four stand there in two columns
         // of two.
         b.paper.cy = 4 * kLine;
       },
       "[0,4) | (0,1][1,4) | (0,1][1,4]"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    // A new book for each case keeps the paper size and options of one design out of the next.
    Drawn book;
    c.design(book);
    CHECK(book.shapes() == c.shapes);
  }
}

TEST_CASE("A frame around a group is one box on each page, also when the groups within it are indented") {
  Drawn book({"a1", "a2", "a3", "a4", "a5"});
  RDFieldDefinition& own = book.report.field("T.Amount");
  RDGroupAreaPair& inner = book.report.addGroup(own);
  RDGroupOptions options(&own, 0, vrAscendingOrder);
  options.hierarchical = true;
  options.SetInstanceIdField(&own);
  // Each record names the record with half its amount as its parent. For the amounts 1 to 5 the
  // parents are 0, 1, 1, 2 and 2, so a4 and a5 come below a2, and a3 after them.
  options.SetParentIdField(&book.report.addFormula("Boss", "Truncate ({T.Amount} / 2)"));
  inner.SetGroupCondition(options);
  inner.groupIndent = 300;
  // Without height the inner headers and footers take no lines, and just A, the records and /A
  // count towards the page.
  for (RDArea* area : {&inner.GetHeaderArea(), &inner.GetFooterArea()}) area->GetSections()[0]->SetHeight(0);
  book.box(book.header(), 0, book.footer(), kLine);
  CHECK(book.read() == "A a1 a2 a4 a5 | a3 /A");
  // The inner groups are indented by 300 per level, but the frame keeps its left edge, since
  // shapes() would add "@" for one further right.
  CHECK(book.shapes() == "[0,5) | (0,2]");
}

TEST_CASE("A box ends where its section is cut, if that is where it ends") {
  Drawn book({"a1", "a2"}, "1\r\n2\r\n3\r\n4");
  RDFieldObject& memo = book.showNotes(book.details(), false);
  const int32_t left = memo.GetPosition().x;
  memo.SetRect({left, 2 * kLine, left + 1400, 4 * kLine});  // right below the box; it moves to the next page
  book.details().SetHeight(4 * kLine);
  // This allows the section to be divided between two pages; kept together, a2 would move as a
  // whole.
  Book::options(book.details()).keepTogether = false;
  book.paper.cy = 8 * kLine;
  book.box(book.details(), 0, book.details(), 2 * kLine);
  CHECK(book.read() == "A a1 a2 | 1 2 3 4 /A");
  CHECK(book.shapes() == "[1,3][5,7] | ");
}

TEST_CASE("A line at the top of its section is not cut off where that begins the page") {
  Drawn book;
  book.rule(book.header(), 0, {.thickness = 60});
  // At the top of the page the line moves down by its thickness of 60, as half of it or more would
  // otherwise lie outside.
  CHECK(book.page(1)->GetLines()[0]->GetRect() == Rect{0, 60, 3000, 60});
  // C's header comes below /B on this page, so there is room above the line and it stays at the
  // section's edge.
  CHECK(book.page(3)->GetLines()[0]->GetRect() == Rect{0, kLine, 3000, kLine});
}

TEST_CASE("A box to the bottom of a section follows a memo over its pages") {
  std::string notes = "1";
  for (int line = 2; line <= 9; ++line) notes += "\r\n" + std::to_string(line);
  Drawn book({"a1", "a2"}, notes);
  book.showNotes(book.details(), false);
  book.options(book.details()).keepTogether = false;
  // The designed bottom of one line is just the least height: for a1, which has no long memo, the
  // box is "[1,2]", while the one of a2 grows with the nine lines of notes.
  book.box(book.details(), 0, book.details(), kLine).extendToBottomOfSection = true;
  CHECK(book.shapes() == "[1,2][2,5) | (0,5) | (0,0]");
}

TEST_CASE("Backgrounds lie below boxes, and boxes below lines") {
  Drawn book;
  book.options(book.details()).backColor = kRed;
  // The line is added before the box, and to another section, so the order of adding cannot be
  // what puts it on top.
  book.rule(book.details(), 150, {.thickness = 60, .colour = kBlue});
  book.box(book.header(), 0, book.footer(), kLine, kGreen);
  const Ref<PFFormattedPage> page = book.page(1);
  auto picture = std::make_shared<Bitmap>(400, 200);
  CDC dc = CDC::onBitmap(picture);
  QMDrawContext context(dc);
  constexpr Point kOrigin{300, 600};

  // The clip rectangle is given in the picture's place, so it has to be moved by the same origin
  // as the page. This part comes before the full drawing, which would colour the pixels that must
  // still be white.
  CHECK(page->DrawClipped(context, Rect{0, 3 * kLine, 4000, 4 * kLine}.moved(kOrigin), kOrigin) == 0);
  CHECK(pixelAt(*picture, kOrigin + Point{2500, kLine + 30}) == kWhite);
  CHECK(pixelAt(*picture, kOrigin + Point{2500, 3 * kLine + 30}) == 0xFFFF0000);
  page->Draw(context, kOrigin);
  // The header has no background and x = 2500 lies right of the box, which ends at 1900. The next
  // three pixels lie in the first record: beside the box, inside it, and inside it on the line.
  CHECK(pixelAt(*picture, kOrigin + Point{2500, 30}) == kWhite);
  CHECK(pixelAt(*picture, kOrigin + Point{2500, kLine + 30}) == 0xFFFF0000);
  CHECK(pixelAt(*picture, kOrigin + Point{1500, kLine + 30}) == 0xFF00FF00);
  CHECK(pixelAt(*picture, kOrigin + Point{1500, kLine + 120}) == 0xFF0000FF);

  CHECK(page->GetContentHeight() == 5 * kLine);
  CHECK(page->GetContentWidth(2000) == 2000);
  CHECK(page->GetContentWidth(3000) == 2000);
}

TEST_CASE("An object is cut off at the edge of its section") {
  Book book;
  // Columns make the section narrower than the object in it, so that there is something to cut
  // off.
  book.inColumns(ReportKind::MultipleColumns, true);
  RDFieldObject& wide = book.show(book.details(), "'.'");
  RDAdornmentType border = *wide.GetAdornment();
  border.edit().backColour = kRed;
  // The border is a copy of the object's own, so the new colour has to be handed back.
  must(wide.SetAdornment(border));
  auto picture = std::make_shared<Bitmap>(400, 200);
  CDC dc = CDC::onBitmap(picture);
  QMDrawContext context(dc);
  book.page(1)->Draw(context);
  // The section's edge lies between these two pixels, and the object would cover both.
  CHECK(pixelAt(*picture, {1950, kLine + 30}) == 0xFFFF0000);
  CHECK(pixelAt(*picture, {2050, kLine + 30}) == kWhite);
  // Drawing has to take back its clipping, or whatever is drawn next in this context would be cut
  // as well.
  CHECK(dc.GetClipBox() == Rect{0, 0, 400, 200});
}

TEST_CASE("What lies at a point") {
  Drawn book;
  RDReportObject* group = book.header().GetObjects()[0];
  RDReportObject* item = book.details().GetObjects()[0];
  RDReportObject& above = book.show(book.details(), "'x'");
  above.SetPosition({1000, 0});
  RDReportObject& hidden = book.show(book.details(), "'y'");
  // This object lies exactly on the item and was added later, yet the item is found: a hidden
  // object gives way to a shown one. At 6000, where nothing else lies, the hidden one is found.
  hidden.SetPosition({0, 0});
  RDReportObject& hiddenAlone = book.show(book.header(), "'z'");
  hiddenAlone.SetPosition({6000, 0});
  for (RDReportObject* object : {&hidden, &hiddenAlone}) {
    RDReportObjectFormat format = *object->GetObjectFormat();
    format.edit().shown = false;
    must(object->SetObjectFormat(format));
  }
  RDReportObject& empty = book.show(book.header(), "''");
  empty.SetPosition({2000, 0});
  // The box covers the point at 1200 in the details and was added last, but the field there is
  // still the one that is found.
  book.box(book.details(), 0, book.details(), kLine);
  const Ref<PFFormattedPage> page = book.page(1);
  const struct {
    Point point;
    RDReportObject* object;
  } cases[] = {
      {{0, 0}, group},         {{0, kLine - 1}, group},   {{0, kLine}, item},
      {{1200, kLine}, &above}, {{1400, 0}, nullptr},  // the right edge is outside
      {{-1, 0}, nullptr},      {{0, 5 * kLine}, nullptr}, {{2000, 0}, &empty},
      {{6000, 0}, &hiddenAlone},
  };
  for (auto& c : cases) {
    RDReportObject* found = nullptr;
    // A miss returns 31565 and leaves the pointer null.
    CHECK(page->GetObjectAt(c.point, found) == (c.object ? 0 : 31565));
    CHECK(found == c.object);
  }
  // The root code differs from the code returned for a miss, and it can still be read after the
  // two hits that end the table.
  CHECK(QMGetCurrentError()->GetRootCode() == 31561);

  const auto parameters = makeRef<DSReportParameters>(&book.report.document());
  DrillDownInfo info;
  CHECK(page->GetObjectInfoAt(*parameters, {4000, 0}, info) == 31560);
  CHECK(page->GetObjectInfoAt(*parameters, {10, kLine}, info) == 31560);  // nothing lies below details
  // A group header can be opened, so it fills the info with the page and the point as they were
  // asked for.
  CHECK(book.page(2)->GetObjectInfoAt(*parameters, {10, 20}, info) == 0);
  CHECK(info.pageNumber == 2);
  CHECK(info.place == Point{10, 20});
  GroupPath path;
  std::string name;
  CHECK(book.page(2)->HitTest({10, 20})->GetDrillDownPath(*parameters, {10, 20}, path, name) == 0);
  CHECK(name == "B");
}

TEST_CASE("A text is found in reading order, both ways") {
  Book book({"a1", "a2"});
  // The objects are added against their order on the page: "cab" has index 2 but stands left of
  // "ba ba", which has index 1.
  book.show(book.details(), "'ba ba'").SetPosition({3000, 0});
  book.show(book.details(), "'cab'").SetPosition({1500, 0});
  const Ref<PFFormattedPage> page = book.page(1);
  // The details of record 0 are one section, and those of the next record follow directly.
  const int32_t first = page->FindSection(page->FindSectionForGroup(0, 2)), second = first + 1;
  const struct {
    const char* text;
    // A cursor holds section, object index and character. The search follows the objects from left
    // to right, so after the "b" at {first, 2, 2} comes {first, 1, 0}, although its index is
    // lower.
    TextCursor from;
    bool forward;
    std::optional<TextCursor> found;
  } cases[] = {
      {"b", {}, true, {{first, 2, 2}}},
      {"b", {first, 2, 3}, true, {{first, 1, 0}}},
      {"b", {first, 1, 1}, true, {{first, 1, 3}}},
      {"b", {first, 1, 4}, true, {{second, 2, 2}}},
      {"b", {}, false, {{second, 1, 3}}},
      {"b", {second, 1, 3}, false, {{second, 1, 0}}},
      {"b", {second, 2, 2}, false, {{first, 1, 3}}},
      {"a2", {first}, false, {}},
      {"", {}, true, {}},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    TextCursor cursor = c.from;
    // Forward, the character at the cursor is still looked at; backward, it is passed over, and an
    // empty cursor means the end of the page. A search without result, also one for an empty text,
    // leaves the cursor alone.
    CHECK(page->FindText({c.text}, cursor, c.forward) == c.found.has_value());
    CHECK(cursor == c.found.value_or(c.from));
  }
}

TEST_CASE("Where a group stands") {
  Book book;
  RDGroupNameFieldDefinition* name = nullptr;
  must(book.report.fields().GetGroupNameField(GroupOwner::Report, 0, name));
  book.show(book.footer(), *name);
  const Ref<PFFormattedPage> page = book.page(3);  // /B C c1 /C

  GroupPath c;
  std::string text;
  // Records count from 0 over the whole report, so c1 is 7 and b4 is 6. Level 1 is the group and
  // level 2 its details.
  REQUIRE(page->FindSectionForGroup(7, 1)->GetGroupPath(c, &text));
  CHECK(text == "C");
  CHECK_FALSE(page->FindSectionForGroup(7, 2)->GetGroupPath(c = {}, &text));  // its details
  CHECK_FALSE(page->FindSectionForGroup(6, 1)->IsHeader());
  CHECK(page->FindSectionForGroup(0, 1) == nullptr);

  // The path was emptied for the failed call above and has to be read again before the numbers of
  // B and A are derived from it.
  REQUIRE(page->FindSectionForGroup(7, 1)->GetGroupPath(c, &text));
  const GroupPath b = pathOf(c.entry[0] - 1), a = pathOf(c.entry[0] - 2);
  CHECK(page->FirstBodySection()->MatchesGroupItem(b));
  CHECK_FALSE(page->FirstBodySection()->MatchesGroupItem(c));
  using Match = PFFormattedPage::GroupMatch;
  // The sections count from 0: /B, C, c1, /C. Going forward, the footer with the group's name wins
  // over the header at 1. If the range ends at 2, the header is found, and backward from 2 the
  // record is enough.
  CHECK(page->FindGroupSection(c, {.countVisibleOnly = true}) == Match{3, true});  // by its name
  CHECK(page->FindGroupSection(c, {.to = 2, .countVisibleOnly = true}) == Match{1, true});
  CHECK(page->FindGroupSection(c, {.from = 2, .forward = false, .countVisibleOnly = true}) == Match{2, true});
  CHECK(page->FindGroupSection(a, {.countVisibleOnly = true}) == std::nullopt);
  // A has no section on this page. An inexact search then settles for the header at 1 and says
  // with false that it is not the group asked for.
  CHECK(page->FindGroupSection(a, {.countVisibleOnly = true, .exact = false}) == Match{1, false});
}

TEST_CASE("The cache keeps the first page, the last, and the three that were used last") {
  Book book;
  RDFormattedReport& view = book.formatter().GetDataSource()->GetFormattedReport();
  PFPageCache cache;
  auto add = [&](uint32_t number) {
    auto page = makeRef<PFFormattedPage>(number, Size{}, nullptr, view);
    // The mark has to be set before the page is added, so that the cache can know it as the last
    // one.
    page->lastPage = number == 9;
    cache.Add(page);
    return page;
  };
  auto held = [&] {
    std::string numbers;
    for (uint32_t number = 1; number <= 9; ++number)
      if (cache.Find(number)) numbers += std::to_string(number);
    return numbers;
  };
  const Ref<PFFormattedPage> first = add(1), last = add(9), second = add(2);
  // Pages 1 and 9 are added a second time as new objects, but the checks below find the old ones.
  // Page 5 is the fourth besides them and drives out page 2.
  for (uint32_t number : {1, 9, 3, 4, 5}) add(number);
  CHECK(cache.Find(1) == first);
  CHECK(cache.Find(9) == last);
  // The one reference left is the test's own, so the cache has let go of the page.
  CHECK(second->GetRefCount() == 1);
  // The page asked about need not be in the cache. Finding page 3 also counts as using it, so page
  // 6 drives out 4 and not 3.
  CHECK(cache.FindNext(*second)->GetPageNumber() == 3);
  add(6);
  CHECK(held() == "13569");
  // Discarding spares neither the last page here nor the first one below.
  cache.DiscardFrom(5);
  CHECK(held() == "13");
  cache.DiscardFrom(1);
  CHECK(held() == "");
}
