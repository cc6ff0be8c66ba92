/*
 * Takes a grid's question to the cube and gives back the values cell by cell. A slice spec
 * collects dimensions, each at most once, as shown or sliced. The cell values object reads the
 * whole request at once, and only then can it make cell specs, which find one value by a member of
 * every shown dimension. The specs share the values they were made with, so a later retrieval does
 * not change what an earlier spec answers.
 */
#include "plugins/olap/x2molap/cells.h"

#include <algorithm>

namespace vr::molap {
namespace {

class CellSpecObject final : public Served<IOlapCellSpec> {
 public:
  CellSpecObject(std::shared_ptr<Cube> cube, std::shared_ptr<const cube::CellValues> values,
                 const cube::CellRequest& request)
      : cube_(std::move(cube)), values_(std::move(values)), members_(request.shown.size(), kNoMember) {
    // Only shown dimensions need a member in a cell spec; a sliced one is not accepted by set().
    for (const cube::ChosenMembers& chosen : request.shown) dimensions_.push_back(chosen.dimension);
  }

  HRESULT AddMember(IOlapMember* member) override { return set(member, /*isThere=*/true); }
  HRESULT RemoveMember(IOlapMember* member) override { return set(member, /*isThere=*/false); }
  HRESULT GetValue(double* out) override {
    if (!out) return E_POINTER;
    // A shown dimension without a member leaves the cell undetermined. That is a different answer
    // from kOlapNoValue, where the cell is determined but nothing was found for it.
    if (std::ranges::count(members_, kNoMember) > 0) return kOlapNoCell;
    const std::optional<double> value = values_->find(members_);
    if (!value) return kOlapNoValue;
    *out = *value;
    return S_OK;
  }

 private:
  HRESULT set(IOlapMember* member, bool isThere) {
    const MemberObject* ours = memberFrom(member, *cube_);
    if (!ours) return E_INVALIDARG;
    const auto place = std::ranges::find(dimensions_, ours->dimension.dimension);
    if (place == dimensions_.end()) return E_INVALIDARG;
    // Both lists have the same order, so the position in one serves the other. Adding replaces the
    // dimension's earlier member, and removing clears it whichever member of the dimension is
    // passed.
    members_[place - dimensions_.begin()] = isThere ? ours->member : kNoMember;
    return S_OK;
  }

  std::shared_ptr<Cube> cube_;
  std::shared_ptr<const cube::CellValues> values_;
  std::vector<uint32_t> dimensions_;  // In the order of the request.
  std::vector<MemberIndex> members_;  // Of each of them.
};

}  // namespace

HRESULT SliceSpecObject::add(uint32_t dimension, int32_t axis, std::vector<MemberIndex> members) {
  // Both lists are searched, so a dimension cannot be shown and sliced at once.
  for (const auto* list : {&request.shown, &request.sliced})
    if (std::ranges::count(*list, dimension, &cube::ChosenMembers::dimension) > 0) return E_INVALIDARG;
  const bool isSlice = axis == int32_t(OlapAxis::Slice);
  if (isSlice && members.empty()) members = {0};  // the dimension's total, or the first measure
  (isSlice ? request.sliced : request.shown).push_back({dimension, std::move(members)});
  return S_OK;
}

HRESULT SliceSpecObject::AddSliceDim(const char16_t* name, int32_t axis, IOlapStrings* memberNames) {
  return guarded(iid, [&] {
    const cube::Dimension* dimension = cube->findDimension(textOf(name));
    if (!dimension) return kOlapNoSuchDimension;
    const DimensionPlace place{cube, uint32_t(dimension - cube->dimensions().data())};
    std::vector<MemberIndex> members;
    // Null, or an object of another class, counts as no names. On the slice axis add() then takes
    // member 0.
    if (const auto* names = dynamic_cast<StringsObject*>(memberNames))
      for (const std::string& text : names->texts) members.push_back(place.find(text));
    return add(place.dimension, axis, std::move(members));
  });
}

HRESULT SliceSpecObject::AddSliceDimFilter(int32_t axis, IOlapMemberFilter* filter) {
  const FilterObject* ours = filterFrom(filter, *cube);
  if (!ours) return E_INVALIDARG;
  return guarded(iid, [&] {
    std::vector<MemberIndex> members;
    // The position of a flag is the member's index: flags 0, 1, 1 give members 1 and 2.
    for (MemberIndex i = 0; i < ours->chosen.size(); ++i)
      if (ours->chosen[i]) members.push_back(i);
    return add(ours->dimension.dimension, axis, std::move(members));
  });
}

HRESULT CellValuesObject::retrieve(const sql::StopCheck& shouldStop) {
  return guarded(IOlapCellValues::iid, [&] {
    // Assigned only when the read is complete, so one that throws leaves the earlier values in
    // place.
    values_ = std::make_shared<cube::CellValues>(cube_->read(request_, shouldStop));
    return S_OK;
  });
}

HRESULT CellValuesObject::RetrieveUnlessStopped(ShouldStop shouldStop, void* context) {
  // The context goes back to the caller's function at each check, so it has to stay valid until
  // the read ends.
  return shouldStop ? retrieve([=] { return shouldStop(context) != 0; }) : E_POINTER;
}

HRESULT CellValuesObject::NewCellSpec(IOlapCellSpec** out) {
  if (!values_) return E_UNEXPECTED;
  return guarded(IOlapCellValues::iid, [&] { return give<CellSpecObject>(out, cube_, values_, request_); });
}

}  // namespace vr::molap
