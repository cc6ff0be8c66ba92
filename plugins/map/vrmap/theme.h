// How a layer shows the values of its features.
#pragma once
#include "plugins/map/vrmap/layer.h"

namespace vr::maps {

// The part of the plane that the window shows.
struct View {
  Size window{600, 600};
  RectF plot{0, 0, 600, 600};  // where the map stands in the window, in pixels
  double zoom = 1;             // metres that the plot shows from left to right
  PointF centre;
  Size seen{600, 600};  // pixels in the middle of the window; the rest is cut off

  double pixelsAMetre() const { return plot.width() / zoom; }
  PointF toPixels(PointF metres) const {
    return {(plot.left + plot.right) / 2 + (metres.x - centre.x) * pixelsAMetre(),
            (plot.top + plot.bottom) / 2 - (metres.y - centre.y) * pixelsAMetre()};
  }
  PointF toMetres(PointF pixels) const {
    return {centre.x + (pixels.x - (plot.left + plot.right) / 2) / pixelsAMetre(),
            centre.y - (pixels.y - (plot.top + plot.bottom) / 2) / pixelsAMetre()};
  }
};

// Values that belong to the features of a layer.
struct BoundData {
  struct Row {
    std::string region;  // as the client calls it; empty: it has no data for the feature
    std::vector<std::optional<double>> values;
  };
  std::string name;
  std::shared_ptr<Layer> layer;
  std::vector<std::string> fields;   // the names of the values
  std::vector<Row> rows;             // one for each feature of the layer
  std::shared_ptr<const View> view;  // in which the layer shows
};

struct RangeStyle {
  Style style;
  static const Members<RangeStyle> members;
};

// map_control_api.h says what the members of this and of Legend mean, and for which kinds of themes they
// count.
struct ThemeProperties {
  mapControl::RangeMethod rangeMethod = mapControl::EqualCount;
  List<RangeStyle> ranges;
  bool keepsEmptyRanges = true;
  int16_t spreadBy = mapControl::kSpreadByColour;
  mapControl::DotSize dotSize = mapControl::LargeDots;
  bool isGraduated = true;
  double height = mapControl::kChartSize, width = mapControl::kChartSize;
  Style symbolStyle;

  ThemeProperties() { setRangeCount(5); }
  void setRangeCount(int32_t);
  static const Members<ThemeProperties> members;
};

struct Theme;
struct Legend {
  const Theme* theme = nullptr;  // to which it belongs
  bool isCompact = false, isVisible = false, showsEmptyRanges = true;
  std::string title, subtitle;
  // Sizes in points.
  Style titleStyle{13.2}, subtitleStyle{12.2}, headingStyle{12.2}, bodyStyle{12.2};
  static const Members<Legend> members;
};

struct Theme {
  mapControl::ThemeKind kind = mapControl::Ranges;
  std::shared_ptr<const BoundData> data;
  std::vector<size_t> fields;  // which of the values it shows
  ThemeProperties properties;
  Legend legend;

  Theme() { legend.theme = this; }
  Theme(const Theme&) = delete;
  static const Members<Theme> members;
};

struct Themes : List<Theme> {
  std::shared_ptr<const BoundData> data;
  static const Members<Themes> members;
};

}  // namespace vr::maps
