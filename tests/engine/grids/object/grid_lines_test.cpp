/*
 * Follows the looks of grid lines from their settings through records and archives to pixels, and
 * finds the kind of line at a point. Partner kinds continue each other across the grid and share a
 * width, so several tests set one kind and ask another. Lines are given in twips, and pictures are
 * judged by the rectangle around all pixels of a colour.
 */
#include "engine/grids/object/grid_lines.h"

#include "framework/draw/draw_context.h"
#include "platform/draw/bitmap.h"
#include "support/stored.h"

using namespace vr;
using namespace stored;
using enum GridLineKind;

namespace {

constexpr int32_t kPixel = 15;  // twips
constexpr Color kRed = rgb(255, 0, 0), kBlue = rgb(0, 0, 255), kGrey = rgb(128, 128, 128);

// A bitmap of 60 x 60 pixels.
struct Canvas {
  // Each member is built from the one before it, so their order must stay: the context needs dc,
  // and dc needs the bitmap.
  std::shared_ptr<Bitmap> pixels = std::make_shared<Bitmap>(60, 60);
  CDC dc = CDC::onBitmap(pixels);
  QMDrawContext context{dc};

  // Gives the smallest rectangle around all pixels of exactly this colour, or an empty one if
  // there are none. Gaps inside it do not show.
  Rect inkOf(Color colour) const {
    const uint32_t wanted = 0xFF000000 | redOf(colour) << 16 | greenOf(colour) << 8 | blueOf(colour);
    Rect ink;
    for (int y = 0; y < 60; ++y)
      for (int x = 0; x < 60; ++x)
        if (pixels->row(y)[x] == wanted) ink = ink.united({x, y, x + 1, y + 1});
    return ink;
  }
};

constexpr Rect inPixels(int left, int top, int right, int bottom) {
  return {left * kPixel, top * kPixel, right * kPixel, bottom * kPixel};
}

}  // namespace

TEST_CASE("Lines that continue each other share a width, and only single lines have one") {
  RDGridLines lines;
  lines.SetLineStyle(CellsHorizontal, vrLSDashLine);
  // The width reaches all four partners from any one of them, and the dashed CellsHorizontal turns
  // into a single line, as no other style has a width.
  lines.SetLineWidth(RowLabelsHorizontal, 30);
  for (GridLineKind kind :
       {RowLabelsHorizontal, CellsHorizontal, CellsTotalHorizontal, RowLabelsTotalHorizontal}) {
    CHECK(lines.GetStoredWidth(kind) == 30);
    CHECK(lines.GetLineStyle(kind) == vrLSSingleLine);
  }
  CHECK(lines.GetStoredWidth(CellsVertical) == 0);

  // Widths above kWidest are cut to it, for the partner as well.
  lines.SetLineWidth(RowLabelsBottom, 500);
  CHECK(lines.GetStoredWidth(CellsBottom) == RDGridLineFormat::kWidest);
  lines.SetLineStyle(RowLabelsBottom, vrLSDashLine);
  CHECK(lines.GetStoredWidth(CellsBottom) == 0);
  // A negative width does not turn the dashed line into a single one, as the 30 above did.
  lines.SetLineWidth(RowLabelsBottom, -1);
  CHECK(lines.GetLineStyle(RowLabelsBottom) == vrLSDashLine);
}

TEST_CASE("A line takes room while its kind or a partner is drawn") {
  RDGridLines lines;
  lines.SetLineWidth(CellsHorizontal, 40);
  lines.SetDrawLine(CellsHorizontal, false);
  // CellsHorizontal itself is off, but its partner RowLabelsHorizontal is still drawn, and the
  // cells must keep in step with the labels beside them.
  CHECK(lines.GetLineWidth(CellsHorizontal) == 40);
  // Switching off the vertical lines of the row labels takes their horizontal ones along. That was
  // the last partner drawn, so the room goes too.
  lines.SetDrawLine(RowLabelsVertical, false);
  CHECK_FALSE(lines.IsLineDrawn(RowLabelsHorizontal));
  CHECK(lines.GetLineWidth(CellsHorizontal) == 0);
  // The 40 was kept while no line was drawn, so it counts again as soon as one partner is.
  lines.SetDrawLine(CellsTotalHorizontal, true);
  CHECK(lines.GetLineWidth(RowLabelsHorizontal) == 40);
}

