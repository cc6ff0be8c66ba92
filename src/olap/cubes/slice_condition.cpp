/*
 * Keeps a slice's choice between one named member and fields that tell generations, and finds the
 * default member when nothing else is chosen. SetMemberName drops the fields and SetFields drops
 * the name, so a slice changed through them has one or the other. The makers build a slice aside
 * and hand it over once it is complete, so their result is null after a failure. BuildMemberSet
 * makes the slices of a whole grid from copies of earlier ones and from CreateFromDescription, and
 * OnDependencyChanged keeps a slice usable when its fields are deleted.
 */
#include "olap/cubes/slice_condition.h"

#include <algorithm>

#include "olap/cubes/component_error.h"
#include "olap/cubes/top_member.h"
#include "platform/com/bstr.h"
#include "report/fields/field_manager.h"

namespace vr {

// ---- Makers

RDOlapGridQualifyDimCondition::Kept RDOlapGridQualifyDimCondition::CreateCopy(
    const RDOlapGridQualifyDimCondition& original) {
  auto copy = std::make_unique<RDOlapGridQualifyDimCondition>();
  copy->SetDimensionField(original.GetDimensionField());
  // A slice without fields is copied by its member name and flag alone. An empty name stays empty,
  // so the copy still means the default member, and no cube is asked.
  if (!original.IsFieldDriven()) {
    copy->SetMemberName(original.member_, original.memberFlag_);
    return copy;
  }
  // The order matters: SetFields drops the selection, so the copied one has to be set afterwards.
  // It is a copy because RefreshSelection changes a selection in place, which must not reach the
  // original.
  copy->SetFields(original.GetFields());
  if (original.selection_) copy->SetSelection(CopySelection(*original.selection_));
  return copy;
}

ErrorCode RDOlapGridQualifyDimCondition::CreateForDimensionField(RDOlapDimensionFieldDefinition& dimension,
                                                                 Kept& condition) {
  condition = nullptr;
  auto made = std::make_unique<RDOlapGridQualifyDimCondition>(dimension);
  if (!dimension.GetCubeInfo()) return QMSetError(error::notSupported);
  if (auto e = made->SetDefaultMemberFromCube(*dimension.GetCubeInfo())) return e;
  condition = std::move(made);
  return 0;
}

ErrorCode RDOlapGridQualifyDimCondition::CreateForDimensionName(RDFieldManager& fields, RDOlapCubeInfo& cube,
                                                                std::string_view dimension, Kept& condition) {
  condition = nullptr;
  RDOlapDimensionFieldDefinition* field = nullptr;
  if (auto e = findDimensionField(fields, cube, dimension, field)) return e;
  return CreateForDimensionField(*field, condition);
}

ErrorCode RDOlapGridQualifyDimCondition::CreateFromDescription(RDFieldManager& fields, RDOlapCubeInfo& cube,
                                                               const RDOlapDimensionSelection& described,
                                                               Kept& condition) {
  condition = nullptr;
  RDOlapDimensionFieldDefinition* field = nullptr;
  if (auto e = findDimensionField(fields, cube, described.dimension, field)) return e;
  auto made = std::make_unique<RDOlapGridQualifyDimCondition>(*field);
  // Other modes list no members, so they go straight on to the default member below.
  if (described.mode == RDOlapDimensionSelection::ListedMembers)
    if (auto e = made->takeFirstMember(described)) return e;
  // takeFirstMember can succeed and still leave no name, when the filter lets no member through.
  // The default member is then taken as well.
  if (made->member_.empty())
    if (auto e = made->SetDefaultMemberFromCube(cube)) return e;
  condition = std::move(made);
  return 0;
}

// Lets the component evaluate the selection as a filter on the dimension and takes the first
// member that passes. It answers 0 and leaves the name empty if none does.
ErrorCode RDOlapGridQualifyDimCondition::takeFirstMember(const RDOlapDimensionSelection& selection) {
  ComPtr<IOlapDimension> dimension;
  ComPtr<IOlapMemberFilter> filter;
  if (auto e = dimension_->GetDimension(dimension)) return e;
  if (auto e = selection.GetMembers(*dimension, filter)) return e;
  HRESULT h = dimension->SetFilter(filter.get(), selection.lastGeneration);
  if (failed(h)) return setComponentError(error::dimensionFilterNotSet, h);
  ComPtr<IOlapMember> first;
  h = filter->GetFirstMember(first.out());
  // The filter goes before the result is checked; otherwise a failed GetFirstMember would return
  // with the filter still set. Its own result is ignored so that `h` keeps that of GetFirstMember.
  static_cast<void>(dimension->SetFilter(nullptr, 0));  // Others use the dimension without a filter.
  if (failed(h)) return setComponentError(error::fieldObjectsFailed, h);
  return first ? SetMemberFromObject(*first) : 0;
}

// ---- One member

void RDOlapGridQualifyDimCondition::SetMemberName(std::string uniqueName, bool flag) {
  // Fields and selection go, since a slice with fields counts as driven by them whatever its name.
  // With an empty name this is a full reset, and the loaders use it so.
  fields_.clear();
  selection_ = nullptr;
  member_ = std::move(uniqueName);
  memberFlag_ = flag;
}

ErrorCode RDOlapGridQualifyDimCondition::SetMemberFromObject(IOlapMember& member) {
  Bstr name;
  const HRESULT h = member.GetUniqueName(name.out());
  if (failed(h)) return setComponentError(error::fieldNamesFailed, h);
  // The flag falls back to false, so a query looks this member up by its unique name.
  SetMemberName(name.text());
  return 0;
}

ErrorCode RDOlapGridQualifyDimCondition::SetDefaultMember(IOlapDimension& dimension) {
  ComPtr<IOlapMember> top;
  const HRESULT h = GetTopMember(dimension, top);
  if (failed(h)) return setComponentError(error::defaultSectionFilterFailed, h);
  // The component may succeed and yet give no member. That is an error here, because
  // SetMemberFromObject needs an object.
  if (!top) return QMSetError(error::defaultSectionFilterFailed, error::notSupported);
  return SetMemberFromObject(*top);
}

ErrorCode RDOlapGridQualifyDimCondition::SetDefaultMemberFromCube(RDOlapCubeInfo& cube) {
  ComPtr<IOlapDimension> dimension;
  if (auto e = cube.FindDimension(GetDimensionName(), dimension)) return e;
  return SetDefaultMember(*dimension);
}

// ---- Members by fields

std::vector<RDFieldDefinition*> RDOlapGridQualifyDimCondition::GetFields() const {
  std::vector<RDFieldDefinition*> fields;
  for (const FieldReference& field : fields_) fields.push_back(field.get());
  return fields;
}

void RDOlapGridQualifyDimCondition::SetFields(std::span<RDFieldDefinition* const> fields) {
  std::vector<FieldReference> taken;  // before the old ones go, since these may be the same
  // Null entries are left out. If nothing remains, the slice has neither fields nor a name and so
  // shows the default member.
  for (RDFieldDefinition* field : fields)
    if (field) taken.emplace_back(this, field);
  fields_ = std::move(taken);
  member_.clear();
  selection_ = nullptr;
}

// A field that is not one of a generation names no members.
ErrorCode RDOlapGridQualifyDimCondition::BuildSelectionFromFields() {
  if (!dimension_ || fields_.empty()) return 0;
  ComPtr<IOlapDimension> dimension;
  if (auto e = dimension_->GetDimension(dimension)) return e;
  // The start values lie outside what a field can give, so the first field sets both bounds. A
  // single field of generation 3 leaves both at 3.
  int16_t lowest = INT16_MAX, highest = 0;
  for (const FieldReference& field : fields_) {
    int16_t generation = 0, isLevel = 0;
    const HRESULT h = dimension->ParseGenerationName(Bstr(field->GetName()).get(), &generation, &isLevel);
    // A call that succeeds but gives a generation below 1 is refused too. The slice keeps its
    // earlier selection, as the new one is set only at the end.
    if (failed(h) || generation < 1) return setComponentError(error::notSupported, h);
    lowest = std::min(lowest, generation);
    highest = std::max(highest, generation);
  }
  auto selection = makeRef<RDOlapDimensionSelection>(GetDimensionName());
  // The arguments are a level counted from 0 and the number of further levels. Fields of
  // generations 2 and 4 give 1 and 2, which takes in generation 3 as well; one field of generation
  // 3 gives 2 and 0.
  if (auto e = selection->SelectLevels(*dimension, lowest - 1, highest - lowest)) return e;
  SetSelection(std::move(selection));
  return 0;
}

ErrorCode RDOlapGridQualifyDimCondition::RefreshSelection(size_t depth) {
  if (!selection_ || !dimension_) return 0;
  std::erase_if(selection_->members,
                [&](const OlapMemberItem& member) { return IsMemberPathAtDepth(member.uniqueName, depth); });
  // The generations kept so far belong to the list before the removal. They have to be forgotten
  // first and then worked out from the members that are left.
  selection_->ForgetGenerations();
  return selection_->UpdateGenerations(*dimension_);
}

void RDOlapGridQualifyDimCondition::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  dimension_.EnumerateFields(fields, walk);
  for (const FieldReference& field : fields_) field.EnumerateFields(fields, walk);
}

