/*
 * Checks what a cross-tab shows and how it is cut over pages and sheets, by comparing it as plain
 * text. The tests on a MadeCrossTab format values made by hand: format() makes one page and
 * replaces the state it is given, so a loop goes on for as long as findSplitState() finds the grid
 * in that state, while the sheets to the right are pieces linked by GetNextPiece(). The tests on a
 * Book place a cross-tab in a section of a report and look for words in the text that read() gives
 * for its pages.
 */
#include <set>

#include "engine/grids/cross_tab_definition.h"
#include "made_cross_tab.h"
#include "output/formatting/book.h"
#include "output/formatting/subreport/customers.h"
#include "support/cross_tab.h"

using namespace vr;

// Each change is made to a new grid before Layout() and format(), so no case sees the options of
// another. The digits tell where a number comes from: 10 * (row + 1) + column + 1, so 32 belongs
// to the third row and the second column, wherever the style puts it.
TEST_CASE("a grid shows its rows, columns and headings as its style says") {
  const struct {
    void (*change)(MadeCrossTab&);
    std::string text;
  } cases[] = {
      {[](MadeCrossTab&) {},
       "2024 2025 Total | France Lyon 11 12 13 | Paris 21 22 23 | Total 31 32 33 | Spain Madrid 41 42 43 | "
       "Total 51 52 53 | Total 61 62 63"},
      {[](MadeCrossTab& grid) {
         // Only the places change, not the numbers: the grand total of the rows keeps 61 to 63 and
         // moves to the top, and within each row the third number comes first.
         grid.options().totalsFirst = {true, true};
       },
       "Total 2024 2025 | Total 63 61 62 | France Total 33 31 32 | Lyon 13 11 12 | Paris 23 21 22 | "
       "Spain Total 53 51 52 | Madrid 43 41 42"},
      {[](MadeCrossTab& grid) { grid.options().indentRowLabels = true; },
       "2024 2025 Total | Lyon 11 12 13 | Paris 21 22 23 | France 31 32 33 | Madrid 41 42 43 | "
       "Spain 51 52 53 | Total 61 62 63"},
      {[](MadeCrossTab& grid) { grid.object->GetStyle().SetHidesGrandTotal(Axis::Rows, true); },
       "2024 2025 Total | France Lyon 11 12 13 | Paris 21 22 23 | Total 31 32 33 | Spain Madrid 41 42 43 | "
       "Total 51 52 53"},
      {[](MadeCrossTab& grid) { grid.object->GetStyle().SetHidesGrandTotal(Axis::Columns, true); },
       "2024 2025 | France Lyon 11 12 | Paris 21 22 | Total 31 32 | Spain Madrid 41 42 | Total 51 52 | "
       "Total 61 62"},
      {[](MadeCrossTab& grid) {  // Without groups, the only column has all values.
         // The group must go before fill(), which asks the definition for the field of each level.
         // The one name "" then makes a column of level 0, and that stays although grand totals of
         // columns are hidden, as no other column could show the values.
         grid.definition().Delete(Axis::Columns, 1);
         grid.fill({"France/Lyon", "France", ""}, {""});
         grid.object->GetStyle().SetHidesGrandTotal(Axis::Columns, true);
       },
       "Total | France Lyon 11 | Total 21 | Total 31"},
      {[](MadeCrossTab& grid) {
         grid.options().suppressEmpty = {true, true};
         // A made cell with the value 0 answers a null pointer for its bytes, which counts as
         // empty. So this empties the row of Paris, and the next line the column of 2025.
         for (uint32_t column = 0; column < 3; ++column) grid.cell(1, column).value = 0;
         for (uint32_t row = 0; row < 6; ++row) grid.cell(row, 1).value = 0;
       },
       "2024 Total | France Lyon 11 13 | Total 31 33 | Spain Madrid 41 43 | Total 51 53 | Total 61 63"},
      {[](MadeCrossTab& grid) {  // France adds up to nothing, but names its cities.
         // Rows 2, 3 and 4 are France, Madrid and Spain. France stays as a heading without
         // numbers, as Lyon and Paris are indented under it and have values. Spain goes, as its
         // only city is empty too.
         grid.options().indentRowLabels = grid.options().suppressEmpty.rows = true;
         for (uint32_t row : {2, 3, 4})
           for (uint32_t column = 0; column < 3; ++column) grid.cell(row, column).value = 0;
       },
       "2024 2025 Total | Lyon 11 12 13 | Paris 21 22 23 | France | Total 61 62 63"},
      {[](MadeCrossTab& grid) {  // So does a total that repeats a cube's member.
         grid.options().indentRowLabels = true;
         // The hidden rows are France, Spain and the grand total. With indented labels the first
         // two are still shown with their numbers, as they name the cities of their group, while
         // the grand total goes.
         for (uint32_t row : {2, 4, 5}) grid.values->GetNode(Axis::Rows, row).hidden = true;
       },
       "2024 2025 Total | Lyon 11 12 13 | Paris 21 22 23 | France 31 32 33 | Madrid 41 42 43 | "
       "Spain 51 52 53"},
      {[](MadeCrossTab& grid) { grid.suppress(kSuppressSubtotalFlag); },
       "2024 2025 Total | France Lyon 11 12 13 | Paris 21 22 23 | Spain Madrid 41 42 43 | Total 61 62 63"},
      {[](MadeCrossTab& grid) {  // What a top N leaves out is no subtotal.
         // fill() makes new values, so it has to come before the node is marked. Row 2 then has
         // the level of a country but no cities: it keeps 31 and 32, while the subtotal of France,
         // 21 and 22, is left out.
         grid.fill({"France/Lyon", "France", "others", ""}, {"2024", ""});
         grid.values->GetNode(Axis::Rows, 2).isOthers = true;
         grid.suppress(kSuppressSubtotalFlag);
       },
       "2024 Total | France Lyon 11 12 | Others Total 31 32 | Total 41 42"},
      {[](MadeCrossTab& grid) { grid.suppress(kSuppressLabelFlag); },
       "2024 2025 Total | Lyon 11 12 13 | Paris 21 22 23 | Total 31 32 33 | Madrid 41 42 43 | "
       "Total 51 52 53 | Total 61 62 63"},
  };
  for (auto& c : cases) {
    MadeCrossTab grid;
    c.change(grid);
    grid.object->Layout();
    CHECK(textOf(*grid.format()) == c.text);
  }
}

