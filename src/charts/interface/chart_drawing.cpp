// Draws graphs, and finds what stands at a point of them.
#include <charconv>
#include <cmath>

#include "charts/interface/chart_interface.h"
#include "charts/interface/graph_look.h"
#include "charts/values/analysis_grid.h"
#include "framework/app/message.h"
#include "framework/draw/draw_context.h"
#include "text_ids.h"

namespace vr {
namespace {

namespace attribute = chartAttribute;

// The engine may change how series and groups are told apart while it lays a graph out. Afterwards the graph
// is as it was, and so is the device context.
class GraphKeeper {
 public:
  // Reads both attributes through graph_, which is declared first and so is ready by then. A null
  // dc is allowed, and then no device state is saved or restored.
  GraphKeeper(ChartGraph* graph, CDC* dc)
      : graph_(graph),
        colouring_(graph_.get(attribute::Colouring)),
        legend_(graph_.get(attribute::LegendOfSeries)),
        dc_(dc),
        state_(dc ? dc->SaveDC() : 0) {}
  ~GraphKeeper() {
    if (dc_) dc_->RestoreDC(state_);
    if (graph_.get(attribute::Colouring) == colouring_ && graph_.get(attribute::LegendOfSeries) == legend_)
      return;
    graph_.set(attribute::Colouring, colouring_);
    graph_.set(attribute::LegendOfSeries, legend_);
  }
  GraphKeeper(const GraphKeeper&) = delete;

