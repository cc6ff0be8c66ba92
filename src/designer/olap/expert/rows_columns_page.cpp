// Which dimensions of the cube stand on the rows, and which on the columns. All others are sliced.
#include <algorithm>

#include "designer/olap/expert/dimension_dialog.h"
#include "designer/olap/expert/dimension_lists.h"
#include "designer/olap/expert/expert_page.h"
#include "dialogs/olap-grid-expert.h"
#include "framework/dialogs/private_messages.h"
#include "olap/cubes/slice_condition.h"
#include "platform/window/wait_cursor.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

// Works on copies of the selections: RefreshPage fills the three lists from the data, the user's
// changes stay in these lists, and ApplyPage writes them back. A dimension is to stand in one list
// at a time, so place, slice and drop remove it from one list when they add it to another. Such
// moves end in changed, which also tells the parent whether the page is ready.
class VOLAPRowsColumnsPage : public VOLAPExpertPage {
 public:
  VOLAPRowsColumnsPage(CWnd* expert, OLAPGridExpertData& data) : VOLAPExpertPage(kTemplate, expert, data) {}
  ErrorCode RefreshPage() override;

 private:
  using enum rowsColumnsPage::Id;

  bool OnInitDialog() override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  ErrorCode ApplyPage() override;
  bool IsReady() const override;

  std::optional<Axis> selectedSide() const;
  std::optional<Axis> sideAt(Point onScreen) const;
  void selectOnly(const CWnd* list);

  ErrorCode place(Axis side, size_t index);  // the selected slice; past the end it becomes the last one
  ErrorCode slice(Axis side, size_t index);  // The dimension leaves the side and becomes a slice.
  void changed(ErrorCode);                   // shows a failure, and brings the controls up to date
  void moveBy(Axis side, int steps);
  void onTreeClick(const CWnd* tree);
  void chooseMembers(Axis side);
  DragAnswer answerAt(const VTreeDrag&) const;
  void drop(const VTreeDrag&);

  OLAPSliceListBox slices_;
  PerAxis<VOlapGridGroupTree> sides_;
};

// ---- What is shown

bool VOLAPRowsColumnsPage::OnInitDialog() {
  slices_.SubclassDlgItem(kSlices, *this);
  sides_[Axis::Rows].SubclassDlgItem(kRows, *this);
  sides_[Axis::Columns].SubclassDlgItem(kColumns, *this);
  return VOLAPExpertPage::OnInitDialog();
}

ErrorCode VOLAPRowsColumnsPage::RefreshPage() {
  const RDOlapCubeInfo* cube = data().GetCube();
  if (!cube) return QMSetError(error::notSupported);
  const OlapGridChoice& choice = data().choice();
  if (choice.slices.empty() && choice.dimensions.rows.empty() && choice.dimensions.columns.empty())
    return QMSetError(error::cubeWithoutDimensions, {}, cube->GetTexts().cubeName);
  for (Axis axis : kAxes) {
    RDOlapSelectionList copies;
    for (const auto& selection : choice.dimensions[axis]) copies.push_back(CopySelection(*selection));
    sides_[axis].FillFromSelections(std::move(copies));
  }
  slices_.FillFromConditions(choice.slices);
  setChecked(kUseAliases, choice.options.useAliases);
  UpdateControls();
  return 0;
}

void VOLAPRowsColumnsPage::UpdateControls() {
  enable({kAddToRows, kAddToColumns}, slices_.GetCurSel() >= 0);
  enable(kRemove, selectedSide().has_value());
  // Up needs an entry before the selected one, down one after it: of three entries, index 2 can
  // only go up, as 2 + 1 is not below 3. Without a selection both are off. moveBy relies on this,
  // since it does not check the index itself.
  const auto enableMoves = [this](const VOlapGridGroupTree& tree, uint16_t up, uint16_t down) {
    const int selected = tree.GetSelectedIndex();
    enable(up, selected > 0);
    enable(down, selected >= 0 && size_t(selected) + 1 < tree.GetSelections().size());
  };
  enableMoves(sides_[Axis::Rows], kRowUp, kRowDown);
  enableMoves(sides_[Axis::Columns], kColumnUp, kColumnDown);
}

std::optional<Axis> VOLAPRowsColumnsPage::selectedSide() const {
  for (Axis axis : kAxes)
    if (sides_[axis].GetSelectedIndex() >= 0) return axis;
  return {};
}

std::optional<Axis> VOLAPRowsColumnsPage::sideAt(Point onScreen) const {
  for (Axis axis : kAxes)
    if (sides_[axis].GetWindowRect().contains(onScreen)) return axis;
  return {};
}

