// What a user chooses in the Chart Expert, as plain values, and what there is to choose from. Pages show and
// change them; tests and other experts use them without a window.
//
//   ChartSource source(report);
//   ChartChoice choice = proposeChart(source);   // or chartChoiceOf(chart, source)
//   choice.place = 1;                            // once for each value of the first group
//   if (auto e = choice.Build(report, source, data)) return e;
#pragma once
#include "charts/chart/chart_types.h"
#include "charts/data/value_grid_definition.h"
#include "designer/experts/group_wizard.h"
#include "engine/grids/axis.h"
#include "olap/grid_choice.h"

namespace vr {

class RDAnalysisObject;
class RDCrossTabObject;
struct VCrossTabDescription;

// ---- What there is to choose from. All of it is somebody else's, who keeps it for as long as it is used.

struct ChartSummary {
  std::string name;
  size_t index;  // among all summaries of its group or cross-tab; past the last: only the chart shows it
  SummaryOperands operands;         // of a group's
  RDSummaryFieldDefinition* field;  // null: it is a cross-tab's, or an expert is yet to make it
};

struct ChartGroup {
  std::string name;  // of its field
  const RDGroupOptions* options;
  std::vector<ChartSummary> summaries;  // those that are used, and numbers

  bool IsUsable() const { return !summaries.empty(); }
};

// A cross-tab or an OLAP grid.
struct ChartedGrid {
  uint16_t place = 0;                        // as ChartChoice::place; its chart stands there too
  PerAxis<std::vector<std::string>> groups;  // or dimensions, outermost first
  std::vector<ChartSummary> summaries;       // those that are numbers; an OLAP grid has none
};

struct ChartSource {
  ChartSource() = default;
  // The groups of the report. The object is the grid that the chart shows already, or that is selected; null,
  // or one of another kind: there is none.
  explicit ChartSource(const RDReportDefinition&, const RDReportObject* grid = nullptr);
  // The groups that an expert is yet to make.
  explicit ChartSource(const QMOwnerArray<GroupWizardInfo>&);
  ChartSource(const RDReportDefinition&, const RDReportObject* grid, const QMOwnerArray<GroupWizardInfo>&);
  // The cross-tab that an expert is yet to make, in the report's header.
  explicit ChartSource(const VCrossTabDescription&);

  std::vector<ChartGroup> groups;
  std::optional<ChartedGrid> crossTab, olapGrid;
  // The grids themselves. An expert may be yet to make them.
  RDCrossTabObject* crossTabObject = nullptr;
  RDOlapGridObject* olapGridObject = nullptr;

  // The groups that a chart in that place can show as the innermost one: the next group, or the one below.
  std::vector<size_t> GetInnermostGroups(size_t place) const;
  bool Offers(ValueGridKind, size_t place) const;
};

// ---- What the user chooses

// A value of the records.
struct ChartValue {
  FieldReferenceTo<RDSummaryFieldDefinition> summary;  // one that belongs to no group
  bool summarized = true;                              // false: the summarized field is shown as it is

  std::string GetName(bool plain) const;
  bool CanShowAsItIs() const;  // Only numbers can be drawn.
};
// Makes a summary that ends with its last reference. A percentage is that of the same summary over all
// records of the chart.
ErrorCode makeChartSummary(RDReportDefinition&, const SummaryOperands&, bool asPercentage,
                           FieldReferenceTo<RDSummaryFieldDefinition>&);

// An "On change of" field. The sorts order its groups, and say which of them a top N keeps.
struct ChartCondition {
  struct Sort {
    size_t value;  // its place among the values
    VRSortDirection direction;
  };
  RDGroupOptions options;
  std::vector<Sort> sorts;
};

struct DetailChoice {
  enum class Mode { OnChange, EachRecord, AllRecords };
  static constexpr size_t kMostConditions = 2;

  Mode mode = Mode::OnChange;
  std::vector<ChartCondition> conditions;       // none but in the mode OnChange
  std::vector<ChartCondition> conditionsAside;  // those that come back with that mode
  std::vector<ChartValue> values;

