/*
 * Keeps the lists in which a grid's dimensions are arranged: trees whose rows carry a button, and
 * a list box of sliced dimensions. The group tree holds its selections in the order of its rows; a
 * change is made in that vector first and the rows are then built anew from it, so row i shows
 * selections_[i]. The slice list holds names alone, which WriteConditions compares with the real
 * conditions.
 */
#include "designer/olap/expert/dimension_lists.h"

#include <algorithm>
#include <iterator>

#include "olap/cubes/slice_condition.h"
#include "platform/window/image_list.h"

namespace vr {
namespace {

struct OlapButtonRow : VTreeNode {
  explicit OlapButtonRow(const std::string& text) : VTreeNode(text) { isBranch = false; }
  bool CanDrag() const override { return true; }
};

}  // namespace

// ---- Rows with buttons

bool OlapButtonTree::InitControl() {
  const auto normal = LoadBitmap("SELECTFIELDU"), selected = LoadBitmap("SELECTFIELDD");
  if (normal && selected) button_ = DefinePicture(*normal, *selected);
  return VTreeControl::InitControl();
}

void OlapButtonTree::ShowRows(const std::vector<std::string>& rows, int selected) {
  DeleteAll();
  for (const std::string& row : rows) {
    // With button_ at -2, the row gets state picture 2 - 1 = 1, the one for a row that is not
    // selected.
    const VTreeNode* node = AddNode(std::make_unique<OlapButtonRow>(row));
    // The id of a check box is minus the place of its picture for a selected row. The picture before that one
    // is for a row that is not selected.
    if (button_ && node)
      SetItemState(node->GetHandle(), INDEXTOSTATEIMAGEMASK(-button_ - 1), TVIS_STATEIMAGEMASK);
  }
  SelectIndex(selected);
}

int OlapButtonTree::GetSelectedIndex() const {
  const HTREEITEM node = GetFocusNode();
  return node && IsNodeSelected(node) ? GetNodeIndex(node) : -1;
}

void OlapButtonTree::SelectIndex(int index) {
  SelectItem(index < 0 ? 0 : GetNodeAtIndex(index));
}

int OlapButtonTree::GetIndexAt(Point onScreen) {
  const VTreeNode* node = NodeFromScreenPoint(onScreen);
  // Below the last row the answer is the number of rows, the place for adding at the end.
  return node ? GetNodeIndex(node->GetHandle()) : int(GetNodes().size());
}

intptr_t OlapButtonTree::OnNodeClick() {
  // Noted before the base call, so that whatever the click sets off there already finds the new
  // value.
  buttonClicked_ = GetNotifyPicture() != 0;
  return VTreeControl::OnNodeClick();
}

// ---- Dimensions on a side

void VOlapGridGroupTree::show(int selected) {
  std::vector<std::string> rows;
  for (const auto& selection : selections_) rows.push_back(selection->dimension);
  ShowRows(rows, selected);
}

void VOlapGridGroupTree::FillFromSelections(RDOlapSelectionList selections) {
  selections_ = std::move(selections);
  show(-1);
}

void VOlapGridGroupTree::InsertItemAt(size_t index, Ref<RDOlapDimensionSelection> selection) {
  index = std::min(index, selections_.size());
  selections_.insert(selections_.begin() + ptrdiff_t(index), std::move(selection));
  show(int(index));
}

Ref<RDOlapDimensionSelection> VOlapGridGroupTree::DeleteItem(size_t index) {
  Ref<RDOlapDimensionSelection> removed = std::move(selections_[index]);
  selections_.erase(selections_.begin() + ptrdiff_t(index));
  // The next row takes over the selection, or the last one if the end was removed: of three rows,
  // removing 2 selects min(2, 1) = 1. Removing the only row gives -1, which selects nothing.
  show(std::min(int(index), int(selections_.size()) - 1));
  return removed;
}

void VOlapGridGroupTree::MoveItem(size_t from, size_t to) {
  // `to` is the final place, counted without the moved entry: moving 0 to 2 in A, B, C leaves B, C
  // and then gives B, C, A. Both places are checked here because DeleteItem expects a valid index.
  if (from < selections_.size() && to < selections_.size() && from != to) InsertItemAt(to, DeleteItem(from));
}

// ---- Sliced dimensions

void OLAPSliceListBox::FillFromConditions(const RDOlapGridQualifyDimConditionList& slices) {
  ResetContent();
  for (const auto& slice : slices) AddString(slice->GetDimensionName());
  SetCurSel(GetCount() > 0 ? 0 : -1);
}

ErrorCode OLAPSliceListBox::WriteConditions(RDFieldManager& fields, RDOlapCubeInfo& cube,
                                            RDOlapGridQualifyDimConditionList& slices) const {
  // New conditions are collected apart, so that a failure halfway leaves `slices` untouched.
  RDOlapGridQualifyDimConditionList written;
  std::vector<std::string> missing;
  for (int i = 0; i < GetCount(); ++i)
    if (!FindSlice(slices, GetText(i))) missing.push_back(GetText(i));
  for (const std::string& dimension : missing)
    if (auto e = RDOlapGridQualifyDimCondition::CreateForDimensionName(fields, cube, dimension,
                                                                       written.emplace_back()))
      return e;
  // Conditions that are still listed stay as they are. With Time and Region in `slices` but Region
  // and Product in the list, Time goes, Region stays and Product is appended.
  std::erase_if(slices,
                [this](const auto& slice) { return FindStringExact(-1, slice->GetDimensionName()) < 0; });
  std::ranges::move(written, std::back_inserter(slices));
  return 0;
}

std::string OLAPSliceListBox::GetSelectedText() const {
  return GetCurSel() < 0 ? std::string() : GetText(GetCurSel());
}

void OLAPSliceListBox::AddAndSelect(const std::string& dimension) {
  // AddString answers the new row, which in a sorted list need not be the last.
  SetCurSel(AddString(dimension));
}

void OLAPSliceListBox::DeleteSelected() {
  const int row = GetCurSel();
  if (row < 0) return;
  DeleteString(row);
  // GetCount is already one less here; for an emptied list the result is -1, which clears the
  // selection.
  SetCurSel(std::min(row, GetCount() - 1));
}

}  // namespace vr
