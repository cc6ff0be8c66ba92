#include "engine/analysis/server_work.h"

#include "database/access/opened_database.h"
#include "database/access/server/push_down.h"
#include "database/definition/database_definition.h"
#include "engine/analysis/reading_order.h"
#include "engine/analysis/reading_selection.h"
#include "engine/analysis/report_analysis.h"
#include "engine/datasources/data_source.h"
#include "olap/outline/selections.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/definition/formula_interface.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_field.h"
#include "report/fields/used_fields.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/record_reader.h"
#include "values/value_order.h"

namespace vr {
namespace {

// While it lives, the report's formulas count from that moment instead of the date of printing, which nobody
// has set.
class CountingFrom {
 public:
  CountingFrom(RDReportDefinition& report, DateTime moment)
      : report_(report), before_(report.GetDocument()->GetPrintDateTime()) {
    set(moment);
  }
  CountingFrom(const CountingFrom&) = delete;
  ~CountingFrom() { set(before_); }

 private:
  void set(DateTime moment) {
    RDReportDocument &document = *report_.GetDocument(), &main = document.GetMainReport();
    main.SetPrintDate(moment.day, /*fixed=*/false);
    main.SetPrintTime(moment.seconds, /*fixed=*/false);
    document.GetFormulaInterface()->SetPrintDateTime(moment.day, moment.seconds);
    static_cast<void>(report_.CompileSelectionFormulas());  // A faulty one tells when it is evaluated.
  }

  RDReportDefinition& report_;
  const DateTime before_;
};

class WorkDescriber {
 public:
  WorkDescriber(const DSReportAnalysis& analysis, DSDataSourceBase* source, ServerWork& work)
      : analysis_(analysis),
        report_(analysis.GetFormattedReport()),
        database_(report_.GetDefinition().GetDatabaseDefinition()),
        options_(database_.options()),
        source_(source),
        work_(work) {}

  ErrorCode request() {
    work_ = {};
    wantFields();
    const bool ordersAll = options_.useIndexForSpeed && !report_.GetDefinition().settings.alwaysSortLocally &&
                           !NeedsOrderOfDatabase(report_) && wantOrder();
    if (!ordersAll) request_.sorts.clear();
    bool saysAll = true;
    if (auto e = wantSelection(saysAll)) return e;
    describesOrder_ = ordersAll;
    describesSelection_ = saysAll;
    request_.isWholeSelection = saysAll || !source_;
    work_.narrows = !request_.ranges.empty();
    database_.GetOpenedDatabase().reader = source_ ? source_->GetSelf() : nullptr;
    // The selected members are asked of the cube's server, which nobody needs for records that are there.
    if (source_)
      if (auto e = HandOverSelections(database_, report_.GetUsedFields()->GetFields(FieldKind::Database)))
        return e;
    return database_.DescribeRead(request_);
  }

  // Where the read is prepared already, its query has told what the driver leaves out.
  ErrorCode learn() {
    work_.groups = database_.DeliversGroups();
    const bool needsOrder = !report_.GetRecordSortFields().empty() ||
                            report_.GetGroupsInOriginalOrder().size() < report_.GetGroupPairs().size();
    if (auto e = ask(SQLCapability::Sorts, needsOrder, describesOrder_, work_.sorts)) return e;
    const bool needsSelection = !SelectionsInUse(report_).empty() || isDrillDown();
    return ask(SQLCapability::Selects, needsSelection, describesSelection_, work_.selects);
  }

 private:
  ErrorCode ask(SQLCapability capability, bool isNeeded, bool isDescribed, bool& does) {
    does = !isNeeded;
    return isNeeded && isDescribed ? database_.ServerCan(capability, does) : 0;
  }

  bool isDrillDown() const { return source_ && source_->GetDepth() > 0; }

