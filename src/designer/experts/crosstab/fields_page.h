// Cross-Tab: the page on which the user chooses rows, columns and summarized fields.
#pragma once
#include <array>

#include "designer/dragging/drag_drop_tree.h"
#include "designer/dragging/field_drag_list_box.h"
#include "designer/experts/wizard_page_dialog.h"
#include "designer/fields/field_tree_filler.h"
#include "designer/fields/tree_ids.h"
#include "dialogs/cross-tab.h"
#include "engine/grids/cross_tab_description.h"

namespace vr {

// Takes what is dragged from the tree, and hands it to the page.
class VCrossTabListBox : public VFieldDragListBox {
 protected:
  intptr_t OnMessage(const Msg&) override;
};

// Changes the cross-tab at once. The expert hears whether that can be made as it is.
class VCrossTabPage : public VWizardPageDialog {
 public:
  VCrossTabPage(CWnd* expert, RDReportDefinition&, VCrossTabDescription&);

 private:
  using enum crossTabFieldsPage::Id;
  static constexpr uint16_t kTree = kFieldTreeId;  // It lies over kTreePlace.
  enum List : size_t { Columns, Rows, Summaries, ListCount };
  struct Entry {
    List list;
    size_t row;
  };

  bool OnInitDialog() override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  // ---- The cross-tab
  auto& groups(List list) const { return grid_.groups[list == Rows ? Axis::Rows : Axis::Columns]; }
  RDFieldDefinition* fieldOf(const Entry&) const;
  // Both answer the entry that was made; a place past the end appends it. Nothing: it was refused, and the
  // user knows why.
  std::optional<Entry> add(List, size_t place, RDFieldDefinition&);
  std::optional<Entry> addGroup(List, size_t place, const VCrossTabGroupDescription&);
  void remove(const Entry&);
  void move(const Entry&, size_t to);
  void moveTo(List, size_t place, Entry);
  void proposeMeasure();  // A new cross-tab of a cube begins with the first measure.

  // ---- What is shown. The user selects an entry of a list, or a field of the tree.
  void fill(List);
  void select(std::optional<Entry>);
  std::optional<Entry> selected() const;
  VFieldListItem* selectedItem() const { return fieldItemOf(tree_, tree_.GetSelectedItem()); }
  std::optional<List> listAt(Point onScreen) const;

  // ---- What the user does
  void addSelected(List);
  void removeSelected();
  DragAnswer dragOver(const VFieldDrag&);
  void drop(const VFieldDrag&);
  void changeOptions();
  void changeSummary();
  void rankGroups();
  RDFormulaFieldDefinition* selectedFormula() const;
  void makeFormula();
  void editFormula();
  void showFormulas();

  RDReportDefinition& report_;
  VCrossTabDescription& grid_;
  const bool needsGroup_;  // A cube has no values without one.
  std::array<VCrossTabListBox, ListCount> lists_;
  VFieldTreeFiller fields_{FieldListing::GridFields, {.cubeFields = true}};
  VDragDropTree tree_{fields_};
};

}  // namespace vr
