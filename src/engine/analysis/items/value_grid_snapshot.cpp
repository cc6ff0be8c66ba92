//   82 83   84 { conditions } 85   88 { summaries } 89                             of groups
//   82 83   84 { conditions } 85   86 { modes } summaries   sorts   sorts   87     of details
//   82 83   90 { layout, whether subdivided }   [summary   cross-tab]   91         of a cross-tab
//   82 83   92 { layout, second mode, whether subdivided, grid, levels, dimensions }   93   of an OLAP grid
//
// The summary and the cross-tab are missing if the cross-tab had gone.
#include "engine/analysis/items/value_grid_snapshot.h"

#include "charts/data/analysis_object.h"
#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/detail_value_grid.h"
#include "charts/data/grid_records.h"
#include "charts/data/olap_value_grid.h"
#include "engine/analysis/changed_formulas.h"
#include "engine/analysis/items/grid_items.h"
#include "engine/analysis/items/item_records.h"
#include "engine/analysis/items/summary_item.h"
#include "engine/grids/object/cross_tab_object.h"
#include "olap/grid/olap_grid_object.h"
#include "platform/base/enum_size.h"

namespace vr {
namespace {

constexpr uint16_t kSnapshotBegin = 82, kSnapshotBegun = 83;

// The object must be an analysis object, because the cast doesn't check. The result may be null,
// and the callers test for that.
RDValueGridDefinitionBase* gridOf(RDReportObject& object) {
  return static_cast<RDAnalysisObject&>(object).GetValueGridDefinition();
}

// What all kinds have in common. The definition is of the kind that the snapshot is for.
class GridSnapshot : public DSValueGridSnapshot {
 public:
  // Call it on a new snapshot: the kinds with conditions append to their lists and don't clear
  // them first.
  virtual void Take(const RDValueGridDefinitionBase&) = 0;
  virtual bool HasStringConditions() const { return false; }

  // Writes the two opening marks and leaves the rest, with the closing marks, to the kind. Load
  // reads in the same order, so a change to one side needs the same change on the other.
  ErrorCode SaveTSLV(QMTSLVStream& stream) final {
    for (const uint16_t tag : {kSnapshotBegin, kSnapshotBegun})
      if (auto e = writeMark(stream, tag)) return e;
    return transfer(FieldSink(stream, true), nullptr);
  }
  // The definition supplies what the records leave out: the fields of detail summaries, whether a
  // cross-tab follows, and the chosen members of an OLAP grid. It must therefore be the one that
  // belongs to the stored snapshot.
  ErrorCode Load(QMTSLVStream& stream, const RDValueGridDefinitionBase& definition) {
    for (const uint16_t tag : {kSnapshotBegin, kSnapshotBegun})
      if (auto e = readMark(stream, tag, QMTSLVStream::kEndOfContents)) return e;
    return transfer(FieldSink(stream, false), &definition);
  }
  // An object that has no value grid definition gives false here and in IsLayoutChanged, so false
  // doesn't show that there was something to compare.
  bool IsChanged(RDReportObject& object, const ChangedFormulas& changed) final {
    const RDValueGridDefinitionBase* now = gridOf(object);
    return now && isChanged(*now, changed);
  }
  bool IsLayoutChanged(RDReportObject& object, const ChangedFormulas& changed) final {
    const RDValueGridDefinitionBase* now = gridOf(object);
    return now && isLayoutChanged(*now, changed);
  }

 protected:
  // The definition is needed only to read.
  virtual ErrorCode transfer(FieldSink, const RDValueGridDefinitionBase*) = 0;
  // The definition must be of the kind that the snapshot was made for, as the overrides cast it
  // without a check.
  virtual bool isChanged(const RDValueGridDefinitionBase& now, const ChangedFormulas&) const = 0;
  virtual bool isLayoutChanged(const RDValueGridDefinitionBase& now, const ChangedFormulas&) const = 0;
};

// ---- Groups

class DSGroupConditionsSnapshot : public GridSnapshot {
 public:
  Kind GetKind() const override { return Kind::GroupConditions; }