  bool IsComplete() const { return !values.empty() && (mode != Mode::OnChange || !conditions.empty()); }
  bool Shows(const ChartValue&) const;  // summarized, in this mode

  // Whether the mode allows the field.
  bool TakesCondition(const RDFieldDefinition&) const;
  bool TakesValue(const RDFieldDefinition&) const;
  // Does nothing if the field is there. When there are two, it takes the place of the second.
  void AddCondition(RDFieldDefinition&);
  ErrorCode AddValue(RDReportDefinition&, RDFieldDefinition&);
  void MoveCondition(size_t from, size_t to);
  void RemoveValue(size_t);  // with the sorts by it
  void ClearValues();
  ErrorCode ChangeMode(RDReportDefinition&, Mode);  // Drops what the new mode does not allow.
};

// The groups right below the chart's place.
struct GroupChoice {
  bool twoGroups = false;
  size_t summary = 0;  // among the usable ones of the innermost group

  bool operator==(const GroupChoice&) const = default;
  size_t GetInnermostGroup(size_t place) const { return place + (twoGroups ? 1 : 0); }
  void FitTo(const ChartSource&, size_t place);
};

// Which part of a grid makes the groups of its chart, and which part divides them.
struct GridSplit {
  enum Division { None, ByOtherSide, BySameSide };
  Axis groups = Axis::Rows;
  Division division = None;
  bool operator==(const GridSplit&) const = default;
};
struct GridSplitRow {
  GridSplit split;
  GridLayout layout;
  bool subdivided;
};
// How a split is stored, and back.
const GridSplitRow& rowOf(const GridSplit&);
GridSplit splitOf(GridLayout, bool subdivided);
// Columns come before rows.
std::vector<Axis> offeredSides(const ChartedGrid&);
std::vector<GridSplit::Division> offeredDivisions(const ChartedGrid&, Axis groups);
void fitTo(const ChartedGrid&, GridSplit&);

struct CrossTabChoice {
  GridSplit split;
  size_t summary = 0;  // among the usable ones
};

struct OlapChoice {
  GridSplit split;
  // The members of the dimensions that the chart does not show; for those that are missing, the first one
  // that the grid shows.
  RDOlapGridQualifyDimConditionList members;
  // Of the two shown dimensions. Without them, the chart begins where the grid shows several members.
  std::optional<std::array<int32_t, 2>> levels;
  int32_t secondMode = 0;  // stored with the chart, but nothing uses it
};

struct ChartChoice {
  ChartChoice();
  ChartChoice(const ChartChoice&);
  ChartChoice(ChartChoice&&) noexcept;
  ChartChoice& operator=(ChartChoice&&) noexcept;
  ~ChartChoice();

  uint16_t place = 0;  // 0: once in the report; n: for each value of the n-th group
  bool inFooter = false;
  // The layout that is shown. The others keep what was chosen for them.
  ValueGridKind layout = ValueGridKind::Detail;
  DetailChoice details;
  GroupChoice groups;
  CrossTabChoice crossTab;
  OlapChoice olap;

  bool IsComplete(const ChartSource&) const;
  RDSection* FindSection(
      const RDReportDefinition&) const;  // where the chart goes; null: there is no such group
  // The number of conditions, as charts of this type count them: ChartStyleSettings::CheckDataFit.
  size_t CountConditions() const;
  size_t CountValues() const { return layout == ValueGridKind::Detail ? details.values.size() : 1; }
  // Makes the definition anew each time. An incomplete choice answers error::notSupported.
  ErrorCode Build(RDReportDefinition&, const ChartSource&, std::unique_ptr<RDValueGridDefinitionBase>&) const;
};

// What a new chart shows at first: the source's grid, else its groups, else records.
ChartChoice proposeChart(const ChartSource&);
ChartChoice chartChoiceOf(const RDAnalysisObject&, const ChartSource&);

}  // namespace vr