// Walks through all pages for many heights, once with content and once for the size only. Both
// passes have to show the same rows in the same order, none twice and none lost, or a size
// measured in advance would not match the page made later.
TEST_CASE_FIXTURE(MadeCrossTab, "each page goes on with the row that the last one had no room for") {
  options().suppressEmpty.rows = true;
  for (uint32_t column = 0; column < 3; ++column) cell(1, column).value = 0;
  // A subtotal that is higher than the rows of cities makes the breaks depend on which row comes
  // next, not just on how many.
  definition().GetAt(Axis::Rows, 1)->GetCellAt(0)->GetObjectAt(0)->SetSize({800, 500});  // higher subtotals
  object->Layout();
  const int32_t whole = format()->GetOuterRect().bottom;
  // The heights end a little above that of the whole grid, so the last of them has it all on one
  // page.
  for (int32_t height = 1200; height < whole + 40; height += 20) {
    CAPTURE(height);
    std::vector<uint32_t> rows, rowsOfSizes;
    for (bool onlySize : {false, true}) {
      // The state starts empty for each pass, as the second one begins at the first page again.
      Ref<FLVariableSnapshot> state;
      do {
        // With noRetry a lack of room is an error, on which must() fails, in place of a dropped
        // piece.
        const Piece page =
            format(state, {.reader = *reader, .measuring = context, .bottomLimit = height, .noRetry = true},
                   onlySize);
        REQUIRE(page);
        CHECK(page->GetOuterRect().bottom <= height);
        for (const PFGridBand& row : page->GetBands(Axis::Rows))
          (onlySize ? rowsOfSizes : rows).push_back(row.line);
      } while (findSplitState(state.get(), *object));
    }
    // The lines are those of the values, so the empty row 1 leaves a gap in the numbers: 0 and
    // then 2.
    CHECK(rows == std::vector<uint32_t>{0, 2, 3, 4, 5});
    CHECK(rowsOfSizes == rows);
  }
}