  // All columns in use are read anyway. Those that are not used any more are asked for too, since they keep
  // their places in the records.
  void wantFields() {
    if (analysis_.CoversDetails()) {
      const auto want = [&](const RDFieldDefinition* field) {
        if (const auto name = field ? DBNameInRequest(*field, request_) : std::nullopt)
          request_.fields.push_back(*name);
      };
      for (const auto& item : analysis_.GetDatabaseFields()) want(item->GetTarget());
      for (const auto& item : analysis_.GetSQLExpressions()) want(item->GetTarget());
      if (!request_.fields.empty()) return;
      // Records have a place for each SQL expression that is used, be it by a total that nothing shows.
      for (const RDFieldDefinition* field :
           report_.GetDefinition().GetFieldManager().GetFields(FieldKind::SQLExpression))
        if (field->IsUsed()) want(field);
      return;
    }
    for (const RDGroupAreaPair* group : report_.GetGroupPairs())
      if (const auto* field = group->GetGroupOptions().GetConditionField())
        if (const auto name = DBNameInRequest(*field, request_)) request_.groups.push_back(*name);
    for (const RDSummaryFieldDefinition* summary : GetServerSummaries(analysis_))
      request_.summaries.push_back({*DBNameInRequest(*summary->GetSummarizedField(), request_),
                                    summary->GetSummaryOperation(), summary->GetValueType(),
                                    uint16_t(summary->GetLength())});
    // An SQL expression by which the report only selects must bring its text, too.
    for (const RDFieldDefinition* field : report_.GetUsedFields()->GetFields(FieldKind::SQLExpression))
      if (field->IsUsed()) DBNameInRequest(*field, request_);
  }

  // ---- The order. What is not known to come in order is sorted here.

  // A field may come again only at the end, where it adds nothing.
  bool wantOrderOf(const RDFieldDefinition* field, bool descending, bool isLast) {
    const auto name = field ? DBNameInRequest(*field, request_) : std::nullopt;
    if (!name) return false;
    if (std::ranges::count(request_.sorts, *name, &ReadRequest::Sort::field)) return isLast;
    request_.sorts.push_back({*name, descending});
    return true;
  }

  // Condition 0 makes a group for each day, or for each second of a time. Longer periods leave the values
  // within them in no order.
  static bool ordersLikeItsField(const RDGroupOptions& group) {
    if (group.GetSortDirection() != vrAscendingOrder && group.GetSortDirection() != vrDescendingOrder)
      return false;
    const FieldType type =
        group.GetConditionField() ? group.GetConditionField()->GetValueType() : FieldType::Unknown;
    if (type == FieldType::DateTime) return group.GetCondition() == kDateTimeBySecond;
    return (type != FieldType::Date && type != FieldType::Time) || group.GetCondition() == 0;
  }

  bool wantOrder() {
    const std::vector<const RDGroupAreaPair*> groups = analysis_.GetGroupsBySorting();
    for (const RDGroupAreaPair* group : groups) {
      const RDGroupOptions& options = group->GetGroupOptions();
      if (!ordersLikeItsField(options) ||
          !wantOrderOf(options.GetConditionField(), options.GetSortDirection() == vrDescendingOrder,
                       group == groups.back()))
        return false;
    }
    const auto& sorts = report_.GetRecordSortFields();
    return !analysis_.CoversDetails() || std::ranges::all_of(sorts, [&](const RDSortField* sort) {
      return wantOrderOf(sort->GetField(), sort->GetDirection() == vrDescendingOrder, sort == sorts.back());
    });
  }

  // ---- The selection

  bool selectsByTime() const {
    FieldCollector fields;
    for (RDFormulaFieldDefinition* selection : SelectionsInUse(report_))
      selection->EnumerateFields(fields, {});
    return std::ranges::any_of(fields, [](const RDFieldDefinition* field) {
      return field->IsFormulaField() &&
             static_cast<const RDFormulaFieldDefinition*>(field)->GetProperties().UsesCurrentDateTime;
    });
  }

  // When the groups were formed into which the data source drills, if that matters to the selections. A date
  // of printing that somebody has set holds for both.
  DateTime momentOfGroups() const {
    if (!isDrillDown() || source_->GetDocument()->IsPrintDateFixed() || !selectsByTime()) return {};
    const DSDataNode* node = source_->GetDataSourceManager()->FindNodeOf(*source_);
    while (node && node->GetParent()) node = node->GetParent();
    const auto* groups = node ? dynamic_cast<DSDataSource*>(node->GetDataSource().GetSelf()) : nullptr;
    return groups ? DateTime{groups->GetDataDate(), groups->GetDataTime()} : DateTime{};
  }

