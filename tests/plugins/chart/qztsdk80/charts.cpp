/*
 * Makes graphs with known data, judges their layouts and draws them on PDF pages. A test picks a
 * type from the table or names a code, fills a graph with it, and gives the graph to ChartPages,
 * which lays it out at the size of one place on the page, draws it and answers the first fault
 * found. Pages are opened as charts arrive, and the last one stays open until finish() is called.
 * Sizes are in points until deviceUnits() turns them into dots of the PDF device.
 */
#include "charts.h"

#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "platform/print/pdf_target.h"
#include "plugins/chart/qztsdk80/drawing.h"
#include "plugins/chart/qztsdk80/layout.h"
#include "plugins/chart/qztsdk80/text_places.h"

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

constexpr int kResolution = 600;
constexpr double kPageWidth = 595, kPageHeight = 842, kBorder = 24, kChartGap = 10;  // points

// A point is 1/72 inch, and the fraction is cut off: the page width of 595 points gives 595 * 600
// / 72 = 4958.3, so 4958 dots.
int32_t deviceUnits(double points) {
  return int32_t(points * kResolution / 72);
}

// Takes the subtype enum of whichever kind, so the cast to int16_t stands in one place.
template <class Subtype>
constexpr ChartTypeCode codeOf(ChartKind kind, Subtype subtype) {
  return {kind, int16_t(subtype)};
}

// The fields after the code are extraValues, depth and hasMarkers. Types may share a code and
// differ only in these: "bars" and "solid bars" in the depth, "lines" and "lines with markers" in
// the last. Names must be unique, since typeNamed() takes the first match.
constexpr KnownType kKnownTypes[] = {
    {"bars", codeOf(ChartKind::Bar, BarChart::SideBySide)},
    {"stacked bars", codeOf(ChartKind::Bar, BarChart::Stacked)},
    {"percent bars", codeOf(ChartKind::Bar, BarChart::Percent)},
    {"solid bars", codeOf(ChartKind::Bar, BarChart::SideBySide), 0, 1},
    {"solid stacked bars", codeOf(ChartKind::Bar, BarChart::Stacked), 0, 1},
    {"solid percent bars", codeOf(ChartKind::Bar, BarChart::Percent), 0, 1},
    {"lines", codeOf(ChartKind::Line, LineChart::Regular), 0, 0, false},
    {"stacked lines", codeOf(ChartKind::Line, LineChart::Stacked), 0, 0, false},
    {"percent lines", codeOf(ChartKind::Line, LineChart::Percent), 0, 0, false},
    {"lines with markers", codeOf(ChartKind::Line, LineChart::Regular)},
    {"stacked lines with markers", codeOf(ChartKind::Line, LineChart::Stacked)},
    {"percent lines with markers", codeOf(ChartKind::Line, LineChart::Percent)},
    {"stacked areas", codeOf(ChartKind::Area, AreaChart::Stacked)},
    {"percent areas", codeOf(ChartKind::Area, AreaChart::Percent)},
    {"solid stacked areas", codeOf(ChartKind::Area, AreaChart::Stacked), 0, 1},
    {"solid percent areas", codeOf(ChartKind::Area, AreaChart::Percent), 0, 1},
    {"pie", codeOf(ChartKind::Pie, PieChart::Pie)},
    {"tilted pie", codeOf(ChartKind::Pie, PieChart::Pie), 0, 30},
    {"pies", codeOf(ChartKind::Pie, PieChart::Pies), 0, 30},
    {"proportional pies", codeOf(ChartKind::Pie, PieChart::ProportionalPies), 0, 30},
    {"doughnut", codeOf(ChartKind::Pie, PieChart::Doughnut), 0, 30},
    {"doughnuts", codeOf(ChartKind::Pie, PieChart::Doughnuts), 0, 30},
    {"proportional doughnuts", codeOf(ChartKind::Pie, PieChart::ProportionalDoughnuts), 0, 30},
    {"3-D bars", codeOf(ChartKind::ThreeD, ThreeDChart::Bars)},
    {"pyramids", codeOf(ChartKind::ThreeD, ThreeDChart::Pyramids)},
    {"octagons", codeOf(ChartKind::ThreeD, ThreeDChart::Octagons)},
    {"cut corners", codeOf(ChartKind::ThreeD, ThreeDChart::CutCorners)},
    {"surface", codeOf(ChartKind::ThreeD, ThreeDChart::Surface)},
    {"surface with sides", codeOf(ChartKind::ThreeD, ThreeDChart::SurfaceWithSides)},
    {"honeycomb", codeOf(ChartKind::ThreeD, ThreeDChart::Honeycomb)},
    {"scatter", codeOf(ChartKind::Special, SpecialChart::Scatter), 1},
    {"radar", codeOf(ChartKind::Special, SpecialChart::Radar)},
    {"stacked radar", codeOf(ChartKind::Special, SpecialChart::StackedRadar)},
    {"bubbles", codeOf(ChartKind::Special, SpecialChart::Bubble), 2},
    {"high and low", codeOf(ChartKind::Special, SpecialChart::Stock), 1},
    {"high, low, open and close", codeOf(ChartKind::Special, SpecialChart::Stock), 3},
};

}  // namespace

