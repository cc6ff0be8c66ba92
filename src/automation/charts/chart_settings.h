// The properties of a chart's style. A put of what the chart has already does nothing; any other changes the
// style and the graph that draws it, ends undo and redo, and tells the report.
#pragma once
#include <array>
#include <memory>

#include "automation/objects/report_object_proxy.h"
#include "charts/chart/chart_object.h"

namespace vr {

// Which parts of the graph have to follow a change.
enum class GraphPart : uint8_t {
  Look,
  Everything,  // The graph begins anew from the template of its type.
  MarkerSize,
  MarkerShape,
  None,
};

void followData(RDChartObject&);  // The chart's graph and default titles follow what it shows.
// Called after a client has changed what a chart shows: does the same, ends undo and redo, and tells the
// report.
void chartDataChanged(const ServedBody& caller, RDChartObject&);

class ChartStyleProxy : public ObjectProxyOf<RDChartObject> {
 public:
  using ProxyOf::ProxyOf;
  RDChartStyle& style() const;  // Without one, E_POINTER ends the call.
  ChartStyleSettings& settings() const { return style().settings; }
  void changed(GraphPart = GraphPart::Look);

  // ---- One connected font for each of its texts
  ComPtr<IFontDisp> fontOf(ChartText);
  Status setFontOf(ChartText, IFontDisp*);

 private:
  void loadTemplate() const;
  ConnectedFont& connectedFont(ChartText);
  Status applyFont(ChartText, const LogicalFont&);

  std::array<std::unique_ptr<ConnectedFont>, kChartTexts> fonts_;  // those that a client has asked for
  uint32_t styleOfFonts_ = 0;  // The id of the style that they belong to. Another style drops them.
};

struct ChartLine {
  static constexpr Need readNeed = Need::Object, need = Need::Ready;
};

// A setting, or that of an axis; where it is kept in another form, with its getter and setter:
//
//   static constexpr auto DataAxisGridline =
//       setting<&ChartValueAxis::gridlines>(StyleAxis::Data).within(0, 3);
//   static constexpr auto BarSize =
//       setting<&ChartLook::GetBarSize, &ChartLook::SetBarSize>().within(0, 4);
template <auto Getter, auto Setter>
struct ChartSetting : ChartLine {
  StyleAxis axis{};
  GraphPart graph{};
  PropertyRange range{};
  std::array<int32_t, 5> others{};  // that a client may put too, outside of the range

  constexpr ChartSetting within(int32_t lowest, int32_t highest) const {
    ChartSetting line = *this;
    line.range = {lowest, highest, /*otherwise=*/0};
    line.others.fill(lowest);  // The places that are not needed must admit nothing new.
    return line;
  }
  constexpr ChartSetting oneOf(int32_t first, auto... more) const {
    ChartSetting line = within(first, first);
    size_t n = 0;
    ((line.others[n++] = more), ...);
    return line;
  }
  constexpr ChartSetting changing(GraphPart part) const {
    ChartSetting line = *this;
    line.graph = part;
    return line;
  }

  auto get(const ChartStyleProxy& chart) const { return std::invoke(Getter, partOf(chart.settings())); }
  template <class Value>
  Status put(ChartStyleProxy& chart, const Value& value) const {
    bool isOther = false;
    if constexpr (std::is_integral_v<Value> || std::is_enum_v<Value>)
      isOther = std::ranges::count(others, int32_t(value));
    if (auto s = isOther ? Status() : range.check(value)) return s;
    if (get(chart) == value) return {};
    auto& part = partOf(chart.settings());
    if constexpr (std::is_null_pointer_v<decltype(Setter)>)
      std::invoke(Getter, part) = value;
    else
      std::invoke(Setter, part, value);
    chart.changed(graph);
    return {};
  }

 private:
  auto& partOf(ChartStyleSettings& settings) const {
    if constexpr (std::is_invocable_v<decltype(Getter), ChartValueAxis&>)
      return settings.axis(axis);
    else
      return settings;
  }
};
template <auto Getter, auto Setter = nullptr>
constexpr auto setting(StyleAxis axis = {}) {
  return ChartSetting<Getter, Setter>{{}, axis};
}

// The series axis has no such setting: it answers 0, and a put only refreshes the chart.
template <class Value>
struct NoChartSetting : ChartLine {
  PropertyRange range{};
  constexpr NoChartSetting within(int32_t lowest, int32_t highest) const {
    return {{}, {lowest, highest, /*otherwise=*/0}};
  }
  Value get(const ChartStyleProxy&) const { return {}; }
  Status put(ChartStyleProxy& chart, const Value& value) const {
    if (auto s = range.check(value)) return s;
    if (value != Value()) chart.changed();
    return {};
  }
};

// A title that is put is no longer made from the chart's data.
struct ChartTitleLine : ChartLine {
  ChartText which;
  const std::string& get(const ChartStyleProxy& chart) const { return chart.settings().title(which).text; }
  Status put(ChartStyleProxy&, const std::string&) const;
};
constexpr ChartTitleLine title(ChartText which) {
  return {{}, which};
}

struct ChartFontLine : ChartLine {
  ChartText which;
  ComPtr<IFontDisp> get(ChartStyleProxy& chart) const { return chart.fontOf(which); }
  Status put(ChartStyleProxy& chart, const ComPtr<IFontDisp>& font) const {
    return chart.setFontOf(which, font.get());
  }
};
constexpr ChartFontLine font(ChartText which) {
  return {{}, which};
}

// Whether a title is made from the chart's data. A put of true makes it at once.
struct DefaultTitleLine : ChartLine {
  ChartText which;
  bool get(const ChartStyleProxy& chart) const { return chart.settings().title(which).isDefault; }
  Status put(ChartStyleProxy&, bool) const;
};
constexpr DefaultTitleLine byDefault(ChartText which) {
  return {{}, which};
}

}  // namespace vr