  ErrorCode wantSelection(bool& saysAll) {
    ServerSelectionRangeTree tree;
    if (isDrillDown()) {
      DSDataSourceManager* manager = source_->GetDataSourceManager();
      if (!manager) return QMSetError(error::notSupported);
      if (auto e = manager->BuildDrillDownRanges(tree, *source_)) return e;
      work_.group = tree.GetRoot();
      work_.groupsOfPath = tree.GetGroups();
    }
    saysAll = source_ && options_.useIndexForSpeed;
    if (!saysAll) return 0;
    std::optional<CountingFrom> then;  // The records of a later month are not those of the groups.
    if (const DateTime moment = momentOfGroups(); moment.day != kNoDate)
      then.emplace(report_.GetDefinition(), moment);
    if (auto e = AnalyseSelections(report_, source_->GetParameters(), tree, saysAll)) return e;
    if (then && saysAll) {
      work_.group = tree.GetRoot();
      work_.groupHoldsSelections = true;
    }
    tree.DescribeTo(request_);
    return 0;
  }

  const DSReportAnalysis& analysis_;
  const RDFormattedReport& report_;
  DBDatabaseDefinition& database_;
  const DBReportOptions& options_;
  DSDataSourceBase* const source_;
  ServerWork& work_;
  ReadRequest request_;
  bool describesOrder_ = false, describesSelection_ = false;
};

}  // namespace

ErrorCode DescribeServerWork(const DSReportAnalysis& analysis, DSDataSourceBase* source, ServerWork& work) {
  WorkDescriber describer(analysis, source, work);
  if (auto e = describer.request()) return e;
  return describer.learn();
}

ErrorCode PrepareServerWork(const DSReportAnalysis& analysis, DSDataSourceBase& source, ServerWork& work) {
  WorkDescriber describer(analysis, &source, work);
  if (auto e = describer.request()) return e;
  DBDatabaseDefinition& database = analysis.GetFormattedReport().GetDefinition().GetDatabaseDefinition();
  const DataSourceWatch alive(&source);
  if (auto e = database.PrepareRead()) return e;
  ErrorCode failure = alive ? LearnMembersOfRead(database) : QMSetError(error::userCancelled);
  if (!failure) failure = guarded([&] { return describer.learn(); });
  if (failure) database.EndRead();
  return failure;
}

ErrorCode IsInGroup(const ServerWork& work, DSRecordReader& reader, bool& isIn) {
  ErrorCode failure;
  Ref<DSDataValue> value;
  const auto valueOf = [&](RDFieldDefinition& field) -> const void* {
    const void* bytes = nullptr;
    if (auto e = reader.GetValue(field, RecordSlot::Current, value)) failure = e;
    if (auto e = value ? value->GetValuePtr(bytes) : ErrorCode()) failure = e;
    return bytes;
  };
  isIn = (work.selects || work.group.Admits(valueOf)) &&
         std::ranges::all_of(work.groupsOfPath, [&](const DrilledGroups& groups) {
           return groups.Admits(valueOf(*groups.field));
         });
  return failure;
}

std::vector<RDSummaryFieldDefinition*> GetServerSummaries(const DSReportAnalysis& analysis) {
  std::vector<RDSummaryFieldDefinition*> summaries;
  const DSFieldManagerInterface& fields = *analysis.GetFormattedReport().GetUsedFields();
  for (size_t i = 0; !analysis.CoversDetails() && i < fields.GetAllSummaryFieldCount(); ++i)
    if (RDSummaryFieldDefinition* summary = fields.GetAllSummaryFieldAt(i);
        summary->IsUsed() && summary->GetGroupNumber() == analysis.GetGroupRange().last)
      summaries.push_back(summary);
  return summaries;
}

// Whether the records have the fields of the selections. In a group's record all columns but those of the
// groups are null.
bool HasFieldsOfSelections(const DSReportAnalysis& analysis) {
  if (analysis.CoversDetails()) return true;
  const RDFormattedReport& report = analysis.GetFormattedReport();
  FieldCollector fields;
  for (RDFormulaFieldDefinition* selection : SelectionsInUse(report)) selection->EnumerateFields(fields, {});
  return std::ranges::all_of(fields, [&](const RDFieldDefinition* field) {
    return !(field->IsDatabaseField() || field->IsSQLExpressionField()) ||
           std::ranges::any_of(report.GetGroupPairs(), [&](const RDGroupAreaPair* group) {
             return group->GetGroupOptions().GetConditionField() == field;
           });
  });
}

}  // namespace vr
