// A chart as its clients have it: what it shows, and how it looks.
#pragma once
#include "automation/charts/chart_fields.h"
#include "automation/charts/chart_settings.h"
#include "platform/com/variant.h"
#include "served/IGraphObject.h"

namespace vr {

class RDDetailValueGridDefinition;
class RDGroupOptions;

// The ranges below admit the values of each property's enumeration (model/charts.vri). The values in a chart
// know only the first eight number formats.
class RDChartObjectProxy : public Faces<RDChartObjectProxy, ChartStyleProxy, IGraphObject> {
  using Look = ChartLook;
  using Options = ChartTypeOptions;
  using Axis = ChartValueAxis;

 public:
  using Faces::Faces;

  VRGraphType GraphType() const;
  Status SetGraphType(Ready, VRGraphType);  // one that suits the number of conditions and summaries

  // ---- The titles. A chart has a series axis or a second data axis, so one text serves both.
  static constexpr auto Title = title(ChartText::Title), SubTitle = title(ChartText::Subtitle),
                        FootNote = title(ChartText::Footnote), GroupsTitle = title(ChartText::GroupsTitle),
                        DataTitle = title(ChartText::DataTitle), SeriesTitle = title(ChartText::SeriesTitle),
                        XAxisTitle = GroupsTitle, YAxisTitle = DataTitle, ZAxisTitle = SeriesTitle,
                        Y2AxisTitle = SeriesTitle, Data2Title = SeriesTitle;
  // The last four are copies of constants declared just above them, so they must follow those.
  // IsZAxisTitleByDefault and IsData2TitleByDefault both mean the flag of the series title: a
  // change through one is read through the other.
  static constexpr auto IsTitleByDefault = byDefault(ChartText::Title),
                        IsSubTitleByDefault = byDefault(ChartText::Subtitle),
                        IsFootnoteByDefault = byDefault(ChartText::Footnote),
                        IsGroupsTitleByDefault = byDefault(ChartText::GroupsTitle),
                        IsDataTitleByDefault = byDefault(ChartText::DataTitle),
                        IsSeriesTitleByDefault = byDefault(ChartText::SeriesTitle),
                        IsXAxisTitleByDefault = IsGroupsTitleByDefault,
                        IsYAxisTitleByDefault = IsDataTitleByDefault,
                        IsZAxisTitleByDefault = IsSeriesTitleByDefault,
                        IsData2TitleByDefault = IsSeriesTitleByDefault;

  // ---- The fonts
  static constexpr auto TitleFont = font(ChartText::Title), SubTitleFont = font(ChartText::Subtitle),
                        FootnoteFont = font(ChartText::Footnote),
                        GroupTitleFont = font(ChartText::GroupsTitle),
                        DataTitleFont = font(ChartText::DataTitle),
                        SeriesTitleFont = font(ChartText::SeriesTitle), LegendFont = font(ChartText::Legend),
                        GroupLabelFont = font(ChartText::GroupLabels),
                        DataLabelFont = font(ChartText::DataLabels),
                        SeriesLabelFont = font(ChartText::SeriesLabels), Data2TitleFont = SeriesTitleFont,
                        Data2LabelFont = SeriesLabelFont;

  // ---- The axes. That of the series keeps only two flags and its grid lines.
  static constexpr auto MaxDataAxisValue = setting<&Axis::maximum>(StyleAxis::Data),
                        MaxData2AxisValue = setting<&Axis::maximum>(StyleAxis::SecondData);
  // The ends of an axis are plain values, so no range is declared for them, unlike the
  // enumerations and counts below.
  static constexpr auto MinDataAxisValue = setting<&Axis::minimum>(StyleAxis::Data),
                        MinData2AxisValue = setting<&Axis::minimum>(StyleAxis::SecondData);
  // Both ends belong to a range: 0 to 12 admits thirteen formats.
  static constexpr auto DataAxisNumberFormat = setting<&Axis::format>(StyleAxis::Data).within(0, 12),
                        Data2AxisNumberFormat = setting<&Axis::format>(StyleAxis::SecondData).within(0, 12);
  // The series axis takes part here and in the next group, because these are the two flags that it
  // does keep.
  static constexpr auto AutoRangeDataAxis = setting<&Axis::autoRange>(StyleAxis::Data),
                        AutoRangeData2Axis = setting<&Axis::autoRange>(StyleAxis::SecondData),
                        AutoRangeSeriesAxis = setting<&Axis::autoRange>(StyleAxis::Series);
  // This is a member of its own beside autoRange, so each axis has two separate switches.
  static constexpr auto EnableAutoScaleDataAxis = setting<&Axis::autoScale>(StyleAxis::Data),
                        EnableAutoScaleData2Axis = setting<&Axis::autoScale>(StyleAxis::SecondData),
                        EnableAutoScaleSeriesAxis = setting<&Axis::autoScale>(StyleAxis::Series);
  // The method and the number of divisions are separate settings. Putting one does not put the
  // other.
  static constexpr auto DataAxisDivisionMethod = setting<&Axis::divisionMethod>(StyleAxis::Data).within(0, 1),
                        Data2AxisDivisionMethod =
                            setting<&Axis::divisionMethod>(StyleAxis::SecondData).within(0, 1);
  // The count starts at 1, so 0 is outside the range, as is 101.
  static constexpr auto DataAxisDivisionNumber = setting<&Axis::divisions>(StyleAxis::Data).within(1, 100),
                        Data2AxisDivisionNumber =
                            setting<&Axis::divisions>(StyleAxis::SecondData).within(1, 100);
  // All three axes have real grid lines, with the same four choices from 0 to 3.
  static constexpr auto DataAxisGridline = setting<&Axis::gridlines>(StyleAxis::Data).within(0, 3),
                        Data2AxisGridline = setting<&Axis::gridlines>(StyleAxis::SecondData).within(0, 3),
                        SeriesAxisGridline = setting<&Axis::gridlines>(StyleAxis::Series).within(0, 3);
  // The grid lines of the groups lie in the look itself and not in a ChartValueAxis, so no
  // StyleAxis is named.
  static constexpr auto GroupAxisGridline = setting<&Look::groupGridlines>().within(0, 3);
  // For the series axis there is no member to point to. The type is therefore written out, where
  // the other settings take it from their member.
  static constexpr NoChartSetting<double> MaxSeriesAxisValue{}, MinSeriesAxisValue{};
  // The limits repeat those of the data axes here and in the next two lines. Whoever changes a
  // range there should change it here too, so that one number is judged alike on every axis.
  static constexpr auto SeriesAxisNumberFormat = NoChartSetting<VRNumberFormat>{}.within(0, 12);
  static constexpr auto SeriesAxisDivisionMethod = NoChartSetting<VRDivisionMethod>{}.within(0, 1);
  static constexpr auto SeriesAxisDivisionNumber = NoChartSetting<int32_t>{}.within(1, 100);