// Such a grid keeps the room of its headings, on however many pages that takes.
TEST_CASE_FIXTURE(MadeCrossTab, "a grid without a row or a column to show does not fill pages") {
  // Formats pages until the state has no more of the grid, and answers how many there were. The
  // limit of 9 ends the loop if the grid would go on without end, so that the count is wrong and
  // the test does not hang.
  auto countPages = [&](int32_t height) {
    Ref<FLVariableSnapshot> state;
    int pages = 0;
    do {
      const Piece page = format(state, {.reader = *reader, .measuring = context, .bottomLimit = height});
      REQUIRE(page);
      CHECK(page->GetCells().empty());
      bool kept = false;
      // The cut writes to the state that format() has just made for the next page. The loop asks
      // that same state whether something is left.
      SplitRequest cut{.breakLine = height, .pageStateOut = state.get()};
      // A piece without cells may still reach below the page with its headings, and is then cut at
      // the page's end like any other object.
      if (page->GetOuterRect().bottom > height) must(page->Split(kept, cut));
    } while (++pages < 9 && findSplitState(state.get(), *object));
    return pages;
  };
  for (Axis axis : kAxes) {
    // New values for each axis also undo the hidden columns or the empty cells of the round
    // before.
    fill({"France/Lyon", "France", ""}, {"2024", ""});
    // For the rows, all cells are empty and empty rows are left out. For the columns, the cells
    // have values but both columns are hidden, so the two axes lose their bands in different ways.
    for (uint32_t row = 0; row < 3; ++row)
      for (uint32_t column = 0; column < 2; ++column) cell(row, column).value = axis == Axis::Rows ? 0 : 1;
    options().suppressEmpty.rows = axis == Axis::Rows;
    for (uint32_t column = 0; column < 2; ++column)
      values->GetNode(Axis::Columns, column).hidden = axis == Axis::Columns;
    // With 200 more than the headings need, one page is enough. With half of their height, the
    // pages go on but come to an end after three.
    CHECK(countPages(object->GetColumnLabelBandHeight() + 200) == 1);
    CHECK(countPages(object->GetColumnLabelBandHeight() / 2) == 3);
  }
}

// The same lack of room has two outcomes. At first the piece is dropped and leaves nothing in the
// state, so the next page starts it from its first row. With noRetry there is no better page to
// wait for, and Format() answers an error.
TEST_CASE_FIXTURE(MadeCrossTab, "a grid without room moves to the next page, unless that has no more") {
  Ref<FLVariableSnapshot> state;
  FormatRequest request{.reader = *reader, .measuring = context, .bottomLimit = 500};
  CHECK_FALSE(format(state, request));
  CHECK_FALSE(findSplitState(state.get(), *object));
  request.noRetry = true;
  // The piece is made here and not by format(), since that passes the error to must() and would
  // not return it. The state is no longer null, as the call above has replaced it.
  MadeFormatted piece(*object, values);
  bool dropped = false;
  request.pageStateOut = state.get();
  CHECK(piece.Format(dropped, request) == error::gridDoesNotFit);
}

// Positions count on across the sheets, so x / sheet is the number of a piece's sheet, and x %
// sheet its distance from the left edge of that.
TEST_CASE_FIXTURE(MadeCrossTab, "a wide grid goes on at the left of the next sheets") {
  object->SetPosition({0, 0});
  const int32_t columnWidth = definition().GetAt(Axis::Columns, 1)->GetRect().width();
  // This has room for the labels of the rows and one column, but not for two columns beside them.
  const int32_t sheet = object->GetRowLabelBandWidth() + columnWidth + 400;
  // The text is cut at its second bar: the first ends the column headings, the second the first
  // row. "2024 | France Lyon 11 | Paris 21" gives "2024 | France Lyon 11".
  auto rowOnSheets = [&] {  // the column headings and the first row of each piece, by its sheet
    std::string all;
    Ref<FLVariableSnapshot> state;
    const Piece first = format(state, {.reader = *reader, .measuring = context, .rightLimit = sheet});
    for (const PFFormattedGridObject* piece = first.get(); piece; piece = piece->GetNextPiece()) {
      if (piece != first.get()) CHECK(piece->GetPosition().x % sheet == 60);
      const std::string text = textOf(*piece);
      all += std::to_string(piece->GetPosition().x / sheet) + ": " +
             text.substr(0, text.find(" |", text.find(" |") + 1)) + "\n";
    }
    return all;
  };
  // The second sheet has two columns, as they use the room that the labels take on the first. Once
  // the labels are repeated there, one column is left for each sheet, and the grid needs a third.
  CHECK(rowOnSheets() == "0: 2024 | France Lyon 11\n1: 2025 Total | 12 13\n");
  options().repeatRowLabels = true;
  CHECK(rowOnSheets() == "0: 2024 | France Lyon 11\n1: 2025 | France Lyon 12\n2: Total | France Lyon 13\n");
  // Without this option the grid is not divided between columns: it is one piece that runs over
  // the edge of the sheet.
  options().keepColumnsTogether = false;
  CHECK(rowOnSheets() == "0: 2024 2025 Total | France Lyon 11 12 13\n");
}

