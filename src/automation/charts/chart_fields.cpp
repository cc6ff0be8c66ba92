#include "automation/charts/chart_fields.h"

#include "automation/charts/chart_settings.h"
#include "automation/charts/cross_tab_conditions.h"
#include "charts/data/detail_value_grid.h"
#include "charts/data/group_value_grid.h"
#include "engine/grids/object/cross_tab_object.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/summary_kinds.h"

namespace vr {
namespace {

constexpr size_t kMostConditions = 2;

// What the chart shows, if it is data of that kind.
template <class Grid>
Grid* shownAs(const RDChartObject& chart) {
  return dynamic_cast<Grid*>(chart.GetValueGridDefinition());
}

std::vector<RDFieldDefinition*> conditionsOf(const RDChartObject& chart) {
  if (const auto* crossTab = shownAs<RDCrossTabValueGridDefinition>(chart)) return shownGroups(*crossTab);
  std::vector<RDFieldDefinition*> fields;
  const auto* grid = shownAs<RDStandardValueGridDefinition>(chart);
  for (size_t i = 0; grid && i < grid->GetConditionCount(); ++i) fields.push_back(grid->GetConditionField(i));
  return fields;
}

std::vector<RDFieldDefinition*> valuesOf(const RDChartObject& chart) {
  std::vector<RDFieldDefinition*> fields;
  if (const auto* grid = shownAs<RDCrossTabValueGridDefinition>(chart); grid && grid->GetCrossTabObject()) {
    fields = {grid->GetCrossTabObject()->GetDefinition().GetSummaryField(grid->GetSummaryIndex())};
    std::erase(fields, nullptr);  // The cross-tab has none yet.
  }
  const auto* grid = shownAs<RDStandardValueGridDefinition>(chart);
  for (size_t i = 0; grid && i < grid->GetSummaryCount(); ++i) fields.push_back(grid->GetSummaryField(i));
  return fields;
}

// ---- Charts of records

// The chart would evaluate such a formula once more, and so change its variables again.
bool changesVariablesWhilePrinting(RDFieldDefinition& field) {
  const FieldReference use(nullptr, field.AsFormula() ? &field : nullptr);  // It compiles the formula.
  FieldCollector used;
  field.EnumerateFields(used, {.throughSummaries = true});
  return std::ranges::any_of(used, [](const RDFieldDefinition* one) { return one->HasPrintTimeState(); });
}

Status addCondition(RDDetailValueGridDefinition& grid, RDFieldDefinition& field) {
  // Only totals of the report and its groups have a value at each record, not those of charts and cross-tabs.
  const auto* total = dynamic_cast<const RDSummaryFieldDefinition*>(&field);
  if (total && !total->GetAreaPair()) return QMSetError(error::invalidGraphDataType);
  if (field.IsGroupNameField() || field.IsPromptingVarField() || field.IsMemo() || field.IsBinary() ||
      changesVariablesWhilePrinting(field))
    return QMSetError(error::invalidGraphDataType);
  // A chart that has conditions shows neither each record nor all of them.
  if (grid.IsForEachRecord()) grid.SetForEachRecord(false);
  grid.SetForAllRecords(false);
  grid.AddConditionOptions(RDGroupOptions(&field));
  return {};
}

// A summary is taken over the records of the chart.
Status addValue(RDDetailValueGridDefinition& grid, RDFieldDefinition& field) {
  SummaryOperands operands{&field, usualSummaryOf(field)};
  if (auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field)) {
    if (summary->IsPercentage()) return QMSetError(error::invalidFieldName);
    operands = summary->GetOperands();
  }
  if (!canSummarize(operands.operation, *operands.field)) return QMSetError(error::invalidFieldName);
  RDFieldManager& fields = grid.GetReportDefinition().GetFieldManager();
  auto made =
      std::make_unique<RDSummaryFieldDefinition>(&fields, SummaryLocation::AnalysisObject, nullptr, operands);
  if (auto e = made->UpdateValueType()) return e;
  grid.AddSummaryField(static_cast<RDSummaryFieldDefinition&>(fields.AdoptUnlisted(std::move(made))));
  // To clients all values are summarized, or none is.
  grid.SetSummarized(grid.GetSummaryCount() - 1, grid.IsSummarized(0));
  return {};
}

// ---- Charts of groups

// Charts of groups show the totals of the innermost group that is a condition.
void takeTotalsOfConditions(RDGroupValueGridDefinition& grid) {
  if (!grid.GetConditionCount()) return;
  using Summary = FieldReferenceTo<RDSummaryFieldDefinition>;
  std::vector<Summary> before, now;
  for (size_t i = 0; i < grid.GetSummaryCount(); ++i) before.emplace_back(nullptr, grid.GetSummaryField(i));
  for (const Summary& summary : before) {
    // FollowGroups moves only the first summary, and ends the others. So each is alone for a moment.
    grid.ClearSummaryFields();
    grid.AddSummaryField(*summary);
    grid.FollowGroups();
    if (grid.GetSummaryCount()) now.emplace_back(nullptr, grid.GetSummaryField(0));
  }
  grid.ClearSummaryFields();
  for (const Summary& summary : now) grid.AddSummaryField(*summary);
}

// Adds the next group below those that the chart shows.
Status addCondition(RDGroupValueGridDefinition& grid, const RDFieldDefinition& field) {
  const size_t level = grid.GetPlacementLevel() + grid.GetConditionCount();
  const RDGroupAreaPair* next = grid.GetReportDefinition().GetGroupAreaPair(uint16_t(level));
  if (!next || next->GetGroupOptions().GetConditionField() != &field)
    return QMSetError(error::invalidFieldName);
  grid.AddConditionOptions(next->GetGroupOptions());
  takeTotalsOfConditions(grid);
  return {};
}

Status addValue(RDGroupValueGridDefinition& grid, RDFieldDefinition& field) {
  auto* summary = dynamic_cast<RDSummaryFieldDefinition*>(&field);
  if (!summary || !summary->GetAreaPair()) return QMSetError(error::invalidFieldName);
  grid.AddSummaryField(*summary);
  takeTotalsOfConditions(grid);
  return {};
}

Status deleteCondition(RDStandardValueGridDefinition& grid, size_t n) {
  auto* groups = dynamic_cast<RDGroupValueGridDefinition*>(&grid);
  // A chart of groups shows adjacent ones, so it can lose only the innermost.
  if (groups && n + 1 < grid.GetConditionCount()) return QMSetError(error::invalidFieldName);
  grid.DeleteConditionOptions(n);
  if (groups) takeTotalsOfConditions(*groups);
  return {};
}

// The number of a condition, from 0; none for a field that is no condition. A client's position is not
// checked here, and may lie beyond the list.
std::optional<size_t> findCondition(const ServedBody& list, const std::vector<RDFieldDefinition*>& fields,
                                    const VARIANT& given) {
  if (IsVariantInteger(given)) return size_t(VariantToLong(given)) - 1;
  const bool isName = IsVariantString(given);
  const std::string name = isName ? VariantToString(given) : "";
  const QMObjectWithProxy* object = isName ? nullptr : engineObject(list.document(), given);
  const auto found = std::ranges::find_if(fields, [&](const RDFieldDefinition* field) {
    if (!field) return false;  // A condition that lost its field is found only by its place.
    return isName ? field->GetFormulaReference() == name : field == object;
  });
  if (found == fields.end()) return {};
  return size_t(found - fields.begin());
}

}  // namespace

