/*
 * Defines a chart's grid that is built from the report's records: conditions that group them,
 * summaries that give the values, and sort keys that rank the groups by a summary. Sort lists
 * belong to conditions by index, and the conditions' group numbers follow from the grid's serial
 * id and their position, so the methods that change one also bring the others into step. Both
 * stored forms put the sort keys behind the summaries, because reading the keys needs them.
 * ResolveAfterLoad turns the fields of older charts into ordinary summaries and a condition.
 */
#include "charts/data/detail_value_grid.h"

#include <algorithm>

#include "charts/data/grid_records.h"
#include "framework/objects/archived_class.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"

namespace vr {
namespace {

constexpr uint16_t kDetailGridEnd = 295;

// The record's own fields. The flags say which values are not summarized.
struct DetailGridHead {
  uint32_t summaries = 0, conditions = 0;
  bool forEachRecord = false;
  std::vector<int32_t> asTheyAre;
  std::optional<bool> forAllRecords;
};

// When storing, the value must be set, as SaveTSLV does. When reading, it is set only if this step
// is carried out, and LoadTSLVBody takes an unset value as the sign of the older form.
ErrorCode transferForAllRecords(FieldSink& sink, DetailGridHead& head) {
  return TransferValue(sink, sink.IsStoring() ? *head.forAllRecords : head.forAllRecords.emplace(),
                       As::Short);
}

// One list of steps serves writing and reading, so its order is the order in the record.
constexpr Step<DetailGridHead> kHeadSteps[] = {
    field<&DetailGridHead::summaries>(As::DWord),
    field<&DetailGridHead::conditions>(As::DWord),
    field<&DetailGridHead::forEachRecord>(As::Short, {.group = 1}),
    constant<1>(As::Short, {.group = 1}),  // No reader uses it.
    valueList<&DetailGridHead::asTheyAre, As::DWord>(As::Word, {.group = 2}),
    call<transferForAllRecords>({.group = 3}),
};
constexpr RecordForm<DetailGridHead> kHeadForm{294, kRecordVersion, 4, kHeadSteps};

}  // namespace

RDDetailValueGridDefinition::RDDetailValueGridDefinition(RDReportDefinition& report)
    : RDStandardValueGridDefinition(report) {}

// A group of the report by the same field lends all of its options, its order included. So
// `originalOrder` counts only where there is no such group. The caller owns the result either way.
std::unique_ptr<RDGroupOptions> RDDetailValueGridDefinition::BuildGroupOptions(RDFieldDefinition& field,
                                                                               RDReportDefinition& report,
                                                                               bool originalOrder) {
  auto own = std::make_unique<RDGroupOptions>(&field, 0, originalOrder ? vrOriginalOrder : vrAscendingOrder);
  // Any group by that field will do, whatever its order and its periods.
  const RDGroupAreaPair* group = report.FindGroupAreaPair(*own, true, true);
  if (!group) return own;
  auto copy = std::make_unique<RDGroupOptions>(group->GetGroupOptions());
  copy->SetLinkedOwner(nullptr);
  return copy;
}

// ---- Conditions

void RDDetailValueGridDefinition::SetForEachRecord(bool forEachRecord) {
  // The grid starts over: conditions and sort keys go even if the flag stays the same.
  forEachRecord_ = forEachRecord;
  DeleteAllConditionOptions();
  sorts_ = {};
}

// The conditions are copied and remain in use, but the sort keys are moved out, which leaves
// `sorts_` empty. Whatever was put aside earlier is lost.
void RDDetailValueGridDefinition::PutConditionsAside() {
  conditionsAside_.clear();
  for (const auto& options : conditions_) conditionsAside_.push_back(ownCopy(*options));
  sortsAside_ = std::exchange(sorts_, {});
}

// Both stores are emptied first, so they can be taken back only once. If a single condition has
// lost its field, none comes back and the sort keys are dropped too, since lists and conditions
// match by index.
void RDDetailValueGridDefinition::TakeConditionsBack() {
  const auto conditions = std::exchange(conditionsAside_, {});
  SortLists sorts = std::exchange(sortsAside_, {});
  if (!std::ranges::all_of(conditions, [](auto& options) { return options->GetConditionField(); })) return;
  for (const auto& options : conditions) AddConditionOptions(*options);
  sorts_ = std::move(sorts);
}

// The copy gets a name field and a formula for its order of its own.
std::unique_ptr<RDGroupOptions> RDDetailValueGridDefinition::ownCopy(const RDGroupOptions& options) {
  auto copy = std::make_unique<RDGroupOptions>(options);
  copy->SetLinkedOwner(nullptr);
  copy->SetGroupNameField(nullptr);
  copy->SetSpecifiedOrderFormula(nullptr);
  return copy;
}

// A grid has two numbers for its conditions: one for the first, and one for the second and the third.
void RDDetailValueGridDefinition::attach(size_t i) {
  // Without a serial id there is no number yet. The conditions wait, and SetSerialId attaches
  // them.
  if (!firstGroupNumber_) return;
  const auto number = uint16_t(*firstGroupNumber_ + (i ? 1 : 0));
  conditions_[i]->Attach(GroupOwner::DetailValueGrid, number, &report_, true);
}

void RDDetailValueGridDefinition::SetSerialId(uint16_t id) {
  // Each id takes two numbers. Id 3 gives 6 to the first condition and 7 to those after it; id 4
  // starts at 8.
  firstGroupNumber_ = uint16_t(2 * id);
  for (size_t i = 0; i < conditions_.size(); ++i) attach(i);
}

// Stores a copy, so the caller keeps its own options. A condition beyond kMostConditions is
// ignored without an error.
void RDDetailValueGridDefinition::AddConditionOptions(const RDGroupOptions& options) {
  if (conditions_.size() == kMostConditions) return;
  conditions_.push_back(ownCopy(options));
  attach(conditions_.size() - 1);
}

// The sort keys at `i` stay for the new condition. Only conditions that can have sort keys may be
// replaced; for others the call does nothing.
void RDDetailValueGridDefinition::ReplaceConditionOptions(size_t i, const RDGroupOptions& options) {
  if (i >= std::min(conditions_.size(), kSortedConditions)) return;
  conditions_[i] = ownCopy(options);
  attach(i);
}

void RDDetailValueGridDefinition::DeleteConditionOptions(size_t i) {
  if (i >= conditions_.size()) return;
  conditions_.erase(conditions_.begin() + ptrdiff_t(i));
  // The sort lists move down with their conditions: when condition 0 goes, list 1 becomes list 0
  // and the last list ends up empty. For a condition without a list this loop does not run.
  for (size_t n = i; n < kSortedConditions; ++n)
    sorts_[n] = n + 1 < kSortedConditions ? std::move(sorts_[n + 1]) : SortFields();
  // Numbers depend on the position, so the conditions that moved must be attached again. With id
  // 3, a second condition that becomes the first changes from 7 to 6.
  for (; i < conditions_.size(); ++i) attach(i);
}

// With `ownOrder` true this adds the formulas of conditions that have a custom group order, with
// false those of the others. A condition without a formula adds nothing.
void RDDetailValueGridDefinition::CollectOrderFormulas(FieldCollector& fields, bool ownOrder) const {
  for (const auto& options : conditions_)
    if (RDFieldDefinition* order = options->GetSpecifiedOrderFormula();
        order && options->HasCustomGroupOrder() == ownOrder)
      fields.Add(order);
}

bool RDDetailValueGridDefinition::RemoveField(const RDFieldDefinition* field) {
  // Goes backwards, because a deletion moves all later conditions down by one and a forward loop
  // would skip the next.
  for (size_t i = conditions_.size(); i--;)
    if (GetConditionField(i) == field) DeleteConditionOptions(i);
  // The base class comes first so that it does its part even when no condition is left. A grid on
  // change that has lost its last condition gives false.
  return RDStandardValueGridDefinition::RemoveField(field) && (!IsOnChange() || !conditions_.empty());
}

// ---- Values

void RDDetailValueGridDefinition::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (hint != HintDeleted) return;
  // More than one summary may be the deleted field; going backwards keeps the indexes still to be
  // visited valid.
  for (size_t i = summaries_.size(); i--;)
    if (summaries_[i].field.Is(source)) RemoveSummaryFieldAt(i);
}