TEST_CASE_FIXTURE(MadeCrossTab,
                  "a column that has no room beside the names of the rows stands on the next sheet") {
  const int32_t names = object->GetRowLabelBandWidth();
  const int32_t column = definition().GetAt(Axis::Columns, 1)->GetRect().width();
  // The sheets below are measured from the width of the names. A column has to fit well within
  // names + 500, or it would have no room on a sheet of its own either.
  REQUIRE(names > column + 500);
  // The spare room of 500 decides the cases. At the left edge, names + column + 500 holds one
  // column beside the names, but a grid that starts at 600 has used up more than the spare room,
  // so its first sheet has the names alone. Later sheets begin at their left edge, and there the
  // column fits again.
  const struct {
    int32_t left, sheet;
    bool repeated;
    std::string text;  // each piece's first lines, by its sheet
  } cases[] = {
      {0, names + 500, false, "0: | France Lyon | Paris\n1: 2024 2025 Total | 11 12 13\n"},
      {0, names + 500, true, "0: | France Lyon | Paris\n1: 2024 2025 Total | 11 12 13\n"},
      {0, names + column + 500, true,
       "0: 2024 | France Lyon 11\n1: 2025 | France Lyon 12\n2: Total | France Lyon 13\n"},
      {600, names + column + 500, true,
       "0: | France Lyon | Paris\n1: 2024 | France Lyon 11\n2: 2025 | France Lyon 12\n3: Total | France Lyon "
       "13\n"},
      {1000, names + 500, false,
       "0: 2024 2025 Total | France Lyon 11 12 13\n"},  // The names end on the next one.
  };
  for (auto& c : cases) {
    CAPTURE(c.left);
    CAPTURE(c.sheet);
    object->SetPosition({c.left, 0});
    options().repeatRowLabels = c.repeated;
    std::string all;
    Ref<FLVariableSnapshot> state;
    const Piece first = format(state, {.reader = *reader, .measuring = context, .rightLimit = c.sheet});
    for (const PFFormattedGridObject* piece = first.get(); piece; piece = piece->GetNextPiece()) {
      // A piece without columns has no column headings, so its text starts with a bar and the cut
      // at the second " |" leaves two rows: "| France Lyon | Paris".
      const std::string text = textOf(*piece);
      // Pieces without headings are passed over, so the text below lists just those that show
      // names.
      if (piece->GetHeadings().empty()) continue;
      all += std::to_string(piece->GetPosition().x / c.sheet) + ": " +
             text.substr(0, text.find(" |", text.find(" |") + 1)) + "\n";
    }
    CHECK(all == c.text);
  }
}

// The three columns of cities and their total share one long name, and the breaks between sheets
// fall inside the group. A piece with few of its columns has to give the name enough width, yet
// must not run over its own sheet for that.
TEST_CASE_FIXTURE(MadeCrossTab, "the name of a group is whole on each sheet that has some of its columns") {
  const RDGroupOptions cities(&report.field("Customers.City"), 0, vrAscendingOrder);
  // The second level has to be there before fill(), as the names with a slash take their field
  // from it.
  must(definition().InsertGroup(Axis::Columns, 2, cities, {}));
  object->SetPosition({0, 0});
  object->Layout();
  const std::string name = "Luxembourg city";
  fill({"France/Lyon", "France", ""}, {name + "/a", name + "/b", name + "/c", name, ""});
  const int32_t column = definition().GetAt(Axis::Columns, 2)->GetRect().width();
  for (int32_t columns : {1, 2, 3}) {
    CAPTURE(columns);
    // Leaves room for one, two or three columns of the designed width, and 900 more by which a
    // column may grow for the name.
    const int32_t sheet = object->GetRowLabelBandWidth() + columns * column + 900;
    Ref<FLVariableSnapshot> state;
    const Piece first = format(state, {.reader = *reader, .measuring = context, .rightLimit = sheet});
    REQUIRE(first->GetNextPiece());
    for (const PFFormattedGridObject* piece = first.get(); piece; piece = piece->GetNextPiece()) {
      // Division of integers rounds down, so this is the left edge of the piece's sheet: with
      // sheets of 5000, a piece at 5060 gives 5000.
      const int32_t left = piece->GetPosition().x / sheet * sheet;
      CHECK(piece->GetPosition().x + piece->GetBands(Axis::Columns).back().rect.right < left + sheet);
      // The character is the ellipsis that ends a name cut short.
      CHECK(textOf(*piece).find("\u2026") == std::string::npos);
    }
  }
}