  // The items are stored by their place in the definition, and isChanged compares them by the same
  // index. Details call this too, so their definition must also be a standard one.
  void Take(const RDValueGridDefinitionBase& definition) override {
    const auto& grid = static_cast<const RDStandardValueGridDefinition&>(definition);
    for (size_t i = 0; i < grid.GetConditionCount(); ++i)
      conditions_.push_back(std::make_unique<DSGroupOptionsSnapshot>(*grid.GetConditionOptions(i)));
    for (size_t i = 0; i < grid.GetSummaryCount(); ++i)
      summaries_.push_back(std::make_unique<DSSummaryAssociationItem>(grid.GetSummaryField(i)));
  }
  // Looks at the fields held by the snapshot, not at the live definition. A condition whose field
  // is null doesn't count.
  bool HasStringConditions() const override {
    return std::ranges::any_of(conditions_, [](auto& condition) {
      const RDFieldDefinition* field = condition->GetOptions().GetConditionField();
      return field && field->GetValueType() == FieldType::String;
    });
  }

 protected:
  ErrorCode transferConditions(FieldSink& sink) { return transferItems(sink, {84, 85}, conditions_); }
  // Writes the conditions only. After reading, summaries_ is therefore empty even if the grid has
  // summaries.
  ErrorCode transfer(FieldSink sink, const RDValueGridDefinitionBase*) override {
    return transferConditions(sink);
  }

  // The counts are compared first, which keeps the indices below within both lists. A snapshot
  // read as GroupConditions has 0 summaries, so against a grid with 2 it counts as changed;
  // isLayoutChanged looks at conditions alone and isn't affected.
  bool isChanged(const RDValueGridDefinitionBase& definition, const ChangedFormulas& changed) const override {
    const auto& now = static_cast<const RDStandardValueGridDefinition&>(definition);
    if (conditions_.size() != now.GetConditionCount() || summaries_.size() != now.GetSummaryCount())
      return true;
    for (size_t i = 0; i < conditions_.size(); ++i) {
      const RDGroupOptions& options = *now.GetConditionOptions(i);
      // The top-N settings are asked for separately, since they have a test of their own beside
      // IsChanged.
      if (conditions_[i]->IsChanged(options, changed) || conditions_[i]->IsTopNChanged(options)) return true;
    }
    // A summary that the definition no longer has at this place counts as changed, and testing for
    // null first keeps the dereference valid.
    for (size_t i = 0; i < summaries_.size(); ++i)
      if (const auto* field = now.GetSummaryField(i); !field || summaries_[i]->IsChanged(*field, changed))
        return true;
    return false;
  }
  // Only the field of the first condition matters here. Other options, further conditions and the
  // summaries can differ without a change of layout, and a snapshot without conditions gives
  // false.
  bool isLayoutChanged(const RDValueGridDefinitionBase& definition, const ChangedFormulas&) const override {
    const auto& now = static_cast<const RDStandardValueGridDefinition&>(definition);
    return !conditions_.empty() &&
           conditions_[0]->GetOptions().GetConditionField() != now.GetConditionField(0);
  }

  ItemList<DSGroupOptionsSnapshot> conditions_;
  ItemList<DSSummaryAssociationItem> summaries_;
};

// Adds the summaries to the record of the conditions. Taking and comparing are inherited
// unchanged, so the two kinds differ only in what survives storing.
class DSGroupValueGridSnapshot final : public DSGroupConditionsSnapshot {
 public:
  Kind GetKind() const override { return Kind::Group; }

