// Groups and grids, compared with those of the last run, and the order of records that follows from them.
#include "engine/analysis/run.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "report/needs/charts.h"
#include "report/needs/grids.h"
#include "report/objects/report_object.h"
#include "report/sources/data_source_manager.h"

namespace vr {
namespace {

// Whether an object's values rest on how texts compare, as a distinct count does, or a formula below a total.
bool comparesTexts(const RDReportObject& object) {
  FieldCollector fields;
  object.GetUsedFields(fields, {.throughSummaries = true});
  return CompareTexts(fields);
}

bool restsOnTexts(RDReportObject* crossTab) {
  // The cast gives null for an object that is no CrossTabContents. The loop condition tests that
  // first, so such an object is judged by comparesTexts alone.
  auto* contents = dynamic_cast<CrossTabContents*>(crossTab);
  for (size_t i = 0; contents && i < contents->GetGroupCount(); ++i)
    if (RestsOnTextOrder(contents->GetGroup(i)->GetConditionField())) return true;
  return comparesTexts(*crossTab);
}

// The text member is left out here as well: whether a key depends on how texts compare is asked
// separately in compareSortKeys. Type and length do count, so the same field with a longer text is
// another key.
bool ordersAlike(const SortField& a, const SortField& b) {
  return a.field.get() == b.field.get() && a.descending == b.descending && a.condition == b.condition &&
         a.namesGroup == b.namesGroup && a.place.type == b.place.type && a.place.length == b.place.length;
}

}  // namespace

void DSReportAnalysis::compareGroupSorts(Run& run) {
  const std::vector<RDSortField*>& sorts = report_->GetGroupSortFields();
  auto isSame = [](const RDSortField* now, const std::unique_ptr<RDSortField>& before) {
    return now->IsEqual(before.get());
  };
  // The lists are compared pairwise, so two sorts that have changed places count as a change. The
  // list kept for the next run holds copies, since a sort field edited in the report would
  // otherwise be compared with itself.
  if (!std::ranges::equal(sorts, groupSorts_, isSame)) {
    run.changes.Add(Change::GroupSort);
    groupSorts_.clear();
    for (const RDSortField* sort : sorts)
      groupSorts_.push_back(std::make_unique<RDSortField>(*sort, CountedAs::Hold));
  }
  // Asked even when the lists are equal, because the same sort fields can give another order once
  // texts compare otherwise.
  if (std::ranges::any_of(sorts, [](auto* sort) { return RestsOnTextOrder(sort->GetField()); }))
    run.restsOnTextOrder(Change::GroupSort);
}

// ---- Groups

void DSReportAnalysis::compareGroups(Run& run) {
  using enum DSGroupOptionsSnapshot::KeptOrder;
  const std::vector<RDGroupAreaPair*>& groups = report_->GetGroupPairs();
  for (const RDGroupAreaPair* group : groups)
    if (RestsOnTextOrder(group->GetGroupOptions().GetConditionField())) run.restsOnTextOrder(Change::Groups);
  if (groups.size() != groups_.size()) run.changes.Add(Change::Groups);
  // The loop ends once Change::Groups is set, and that also guards the index: with 3 groups now
  // and 2 remembered, the size test has set it, so groups_[2] is not read. The tests run from the
  // widest change to the narrowest, and a group reports only the first that applies, though two
  // groups may report different ones.
  for (size_t i = 0; i < groups.size() && !run.changes.Has(Change::Groups); ++i) {
    const RDGroupOptions& options = groups[i]->GetGroupOptions();
    const DSGroupOptionsSnapshot& before = *groups_[i];
    if (before.IsChanged(options, run.formulas))
      run.changes.Add(Change::Groups);
    else if (before.IsTopNChanged(options))
      run.changes.Add(Change::GroupTopN);
    else if (before.IsGroupNameFormulaChanged(options, run.formulas))
      run.changes.Add(Change::GroupNameFormula);
  }
  if (run.changes.Has(Change::Groups)) {
    // makeSortKeys derives its keys from the groups, so a change of groups counts as a change of
    // order even where the keys turn out alike.
    run.changes.Add(Change::SortKeys);
    if (!groupNumbers_.empty()) run.changes.Add(Change::WhileReadingFormulas);  // numbers lie among them

    // This pass finds groups that have gone, the next one those that are new or altered. Both
    // match a snapshot to its group by the owner and not by position, as groups may have moved.
    // Both need the old snapshots and so must come before groups_ is replaced below.
    for (const auto& before : groups_) {
      const auto now = std::ranges::find(groups, before->GetOptions().GetLinkedOwner());
      if (now == groups.end() && before->GetOptions().IsSpecifiedOrderWithOthersKept())
        run.changes.Add(Change::KeptOthersGone);
    }
    for (const RDGroupAreaPair* group : groups) {
      const auto before = std::ranges::find(
          groups_, group, [](auto& snapshot) { return snapshot->GetOptions().GetLinkedOwner(); });
      const RDGroupOptions& options = group->GetGroupOptions();
      // A group without a snapshot is new. It counts as Changed if it has the option and as Same
      // if not, so a new group is not reported as Lost.
      const auto order = before != groups_.end() ? (*before)->CompareSpecifiedOrder(options, run.formulas)
                         : options.IsSpecifiedOrderWithOthersKept() ? Changed
                                                                    : Same;
      if (order == Lost) run.changes.Add(Change::KeptOthersGone);
      if (order == Changed) run.changes.Add(Change::KeptOthersGroups);
    }
  }
  if (run.changes.HasAnyOf({Change::Groups, Change::GroupTopN, Change::GroupNameFormula})) {
    std::vector<std::unique_ptr<DSGroupOptionsSnapshot>> snapshots;
    for (const RDGroupAreaPair* group : groups)
      snapshots.push_back(std::make_unique<DSGroupOptionsSnapshot>(group->GetGroupOptions()));
    groups_ = std::move(snapshots);
    findGroupsWithoutOthers();
  }
  // The same ones may be described otherwise, as when a table has got another name. So whoever has read for
  // them has it too.
  if (run.changes.HasAnyOf(kChangesOfOthers) || run.comparesOtherwise)
    members_ = std::make_shared<GroupMembers>();
  // Without such a change the same object is emptied and filled again, so holders of the pointer
  // see the new descriptions. After a change they keep the old object with its old members.
  members_->clear();
  for (const RDGroupAreaPair* group : groupsWithoutOthers_)
    AddMembers(group->GetGroupOptions(), report_->GetDefinition(), *members_);
}

// IsSpecifiedOrderWithOthersKept is true for the groups that discard the others, despite its name.
void DSReportAnalysis::findGroupsWithoutOthers() {
  groupsWithoutOthers_ = report_->GetGroupPairs();
  std::erase_if(groupsWithoutOthers_, [](const RDGroupAreaPair* group) {
    return !group->GetGroupOptions().IsSpecifiedOrderWithOthersKept();
  });
}

// ---- Grids

void DSReportAnalysis::compareCrossTabs(Run& run) {
  const std::vector<RDReportObject*>& crossTabs = report_->GetCrossTabs();
  if (std::ranges::any_of(crossTabs, restsOnTexts)) run.restsOnTextOrder(Change::CrossTabs);
  // Grids are looked up by object, so their order does not matter. Equal counts alone would miss
  // an exchange: with A and B remembered and A and C present, both counts are 2, but C has no
  // item. One difference renews the items of all grids.
  const bool same =
      crossTabs.size() == crossTabs_.size() && std::ranges::all_of(crossTabs, [&](RDReportObject* crossTab) {
        const DSCrossTabAssociationItem* item = FindRefersTo(crossTabs_, crossTab);
        return item && !item->IsChanged(*crossTab, run.formulas);
      });
  if (same) return;
  run.changes.Add(Change::CrossTabs);
  crossTabs_.clear();
  for (RDReportObject* crossTab : crossTabs)
    crossTabs_.push_back(std::make_unique<DSCrossTabAssociationItem>(crossTab));
}

// Charts and maps.
ErrorCode DSReportAnalysis::compareAnalysisObjects(Run& run) {
  // No Change is added to the run here. Each object that differs discards its own results, and the
  // others hand their items on to the new list.
  ItemList<DSAnalysisObjectAssociationItem> items;
  for (const RDSection* section : report_->GetSections())
    for (auto& object : section->GetObjects()) {
      auto* contents = dynamic_cast<AnalysisContents*>(object.get());
      if (!contents) continue;
      // Items already moved to the new list leave null behind in the old one, hence the test
      // before RefersTo.
      const auto before = std::ranges::find_if(
          analysisObjects_, [&](auto& item) { return item && item->RefersTo(object.get()); });
      if (before != analysisObjects_.end()) {
        const auto difference = (*before)->IsChanged(*object, run.formulas);
        if (!difference.data && !difference.layout &&
            !(run.comparesOtherwise && ((*before)->HasStringConditions() || comparesTexts(*object)))) {
          items.push_back(std::move(*before));
          continue;
        }
        if (auto e = difference.data ? contents->DiscardValues() : contents->DiscardLayout()) return e;
        *before = nullptr;
      }
      std::unique_ptr<DSAnalysisObjectAssociationItem> item;
      if (auto e = DSAnalysisObjectAssociationItem::Create(*object, item)) return e;
      // Create can succeed without giving an item. Such an object is not remembered, so the next
      // run finds nothing to compare and calls Create again.
      if (!item) continue;
      items.push_back(std::move(item));
    }
  analysisObjects_ = std::move(items);
  return 0;
}

// ---- The order of records

std::vector<const RDGroupAreaPair*> DSReportAnalysis::GetGroupsBySorting() const {
  const auto& pairs = report_->GetGroupPairs();
  std::vector<const RDGroupAreaPair*> groups(pairs.begin(), pairs.end());
  const DSDataSourceManager* sources = report_->GetDefinition().GetDocument()->GetDataSourceManager();
  // With a start of 3 and four groups, around is 2 and the order 1, 2, 3, 4 becomes 3, 4, 1, 2. A
  // start of 0 or 1 moves nothing, and min keeps the rotation within the list if start lies beyond
  // it.
  const uint16_t start = sources ? sources->GetRangeStart(range_) : 0;
  // The groups of levels 1 to start - 1 lie around this range.
  const size_t around = std::min<size_t>(start ? start - 1 : 0, groups.size());
  std::rotate(groups.begin(), groups.begin() + ptrdiff_t(around), groups.end());
  return groups;
}

SortFieldList DSReportAnalysis::makeSortKeys() {
  SortFieldList keys;
  // What is the same for all records does not order them.
  auto add = [&](RDFieldDefinition* field, bool descending, uint16_t condition, bool namesGroup = false) {
    if (!field || GetLevelOf(*field) != EvaluationLevel::WhileReading) return;
    const Value& value = numbered(*field);
    if (value.description.origin != ValueDescription::Origin::Record) return;
    SortField key(value.description.place, descending, condition, field);
    key.namesGroup = namesGroup;
    key.text = text_;
    addSortField(keys, key);
  };
  // Only groups in vrOriginalOrder take a number, so the iterator advances at those alone. If the
  // first of three groups is descending and the others are in that order, the second takes entry 0
  // and the third entry 1. The entries come from placeGroupNumbers, which has to run before.
  auto number = groupNumbers_.begin();
  for (const RDGroupAreaPair* group : GetGroupsBySorting()) {
    const RDGroupOptions& options = group->GetGroupOptions();
    const auto condition = uint16_t(options.GetCondition());
    if (options.GetSortDirection() == vrOriginalOrder) {
      if (number != groupNumbers_.end()) addSortField(keys, SortField(*number++));
    } else if (options.GetSortDirection() == vrSpecifiedOrder) {
      const bool othersApart = options.IsSpecifiedOrderWithOthersGrouped();
      // The formula's values are sorted ascending. Where othersApart holds, the condition field
      // follows as a second key, which decides between records with equal formula values.
      add(options.GetSpecifiedOrderFormula(), false, 0, othersApart);
      if (othersApart) add(options.GetConditionField(), false, condition);
    } else {
      add(options.GetConditionField(), options.GetSortDirection() == vrDescendingOrder, condition);
    }
  }
  // These keys come after those of the groups, so they order records only within equal group keys.
  for (const RDSortField* sort : report_->GetRecordSortFields()) {
    RDFieldDefinition* field = sort->GetField();
    const bool isMoment = field && field->GetValueType() == FieldType::DateTime;
    add(field, sort->GetDirection() == vrDescendingOrder, isMoment ? kDateTimeBySecond : 0);
  }
  return keys;
}

// The keys know where their fields lie in the records. That may change without another order, so ordersAlike
// leaves it out.
void DSReportAnalysis::compareSortKeys(Run& run) {
  SortFieldList keys = makeSortKeys();
  if (!std::ranges::equal(sortKeys_, keys, ordersAlike)) run.changes.Add(Change::SortKeys);
  for (const SortField& key : keys) {
    // Equal keys can still give another order, if texts compare otherwise or a formula behind a
    // key has changed. So each key is asked, whatever the comparison above has found.
    if (RestsOnTextOrder(key.field.get())) run.restsOnTextOrder(Change::SortKeys);
    if (run.formulas.Affect(key.field.get())) run.changes.Add(Change::SortKeys);
  }
  // Stored even when no change was found, since the new keys may hold other places in the records,
  // which ordersAlike does not report.
  sortKeys_ = std::move(keys);
}

}  // namespace vr
