/*
 * Shows values of an OLAP grid in the report: up to two of its dimensions, each at one level, with
 * conditions that pick members of the others. The grid is watched as a dependent, not owned, and
 * noteGrid keeps a copy of its dimensions and its alias setting. When the grid's slices or sides
 * change, that copy tells whether the conditions must be rebuilt, renamed or left alone.
 * memberNames_ runs parallel to conditions_, and dimensionNames_ to levels_. Loading passes
 * through Stored and takeStored, after which ResolveAfterLoad finds the grid by its number.
 */
#include "charts/data/olap_value_grid.h"

#include "charts/data/grid_records.h"
#include "olap/grid/olap_grid_object.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

constexpr uint16_t kOlapGridEnd = 293;

}  // namespace

// The definition as it is stored. An archive always has all of it.
struct RDOlapValueGridDefinition::Stored {
  uint8_t number = 0;
  GridLayout layout = GridLayout::Rows;
  int32_t secondMode = 0;
  bool subdivided = false;
  std::vector<std::string> memberNames;
  uint16_t conditions = 0;  // In an archive they stand here.
  // Stays true unless a stored value says otherwise, so that ResolveAfterLoad looks for a grid.
  bool bound = true;
  std::vector<int32_t> levels;
  std::vector<std::string> dimensions;
};

namespace {

using StoredOlapGrid = RDOlapValueGridDefinition::Stored;
constexpr Step<StoredOlapGrid> kOlapGridSteps[] = {
    field<&StoredOlapGrid::number>(As::Byte),
    field<&StoredOlapGrid::layout>(As::Compact),
    field<&StoredOlapGrid::secondMode>(As::Compact),
    field<&StoredOlapGrid::subdivided>(As::Short),
    valueList<&StoredOlapGrid::memberNames, As::Text>(As::Word),
    field<&StoredOlapGrid::conditions>(As::Word),
    field<&StoredOlapGrid::bound>(As::Short, {.group = 1}),
    valueList<&StoredOlapGrid::levels, As::DWord>(As::Word, {.group = 2}),
    valueList<&StoredOlapGrid::dimensions, As::Text>(As::Word, {.group = 2}),
};
// Counts the steps from number up to and including conditions, so a step put in among them must
// raise it.
constexpr size_t kStepsBeforeConditions = 6;  // An archive has the conditions right behind their count.
constexpr RecordForm<StoredOlapGrid> kOlapGridForm{292, kRecordVersion, 4, kOlapGridSteps};

}  // namespace

ErrorCode createOlapValueGrid(RDReportDefinition& report, std::unique_ptr<RDValueGridDefinitionBase>& grid) {
  grid = std::make_unique<RDOlapValueGridDefinition>(report);
  return 0;
}

RDOlapValueGridDefinition::RDOlapValueGridDefinition(RDReportDefinition& report)
    : RDValueGridDefinitionBase(report) {}

RDOlapValueGridDefinition::RDOlapValueGridDefinition(RDReportDefinition& report, RDOlapGridObject& grid,
                                                     GridLayout layout, bool subdivided, Levels levels)
    : RDValueGridDefinitionBase(report), layout_(layout), subdivided_(subdivided), levels_(levels) {
  SetOlapGridObject(&grid);
}

RDOlapValueGridDefinition::~RDOlapValueGridDefinition() {
  SetOlapGridObject(nullptr);
}

void RDOlapValueGridDefinition::SetOlapGridObject(RDOlapGridObject* grid) {
  if (grid_) grid_->RemoveDependent(this);
  grid_ = grid;
  if (grid_) grid_->AddDependent(this);
}

const RDReportObject* RDOlapValueGridDefinition::GetShownGrid() const {
  return grid_;
}

void RDOlapValueGridDefinition::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  if (grid_) grid_->GetUsedFields(fields, walk);
}

// ---- What it shows