 private:
  ErrorCode transfer(FieldSink sink, const RDValueGridDefinitionBase*) override {
    if (auto e = transferConditions(sink)) return e;
    return transferItems(sink, {88, 89}, summaries_);
  }
};

// ---- Details

struct DetailModes {
  bool forEachRecord = false, forAllRecords = false;
  uint16_t summaries = 0;
  std::vector<int32_t> asTheyAre;  // for each summary: 1 if it shows its field's values, not their total
  // Comparing all members at once lets isChanged notice a new mode without further code, provided
  // that modesOf fills it in.
  bool operator==(const DetailModes&) const = default;
};
// The order of the steps is the layout of the record. The count of summaries stands before the
// summaries themselves, because reading needs it to know how many follow.
constexpr Step<DetailModes> kDetailSteps[] = {
    field<&DetailModes::forEachRecord>(As::Short),
    constant<0>(As::Short),
    field<&DetailModes::summaries>(As::Word),
    valueList<&DetailModes::asTheyAre, As::DWord>(As::Word),
    field<&DetailModes::forAllRecords>(As::Short, {.group = 1}),
};
constexpr RecordForm<DetailModes> kDetailForm{86, kSourceRecordVersion, 4, kDetailSteps};
constexpr uint16_t kDetailEnd = 87;

class DSDetailValueGridSnapshot final : public DSGroupConditionsSnapshot {
 public:
  Kind GetKind() const override { return Kind::Detail; }
  // The sort fields are built anew from those of the definition, so that the snapshot has its own
  // list to compare after the definition's list changes.
  void Take(const RDValueGridDefinitionBase& definition) override {
    DSGroupConditionsSnapshot::Take(definition);
    const auto& grid = static_cast<const RDDetailValueGridDefinition&>(definition);
    modes_ = modesOf(grid);
    for (size_t i = 0; i < sorts_.size(); ++i)
      for (const auto& key : grid.GetSortFields(i))
        sorts_[i].push_back(std::make_unique<RDSortField>(*key, CountedAs::Hold));
  }

 private:
  static DetailModes modesOf(const RDDetailValueGridDefinition& grid) {
    DetailModes modes{grid.IsForEachRecord(), grid.IsForAllRecords(), uint16_t(grid.GetSummaryCount()), {}};
    // The value is the opposite of IsSummarized: for three summaries of which only the second
    // isn't summarized, the list is 0, 1, 0.
    for (size_t i = 0; i < grid.GetSummaryCount(); ++i) modes.asTheyAre.push_back(!grid.IsSummarized(i));
    return modes;
  }

  // The sort fields are compared pairwise, so the same keys in another order, or one key more,
  // count as a change. The base test is called by its full name; a plain call would come back here
  // without end.
  bool isChanged(const RDValueGridDefinitionBase& definition, const ChangedFormulas& changed) const override {
    const auto& now = static_cast<const RDDetailValueGridDefinition&>(definition);
    auto isSame = [](const auto& before, const auto& key) {
      return before->IsEqual(key.get());
    };
    for (size_t i = 0; i < sorts_.size(); ++i)
      if (!std::ranges::equal(sorts_[i], now.GetSortFields(i), isSame)) return true;
    return modes_ != modesOf(now) || DSGroupConditionsSnapshot::isChanged(now, changed);
  }
  // With details, whatever counts as a change also counts as a change of layout, sort order and
  // summaries included.
  bool isLayoutChanged(const RDValueGridDefinitionBase& now, const ChangedFormulas& changed) const override {
    return isChanged(now, changed);
  }

