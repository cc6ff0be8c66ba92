/*
 * Draws a solid chart in a fixed order: axis parts behind the bodies, the bodies, then axis parts
 * before them. Later shapes cover earlier ones, so drawValues of a subclass adds faces from the
 * farthest to the nearest. It calls addLabels last, because that looks up shapes already in the
 * plot's layout.
 */
#include "plugins/chart/qztsdk80/types/solid.h"

namespace vr::chartEngine {

Axes Solid::axes(const ChartGraph&, const ShownData& data) const {
  Axes axes{.standsOnZero = standsOnZero_};
  for (int s = 0; s < data.series(); ++s)
    for (int g = 0; g < data.groups(); ++g) axes.data[0].add(data.value(s, g));
  return axes;
}

void Solid::draw(Plot& plot) const {
  const SolidAxes axes(plot, plot.frame);
  axes.drawBehind(plot);
  drawValues(plot, axes.view());
  axes.drawBefore(plot);
}

void Solid::addFace(Plot& plot, const View& view, int series, int group, const Face& face, double light) {
  plot.addArea({ChartObject::Riser3D, int16_t(series), int16_t(group)}, view.pathOf(face),
               shaded(plot.lookOf(series, group).area, light));
}

void Solid::addLabels(Plot& plot, const View& view, const std::vector<Top>& tops) {
  constexpr double kBelow = .75, kLeastRoom = 250;  // points, square points
  const RectF box = view.bounds();
  // Labels go all together when the box has less than 250 square points for each top: 40 tops need
  // 10000, such as 100 by 100.
  if (box.width() * box.height() < kLeastRoom * double(tops.size())) return;
  for (const auto& [series, group, place] : tops) {
    if (!plot.showsLabels(series)) continue;
    const PointF at = view.at(place);
    // The label is shown if the shape that is seen just below the body's top is the body itself.
    const Shape* seen = plot.layout().find(at + PointF{0, kBelow});
    if (seen && seen->element == ChartElement{ChartObject::Riser3D, int16_t(series), int16_t(group)})
      plot.addValueLabel(series, group, {{.at = at, .side = {0, -1}, .needsPaper = true}});
  }
}

}  // namespace vr::chartEngine
