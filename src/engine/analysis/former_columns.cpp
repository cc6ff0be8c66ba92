// The layout of records whose columns the report has found wanting, until others have been read.
#include "database/definition/database_definition.h"
#include "engine/analysis/record_columns.h"
#include "engine/analysis/report_analysis.h"
#include "engine/datasources/data_source.h"
#include "report/definition/formatted_report.h"
#include "report/document/report_document.h"
#include "report/fields/design_columns.h"
#include "report/fields/field_definition.h"
#include "report/fields/special_fields.h"
#include "report/sources/data_source_manager.h"

namespace vr {

// Data sources with records in this layout share `columns_`. Without any, nothing is lost with the layout. A
// layout of groups' totals is not kept: it does not say for which groups and summaries they were made.
void DSReportAnalysis::setColumnsAside() {
  const bool serves = coversDetails_ && columns_.use_count() > 1;
  if (serves) {
    RecordColumns& former = *columns_;
    const auto keepPlace = [&](const auto& item) {
      const auto value = values_.find(item->GetTarget());
      if (value != values_.end()) former.places.emplace_back(value->first, value->second.description.place);
    };
    std::ranges::for_each(databaseFields_, keepPlace);
    std::ranges::for_each(sqlExpressions_, keepPlace);
    former.databaseFields = std::move(databaseFields_);
    former.sqlExpressions = std::move(sqlExpressions_);
    former.layout = layout_;
    formerColumns_ = columns_;
  }
  databaseFields_.clear();
  sqlExpressions_.clear();
  columns_ = std::make_shared<RecordColumns>();
  columns_->tables = tableNames_ = tablesInUse(*columns_);
  columns_->ofCubes = shownOfCubes();
}

// Whether somebody lacks records because a read in this layout has failed.
bool DSReportAnalysis::hasFailedToRead(const RecordColumns& columns) const {
  const DSDataSourceManager* sources = report_->GetDefinition().GetDocument()->GetDataSourceManager();
  if (!columns.hasFailed || !sources) return false;
  bool isAnyServed = false;
  for (int32_t i = 0; const DSDataSourceBase* source = sources->GetDataSourceAt(i); ++i) {
    auto* reader = dynamic_cast<const DSDataSource*>(source);
    if (!reader || reader->GetAnalysis() != this) continue;
    if (!reader->HasRecordsIn(columns)) return true;
    isAnyServed = true;
  }
  return !isAnyServed;
}

bool DSReportAnalysis::followsItsColumns() const {
  return RecordsFollowColumns(report_->GetDefinition());
}

std::vector<std::string> DSReportAnalysis::shownOfCubes() const {
  std::vector<std::string> names;
  for (const RDFieldDefinition* field : fieldsInUse(FieldKind::Database))
    if (field->IsOlapField() && field->IsUsed()) names.push_back(field->GetName());
  std::ranges::sort(names);
  return names;
}

bool DSReportAnalysis::hasColumnsInUse(const RecordColumns& former) const {
  if ((followsItsColumns() || hasFailedToRead(former)) &&
      !(AreAllUsed(former.databaseFields) && AreAllUsed(former.sqlExpressions)))
    return false;
  const auto has = [&](const RDFieldDefinition* field, const auto& items, auto&& isSame) {
    const auto* item = FindRefersTo(items, field);
    return item && item->beforeReading == field->IsEvaluatedBeforeReadingRecords() && isSame(*item) &&
           std::ranges::count(former.places, std::pair(field, PlaceOf(*item)));
  };
  return former.tables == tablesInUse(former) && former.ofCubes == shownOfCubes() &&
         std::ranges::all_of(columnsInUse(FieldKind::Database),
                             [&](const RDFieldDefinition* field) {
                               return has(field, former.databaseFields, [](auto&) { return true; });
                             }) &&
         std::ranges::all_of(columnsInUse(FieldKind::SQLExpression), [&](const RDFieldDefinition* field) {
           const auto* expression = static_cast<const RDSQLExpressionFieldDefinition*>(field);
           return has(field, former.sqlExpressions,
                      [&](auto& item) { return item.expressionText == expression->GetExpressionText(); });
         });
}

// Answers whether it has laid out the record as it was before. If somebody has read otherwise since, it stays
// as it is.
bool DSReportAnalysis::takeFormerColumns(bool alsoIncomplete) {
  const std::shared_ptr<RecordColumns> former = formerColumns_.lock();
  if (!former || !coversDetails_ || columns_.use_count() > 1) return false;
  if (!alsoIncomplete && !hasColumnsInUse(*former)) return false;
  if (DSDataSourceManager* sources = report_->GetDefinition().GetDocument()->GetDataSourceManager())
    sources->ResetAllSources();
  databaseFields_ = std::move(former->databaseFields);
  sqlExpressions_ = std::move(former->sqlExpressions);
  former->places.clear();
  for (auto count :
       {&LayoutNumbers::beforeReadingColumns, &LayoutNumbers::memoColumns, &LayoutNumbers::otherColumns,
        &LayoutNumbers::recordLength, &LayoutNumbers::constantLength})
    layout_.*count = former->layout.*count;
  tableNames_ = former->tables;
  columns_ = former;
  formerColumns_.reset();
  return true;
}

}  // namespace vr