 private:
  const GraphLook graph_;
  const int16_t colouring_, legend_;
  CDC* const dc_;
  const int state_;
};

bool isEmpty(const Rect& place) {
  return place.width() <= 0 || place.height() <= 0;
}

// "12.5", "2": without zeros at the end.
std::string plainNumber(double value) {
  constexpr int kDecimals = 6;
  // Room for the longest double: 309 digits, a sign, a point and 6 decimals make 317.
  char digits[400];
  const auto end = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed, kDecimals);
  std::string text(digits, end.ptr);
  // Infinity and NaN have no point, and come back as they are.
  if (text.find('.') == std::string::npos) return text;
  // The point stops the search, so zeros before it stay: "100.000000" becomes "100." and then
  // "100", and "12.500000" becomes "12.5".
  text.erase(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  return text;
}

}  // namespace

// ---- Drawing

// Whatever a device's units are, the same chart has the same layout.
void DSChartInterface::setTarget(QMDrawContext& context, const Rect& place) {
  // The engine gets the place twice: in device units as the destination, and as a size in twips in
  // the port. Callers do this before DrawBegin().
  const Rect destination = context.TwipsRectToDevice(place);
  ChartPort port;
  if (CDC* dc = context.GetDC()) port.context = dc->handle();
  port.twips = place.size();
  chartBridge::DESetDestRect(drawing_, &destination);
  chartBridge::DESetPortInfo(drawing_, &port, ChartPortMode::Device);
}

void DSChartInterface::Draw(QMDrawContext& context, const Rect& place) {
  if (!graph_ || isEmpty(place)) return;
  // Made before the legend is recalculated and destroyed after DrawEnd(), so that it brackets all
  // that the engine may change.
  const GraphKeeper keeper(graph_, context.GetDC());
  setTarget(context, place);
  chartBridge::DrawBegin(drawing_);
  chartBridge::RecalcLegend(drawing_, graph_);
  chartBridge::DrawTheGraph(drawing_, graph_, 1, 1, 1);
  chartBridge::DrawEnd(drawing_);
}

// Lays the graph out without drawing, so that the hit tests have positions for this place. With
// keepFrame, a plot frame whose size the layout changed is put back; one that only moved is not: 0
// to 100 against 10 to 110 is the same width and stays moved.
void DSChartInterface::Measure(QMDrawContext& context, const Rect& place, bool keepFrame) {
  if (!graph_ || isEmpty(place)) return;
  const GraphLook graph(graph_);
  const ChartFrame before = graph.get(attribute::PlotFrame);
  const GraphKeeper keeper(graph_, context.GetDC());
  setTarget(context, place);
  chartBridge::DrawBegin(drawing_);
  chartBridge::RecalcLegend(drawing_, graph_);
  chartBridge::DryRunTheGraph(drawing_, graph_, 1, 1, 1);
  chartBridge::DrawEnd(drawing_);
  const ChartFrame now = graph.get(attribute::PlotFrame);
  if (keepFrame && (now.right - now.left != before.right - before.left ||
                    now.bottom - now.top != before.bottom - before.top))
    graph.set(attribute::PlotFrame, before);
}

// The legend is laid out with the measures of the screen, before the target is drawn into.
bool DSChartInterface::DrawForExport(CDC& target, const Rect& pixels) {
  if (!graph_) return false;
  // A drawing of its own, so that drawing_ keeps the place of the last Draw() or Measure() for the
  // hit tests.
  ChartDrawing* drawing = chartBridge::AllocDrawEnvPtr(0, 0);
  if (!drawing) return false;
  const GraphKeeper keeper(graph_, nullptr);
  CDC screen = CDC::forMeasuring();
  auto begin = [&](CDC& dc, ChartPortMode mode) {
    const ChartPort port{dc.handle(), {}};
    chartBridge::DESetPortInfo(drawing, &port, mode);
    chartBridge::DrawBegin(drawing);
  };
  chartBridge::DESetDestRect(drawing, &pixels);
  // This pass must be ended before the next begins, since both use the same drawing with another
  // port.
  begin(screen, ChartPortMode::Device);
  chartBridge::RecalcLegend(drawing, graph_);
  chartBridge::DrawEnd(drawing);
  begin(target, ChartPortMode::Export);
  chartBridge::DrawTheGraph(drawing, graph_, 1, 1, 1);
  chartBridge::DrawEnd(drawing);
  chartBridge::FreeDrawEnvPtr(drawing);
  return true;
}

void DSChartInterface::PlaceDefaultElements(QMDrawContext& context, const Rect& place,
                                            ChartLegendPosition legend) {
  if (!graph_ || isEmpty(place)) return;
  // Any position other than left or bottom is taken as right.
  const int32_t legendPlace = legend == ChartLegendPosition::Left     ? kDefaultLegendLeft
                              : legend == ChartLegendPosition::Bottom ? kDefaultLegendBottom
                                                                      : kDefaultLegendRight;
  const GraphKeeper keeper(graph_, context.GetDC());
  setTarget(context, place);
  chartBridge::DrawBegin(drawing_);
  chartBridge::PlaceDefaultElements(drawing_, graph_, kAllDefaultElements, legendPlace);
  chartBridge::DrawEnd(drawing_);
}

void DSChartInterface::FixAxisTitle(QMDrawContext& context, const Rect& place,
                                    const ChartStyleSettings& style) {
  if (!graph_ || isEmpty(place) || IsPie(GraphLook(graph_).type())) return;
  const GraphKeeper keeper(graph_, context.GetDC());
  setTarget(context, place);
  chartBridge::DrawBegin(drawing_);
  chartBridge::FixupAxisTitleLocation(drawing_, graph_, ChartObject::DataTitle,
                                      style.title(ChartText::DataTitle).text.c_str());
  chartBridge::DrawEnd(drawing_);
}

// ---- What stands where

ChartElement DSChartInterface::HitTestElement(Point pixels) {
  ChartElement element;
  // The handles of the selection are tried first, so they win over what lies beneath them. They
  // are tested with pixels; dvPoint() then converts the point in place for the search in the
  // graph.
  if (!graph_ || chartBridge::Select_HandleHitTest(drawing_, selection_, &pixels, &element, 0))
    return element;
  chartBridge::dvPoint(drawing_, &pixels);
  const ChartElement* found = nullptr;
  if (!chartBridge::FindDetNode(graph_, &pixels, &found)) return {};
  // Copied while locked, since the reference is given back on the next line.
  if (const ChartElement* locked = chartBridge::LockDetNodeRef(found)) element = *locked;
  chartBridge::UnlockDetNodeRef(found);
  return element;
}

// Leads from the series and group that the chart shows to those of the value grid.
ChartElement DSChartInterface::cellOf(ChartElement shown) const {
  // Undoes the steps of the display in turn: first the reversed order, counted in what is shown,
  // then the swap, then the start of the range. Of 5 reversed groups the shown 0 is 4. With a
  // range that starts 2 after kRangeSeriesBase, series 0 is 2. A negative number names nothing and
  // is not shifted.
  const GraphLook graph(graph_);
  int16_t series = 0, groups = 0;
  chartBridge::GetSGCount(graph_, &series, &groups, 0);
  if (shown.series >= 0 && graph.get(attribute::ReverseSeries))
    shown.series = int16_t(series - shown.series - 1);
  if (shown.group >= 0 && graph.get(attribute::ReverseGroups))
    shown.group = int16_t(groups - shown.group - 1);
  if (graph.get(attribute::SwapSeriesAndGroups)) std::swap(shown.series, shown.group);
  if (bound_.dataRange != std::array<int16_t, 4>{}) {
    if (shown.series >= 0) shown.series = int16_t(shown.series + bound_.dataRange[0] - kRangeSeriesBase);
    if (shown.group >= 0) shown.group = int16_t(shown.group + bound_.dataRange[1] - kRangeGroupBase);
  }
  return shown;
}

std::optional<DSChartInterface::Cell> DSChartInterface::HitTestTooltip(QMDrawContext& context, Point point,
                                                                       const Rect& place) {
  // SetData() sets findsCells only after it has a grid, so bound_.grid can be read below.
  if (!graph_ || !bound_.findsCells || isEmpty(place)) return {};
  // The frame is kept, so that asking for a tooltip does not change the size of the plot.
  Measure(context, place, true);
  const ChartElement element = HitTestElement(context.TwipsToDevice(point));
  const bool isInLegend =
      element.object == ChartObject::LegendKey || element.object == ChartObject::LegendText;
  // A key of the legend stands for a series or a group alone. Everything else must name both.
  const int missing = (element.series == kNoChartElement) + (element.group == kNoChartElement);
  if (int16_t(element.object) < 1 || missing > (isInLegend ? 1 : 0) ||
      element.object == ChartObject::DataLabels || element.object == ChartObject::SecondDataLabels)
    return {};

  const ChartElement cell = cellOf(element);
  const size_t series = bound_.grid->GetSeriesCount();
  // A legend key that names a series alone can get this far, but a cell needs its group.
  if (cell.group < 0 || size_t(cell.group) >= bound_.grid->GetGroupCount()) return {};
  // Without a series, the group alone names the cell if the grid has at most one series; with more
  // it would be unclear which is meant.
  if (!bound_.splitsSeries || cell.series < 0)
    return series < 2 ? std::optional(Cell{size_t(cell.group), {}}) : std::nullopt;
  if (size_t(cell.series) >= series) return {};
  return Cell{size_t(cell.group), size_t(cell.series)};
}

bool DSChartInterface::GetTooltipText(QMDrawContext& context, Point point, const Rect& place,
                                      std::string& text) {
  // Set first, so that the caller has this general text whenever the answer is false.
  text = resourceText(textId::chartObject);
  if (!graph_ || !bound_.grid || isEmpty(place)) return false;
  Measure(context, place, true);
  const ChartElement element = HitTestElement(context.TwipsToDevice(point));
  if (int16_t(element.object) < 1) return false;
  const ChartElement cell = cellOf(element);
  if (cell.series < 0 || cell.group < 0) return false;
  const std::optional<double> value = bound_.grid->GetValue(size_t(cell.group), size_t(cell.series));
  if (!value) return false;
  std::string name = bound_.grid->GetGroupName(size_t(cell.group));
  // Series "Sales" in group "1994" reads "1994: Sales : 12.5"; in a chart with points it reads
  // "1994 : 12.5".
  if (!HasPoints(GraphLook(graph_).type())) (name += ": ") += bound_.grid->GetSeriesName(size_t(cell.series));
  text = name + " : " + plainNumber(*value);
  return true;
}

// ---- The selection

void DSChartInterface::ClearSelection() {
  if (selection_) chartBridge::Select_ClearList(selection_);
}

void DSChartInterface::SelectElement(ChartElement& element) {
  if (!graph_ || element == ChartElement{}) return;
  const ChartElement* found = nullptr;
  // An element that the graph does not have is cleared in the caller's variable, which tells the
  // caller that nothing was selected.
  if (!chartBridge::GetDetNode(graph_, element.object, element.series, element.group, kNoChartElement,
                               &found)) {
    element = {};
    return;
  }
  chartBridge::Select_AddItem(selection_, graph_, found);
  chartBridge::Select_RebuildList(selection_, graph_);
  // The handles come last, from the rebuilt list; HitTestElement() looks for them.
  chartBridge::Select_CalcHandlesList(drawing_, selection_);
}

}  // namespace vr
