// What clients change of a group through its areas.
#include "automation/structure/areas.h"
#include "automation/structure/group_conditions.h"
#include "automation/structure/specified_groups.h"
#include "platform/base/enum_value.h"
#include "report/bands/bands.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"
#include "report/fields/summary_field.h"

namespace vr {
namespace {

// A sort key counts for this group only if its field is a summary whose area pair is this very
// group; otherwise the answer is null.
RDSummaryFieldDefinition* summaryOfGroup(const RDSortField& key, const RDGroupAreaPair& group) {
  auto* summary = dynamic_cast<RDSummaryFieldDefinition*>(key.GetField());
  return summary && summary->GetAreaPair() == &group ? summary : nullptr;
}

std::vector<RDFieldDefinition*> shownSummaries(const RDGroupAreaPair& group) {
  std::vector<RDFieldDefinition*> summaries;
  group.CollectSummaries(summaries, /*fromSections=*/true);
  return summaries;
}

void dropSortFieldsOf(RDReportDefinition& report, const RDGroupAreaPair& group) {
  const auto& keys = report.GetGroupSortFields();
  // Backwards, since a removal moves the later keys down and a forward walk would skip one.
  // resetTopN is false to leave alone the N that rank() has just set.
  for (int32_t i = keys.GetSize(); i--;)
    if (summaryOfGroup(*keys[i], group)) report.RemoveGroupSortField(i, /*resetTopN=*/false);
}

Result<RDFieldDefinition*> treeField(RDFieldDefinition* field) {
  if (!field) return QMSetError(error::notHierarchicalGroup);
  return field;
}

}  // namespace

RDGroupAreaPair& RDAreaProxy::group() const {
  auto* group = dynamic_cast<RDGroupAreaPair*>(object().GetAreaPair());
  if (!group) QMThrowError(error::notGroupArea);
  return *group;
}

void RDAreaProxy::changeGroup(const RDGroupOptions& options) const {
  // The options go in first, then repeated groups are bound again, and only then do listeners
  // hear, so that they find both up to date.
  group().SetGroupCondition(options);
  BindRepeatedGroups(report());
  changed(ChangeGroups);
}

// ---- What forms it, and its order

VRGroupCondition RDAreaProxy::GroupCondition() const {
  return groupConditionOf(groupOptions());
}

Status RDAreaProxy::SetGroupCondition(Ready, VRGroupCondition condition) {
  // A copy is edited, so a failure before changeGroup() leaves the group as it was. The
  // condition's number depends on the field's value type.
  RDGroupOptions options = groupOptions();
  const RDFieldDefinition* field = options.GetConditionField();
  if (!field) return E_INVALIDARG;
  const Result<int32_t> formed = numberOfGroupCondition(field->GetValueType(), condition);
  if (formed.status) return formed.status;
  takeCondition(options, formed.value);
  changeGroup(options);
  return {};
}

Status RDAreaProxy::SetGroupConditionField(Ready, RDFieldDefinition& field) {
  RDGroupOptions options = groupOptions();
  if (auto s = setConditionField(options, field)) return s;
  if (field.GetValueType() == FieldType::Boolean && options.GetSortDirection() == vrSpecifiedOrder)
    options.SetSortDirection(vrAscendingOrder);
  changeGroup(options);
  return {};
}

Status RDAreaProxy::SetSortDirection(Ready, VRSortDirection direction) {
  RDGroupOptions options = groupOptions();
  if (!isKnownValue(direction)) return QMSetError(error::invalidSortDirection);
  if (direction == options.GetSortDirection()) return {};
  takeOrder(options, direction);
  changeGroup(options);
  // Read after changeGroup(), since rank() takes the direction of an all-groups key from the
  // group's options. Top and bottom N need no new key: their direction comes from the order
  // itself.
  const GroupRanking sorted = ranking();
  return sorted.order == vrAllGroupsSorted ? rank(sorted) : Status();  // whose key has the same direction
}

Result<Variant> RDAreaProxy::SpecifiedGroups(Idle) const {
  return specifiedGroupsOf(groupOptions());
}

Status RDAreaProxy::SetSpecifiedGroups(Ready, const VARIANT& array) {
  RDGroupOptions options = groupOptions();
  if (auto s = setSpecifiedGroups(options, array)) return s;
  changeGroup(options);
  return {};
}

// ---- Ranking

GroupRanking& RDAreaProxy::waiting() const {
  // A group's header and footer have separate proxies but share this one record, so a put through
  // either is seen by both.
  QMProxy* header = group().GetHeaderArea().GetProxy();
  if (!header) throw std::bad_alloc();
  return static_cast<RDAreaProxy*>(header)->waiting_;
}

// Worked out anew from the engine: the group's key gives summary and direction, its options the N.
// A descending key with N = 5 reads as vrTopNGroups with count 5; the same key with N = 0 reads as
// vrAllGroupsSorted.
GroupRanking RDAreaProxy::ranking() const {
  const RDGroupOptions& options = groupOptions();
  const auto& keys = report().GetGroupSortFields();
  const auto key = std::ranges::find_if(keys, [&](auto& one) { return summaryOfGroup(*one, group()); });
  if (key != keys.end() && options.GetTopOrBottomN())
    return {.order = (*key)->GetDirection() == vrDescendingOrder ? vrTopNGroups : vrBottomNGroups,
            .count = options.GetTopOrBottomN(),
            .discardsOthers = options.DiscardsOtherGroups(),
            .by = summaryOfGroup(**key, group())};

  // Without both a key and an N, count and discardsOthers come from what was put earlier and still
  // waits; its stored order is overwritten.
  GroupRanking ranking = waiting();
  ranking.order = key == keys.end() ? vrAllGroupsUnsorted : vrAllGroupsSorted;
  if (key != keys.end())
    ranking.by = summaryOfGroup(**key, group());
  else if (!std::ranges::count(shownSummaries(group()), ranking.by))
    ranking.by = nullptr;  // The one that was chosen has gone since.
  return ranking;
}

// For a put of one part of the ranking. While all groups are kept it only waits, unless they are sorted by
// another summary now.
Status RDAreaProxy::choose(const GroupRanking& wanted) const {
  const bool sortsBySame = wanted.order == vrAllGroupsUnsorted || wanted.by == ranking().by;
  if (!wanted.KeepsAll() || !sortsBySame) return rank(wanted);
  // A count of 5 put while groups are unsorted ends here; when the order later becomes
  // vrTopNGroups, ranking() brings the 5 back and rank() puts it into the options.
  waiting() = wanted;
  return {};
}

// Puts the ranking in force: the group's options have the N, and a sort field of the report has the summary.
Status RDAreaProxy::rank(GroupRanking wanted) const {
  if (!isKnownValue(wanted.order)) return QMSetError(error::invalidSortDirection);
  const bool keepsAll = wanted.KeepsAll();
  if (wanted.order == vrAllGroupsSorted && !wanted.by) {
    // Succeeds without changing the report: the flag makes SetTopOrBottomNSortField() start the
    // sort once a summary arrives.
    waiting().awaitsSummary = true;
    return {};
  }
  if (!keepsAll && !wanted.by) {
    const std::vector<RDFieldDefinition*> summaries = shownSummaries(group());
    if (summaries.empty()) return QMSetError(error::invalidSummaryField);
    wanted.by = static_cast<RDSummaryFieldDefinition*>(summaries[0]);
  }

  RDGroupOptions options = groupOptions();
  const bool descending =
      keepsAll ? options.GetSortDirection() == vrDescendingOrder : wanted.order == vrTopNGroups;
  std::unique_ptr<RDSortField> key;
  if (wanted.order == vrAllGroupsUnsorted)
    wanted.discardsOthers = false;
  else
    key = std::make_unique<RDSortField>(wanted.by, descending ? vrDescendingOrder : vrAscendingOrder);
  // 0 stands for all groups kept, so an order of N gets at least 1: a count of 0 or -3 becomes 1.
  options.SetTopOrBottomN(keepsAll ? 0 : uint16_t(std::max(wanted.count, 1)), wanted.discardsOthers);
  group().SetGroupCondition(options);
  // The group's old key goes before the new one is added. The size is then the index behind the
  // last remaining key: with 2 left, the new one goes in at 2.
  dropSortFieldsOf(report(), group());
  if (key) report().SetGroupSortField(report().GetGroupSortFields().GetSize(), std::move(key));
  // An order of N can be read back from the options and the key, so nothing waits then; sorting
  // all groups still needs its count and discardsOthers kept here.
  waiting() = wanted.order == vrAllGroupsSorted ? wanted : GroupRanking();
  changed(ChangeSortFields);
  return {};
}

Status RDAreaProxy::SetTopOrBottomNGroupSortOrder(Ready, VRTopBottomNGroupSortOrder order) {
  GroupRanking wanted = ranking();
  const bool keptAll = wanted.KeepsAll();
  // Putting vrAllGroupsUnsorted while a sort still awaits its summary lands here, as ranking()
  // reports unsorted until then, and calls the sort off.
  if (std::exchange(wanted.order, order) == order) {
    waiting().awaitsSummary = false;
    return {};
  }
  // Leaving an order of N forgets the N; otherwise rank() would keep it waiting under
  // vrAllGroupsSorted.
  if (!keptAll && wanted.KeepsAll()) wanted.count = 0;
  return rank(wanted);
}

Status RDAreaProxy::SetNumberOfTopOrBottomNGroups(Ready, int16_t count) {
  GroupRanking wanted = ranking();
  return std::exchange(wanted.count, count) == count ? Status() : choose(wanted);
}

Status RDAreaProxy::SetDiscardOtherGroups(Ready, bool discard) {
  GroupRanking wanted = ranking();
  return std::exchange(wanted.discardsOthers, discard) == discard ? Status() : choose(wanted);
}

QMObjectWithProxy* RDAreaProxy::TopOrBottomNSortField() const {
  return ranking().by;
}

Status RDAreaProxy::SetTopOrBottomNSortField(Ready, ISummaryFieldDefinition* given) {
  GroupRanking wanted = ranking();
  const std::vector<RDFieldDefinition*> summaries = shownSummaries(group());
  const auto field = std::ranges::find(summaries, QMProxy::FromUnknown(given));
  if (field == summaries.end()) return QMSetError(error::invalidSummaryField);
  auto* by = static_cast<RDSummaryFieldDefinition*>(*field);
  if (std::exchange(wanted.by, by) == by) return {};
  // A sort asked for earlier takes effect now: the order becomes vrAllGroupsSorted, and as the
  // summary differs from the one in ranking(), choose() goes on to rank().
  if (std::exchange(wanted.awaitsSummary, false)) wanted.order = vrAllGroupsSorted;
  return choose(wanted);
}

// ---- The tree

void RDAreaProxy::SetEnableHierarchicalGroupSorting(Ready, bool on) {
  RDGroupOptions options = groupOptions();
  if (std::exchange(options.hierarchical, on) != on) changeGroup(options);
}

Result<RDFieldDefinition*> RDAreaProxy::ParentIDField() const {
  return treeField(groupOptions().GetParentIdField());
}

Result<RDFieldDefinition*> RDAreaProxy::InstanceIDField() const {
  return treeField(groupOptions().GetInstanceIdField());
}

Status RDAreaProxy::SetParentIDField(Ready, const VARIANT& given) {
  RDGroupOptions options = groupOptions();
  const RDFieldDefinition* instance = options.GetInstanceIdField();
  if (!instance) return QMSetError(error::instanceIdFieldMissing);
  // Built here and not by the frame, so that a missing instance field is reported before the given
  // value is resolved.
  const FieldArgument field(*this, given);
  if (!field->IsDatabaseField() || field->GetValueType() != instance->GetValueType())
    return QMSetError(error::hierarchyFieldTypeMismatch);
  if (field.get() == options.GetParentIdField()) return {};
  options.SetParentIdField(field.get());
  changeGroup(options);
  return {};
}

Status RDAreaProxy::SetInstanceIDField(Ready, const FieldArgument& field) {
  RDGroupOptions options = groupOptions();
  if (!field->IsDatabaseField()) return E_INVALIDARG;
  // The same field again changes nothing and notifies nobody.
  if (field.get() == options.GetInstanceIdField()) return {};
  options.SetInstanceIdField(field.get());
  changeGroup(options);
  return {};
}

}  // namespace vr
