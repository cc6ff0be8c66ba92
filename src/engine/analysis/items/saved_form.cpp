// The analysis in the directory of saved data:
//
//   5 { layout numbers and counts }
//   11 12 columns      13 14, 15 16, 17 18 formulas of while reading, before reading, while printing
//   19 21 summaries    22 24 special fields    61 62 SQL expressions    25 26 groups    30 31 cross-tabs
//   record selection   group selection         each only if the header says so
//   34 36 table names  37 39 sort keys         40 42 sort fields of groups
//   9 { version, region of the records' order }   charts and maps   10
//
// Two tags stand for a list: its count, and its end.
#include "engine/analysis/items/item_records.h"
#include "engine/analysis/record_columns.h"
#include "engine/analysis/report_analysis.h"
#include "engine/analysis/value_formulas.h"
#include "engine/totals/totaller_info.h"
#include "report/definition/formatted_report.h"
#include "report/fields/database_field.h"
#include "report/fields/used_fields.h"

namespace vr {
namespace {

constexpr ListTags kColumns{11, 12}, kWhileReading{13, 14}, kBeforeReading{15, 16}, kWhilePrinting{17, 18},
    kSummaries{19, 21}, kSpecialFields{22, 24}, kGroups{25, 26}, kCrossTabs{30, 31}, kTableNames{34, 36},
    kSortKeys{37, 39}, kGroupSorts{40, 42}, kSQLExpressions{61, 62};
constexpr uint16_t kAnalysisEnd = 10;

struct AnalysisHead : LayoutNumbers {
  uint16_t whilePrintingFormulas = 0, groupsInOriginalOrder = 0;
  uint8_t selections = 0;
  std::optional<std::string> archiveText;
  uint16_t sqlExpressions = 0, analysisObjects = 0;
};
enum : uint8_t { HasRecordSelection = 1, HasGroupSelection = 2 };  // bits of `selections`

constexpr Step<AnalysisHead> kAnalysisSteps[] = {
    field<&AnalysisHead::beforeReadingColumns>(As::Word),
    field<&AnalysisHead::otherColumns>(As::Word),
    field<&AnalysisHead::memoColumns>(As::Word),
    field<&AnalysisHead::beforeReadingFormulas>(As::Word),
    field<&AnalysisHead::whileReadingFormulas>(As::Word),
    field<&AnalysisHead::whilePrintingFormulas>(As::Word),
    field<&AnalysisHead::specialFields>(As::Word),
    field<&AnalysisHead::groupsInOriginalOrder>(As::Word),
    field<&AnalysisHead::constantLength>(As::Word),
    field<&AnalysisHead::recordLength>(As::Word),
    field<&AnalysisHead::beforeReadingLength>(As::Word),
    field<&AnalysisHead::whileReadingLength>(As::Word),
    field<&AnalysisHead::specialLength>(As::Word),
    field<&AnalysisHead::selections>(As::Byte),
    field<&AnalysisHead::archiveText>(As::Text),
    field<&AnalysisHead::sqlExpressions>(As::Word, {.group = 1}),
    field<&AnalysisHead::analysisObjects>(As::Word, {.group = 2}),
    // Whether the server sorts and selects. Each query finds out anew, so this answers that it does not.
    constant<0>(As::Short, {.group = 3}),
    constant<0>(As::Short, {.group = 3}),
};
constexpr RecordForm<AnalysisHead> kAnalysisForm{5, kSourceRecordVersion, 1, kAnalysisSteps};

constexpr Step<std::string> kTableNameSteps[] = {call<[](FieldSink& sink, std::string& name) {
  return sink.Text(name);
}>()};
constexpr RecordForm<std::string> kTableNameForm{35, kSourceRecordVersion, 1, kTableNameSteps};

using TextOrder = DSReportAnalysis::TextOrder;
constexpr Step<TextOrder> kTextOrderSteps[] = {
    field<&TextOrder::version>(As::Compact),
    field<&TextOrder::region>(As::Compact, {.group = 1}),
};
constexpr RecordForm<TextOrder> kTextOrderForm{9, kSourceRecordVersion, 1, kTextOrderSteps};

// The summaries that the view of the report has added to its own.
std::vector<RDSummaryFieldDefinition*> extraSummariesOf(const RDFormattedReport& report) {
  std::vector<RDSummaryFieldDefinition*> extras;
  const DSFieldManagerInterface* fields = report.GetUsedFields();
  if (!fields) return extras;
  for (size_t i = fields->GetAllSummaryFieldCount(true); i < fields->GetAllSummaryFieldCount(); ++i)
    if (RDSummaryFieldDefinition* extra = fields->GetAllSummaryFieldAt(i)) extras.push_back(extra);
  return extras;
}

}  // namespace

// Where a server has formed groups, a summary of an outer one is computed from the same summary of each
// record, which only the view of the report has. So its own item tells where that lies.
ErrorCode DSReportAnalysis::SaveTSLV(QMTSLVStream& stream) {
  for (const auto& item : summaries_) {
    if (item->fromServer) continue;
    const auto ofRecord = std::ranges::find_if(summaries_, [&](const auto& other) {
      return other->fromServer && other->GetOperands() == item->GetOperands();
    });
    const bool isThere = ofRecord != summaries_.end();
    if (!isThere && run_ == runBefore_) continue;  // It still has what its file said.
    item->recordOffset = isThere ? (*ofRecord)->recordOffset : 0;
    item->nullBitIndex = isThere ? (*ofRecord)->nullBitIndex : 0;
  }
  FieldSink sink(stream, true);
  return transferRecords(sink);
}

ErrorCode DSReportAnalysis::CompareWithReport(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  if (auto e = transferRecords(sink)) return e;
  addTablesInUse();
  std::ranges::set_difference(tableNames_, tablesInUse({}), std::back_inserter(columns_->tablesOfFile));
  attachSelections();
  attachBeforeReading();
  if (auto e = report_->AddMissingSummaries()) return e;
  addExtraSummaries(/*alsoUnplaced=*/true);
  return finishLoading();
}

// The items of summaries that only the view of the report has. Tells whether there are new ones.
bool DSReportAnalysis::addExtraSummaries(bool alsoUnplaced) {
  ItemList<DSSummaryAssociationItem> extras;
  for (RDSummaryFieldDefinition* extra : extraSummariesOf(*report_)) {
    if (!extra->IsUsed() || FindRefersTo(summaries_, extra)) continue;
    auto item = std::make_unique<DSSummaryAssociationItem>(extra);
    const auto outer = std::ranges::find_if(summaries_, [&](const auto& stored) {
      return stored->recordOffset && stored->GetOperands() == item->GetOperands();
    });
    item->fromServer = outer != summaries_.end();
    item->isPlaceUnknown = !item->fromServer;
    if (item->fromServer) {
      item->recordOffset = (*outer)->recordOffset;
      item->nullBitIndex = (*outer)->nullBitIndex;
    } else if (!alsoUnplaced) {
      continue;
    }
    extras.push_back(std::move(item));
  }
  const bool any = !extras.empty();
  std::ranges::move(extras, std::back_inserter(summaries_));
  return any;
}

// The items are stored without their formulas, which are the report's. They take them as the file has them,
// so that an edit before the first run is noticed.
void DSReportAnalysis::attachSelections() {
  const std::pair<DSFormulaAssociationItem*, RDFormulaFieldDefinition*> selections[] = {
      {recordSelection_.get(), report_->GetRecordSelectionFormula()},
      {groupSelection_.get(), report_->GetDefinition().GetGroupSelectionFormula()}};
  for (const auto& [item, formula] : selections) {
    if (!item) continue;
    item->SetTarget(formula);
    item->RefreshCompiledCopy();
  }
  RDFormulaFieldDefinition* selection = recordSelection_ ? recordSelection_->GetField() : nullptr;
  if (!selection) return;
  FieldCollector fields;
  selection->EnumerateFields(fields, {});
  std::vector<std::string> tables;
  for (const RDFieldDefinition* field : fields) addTablesOf(*field, tables);
  // The records may have been read for another selection, without this table.
  for (const std::string& table : tables)
    if (std::ranges::count(tableNames_, table)) columns_->tablesOfFile.push_back(table);
  for (RDFieldDefinition* field : fields)
    if (field->IsFormulaField() && field != selection &&
        std::ranges::none_of(formulas_, [&](auto& items) { return FindRefersTo(items, field); }))
      unstoredFormulas_.push_back(std::make_unique<DSFormulaAssociationItem>(
          static_cast<RDFormulaFieldDefinition*>(field), 0, 0, field->GetEvaluationLevel()));
}

// The formulas of before reading that the older format lacks are those of the report. As new ones, they would
// make all others count again, of the selected records alone.
void DSReportAnalysis::attachBeforeReading() {
  if (!layout_.beforeReadingFormulas || !GetFormulas(EvaluationLevel::BeforeReading).empty()) return;
  for (RDFieldDefinition* field : fieldsInUse(FieldKind::Formula))
    if (RDFormulaFieldDefinition* formula = AsValueFormula(field);
        formula && formula->GetEvaluationLevel() == EvaluationLevel::BeforeReading &&
        !FindRefersTo(unstoredFormulas_, formula))
      unstoredFormulas_.push_back(
          std::make_unique<DSFormulaAssociationItem>(formula, 0, 0, EvaluationLevel::BeforeReading));
}

void DSReportAnalysis::ForgetSelection() {
  if (recordSelection_) recordSelection_->compiledCopy = {};
  text_ = nullptr;
  selectionTexts_ = std::make_shared<std::optional<SelectionTexts>>();
}

ErrorCode DSReportAnalysis::transferRecords(FieldSink& sink) {
  AnalysisHead head{layout_};
  head.whilePrintingFormulas = uint16_t(GetFormulas(EvaluationLevel::WhilePrinting).size());
  head.groupsInOriginalOrder = uint16_t(std::ranges::count_if(
      groups_, [](auto& group) { return group->GetOptions().GetSortDirection() == vrOriginalOrder; }));
  // The file has the second selection as part of the record selection, or in its place.
  std::unique_ptr<DSFormulaAssociationItem> second;
  if (sink.IsStoring() && !recordSelection_ && !filterText_.empty())
    renewSelection(report_->GetDefinition().GetSupplementarySelectionFormula(), second);
  auto& selection = second ? second : recordSelection_;
  head.selections = (selection ? HasRecordSelection : 0) | (groupSelection_ ? HasGroupSelection : 0);
  head.archiveText = archiveText_;
  head.sqlExpressions = uint16_t(sqlExpressions_.size());
  head.analysisObjects = uint16_t(analysisObjects_.size());
  if (auto e = Transfer(sink, head, kAnalysisForm)) return e;
  layout_ = head;
  archiveText_ = head.archiveText;

  // The older format has no formulas of before reading (attachBeforeReading).
  ItemList<DSFormulaAssociationItem> none;
  auto& [beforeReading, whileReading, whilePrinting] = formulas_;
  const bool older = sink.IsStoring() && sink.SaveFormat() == OlderFormat;
  const std::vector<RDSummaryFieldDefinition*> extras = extraSummariesOf(*report_);
  // An item whose formula has gone makes the next run evaluate all others of its level again. That takes long
  // only for those of each record, so such items are left out only there.
  auto isInReport = [&](const DSAssociationItem& item) {
    return item.GetTarget() && std::ranges::find(extras, item.GetTarget()) == extras.end();
  };
  if (auto e = transferItems(sink, kColumns, databaseFields_)) return e;
  if (auto e = transferItems(sink, kWhileReading, whileReading, isInReport)) return e;
  if (auto e = transferItems(sink, kBeforeReading, older ? none : beforeReading)) return e;
  if (auto e = transferItems(sink, kWhilePrinting, whilePrinting)) return e;
  if (auto e = transferItems(sink, kSummaries, summaries_, isInReport)) return e;
  if (auto e = transferItems(sink, kSpecialFields, specialFields_)) return e;
  if (sink.IsStoring() || head.sqlExpressions)  // older reports lack the list
    if (auto e = transferItems(sink, kSQLExpressions, sqlExpressions_)) return e;
  if (auto e = transferItems(sink, kGroups, groups_)) return e;
  if (auto e = transferItems(sink, kCrossTabs, crossTabs_)) return e;

  QMTSLVStream& stream = *sink.Records();
  for (auto& [bit, item] : {std::pair(HasRecordSelection, &selection), {HasGroupSelection, &groupSelection_}})
    if (head.selections & bit)
      if (auto e = sink.IsStoring() ? (*item)->SaveWithoutTarget(stream) : transferItem(sink, *item))
        return e;

  if (auto e = transferList(sink, kTableNames, tableNames_,
                            [&](std::string& name) { return Transfer(sink, name, kTableNameForm); }))
    return e;
  if (auto e = transferList(sink, kSortKeys, sortKeys_, [&](SortField& key) {
        return sink.IsStoring() ? key.SaveTSLV(stream) : key.ReadTSLV(stream);
      }))
    return e;
  if (auto e = transferList(sink, kGroupSorts, groupSorts_, [&](std::unique_ptr<RDSortField>& field) {
        if (sink.IsStoring()) return field->SaveTSLV(stream);
        field = std::make_unique<RDSortField>(nullptr, vrAscendingOrder, CountedAs::Hold);
        return field->ReadTSLV(stream);
      }))
    return e;
  if (auto e = Transfer(sink, textOrder_, kTextOrderForm)) return e;
  for (size_t i = 0; i < head.analysisObjects; ++i) {
    if (!sink.IsStoring()) analysisObjects_.emplace_back();
    if (auto e = transferItem(sink, analysisObjects_[i])) return e;
  }
  return sink.IsStoring() ? writeMark(stream, kAnalysisEnd)
                          : readMark(stream, kAnalysisEnd, QMTSLVStream::kEndOfContents);
}

}  // namespace vr