// A busy report, such as one that closes, opens no cube to find the default member. Without a name, the slice
// shows that member too.
void RDOlapGridQualifyDimCondition::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  // Changes other than a deletion leave the slice as it is, and so does a deletion when the slice
  // names its member.
  if (hint != HintDeleted || fields_.empty()) return;
  std::erase_if(fields_, [&](const FieldReference& field) { return field.Is(source); });
  // The selection was made for the fields before the deletion, so it goes even if other fields
  // remain. The slice is then field-driven without a selection until one is built again.
  selection_ = nullptr;
  const RDFieldManagerBase* owner = dimension_ ? dimension_->GetOwner() : nullptr;
  if (!fields_.empty() || !owner || owner->IsBusy()) return;
  ComPtr<IOlapDimension> dimension;
  // Errors are dropped, as a notification has no way to answer them. The name then stays empty,
  // which still means the default member.
  if (!dimension_->GetDimension(dimension)) static_cast<void>(SetDefaultMember(*dimension));
}

// ---- Lists

RDOlapGridQualifyDimCondition* FindSlice(const RDOlapGridQualifyDimConditionList& slices,
                                         std::string_view dimension) {
  // The list must not hold null entries, which CopySlices leaves out. Names are compared exactly,
  // and the first match wins.
  for (const auto& slice : slices)
    if (slice->GetDimensionName() == dimension) return slice.get();
  return nullptr;
}

