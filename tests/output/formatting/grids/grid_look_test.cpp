/*
 * Checks how a small cross-tab of countries and cities by year looks once it is formatted.
 * MadeCrossTab supplies the definition, the options and the values; a test changes these, lays the
 * grid out again where needed, and formats it into a piece with bands, cells, headings and lines.
 * These are then compared by position, by text or by the pixels they paint. A grid wider than its
 * sheet becomes a chain of pieces, which is followed through GetNextPiece and has to act as one
 * grid when drawn, searched or cut. The last test compares nothing and writes a picture to look
 * at.
 */
#include "made_cross_tab.h"
#include "platform/draw/bitmap.h"
#include "support/dialog_look.h"

using namespace vr;

namespace {

// Edges that coincide still count as inside.
bool contains(const Rect& outer, const Rect& inner) {
  return inner.left >= outer.left && inner.top >= outer.top && inner.right <= outer.right &&
         inner.bottom <= outer.bottom;
}

// Gives a field a colour formula of its own, in which CurrentFieldValue is the value of that
// field. Blue as the other answer tells a condition that was false from a formula that never ran.
void makeRedIf(MadeCrossTab& grid, RDFieldObject& shown, const std::string& condition) {
  RDFontColour look = *shown.GetFontColour();
  look.SetFormula(
      FontAttribute::Colour,
      &grid.report.addFormula(std::string(kUnnamedFormula), "If " + condition + " Then Red Else Blue",
                              {.kind = FLFormulaKind::Format,
                               .formatAttribute = kNumberAttribute,
                               .currentFieldValue = shown.GetFieldDefinition(),
                               .ownerObject = &shown}));
  must(shown.SetFontColour(look));
}

}  // namespace

// Everything that belongs to the grid is given a colour other than white, so a white pixel within
// it is a gap. Gaps come from rounding twips to pixels and from room left for lines that are not
// drawn, hence the many widths and styles.
TEST_CASE("nothing stays white between the cells, the headings and the lines of a grid") {
  constexpr uint32_t kWhite = 0xFFFFFFFF;
  for (int32_t width : {0, 20, 50, 200})
    for (int style = 0; style < 9; ++style) {
      CAPTURE(width);
      CAPTURE(style);
      MadeCrossTab grid;
      // Style 0 changes nothing, 1 puts totals first, 2 indents the labels and 3 hides the column
      // of the grand total. Styles 4 to 7 suppress labels, 4 with totals first as well; 6 and 7
      // also limit the lines, and 8 takes the colour from the inner ones.
      grid.options().totalsFirst = {style == 1 || style == 4, style == 1 || style == 4};
      if (style >= 4 && style < 8) grid.suppress(kSuppressLabelFlag);
      grid.options().indentRowLabels = style == 2;
      grid.object->GetStyle().SetHidesGrandTotal(Axis::Columns, style == 3);
      for (size_t kind = 0; kind < kGridLineKindCount; ++kind) {
        grid.options().lines.SetLineWidth(GridLineKind(kind), width);
        grid.options().lines.SetLineColour(GridLineKind(kind), rgb(0, 0, 255));
      }
      if (style == 8)  // The inner lines have no colour.
        for (size_t kind = 0; kind < kGridLineKindCount; ++kind)
          if (kGridLineKinds[kind].place <= GridPlace::BetweenRowLevels)
            grid.options().lines.SetLineColour(GridLineKind(kind), kNoColour);
      if (style == 6 || style == 7) {  // Only the grand total has lines.
        grid.options().totalsFirst = {style == 7, style == 7};
        // Some kinds of line exist twice for the same band and place, once for the grand total
        // only. Of such a pair, the total's line is drawn and the other is not; kinds without a
        // counterpart keep their setting.
        for (size_t kind = 0; kind < kGridLineKindCount; ++kind)
          if (const GridLineKindRow& row = kGridLineKinds[kind]; findGridLineKind(row.band, row.place, true))
            grid.options().lines.SetDrawLine(GridLineKind(kind), row.totalOnly);
      }
      for (Axis axis : kAxes)
        for (size_t i = 0; i < grid.definition().GetCount(axis); ++i)
          grid.definition().GetAt(axis, i)->colour = rgb(255, 200, 0);
      grid.object->Layout();
      // A position away from zero reveals a part that forgets to add it.
      grid.object->SetPosition({120, 90});

      const auto pixels = std::make_shared<Bitmap>(800, 500);
      CDC dc = CDC::onBitmap(pixels);
      QMDrawContext context(dc);
      const auto piece = grid.format();
      piece->Draw(context, {0, 0, 20000, 20000}, {});
      context.DetachDC();

      // Takes 30 twips, which are two pixels, from every side, so that rounding at the outer edge
      // does not count.
      const Rect all = piece->GetRect().inflated(-30, -30);
      const PFGridBand &row = piece->GetBands(Axis::Rows)[0], &column = piece->GetBands(Axis::Columns)[0];
      // The corner above the row labels and beside the column headings belongs to nothing and may
      // stay white. It ends where the lines before the first row and the first column begin, hence
      // the width taken off.
      const Point corner = piece->GetPosition() + Point{column.rect.left - width, row.rect.top - width};
      int white = 0;
      for (int y = all.top / 15; y < all.bottom / 15; ++y)
        for (int x = all.left / 15; x < all.right / 15; ++x)
          if (pixels->row(y)[x] == kWhite && !(x <= corner.x / 15 && y <= corner.y / 15)) ++white;
      CHECK(white == 0);
      // The rectangles of cells and headings are relative to the grid, those of the objects in
      // them to the page, so the position is added before comparing.
      for (auto& cell : piece->GetCells())
        for (auto& object : cell->objects) CHECK(contains(cell->rect.moved({120, 90}), object->GetRect()));
      for (auto& heading : piece->GetHeadings())
        if (heading->object) CHECK(contains(heading->rect.moved({120, 90}), heading->object->GetRect()));
    }
}

