/*
 * Turns what clients say about a chart into what its settings and its value grid keep, and back.
 * The numbers for type, data and legend place go through the tables of chart_numbers.h. Whatever
 * concerns conditions or summarizing passes through records(), which admits only charts of
 * records, and condition() finds a single condition there by its number. A setter announces its
 * change last, with changed() for the look or chartDataChanged() for the data, and one that finds
 * the wanted value already in place announces nothing.
 */
#include "automation/charts/chart_object_proxy.h"

#include "automation/charts/chart_numbers.h"
#include "automation/structure/specified_groups.h"
#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/detail_value_grid.h"
#include "engine/grids/object/cross_tab_object.h"
#include "platform/base/enum_value.h"

namespace vr {

// ---- The type, and where its legend stands

VRGraphType RDChartObjectProxy::GraphType() const {
  const ChartSubtype subtype = settings().types.subtype;
  // A chart that was given 71 keeps Scatter and so reads back as vrXYScatterGraph, the first row
  // with that subtype.
  return VRGraphType(clientNumber(kGraphTypeNumbers, subtype).value_or(int32_t(subtype)));
}

Status RDChartObjectProxy::SetGraphType(Ready, VRGraphType type) {
  if (type == vrUnknownGraph) return E_NOTIMPL;
  // A number without a row is cast as it stands: 34 becomes subtype 34, and the division below
  // makes its type 3. Only findChartSubtype then tells whether there is such a pair.
  const ChartSubtype subtype = engineNumber(kGraphTypeNumbers, type).value_or(ChartSubtype(type));
  // Each type has ten numbers for its subtypes.
  const ChartTypes wanted{ChartType(int32_t(subtype) / 10), subtype};
  if (!findChartSubtype(wanted)) return E_INVALIDARG;
  ChartStyleSettings& look = settings();
  if (look.types.subtype == subtype) return {};

  // One condition and one value stand for grids that are not RDStandardValueGridDefinition; the
  // others are counted.
  size_t conditions = 1, values = 1;  // as for charts of cross-tabs and OLAP grids
  if (const auto* grid =
          dynamic_cast<const RDStandardValueGridDefinition*>(object().GetValueGridDefinition())) {
    conditions = grid->GetConditionCount();
    values = grid->GetSummaryCount();
  }
  // CheckDataFit judges the settings it is called on, so the new type must be in place first. A
  // misfit puts the old one back, and the chart stays as it was.
  const ChartTypes before = std::exchange(look.types, wanted);
  if (ChartStyleSettings::DataNeeds needed; !look.CheckDataFit(conditions, values, needed)) {
    look.types = before;
    return QMSetError(error::wrongSummaryCountForChart);
  }
  object().UpdateStyleFromData();
  changed(GraphPart::Everything);
  return {};
}

VRLegendPosition RDChartObjectProxy::LegendPosition() const {
  return VRLegendPosition(clientNumber(kLegendNumbers, settings().legendPosition).value_or(vrPlaceCustom));
}

Status RDChartObjectProxy::SetLegendPosition(Ready, int32_t number) {
  const auto position = engineNumber(kLegendNumbers, number);
  if (!position) return E_INVALIDARG;
  // A request for the custom place succeeds without effect, so a client may write back the
  // position that it has read.
  if (*position == ChartLegendPosition::Custom || *position == settings().legendPosition) return {};
  settings().legendPosition = *position;
  changed();
  return {};
}

// ---- What it shows

VRGraphDataType RDChartObjectProxy::DataType() const {
  return clientNumber(kGraphDataNumbers, ValueGridKind(object().GetDataKind())).value_or(vrDetailGraph);
}

Result<Kept<CMFieldDefinitions>> RDChartObjectProxy::ConditionFields() const {
  // Only the conditions are refused here. SummaryFields gives its list for OLAP grids too, and
  // that list counts one value but hands out no field.
  if (object().HasData(ValueGridKind::Olap)) return QMSetError(error::invalidGraphDataType);
  return makeKept<CMFieldDefinitions>(object());
}

Kept<CMObjectSummaryFieldDefinitions> RDChartObjectProxy::SummaryFields() const {
  return makeKept<CMObjectSummaryFieldDefinitions>(object());
}

Result<RDReportObject*> RDChartObjectProxy::CrossTabObject() const {
  const auto* grid = dynamic_cast<const RDCrossTabValueGridDefinition*>(object().GetValueGridDefinition());
  if (!grid || !grid->GetCrossTabObject()) return E_INVALIDARG;
  return grid->GetCrossTabObject();
}

// ---- Charts of records

RDDetailValueGridDefinition& RDChartObjectProxy::records() const {
  auto* grid = dynamic_cast<RDDetailValueGridDefinition*>(object().GetValueGridDefinition());
  // Throwing lets callers that return a bool or nothing refuse other charts as well, and spares
  // them a check for null.
  if (!grid) throw COleException(E_INVALIDARG);
  return *grid;
}

bool RDChartObjectProxy::EnableForEachRecord() const {
  return records().IsForEachRecord();
}

void RDChartObjectProxy::SetEnableForEachRecord(Ready, bool on) {
  // Without this return, a second true would put the conditions aside again, on a chart that
  // already shows each record.
  if (records().IsForEachRecord() == on) return;
  if (on) records().PutConditionsAside();
  records().SetForEachRecord(on);
  // Each record and all records exclude one another, so switching the first on clears the second.
  // Switching it off brings back the conditions instead.
  on ? records().SetForAllRecords(false) : records().TakeConditionsBack();
  chartDataChanged(*this, object());
}

bool RDChartObjectProxy::EnableSummarizeValues() const {
  return records().IsSummarized(0);  // Clients set it for all values at once.
}

void RDChartObjectProxy::SetEnableSummarizeValues(Ready, bool on) {
  // Comparing with the first value is enough as long as all agree. The loop below sets them alike,
  // and a value added later takes the flag of the first.
  if (EnableSummarizeValues() == on) return;
  for (size_t i = 0; i < records().GetSummaryCount(); ++i) records().SetSummarized(i, on);
  chartDataChanged(*this, object());
}

Result<RDGroupOptions*> RDChartObjectProxy::condition(int32_t number) const {
  // The test for a positive number comes before the subtraction, since 0 would turn into a huge
  // unsigned index. Number 1 is index 0.
  RDGroupOptions* options = number > 0 ? records().GetConditionOptions(size_t(number - 1)) : nullptr;
  if (!options) return QMSetError(error::invalidGroupNumber);
  return options;
}

Result<VRSortDirection> RDChartObjectProxy::ConditionFieldSortOrder(int32_t number) const {
  const Result<RDGroupOptions*> options = condition(number);
  if (options.status) return options.status;
  return options.value->GetSortDirection();
}

Status RDChartObjectProxy::SetConditionFieldSortOrder(Ready, int32_t number, VRSortDirection direction) {
  const Result<RDGroupOptions*> options = condition(number);
  if (options.status) return options.status;
  if (!isKnownValue(direction)) return QMSetError(error::invalidSortDirection);
  if (direction == options.value->GetSortDirection()) return {};
  options.value->SetSortDirection(direction);
  chartDataChanged(*this, object());
  return {};
}

Result<Variant> RDChartObjectProxy::SpecifiedGroups(int32_t number) const {
  const Result<RDGroupOptions*> options = condition(number);
  if (options.status) return options.status;
  return specifiedGroupsOf(*options.value);
}

Status RDChartObjectProxy::SetSpecifiedGroups(Ready, int32_t number, const VARIANT& array) {
  const Result<RDGroupOptions*> options = condition(number);
  if (options.status) return options.status;
  // A refused array leaves before the change is announced.
  if (auto s = setSpecifiedGroups(*options.value, array)) return s;
  chartDataChanged(*this, object());
  return {};
}

}  // namespace vr
