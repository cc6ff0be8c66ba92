// Draws the pictures from which the Chart Expert's user picks a subtype. The chart engine draws them from
// fixed numbers, so each shows what the user will get. They are committed: only a change of the engine's
// look, or of this program, needs it again.
//   chart_pictures res/pictures
#include <algorithm>
#include <cstdio>
#include <fstream>
#include <string>
#include <vector>

#include "charts/interface/chart_interface.h"
#include "charts/interface/graph_look_api.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "platform/draw/pixel.h"

using namespace vr;

namespace {

namespace attribute = chartAttribute;

// Also the number of files: file n holds subtype n of all the types, side by side.
constexpr size_t kSubtypes = 6;
constexpr Size kPicture{54, 38};
// The drawing is 432 by 304, and 8 by 8 of its pixels become one of the picture.
constexpr int kFiner = 8;   // It is drawn larger, and then made smaller.
constexpr int kInch = 500;  // sets the width of lines
// Both the background and the mark of an empty pixel: whatever the chart paints in exactly this
// colour becomes transparent in shrink.
constexpr Color kNothing = rgb(192, 192, 192);

// In the order of the pictures: VChartExpertTypePage.
struct Column {
  ChartType type;
  VRGraphDirection direction;
};
// Counts up from 0 until a type is not found, so a gap in the numbers of the types would end the
// list early. A type with a direction takes two neighbouring columns, the vertical one first.
std::vector<Column> columns() {
  std::vector<Column> all;
  for (int32_t i = 0; const ChartTypeRow* row = findChartType(ChartType(i)); ++i) {
    all.push_back({ChartType(i), vrVerticalGraph});
    if (row->hasDirection) all.push_back({ChartType(i), vrHorizontalGraph});
  }
  return all;
}

constexpr ChartObject kNumbersOfAxes[] = {ChartObject::GroupLabels, ChartObject::DataLabels,
                                          ChartObject::DataLabels3D, ChartObject::RightDataLabels3D};

using Rows = std::vector<std::vector<double>>;  // one for each series
// The rows of a table must be equally long, as fill takes the number of groups from the first.
const Rows kSums = {{5, 8, 6}, {4, 3, 6}, {2, 4, 5}};
const Rows kHills = {{3, 4, 6, 4, 2}, {4, 6, 9, 6, 3}, {3, 5, 7, 5, 4}, {2, 3, 4, 6, 7}};
const Rows kSlices = {{5, 3, 2, 4}};
const Rows kPoints = {{1, 2, 3, 5, 6, 7}, {2, 4, 3, 6, 5, 8}};
const Rows kBubbles = {{1, 3, 5, 7}, {3, 6, 4, 7}, {2, 4, 3, 5}};
const Rows kSpokes = {{7, 8, 5, 6, 4, 5}, {3, 4, 6, 8, 7, 4}};
// The first row is the highest value of its group and the second the lowest; the other two must
// stay between them.
const Rows kPrices = {{6, 8, 7, 9, 8}, {3, 4, 2, 5, 4}, {4, 5, 6, 6, 5}, {5, 7, 4, 8, 7}};

const Rows& numbersFor(ChartTypes types) {
  if (types.IsSinglePie()) return kSlices;
  if (types.type == ChartType::Surface) return kHills;
  if (types.type == ChartType::Scatter) return kPoints;
  if (types.type == ChartType::Radar) return kSpokes;
  if (types.type == ChartType::Bubble) return kBubbles;
  return types.type == ChartType::Stock ? kPrices : kSums;
}

// Where these leave room around their values, that lies beyond the picture.
Rect placeOf(ChartTypes types) {
  // In pixels of the finished picture, enlarged below: 2, 2, 52, 36 becomes 16, 16, 416, 288.
  // Negative edges push the chart's margins off the bitmap.
  const Rect pixels = types.type == ChartType::Radar ? Rect{-20, -6, 54, 44}
                      : types.IsThreeD()             ? Rect{-5, -3, 59, 41}
                                                     : Rect{2, 2, 52, 36};
  return {pixels.left * kFiner, pixels.top * kFiner, pixels.right * kFiner, pixels.bottom * kFiner};
}

void fill(ChartGraph* graph, const Rows& rows) {
  ChartDataInfo info{};
  // Read first, so that what is not set here keeps the engine's values.
  chartBridge::GetGraphDataInfo(graph, &info);
  info.one = 1;
  info.series = int16_t(rows.size());
  info.groups = int16_t(rows[0].size());
  chartBridge::SetGraphDataInfo(graph, &info);
  for (size_t s = 0; s < rows.size(); ++s) {
    chartBridge::SetGraphSeriesLabel(graph, int32_t(s), " ");
    for (size_t g = 0; g < rows[s].size(); ++g) {
      chartBridge::SetGraphGroupsLabel(graph, int32_t(g), " ");
      chartBridge::SetGraphRowColData(graph, int32_t(s), int32_t(g), rows[s][g]);
    }
  }
}

std::shared_ptr<Bitmap> draw(DSChartInterface& engine, ChartTypes types, VRGraphDirection direction) {
  // Comes first: the later calls of the engine are not given the graph, while GraphLook, fill and
  // DrawTheGraph need its pointer.
  ChartGraph* graph = engine.NewGraph();
  ChartStyleSettings style;
  style.types = types;
  style.direction = direction;
  // Stands after the type and direction, and before the gridlines are turned off, so that the
  // reset cannot undo that.
  style.ResetAxisOptions();
  style.showLegend = false;
  style.dataPoint = vrNoDataPoint;
  style.pieSize = vrMaximumPieSize;
  style.axis(StyleAxis::Data).gridlines = vrNoGridlines;
  style.SetMarkerSize(vrMediumSmallMarkers);
  for (LOGFONT& font : style.fonts) font.height = -1;  // There is no room for texts.
  engine.LoadTemplate(types, vrColorGraph);
  engine.ApplyChartStyle(style);
  engine.ApplyElementFonts(style);
  engine.ApplyDataLayout(types.IsSinglePie());
  const GraphLook look(graph);
  look.set(attribute::PieTitles, 0);
  // The numbers are not removed but painted in the background's colour, which shrink then drops.
  for (const ChartObject texts : kNumbersOfAxes) look.set(attribute::Colour, kNothing, {texts});
  fill(graph, numbersFor(types));

  const Rect place{0, 0, kPicture.cx * kFiner, kPicture.cy * kFiner};
  auto bitmap = std::make_shared<Bitmap>(place.right, place.bottom);
  CDC dc = CDC::onBitmap(bitmap);
  // Must precede the drawing, since shrink tells the chart from its surroundings by this colour.
  dc.FillSolidRect(place, kNothing);
  const Rect chart = placeOf(types);
  const ChartPort port{dc.handle(), {kInch, kInch}};
  ChartDrawing* drawing = chartBridge::AllocDrawEnvPtr(0, 0);
  // The port and the rectangle are set before DrawBegin. The drawing is freed before the graph it
  // shows, and the bitmap lives on through its shared pointer.
  chartBridge::DESetPortInfo(drawing, &port, ChartPortMode::Device);
  chartBridge::DESetDestRect(drawing, &chart);
  chartBridge::DrawBegin(drawing);
  chartBridge::DrawTheGraph(drawing, graph, 1, 1, 1);
  chartBridge::DrawEnd(drawing);
  chartBridge::FreeDrawEnvPtr(drawing);
  engine.FreeGraph(graph);
  return bitmap;
}

// Makes a drawing as small as its picture, and transparent where nothing was drawn.
void shrink(const Bitmap& from, Bitmap& to, int left) {
  constexpr uint32_t kSamples = kFiner * kFiner;
  for (int y = 0; y < kPicture.cy; ++y)
    for (int x = 0; x < kPicture.cx; ++x) {
      uint32_t drawn = 0, red = 0, green = 0, blue = 0;
      for (int sample = 0; sample < int(kSamples); ++sample) {
        // Walks the 8 by 8 block row by row: sample 13 is row 1, column 5.
        const uint32_t pixel = from.row(y * kFiner + sample / kFiner)[x * kFiner + sample % kFiner];
        if (colorOfPixel(pixel) == kNothing) continue;
        ++drawn;
        red += pixel >> 16 & 255;
        green += pixel >> 8 & 255;
        blue += pixel & 255;
      }
      // The share of drawn samples becomes the opacity: 16 of 64 give 16 * 255 / 64 = 63. Colours
      // are averaged over the drawn samples alone, or the grey background would tint the edges.
      // With none drawn, the 0 also avoids a division by zero.
      to.row(y)[left + x] =
          drawn ? drawn * 255 / kSamples << 24 | red / drawn << 16 | green / drawn << 8 | blue / drawn : 0;
    }
}

}  // namespace

int main(int count, char** arguments) {
  const std::string folder = count > 1 ? arguments[1] : ".";
  DSChartInterface engine;
  engine.Initialize();
  const std::vector<Column> all = columns();
  for (size_t subtype = 0; subtype < kSubtypes; ++subtype) {
    Bitmap pictures(kPicture.cx * int(all.size()), kPicture.cy);
    // Clears all rows in one run from the first, so that cells without a subtype stay transparent.
    std::fill_n(pictures.row(0), pictures.width() * pictures.height(), 0);
    int left = 0;
    for (const auto& [type, direction] : all) {
      const auto subtypes = subtypesOf(type);
      if (subtype < subtypes.size())
        shrink(*draw(engine, {type, subtypes[subtype].subtype}, direction), pictures, left);
      // Moves on even where nothing was drawn, so a type has the same place in all the files.
      left += kPicture.cx;
    }
    const std::string path = folder + "/chart-subtypes-" + std::to_string(subtype) + ".png";
    // Binary, as a changed line end would spoil a PNG. The temporary stream closes the file before
    // its path is printed.
    std::ofstream(path, std::ios::binary) << writePng(pictures);
    printf("%s\n", path.c_str());
  }
}
