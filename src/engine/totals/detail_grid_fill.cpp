// What a chart or a map shows of single records. Most read them as they are kept. Where a value is evaluated
// while printing, as running totals are, they are read as pages read them.
#include <unordered_set>

#include "charts/data/detail_value_grid.h"
#include "charts/values/analysis_grid.h"
#include "engine/totals/detail_grid_totaller.h"
#include "engine/totals/group_key.h"
#include "engine/totals/value_grid_fill.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "report/fields/running_totals.h"
#include "report/saved/record_store.h"
#include "report/sources/data_source_base.h"
#include "report/sources/record_reader.h"

namespace vr {
namespace {

using VisitRecord = std::function<ErrorCode(DSRecordStore&)>;

// A summary placed in an analysis object is judged by the one or two fields it summarizes, not by
// itself. Null answers false, so a field that is not there needs no check by the callers.
bool isPrinted(const RDFieldDefinition* field) {
  if (const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(field);
      summary && summary->GetLocationKind() == SummaryLocation::AnalysisObject)
    return isPrinted(summary->GetSummarizedField()) || isPrinted(summary->GetSecondarySummarizedField());
  return field && field->IsEvaluatedWhilePrintingRecords();
}

// One such field is enough: FillFromDetails then reads all records through PrintedRecords. A
// condition counts by its field and also by the formula of its specified order.
bool usesPrintedFields(const RDDetailValueGridDefinition& definition) {
  for (size_t i = 0; i < definition.GetSummaryCount(); ++i)
    if (isPrinted(definition.GetSummaryField(i))) return true;
  for (size_t i = 0; i < definition.GetConditionCount(); ++i)
    if (isPrinted(definition.GetConditionField(i)) ||
        isPrinted(definition.GetConditionOptions(i)->GetSpecifiedOrderFormula()))
      return true;
  return false;
}

// Reads the group's records as pages do, and leaves the formulas' variables as they were.
class PrintedRecords {
 public:
  // At level 0 the group is located without the page's record number, which is passed as 0. A
  // failure is kept here and handed out by Read.
  PrintedRecords(DSRecordReader& page, uint16_t level)
      : page_(page),
        source_(*page.GetDataSource()),
        reader_(makeRef<DSRecordReader>(source_)),
        level_(level) {
    failure_ = source_.LocateGroupOfRecord(level, level ? page.GetRecordNumber() : 0, group_);
  }

  // The variables are saved before open, because reading on evaluates formulas that change them.
  // They are restored even when open or walk fails, and that earlier failure is then the one
  // reported.
  ErrorCode Read(const VisitRecord& visit) {
    Ref<FLVariableValueSet> before;
    if (failure_) return failure_;
    if (auto e = page_.EvaluateVariables(before, FLValueSetKind::Printing)) return e;
    ErrorCode failure = open();
    if (!failure) failure = walk(visit);
    const ErrorCode restored = page_.RestoreVariables(before.get());
    return failure ? failure : restored;
  }

 private:
  // Running totals and variables must have seen all records before the group. Pages note how it began; where
  // nobody has, they begin with the report.
  ErrorCode open() {
    // The noted totals are cloned, since the walk goes on counting in them while the note must
    // keep the state at the group's start. Without noted totals new ones are created.
    const GroupStart* start = page_.FindGroupStart(level_, group_.firstRecord);
    std::shared_ptr<SharedValueArray> totals;
    if (start && start->runningTotals)
      totals = start->runningTotals->Clone();
    else if (auto e = source_.CreateRunningTotals(totals))
      return e;
    reader_->SetSharedValues(std::move(totals));
    if (start) return reader_->Open(start->position, start->variables.get());
    // From the report's first record, with the variables that its first page begins with.
    if (auto e = reader_->Open({})) return e;
    if (const FLVariableValueSet* ofPage1 = source_.GetDocument()->GetVariableValues())
      if (auto e = reader_->SetVariableValues(ofPage1)) return e;
    return reader_->MatchSharedValues();
  }