// A key for a condition that has no sort list is destroyed here.
void RDDetailValueGridDefinition::AddSortField(size_t condition, std::unique_ptr<RDSortField> key) {
  if (condition < sorts_.size()) sorts_[condition].push_back(std::move(key));
}

void RDDetailValueGridDefinition::RemoveSummaryFieldAt(size_t i) {
  // When the summary is being deleted, its keys may have let go of it already.
  const RDFieldDefinition* removed = GetSummaryField(i);
  // The keys that were put aside are searched too, or TakeConditionsBack would return keys for a
  // summary that has gone.
  for (SortLists* lists : {&sorts_, &sortsAside_})
    for (SortFields& keys : *lists)
      std::erase_if(keys, [&](auto& key) { return !key->GetField() || key->GetField() == removed; });
  RDStandardValueGridDefinition::RemoveSummaryFieldAt(i);
}

// Keys rank by the summaries and cannot stay without them. The conditions are kept.
void RDDetailValueGridDefinition::ClearSummaryFields() {
  sorts_ = {};
  sortsAside_ = {};
  RDStandardValueGridDefinition::ClearSummaryFields();
}

bool RDDetailValueGridDefinition::UsesPrintTimeFields() const {
  return std::ranges::any_of(summaries_, [](const Summary& summary) {
    // Looks only at the field directly beneath each summary, while CanGatherDataWhileReading walks
    // through the fields that the summary uses.
    const RDFieldDefinition* field = summary.field ? summary.field->GetSummarizedField() : nullptr;
    return field && field->IsEvaluatedWhilePrintingRecords();
  });
}