std::optional<RDOlapValueGridDefinition::ShownDimension> RDOlapValueGridDefinition::GetShownDimension(
    size_t which) const {
  if (!grid_ || which > 1) return {};
  // A layout of one side takes its second dimension from the same axis, at place 1, and only if
  // subdivided; a layout of both sides takes place 0 of the other axis. So Rows gives rows 0 and
  // perhaps rows 1, while RowsByColumns gives rows 0 and columns 0.
  const bool byRows = layout_ == GridLayout::Rows || layout_ == GridLayout::RowsByColumns;
  const bool oneSide = layout_ == GridLayout::Rows || layout_ == GridLayout::Columns;
  const Axis first = byRows ? Axis::Rows : Axis::Columns;
  if (which && oneSide && !subdivided_) return {};
  ShownDimension shown{which && !oneSide ? other(first) : first, which && oneSide ? 1u : 0u, nullptr, 0};
  const RDOlapGridDefinition& definition = grid_->GetDefinition();
  shown.selection = definition.GetDimension(shown.axis, shown.place);
  if (!shown.selection) return {};
  const auto last = int32_t(definition.GetDimensionSize(shown.axis, shown.place)) - 1;
  // levels_ counts from the dimension's first level and is held to its range: with first level 4
  // and three levels, a value of 5 gives level 6. The max is for a dimension of size 0, as
  // std::clamp must not get an upper bound below the lower one.
  shown.level = definition.GetDimensionFirst(shown.axis, shown.place) +
                size_t(std::clamp(levels_[which], 0, std::max(last, 0)));
  return shown;
}

size_t RDOlapValueGridDefinition::GetLevelsBelow(size_t which) const {
  const std::optional<ShownDimension> shown = GetShownDimension(which);
  if (!shown) return 0;
  const RDOlapGridDefinition& definition = grid_->GetDefinition();
  // With first level 4, three levels and level 5 shown, 4 + 3 - 5 - 1 leaves one below.
  return definition.GetDimensionFirst(shown->axis, shown->place) +
         definition.GetDimensionSize(shown->axis, shown->place) - shown->level - 1;
}

ErrorCode RDOlapValueGridDefinition::ChooseLevels() {
  // Reset first, because GetShownDimension and GetLevelsBelow read levels_. Seen from the first
  // level, none below means that there is nothing to choose.
  levels_ = {};
  for (size_t i = 0; i < levels_.size(); ++i) {
    const std::optional<ShownDimension> shown = GetShownDimension(i);
    if (!shown || GetLevelsBelow(i) == 0) continue;
    RDOlapDimensionSelection& selection = *shown->selection;
    ComPtr<IOlapDimension> dimension;
    if (auto e = grid_->GetDefinition().GetCubeInfo()->FindDimension(selection.dimension, dimension))
      return e;
    int16_t generation = 0;
    if (auto e = selection.FindDividedGeneration(*dimension, generation)) return e;
    // levels_ counts from the first generation of the selection: generation 3 with first
    // generation 2 gives 1.
    levels_[i] = generation - selection.firstGeneration;
  }
  return 0;
}

// ---- The other dimensions

ErrorCode RDOlapValueGridDefinition::BuildDimensionConditions(
    const RDOlapGridQualifyDimConditionList& chosen) {
  // The list passed in must not be conditions_ itself, which is emptied before that list is read.
  conditions_.clear();
  memberNames_.clear();
  if (!grid_) return 0;
  // BuildMemberSet is given the noted dimensions and the names of the shown ones, so both are
  // brought up to date before it.
  noteGrid();
  nameDimensions();
  if (auto e = BuildMemberSet(report_.GetFieldManager(), *grid_->GetDefinition().GetCubeInfo(),
                              notedDimensions_, chosen, dimensionNames_, conditions_))
    return e;
  nameMembers();
  return 0;
}

void RDOlapValueGridDefinition::SetDimensionConditions(RDOlapGridQualifyDimConditionList conditions,
                                                       std::vector<std::string> names) {
  conditions_ = std::move(conditions);
  memberNames_ = std::move(names);
  memberNames_.resize(conditions_.size());
  if (!grid_) return;
  noteGrid();
  nameDimensions();
}

// A member that the cube does not know now has no name, and no values.
void RDOlapValueGridDefinition::nameMembers() {
  // Blank first, since followNames leaves a name as it is when the lookup fails.
  memberNames_.assign(conditions_.size(), {});
  followNames();
}

