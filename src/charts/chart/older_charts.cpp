// Charts of older reports, which have a class for each kind of data. All numbers are words unless they say
// more.
//
//   chart object   graphic object, 1280, definition, natural size (two longs)
//   any kind       1280, id of its style (long), a number, second level, type, layout, least and greatest
//                  number of the data axis (two doubles), field, texts: title, subtitle, footnote, series
//                  title, groups title, a text, data title, a text
//   details        ..., 1280, a number, "on change of" field, fields
//   cross-tab      ..., 1280, cross-tab
//   OLAP grid      ..., 1280, OLAP grid, 1281, slice conditions, second mode, names of their members
//
// The graph has a stream of its own, under the id of the style.
#include "charts/chart/older_charts.h"

#include <algorithm>
#include <cmath>

#include "charts/chart/chart_object.h"
#include "charts/data/detail_value_grid.h"
#include "charts/data/group_value_grid.h"
#include "charts/data/olap_value_grid.h"
#include "charts/interface/chart_interface.h"
#include "engine/grids/object/cross_tab_object.h"
#include "olap/grid/olap_grid_object.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_record_sink.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

// Compared with the absolute value of a bound, so negative bounds count as set, while a bound of
// exactly 0 cannot be told from none.
constexpr double kLeastBound = 1e-14;  // What is less was never set.

struct OlderChartType {
  uint16_t stored;
  ChartTypes types;
};
// Searched from the top for an exact match, so gaps are unknown types: 7 has no row. Both 0 and 1
// mean side-by-side bars. The last two rows are valid results and not failures: a chart can be
// stored with a graph that no type stands for, or with no type chosen.
constexpr OlderChartType kOlderTypes[] = {
    {0, {ChartType::Bar, ChartSubtype::Bars}},
    {1, {ChartType::Bar, ChartSubtype::Bars}},
    {2, {ChartType::Bar, ChartSubtype::StackedBars}},
    {3, {ChartType::Bar, ChartSubtype::PercentBars}},
    {4, {ChartType::Bar, ChartSubtype::DeepBars}},
    {5, {ChartType::Bar, ChartSubtype::DeepStackedBars}},
    {6, {ChartType::Bar, ChartSubtype::DeepPercentBars}},
    {40, {ChartType::Pie, ChartSubtype::DeepPie}},
    {41, {ChartType::Doughnut, ChartSubtype::Doughnut}},
    {42, {ChartType::Pie, ChartSubtype::Pies}},
    {43, {ChartType::Pie, ChartSubtype::ProportionalPies}},
    {80, {ChartType::Line, ChartSubtype::MarkedLines}},
    {120, {ChartType::Area, ChartSubtype::StackedAreas}},
    {160, {ChartType::Riser, ChartSubtype::Risers}},
    {161, {ChartType::Surface, ChartSubtype::Surface}},
    {500, {ChartType::Unlisted, ChartSubtype::Unlisted}},
    {1000, {ChartType::None, ChartSubtype::Unlisted}},
};

// The order is that of the strings in the archive. Places without a title must stay, since their
// strings have to be read to reach the next one.
constexpr std::optional<ChartText> kOlderTexts[] = {
    ChartText::Title,       ChartText::Subtitle, ChartText::Footnote,  ChartText::SeriesTitle,
    ChartText::GroupsTitle, std::nullopt,        ChartText::DataTitle, std::nullopt,
};

// Takes eight strings, of which six become titles. All titles first lose their default mark,
// including those that the archive has no string for. A failing read leaves the titles set so far.
ErrorCode readOlderTexts(QMArchive& archive, ChartStyleSettings& settings) {
  for (ChartTitle& title : settings.titles) title.isDefault = false;
  for (const std::optional<ChartText> which : kOlderTexts) {
    std::string text;
    if (auto e = archive.ReadString(text)) return e;
    if (which) settings.SetTitle(*which, std::move(text));
  }
  return 0;
}

// For the grids that take their arrangement from the general part of the record; what they show is
// set later by the SerializeEx of the chart's own class.
template <class Grid>
std::unique_ptr<Grid> gridWithLayout(RDReportDefinition& report, GridLayout layout, bool subdivided) {
  auto grid = std::make_unique<Grid>(report);
  grid->SetLayoutMode(layout);
  grid->SetSubdivided(subdivided);
  return grid;
}

class RDDetailChartDefinition : public RDChartDefinition {
 public:
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  // Ignores the data it is given: the fields of such a chart come after the general part, and
  // SerializeEx puts them into this grid.
  ErrorCode makeOlderGrid(const OlderData&, std::unique_ptr<RDValueGridDefinitionBase>& grid) const override {
    grid = std::make_unique<RDDetailValueGridDefinition>(*report_);
    return 0;
  }
};