// A page that has one row of the group gives the name less height than a page with all of them, so
// the name may need more width there.
TEST_CASE_FIXTURE(MadeCrossTab, "the name of a group is whole on each page that has some of its rows") {
  const std::string name = "Luxembourg and all around it";
  fill({name + "/a", name + "/b", name + "/c", name, ""}, {"2024", ""});
  const int32_t whole = format()->GetOuterRect().bottom;
  for (int32_t height = 1400; height < whole; height += 100) {
    CAPTURE(height);
    std::set<int32_t> namesEnd;
    Ref<FLVariableSnapshot> state;
    do {
      const Piece page = format(state, {.reader = *reader, .measuring = context, .bottomLimit = height});
      REQUIRE(page);
      CHECK(textOf(*page).find("\u2026") == std::string::npos);
      // The first column begins where the labels end. One value in the set means that the labels
      // are equally wide on all pages, and the columns stand below each other from page to page.
      namesEnd.insert(page->GetBands(Axis::Columns).front().rect.left);
    } while (findSplitState(state.get(), *object));
    CHECK(namesEnd.size() == 1);
  }
}

// The labels may be widened for the sake of later pages only if the sheet has room for it. With
// 100 to spare the grid stays as wide as on a single page, with 2000 it does not.
TEST_CASE_FIXTURE(MadeCrossTab,
                  "a grid of several pages needs no further sheets for the names of its groups") {
  const std::string name = "Luxembourg and all around it";
  fill({name + "/a", name + "/b", name + "/c", name, ""}, {"2024", ""});
  const Rect whole = format()->GetOuterRect();
  for (const int32_t spare : {100, 2000}) {
    Ref<FLVariableSnapshot> state;
    const Piece page = format(state, {.reader = *reader,
                                      .measuring = context,
                                      .bottomLimit = whole.bottom - 100,
                                      .rightLimit = whole.right + spare});
    REQUIRE(page);
    CHECK((page->GetOuterRect().right == whole.right) == (spare == 100));
  }
}

// The last piece begins on the last sheet that has columns. If the right edge of the grid were
// beyond that sheet, another one would be needed for a border or a line alone.
TEST_CASE_FIXTURE(MadeCrossTab, "no sheet has only the line at the end of a grid") {
  object->SetPosition({0, 0});
  const int32_t column = definition().GetAt(Axis::Columns, 1)->GetRect().width();
  for (VRLineStyle border : {vrLSNoLine, vrLSDoubleLine})
    for (int32_t lineWidth : {0, 20}) {
      RDAdornmentType around = *object->GetAdornment();
      around.edit().leftLineStyle = around.edit().rightLineStyle = border;
      must(object->SetAdornment(around));
      options().lines.SetLineWidth(GridLineKind::CellsRight, lineWidth);
      // The widths go in small steps over more than that of a column, so that the right edge of
      // the grid comes to lie just before, on and just behind the edge of a sheet, for thin and
      // for wide lines.
      const int32_t least = object->GetRowLabelBandWidth() + column;
      for (int32_t sheet = least; sheet < least + column + 200; sheet += 7) {
        CAPTURE(sheet);
        Ref<FLVariableSnapshot> state;
        const Piece first = format(state, {.reader = *reader, .measuring = context, .rightLimit = sheet});
        const PFFormattedGridObject* last = first.get();
        while (last->GetNextPiece()) last = last->GetNextPiece();
        // If the last piece begins at 2060 on sheets of 1000, its sheet is number 2 and the grid
        // has to end at 3000 or before.
        CHECK(first->GetOuterRect().right <= (last->GetPosition().x / sheet + 1) * sheet);
      }
    }
}