std::span<const KnownType> knownTypes() {
  return kKnownTypes;
}

// Compares the whole name, with case. The reference points into the constant table, so it stays
// valid. A misspelt name throws rather than giving some other type.
const KnownType& typeNamed(std::string_view name) {
  for (const KnownType& type : kKnownTypes)
    if (type.name == name) return type;
  throw std::invalid_argument("no type has this name");
}

// Meant for a graph with no type applied before. Depth goes to PieTilt or DepthEffect and the
// other one is left as it was, and markers are only switched off, never on again. "Tilted pie"
// sets both tilt and thickness to 30; "solid bars" sets the depth effect to 1 and the thickness to
// 0.
void useType(ChartGraph& graph, const KnownType& type) {
  const bool isPie = type.code.kind == ChartKind::Pie;
  graph.set(attribute::Type, type.code);
  graph.set(attribute::ExtraValues, type.extraValues);
  graph.set(attribute::HasExtraValues, type.extraValues > 0);
  graph.set(isPie ? attribute::PieTilt : attribute::DepthEffect, type.depth);
  graph.set(attribute::PieThickness, isPie ? type.depth : 0);
  if (!type.hasMarkers) graph.set(attribute::MarkersShown, {.value = kMarkersHidden});
}

ChartGraph graphOf(ChartTypeCode type, const std::vector<Row>& rows, std::vector<std::string> groups,
                   std::vector<std::string> series) {
  ChartGraph graph;
  graph.set(attribute::Type, type);
  graph.set(attribute::DataLines, {.majorGridlines = 1});
  for (const auto& lines : {attribute::LeftLines3D, attribute::RightLines3D})
    graph.set(lines, {int16_t(ChartAxis::Data), -1});
  // An empty optional is passed on like a number, so a gap in a row keeps its place and later
  // values do not move up.
  for (size_t s = 0; s < rows.size(); ++s)
    for (size_t g = 0; g < rows[s].size(); ++g) graph.values.set(int(s), int(g), rows[s][g]);
  // The counts are read back only after all values are set, and the group labels below are filled
  // up to them.
  graph.info.series = int16_t(graph.values.series());
  graph.info.groups = int16_t(graph.values.groups());
  // Adds only the labels that are missing and keeps those given: with three groups and {"May"},
  // the labels become "May", "Group 2" and "Group 3".
  for (size_t g = groups.size(); g < size_t(graph.info.groups); ++g)
    groups.push_back("Group " + std::to_string(g + 1));
  for (size_t s = series.size(); s < rows.size(); ++s) series.push_back("Series " + std::to_string(s + 1));
  graph.groupLabels = std::move(groups);
  graph.seriesLabels = std::move(series);
  return graph;
}

ChartGraph salesGraph(ChartTypeCode type) {
  ChartGraph graph =
      graphOf(type,
              {{12400, 15800, 14100, 17300, 19900, 21200},
               {9800, 8700, 11200, 12800, 12100, 13900},
               {6100, 7400, 7900, 6800, 8800, 9400},
               {4300, 3900, 5200, 5600, 4700, 6100}},
              {"January", "February", "March", "April", "May", "June"}, {"North", "South", "East", "West"});
  // The position in this list is the index that callers cast from Title, so the order matters.
  graph.titles = {
      "Sales by Region", "First half of the year", "All amounts without tax", "Region", "Month", "Sales", ""};
  return graph;
}