class RDCrossTabChartDefinition : public RDChartDefinition {
 public:
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  // The type made here is the one that SerializeEx casts to without a check, so the two must
  // change together. The same holds for the other classes with a grid of their own.
  ErrorCode makeOlderGrid(const OlderData& data,
                          std::unique_ptr<RDValueGridDefinitionBase>& grid) const override {
    grid = gridWithLayout<RDCrossTabValueGridDefinition>(*report_, data.layout, data.subdivided);
    return 0;
  }
};

class RDOlapGridChartDefinition : public RDChartDefinition {
 public:
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  ErrorCode makeOlderGrid(const OlderData& data,
                          std::unique_ptr<RDValueGridDefinitionBase>& grid) const override {
    // Older charts show two dimensions of an OLAP grid, whatever their second level says.
    grid = gridWithLayout<RDOlapValueGridDefinition>(*report_, data.layout, true);
    return 0;
  }
};

}  // namespace

// An empty result means an unknown number, which ends the reading of the chart. It differs from a
// result with the type Unlisted.
std::optional<ChartTypes> chartTypesOfOlderReport(uint16_t stored) {
  const auto row = std::ranges::find(kOlderTypes, stored, &OlderChartType::stored);
  return row == std::end(kOlderTypes) ? std::nullopt : std::optional(row->types);
}

// Each bound is judged alone, and one that is not set leaves the axis as it was. With 0 and 250
// only the maximum changes, and the result is true. Infinite numbers and NaN count as not set.
bool takeOlderBounds(ChartValueAxis& axis, double minimum, double maximum) {
  const auto isSet = [](double bound) {
    return std::isfinite(bound) && std::abs(bound) >= kLeastBound;
  };
  if (isSet(minimum)) axis.minimum = minimum;
  if (isSet(maximum)) axis.maximum = maximum;
  return isSet(minimum) || isSet(maximum);
}