// The cube may call members otherwise now. A chart of an older report can have a name alone, which stays.
void RDOlapValueGridDefinition::followNames() {
  for (size_t i = 0; i < conditions_.size(); ++i) {
    RDOlapDimensionFieldDefinition* dimension = conditions_[i]->GetDimensionField();
    std::string name;
    if (dimension && !dimension->GetMemberDisplayName(conditions_[i]->GetMemberName(), notedAliases_, name))
      memberNames_[i] = std::move(name);
  }
}

void RDOlapValueGridDefinition::noteGrid() {
  const RDOlapGridDefinition& definition = grid_->GetDefinition();
  notedAliases_ = definition.GetUseAliases();
  for (Axis axis : kAxes) {
    notedDimensions_[axis].clear();
    for (size_t i = 0; i < definition.GetDimensionCount(axis); ++i)
      notedDimensions_[axis].push_back(CopySelection(*definition.GetDimension(axis, i)));
  }
}

bool RDOlapValueGridDefinition::isGridAsNoted() const {
  const RDOlapGridDefinition& definition = grid_->GetDefinition();
  for (Axis axis : kAxes) {
    const RDOlapSelectionList& noted = notedDimensions_[axis];
    // Equal counts make each place valid in both lists. As the comparison goes by place, a
    // dimension that has just moved counts as a change too.
    if (noted.size() != definition.GetDimensionCount(axis)) return false;
    for (size_t i = 0; i < noted.size(); ++i) {
      const RDOlapDimensionSelection& now = *definition.GetDimension(axis, i);
      if (noted[i]->dimension != now.dimension || !noted[i]->Equals(now)) return false;
    }
  }
  return true;
}

// Other slices change no condition, and are no reason to ask the cube. A chosen member stays while the grid
// has the same members of its dimension.
void RDOlapValueGridDefinition::followGrid() {
  if (!isGridAsNoted()) {
    // The old notes are taken out before noteGrid overwrites them, and below the conditions before
    // BuildDimensionConditions clears them.
    const PerAxis<RDOlapSelectionList> before = std::exchange(notedDimensions_, {});
    noteGrid();
    RDOlapGridQualifyDimConditionList chosen = std::move(conditions_);
    std::erase_if(chosen, [&](const auto& condition) {
      // Looked up by name and not by place, so a condition can outlive a move of its dimension,
      // but not a changed selection.
      const std::string dimension = condition->GetDimensionName();
      const RDOlapDimensionSelection *then = FindDimension(before, dimension),
                                     *now = FindDimension(notedDimensions_, dimension);
      return !then || !now || !then->Equals(*now);
    });
    static_cast<void>(BuildDimensionConditions(chosen));  // A chart without members is empty.
  } else if (notedAliases_ != grid_->GetDefinition().GetUseAliases()) {
    noteGrid();
    nameMembers();
  }
  nameDimensions();
}

// A level that the grid no longer has becomes the last one.
void RDOlapValueGridDefinition::nameDimensions() {
  // GetShownDimension holds the level to its range, and taking off the first level writes that
  // back: a value of 4 with first level 2 and three levels shows level 4, so 2 is kept. Where no
  // dimension is shown, the name is emptied and the level stays.
  for (size_t i = 0; i < levels_.size(); ++i) {
    const std::optional<ShownDimension> shown = GetShownDimension(i);
    dimensionNames_[i] = shown ? shown->selection->dimension : std::string();
    if (shown)
      levels_[i] =
          int32_t(shown->level - grid_->GetDefinition().GetDimensionFirst(shown->axis, shown->place));
  }
}

void RDOlapValueGridDefinition::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (source != grid_) return;
  // Signing off here keeps grid_ from pointing at an object that is gone. The conditions and names
  // stay.
  if (hint == HintDeleted) SetOlapGridObject(nullptr);
  if (hint == HintSlicesChanged || hint == HintSidesSwapped) followGrid();
  if (hint == HintMembersRead) followNames();
}

// ---- Stored forms

// If the grid is not there under its number, the last one serves, but not for one that goes later.
ErrorCode RDOlapValueGridDefinition::ResolveAfterLoad() {
  if (!std::exchange(bound_, false) || grid_) return 0;
  const std::vector<RDReportObject*>& grids = report_.GetOlapGrids();
  if (grids.empty()) return QMSetError(error::notSupported);
  auto* found = dynamic_cast<RDOlapGridObject*>(grids.back());
  for (RDReportObject* object : grids)
    if (auto* grid = dynamic_cast<RDOlapGridObject*>(object); grid && grid->GetGridNumber() == gridNumber_)
      found = grid;
  if (!found) return QMSetError(error::notSupported);
  SetOlapGridObject(found);
  // Without these notes the first change of slices would find the grid different and rebuild the
  // stored conditions.
  noteGrid();
  return 0;
}

