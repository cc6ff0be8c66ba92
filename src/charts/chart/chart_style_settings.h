// How a chart looks, as plain values. Copying them copies all; two parts of them are also copied alone.
#pragma once
#include <array>
#include <string>
#include <vector>

#include "charts/chart/chart_types.h"
#include "model/enums.h"
#include "platform/draw/font.h"

namespace vr {

// The texts of a chart. The first six are its titles.
enum class ChartText : uint8_t {
  Title,
  Subtitle,
  Footnote,
  GroupsTitle,  // below the X axis
  DataTitle,    // beside the Y axis
  SeriesTitle,  // of the Z axis, or of the second Y axis
  Legend,
  GroupLabels,
  DataLabels,
  SeriesLabels,
};
inline constexpr size_t kChartTitles = 6, kChartTexts = 10;

// With Custom the legend stays where the graph has it.
enum class ChartLegendPosition : int32_t { Right, Left, Bottom, Custom };

// An axis with numbers.
struct ChartValueAxis {
  double minimum = 0, maximum = 0;  // used when autoRange is off
  VRNumberFormat format = vrNoDecimal;
  bool autoRange = true, autoScale = false;  // With autoScale the axis need not include 0.
  VRDivisionMethod divisionMethod = vrAutomaticDivision;
  int32_t divisions = 1;  // used when the method is not the automatic one
  VRGridlineType gridlines = vrNoGridlines;
  bool operator==(const ChartValueAxis&) const = default;
};
enum class StyleAxis : uint8_t { Data, SecondData, Series };

// What the style of a single drawing takes over from the chart's.
struct ChartLook {
  bool operator==(const ChartLook&) const = default;

  std::array<LOGFONT, kChartTexts> fonts;
  VRGraphDirection direction = vrVerticalGraph;
  VRSliceDetachment detachedSlice = vrNoSlice;
  VRMarkerShape markerShape = vrRectangleShape;  // 9 leaves the graph's own shapes
  VRGridlineType groupGridlines = vrNoGridlines;
  std::array<ChartValueAxis, 3> axes;

  const LOGFONT& font(ChartText text) const { return fonts[size_t(text)]; }
  LOGFONT& font(ChartText text) { return fonts[size_t(text)]; }
  const ChartValueAxis& axis(StyleAxis axis) const { return axes[size_t(axis)]; }
  ChartValueAxis& axis(StyleAxis axis) { return axes[size_t(axis)]; }

  // Sizes of pies, bars and markers, as the graph has them. What lies between two sizes of the object model
  // counts as the smaller one; for markers, as the middle size.
  VRPieSize pieSize = vrLargePieSize;
  int32_t barPercentage = 81, markerWidth = 750;  // of the room that a bar has; hundredths of a point
  VRBarSize GetBarSize() const;
  void SetBarSize(VRBarSize);
  VRMarkerSize GetMarkerSize() const;
  void SetMarkerSize(VRMarkerSize);
};

// What the style of a single drawing takes over only if both styles have the same type.
struct ChartTypeOptions {
  bool showLegend = true;
  ChartLegendPosition legendPosition = ChartLegendPosition::Right;
  VRPieLegendLayout pieLegendLayout = vrPercentLayout;
  VRGraphColor colorMode = vrColorGraph;
  VRGraphDataPoint dataPoint = vrNoDataPoint;  // 3 leaves the graph's own setting
  VRNumberFormat dataValueFormat = vrNoDecimal;
  VRViewingAngle viewingAngle = vrStandardAngle;  // 0 leaves the graph's own angle
  bool operator==(const ChartTypeOptions&) const = default;
};

struct ChartTitle {
  std::string text;
  bool isDefault = true;  // made from the chart's data, and anew when they change
  bool operator==(const ChartTitle&) const = default;
};

// Settings of a single element of the graph. They are only stored.
struct ChartElementSettings {
  int16_t object = -3, series = -3, group = -3;  // -3: none
  int32_t first = 0;
  std::array<uint16_t, 3> words{1, 1, 100};
  std::array<int16_t, 4> shorts{0, 0, 1, 1};
  bool operator==(const ChartElementSettings&) const = default;
};

struct ChartStyleSettings : ChartLook, ChartTypeOptions {
  bool operator==(const ChartStyleSettings&) const = default;

  ChartTypes types;
  std::array<ChartTitle, kChartTitles> titles;
  std::vector<ChartElementSettings> elements;
  uint16_t styleValue = 0;           // an attribute of the graph, which is only kept
  bool setsOptionsByItself = false;  // "Automatically set chart options" in the chart expert

  const ChartTitle& title(ChartText title) const { return titles[size_t(title)]; }
  ChartTitle& title(ChartText title) { return titles[size_t(title)]; }
  void SetTitle(ChartText which, std::string text) { title(which).text = std::move(text); }

  // The defaults for its type.
  void ResetAxisOptions();
  // Whether its type can show data with so many conditions and values. If not, `needed` tells what it can.
  struct DataNeeds {
    size_t conditions = 0, values = 0;
    bool orOneConditionAndManyValues = false;
  };
  bool CheckDataFit(size_t conditions, size_t values, DataNeeds& needed) const;
  // Changes the type to one that can show such data. Values that it cannot show are taken off the count.
  void AdaptTypeToData(size_t conditions, size_t& values);
};

}  // namespace vr