  // The steps depend on each other: the modes give the number of summaries, and the fields of the
  // summaries are collected for the sort fields that come after them. When storing, the count and
  // summaries_ agree because Take fills both from the same definition.
  ErrorCode transfer(FieldSink sink, const RDValueGridDefinitionBase* definition) override {
    if (auto e = transferConditions(sink)) return e;
    if (auto e = Transfer(sink, modes_, kDetailForm)) return e;
    // Makes empty places, which transferSummary fills one by one. With a count of 3, the loop
    // below reads three records.
    if (!sink.IsStoring()) summaries_.resize(modes_.summaries);
    std::vector<RDFieldDefinition*> fields;
    for (size_t i = 0; i < summaries_.size(); ++i) {
      if (auto e = transferSummary(sink, summaries_[i], i, definition)) return e;
      // A null is added too if the item has no field, so that the places in this list stay those
      // of the summaries.
      fields.push_back(summaries_[i]->GetField());
    }
    // Set before the sort fields are transferred, as this is the tag that follows the last of
    // them.
    sink.stopTag = kDetailEnd;
    for (auto& keys : sorts_)
      if (auto e = transferSummarySorts(sink, keys, fields, CountedAs::Hold)) return e;
    return sink.IsStoring() ? writeMark(*sink.Records(), kDetailEnd)
                            : readMark(*sink.Records(), kDetailEnd, QMTSLVStream::kEndOfContents);
  }

  // The summaries of such a chart or map stand in no list of the report, so each is found by its place there.
  static ErrorCode transferSummary(FieldSink& sink, std::unique_ptr<DSSummaryAssociationItem>& item, size_t i,
                                   const RDValueGridDefinitionBase* definition) {
    // Storing uses the item alone, and the definition is null then. Only the reading part below
    // may use it.
    if (sink.IsStoring()) return item->SaveForGrid(*sink.Records());
    item = std::make_unique<DSSummaryAssociationItem>();
    if (auto e = item->LoadTSLV(*sink.Records())) return e;
    // If the definition has no summary at this place, the item stays without a target and its
    // GetField gives null.
    if (auto* field = static_cast<const RDDetailValueGridDefinition*>(definition)->GetSummaryField(i))
      item->BindToGrid(*field);
    return 0;
  }

  DetailModes modes_;
  // One list for each condition that can be sorted. The number is fixed, so the record needs no
  // count of lists.
  std::array<std::vector<std::unique_ptr<RDSortField>>, RDDetailValueGridDefinition::kSortedConditions>
      sorts_;
};

// ---- Cross-tabs

struct CrossTabModes {
  GridLayout layout = GridLayout::Columns;
  bool subdivided = false;
};
constexpr Step<CrossTabModes> kCrossTabSnapshotSteps[] = {
    field<&CrossTabModes::layout>(As::Compact),
    field<&CrossTabModes::subdivided>(As::Short),
};
constexpr RecordForm<CrossTabModes> kCrossTabSnapshotForm{90, kSourceRecordVersion, 1,
                                                          kCrossTabSnapshotSteps};
constexpr uint16_t kCrossTabSnapshotEnd = 91;

class DSCrossTabValueGridSnapshot final : public GridSnapshot {
 public:
  Kind GetKind() const override { return Kind::CrossTab; }

  // Without a cross-tab object only the modes are taken. The items stay null, and both tests then
  // report a change. The early return also protects summaryOf, which dereferences the object.
  void Take(const RDValueGridDefinitionBase& definition) override {
    const auto& grid = static_cast<const RDCrossTabValueGridDefinition&>(definition);
    modes_ = modesOf(grid);
    if (!grid.GetCrossTabObject()) return;
    crossTab_ = std::make_unique<DSCrossTabAssociationItem>(grid.GetCrossTabObject());
    summary_ = std::make_unique<DSSummaryAssociationItem>(summaryOf(grid));
  }

 private:
  static CrossTabModes modesOf(const RDCrossTabValueGridDefinition& grid) {
    return {grid.GetLayoutMode(), grid.IsSubdivided()};
  }
  // The grid must have a cross-tab object. The result is null if the field at that index isn't an
  // RDSummaryFieldDefinition.
  static RDSummaryFieldDefinition* summaryOf(const RDCrossTabValueGridDefinition& grid) {
    return dynamic_cast<RDSummaryFieldDefinition*>(
        grid.GetCrossTabObject()->GetDefinition().GetSummaryField(grid.GetSummaryIndex()));
  }
  // Puts the layouts into two groups. Going from Rows to RowsByColumns gives true for both, so
  // isLayoutChanged sees no difference in it, while Columns to Rows gives false and true and does
  // count.
  static bool isByRows(GridLayout layout) {
    return layout == GridLayout::Rows || layout == GridLayout::RowsByColumns;
  }

