// The dimensions of a cube as the OLAP expert lists them: those on a side of the grid, and those that are
// sliced.
#pragma once
#include "designer/dragging/field_drag_list_box.h"
#include "designer/dragging/node_tree.h"
#include "olap/cubes/cube_info.h"
#include "olap/cubes/dimension_selection.h"
#include "olap/grid_choice.h"

namespace vr {

// Rows of text that can be dragged, each with a button beside it.
class OlapButtonTree : public VTreeControl {
 public:
  bool InitControl() override;
  void ShowRows(const std::vector<std::string>&, int selected);

  int GetSelectedIndex() const;    // -1: none
  void SelectIndex(int);           // -1: none
  int GetIndexAt(Point onScreen);  // behind the last one: their count
  // Whether the last click was on the button of its row. Asking forgets it.
  bool TakeButtonClick() { return std::exchange(buttonClicked_, false); }

 protected:
  intptr_t OnNodeClick() override;

 private:
  int button_ = 0;  // the id of its picture; 0: there is none
  bool buttonClicked_ = false;
};

// The dimensions on the rows, or on the columns. The button beside each is for its members.
class VOlapGridGroupTree : public OlapButtonTree {
 public:
  // ---- Dimensions, outermost first. The tree keeps the selections that it is given.
  void FillFromSelections(RDOlapSelectionList);
  const RDOlapSelectionList& GetSelections() const { return selections_; }
  void InsertItemAt(size_t index, Ref<RDOlapDimensionSelection>);  // and selects it
  Ref<RDOlapDimensionSelection> DeleteItem(size_t index);          // The next one gets its selection.
  void MoveItem(size_t from, size_t to);                           // Past the end it does nothing.

 private:
  void show(int selected);

  RDOlapSelectionList selections_;
};

// The names of sliced dimensions.
class OLAPSliceListBox : public VFieldDragListBox {
 public:
  void FillFromConditions(const RDOlapGridQualifyDimConditionList&);
  // Drops the slices of dimensions that are not listed, and makes those that are missing, with the default
  // member. After a failure nothing has changed.
  ErrorCode WriteConditions(RDFieldManager&, RDOlapCubeInfo&, RDOlapGridQualifyDimConditionList&) const;

  std::string GetSelectedText() const;  // empty: none is selected
  void AddAndSelect(const std::string& dimension);
  void DeleteSelected();  // The next one gets the selection.
};

}  // namespace vr
