#include "plugins/chart/qztsdk80/layout.h"

#include <algorithm>
#include <cmath>

#include "plugins/chart/qztsdk80/flat_axes.h"
#include "plugins/chart/qztsdk80/legend.h"
#include "plugins/chart/qztsdk80/round_axes.h"

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

constexpr double kMargin = 4, kTitleGap = 3;  // points
constexpr double kPlotGap = 6;                // points: between the titles and what the data reach up to
constexpr double kTitlesPart = .4;            // of the chart's height, for all titles together
constexpr double kMostGroupsTitle = .125;     // of what is left for the data
constexpr double kHighTitle = .2, kSmallestTitle = .6;  // of the chart's height, of the font's size

struct TitleRow {
  ChartObject object;
  Title title;
  ChartAttribute<int16_t> shown;
  bool isAtTop;
  size_t mostLines;
};
constexpr TitleRow kTitleRows[] = {
    {ChartObject::Title, Title::Chart, attribute::ShowTitle, true, 2},
    {ChartObject::Subtitle, Title::Subtitle, attribute::ShowSubtitle, true, 2},
    {ChartObject::Footnote, Title::Footnote, attribute::ShowFootnote, false, 2},
};

// In a small chart a long title gets smaller rather than high.
FontSpec titleFont(const Plot& plot, const TitleRow& row, const std::string& title, const RectF& area) {
  FontSpec font = plot.font(row.object);
  const TextSize size = measure(title, font);
  constexpr double kRounding = .98;
  const double part = kRounding * area.width() / std::max(size.width, 1.);
  if (part < 1 && part >= kSmallestTitle && 2 * size.height() > plot.height() * kHighTitle) font.size *= part;
  return font;
}

// Titles take their room from the area as long as enough is left for the data.
void placeTitles(Plot& plot, RectF& area) {
  double room = area.height() * kTitlesPart;
  const double top = area.top, plotGap = std::min(kPlotGap, area.height() / 20);
  for (const TitleRow& row : kTitleRows) {
    const std::string& title = plot.graph.titles[size_t(row.title)];
    if (!plot.graph.get(row.shown) || title.empty()) continue;
    const FontSpec font = titleFont(plot, row, title, area);
    const double lineHeight = measure("0", font).height();
    const size_t most = std::min(row.mostLines, size_t(std::max(room / lineHeight, 0.)));
    const auto lines = wrap(title, font, area.width(), most);
    if (lines.empty()) continue;
    const double height = double(lines.size()) * lineHeight + kTitleGap;
    room -= height;
    double y = row.isAtTop ? area.top : area.bottom - height + kTitleGap;
    for (const std::string& line : lines) {
      Text text = textOf(line, font);
      text.at = {row.isAtTop ? (area.left + area.right - text.width) / 2 : area.left, y + text.ascent};
      plot.addText({row.object}, std::move(text));
      y += lineHeight;
    }
    (row.isAtTop ? area.top : area.bottom) += row.isAtTop ? height : -height;
  }
  if (area.top > top) area.top += plotGap;
}

// A page without a colour of its own, or with a transparent background, shows what lies below.
void drawPage(Plot& plot) {
  const bool isTransparent = plot.graph.get(attribute::StyleValue, {ChartObject::Page}) != 0;
  if (!isTransparent && plot.graph.find(attribute::Colour.number, {ChartObject::Page}))
    plot.add({.element = {ChartObject::Page},
              .path = rectPath({0, 0, plot.width(), plot.height()}),
              .area = Area{plot.graph.get(attribute::Colour, {ChartObject::Page})}});
}

// Pies and radar charts have no axis for the title of their groups, so it stands below the data. A 3-D chart
// places its titles itself.
void placeGroupsTitle(Plot& plot, RectF& area) {
  const ChartKind kind = plot.graph.get(attribute::Type).kind;
  const std::string& title = plot.graph.titles[size_t(Title::Groups)];
  if (kind == ChartKind::ThreeD || title.empty() || !plot.graph.get(attribute::ShowGroupsTitle)) return;
  const ChartObject object = kind == ChartKind::Pie ? ChartObject::PieTitle : ChartObject::GroupsTitle;
  const FontSpec font = plot.font(object);
  const double height = measure("0", font).height() + kTitleGap;
  if (height > area.height() * kMostGroupsTitle) return;
  plot.addText({object}, shorten(title, font, area.width()), font,
               {(area.left + area.right) / 2, area.bottom - (height - kTitleGap) / 2}, {});
  area.bottom -= height;
}

template <class AxesOfKind>
void drawWithAxes(Plot& plot, const ChartType& type, const RectF& area) {
  const AxesOfKind axes(plot, area);
  axes.drawBehind(plot);
  type.draw(plot);
  axes.drawBefore(plot);
}

}  // namespace

std::shared_ptr<const Layout> layOut(const ChartGraph& graph, double width, double height) {
  const ShownData data(graph);
  const ChartType& type = typeOf(graph);
  Plot plot(graph, data, width, height);
  const double margin = std::min({kMargin, width / 10, height / 10});
  RectF area{margin, margin, width - margin, height - margin};
  if (!(area.width() > 1 && area.height() > 1)) return plot.finish(area);

  drawPage(plot);
  placeTitles(plot, area);
  Legend legend(plot, type);
  legend.takeRoom(area);
  plot.axes = type.axes(graph, data);
  if (plot.axes.kind == Axes::None || plot.axes.kind == Axes::Round) placeGroupsTitle(plot, area);
  plot.frame = area;
  switch (plot.axes.kind) {
    case Axes::None: type.draw(plot); break;
    case Axes::Round: drawWithAxes<RoundAxes>(plot, type, area); break;
    default: drawWithAxes<FlatAxes>(plot, type, area);
  }
  legend.draw(plot);
  plot.placeValueLabels();
  return plot.finish(plot.frame);
}

}  // namespace vr::chartEngine