  bool isChanged(const RDValueGridDefinitionBase& definition, const ChangedFormulas& changed) const override {
    const auto& now = static_cast<const RDCrossTabValueGridDefinition&>(definition);
    const CrossTabModes modes = modesOf(now);
    // The test for a missing cross-tab has to come before summaryOf. The exact layout is compared
    // here, so a move from Rows to RowsByColumns is a change, though not one of layout.
    if (!now.GetCrossTabObject() || modes.layout != modes_.layout || modes.subdivided != modes_.subdivided)
      return true;
    const RDSummaryFieldDefinition* summary = summaryOf(now);
    if (!summary || !summary_ || summary_->IsChanged(*summary, changed)) return true;
    return isCrossTabChanged(now, changed);
  }
  // Leaves out the subdivision and the summary, which only isChanged compares.
  bool isLayoutChanged(const RDValueGridDefinitionBase& definition,
                       const ChangedFormulas& changed) const override {
    const auto& now = static_cast<const RDCrossTabValueGridDefinition&>(definition);
    return !now.GetCrossTabObject() || isByRows(now.GetLayoutMode()) != isByRows(modes_.layout) ||
           isCrossTabChanged(now, changed);
  }
  // The cross-tab must be the same object and also be unchanged in itself. Without a remembered
  // one, the answer is true.
  bool isCrossTabChanged(const RDCrossTabValueGridDefinition& now, const ChangedFormulas& changed) const {
    return !crossTab_ || !crossTab_->RefersTo(now.GetCrossTabObject()) ||
           crossTab_->IsChanged(*now.GetCrossTabObject(), changed);
  }

  ErrorCode transfer(FieldSink sink, const RDValueGridDefinitionBase* definition) override {
    QMTSLVStream& stream = *sink.Records();
    if (auto e = Transfer(sink, modes_, kCrossTabSnapshotForm)) return e;
    if (sink.IsStoring()) {
      // The two items are written together or not at all, the summary first. If the field of the
      // summary has gone since Take, neither is written, and the closing mark follows the modes
      // directly.
      if (crossTab_ && summary_ && summary_->GetField()) {
        if (auto e = summary_->SaveTSLV(stream)) return e;
        if (auto e = crossTab_->SaveTSLV(stream)) return e;
      }
      return writeMark(stream, kCrossTabSnapshotEnd);
    }
    const auto* grid = static_cast<const RDCrossTabValueGridDefinition*>(definition);
    // Nothing in the record says whether the two items follow, so this asks the definition
    // instead. If its answer differed from what was stored, the next read would meet the wrong
    // record.
    if (grid->GetCrossTabObject() && summaryOf(*grid)) {
      summary_ = std::make_unique<DSSummaryAssociationItem>();
      if (auto e = summary_->LoadTSLV(stream)) return e;
      crossTab_ = std::make_unique<DSCrossTabAssociationItem>();
      if (auto e = crossTab_->LoadTSLV(stream)) return e;
    }
    return readMark(stream, kCrossTabSnapshotEnd, QMTSLVStream::kEndOfContents);
  }