RDOlapValueGridDefinition::Stored RDOlapValueGridDefinition::toStored() const {
  // Without a grid the number is 0 and bound is false, so loading does not fail for want of one.
  return {grid_ ? grid_->GetGridNumber() : uint8_t(0),
          layout_,
          secondMode_,
          subdivided_,
          memberNames_,
          uint16_t(conditions_.size()),
          grid_ != nullptr,
          {levels_.begin(), levels_.end()},
          {dimensionNames_.begin(), dimensionNames_.end()}};
}

void RDOlapValueGridDefinition::takeStored(Stored stored) {
  gridNumber_ = stored.number;
  layout_ = stored.layout;
  secondMode_ = stored.secondMode;
  subdivided_ = stored.subdivided;
  bound_ = stored.bound;
  memberNames_ = std::move(stored.memberNames);
  // conditions_ must be filled before this call, as it sets how many names are kept.
  memberNames_.resize(conditions_.size());
  // Lists of another length are brought to the size of the members, so the copies neither run past
  // them nor leave old values behind.
  stored.levels.resize(levels_.size());
  stored.dimensions.resize(dimensionNames_.size());
  std::ranges::copy(stored.levels, levels_.begin());
  std::ranges::copy(stored.dimensions, dimensionNames_.begin());
}

ErrorCode RDOlapValueGridDefinition::SaveTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, true);
  Stored stored = toStored();
  if (auto e = Transfer(sink, stored, kOlapGridForm)) return e;
  // Each condition follows as a record of its own; the count in the first record tells
  // LoadTSLVBody how many to read.
  for (const auto& condition : conditions_)
    if (auto e = condition->SaveTSLV(stream)) return e;
  return writeEmptyRecord(stream, kOlapGridEnd, 4);
}

ErrorCode RDOlapValueGridDefinition::LoadTSLVBody(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  Stored stored;
  // The record has already been begun by the caller, so its fields are read here without
  // kOlapGridForm.
  if (auto e = TransferFields(sink, stored, kOlapGridSteps)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  for (uint16_t i = 0; i < stored.conditions; ++i)
    if (auto e = RDOlapGridQualifyDimCondition::Create(stream, conditions_.emplace_back())) return e;
  takeStored(std::move(stored));
  return readEndMark(stream, kOlapGridEnd);
}

ErrorCode RDOlapValueGridDefinition::StoreToArchive(QMArchive& archive) {
  FieldSink sink(archive);
  Stored stored = toStored();
  const std::span steps(kOlapGridSteps);
  if (auto e = TransferFields<StoredOlapGrid>(sink, stored, steps.first<kStepsBeforeConditions>())) return e;
  for (const auto& condition : conditions_)
    if (auto e = condition->StoreToArchive(archive)) return e;
  return TransferFields<StoredOlapGrid>(sink, stored, steps.subspan<kStepsBeforeConditions>());
}

ErrorCode RDOlapValueGridDefinition::LoadFromArchive(QMArchive& archive) {
  FieldSink sink(archive);
  Stored stored;
  const std::span steps(kOlapGridSteps);
  if (auto e = TransferFields<StoredOlapGrid>(sink, stored, steps.first<kStepsBeforeConditions>())) return e;
  conditions_.clear();
  for (uint16_t i = 0; i < stored.conditions; ++i) {
    auto condition = std::make_unique<RDOlapGridQualifyDimCondition>();
    if (auto e = condition->LoadFromArchive(archive, report_.GetFieldManager())) return e;
    conditions_.push_back(std::move(condition));
  }
  if (auto e = TransferFields<StoredOlapGrid>(sink, stored, steps.subspan<kStepsBeforeConditions>()))
    return e;
  takeStored(std::move(stored));
  // This searches the report's OLAP grids at once, so they must be there first. A bound definition
  // answers error::notSupported if there are none.
  return ResolveAfterLoad();
}

}  // namespace vr
