// What a chart of the chart engine is made of: its elements, its types and its attributes. Both the engine
// and we take all numbers from here.
//
// A chart shows the values of its data by series and by group. The attribute SwapSeriesAndGroups exchanges
// the two: all that belongs to a series or group then means those that are shown.
//
// Records are packed: copy their fields, don't refer to them. Fields called "kept" and their offset mean
// nothing to either side, and stay as they are.
#pragma once
#include <cstddef>
#include <cstdint>

#include "platform/base/types.h"

namespace vr {

// ---- The elements of a chart

inline constexpr int16_t kNoChartElement = -3;  // as an object, series or group: none, or the whole chart
inline constexpr int16_t kAllChartSeries = -11;

// OBJECT(name, number). Numbers from 1000 on are our own.
#define VR_CHART_OBJECTS(OBJECT)                                                     \
  OBJECT(Page, 1) /* the background */                                               \
  OBJECT(Footnote, 3)                                                                \
  OBJECT(Subtitle, 4)                                                                \
  OBJECT(Title, 5)                                                                   \
  OBJECT(LegendKey, 8)  /* with the series, or else the group, that it stands for */ \
  OBJECT(LegendText, 9) /* also the legend as a whole */                             \
  /* Charts with axes */                                                             \
  OBJECT(Riser, 259) /* what shows a value: a bar, marker, bubble or area */         \
  OBJECT(GroupLabels, 272)                                                           \
  OBJECT(GroupsTitle, 293)                                                           \
  OBJECT(DataLabels, 296) /* the numbers along the data axis */                      \
  OBJECT(DataTitle, 299)                                                             \
  OBJECT(SecondDataLabels, 302)                                                      \
  OBJECT(SecondDataTitle, 305)                                                       \
  /* Pies */                                                                         \
  OBJECT(SliceLabel, 338)                                                            \
  OBJECT(PieTitle, 339) /* the groups' title */                                      \
  OBJECT(Slice, 341)                                                                 \
  /* 3-D charts */                                                                   \
  OBJECT(GroupLabels3D, 512)                                                         \
  OBJECT(GroupsTitle3D, 515)                                                         \
  OBJECT(Riser3D, 520)                                                               \
  OBJECT(DataLabels3D, 531) /* on the left wall */                                   \
  OBJECT(DataTitle3D, 534)                                                           \
  OBJECT(SeriesLabels3D, 552)                                                        \
  OBJECT(SeriesTitle3D, 555)                                                         \
  OBJECT(RightDataLabels3D, 558) /* on the right wall */                             \
  OBJECT(RightDataTitle3D, 561)                                                      \
  /* Our own */                                                                      \
  OBJECT(PlotFrame, 1000) /* the background behind the data */                       \
  OBJECT(GridLine, 1001)                                                             \
  OBJECT(Axis, 1002)                                                                 \
  OBJECT(RiserLabel, 1003) /* the text beside a value */                             \
  OBJECT(RiserLine, 1004)  /* joins a series' values */                              \
  OBJECT(LeaderLine, 1005) /* from a slice to its label */

enum class ChartObject : int16_t {
  None = kNoChartElement,
#define VR_CHART_OBJECT(name, number) name = number,
  VR_CHART_OBJECTS(VR_CHART_OBJECT)
#undef VR_CHART_OBJECT
};

struct ChartElement {
  ChartObject object = ChartObject::None;
  int16_t series = kNoChartElement, group = kNoChartElement;
  constexpr bool operator==(const ChartElement&) const = default;
};

// ---- Chart types

enum class ChartKind : int16_t { ThreeD, Area, Bar, Line, Pie, Special };

// The subtypes of each kind. Those with "Second" use the second data axis too.
// "Apart" gives each axis its own half of the plot.
enum class AreaChart : int16_t {
  Regular = 0,
  SecondRegular = 1,
  SecondRegularApart = 3,
  Stacked = 4,
  SecondStacked = 5,
  SecondStackedApart = 7,
  Percent = 12,
};
enum class BarChart : int16_t {
  Stacked = 4,
  SecondStacked = 5,
  SecondStackedApart = 7,
  SideBySide = 8,
  SecondSideBySide = 9,
  SecondSideBySideApart = 11,
  Percent = 12,
};
enum class LineChart : int16_t {
  Regular = 0,
  SecondRegular = 1,
  SecondRegularApart = 3,
  Stacked = 4,
  SecondStacked = 5,
  SecondStackedApart = 7,
  Percent = 12,
};
enum class PieChart : int16_t {
  Pie = 0,
  Doughnut = 1,
  Pies = 2,
  ProportionalPies = 3,
  Doughnuts = 4,
  ProportionalDoughnuts = 5,
  OtherDoughnuts = 6,  // look like ProportionalDoughnuts; stored graphs may have it
};
enum class SpecialChart : int16_t {
  Scatter = 3,
  SecondScatter = 4,
  Stock = 5,
  SecondStock = 6,
  Radar = 12,
  StackedRadar = 13,
  SecondRadar = 14,
  SecondStackedRadar = 15,
  Bubble = 17,
  SecondBubble = 18,
};
enum class ThreeDChart : int16_t {
  Bars = 0,
  CutCorners = 2,
  Octagons = 4,
  Pyramids = 5,
  Honeycomb = 13,
  SurfaceWithSides = 14,
  Surface = 15,
};

// ---- Attributes

#pragma pack(push, 1)

struct ChartTypeCode {
  ChartKind kind;
  int16_t subtype;
  constexpr bool operator==(const ChartTypeCode&) const = default;
};
struct ChartIndexedValue {          // also when it is asked for, the index says whose the value is
  int16_t index = kAllChartSeries;  // a series, a slice, a ChartAxis, or all
  int16_t value = 0;
};
struct ChartDivision {
  int16_t method = 0;  // 0 automatic, 1 manual
  int16_t number = 0;  // of parts, with method 1
};
struct ChartAxisLines {  // the grid lines and the divisions of a data axis
  int16_t kept0 = 0;
  int16_t divisionMethod = 0;  // 0 automatic, 1 manual
  int16_t kept4 = 0;
  int16_t majorGridlines = 0, minorGridlines = 0;  // 0 or 1
  int16_t divisionNumber = 0;
};
struct ChartValueRange {
  int16_t manual = 0;
  double maximum = 0, minimum = 0;
};
struct ChartInsets {  // percentages of the width or height of each pie's room
  int16_t left = 0, top = 0, right = 0, bottom = 0;
};
struct ChartFrame {  // virtual coordinates: kVirtualExtent in chart_engine_api.h
  int16_t left = 0, top = 0, right = 0, bottom = 0;
  constexpr bool operator==(const ChartFrame&) const = default;
};
struct ChartFont {
  char face[32] = {};  // ends with a zero
  uint8_t pitchAndFamily = 0, charSet = 0;
  int16_t zero = 0;
};

enum class ChartNumberKind : int32_t { Automatic = 0, General = 1, Number = 2, Percent = 4, Currency = 6 };

struct ChartNumberFormat {  // the "advanced format"; InitAdvFormat fills it
  ChartNumberKind kind;
  int32_t kept4;
  int32_t decimals;
  char kept12[22];
  int32_t currencyDecimals;
  char currencyText[32];  // as the regional settings have it
  char kept70[79];
  char suffix[85];
  double divisor;  // 0 and 1 divide nothing
};
static_assert(offsetof(ChartNumberFormat, decimals) == 8 &&
              offsetof(ChartNumberFormat, currencyDecimals) == 34 &&
              offsetof(ChartNumberFormat, suffix) == 149 && offsetof(ChartNumberFormat, divisor) == 234);

struct ChartDataInfo {
  int32_t cleared[7];  // 0 in a new graph
  int16_t one;         // always 1
  int16_t groups, series;
  uint32_t owner;  // the caller's serial number
  int16_t isNew;   // 1 in a new graph
  char kept40[24];
};
static_assert(offsetof(ChartDataInfo, groups) == 30 && offsetof(ChartDataInfo, owner) == 34 &&
              sizeof(ChartDataInfo) == 64);

#pragma pack(pop)

enum class ChartAxis : int16_t { Groups, Data, Series };  // of a 3-D chart

// Values of attributes
enum ChartMarker : int16_t {
  kNoMarker = 0,
  kSquareMarker = 1,
  kCircleMarker = 4,
  kDiamondMarker = 5,
  kTriangleMarker = 8,
};
enum ChartMarkersShown : int16_t { kMarkersShown = 1, kMarkersHidden = 2 };
enum ChartColouring : int16_t { kColourBySeries = 1, kColourByGroup = 2 };
enum ChartLegendPlace : int16_t { kLegendRight = 1, kLegendLeft = 2, kLegendBottom = 3, kLegendTop = 4 };
enum ChartPieLegend : int16_t {
  kPieNames = 2,
  kPieNamesAndBoth = 3,
  kPieNamesAndAmounts = 4,
  kPieNamesAndPercents = 5
};
enum ChartValueLabel : int16_t {  // the sum of bits
  kLabelNone = 0,
  kLabelValue = 1,
  kLabelName = 2,
  kLabelSize = 0x10,     // of a bubble
  kLabelPercent = 0x20,  // of a pie
  kLabelOn = 0x100,      // always set in charts that are no pies
};
inline constexpr int16_t kLabelsOutside = 4;
enum ChartGroupLines : int16_t { kMinorGroupLines = 1, kMajorGroupLines = 2 };  // as VRGridlineType
enum ChartFontStyle : int16_t { kChartBold = 1, kChartItalic = 2, kChartUnderline = 4, kChartStrikeOut = 8 };

inline constexpr int16_t kViewingAngles = 16;  // numbered from 1

// ATTRIBUTE(name, number, type): what it means, and whose it is unless it is the whole chart's. Whoever asks
// for an element's attribute gets that of the nearest that has it: the element, its series, all series, its
// object, the chart. Numbers that are not listed are int16_t; they are kept, and mean nothing. Those from
// 9000 on are our own.
#define VR_CHART_ATTRIBUTES(ATTRIBUTE)                                                                    \
  /* The type */                                                                                          \
  ATTRIBUTE(Type, 585, ChartTypeCode)                                                                     \
  ATTRIBUTE(ExtraValues, 16, int16_t)    /* how many more values than one each point has */               \
  ATTRIBUTE(HasExtraValues, 17, int16_t) /* scatter, bubble and stock charts */                           \
  ATTRIBUTE(DepthEffect, 21, int16_t)    /* a flat chart looks solid */                                   \
  ATTRIBUTE(IsVertical, 62, int16_t)     /* 0: the groups run down, the values to the right */            \
  ATTRIBUTE(SwapSeriesAndGroups, 560, int16_t)                                                            \
  ATTRIBUTE(ReverseSeries, 559, int16_t)                                                                  \
  ATTRIBUTE(ReverseGroups, 558, int16_t)                                                                  \
  /* Colours, bars and markers. AllMarkerShapes serves series without a shape of their own. */            \
  ATTRIBUTE(Colouring, 549, int16_t)             /* a ChartColouring */                                   \
  ATTRIBUTE(LegendOfSeries, 12, int16_t)         /* 0: the legend lists the groups */                     \
  ATTRIBUTE(BarGap, 11, int16_t)                 /* percentage of a bar's room that stays free */         \
  ATTRIBUTE(MarkersShown, 96, ChartIndexedValue) /* a ChartMarkersShown */                                \
  ATTRIBUTE(MarkerShape, 60, int16_t)            /* a series of Riser: a ChartMarker */                   \
  ATTRIBUTE(AllMarkerShapes, 683, ChartIndexedValue)                                                      \
  ATTRIBUTE(MarkerShape3D, 290, int16_t)    /* a series of Riser3D; our engine only keeps it */           \
  ATTRIBUTE(MarkerSize, 61, int16_t)        /* hundredths of a point */                                   \
  ATTRIBUTE(LegendMarkerSize, 671, int16_t) /* the same for the legend */                                 \
  ATTRIBUTE(MarkerSize3D, 292, int16_t)     /* our engine only keeps it */                                \
  /* The legend */                                                                                        \
  ATTRIBUTE(ShowLegend, 116, int16_t)                                                                     \
  ATTRIBUTE(LegendPlace, 644, int16_t) /* a ChartLegendPlace */                                           \
  ATTRIBUTE(PieLegend, 555, int16_t)   /* a ChartPieLegend */                                             \
  ATTRIBUTE(LegendNames, 554, int16_t) /* the legend of a pie that has no numbers shows names */          \
  /* Texts beside the values */                                                                           \
  ATTRIBUTE(ValueLabel, 113, int16_t)                /* series: a sum of ChartValueLabel */               \
  ATTRIBUTE(ShowValueLabels, 247, ChartIndexedValue) /* series */                                         \
  ATTRIBUTE(ValueFormat, 614, ChartNumberFormat)                                                          \
  ATTRIBUTE(SliceValueFormat, 623, ChartNumberFormat)                                                     \
  ATTRIBUTE(SliceLabel, 205, ChartIndexedValue) /* SliceLabel: a sum of ChartValueLabel */                \
  ATTRIBUTE(SliceNamePlace, 639, int16_t)       /* kLabelsOutside */                                      \
  ATTRIBUTE(SliceValuePlace, 638, int16_t)      /* the same for amounts and percentages */                \
  /* The data axes */                                                                                     \
  ATTRIBUTE(DataLines, 40, ChartAxisLines)                                                                \
  ATTRIBUTE(SecondDataLines, 41, ChartAxisLines)                                                          \
  ATTRIBUTE(DataNeedsNoZero, 26, int16_t) /* the axis need not include 0 */                               \
  ATTRIBUTE(SecondDataNeedsNoZero, 27, int16_t)                                                           \
  ATTRIBUTE(DataRange, 93, ChartValueRange)                                                               \
  ATTRIBUTE(SecondDataRange, 94, ChartValueRange)                                                         \
  ATTRIBUTE(DataFormat, 619, ChartNumberFormat)                                                           \
  ATTRIBUTE(SecondDataFormat, 620, ChartNumberFormat)                                                     \
  /* Pies */                                                                                              \
  ATTRIBUTE(PieTilt, 192, int16_t)      /* degrees; 0 is seen from above */                               \
  ATTRIBUTE(PieThickness, 211, int16_t) /* percentage of the radius */                                    \
  ATTRIBUTE(PieInsets, 200, ChartInsets)                                                                  \
  ATTRIBUTE(PiesInRow, 201, int16_t)                                                                      \
  ATTRIBUTE(PieTitles, 206, int16_t)             /* each of several pies has its name below */            \
  ATTRIBUTE(SliceOffset, 209, ChartIndexedValue) /* Slice: pulled out; 100 is as far as slices go */      \
  /* 3-D charts */                                                                                        \
  ATTRIBUTE(ViewingAngle, 336, int16_t) /* 1 to kViewingAngles */                                         \
  ATTRIBUTE(DataRange3D, 303, ChartValueRange)                                                            \
  ATTRIBUTE(DataDivision3D, 263, ChartDivision)                                                           \
  ATTRIBUTE(FloorLines3D, 277, ChartIndexedValue) /* of a ChartAxis: -1 shown, 0 not; so the next two */  \
  ATTRIBUTE(LeftLines3D, 278, ChartIndexedValue)                                                          \
  ATTRIBUTE(RightLines3D, 280, ChartIndexedValue)                                                         \
  /* Which titles are seen. An empty one takes no room. */                                                \
  ATTRIBUTE(ShowTitle, 598, int16_t)                                                                      \
  ATTRIBUTE(ShowSubtitle, 597, int16_t)                                                                   \
  ATTRIBUTE(ShowFootnote, 596, int16_t)                                                                   \
  ATTRIBUTE(ShowGroupsTitle, 124, int16_t)                                                                \
  ATTRIBUTE(ShowGroupsTitle3D, 319, int16_t)                                                              \
  ATTRIBUTE(ShowDataTitle, 125, int16_t)                                                                  \
  ATTRIBUTE(ShowDataTitle3D, 322, int16_t)                                                                \
  ATTRIBUTE(ShowSecondDataTitle, 126, int16_t)                                                            \
  ATTRIBUTE(ShowSeriesTitle3D, 326, int16_t)                                                              \
  /* The texts of an object. JapaneseFont takes the place of Font for users of that language. */          \
  ATTRIBUTE(Font, 576, ChartFont)                                                                         \
  ATTRIBUTE(JapaneseFont, 607, ChartFont)                                                                 \
  ATTRIBUTE(FontSize, 583, int32_t)  /* virtual units: four make a tenth of a point, of either sign */    \
  ATTRIBUTE(FontStyle, 584, int16_t) /* a sum of ChartFontStyle */                                        \
  /* What layout answers */                                                                               \
  ATTRIBUTE(PlotFrame, 593, ChartFrame) /* where the data stood last; writing it moves nothing */         \
  /* Kept for the caller */                                                                               \
  ATTRIBUTE(StyleValue, 563, int16_t)    /* Page */                                                       \
  ATTRIBUTE(TemplateValue, 602, int16_t) /* 0 once a template is loaded */                                \
  ATTRIBUTE(StoredValue, 1, int16_t)     /* both 0 once a stored graph is read */                         \
  ATTRIBUTE(SecondStoredValue, 259, int16_t)                                                              \
  ATTRIBUTE(DetachedByStyle, 9004, int16_t) /* a slice is pulled out for the style */                     \
  /* Our own */                                                                                           \
  ATTRIBUTE(Colour, 9001, Color)          /* an object, or a series or group of Riser: instead of ours */ \
  ATTRIBUTE(BlackAndWhite, 9002, int16_t) /* hatches, dashes and marker shapes tell the series apart */   \
  ATTRIBUTE(OnSecondAxis, 9003, int16_t)  /* a series of Riser; else the second half of them is */        \
  ATTRIBUTE(GroupLines, 9005, int16_t)    /* a sum of ChartGroupLines, of a flat chart */

template <class Value>
struct ChartAttribute {
  using Type = Value;
  int16_t number;
};
namespace chartAttribute {
#define VR_CHART_ATTRIBUTE(name, number, Type) inline constexpr ChartAttribute<Type> name{number};
VR_CHART_ATTRIBUTES(VR_CHART_ATTRIBUTE)
#undef VR_CHART_ATTRIBUTE
}  // namespace chartAttribute

}  // namespace vr