  CrossTabModes modes_;
  std::unique_ptr<DSCrossTabAssociationItem> crossTab_;
  std::unique_ptr<DSSummaryAssociationItem> summary_;
};

// ---- OLAP grids

struct OlapModes {
  GridLayout layout = GridLayout::Rows;
  int32_t secondMode = 0;  // nothing uses it; see RDOlapValueGridDefinition::GetSecondMode
  bool subdivided = false;
  uint16_t grid = 0;  // its place in the report's list
  std::vector<int32_t> levels;
  std::vector<std::string> dimensions;
  // All members take part, so isChanged also notices a grid that has only moved to another place
  // in the report's list.
  bool operator==(const OlapModes&) const = default;
};
// The levels and dimensions form a later group of the record, each with its own count.
constexpr Step<OlapModes> kOlapSnapshotSteps[] = {
    field<&OlapModes::layout>(As::Compact),
    field<&OlapModes::secondMode>(As::Compact),
    field<&OlapModes::subdivided>(As::Short),
    field<&OlapModes::grid>(As::Word),
    valueList<&OlapModes::levels, As::DWord>(As::Word, {.group = 1}),
    valueList<&OlapModes::dimensions, As::Text>(As::Word, {.group = 1}),
};
constexpr RecordForm<OlapModes> kOlapSnapshotForm{92, kSourceRecordVersion, 4, kOlapSnapshotSteps};
constexpr uint16_t kOlapSnapshotEnd = 93;

class DSOlapValueGridSnapshot final : public GridSnapshot {
 public:
  Kind GetKind() const override { return Kind::OlapGrid; }

  void Take(const RDValueGridDefinitionBase& definition) override {
    const auto& grid = static_cast<const RDOlapValueGridDefinition&>(definition);
    modes_ = modesOf(grid);
    members_ = membersOf(grid);
  }

 private:
  // The values in the returned list must stand in the order of the members of OlapModes. A grid
  // with two conditions is subdivided, one with a single condition isn't.
  static OlapModes modesOf(const RDOlapValueGridDefinition& grid) {
    const std::vector<RDReportObject*>& grids = grid.GetReportDefinition().GetOlapGrids();
    // If the shown grid isn't in the list, the place is the size of the list: 3 for a report with
    // three grids, where the valid places are 0 to 2.
    const auto place = std::ranges::find(grids, grid.GetShownGrid()) - grids.begin();
    const auto& levels = grid.GetLevels();
    const auto& names = grid.GetDimensionNames();
    return {grid.GetLayoutMode(), grid.GetSecondMode(),           grid.GetConditionCount() > 1,
            uint16_t(place),      {levels.begin(), levels.end()}, {names.begin(), names.end()}};
  }
  // The chosen members of the other dimensions, by their unique names and as they are shown.
  static std::vector<std::string> membersOf(const RDOlapValueGridDefinition& grid) {
    // Both sets of names go into one list, so a change in either, or in their order, makes the
    // lists differ.
    std::vector<std::string> members = grid.GetMemberNames();
    for (const auto& condition : grid.GetDimensionConditions()) members.push_back(condition->GetMemberName());
    return members;
  }

  bool isChanged(const RDValueGridDefinitionBase& definition, const ChangedFormulas&) const override {
    const auto& now = static_cast<const RDOlapValueGridDefinition&>(definition);
    return modes_ != modesOf(now) || members_ != membersOf(now);
  }
  // Looks only at the first level and the first dimension; the others matter to isChanged alone.
  // Calling front needs lists that aren't empty, which Take gets from the definition and transfer
  // ensures by resizing.
  bool isLayoutChanged(const RDValueGridDefinitionBase& definition, const ChangedFormulas&) const override {
    const OlapModes now = modesOf(static_cast<const RDOlapValueGridDefinition&>(definition));
    return now.levels.front() != modes_.levels.front() || now.dimensions.front() != modes_.dimensions.front();
  }

  // The record has no members. They are those of the definition that was stored with it.
  ErrorCode transfer(FieldSink sink, const RDValueGridDefinitionBase* definition) override {
    QMTSLVStream& stream = *sink.Records();
    if (auto e = Transfer(sink, modes_, kOlapSnapshotForm)) return e;
    if (sink.IsStoring()) return writeMark(stream, kOlapSnapshotEnd);
    // Brings both lists to the length that modesOf yields, whatever the record held. Otherwise a
    // shorter list would differ from the live one by its length alone, and an empty one would make
    // front invalid.
    modes_.levels.resize(std::tuple_size_v<RDOlapValueGridDefinition::Levels>);
    modes_.dimensions.resize(modes_.levels.size());
    // Taken at the time of reading, so isChanged reports the changes of members that come after
    // it.
    members_ = membersOf(static_cast<const RDOlapValueGridDefinition&>(*definition));
    return readMark(stream, kOlapSnapshotEnd, QMTSLVStream::kEndOfContents);
  }