bool RDDetailValueGridDefinition::HasPercentageSummary() const {
  return std::ranges::any_of(summaries_,
                             [](auto& summary) { return summary.field && summary.field->IsPercentage(); });
}

// One obstacle is enough for false: grouping that is not basic, a percentage, or a condition or an
// underlying field that is evaluated only while records are printed.
bool RDDetailValueGridDefinition::CanGatherDataWhileReading() const {
  if (!report_.UsesOnlyBasicGrouping() || HasPercentageSummary()) return false;
  auto isLate = [](const RDFieldDefinition* field) {
    return field && field->IsEvaluatedWhilePrintingRecords();
  };
  for (size_t i = 0; i < conditions_.size(); ++i)
    if (isLate(GetConditionField(i))) return false;
  // What counts is on what a summary rests, not the summary itself.
  return std::ranges::none_of(summaries_, [&](const Summary& summary) {
    FieldCollector used;
    summary.field.EnumerateFields(used, kAllFields);
    return std::ranges::any_of(used, [&](auto* field) { return !summary.field.Is(field) && isLate(field); });
  });
}

// ---- Charts of older reports

void RDDetailValueGridDefinition::SetLegacyFields(std::span<RDFieldDefinition* const> values,
                                                  RDFieldDefinition* condition) {
  // Only remembers the fields, replacing those remembered before; ResolveAfterLoad makes the
  // summaries and the condition from them. Null values are left out, and a null condition means
  // that there is none.
  legacyValues_.clear();
  for (RDFieldDefinition* field : values)
    if (field) legacyValues_.emplace_back(nullptr, field);
  legacyCondition_.Set(condition);
}

// A second call adds nothing, since the values are taken out at the start and the condition is
// cleared at the end. After an error the list of values is already empty, so the rest are not
// tried again.
ErrorCode RDDetailValueGridDefinition::ResolveAfterLoad() {
  for (const FieldReference& shown : std::exchange(legacyValues_, {})) {
    if (!shown) continue;
    // A plain field gets the default operation of SummaryOperands. For a summary, its own field
    // and operation are used instead, so that the chart gets a separate summary of the same kind
    // and not a summary of a summary.
    SummaryOperands operands{shown.get()};
    if (auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(shown.get()))
      operands = {summary->GetSummarizedField(), summary->GetSummaryOperation()};
    RDFieldManager& fields = report_.GetFieldManager();
    auto made = std::make_unique<RDSummaryFieldDefinition>(&fields, SummaryLocation::AnalysisObject, nullptr,
                                                           operands);
    // Comes before the field manager adopts the summary, so that on an error it is simply
    // destroyed.
    if (auto e = made->UpdateValueType()) return e;
    AddSummaryField(static_cast<RDSummaryFieldDefinition&>(fields.AdoptUnlisted(std::move(made))));
  }
  if (!legacyCondition_) return 0;

  const auto options = BuildGroupOptions(*legacyCondition_, report_, true);
  // The summaries must be in place by now, because the report's keys are matched against them.
  takeSortsOfGroup(report_.FindGroupAreaPair(*options, true, true));
  // Without a summary that ranks the groups there is no top N.
  if (sorts_[0].empty()) options->SetTopOrBottomN(0, false);
  AddConditionOptions(*options);
  legacyCondition_.Set(nullptr);
  return 0;
}

