#include "olap/grid/olap_grid_definition.h"

#include "engine/grids/group_names.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_cell.h"
#include "olap/grid/olap_grid_object.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"

namespace vr {
namespace {

bool showSameValues(const RDOlapGridQualifyDimConditionList& some,
                    const RDOlapGridQualifyDimConditionList& others) {
  return SameSlices(some, others) && std::ranges::all_of(some, [&](const auto& slice) {
           return slice->GetFields() == FindSlice(others, slice->GetDimensionName())->GetFields();
         });
}

}  // namespace

void RDOlapGridStyle::ApplyOptions(const OLAPGridOptions& chosen) {
  options = chosen.style;
  options.lines.withoutGrandTotal = true;
  showGrid = options.showGridLines;
}

RDOlapGridDefinition::RDOlapGridDefinition(RDOlapGridObject& grid, std::unique_ptr<RDOlapGridStyle> style)
    : RDGridObjectDefinition(grid), style_(style ? std::move(style) : std::make_unique<RDOlapGridStyle>()) {}
RDOlapGridDefinition::~RDOlapGridDefinition() = default;

std::unique_ptr<RDGridCell> RDOlapGridDefinition::CreateCell() {
  return std::make_unique<RDOlapGridCell>(this);
}

std::unique_ptr<RDGridGroup> RDOlapGridDefinition::CreateGroup(Axis axis) {
  return std::make_unique<RDOlapGridGroup>(axis, this);
}

ErrorCode RDOlapGridDefinition::Pivot() {
  style_->Transpose();
  return RDGridObjectDefinition::Pivot();
}

RDFieldManager* RDOlapGridDefinition::fields() const {
  const RDReportDefinition* report = GetGridObject().GetReportDefinition();
  return report ? &report->GetFieldManager() : nullptr;
}

ErrorCode RDOlapGridDefinition::findGeneration(RDOlapDimensionFieldDefinition& dimension, int16_t generation,
                                               RDOlapGenerationFieldDefinition*& field) const {
  RDFieldDefinition* found = nullptr;
  if (auto e = fields()->GetGenerationField(dimension, uint16_t(generation), found)) return e;
  field = static_cast<RDOlapGenerationFieldDefinition*>(found);
  return 0;
}

// ---- Dimensions

size_t RDOlapGridDefinition::GetDimensionOf(Axis axis, size_t place) const {
  size_t changes = 0;
  for (size_t i = 1; i <= place && i < GetCount(axis); ++i)
    changes += GetAt(axis, i)->GetSelection() != GetAt(axis, i - 1)->GetSelection();
  return changes;
}

size_t RDOlapGridDefinition::GetDimensionCount(Axis axis) const {
  return GetCount(axis) ? GetDimensionOf(axis, GetCount(axis) - 1) + 1 : 0;
}

size_t RDOlapGridDefinition::GetDimensionFirst(Axis axis, size_t dimension) const {
  size_t place = 0;
  for (; dimension > 0 && place < GetCount(axis); --dimension) place += runFrom(axis, place);
  return place;
}

size_t RDOlapGridDefinition::GetDimensionSize(Axis axis, size_t dimension) const {
  return runFrom(axis, GetDimensionFirst(axis, dimension));
}

// How many groups share the selection of the one that stands there.
size_t RDOlapGridDefinition::runFrom(Axis axis, size_t first) const {
  size_t end = first;
  while (end < GetCount(axis) && GetAt(axis, end)->GetSelection() == GetAt(axis, first)->GetSelection())
    ++end;
  return end - first;
}

RDOlapDimensionSelection* RDOlapGridDefinition::GetDimension(Axis axis, size_t dimension) const {
  const RDOlapGridGroup* first = GetAt(axis, GetDimensionFirst(axis, dimension));
  return first ? first->GetSelection() : nullptr;
}

// ---- What is shown

// A row or column that there shall be.
struct RDOlapGridDefinition::WantedGroup {
  Ref<RDOlapDimensionSelection> selection;
  FieldReferenceTo<RDOlapGenerationFieldDefinition> generation;
};

// The grid has selections of its own: whoever chose them may go on to edit his.
ErrorCode RDOlapGridDefinition::planGroups(const RDOlapSelectionList& selections,
                                           std::vector<WantedGroup>& wanted) const {
  for (const Ref<RDOlapDimensionSelection>& chosen : selections) {
    const Ref<RDOlapDimensionSelection> own = CopySelection(*chosen);
    RDOlapDimensionFieldDefinition* dimension = nullptr;
    if (auto e = findDimensionField(*fields(), *cube_, own->dimension, dimension)) return e;
    // A cube's field goes when nobody holds it.
    const FieldReference untilShown(nullptr, dimension, CountedAs::Hold);
    if (auto e = own->UpdateGenerations(*dimension)) return e;
    for (size_t i = 0; i < own->GetGenerationCount(); ++i) {
      if (wanted.size() == kMostGroups) return QMSetError(error::notSupported);
      RDOlapGenerationFieldDefinition* generation = nullptr;
      if (auto e = findGeneration(*dimension, int16_t(own->firstGeneration + i), generation)) return e;
      WantedGroup& group = wanted.emplace_back();
      group.selection = own;
      group.generation.Set(generation);
    }
  }
  return wanted.empty() ? QMSetError(error::notSupported) : 0;
}

// Groups that are no longer wanted move behind the others.
ErrorCode RDOlapGridDefinition::arrangeGroups(Axis axis, const std::vector<WantedGroup>& wanted) {
  for (size_t place = 0; place < wanted.size(); ++place) {
    RDOlapGenerationFieldDefinition* generation = wanted[place].generation.get();
    size_t present = place;
    while (present < GetCount(axis) && GetAt(axis, present)->GetCondition().GetField() != generation)
      ++present;
    if (present < GetCount(axis)) {
      Swap(axis, place, present);
      GetAt(axis, place)->GetCondition().SetSelection(wanted[place].selection);
    } else {
      auto group = std::make_unique<RDOlapGridGroup>(axis, this);
      group->takesPartInCells = false;  // SettleCells decides that when all groups are there.
      group->GetCondition().SetField(generation);
      group->GetCondition().SetSelection(wanted[place].selection);
      if (auto e = Insert(axis, place, std::move(group))) return e;
    }
  }
  return 0;
}

ErrorCode RDOlapGridDefinition::SetRowsAndColumns(const PerAxis<RDOlapSelectionList>& selections,
                                                  const RDOlapGridQualifyDimConditionList& slices) {
  if (!fields() || !cube_ || slices.size() > UINT16_MAX) return QMSetError(error::notSupported);
  PerAxis<std::vector<WantedGroup>> wanted;
  for (Axis axis : kAxes)
    if (auto e = planGroups(selections[axis], wanted[axis])) return e;
  const bool hasValues = GetCount(Axis::Rows) > 0;
  if (hasValues && !(showsSelections(selections) && showSameValues(slices_, slices)))
    GetGridObject().NotifyDependents(HintValuesOutdated);

  for (Axis axis : kAxes)
    if (auto e = arrangeGroups(axis, wanted[axis])) return e;
  const auto isInLastDimension = [&](const RDGridGroup& group) {
    return static_cast<const RDOlapGridGroup&>(group).GetSelection() ==
           wanted[group.GetAxis()].back().selection.get();
  };
  if (auto e = SettleCells(isInLastDimension)) return e;
  for (Axis axis : kAxes)
    while (GetCount(axis) > wanted[axis].size()) Delete(axis, GetCount(axis) - 1);
  takeSlices(slices);
  if (auto e = ensureCellObjects()) return e;
  GetGridObject().Layout();
  GetGridObject().UnifyCellSizes();
  return 0;
}

bool RDOlapGridDefinition::showsSelections(const PerAxis<RDOlapSelectionList>& selections) const {
  for (Axis axis : kAxes) {
    if (selections[axis].size() != GetDimensionCount(axis)) return false;
    for (size_t i = 0; i < selections[axis].size(); ++i)
      if (!selections[axis][i]->Equals(*GetDimension(axis, i))) return false;
  }
  return true;
}

void RDOlapGridDefinition::GetRowsAndColumns(PerAxis<RDOlapSelectionList>& selections,
                                             RDOlapGridQualifyDimConditionList& slices) const {
  for (Axis axis : kAxes) {
    selections[axis].clear();
    for (size_t i = 0; i < GetDimensionCount(axis); ++i)
      selections[axis].push_back(CopySelection(*GetDimension(axis, i)));
  }
  slices = CopySlices(slices_);
}

ErrorCode RDOlapGridDefinition::ensureCellObjects() {
  const RDGridCell* first = GetCellAt(0);
  if (!first) return QMSetError(error::notSupported);
  if (first->GetObjectCount()) return 0;
  RDFieldDefinition* measure = nullptr;
  if (auto e = fields()->GetGridSummaryField(measure)) return e;
  const FieldReference untilShown(nullptr, measure, CountedAs::Hold);
  return AddSummary(*measure);
}

bool RDOlapGridDefinition::NeedsSameValues(const RDOlapGridDefinition& other) const {
  PerAxis<RDOlapSelectionList> selections;
  RDOlapGridQualifyDimConditionList slices;
  other.GetRowsAndColumns(selections, slices);
  return cube_ == other.cube_ && useAliases_ == other.useAliases_ && showsSelections(selections) &&
         showSameValues(slices_, slices);
}

// ---- Slices

ErrorCode RDOlapGridDefinition::SetSliceConditions(const RDOlapGridQualifyDimConditionList& slices) {
  if (slices.size() > UINT16_MAX) return QMSetError(error::notSupported);
  if (!showSameValues(slices_, slices)) GetGridObject().NotifyDependents(HintValuesOutdated);
  takeSlices(slices);
  return 0;
}

void RDOlapGridDefinition::takeSlices(const RDOlapGridQualifyDimConditionList& slices) {
  slices_ = CopySlices(slices);
  SortByName(slices_);
  GetGridObject().NotifyDependents(HintSlicesChanged);
}

bool RDOlapGridDefinition::HasFieldDrivenSlices() const {
  return std::ranges::any_of(slices_, [](const auto& slice) { return slice->IsFieldDriven(); });
}

// ---- The cube

void RDOlapGridDefinition::BindCube(const RDOlapCubeInfo& described) {
  cube_ = Ref(&GetGridObject().GetReportDefinition()->GetCubeManager().AddCube(described));
}

ErrorCode RDOlapGridDefinition::ChangeCube(const RDOlapCubeInfo& described) {
  if (!fields()) return QMSetError(error::notSupported);
  const Ref<RDOlapCubeInfo> before = cube_;
  BindCube(described);
  if (cube_ != before)
    if (auto e = moveToCube()) {
      cube_ = before;
      return e;
    }
  std::vector<RDFieldDefinition*> present;
  bool missing = false, dropped = false;
  if (auto e = fields()->BuildDimensionFields(*cube_, present)) return e;
  if (auto e = ReconcileDimensions(present, missing, dropped)) return e;
  return warnOfLostDimensions(missing, dropped);
}

// Nothing changes before all fields of the other cube are there.
ErrorCode RDOlapGridDefinition::moveToCube() {
  std::vector<FieldReferenceTo<RDOlapGenerationFieldDefinition>> generations;
  std::vector<FieldReferenceTo<RDOlapDimensionFieldDefinition>> sliced;
  RDOlapDimensionFieldDefinition* dimension = nullptr;
  for (Axis axis : kAxes)
    for (size_t i = 0; i < GetCount(axis); ++i) {
      const RDOlapGridGroupCondition& condition = GetAt(axis, i)->GetCondition();
      RDOlapGenerationFieldDefinition* generation = nullptr;
      if (auto e = findDimensionField(*fields(), *cube_, condition.GetSelection()->dimension, dimension))
        return e;
      if (auto e = findGeneration(*dimension, condition.GetField()->GetGeneration(), generation)) return e;
      generations.emplace_back(nullptr, generation);
    }
  for (const auto& slice : slices_) {
    if (auto e = findDimensionField(*fields(), *cube_, slice->GetDimensionName(), dimension)) return e;
    sliced.emplace_back(nullptr, dimension);
  }
  auto generation = generations.begin();
  for (Axis axis : kAxes)
    for (size_t i = 0; i < GetCount(axis); ++i) GetAt(axis, i)->ShowGeneration(*generation++->get());
  for (size_t i = 0; i < slices_.size(); ++i) slices_[i]->SetDimensionField(sliced[i].get());
  GetGridObject().NotifyDependents(HintValuesOutdated);
  return 0;
}

ErrorCode RDOlapGridDefinition::ReconcileDimensions(const std::vector<RDFieldDefinition*>& present,
                                                    bool& missing, bool& dropped) {
  missing = dropped = false;
  const auto isPresent = [&](const RDFieldDefinition* dimension) {
    return std::ranges::find(present, dimension) != present.end();
  };
  if (auto e = sliceNewDimensions(present)) return e;
  for (Axis axis : kAxes)
    for (size_t first = 0; first < GetCount(axis); first += runFrom(axis, first)) {
      if (!isPresent(GetAt(axis, first)->GetDimensionField()))
        missing = true;
      else if (auto e = refreshGenerations(axis, first))
        return e;
    }
  if (auto e = dropLostGenerations()) return e;
  dropped = std::erase_if(slices_, [&](const auto& slice) { return !isPresent(slice->GetDimensionField()); });
  if (dropped) {
    GetGridObject().NotifyDependents(HintValuesOutdated);
    GetGridObject().NotifyDependents(HintSlicesChanged);
  }
  return 0;
}

// Dimensions that the cube has got since are shown by their default members.
ErrorCode RDOlapGridDefinition::sliceNewDimensions(const std::vector<RDFieldDefinition*>& present) {
  RDOlapGridQualifyDimConditionList added;
  for (RDFieldDefinition* field : present) {
    auto& dimension = static_cast<RDOlapDimensionFieldDefinition&>(*field);
    bool isShown = FindSlice(slices_, dimension.GetDimensionName());
    for (Axis axis : kAxes)
      for (size_t i = 0; i < GetCount(axis); ++i)
        isShown |= GetAt(axis, i)->GetSelection()->dimension == dimension.GetDimensionName();
    if (isShown) continue;
    if (auto e = RDOlapGridQualifyDimCondition::CreateForDimensionField(dimension, added.emplace_back()))
      return e;
  }
  if (added.empty()) return 0;
  std::ranges::move(added, std::back_inserter(slices_));
  SortByName(slices_);
  GetGridObject().NotifyDependents(HintValuesOutdated);
  GetGridObject().NotifyDependents(HintSlicesChanged);
  return 0;
}

// The same members may lie in other generations now. The dimension keeps its count of rows or columns, unless
// the cube has fewer generations.
ErrorCode RDOlapGridDefinition::refreshGenerations(Axis axis, size_t first) {
  const size_t count = runFrom(axis, first);
  RDOlapDimensionFieldDefinition& dimension = *GetAt(axis, first)->GetDimensionField();
  RDOlapDimensionSelection& selection = *GetAt(axis, first)->GetSelection();
  const Ref<RDOlapDimensionSelection> asked = CopySelection(selection);
  asked->ForgetGenerations();
  if (auto e = asked->UpdateGenerations(dimension)) return e;
  RDOlapDimensionSelection all(selection.dimension);
  if (auto e = all.UpdateGenerations(dimension)) return e;
  const size_t kept = std::min(count, size_t(all.lastGeneration - asked->firstGeneration + 1));
  if (asked->firstGeneration == selection.firstGeneration && kept == count) return 0;
  for (size_t i = 0; i < kept; ++i) {
    RDOlapGenerationFieldDefinition* generation = nullptr;
    if (auto e = findGeneration(dimension, int16_t(asked->firstGeneration + i), generation)) return e;
    GetAt(axis, first + i)->ShowGeneration(*generation);
  }
  selection.firstGeneration = asked->firstGeneration;
  selection.lastGeneration = int16_t(asked->firstGeneration + kept - 1);
  return 0;
}

ErrorCode RDOlapGridDefinition::dropLostGenerations() {
  const bool hasLost = std::ranges::any_of(kAxes, [this](Axis axis) {
    for (size_t first = 0; first < GetCount(axis); first += runFrom(axis, first))
      if (GetAt(axis, first)->GetSelection()->GetGenerationCount() < runFrom(axis, first)) return true;
    return false;
  });
  if (!hasLost) return 0;
  PerAxis<RDOlapSelectionList> selections;
  RDOlapGridQualifyDimConditionList slices;
  GetRowsAndColumns(selections, slices);
  return SetRowsAndColumns(selections, slices);
}

// ---- Looks

void RDOlapGridDefinition::SetUseAliases(bool use) {
  if (use == useAliases_) return;
  useAliases_ = use;
  GetGridObject().NotifyDependents(HintSlicesChanged);
  GetGridObject().NotifyDependents(HintValuesOutdated);
}

void RDOlapGridDefinition::GetOptions(OLAPGridOptions& options) const {
  options.style = GetStyle().options;
  options.showCellMargins = GetGridObject().HasCellMargins();
  options.useAliases = useAliases_;
  for (Axis axis : kAxes)
    for (size_t i = 0; i < GetCount(axis); ++i) {
      const RDOlapGridGroup& group = *GetAt(axis, i);
      options.SetColour(axis, i, group.colour);
      options.SetAlias(axis, i, group.GetAlias());
    }
}

void RDOlapGridDefinition::SetOptions(const OLAPGridOptions& options) {
  std::vector<std::pair<RDGridGroup*, std::string>> aliases;
  for (Axis axis : kAxes)
    for (size_t i = 0; i < GetCount(axis); ++i) {
      GetAt(axis, i)->colour = options.GetColour(axis, i);
      if (i < options.aliases[axis].size()) aliases.push_back({GetAt(axis, i), options.GetAlias(axis, i)});
    }
  SetAliases(*this, aliases);
  SetUseAliases(options.useAliases);
  GetGridObject().SetCellMargins(options.showCellMargins);
  GetGridObject().Layout();
}

}  // namespace vr