// ---- Conditions

int32_t CMFieldDefinitions::Count() const {
  return int32_t(conditionsOf(chart()).size());
}

Result<RDFieldDefinition*> CMFieldDefinitions::Item(int32_t index) const {
  if (chart().HasData(ValueGridKind::Olap)) return QMSetError(error::invalidGraphDataType);
  return itemOf(conditionsOf(chart()), index);
}

Status CMFieldDefinitions::Add(Ready, const FieldArgument& field) {
  if (conditionsOf(chart()).size() >= kMostConditions) return E_INVALIDARG;
  Status status;
  if (auto* records = shownAs<RDDetailValueGridDefinition>(chart()))
    status = addCondition(*records, *field);
  else if (auto* groups = shownAs<RDGroupValueGridDefinition>(chart()))
    status = addCondition(*groups, *field);
  else if (auto* crossTab = shownAs<RDCrossTabValueGridDefinition>(chart()))
    status = showGroup(*crossTab, *field);
  else
    status = QMSetError(error::invalidGraphDataType);
  if (!status) chartDataChanged(*this, chart());
  return status;
}

Status CMFieldDefinitions::Delete(Ready, const VARIANT& given) {
  const std::vector<RDFieldDefinition*> fields = conditionsOf(chart());
  const std::optional<size_t> n = findCondition(*this, fields, given);
  if (!n) return E_INVALIDARG;
  if (*n >= fields.size()) return DISP_E_BADINDEX;
  auto* crossTab = shownAs<RDCrossTabValueGridDefinition>(chart());
  const Status status = crossTab ? hideGroup(*crossTab, *n)
                                 : deleteCondition(*shownAs<RDStandardValueGridDefinition>(chart()), *n);
  if (!status) chartDataChanged(*this, chart());
  return status;
}

// ---- Values

// What an OLAP grid shows is one value, but no field of the report.
int32_t CMObjectSummaryFieldDefinitions::Count() const {
  if (chart().HasData(ValueGridKind::Olap)) return 1;
  return int32_t(valuesOf(chart()).size());
}

Result<RDFieldDefinition*> CMObjectSummaryFieldDefinitions::Item(int32_t index) const {
  if (chart().HasData(ValueGridKind::Olap)) return E_NOTIMPL;
  return itemOf(valuesOf(chart()), index);
}

Status CMObjectSummaryFieldDefinitions::Add(Ready, const FieldArgument& field) {
  Status status;
  if (auto* records = shownAs<RDDetailValueGridDefinition>(chart()))
    status = addValue(*records, *field);
  else if (auto* groups = shownAs<RDGroupValueGridDefinition>(chart()))
    status = addValue(*groups, *field);
  else
    status = QMSetError(error::invalidGraphType);
  if (!status) chartDataChanged(*this, chart());
  return status;
}

Status CMObjectSummaryFieldDefinitions::Delete(Ready, int32_t index) {
  auto* grid = shownAs<RDStandardValueGridDefinition>(chart());
  if (!grid) return E_NOTIMPL;
  if (index < 1 || size_t(index) > grid->GetSummaryCount()) return DISP_E_BADINDEX;
  grid->RemoveSummaryFieldAt(size_t(index - 1));
  chartDataChanged(*this, chart());
  return {};
}

}  // namespace vr