// Header, details and footer of the group are suppressed, so the pages have just the report footer
// with the cross-tab and the section after it. Its top moves down the page in small steps, so that
// the break falls before the headings, between rows and before the total.
TEST_CASE("a cross-tab may begin anywhere at the end of a page, and what follows it stands behind it") {
  constexpr int32_t kPage = 12 * Book::kLine;
  for (int32_t top = 900; top < kPage; top += 20) {
    CAPTURE(top);
    Book book({"a1", "a2", "a3", "b1", "b2", "b3", "b4"});
    book.paper = {6000, kPage};
    for (RDSection* section : {&book.header(), &book.details(), &book.footer()})
      Book::options(*section).suppress = true;
    RDSection& footer = book.section(AreaKind::Report, false);
    // Both the section and its area must be free to break, or the cross-tab would move to the next
    // page as a whole.
    Book::options(footer).keepTogether = Book::options(*footer.GetArea()).keepTogether = false;
    addCrossTab(footer, {.rows = {"T.Item"}, .summaries = {{"T.Amount"}}}, {0, top});
    book.show(book.addSection(footer), "'end'");

    const std::string pages = book.read();
    CHECK(pages.ends_with(" end"));
    // 28 is the grand total and so the last number of the cross-tab. If it were missing, find()
    // would give npos, the greatest value, and the comparison would fail.
    CHECK(pages.find("end") > pages.find("28"));
    for (const char* once : {"a1", "a2", "a3", "b1", "b2", "b3", "b4", "28"}) {
      CHECK(pages.find(once) != std::string::npos);
      // The first and the last place are the same if a row is there once, so a row repeated after
      // a page break is found out.
      CHECK(pages.find(once) == pages.rfind(once));
    }
  }
}

// The text is placed 100 below the design of the cross-tab, which is much lower than the grid with
// its seven items. It has to move down by what the grid grows, also when the grid ends on a later
// page.
TEST_CASE("what stands below a cross-tab in its section follows its last row, on whatever page") {
  for (int32_t height = 9; height < 22; ++height) {
    CAPTURE(height);
    Book book({"a1", "a2", "a3", "b1", "b2", "b3", "b4"});
    book.paper = {6000, height * Book::kLine};
    for (RDSection* section : {&book.header(), &book.details(), &book.footer()})
      Book::options(*section).suppress = true;
    RDSection& footer = book.section(AreaKind::Report, false);
    Book::options(footer).keepTogether = Book::options(*footer.GetArea()).keepTogether = false;
    const RDCrossTabObject& grid = addCrossTab(footer, {.rows = {"T.Item"}, .summaries = {{"T.Amount"}}});
    RDFieldObject& end = book.show(footer, "'end'");
    end.SetPosition({0, grid.GetFullRect().bottom + 100});
    footer.SetHeight(end.GetPosition().y + Book::kLine);

    const std::string pages = book.read();
    CHECK(pages.find("end") > pages.find("28"));
    CHECK(pages.find("end") == pages.rfind("end"));
    const Ref<PFFormattedPage> last = book.page(99);
    // Stays 0 until the grid is met, so the distance is checked only where the last page has both.
    // If the text is alone there, it has no grid to be measured from.
    int32_t bottom = 0;
    for (auto& object : last->LastBodySection()->GetObjects())
      if (object->IsGrid())
        bottom = object->GetOuterRect().bottom;
      else if (bottom)
        CHECK(object->GetPosition().y == bottom + 100);
  }
}

// The text stands to the right of the cross-tab's design, but above its last columns.
TEST_CASE("a wide cross-tab below a text that goes over pages stands behind it") {
  for (int32_t words = 5; words <= 50; words += 5) {
    CAPTURE(words);
    Book book({"a1", "a2", "a3", "b1", "b2", "b3", "b4"});
    book.paper = {12000, 12 * Book::kLine};
    for (RDSection* section : {&book.header(), &book.details(), &book.footer()})
      Book::options(*section).suppress = true;
    RDSection& footer = book.section(AreaKind::Report, false);
    Book::options(footer).keepTogether = Book::options(*footer.GetArea()).keepTogether = false;
    RDFieldObject& text = book.show(footer, "ReplicateString ('word ', " + std::to_string(words) + ")");
    Book::letGrow(text, /*keepTogether=*/false);
    const RDCrossTabObject& grid = addCrossTab(
        footer, {.rows = {"T.Group"}, .columns = {"T.Item"}, .summaries = {{"T.Amount"}}}, {0, 300});
    text.SetPosition({grid.GetFullRect().right + 100, 0});
    text.SetSize({600, Book::kLine});

    const std::string pages = book.read();
    // This comes first because a missing 28 gives npos, which would pass the comparison below.
    CHECK(pages.find("28") != std::string::npos);
    CHECK(pages.find("28") > pages.rfind("word"));
  }
}