// The definition is an object of its own in the archive and may be of one of the derived classes,
// whose SerializeEx reads more. The natural size follows it, so each class must take exactly its
// own part or the size is read from the wrong place.
ErrorCode RDChartObject::SerializeEx(QMArchive& archive) {
  if (auto e = RDGraphicObject::SerializeEx(archive)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  std::unique_ptr<RDChartDefinition> read;
  if (auto e = archive.ReadObject(read)) return e;
  if (!read) return QMSetError(error::notSupported);
  // The object takes over the only ownership: release gives up the pointer and adopt takes it
  // without another reference.
  SetDefinition(Ref<RDAnalysisObjectDefinition>::adopt(read.release()));
  Size size;
  if (auto e = archive.ReadSize(size)) return e;
  SetNaturalSize(size);
  return 0;
}

// Reads the part that all kinds have in common; derived classes call it first and then read their
// own. The grid comes from the virtual makeOlderGrid, so it already has the derived type when they
// go on. A failure midway leaves the style, and perhaps the grid, in place.
ErrorCode RDChartDefinition::SerializeEx(QMArchive& archive) {
  if (auto e = beginOlderForm(archive)) return e;
  // Must come before the style and the grid are made, since both are built on the report.
  report_ = definitionOf(archive);
  if (!report_) return QMSetError(error::notSupported);
  FieldSink sink(archive);
  uint32_t styleId = 0;
  uint16_t unused = 0, secondLevel = 0, type = 0;
  GridLayout layout{};
  if (auto e = TransferValue(sink, styleId, As::DWord)) return e;
  for (uint16_t* number : {&unused, &secondLevel, &type})
    if (auto e = TransferValue(sink, *number, As::Word)) return e;
  // Checked before anything is made, so an unknown type leaves the definition without a new style.
  const std::optional<ChartTypes> types = chartTypesOfOlderReport(type);
  if (!types) return QMSetError(error::notSupported);
  if (auto e = TransferValue(sink, layout, As::Word)) return e;

  SetChartStyle(makeRef<RDChartStyle>(*report_));
  ChartStyleSettings& settings = style_->settings;
  // Must be set before the graph is loaded: if there is no stored graph, LoadOlderGraph picks the
  // template by these types.
  settings.types = *types;
  const bool hasGraph = style_->LoadOlderGraph(styleId);
  for (ChartValueAxis& axis : settings.axes) axis.autoScale = true;  // The axes need not include 0.
  double minimum = 0, maximum = 0;
  for (double* bound : {&minimum, &maximum})
    if (auto e = archive.ReadDouble(*bound)) return e;
  // Comes after the graph has been read into the settings, so that the bounds of the record win
  // over those of the graph.
  takeOlderBounds(settings.axis(StyleAxis::Data), minimum, maximum);

  // Stays null if it cannot be read, which makeOlderGrid accepts.
  RDFieldDefinition* value = nullptr;
  static_cast<void>(RDFieldDefinition::ReadArchived(archive, value));  // The chart can do without it.
  std::unique_ptr<RDValueGridDefinitionBase> grid;
  if (auto e = makeOlderGrid({layout, secondLevel < kOneLevel, value}, grid)) return e;
  SetValueGridDefinition(std::move(grid));
  if (auto e = readOlderTexts(archive, settings)) return e;
  // Comes last, so that a graph made from a template also gets the bounds and the texts read
  // above.
  if (!hasGraph) style_->ApplyToGraph();  // A stored graph has these settings already.
  return 0;
}

// The grid for charts without a class of their own. Two levels give two conditions, one level
// gives one. A value that is null or no summary field fails the cast, and the grid is made without
// it.
ErrorCode RDChartDefinition::makeOlderGrid(const OlderData& data,
                                           std::unique_ptr<RDValueGridDefinitionBase>& grid) const {
  auto made = std::make_unique<RDGroupValueGridDefinition>(*report_);
  made->SetStoredConditionCount(data.subdivided ? 2 : 1);
  if (auto* summary = dynamic_cast<RDSummaryFieldDefinition*>(data.value)) made->AddSummaryField(*summary);
  grid = std::move(made);
  return 0;
}

namespace {

// A field that cannot be read is an error here, unlike the value field of the general part. The
// condition is read even when it is not used, because the values come after it.
ErrorCode RDDetailChartDefinition::SerializeEx(QMArchive& archive) {
  if (auto e = RDChartDefinition::SerializeEx(archive)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  uint16_t unused;
  RDFieldDefinition* condition = nullptr;
  std::vector<RDFieldDefinition*> values;
  if (auto e = archive.ReadWord(unused)) return e;
  if (auto e = RDFieldDefinition::ReadArchived(archive, condition)) return e;
  if (auto e = readArchivedFields(archive, values)) return e;
  auto& grid = static_cast<RDDetailValueGridDefinition&>(*GetValueGridDefinition());
  // A single pie of several values has a slice for each value, over all records, and needs no condition.
  const bool forAllRecords = GetChartStyle()->settings.types.IsSinglePie() && values.size() > 1;
  // A doughnut with three values gets three slices and loses its condition. With one value, or as
  // one of several pies, it keeps it.
  if (forAllRecords) grid.SetForAllRecords(true);
  grid.SetLegacyFields(values, forAllRecords ? nullptr : condition);
  return 0;
}

// The cross-tab is another object of the report. It is only borrowed, so the grid gets a plain
// pointer and no ownership passes.
ErrorCode RDCrossTabChartDefinition::SerializeEx(QMArchive& archive) {
  if (auto e = RDChartDefinition::SerializeEx(archive)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  RDCrossTabObject* crossTab = nullptr;
  if (auto e = archive.ReadBorrowedObject(crossTab)) return e;
  static_cast<RDCrossTabValueGridDefinition&>(*GetValueGridDefinition()).SetCrossTabObject(crossTab);
  return 0;
}

// Everything is read into locals before the grid is touched, so a failing read leaves the grid as
// the general part made it.
ErrorCode RDOlapGridChartDefinition::SerializeEx(QMArchive& archive) {
  constexpr uint16_t kConditionsVersion = 1281;
  if (auto e = RDChartDefinition::SerializeEx(archive)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  RDOlapGridObject* shown = nullptr;
  QMOwnerArray<RDOlapGridQualifyDimCondition> read;
  uint16_t secondMode;
  QMStringArray names;
  if (auto e = archive.ReadBorrowedObject(shown)) return e;
  // A second version number stands in the middle of this record and must be read before the
  // conditions.
  if (auto e = archive.ReadVersion({kConditionsVersion})) return e;
  if (auto e = SerializeObjects(archive, read)) return e;
  if (auto e = archive.ReadWord(secondMode)) return e;
  if (auto e = SerializeStrings(archive, names)) return e;
  auto& grid = static_cast<RDOlapValueGridDefinition&>(*GetValueGridDefinition());
  grid.SetOlapGridObject(shown);
  grid.SetSecondMode(secondMode);
  RDOlapGridQualifyDimConditionList conditions;
  while (!read.IsEmpty()) conditions.push_back(read.RemoveAt(0));
  // The conditions were taken from the front one by one, which keeps their stored order and moves
  // their ownership into the list. The names go along in the same call.
  grid.SetDimensionConditions(std::move(conditions), {names.begin(), names.end()});
  return 0;
}

// The strings are what is registered for each class, so they must stay as they are even if a class
// is renamed in the code.
constexpr ArchivedClass kChartClasses[] = {
    archived<RDChartObject>("RDChartObject"),
    archived<RDChartDefinition>("RDChartDefinition"),
    archived<RDDetailChartDefinition>("RDDetailChartDefinition"),
    archived<RDCrossTabChartDefinition>("RDCrossTabChartDefinition"),
    archived<RDOlapGridChartDefinition>("RDOlapGridChartDefinition"),
};

}  // namespace

// The derived definitions are local to this code, so registering them here is what lets an archive
// create them.
void registerChartClasses() {
  registerArchivedClasses(kChartClasses);
}

}  // namespace vr