// Only one of the three lists has a selection.
void VOLAPRowsColumnsPage::selectOnly(const CWnd* list) {
  // Any list but the given one loses its selection. selectedSide depends on this, as it answers
  // the first side that has one.
  if (list != &slices_) slices_.SetCurSel(-1);
  for (Axis axis : kAxes)
    if (list != &sides_[axis]) sides_[axis].SelectIndex(-1);
}

// ---- What is kept

ErrorCode VOLAPRowsColumnsPage::ApplyPage() {
  OlapGridChoice& choice = data().choice();
  // Collected before WriteConditions changes the slices, because FollowSlices needs the names from
  // before once the new dimensions are set.
  std::vector<std::string> slicedBefore;
  for (const auto& slice : choice.slices) slicedBefore.push_back(slice->GetDimensionName());
  // Comes before the other changes, so that an error here leaves the dimensions and options of the
  // data as they were.
  if (auto e = slices_.WriteConditions(data().report().GetFieldManager(), *data().GetCube(), choice.slices))
    return e;
  PerAxis<RDOlapSelectionList> dimensions;
  for (Axis axis : kAxes)
    for (const auto& selection : sides_[axis].GetSelections())
      dimensions[axis].push_back(CopySelection(*selection));
  data().SetDimensions(std::move(dimensions));
  choice.options.useAliases = isChecked(kUseAliases);
  data().FollowSlices(slicedBefore);
  return 0;
}

// ---- What the user does

intptr_t VOLAPRowsColumnsPage::OnMessage(const Msg& m) {
  switch (m.key()) {
    // SIZE_MAX lies past the end of the list, so the dimension becomes the last one.
    case command(kAddToRows): changed(place(Axis::Rows, SIZE_MAX)); return 0;
    case command(kAddToColumns): changed(place(Axis::Columns, SIZE_MAX)); return 0;
    case command(kSlices, LBN_SELCHANGE): selectOnly(&slices_); break;
    case command(kRemove):
      if (const auto side = selectedSide()) changed(slice(*side, size_t(sides_[*side].GetSelectedIndex())));
      return 0;
    case command(kRowUp): moveBy(Axis::Rows, -1); return 0;
    case command(kRowDown): moveBy(Axis::Rows, 1); return 0;
    case command(kColumnUp): moveBy(Axis::Columns, -1); return 0;
    case command(kColumnDown): moveBy(Axis::Columns, 1); return 0;

    case VM_TREE_CLICK: onTreeClick(reinterpret_cast<const CWnd*>(m.lParam)); return 0;
    case VM_TREE_BEGIN_DRAG: return true;
    case VM_TREE_DRAG: return intptr_t(answerAt(treeDragIn(m)));
    case VM_TREE_DROP: drop(treeDragIn(m)); return 0;
    // Only the rows and the columns take such a drag. What the drop then places is the slice
    // selected in the list; the message is asked only for the point.
    case VM_FIELD_DRAG: return intptr_t(sideAt(dragIn(m).current) ? DragAnswer::Drop : DragAnswer::None);
    case VM_FIELD_DROP:
      if (const auto side = sideAt(dragIn(m).current))
        changed(place(*side, size_t(sides_[*side].GetIndexAt(dragIn(m).current))));
      return 0;
  }
  return VOLAPExpertPage::OnMessage(m);
}

// With 0 no message is shown. The parent is told each time, since a move can empty a side or give
// it its first dimension.
void VOLAPRowsColumnsPage::changed(ErrorCode failure) {
  if (failure) QMReportError(failure, this);
  UpdateControls();
  SendWizardCommand(GetParent(), IsReady());
}

bool VOLAPRowsColumnsPage::IsReady() const {
  // Both sides need at least one dimension, while the slices may be empty.
  return std::ranges::none_of(kAxes, [this](Axis axis) { return sides_[axis].GetSelections().empty(); });
}

// A dimension that becomes rows or columns begins with its top members, each alone.
ErrorCode VOLAPRowsColumnsPage::place(Axis side, size_t index) {
  const std::string dimension = slices_.GetSelectedText();
  if (dimension.empty()) return 0;
  const CWaitCursor wait;
  // What can answer an error comes before the lists are touched, so that the slice is still in its
  // list after a failure.
  ComPtr<IOlapDimension> inCube;
  if (auto e = data().GetCube()->FindDimension(dimension, inCube)) return e;
  auto selection = makeRef<RDOlapDimensionSelection>(dimension);
  if (auto e = selection->SelectLevels(*inCube, 0, 0)) return e;
  // A single top member is the dimension's total, and two totals would make a grid of a single number. So its
  // children are shown too.
  if (selection->members.size() == 1) {
    selection->members[0].relation = int32_t(OlapRelation::Children);
    // The generations known so far date from before the children were included. They are forgotten
    // so that UpdateGenerations works them out again.
    selection->ForgetGenerations();
    if (auto e = selection->UpdateGenerations(*inCube)) return e;
  }
  slices_.DeleteSelected();
  sides_[side].InsertItemAt(index, std::move(selection));
  // If a slice is selected after the deletion, it stays so and can be placed next. Otherwise the
  // side gets the turn.
  selectOnly(slices_.GetCurSel() < 0 ? static_cast<CWnd*>(&sides_[side]) : &slices_);
  return 0;
}