TEST_CASE("Rows and columns exchange their lines, and get them back") {
  RDGridLines lines;
  lines.SetLineColour(RowLabelsLeft, kRed);
  lines.SetLineWidth(CellsVertical, 60);
  const RDGridLines before = lines;
  // This is an exchange and not a copy: CellsVertical gets the 0 that CellsHorizontal had, and a
  // second call undoes it all.
  lines.Transpose();
  CHECK(lines.GetLineColour(ColumnLabelsTop) == kRed);
  CHECK(lines.GetStoredWidth(CellsHorizontal) == 60);
  CHECK(lines.GetStoredWidth(CellsVertical) == 0);
  lines.Transpose();
  CHECK(lines == before);
}

TEST_CASE("The table of lines is stored") {
  RDGridLines lines;
  lines.SetLineWidth(CellsBottom, 20);
  lines.SetLineColour(CellsRight, kBlue);
  const std::string records = asRecords([&](QMTSLVStream& stream) { return lines.SaveTSLV(stream); });
  // 5 bytes come before the lines, each of the 20 lines takes 14, and 2 follow: 5 + 280 + 2 = 287.
  // The archive below has 12 a line and nothing else, 240 in all.
  CHECK(records.size() == 5 + 20 * 14 + 2);
  CHECK(records.substr(0, 5 + 14) == hex("41 43 02 00 14  41 45 0B 00 00 00 00 01 00 00 00 00 00 01"));
  CHECK(records.substr(records.size() - 2) == hex("01 44"));
  const std::string archived = asArchive([&](QMArchive& archive) { return lines.StoreToArchive(archive); });
  CHECK(archived.size() == 20 * 12);

  auto load = [](RDGridLines& into, const std::string& from) {
    return fromRecords(from, [&](QMTSLVStream& stream) { return into.LoadTSLV(stream, 206); });
  };
  RDGridLines read;
  CHECK(load(read, records) == 0);
  CHECK(read == lines);
  RDGridLines unarchived;
  CHECK(fromArchive(archived, [&](QMArchive& archive) { return unarchived.LoadFromArchive(archive); }) == 0);
  CHECK(unarchived == lines);

  CHECK(load(read, hex("00 CE")) == error::recordNotFound.value);  // the stop tag
  // A table that ends after 3 of its 20 lines gives the same error as one that is absent.
  CHECK(load(read, records.substr(0, 5 + 3 * 14) + hex("01 44")) == error::recordNotFound.value);
}

TEST_CASE("Older tables have no lines that stand for the grand total's only") {
  RDGridLines lines;
  lines.SetLineWidth(CellsHorizontal, 40);
  const std::string records = asRecords([&](QMTSLVStream& stream) { return lines.SaveTSLV(stream); });
  RDGridLines read;
  // An older table is put together from another beginning, the first 16 lines and the end. The
  // four kinds it lacks must still come out equal, including the width of 40 that they share with
  // their partners.
  CHECK(fromRecords(hex("41 43 00") + records.substr(5, 16 * 14) + hex("01 44"),
                    [&](QMTSLVStream& stream) { return read.LoadTSLV(stream, 206); }) == 0);
  CHECK(read == lines);
  // A width that would tear the grid apart
  CHECK(fromRecords(hex("41 43 00  41 45 0B 7F FF FF FF 01 00 00 00 00 00 01"),
                    [&](QMTSLVStream& stream) { return read.LoadTSLV(stream, 206); }) != 0);
  // Loading fails, but the line read before that is already in place, with its width cut to
  // kWidest.
  CHECK(read.GetStoredWidth(RowLabelsVertical) == RDGridLineFormat::kWidest);
}

TEST_CASE("A line covers its pixels and meets those that cross it") {
  RDGridLines looks;
  for (GridLineKind kind : {CellsHorizontal, CellsVertical}) looks.SetLineColour(kind, kRed);
  // The far edge is rounded and the thickness, at least a pixel, lies before it: 24 / 15 = 1.6
  // gives 2, so the line from 4 to 24 covers row 1, and the one from 18 to 38 covers row 2. The
  // last case names widths of 20 for the lines at its ends and runs from where one begins to where
  // the other does: 38 rounds to 3, less 1 is 2, and 338 rounds to 23, less 1 is 22.
  const struct {
    const char* what;
    GridLine line;
    Rect ink;
  } cases[] = {
      {"a wide one", {CellsHorizontal, inPixels(10, 20, 50, 22)}, {10, 20, 50, 22}},
      {"one that is thinner than a pixel", {CellsVertical, {300, 150, 305, 300}}, {19, 10, 20, 20}},
      {"the thinnest", {CellsHorizontal, inPixels(10, 20, 50, 20)}, {10, 20, 51, 21}},
      // 1.3 pixels are one pixel everywhere, whatever the edges are rounded to.
      {"20 twips from 4 to 24", {CellsHorizontal, {150, 4, 300, 24}}, {10, 1, 20, 2}},
      {"20 twips from 18 to 38", {CellsHorizontal, {150, 18, 300, 38}}, {10, 2, 20, 3}},
      {"between two that begin there", {CellsHorizontal, {18, 300, 18 + 300, 330}, 20, 20}, {2, 20, 22, 22}},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    Canvas canvas;
    drawGridLines(canvas.context, {&c.line, 1}, looks, {});
    CHECK(canvas.inkOf(kRed) == c.ink);
  }
}