// The report's own keys for that group order the groups of the chart, where it shows the same summary.
void RDDetailValueGridDefinition::takeSortsOfGroup(const RDGroupAreaPair* group) {
  if (!group) return;
  // If the report ranks its countries by the sum of Amount, descending, and the chart shows that
  // sum, the chart gets a descending key on its own summary. Both field and operation must agree:
  // an average of Amount does not match. Keys keep the report's order.
  for (const auto& key : report_.GetGroupSortFields()) {
    const auto* ranking = dynamic_cast<const RDSummaryFieldDefinition*>(key->GetField());
    if (!ranking || ranking->GetGroupNumber() != group->GetGroupNumber()) continue;
    for (const Summary& summary : summaries_)
      if (summary.field && summary.field->GetSummarizedField() == ranking->GetSummarizedField() &&
          summary.field->GetSummaryOperation() == ranking->GetSummaryOperation())
        sorts_[0].push_back(std::make_unique<RDSortField>(summary.field.get(), key->GetDirection()));
  }
}

// ---- Stored forms

std::vector<RDFieldDefinition*> RDDetailValueGridDefinition::summaryFields() const {
  // A summary without a field still takes its place as null, so that position i in the result is
  // summary i.
  std::vector<RDFieldDefinition*> fields;
  for (const Summary& summary : summaries_) fields.push_back(summary.field.get());
  return fields;
}

ErrorCode RDDetailValueGridDefinition::SaveTSLV(QMTSLVStream& stream) {
  DetailGridHead head{
      uint32_t(summaries_.size()), uint32_t(conditions_.size()), forEachRecord_, {}, forAllRecords_};
  // All summaries are checked before anything is written, so one that cannot be saved leaves the
  // stream untouched. The loop that writes them can then use `field` without a test.
  for (const Summary& summary : summaries_) {
    const RDFieldDefinition* field = summary.field ? summary.field->GetSummarizedField() : nullptr;
    if (!field) return QMSetError(error::notSupported);
    if (stream.SaveFormat == OlderFormat && field->IsRunningTotalField())
      return QMSetError(error::runningTotalChartNotSaved);
    head.asTheyAre.push_back(!summary.summarized);
  }
  FieldSink sink(stream, true);
  if (auto e = Transfer(sink, head, kHeadForm)) return e;
  for (const Summary& summary : summaries_)
    if (auto e = summary.field->SaveTSLV(stream)) return e;
  for (const auto& options : conditions_)
    if (auto e = options->SaveToStream(stream)) return e;
  for (SortFields& keys : sorts_)
    if (auto e = transferSummarySorts(sink, keys, summaryFields())) return e;
  return writeEndMark(stream, kDetailGridEnd);
}

