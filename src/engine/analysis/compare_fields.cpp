// Columns, summaries, running totals and selections, compared with those of the last run.
#include "database/access/opened_database.h"
#include "database/access/server/clause_text.h"
#include "database/access/server/server_services.h"
#include "database/access/table_record.h"
#include "database/definition/database_definition.h"
#include "engine/analysis/record_columns.h"
#include "engine/analysis/run.h"
#include "report/definition/formatted_report.h"
#include "report/definition/report_alert.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/used_fields.h"

namespace vr {
namespace {

// Whether each of the things still has an item that knows it as it is, and no other item is left.
template <class Items, class Things>
bool suitAll(const Items& items, const Things& things, auto&& isChanged) {
  return items.size() == things.size() && std::ranges::all_of(things, [&](auto* thing) {
           auto* item = FindRefersTo(items, thing);
           return item && !isChanged(*item, *thing);
         });
}

// Whether nothing but its generations uses a cube's dimension.
bool isUsedByGenerationsOnly(const RDFieldDefinition& column, const std::vector<RDFieldDefinition*>& all) {
  return column.IsOlapField() && column.GetUseCount() == std::ranges::count_if(all, [&](const auto* field) {
                                   const auto* generation =
                                       dynamic_cast<const RDOLAPCrossTabFieldDefinition*>(field);
                                   return generation && generation->UsesDimension(column);
                                 });
}

// An SQL expression that names the tables as they are called now is the one that was read.
void renameInExpressions(ItemList<DSSQLExpressionAssociationItem>& items,
                         const std::map<std::string, std::string>& names) {
  for (const auto& item : items) {
    if (!item->GetTarget()) continue;
    std::string text = item->expressionText;
    for (const auto& [before, now] : names) text = SQLWithTableRenamed(text, before, now);
    if (text == static_cast<const RDSQLExpressionFieldDefinition*>(item->GetTarget())->GetExpressionText())
      item->expressionText = std::move(text);
  }
}

}  // namespace

const std::vector<RDFieldDefinition*>& DSReportAnalysis::fieldsInUse(FieldKind kind) const {
  return report_->GetUsedFields()->GetFields(kind);
}

// Records of the details have every column that counts as used, also one that no section shows. But a cube's
// dimension is not read for its generations, which also use it.
std::vector<RDFieldDefinition*> DSReportAnalysis::columnsInUse(FieldKind kind) const {
  const auto& all = report_->GetDefinition().GetFieldManager().GetFields(kind);
  std::vector<RDFieldDefinition*> columns = coversDetails_ ? all : fieldsInUse(kind);
  std::erase_if(columns, [&](const RDFieldDefinition* column) {
    return !column->IsUsed() || isUsedByGenerationsOnly(*column, all);
  });
  return columns;
}

std::vector<RDSummaryFieldDefinition*> DSReportAnalysis::summariesInUse() const {
  std::vector<RDSummaryFieldDefinition*> summaries;
  for (size_t i = 0; auto* summary = report_->GetUsedFields()->GetAllSummaryFieldAt(i); ++i)
    if (summary->IsUsed()) summaries.push_back(summary);
  return summaries;
}

// ---- Columns

// A column that is not used any more keeps its place, and goes on being read. But records that are groups'
// totals have no place for it, distinct ones and those of a cube would be too many, and a server may fail to
// compute it. These are read anew.
void DSReportAnalysis::compareColumns(Run& run) const {
  auto compare = [&](RDFieldDefinition* field, const auto& items, auto&& isChanged) {
    const bool early = field->IsEvaluatedBeforeReadingRecords();
    const auto* item = FindRefersTo(items, field);
    const auto before = values_.find(field);
    if (item && item->beforeReading == early && before != values_.end() &&
        before->second.description.place == PlaceOf(*item) && !isChanged(*item))
      return;
    run.changes.Add(early ? Change::BeforeReadingFields : Change::ReadFields);
  };
  for (RDFieldDefinition* field : columnsInUse(FieldKind::Database))
    compare(field, databaseFields_, [](auto&) { return false; });
  for (RDFieldDefinition* field : columnsInUse(FieldKind::SQLExpression))
    compare(field, sqlExpressions_, [&](const DSSQLExpressionAssociationItem& item) {
      return item.expressionText !=
             static_cast<const RDSQLExpressionFieldDefinition*>(field)->GetExpressionText();
    });
  const bool needsAll = !coversDetails_ || followsItsColumns() || hasFailedToRead(*columns_);
  if ((needsAll && !(AreAllUsed(databaseFields_) && AreAllUsed(sqlExpressions_))) ||
      columns_->ofCubes != shownOfCubes())
    run.changes.Add(Change::ReadFields);
}

// An SQL expression is computed from whole tables. Which columns it names, only the server may understand.
void DSReportAnalysis::addTablesOf(const RDFieldDefinition& field, std::vector<std::string>& names) const {
  if (field.IsDatabaseField()) {
    names.push_back(static_cast<const RDDatabaseFieldDefinition&>(field).GetTableAlias());
  } else if (field.IsSQLExpressionField()) {
    const DBOpenedDatabase& database = report_->GetDefinition().GetDatabaseDefinition().GetOpenedDatabase();
    const auto& expression = static_cast<const RDSQLExpressionFieldDefinition&>(field);
    std::ranges::move(DBTablesOfExpression(database, expression.GetExpressionText()),
                      std::back_inserter(names));
  }
}

std::vector<std::string> DSReportAnalysis::tablesInUse(const RecordColumns& records) const {
  std::vector<std::string> names = records.tablesOfFile;
  // A server that forms groups also joins the tables of columns that their records lack: of those that it
  // adds up, and of those that the hidden details show.
  const RDFieldManager& fields = report_->GetDefinition().GetFieldManager();
  for (const FieldKind kind : {FieldKind::Database, FieldKind::SQLExpression})
    for (const RDFieldDefinition* field : coversDetails_ ? columnsInUse(kind) : fields.GetFields(kind))
      if (field->IsUsed()) addTablesOf(*field, names);
  std::ranges::sort(names);
  names.erase(std::unique(names.begin(), names.end()), names.end());
  return names;
}

// Completes the table names of a file, some of which list only the tables of columns. What the report has
// come to use since its records were read is found by the other comparisons: it has no items.
void DSReportAnalysis::addTablesInUse() {
  std::ranges::move(tablesInUse({}), std::back_inserter(tableNames_));
  std::ranges::sort(tableNames_);
  tableNames_.erase(std::unique(tableNames_.begin(), tableNames_.end()), tableNames_.end());
}

void DSReportAnalysis::OnTablesRenamed(const std::map<std::string, std::string>& names) {
  const std::shared_ptr<RecordColumns> former = formerColumns_.lock();
  renameInExpressions(sqlExpressions_, names);
  if (former) renameInExpressions(former->sqlExpressions, names);
  std::vector<std::vector<std::string>*> lists = {&tableNames_, &columns_->tables, &columns_->tablesOfFile};
  if (former && former != columns_) lists.insert(lists.end(), {&former->tables, &former->tablesOfFile});
  for (std::vector<std::string>* list : lists) {
    for (std::string& table : *list)
      if (const auto renamed = names.find(table); renamed != names.end()) table = renamed->second;
    std::ranges::sort(*list);
    list->erase(std::unique(list->begin(), list->end()), list->end());
  }
}

// Data sources with records share `columns_`. A total of an SQL expression that has got another text counts
// too: a file does not say which text that had.
bool DSReportAnalysis::NeedsOtherTables() const {
  return !coversDetails_ && columns_.use_count() > 1 &&
         (tableNames_ != tablesInUse(*columns_) ||
          std::ranges::any_of(summaries_, [](const auto& item) { return item->HasOtherExpressions(); }));
}

void DSReportAnalysis::compareTables(Run& run) {
  const std::vector<std::string> names = tablesInUse(*columns_);
  if (std::exchange(tableNames_, names) != names) run.changes.Add(Change::Tables);
}

// ---- Summaries and running totals

// A summary that has come back, perhaps with its group, finds what the server has delivered for it. A
// summary of an outer group is computed from the one with the same operands that each record has. False: the
// records have neither.
bool DSReportAnalysis::addDeliveredSummary(RDSummaryFieldDefinition& summary, const Run& run) {
  const auto former = std::ranges::find_if(
      delivered_, [&](const auto& item) { return !item->IsChanged(summary, run.formulas); });
  if (former != delivered_.end()) {
    (*former)->SetTarget(&summary);
    summaries_.push_back(std::move(*former));
    delivered_.erase(former);
    return true;
  }
  const auto isSame = [&](const auto& item) {
    return item->fromServer && !item->HasOtherOperands(summary, run.formulas);
  };
  if (std::ranges::none_of(summaries_, isSame) && std::ranges::none_of(delivered_, isSame)) return false;
  summaries_.push_back(std::make_unique<DSSummaryAssociationItem>(&summary));
  return true;
}

ErrorCode DSReportAnalysis::compareSummaries(Run& run) {
  if (auto e = report_->AddMissingSummaries()) return QMSetError(error::summaryCheckFailed, e);
  // A file may have been saved with a new group around those of the server. Then the view has the summaries
  // of these only now.
  if (!coversDetails_ && run_ == runBefore_ && addExtraSummaries(/*alsoUnplaced=*/false))
    run.changes.Add(Change::Summaries);
  const std::vector<RDSummaryFieldDefinition*> summaries = summariesInUse();
  // A summary that has gone is a change too. Totals have places for all summaries with which they were made;
  // if these totals were saved, nothing in the file would tell which summaries they were.
  const auto gone = std::ranges::stable_partition(
      summaries_, [](const auto& item) { return item->GetField() && item->GetField()->IsUsed(); });
  if (!gone.empty()) run.changes.Add(Change::Summaries);
  for (auto& item : gone)
    if (item->fromServer) delivered_.push_back(std::move(item));
  summaries_.erase(gone.begin(), gone.end());
  if (!coversDetails_)
    for (RDSummaryFieldDefinition* summary : summaries)
      if (!FindRefersTo(summaries_, summary) && addDeliveredSummary(*summary, run))
        run.changes.Add(Change::Summaries);
  const auto isChanged = [&](auto& item, auto& summary) {
    return item.IsChanged(summary, run.formulas);
  };
  if (!suitAll(summaries_, summaries, isChanged)) {
    run.changes.Add(Change::Summaries);
    if (!coversDetails_) run.changes.Add(Change::ReadFields);
    // Groups of a server may only be kept for a file, which is to tell where the others lie.
    std::erase_if(summaries_, [&](auto& item) { return isChanged(*item, *item->GetField()); });
    for (RDSummaryFieldDefinition* summary : summaries)
      if (!FindRefersTo(summaries_, summary))
        summaries_.push_back(std::make_unique<DSSummaryAssociationItem>(summary));
  }
  if (std::ranges::any_of(summaries, RestsOnTextOrder)) run.restsOnTextOrder(Change::Summaries);
  return 0;
}

void DSReportAnalysis::compareRunningTotals(Run& run) {
  std::vector<RDRunningTotalFieldDefinition*> totals;
  for (RDFieldDefinition* field : fieldsInUse(FieldKind::RunningTotal))
    if (field->IsUsed()) totals.push_back(static_cast<RDRunningTotalFieldDefinition*>(field));
  if (!suitAll(runningTotals_, totals,
               [&](auto& item, auto& total) { return item.IsChanged(total, run.formulas); })) {
    run.changes.Add(Change::RunningTotals);
    runningTotals_.clear();
    for (RDRunningTotalFieldDefinition* total : totals)
      runningTotals_.push_back(std::make_unique<DSRunningTotalAssociationItem>(total));
  }
  if (std::ranges::any_of(totals, RestsOnTextOrder)) run.restsOnTextOrder(Change::RunningTotals);
}

// ---- Selections

void DSReportAnalysis::compareFilter(Run& run) {
  RDFormulaFieldDefinition* filter = report_->GetDefinition().GetSupplementarySelectionFormula();
  const std::string text = filter ? filter->GetFormulaText() : "";
  if (std::exchange(filterText_, text) != text || run.formulas.Affect(filter) ||
      (run.variablesDiffer && CompiledCopy(filter).UsesSharedVariables()))
    run.changes.Add(Change::Filter);
  if (RestsOnTextOrder(filter)) run.restsOnTextOrder(Change::Filter);
}

void DSReportAnalysis::compareGroupSelection(Run& run) {
  RDFormulaFieldDefinition* selection = report_->GetDefinition().GetGroupSelectionFormula();
  if (renewSelection(selection, groupSelection_)) run.changes.Add(Change::GroupSelection);
  if (run.formulas.Affect(selection)) run.changes.Add(Change::GroupSelection);
  if (RestsOnTextOrder(selection)) run.restsOnTextOrder(Change::GroupSelection);
}

// Within a day, time alone raises no alert again.
void DSReportAnalysis::compareAlerts(Run& run) {
  const RDReportDefinition& report = report_->GetDefinition();
  const int32_t day = report.GetDocument()->GetPrintDate();
  const bool isSameDay = std::exchange(alertDay_, day) == day;
  std::vector<RDFormulaFieldDefinition*> formulas;
  for (const Ref<RDReportAlert>& alert : report.GetReportAlerts())
    for (RDFormulaFieldDefinition* formula : {alert->GetConditionFormula(), alert->GetMessageFormula()}) {
      if (!formula) continue;
      // A formula that it names may have become one that no alert can use.
      if (formula->IsUsed() && (!formula->IsCompiled() || run.formulas.Affect(formula)))
        static_cast<void>(formula->Compile());
      formulas.push_back(formula);
    }
  const auto isSame = [&](const CompiledCopy& before, const RDFormulaFieldDefinition* now) {
    if (now && run.ComparesOtherwise(*now)) return false;
    return !run.formulas.Affect(now) && (isSameDay ? before.MatchesButForTime(*now) : before.Matches(now));
  };
  if (!alertFormulas_.empty() && !std::ranges::equal(alertFormulas_, formulas, isSame))
    run.changes.Add(Change::Alerts);
  alertFormulas_ = std::vector<CompiledCopy>(formulas.begin(), formulas.end());
}

// Whether the selection rests on formulas that are not those of the last run.
bool DSReportAnalysis::hasOtherFormulas(const RDFormulaFieldDefinition& selection) const {
  FieldCollector fields;  // It also collects the selection itself, and takes only what may be changed.
  const_cast<RDFormulaFieldDefinition&>(selection).EnumerateFields(fields, {});
  bool usesVariables = false;
  const bool isAnyOther = std::ranges::any_of(fields, [&](const RDFieldDefinition* field) {
    if (!field->IsFormulaField()) return false;
    usesVariables |= CompiledCopy(static_cast<const RDFormulaFieldDefinition*>(field)).UsesSharedVariables();
    if (field == &selection) return false;
    for (const auto* items : {&formulas_[0], &formulas_[1], &formulas_[2], &unstoredFormulas_})
      if (const DSFormulaAssociationItem* item = FindRefersTo(*items, field))
        return !item->GetField() || !item->compiledCopy.MatchesButForTime(*item->GetField());
    // With details the analysis knows all formulas, so this one is new. Otherwise it may just be in no total.
    return coversDetails_;
  });
  return isAnyOther || (usesVariables && findOtherVariables());
}

// Answers whether the selection is another one than in the last run, and remembers it as it is now. A loaded
// item has no copy: then the selection is taken as the one for which the records were read. Time alone takes
// no record away.
bool DSReportAnalysis::renewSelection(RDFormulaFieldDefinition* formula,
                                      std::unique_ptr<DSFormulaAssociationItem>& item) {
  // Pages set the time of printing, which makes formulas that name it stale. A formula that does not compile
  // says so when it is evaluated.
  if (formula && formula->IsUsed() && !formula->IsCompiled()) static_cast<void>(formula->Compile());
  if (formula && !formula->GetCompiled().code) formula = nullptr;  // It selects everything.
  bool changed = !formula != !item;
  if (formula && item)
    changed = item->GetField() != formula ||
              (!item->compiledCopy.IsEmpty() && !item->compiledCopy.MatchesButForTime(*formula)) ||
              hasOtherFormulas(*formula);
  item = formula ? std::make_unique<DSFormulaAssociationItem>(formula, /*recordOffset=*/0, /*nullBitIndex=*/0,
                                                              formula->GetEvaluationLevel())
                 : nullptr;
  return changed;
}

ErrorCode DSReportAnalysis::GetResult(bool& savedDataNeedRefresh) {
  return guarded([&] {
    RDFormulaFieldDefinition* selection = report_->GetRecordSelectionFormula();
    savedDataNeedRefresh = renewSelection(selection, recordSelection_);
    if (selection && text_ && text_ != report_->GetDefinition().GetStringCompare()) {
      FieldCollector fields;
      selection->EnumerateFields(fields, {});
      savedDataNeedRefresh |= std::ranges::any_of(fields, &RDFieldDefinition::IsStringSensitive);
    }
    if (savedDataNeedRefresh && !IsAnalysisCurrent()) unapplied_.Add(Change::Filter);  // see FollowTextOrder
  });
}

}  // namespace vr