// A dimension that the cube no longer has leaves the grid altogether.
ErrorCode VOLAPRowsColumnsPage::slice(Axis side, size_t index) {
  // A copy, because the name is still needed after DeleteItem has taken the selection out of the
  // tree.
  const std::string dimension = sides_[side].GetSelections()[index]->dimension;
  ComPtr<IOlapDimension> inCube;
  const ErrorCode failure = data().GetCube()->FindDimension(dimension, inCube);
  // Another failure leaves the lists as they are. With dimensionNotFound the item is deleted
  // without becoming a slice, and the failure is still answered, so that changed reports it.
  if (failure && failure != error::dimensionNotFound) return failure;
  sides_[side].DeleteItem(index);
  if (!failure) {
    slices_.AddAndSelect(dimension);
    selectOnly(&slices_);
  }
  return failure;
}

void VOLAPRowsColumnsPage::moveBy(Axis side, int steps) {
  const int selected = sides_[side].GetSelectedIndex();
  sides_[side].MoveItem(size_t(selected), size_t(selected + steps));
  changed(0);
}

void VOLAPRowsColumnsPage::onTreeClick(const CWnd* tree) {
  for (Axis axis : kAxes) {
    // A click in a tree without a selected entry leaves the selections of the other lists alone.
    if (tree != &sides_[axis] || sides_[axis].GetSelectedIndex() < 0) continue;
    selectOnly(tree);
    UpdateControls();
    if (sides_[axis].TakeButtonClick()) chooseMembers(axis);
  }
}

void VOLAPRowsColumnsPage::chooseMembers(Axis side) {
  const VOlapGridGroupTree& tree = sides_[side];
  // This is the page's own copy, so what askForMembers changes in it reaches the data only with
  // ApplyPage. Aliases follow the check box as it stands now, not the stored option.
  RDOlapDimensionSelection& selection = *tree.GetSelections()[size_t(tree.GetSelectedIndex())];
  RDOlapDimensionFieldDefinition* field = nullptr;
  if (auto e = data().FindDimensionField(selection.dimension, field))
    QMReportError(e, this);
  else
    askForMembers(this, *field, selection, isChecked(kUseAliases));
}

// ---- Drags out of the trees

DragAnswer VOLAPRowsColumnsPage::answerAt(const VTreeDrag& drag) const {
  const Point onScreen = drag.tree->ClientToScreen(drag.at);
  const bool takesIt = sideAt(onScreen) || slices_.GetWindowRect().contains(onScreen);
  return takesIt ? DragAnswer::Drop : DragAnswer::None;
}

void VOLAPRowsColumnsPage::drop(const VTreeDrag& drag) {
  const Point onScreen = drag.tree->ClientToScreen(drag.at);
  // A tree that is not the rows is taken to be the columns.
  const Axis from = drag.tree == &sides_[Axis::Rows] ? Axis::Rows : Axis::Columns;
  const auto index = size_t(drag.tree->GetNodeIndex(drag.node->GetHandle()));
  const auto to = sideAt(onScreen);
  // Outside both sides, a drop on the slice list makes the dimension a slice, and a drop elsewhere
  // changes nothing.
  if (!to) {
    if (slices_.GetWindowRect().contains(onScreen)) changed(slice(from, index));
    return;
  }
  const auto place = size_t(sides_[*to].GetIndexAt(onScreen));
  if (*to == from) {
    // Moving within a list adds no entry, so the last index is the limit: with three entries,
    // place 3 becomes 2.
    sides_[from].MoveItem(index, std::min(place, sides_[from].GetSelections().size() - 1));
  } else {
    // The selection itself changes sides and keeps its members, whereas the method place begins a
    // new one with the top members.
    sides_[*to].InsertItemAt(place, sides_[from].DeleteItem(index));
    selectOnly(&sides_[*to]);
  }
  changed(0);
}

}  // namespace

VWizardPageDialog* makeOlapRowsColumnsPage(CWnd* expert, OLAPGridExpertData& data) {
  return new VOLAPRowsColumnsPage(expert, data);
}

}  // namespace vr