ErrorCode RDDetailValueGridDefinition::LoadTSLVBody(QMTSLVStream& stream) {
  DetailGridHead head;
  FieldSink sink(stream, false);
  if (auto e = TransferFields(sink, head, kHeadSteps)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  forEachRecord_ = head.forEachRecord;
  forAllRecords_ = head.forAllRecords.value_or(false);
  // A record without the value counts as not being for all records, and the grid remembers that it
  // came in the older form.
  oldForm_ = !head.forAllRecords;

  RDFieldManager& fields = report_.GetFieldManager();
  for (; head.summaries; --head.summaries) {
    auto read = std::make_unique<RDSummaryFieldDefinition>(&fields);
    if (auto e = read->ReadTSLV(stream)) return e;
    // Tested before adoption, so a summary that belongs to another place never reaches the field
    // manager or the grid.
    if (read->GetLocationKind() != SummaryLocation::AnalysisObject)
      return QMSetError(error::unsupportedVersion);
    AddSummaryField(static_cast<RDSummaryFieldDefinition&>(fields.AdoptUnlisted(std::move(read))));
  }
  for (size_t i = 0; i < head.asTheyAre.size(); ++i) SetSummarized(i, !head.asTheyAre[i]);

  for (; head.conditions; --head.conditions) {
    auto options = std::make_unique<RDGroupOptions>();
    if (auto e = options->LoadFromStream(stream, nullptr)) return e;
    // A surplus condition is read all the same, or the stream would be out of step for the sort
    // keys and the end mark. Those that are kept are not attached here; SetSerialId does that.
    if (conditions_.size() < kMostConditions) conditions_.push_back(std::move(options));
  }
  sink.stopTag = kDetailGridEnd;
  for (SortFields& keys : sorts_)
    if (auto e = transferSummarySorts(sink, keys, summaryFields())) return e;
  return readEndMark(stream, kDetailGridEnd);
}

ErrorCode RDDetailValueGridDefinition::StoreToArchive(QMArchive& archive) {
  FieldSink sink(archive);
  // Unlike the records, the archive holds the level and has the conditions ahead of the summaries.
  // LoadFromArchive must follow the same order.
  if (auto e = archive.WriteWord(level_)) return e;
  if (auto e = archive.WriteLong(int32_t(conditions_.size()))) return e;
  for (const auto& options : conditions_)
    if (auto e = options->StoreToMemoryArchive(archive)) return e;
  if (auto e = archive.WriteLong(int32_t(summaries_.size()))) return e;
  for (const Summary& summary : summaries_) {
    if (!summary.field) return QMSetError(error::notSupported);
    if (auto e = summary.field->WriteObjectSummary(archive)) return e;
  }
  return transferArchivedRest(sink);
}

ErrorCode RDDetailValueGridDefinition::LoadFromArchive(QMArchive& archive) {
  FieldSink sink(archive);
  int32_t count;
  if (auto e = archive.ReadWord(level_)) return e;
  if (auto e = archive.ReadLong(count)) return e;
  // A count of zero or less reads nothing.
  for (; count > 0; --count) {
    std::unique_ptr<RDGroupOptions> options;
    if (auto e = CreateArchived(archive, options)) return e;
    if (auto e = options->LoadFromMemoryArchive(archive, report_, nullptr)) return e;
    // The grid takes its own copy and attaches it; the object just read ends with this turn of the
    // loop.
    AddConditionOptions(*options);
  }
  if (auto e = archive.ReadLong(count)) return e;
  for (; count > 0; --count) {
    RDSummaryFieldDefinition* summary = nullptr;
    if (auto e =
            RDSummaryFieldDefinition::ReadObjectSummary(archive, nullptr, report_.GetFieldManager(), summary))
      return e;
    AddSummaryField(*summary);
  }
  // Must come last: the sort keys are read against the summaries added above.
  return transferArchivedRest(sink);
}

// What stands behind the conditions and the summaries.
ErrorCode RDDetailValueGridDefinition::transferArchivedRest(FieldSink& sink) {
  // Works in both directions, as the sink decides. The flag is set directly because
  // SetForEachRecord would delete the conditions that have just been read.
  if (auto e = TransferValue(sink, forEachRecord_, As::Short)) return e;
  for (SortFields& keys : sorts_)
    if (auto e = transferSummarySorts(sink, keys, summaryFields())) return e;
  std::vector<int32_t> asTheyAre;
  // The flags are reversed, so 1 means not summarized. When storing, the loop that follows the
  // transfer gives each summary the value it already has; when loading, the list then holds what
  // was read.
  for (const Summary& summary : summaries_) asTheyAre.push_back(!summary.summarized);
  if (auto e = TransferList(sink, asTheyAre, As::Word,
                            [&](int32_t& flag) { return TransferValue(sink, flag, As::Long); }))
    return e;
  for (size_t i = 0; i < asTheyAre.size(); ++i) SetSummarized(i, !asTheyAre[i]);
  return TransferValue(sink, forAllRecords_, As::Short);
}

}  // namespace vr