// The group is on a number, so its values are formatted as such: 2024 becomes "2,024". The column
// marked as the others has no number to format and takes the name from the options.
TEST_CASE_FIXTURE(MadeCrossTab, "a group with a name of its own shows that in place of a number") {
  RDGroupOptions options(&report.field("Orders.Id"), 0, vrAscendingOrder);
  options.SetTopNOthersName("the rest");
  static_cast<RDCrossTabGroup&>(*definition().GetGroup(Axis::Columns, 0)).SetGroupOptions(options);
  const int32_t number = 2024;
  values->GetNode(Axis::Columns, 0).values[0] =
      makeRef<DSCachedDataValue>(&report.field("Orders.Id"), &number);
  values->GetNode(Axis::Columns, 1).isOthers = true;
  CHECK(textOf(*format()).starts_with("2,024 the rest Total | "));
}

// Three groups with three, four and one items share four pages. The total of the first, 3, no
// longer fits on page 1 and stands on page 2 above the start of the second group, so a cross-tab
// that goes on and one that begins can share a page.
TEST_CASE("each group has a cross-tab of its own, and pages know their count") {
  Book book;
  book.paper = {6000, 10 * Book::kLine};
  Book::options(book.details()).suppress = Book::options(book.header()).suppress = true;
  addCrossTab(book.footer(), {.rows = {"T.Item"}, .summaries = {{"T.Amount", vrSTCount}}}, {0, 300});
  Book::options(book.footer()).keepTogether = Book::options(*book.footer().GetArea()).keepTogether = false;
  book.show(book.pageFooter(), "'p' + ToText(PageNumber, 0) + '/' + ToText(TotalPageCount, 0)");
  CHECK(
      book.read() ==  // PageWords reads cells before their headings
      "/A 1 1 1 a3 a2 a1 Total p1/4 | 3 Total Total /B 1 b1 Total p2/4 | 1 1 1 4 Total b4 b3 b2 Total p3/4 | "
      "/C 1 1 Total c1 Total p4/4");
}

// The expected text is the one cell and the titles of both axes. Hiding the grand totals on both
// would leave nothing at all, so the style has no effect here.
TEST_CASE("a cross-tab without any group shows its grand total, also where such totals are left out") {
  for (const bool hides : {false, true}) {
    CAPTURE(hides);
    Book book({"a1", "a2", "a3", "b1", "b2", "b3", "b4"});
    book.paper = {9000, 15000};
    for (RDSection* section : {&book.header(), &book.details(), &book.footer()})
      Book::options(*section).suppress = true;
    RDCrossTabObject& grid =
        addCrossTab(book.section(AreaKind::Report, false), {.summaries = {{"T.Amount"}}});
    for (Axis axis : kAxes) grid.GetStyle().SetHidesGrandTotal(axis, hides);
    grid.Layout();
    CHECK(book.read() == "28 Total Total");
  }
}

// The cross-tab stands in the footer of each group, so the same title comes again and again. The
// pages are compared with and without the option, which needs no knowledge of their exact text.
TEST_CASE("the title of a total is no duplicate of that in the cross-tab above it") {
  const auto pagesWhere = [](bool suppressesDuplicates) {
    Book book;
    book.paper = {9000, 15000};
    addCrossTab(book.footer(), {.rows = {"T.Item"}, .summaries = {"T.Amount"}}, {Book::kWidth, 0})
        .GetDefinition()
        .GetAt(Axis::Rows, 0)
        ->GetTotal()
        ->SetSuppressIfDuplicated(suppressesDuplicates);
    return book.read();
  };
  CHECK(pagesWhere(true) == pagesWhere(false));
}