  OlapModes modes_;
  std::vector<std::string> members_;
};

// A value that matches none of the cases falls out of the switch and gives an error, and made is
// left as it was.
ErrorCode makeOfKind(DSValueGridSnapshot::Kind kind, std::unique_ptr<DSValueGridSnapshot>& made) {
  using enum DSValueGridSnapshot::Kind;
  switch (kind) {
    case GroupConditions: made = std::make_unique<DSGroupConditionsSnapshot>(); return 0;
    case Group: made = std::make_unique<DSGroupValueGridSnapshot>(); return 0;
    case Detail: made = std::make_unique<DSDetailValueGridSnapshot>(); return 0;
    case CrossTab: made = std::make_unique<DSCrossTabValueGridSnapshot>(); return 0;
    case OlapGrid: made = std::make_unique<DSOlapValueGridSnapshot>(); return 0;
  }
  return QMSetError(error::notSupported);
}

// The entries follow the order of ValueGridKind. The assertion checks only their number, so
// reordering that enumeration means reordering this table too. GroupConditions isn't among the
// results; Load has its own rule for it.
DSValueGridSnapshot::Kind kindFor(ValueGridKind grid) {
  using enum DSValueGridSnapshot::Kind;
  static constexpr DSValueGridSnapshot::Kind kKinds[] = {Detail, Group, CrossTab, OlapGrid};
  static_assert(std::size(kKinds) == enumSize<ValueGridKind>());
  return kKinds[size_t(grid)];
}

}  // namespace

ErrorCode DSValueGridSnapshot::Create(RDReportObject& object, std::unique_ptr<DSValueGridSnapshot>& snapshot,
                                      bool& stringConditions) {
  // Both results are reset first, so that the caller finds no older snapshot after an early return
  // or an error. An object without a definition isn't an error: the result is 0 with a null
  // snapshot.
  snapshot = nullptr;
  stringConditions = false;
  const RDValueGridDefinitionBase* definition = gridOf(object);
  if (!definition) return 0;
  return guarded([&]() -> ErrorCode {
    std::unique_ptr<DSValueGridSnapshot> made;
    if (auto e = makeOfKind(kindFor(definition->GetKind()), made)) return e;
    auto& grid = static_cast<GridSnapshot&>(*made);
    grid.Take(*definition);
    stringConditions = grid.HasStringConditions();
    // Handed over only when Take is done, so the caller doesn't get a half-filled snapshot.
    snapshot = std::move(made);
    return 0;
  });
}

// What was stored for another kind of definition says nothing about this one.
ErrorCode DSValueGridSnapshot::Load(QMTSLVStream& stream, RDReportObject& object, Kind kind,
                                    std::unique_ptr<DSValueGridSnapshot>& snapshot) {
  snapshot = nullptr;
  const RDValueGridDefinitionBase* definition = gridOf(object);
  if (!definition) return QMSetError(error::notSupported);
  const Kind current = kindFor(definition->GetKind());
  // The kinds must match, with one exception: stored conditions alone are accepted for a group
  // grid, which reads them the same way. The reverse isn't accepted. This test is also what makes
  // the casts in the reading code valid.
  if (kind != current && !(kind == Kind::GroupConditions && current == Kind::Group))
    return QMSetError(error::notSupported);
  std::unique_ptr<DSValueGridSnapshot> made;
  if (auto e = makeOfKind(kind, made)) return e;
  // The snapshot is handed over only after everything to the closing mark was read; on an error it
  // stays null and what was read is dropped.
  if (auto e = static_cast<GridSnapshot&>(*made).Load(stream, *definition)) return e;
  snapshot = std::move(made);
  return 0;
}

}  // namespace vr