// The cities are no totals, and have always a name.
TEST_CASE("Names stand within their grid, whatever is suppressed") {
  for (const size_t flag : {kSuppressLabelFlag, kSuppressSubtotalFlag})
    for (const size_t level : {0, 1})
      for (const bool indented : {false, true}) {
        CAPTURE(flag);
        CAPTURE(level);
        CAPTURE(indented);
        MadeCrossTab grid;
        grid.options().indentRowLabels = indented;
        grid.suppress(flag, level);
        grid.object->Layout();
        const auto piece = grid.format();
        int names = 0;
        for (auto& heading : piece->GetHeadings()) {
          if (!heading->object) continue;
          CHECK(contains(piece->GetRect(), heading->object->GetRect()));
          // Adds 1 only for a value on the rows, and so leaves out totals and years.
          names += heading->kind == PFGridHeading::Value && heading->GetAxis() == Axis::Rows;
        }
        // Without indentation a country has a label of its own, which the label flag hides. With
        // indentation its name stands in the row of its subtotal and goes with that one. Two
        // countries and three cities make 5 names, and 3 remain without the countries.
        const bool hidesCountries = level == 0 && indented == (flag == kSuppressSubtotalFlag);
        CHECK(names == (hidesCountries ? 3 : 5));
      }
}

// A line below a dashed one would show through its gaps. All kinds are therefore drawn dashed, and
// no line of the same direction and band may end where one of a grand total ends.
TEST_CASE("No other line lies below the dashes of one beside a grand total, where viewers would show it") {
  for (const bool totalsFirst : {false, true}) {
    CAPTURE(totalsFirst);
    MadeCrossTab grid;
    grid.options().totalsFirst = {totalsFirst, totalsFirst};
    for (size_t kind = 0; kind < kGridLineKindCount; ++kind) {
      grid.options().lines.SetDrawLine(GridLineKind(kind), true);
      grid.options().lines.SetLineStyle(GridLineKind(kind), vrLSDashLine);
    }
    grid.object->Layout();
    const auto piece = grid.format();
    int totals = 0;
    for (const GridLine& total : piece->GetLines()) {
      if (!rowOf(total.kind).totalOnly) continue;
      ++totals;
      const Axis axis = partedBy(total.kind);
      for (const GridLine& other : piece->GetLines())
        CHECK((&other == &total || partedBy(other.kind) != axis ||
               rowOf(other.kind).band != rowOf(total.kind).band ||
               along(axis, other.rect).end != along(axis, total.rect).end));
    }
    // Makes sure that the loop above had lines to compare.
    CHECK(totals == 4);
  }
}

