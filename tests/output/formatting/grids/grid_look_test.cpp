#include "made_cross_tab.h"
#include "platform/draw/bitmap.h"

using namespace vr;

namespace {

bool contains(const Rect& outer, const Rect& inner) {
  return inner.left >= outer.left && inner.top >= outer.top && inner.right <= outer.right &&
         inner.bottom <= outer.bottom;
}

}  // namespace

TEST_CASE("nothing stays white between the cells, the headings and the lines of a grid") {
  constexpr uint32_t kWhite = 0xFFFFFFFF;
  for (int32_t width : {0, 20, 50, 200})
    for (int style = 0; style < 4; ++style) {
      CAPTURE(width);
      CAPTURE(style);
      MadeCrossTab grid;
      grid.options().totalsFirst = {style == 1, style == 1};
      grid.options().indentRowLabels = style == 2;
      grid.object->GetStyle().SetHidesGrandTotal(Axis::Columns, style == 3);
      for (size_t kind = 0; kind < kGridLineKindCount; ++kind) {
        grid.options().lines.SetLineWidth(GridLineKind(kind), width);
        grid.options().lines.SetLineColour(GridLineKind(kind), rgb(0, 0, 255));
      }
      for (Axis axis : kAxes)
        for (size_t i = 0; i < grid.definition().GetCount(axis); ++i)
          grid.definition().GetAt(axis, i)->colour = rgb(255, 200, 0);
      grid.object->Layout();
      grid.object->SetPosition({120, 90});

      const auto pixels = std::make_shared<Bitmap>(800, 500);
      CDC dc = CDC::onBitmap(pixels);
      QMDrawContext context(dc);
      const auto piece = grid.format();
      piece->Draw(context, {0, 0, 20000, 20000}, {});
      context.DetachDC();

      const Rect all = piece->GetRect().inflated(-30, -30);
      const PFGridBand &row = piece->GetBands(Axis::Rows)[0], &column = piece->GetBands(Axis::Columns)[0];
      const Point corner = piece->GetPosition() + Point{column.rect.left - width, row.rect.top - width};
      int white = 0;
      for (int y = all.top / 15; y < all.bottom / 15; ++y)
        for (int x = all.left / 15; x < all.right / 15; ++x)
          if (pixels->row(y)[x] == kWhite && !(x <= corner.x / 15 && y <= corner.y / 15)) ++white;
      CHECK(white == 0);
      for (auto& cell : piece->GetCells())
        for (auto& object : cell->objects) CHECK(contains(cell->rect.moved({120, 90}), object->GetRect()));
      for (auto& heading : piece->GetHeadings())
        if (heading->object) CHECK(contains(heading->rect.moved({120, 90}), heading->object->GetRect()));
    }
}

// The table that is written with a page has one row for the years and two columns for countries and cities.
TEST_CASE_FIXTURE(MadeCrossTab, "the value of a group covers its lines of the table, and its total the rest") {
  auto covered = [&] {
    std::string all;
    for (auto& heading : format()->GetHeadings()) {
      const TableLines &rows = heading->lines.rows, &columns = heading->lines.columns;
      const std::string name = heading->kind == PFGridHeading::Background ? "" : textOf(*heading);
      all += name + " " + std::to_string(rows.first) + "-" + std::to_string(rows.last) + "," +
             std::to_string(columns.first) + "-" + std::to_string(columns.last) + " | ";
    }
    return all;
  };
  MESSAGE(covered());
  options().totalsFirst = {true, true};
  MESSAGE(covered());
  options().indentRowLabels = true;
  object->Layout();
  MESSAGE(covered());
}

TEST_CASE_FIXTURE(MadeCrossTab, "a grid is cut between two rows, in all of its pieces") {
  const int32_t sheet = object->GetRowLabelBandWidth() + object->GetPosition().x + 1000;
  Ref<FLVariableSnapshot> state;
  const Piece first = format(state, {.reader = *reader, .measuring = context, .rightLimit = sheet});
  REQUIRE(first->GetNextPiece());
  const std::string whole = textOf(*first);
  SplitRequest cut{.breakLine = first->GetBands(Axis::Rows)[1].rect.bottom + 40, .pageStateOut = state.get()};
  bool kept = false;
  must(first->Split(kept, cut));
  CHECK(kept);
  CHECK(textOf(*first) == whole.substr(0, whole.find(" | Total")));
  CHECK(findSplitState(state.get(), *object)->row == 2);
  for (const PFFormattedGridObject* piece = first.get(); piece; piece = piece->GetNextPiece()) {
    CHECK(piece->GetBands(Axis::Rows).size() == 2);
    CHECK(piece->GetOuterRect().bottom <= cut.breakLine);
    for (auto& heading : piece->GetHeadings())
      CHECK(heading->rect.bottom <= piece->GetBands(Axis::Rows).back().rect.bottom);
  }
  cut.breakLine = first->GetBands(Axis::Rows)[0].rect.bottom - 20;
  must(first->Split(kept, cut));
  CHECK_FALSE(kept);
  CHECK(first->GetBands(Axis::Rows).size() == 2);
}