void useSingleSeries(ChartGraph& graph) {
  graph.set(attribute::Colouring, kColourByGroup);
  graph.set(attribute::LegendOfSeries, 0);
}

// Goes through the shapes in order and returns at the first fault. A text is tested against those
// already taken and only then taken itself; the other way round it would collide with itself.
std::string faultOf(const Layout& layout) {
  constexpr double kAllowed = 1;  // points: half a line's width, and rounding
  TextPlaces places(layout.width, layout.height);
  for (const Shape& shape : layout.shapes) {
    if (shape.text) {
      if (!places.isFree(*shape.text)) return "no room for \"" + shape.text->text + "\"";
      places.take(*shape.text);
    }
    // A clipped shape may reach beyond the chart, as the part outside is not drawn, and an empty
    // path has no box to test.
    if (shape.path.empty() || shape.isClipped) continue;
    const RectF box = shape.path.bounds();
    // Written as a negated "inside", so a coordinate that is not a number counts as outside too.
    // In a chart 200 points wide, a right edge at 201 still passes and one at 201.5 does not.
    if (!(box.left >= -kAllowed && box.top >= -kAllowed && box.right <= layout.width + kAllowed &&
          box.bottom <= layout.height + kAllowed))
      return "outside: object " + std::to_string(int(shape.element.object));
  }
  return {};
}

// The members are built in this order and each needs the one before: the writer appends to bytes,
// the target uses the writer, the dc draws on the target. The lambda holds this, so a Device must
// stay at one address, which the unique_ptr in ChartPages provides.
struct ChartPages::Device {
  std::string bytes;
  PdfWriter writer{[this](std::string_view part) {
    bytes += part;
  }};
  std::shared_ptr<PdfTarget> target = std::make_shared<PdfTarget>(
      writer, DeviceInfo{.technology = DeviceInfo::Printer,
                         .dpiX = kResolution,
                         .dpiY = kResolution,
                         .size = {deviceUnits(kPageWidth), deviceUnits(kPageHeight)},
                         .paper = {deviceUnits(kPageWidth), deviceUnits(kPageHeight)}});
  CDC dc{target};
};

ChartPages::ChartPages(int across, int down) : device_(new Device), across_(across), down_(down) {}
// Defined here because the header only declares Device, and the unique_ptr needs the full type to
// delete it.
ChartPages::~ChartPages() = default;

double ChartPages::width() const {
  return (kPageWidth - 2 * kBorder - (across_ - 1) * kChartGap) / across_;
}
double ChartPages::height() const {
  return (kPageHeight - 2 * kBorder - (down_ - 1) * kChartGap) / down_;
}

// Places fill row by row. With two by four, the sixth chart has place 5, so column 1 and row 2, at
// x = 24 + 278.5 = 302.5 and y = 24 + 2 * 201 = 426. The ninth has place 0 again: it ends the
// first page and begins the second. The very first chart has no page to end.
void ChartPages::add(const Layout& layout) {
  const int place = count_++ % (across_ * down_);
  if (!place && count_ > 1) device_->target->endPage();
  if (!place) device_->target->beginPage();
  const double x = kBorder + place % across_ * (width() + kChartGap),
               y = kBorder + place / across_ * (height() + kChartGap);
  const Rect to{deviceUnits(x), deviceUnits(y), deviceUnits(x + width()), deviceUnits(y + height())};
  drawLayout(layout, device_->dc, to);
}

// The chart is drawn even if it has a fault, so the page shows what the answer speaks of.
std::string ChartPages::add(const ChartGraph& graph) {
  const auto layout = layOut(graph, width(), height());
  add(*layout);
  return faultOf(*layout);
}

std::string ChartPages::finish() {
  // add() leaves the last page open. With no chart added there is no page to end.
  if (count_) device_->target->endPage();
  count_ = 0;
  return device_->writer.finish("Charts") ? std::string() : device_->bytes;
}

void ChartPages::writeTo(const std::string& name) {
  // On Linux this link leads to the running program, so the folder does not depend on the working
  // directory.
  const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "looks";
  std::filesystem::create_directories(folder);
  std::ofstream(folder / (name + ".pdf"), std::ios::binary) << finish();
}

}  // namespace vr::chartEngine