  // Records before the group are read but not visited, so that they count in the running totals.
  // With firstRecord 11 and recordCount 5, records 1 to 10 only pass by when reading starts at 1,
  // 11 to 15 are visited, and 16 ends the loop.
  ErrorCode walk(const VisitRecord& visit) {
    DSTotallerRecord values(&source_);
    values.runningTotals = reader_->GetSharedValues();
    // Looks at the reader's current record, so one object serves the whole walk. It also means
    // that visit must run before ReadNextForPage moves on.
    values.otherValues = [&](RDFieldDefinition& field, Ref<DSDataValue>& value) {
      return reader_->GetValue(field, RecordSlot::Current, value);
    };
    for (; !reader_->IsEndOfData();) {
      const uint32_t number = reader_->GetRecordNumber();
      if (number >= group_.firstRecord + group_.recordCount) break;
      if (number >= group_.firstRecord)
        if (auto e = visit(values)) return e;
      if (source_.CheckCancel(false)) return QMSetError(error::userCancelled);
      if (auto e = reader_->ReadNextForPage()) return e;
    }
    return 0;
  }

  DSRecordReader& page_;
  DSDataSourceBase& source_;
  Ref<DSRecordReader> reader_;
  const uint16_t level_;
  GroupPlace group_;
  ErrorCode failure_;
};

// Fills a chart of single records: each record is a group, and each value a series.
class RecordFill {
 public:
  // Series and values_ are filled in step, so index i means the same summary in both. The
  // summarized field is read, not the summary, as each record stands for itself.
  RecordFill(const RDDetailValueGridDefinition& definition, DSDataSourceBase* source, DSAnalysisGrid& grid)
      : grid_(grid) {
    for (size_t i = 0; i < definition.GetSummaryCount(); ++i) {
      grid.AddSeries(definition.GetSummaryField(i)->GetShortNameFor(true));
      values_.emplace_back(definition.GetSummaryField(i)->GetSummarizedField(), source);
    }
  }

  ErrorCode Add(DSRecordStore& record) {
    // Further records are left out without an error once the grid is full. Groups are named by
    // their place: the first is "1".
    if (grid_.GetGroupCount() == kMostGridGroups) return 0;
    const size_t group = grid_.AddGroup(std::to_string(grid_.GetGroupCount() + 1));
    for (size_t i = 0; i < values_.size(); ++i) {
      RecordValue value;
      if (auto e = values_[i].Read(record, value)) return e;
      grid_.AddTyped(group, i, value.bytes, values_[i].GetType());
    }
    return 0;
  }

 private:
  DSAnalysisGrid& grid_;
  std::vector<RecordField> values_;
};

// Tells whether a condition discards a record as one of the "others". Such records count nowhere.
class DiscardedRecords {
 public:
  // Keeps references to the group infos, so the totaller info must outlive this object. Levels
  // without a discarded group are left out and cost nothing per record.
  DiscardedRecords(const DSTotallerInfo& info, DSDataSourceBase* source) {
    for (uint16_t level = 1; level <= info.GetGroupCount(); ++level)
      if (const DSGroupSubtotalInfo& group = info.GetGroupInfo(level); group.HasDiscardedGroup())
        levels_.push_back({group, {group, source}});
  }

  ErrorCode Has(DSRecordStore& record, bool& discarded) const {
    discarded = false;
    for (const Level& level : levels_) {
      GroupKeyFields::Values values;
      if (auto e = level.key.Read(record, values)) return e;
      discarded |= level.group.IsDiscarded(values.first.bytes);
    }
    return 0;
  }