TEST_CASE("The design view also shows lines that are not drawn") {
  RDGridLines looks;
  looks.SetLineColour(CellsHorizontal, kRed);
  looks.SetLineColour(CellsVertical, kRed);
  looks.SetDrawLine(CellsVertical, false);
  const GridLine lines[] = {{CellsHorizontal, inPixels(0, 10, 50, 12)},
                            {CellsVertical, inPixels(20, 20, 22, 50)}};
  Canvas canvas;
  drawGridLines(canvas.context, lines, looks, {kPixel, kPixel}, {.notDrawn = kGrey});
  // The offset moves everything by a pixel to the right and down, so 0, 10 becomes 1, 11.
  CHECK(canvas.inkOf(kRed) == Rect{1, 11, 51, 13});
  CHECK(canvas.inkOf(kGrey) == Rect{21, 21, 23, 51});
  // Drawn over the same canvas: one colour for all lines replaces their own, so blue must cover
  // every red pixel.
  drawGridLines(canvas.context, lines, looks, {kPixel, kPixel}, {.all = kBlue});
  CHECK(canvas.inkOf(kRed).empty());
}

TEST_CASE("A line of the sample is found beside it") {
  RDGridLines looks;
  looks.SetLineWidth(CellsHorizontal, 300);
  Canvas canvas;
  const GridLineSample sample{.rect = {100, 100, 7000, 4000}};
  // The points at -70 and -80 show how far a line reaches beyond itself: 70 twips away still finds
  // it, 80 does not.
  const struct {
    Point at;  // from the sample's grid
    std::optional<GridLineKind> kind;
  } cases[] = {
      {{750, 1200}, RowLabelsVertical},
      {{1200, 1500}, RowLabelsHorizontal},
      {{3000, 1790}, CellsHorizontal},     // within its width
      {{300, 2500}, RowLabelsHorizontal},  // the grand total's reaches further
      {{1000, 3060}, RowLabelsBottom},
      {{3000, -70}, ColumnLabelsTop},
      {{3000, -80}, {}},
      {{1100, 1250}, {}},
  };
  for (auto& c : cases) {
    CAPTURE(c.at.x);
    CAPTURE(c.at.y);
    // 700 and 400 turn a point of the sample's grid into one of the canvas; they include the 100
    // at which the sample's rectangle begins.
    CHECK(findGridLineAt(canvas.context, looks, sample, {c.at.x + 700, c.at.y + 400}) == c.kind);
  }
  looks.withoutGrandTotal = true;
  CHECK(findGridLineAt(canvas.context, looks, sample, {1000, 2900}) == std::nullopt);
}

TEST_CASE("The sample shows the lines as they are, and frames the selected kind") {
  RDGridLines looks;
  looks.SetLineColour(CellsHorizontal, kRed);
  looks.SetDrawLine(CellsHorizontal, false);
  // The grid's cells begin at the canvas's corner.
  GridLineSample sample{.rect = {-2100, -1300, 5000, 3000}};
  // Draws on a new canvas at each call and uses looks and sample by reference, so the changes made
  // between the calls take effect.
  auto redLines = [&] {
    Canvas canvas;
    drawGridLineSample(canvas.context, looks, sample);
    return canvas.inkOf(kRed);
  };
  CHECK(redLines().empty());
  // Moves the sample up by 1200 twips, or 80 pixels, to bring lower rows onto the canvas, which is
  // only 900 twips high.
  sample.rect.top = -1300 - 1200;
  // A red line now appears in the cells although CellsHorizontal is still switched off.
  sample.totalOnlyInCells.rows = true;
  CHECK(redLines().height() == 1);
  looks.SetLineWidth(CellsHorizontal, 60);
  // 60 twips / 15 = 4 pixels.
  CHECK(redLines().height() == 4);
  sample.selected = CellsHorizontal;
  // The frame around the selected kind must neither add red of its own nor hide any of the line's
  // height.
  CHECK(redLines().height() == 4);
}