// A cell as high as the paper leaves no room for the column headings above it, even on an empty
// page. Moving on would never help, so the formatting has to end with an error.
TEST_CASE("a row that is higher than a page fails, and says why") {
  Book book;
  RDSection& footer = book.section(AreaKind::Report, false);
  RDCrossTabObject& grid = addCrossTab(footer, {.rows = {"T.Item"}, .summaries = {{"T.Amount"}}}, {0, 100});
  Book::options(footer).keepTogether = Book::options(*footer.GetArea()).keepTogether = false;
  grid.GetDefinition().GetInnermostCell()->GetObjectAt(0)->SetSize({900, book.paper.cy});
  uint32_t page = 9;
  CHECK(book.builder().FormatUpToPage(page, book.paper));
  CHECK(QMGetCurrentError()->HasCode(error::gridDoesNotFit));
}

// The page has 6 lines. A header of 1 line can be repeated above the rows, but one of 4 or 5 would
// leave too little for the headings and a row, and the cross-tab could not go on.
TEST_CASE("repeated group headers that leave too little room for a row of a cross-tab are left out") {
  for (const int32_t lines : {1, 4, 5}) {
    CAPTURE(lines);
    Book book({"a1", "a2", "a3", "a4", "a5", "a6"});
    book.paper = {9000, 6 * Book::kLine};
    book.group->repeatGroupHeader = true;
    book.header().SetHeight(lines * Book::kLine);
    Book::options(book.details()).suppress = true;
    RDSection& below = book.addSection(book.header());
    Book::options(below).keepTogether = Book::options(*below.GetArea()).keepTogether = false;
    addCrossTab(below, {.rows = {"T.Item"}, .summaries = {{"T.Amount"}}});
    const std::string pages = book.read();
    CAPTURE(pages);
    for (const char* row : {"a1", "a2", "a3", "a4", "a5", "a6"}) CHECK(pages.find(row) != pages.npos);
    // A bar parts the pages, so "| A " is the header at the top of a page after the first.
    CHECK((pages.find("| A ") != pages.npos) == (lines == 1));
  }
}

// The field beside the cross-tab is as high as the paper and starts lower on the page, so it
// cannot fit there as a whole. Neither of the two may be lost for the sake of the other, wherever
// the field begins.
TEST_CASE("a cross-tab has room beside what is higher than a page") {
  for (int32_t top = 360; top < 1500; top += 60) {
    CAPTURE(top);
    Book book;
    book.paper = {6000, 12 * Book::kLine};
    RDSection& footer = book.section(AreaKind::Report, false);
    Book::options(footer).keepTogether = Book::options(*footer.GetArea()).keepTogether = false;
    // The footer starts on a new page, so the tops are measured from the same place in each round.
    Book::options(footer).newPageBefore = true;
    addCrossTab(footer, {.rows = {"T.Item"}, .summaries = {{"T.Amount"}}}, {0, 350});
    RDFieldObject& high = book.show(footer, "'high'");
    high.SetPosition({4000, top});
    high.SetSize({900, book.paper.cy});
    footer.SetHeight(top + book.paper.cy);
    const std::string pages = book.read();
    for (const char* shown : {"high", "36"}) CHECK(pages.find(shown) != std::string::npos);
  }
}

// The fifth item of Ana does not fit on the first page. It follows on the second with the total of
// 5, and the subreport of Bo begins right below it and is divided in its turn.
TEST_CASE("a cross-tab in a subreport goes on with the subreport") {
  Customers customers({{"Ana", 5}, {"Bo", 2}});
  customers.paper = {9000, 9 * Customers::kLine};
  customers.subreport->SetSize({4000, Customers::kLine});
  RDReportDefinition& orders = *customers.subreport->GetSubreportDefinition();
  RDSection& footer = *orders.GetSection(AreaKind::Report, 0, 0, false);
  addCrossTab(footer, {.rows = {"O.Item"}, .summaries = {{"O.Item", vrSTCount}}});
  footer.GetDesignOptions().edit().keepTogether = false;
  orders.GetSection(AreaKind::Detail)->GetDesignOptions().edit().suppress = true;
  CHECK(customers.read() ==
        "Ana 1 1 1 1 a4 a3 a2 a1 Total | 1 5 Total a5 Total Bo 1 b1 Total | 1 2 Total b2 Total");
}