 private:
  struct Level {
    const DSGroupSubtotalInfo& group;
    GroupKeyFields key;
  };
  std::vector<Level> levels_;
};

}  // namespace

// Goes through the group in sorted order. One record store is reused and reset for each step, so a
// visitor must take what it needs before it returns.
ErrorCode ReadKeptRecords(DSDataSourceBase& source, const DSSubtotalHandle& group, const VisitRecord& visit) {
  const uint32_t first = group.GetFirstSortedIndex();
  auto record = makeRef<DSRecordStore>(&source);
  for (uint32_t i = 0; i < group.GetRecordCount(); ++i) {
    record->Reset();
    if (auto e = source.ReadRecord(first + i, *record, {})) return e;
    if (auto e = visit(*record)) return e;
    if (source.CheckCancel(false)) return QMSetError(error::userCancelled);
  }
  return 0;
}

// Visits also the records of groups that a top N within this one cuts off. No page has them, but the group's
// totals and cross-tabs count them.
static ErrorCode readTotalledRecords(DSDataSourceBase& source, const DSSubtotalHandle& group,
                                     const VisitRecord& visit) {
  // The ranges also cover records that the sorted list lacks. If ranges of 4 and 3 records make 7
  // and the group lists 5, the second pass below finds the other 2; if the counts are equal, one
  // pass is enough.
  uint32_t count = 0;
  for (uint32_t i = 0; i < group.GetRangeCount(); ++i) count += group.GetRange(i).count;
  if (count == group.GetRecordCount()) return ReadKeptRecords(source, group, visit);

  std::unordered_set<uint32_t> visited;
  // Notes the stored position of each listed record, by which the second pass skips it. Without
  // this it would be counted twice.
  const auto visitListed = [&](DSRecordStore& record) {
    visited.insert(record.storedPosition);
    return visit(record);
  };
  if (auto e = ReadKeptRecords(source, group, visitListed)) return e;
  auto record = makeRef<DSRecordStore>(&source);
  for (uint32_t i = 0; i < group.GetRangeCount(); ++i)
    for (uint32_t left = group.GetRange(i).count, position = group.GetRange(i).start; left--; ++position) {
      if (visited.contains(position)) continue;
      record->Reset();
      record->storedPosition = position;
      if (auto e = source.ReadStoredRecord(position, *record)) return e;
      if (auto e = visit(*record)) return e;
      if (source.CheckCancel(false)) return QMSetError(error::userCancelled);
    }
  return 0;
}

// Fills the grid in one of two ways. With a group for each record, values go straight into it;
// otherwise a totaller gathers the records first, and its subtotals fill the grid.
ErrorCode FillFromDetails(DSRecordReader& reader, const DSSubtotalHandle& group,
                          const RDDetailValueGridDefinition& definition, DSAnalysisGrid& grid) {
  DSDataSourceBase& source = *reader.GetDataSource()->GetSelf();  // the one that has the records
  auto readAll = [&](const VisitRecord& visit) {
    if (usesPrintedFields(definition)) return PrintedRecords(reader, group.GetLevel()).Read(visit);
    // Single records are shown as pages list them.
    return definition.IsForEachRecord() ? ReadKeptRecords(source, group, visit)
                                        : readTotalledRecords(source, group, visit);
  };
  if (definition.IsForEachRecord()) {
    RecordFill fill(definition, &source, grid);
    return readAll([&](DSRecordStore& record) { return fill.Add(record); });
  }

  Ref<DSTotallerInfo> info;
  if (auto e = DSTotallerInfo::CreateForDetails(info, definition)) return e;
  DSDetailValueGridTotaller totaller(*info, source);
  if (auto e = totaller.Init()) return e;
  const DiscardedRecords discarded(*info, &source);
  // A discarded record returns 0 here, which lets the reading go on with the next one.
  const auto add = [&](DSRecordStore& record) -> ErrorCode {
    bool isDiscarded;
    if (auto e = discarded.Has(record, isDiscarded); e || isDiscarded) return e;
    return totaller.AddRecord(record);
  };
  if (auto e = readAll(add)) return e;
  if (auto e = totaller.FinishTotals()) return e;

  // The subtotal at level 0 spans all that was added. If there is none, the grid stays without
  // data and this is no error.
  SubtotalHandle all;
  if (auto e = totaller.GetSubtotalForRecord(0, 0, all); e || !all) return e;
  // The total of all records enters the grid before those of the groups.
  if (definition.IsForAllRecords())
    if (auto e = FillFromSubtotal(*all, {}, definition, grid)) return e;
  return FillFromSubtotals(totaller, *all, info->GetGroupCount(), definition, grid);
}

}  // namespace vr