TEST_CASE_FIXTURE(MadeCrossTab, "Lines without a colour are not there, for viewers either") {
  // One kind keeps its colour, so the list must hold exactly that line. The others have to be
  // missing from the list itself, not merely be invisible when drawn.
  for (size_t kind = 0; kind < kGridLineKindCount; ++kind)
    if (GridLineKind(kind) != GridLineKind::CellsBottom)
      options().lines.SetLineColour(GridLineKind(kind), kNoColour);
  const auto piece = format();
  REQUIRE(piece->GetLines().size() == 1);
  CHECK(piece->GetLines()[0].kind == GridLineKind::CellsBottom);
}

// Repainting a narrow strip must give the same pixels as painting everything. That fails if a part
// is skipped because its cell lies outside the strip although its border or a line reaches into
// it.
TEST_CASE("a part of a grid that is drawn alone looks as within the whole") {
  for (int32_t width : {0, 50, 200}) {
    CAPTURE(width);
    MadeCrossTab grid;
    for (size_t kind = 0; kind < kGridLineKindCount; ++kind)
      grid.options().lines.SetLineWidth(GridLineKind(kind), width);
    grid.definition().GetAt(Axis::Columns, 1)->colour = rgb(255, 200, 0);
    grid.object->Layout();
    const auto piece = grid.format();
    RDAdornmentTypeInstance border{.lineWidth =
                                       150};  // As a formula may make it, it reaches out of its cell.
    border.SetLineStyles(vrLSSingleLine);
    // Set on the formatted object, after the layout, so the cell has made no room for such a wide
    // border.
    piece->GetCells()[4]->objects[0]->SetBorderInstance(std::make_shared<RDAdornmentTypeInstance>(border));
    auto drawn = [&](const Rect& part) {
      const auto pixels = std::make_shared<Bitmap>(800, 500);
      CDC dc = CDC::onBitmap(pixels);
      QMDrawContext context(dc);
      // The strip limits the painting here and is also passed to Draw, which can use it to leave
      // out what lies elsewhere.
      context.IntersectClipRect(part);
      piece->Draw(context, part, {});
      context.DetachDC();
      return pixels;
    };
    const auto whole = drawn({0, 0, 12'000, 7'500});
    int others = 0;
    // A strip of 90 twips is 6 pixels wide, narrower than the border of 150, so that border has to
    // be put together from several strips. As 90 is a multiple of 15, the strips meet exactly
    // between pixels.
    for (int32_t left = 0; left < 9'000; left += 90) {
      const auto part = drawn({left, 600, left + 90, 3'000});
      for (int y = 600 / 15; y < 3'000 / 15; ++y)
        for (int x = left / 15; x < (left + 90) / 15; ++x) others += part->row(y)[x] != whole->row(y)[x];
    }
    CHECK(others == 0);
  }
}

TEST_CASE_FIXTURE(MadeCrossTab, "a sheet gets only what stands there of a wide grid") {
  object->SetPosition({0, 0});
  const int32_t columnWidth = definition().GetAt(Axis::Columns, 1)->GetRect().width();
  // Room for the row labels and one column, with 100 twips to spare, so that the grid needs
  // several sheets.
  const int32_t sheet = object->GetRowLabelBandWidth() + columnWidth + 100;
  Ref<FLVariableSnapshot> state;
  const Piece first = format(state, {.reader = *reader, .measuring = context, .rightLimit = sheet});
  auto drawOn = [&](int32_t number, PFFormattedGridObject& piece) {
    // Each sheet shows the grid moved left by the widths of the sheets before it: the third one,
    // number 2, by twice the width.
    piece.Draw(context, {0, 0, sheet, 20'000}, {-number * sheet, 0});
  };
  // First a sheet is drawn with its own piece only, then with all pieces. The same text and the
  // same count of shapes show that the other pieces add nothing there.
  int32_t number = 0;
  for (PFFormattedGridObject* own = first.get(); own; own = own->GetNextPiece(), ++number) {
    *seen = {};
    drawOn(number, *own);
    const auto rows = seen->rows;
    const int shapes = seen->shapes;
    // Two empty sheets would be equal as well.
    CHECK(!rows.empty());
    *seen = {};
    for (PFFormattedGridObject* piece = first.get(); piece; piece = piece->GetNextPiece())
      drawOn(number, *piece);
    CHECK(seen->rows == rows);
    CHECK(seen->shapes == shapes);
  }
  CHECK(number > 1);
}

TEST_CASE_FIXTURE(MadeCrossTab, "formulas colour a cell and a heading by the groups around them") {
  definition().GetGroup(Axis::Rows, 0)->SetAlias("country");
  definition().GetGroup(Axis::Rows, 1)->SetAlias("city");
  // The formula belongs to the innermost cell, so the cells of totals are not coloured by it,
  // whatever their values.
  makeRedIf(*this, *definition().GetInnermostCell()->GetObjectAt(0),
            "GridRowColumnValue('city') = 'Paris' and CurrentFieldValue > 21");
  makeRedIf(*this, *definition().GetGroup(Axis::Rows, 1)->GetLabel(),
            "GridRowColumnValue('country') = 'Spain'");

  const Piece piece = format();
  auto isRed = [](const std::unique_ptr<PFFormattedObject>& shown) {
    return static_cast<PFFormattedFieldObject&>(*shown).GetFontColour()->colour == rgb(255, 0, 0);
  };
  // Holds the row and column of each red cell, counted from 0, and then the names of the red
  // headings.
  std::string red;
  for (auto& cell : piece->GetCells())
    if (isRed(cell->objects[0]))
      red += std::to_string(cell->place.rows) + std::to_string(cell->place.columns);
  for (auto& heading : piece->GetHeadings())
    if (heading->kind == PFGridHeading::Value && isRed(heading->object)) red += " " + textOf(*heading);
  // Row 1 is Paris and column 1 is 2025, the one cell of that city above 21. Madrid is the only
  // city of Spain.
  CHECK(red == "11 Madrid");
}

// A zero that is suppressed loses its text, but must not leave a hole in a coloured row. So the
// object stays visible when it has a background, and only a suppressed zero without one is gone.
TEST_CASE("a cell without a value has the background of its neighbours") {
  for (const bool hasColour : {true, false})
    for (const bool isZero : {true, false}) {
      MadeCrossTab grid;
      RDFieldObjectInCrossTab& shown = *grid.definition().GetInnermostCell()->GetObjectAt(0);
      RDAdornmentType border = *shown.GetAdornment();
      if (hasColour) border.edit().backColour = rgb(255, 200, 0);
      must(shown.SetAdornment(border));
      RDFieldFormat format = *shown.GetFieldFormat();
      format.number.edit().suppressIfZero = true;
      must(shown.SetFieldFormat(format));
      grid.cell(0, 0).value = isZero ? 0 : 11;
      const auto piece = grid.format();
      const auto& objects = piece->GetCells()[0]->objects;
      CHECK((!objects.empty() && objects[0] && objects[0]->IsVisible()) == (hasColour || !isZero));
      // The object keeps its usual distance of 100 twips from the corner of the cell, with or
      // without a value.
      if (!objects.empty() && objects[0])
        CHECK(objects[0]->GetRect().topLeft() == piece->GetCells()[0]->rect.topLeft() + Point{100, 100});
    }
}

TEST_CASE_FIXTURE(MadeCrossTab, "what lies at a point of a grid is found in the piece that shows it") {
  Ref<FLVariableSnapshot> state;
  // Being 100 twips too narrow for the whole grid, the sheet forces a second piece.
  const int32_t sheet = format()->GetRect().right - 100;
  const Piece first = format(state, {.reader = *reader, .measuring = context, .rightLimit = sheet});
  for (const PFFormattedGridObject* piece = first.get(); piece; piece = piece->GetNextPiece()) {
    for (auto& cell : piece->GetCells()) {
      // The question always goes to the first piece, also for points that lie in a later one.
      const auto hit = first->HitTest(cell->objects[0]->GetRect().topLeft());
      CHECK(hit.part == PFFormattedGridObject::Hit::Cell);
      CHECK(hit.object == cell->objects[0].get());
    }
    for (auto& heading : piece->GetHeadings())
      CHECK(first->HitTest(heading->object->GetRect().topLeft()).object == heading->object.get());
  }
  // The top left corner, between both kinds of headings, holds nothing.
  CHECK(first->HitTest(first->GetRect().topLeft()).part == PFFormattedGridObject::Hit::Nothing);
}

// The table that is written with a page has one row for the years and two columns for countries and cities.
TEST_CASE_FIXTURE(MadeCrossTab,
                  "the value of a group covers its lines of the table, and its total the rest") {
  // Writes for each heading its name, then the first and last row and the first and last column it
  // covers in the table. A background has no text, so its name stays empty.
  auto covered = [&] {
    std::string all;
    const Piece piece = format();
    for (auto& heading : piece->GetHeadings()) {
      const TableLines &rows = heading->lines.rows, &columns = heading->lines.columns;
      const std::string name = heading->kind == PFGridHeading::Background ? "" : textOf(*heading);
      all += name + " " + std::to_string(rows.first) + "-" + std::to_string(rows.last) + "," +
             std::to_string(columns.first) + "-" + std::to_string(columns.last) + " | ";
    }
    return all;
  };
  // Row 0 holds the years, and columns 0 and 1 the countries and cities. France covers rows 1 to
  // 2, those of Lyon and Paris, and its total stands in row 3. The grand total has no city beside
  // it and takes both columns.
  CHECK(covered() ==
        "Total 6-6,0-1 | Total 5-5,1-1 | Spain 4-4,0-0 | Madrid 4-4,1-1 | Total 3-3,1-1 | France 1-2,0-0 | "
        "Paris 2-2,1-1 | Lyon 1-1,1-1 | Total 0-0,4-4 | 2025 0-0,3-3 | 2024 0-0,2-2 | ");
  options().totalsFirst = {true, true};
  // With totals first, a country begins in the row of its own total: France covers rows 2 to 4, of
  // which row 2 is the total.
  CHECK(covered() ==
        "Total 1-1,0-1 | France 2-4,0-0 | Total 2-2,1-1 | Lyon 3-3,1-1 | Paris 4-4,1-1 | Spain 5-6,0-0 | "
        "Total 5-5,1-1 | Madrid 6-6,1-1 | Total 0-0,2-2 | 2024 0-0,3-3 | 2025 0-0,4-4 | ");
  options().indentRowLabels = true;
  object->Layout();
  // An indented country shares the row of its total, so France covers row 2 alone but both
  // columns. The empty names are backgrounds, listed before the heading that stands on them.
  CHECK(covered().starts_with(
      " 1-1,0-1 | Total 1-1,0-1 |  2-2,0-1 | France 2-2,0-1 |  3-3,1-1 | Lyon 3-3,1-1"));
}

TEST_CASE_FIXTURE(MadeCrossTab, "a grid is cut between two rows, in all of its pieces") {
  const int32_t sheet = format()->GetRect().right - 100;
  Ref<FLVariableSnapshot> state;
  const Piece first = format(state, {.reader = *reader, .measuring = context, .rightLimit = sheet});
  REQUIRE(first->GetNextPiece());
  const std::string whole = textOf(*first);
  // The line lies 40 twips below the second row, enough for the line that closes it but not for a
  // third row.
  SplitRequest cut{.breakLine = first->GetBands(Axis::Rows)[1].rect.bottom + 40, .pageStateOut = state.get()};
  bool kept = false;
  must(first->Split(kept, cut));
  CHECK(kept);
  // The third row is the total of France, so what stays is the text before the first total.
  CHECK(textOf(*first) == whole.substr(0, whole.find(" | Total")));
  // The next page goes on with row 2, counted from 0, as rows 0 and 1 stayed here.
  CHECK(findSplitState(state.get(), *object)->row == 2);
  // Only the first piece was asked to split, but the pieces stand side by side and have to end at
  // the same row.
  for (const PFFormattedGridObject* piece = first.get(); piece; piece = piece->GetNextPiece()) {
    CHECK(piece->GetBands(Axis::Rows).size() == 2);
    CHECK(piece->GetOuterRect().bottom <= cut.breakLine);
    for (auto& heading : piece->GetHeadings())
      CHECK(heading->rect.bottom <= piece->GetBands(Axis::Rows).back().rect.bottom);
  }
  // Now not even the first row fits. Nothing can be kept, and the piece must be left as it was,
  // still with its two rows.
  cut.breakLine = first->GetBands(Axis::Rows)[0].rect.bottom - 20;
  must(first->Split(kept, cut));
  CHECK_FALSE(kept);
  CHECK(first->GetBands(Axis::Rows).size() == 2);
}

// Look at it after a change of the layout, the lines or the headings.
TEST_CASE("each option of a grid as one picture, in the design view and on its sheets") {
  constexpr Size kPlace{1500, 260};
  // The design view starts at the left edge and the formatted pieces at pixel 440. Drawing is in
  // twips, 15 to a pixel, while the titles and the grey line are placed in pixels.
  constexpr int32_t kOnPage = 440, kTitle = 24, kTwips = 15;  // pixels, but for the last
  struct Shown {
    const char* name;
    void (*change)(MadeCrossTab&);
    int32_t sheet = 0;  // its width in twips; 0 for as wide as the grid is
  };
  constexpr int32_t kNarrow = 5200;
  const Shown all[] = {
      {"as inserted",
       [](MadeCrossTab&) {
       }},
      {"totals first",
       [](MadeCrossTab& grid) {
         grid.options().totalsFirst = {true, true};
       }},
      {"indented labels",
       [](MadeCrossTab& grid) {
         grid.options().indentRowLabels = true;
       }},
      {"no row with the grand total",
       [](MadeCrossTab& grid) {
         grid.object->GetStyle().SetHidesGrandTotal(Axis::Rows, true);
       }},
      {"no column with the grand total",
       [](MadeCrossTab& grid) {
         grid.object->GetStyle().SetHidesGrandTotal(Axis::Columns, true);
       }},
      {"empty rows and columns suppressed: Paris and 2025",
       [](MadeCrossTab& grid) {
         grid.options().suppressEmpty = {true, true};
         // Clears all three columns of row 1 and all six rows of column 1, their totals included.
         for (uint32_t column = 0; column < 3; ++column) grid.cell(1, column).value = 0;
         for (uint32_t row = 0; row < 6; ++row) grid.cell(row, 1).value = 0;
       }},
      {"wide lines",
       [](MadeCrossTab& grid) {
         for (size_t kind = 0; kind < kGridLineKindCount; ++kind) {
           grid.options().lines.SetLineWidth(GridLineKind(kind), 100);
           grid.options().lines.SetLineColour(GridLineKind(kind), rgb(0, 0, 255));
         }
       }},
      {"cells of Paris above 21 red, by a formula",
       [](MadeCrossTab& grid) {
         grid.definition().GetGroup(Axis::Rows, 1)->SetAlias("city");
         makeRedIf(grid, *grid.definition().GetInnermostCell()->GetObjectAt(0),
                   "GridRowColumnValue('city') = 'Paris' and CurrentFieldValue > 21");
       }},
      {"narrow sheets", [](MadeCrossTab&) {}, kNarrow},
      {"narrow sheets, row labels repeated",
       [](MadeCrossTab& grid) { grid.options().repeatRowLabels = true; }, kNarrow},
      {"narrow sheets, columns not kept together",
       [](MadeCrossTab& grid) { grid.options().keepColumnsTogether = false; }, kNarrow},
  };
  // One strip of 260 pixels for each entry, below one another.
  const auto picture = std::make_shared<Bitmap>(kPlace.cx, kPlace.cy * int32_t(std::size(all)));
  CDC dc = CDC::onBitmap(picture);
  for (int32_t top = 0; const Shown& shown : all) {
    MadeCrossTab grid;
    shown.change(grid);
    grid.object->Layout();
    dc.TextOut({8, top}, shown.name);
    // Leaves room for the title: the second strip starts at pixel 260, so its grid begins at (260
    // + 24) * 15 = 4260 twips.
    const int32_t below = (top + kTitle) * kTwips;
    Ref<FLVariableSnapshot> state;
    FormatRequest request{*grid.reader, grid.context};
    // Left alone for 0, which here means a sheet as wide as the grid and not one without width.
    if (shown.sheet) request.rightLimit = shown.sheet;
    const auto first = grid.format(state, request);
    QMDrawContext context(dc);
    grid.object->DrawContent(context, {8 * kTwips, below}, {});
    // All pieces get the same offset. Their own positions put them side by side, so a break
    // between two sheets shows as a gap or a repeated label.
    for (PFFormattedGridObject* piece = first.get(); piece; piece = piece->GetNextPiece())
      piece->Draw(context, {0, 0, 60000, 60000}, {kOnPage * kTwips, below});
    context.DetachDC();
    // A grey line, one pixel wide, marks where the first sheet ends: 5200 twips are 346 pixels, so
    // it stands at pixel 786.
    if (shown.sheet)
      dc.FillSolidRect(
          {kOnPage + shown.sheet / kTwips, top, kOnPage + shown.sheet / kTwips + 1, top + kPlace.cy},
          rgb(200, 200, 200));
    top += kPlace.cy;
  }
  writeLook(*picture, "grid-options");
}