void SortByName(RDOlapGridQualifyDimConditionList& slices) {
  std::ranges::stable_sort(slices, {}, [](const auto& slice) { return slice->GetDimensionName(); });
}

RDOlapGridQualifyDimConditionList CopySlices(const RDOlapGridQualifyDimConditionList& slices) {
  RDOlapGridQualifyDimConditionList copies;
  for (const auto& slice : slices)
    if (slice) copies.push_back(RDOlapGridQualifyDimCondition::CreateCopy(*slice));
  return copies;
}

bool SameSlices(const RDOlapGridQualifyDimConditionList& slices,
                const RDOlapGridQualifyDimConditionList& others) {
  // Equal sizes and a match for each slice are enough if a dimension stands once in a list. So {A:
  // x, B: y} equals {B: y, A: x}, while {A: x} differs from {A: x, B: y} by its size.
  return slices.size() == others.size() && std::ranges::all_of(slices, [&](const auto& slice) {
           const auto* other = FindSlice(others, slice->GetDimensionName());
           return other && other->GetMemberName() == slice->GetMemberName();
         });
}

ErrorCode BuildMemberSet(RDFieldManager& fields, RDOlapCubeInfo& cube,
                         const PerAxis<RDOlapSelectionList>& described,
                         const RDOlapGridQualifyDimConditionList& previous,
                         std::span<const std::string> excluded, RDOlapGridQualifyDimConditionList& slices) {
  // The result is emptied before `previous` is read, so the two must be different lists. After an
  // error it stays empty, because the new slices are gathered in `made`.
  slices.clear();
  RDOlapGridQualifyDimConditionList made;
  for (const Axis axis : {Axis::Rows, Axis::Columns}) {
    for (const Ref<RDOlapDimensionSelection>& selection : described[axis]) {
      if (std::ranges::find(excluded, selection->dimension) != excluded.end()) continue;
      RDOlapGridQualifyDimCondition::Kept slice;
      // A dimension that had a slice before keeps its member or its fields, even if the
      // description now lists other members. The description counts only for dimensions without an
      // earlier slice.
      if (const auto* known = FindSlice(previous, selection->dimension))
        slice = RDOlapGridQualifyDimCondition::CreateCopy(*known);
      else if (auto e = RDOlapGridQualifyDimCondition::CreateFromDescription(fields, cube, *selection, slice))
        return e;
      made.push_back(std::move(slice));
    }
  }
  slices = std::move(made);
  return 0;
}

}  // namespace vr