  // ---- The legend
  static constexpr auto EnableShowLegend = setting<&Options::showLegend>();
  // The name is general, but the member behind it is the layout of a pie's legend.
  static constexpr auto LegendLayout = setting<&Options::pieLegendLayout>().within(0, 3);
  // These two are methods because places need translation through kLegendNumbers, which a range
  // over a member cannot give.
  VRLegendPosition LegendPosition() const;
  // The parameter is a plain integer since clients may also put 0, 1 and 2, which the enumeration
  // lacks. A 1 moves the legend to the bottom, and reading then gives vrPlaceBottom.
  Status SetLegendPosition(Ready, int32_t);  // The custom position cannot be set, and changes nothing.

  // ---- How values look
  static constexpr auto DataPoint = setting<&Options::dataPoint>().within(0, 2);
  // Narrower than the formats of the axes: 8 is good for an axis, but not here.
  static constexpr auto DataValueNumberFormat = setting<&Options::dataValueFormat>().within(0, 7);
  static constexpr auto GraphDirection = setting<&Look::direction>().within(0, 1);
  // Only these five sizes count, not what lies between them: 40 is not admitted, though 32 and 48
  // are.
  static constexpr auto PieSize = setting<&Look::pieSize>().oneOf(0, 16, 32, 48, 64);
  static constexpr auto SliceDetachment = setting<&Look::detachedSlice>().within(0, 2);
  // A pair of methods takes the place of a member, so 0 to 4 limits what passes through them,
  // whatever form the look keeps it in.
  static constexpr auto BarSize = setting<&Look::GetBarSize, &Look::SetBarSize>().within(0, 4);
  // Naming the part tells what the change touches, where BarSize above leaves that to the default.
  static constexpr auto MarkerSize =
      setting<&Look::GetMarkerSize, &Look::SetMarkerSize>().within(0, 4).changing(GraphPart::MarkerSize);
  // The shapes have gaps in their numbers, so a range from 1 to 8 would wrongly let 2, 3, 6 and 7
  // in.
  static constexpr auto MarkerShape =
      setting<&Look::markerShape>().oneOf(1, 4, 5, 8).changing(GraphPart::MarkerShape);
  // Starts at 1, so 0 is no angle that a client can put.
  static constexpr auto ViewingAngle = setting<&Options::viewingAngle>().within(1, 16);
  // A change of the color mode is announced for the whole graph, as SetGraphType does for a new
  // type.
  static constexpr auto GraphColor =
      setting<&Options::colorMode>().within(0, 1).changing(GraphPart::Everything);

  // ---- What it shows
  VRGraphDataType DataType() const;
  // A Result, because charts of OLAP grids refuse it. The list reads the grid of the chart anew at
  // each call, so it follows later changes.
  Result<Kept<CMFieldDefinitions>> ConditionFields() const;
  Kept<CMObjectSummaryFieldDefinitions> SummaryFields() const;
  // Answers E_INVALIDARG unless the chart shows a cross-tab and that object is there.
  Result<RDReportObject*> CrossTabObject() const;

  // The conditions of a chart of records; other charts answer E_INVALIDARG. Conditions count from 1.
  bool EnableForEachRecord() const;
  // Going back to false asks the grid to take them back.
  void SetEnableForEachRecord(Ready, bool);  // The conditions go.
  bool EnableSummarizeValues() const;
  // Sets the flag of every value in one go; there is no way here to set a single one.
  void SetEnableSummarizeValues(Ready, bool);
  Result<VRSortDirection> ConditionFieldSortOrder(int32_t condition) const;
  // The number is checked before the direction, so a wrong number is what the client hears of when
  // both are wrong.
  Status SetConditionFieldSortOrder(Ready, int32_t condition, VRSortDirection);
  Result<Variant> SpecifiedGroups(int32_t condition) const;
  // Announces a change after every accepted array, even one equal to the groups already there.
  Status SetSpecifiedGroups(Ready, int32_t condition, const VARIANT&);

 private:
  // Throws E_INVALIDARG for other charts, so it never returns without a grid. Being const, it
  // still hands out a grid that can be changed.
  RDDetailValueGridDefinition& records() const;
  // With a good status the pointer is not null. It leads to the options in use and not to a copy,
  // so whoever changes them must call chartDataChanged afterwards.
  Result<RDGroupOptions*> condition(int32_t number) const;
};

}  // namespace vr
