// The window of a table in the link diagram: a title by which it is moved, and a list of the fields, from
// which a field is dragged onto one of another table.
#pragma once
#include "designer/controls/dialog_with_help.h"
#include "designer/dragging/drag_manager.h"
#include "designer/linking/link_set.h"
#include "dialogs/link-tables.h"

namespace vr {

class VLinkDiagramWnd;
class VLinkTableBox;

class VLinkBoxTitleButton : public ControlObject<CButton> {
 public:
  explicit VLinkBoxTitleButton(VLinkTableBox&);
  bool DrawItem(DRAWITEMSTRUCT&) override;
  int MeasureText() const;  // pixels, with the margin

 private:
  intptr_t OnMessage(const Msg&) override;

  VLinkTableBox& box_;
};

class VLinkFieldListBox : public DragManagerListBox {
 public:
  VLinkFieldListBox(VLinkTableBox&, FieldItems&);
  bool CanMoveItems() const override { return false; }
  int OnToolHitTest(Point, TOOLINFO&) const override;  // none: the diagram shows the tips

 private:
  Color GetMarkerColor(uint16_t marker) const override;
  RowColors GetRowColors(bool selected) const override;
  bool OnEntryDblClk() override;
  intptr_t OnMessage(const Msg&) override;

  VLinkTableBox& box_;
};

class VLinkTableBox : public DialogWithHelp {
 public:
  VLinkTableBox(VLinkDiagramWnd&, LinkBox&);

  VLinkDiagramWnd& GetDiagram() const { return diagram_; }
  LinkBox& GetLinkBox() const { return table_; }
  VFieldListItem* ItemAt(int row) const;  // null when there is no such row
  std::optional<uint16_t> FindRow(const VFieldListItem&) const;

  void SelectRow(int row) { fields_.SelectEntry(row); }
  void ClearRowSelection() { SelectRow(-1); }
  // Highlights the box while a link that starts or ends here is selected.
  void SetHighlight(bool);
  bool IsHighlighted() const { return highlighted_; }
  // Marks the fields of one index; without a number, those of all indexes.
  void ShowIndexFields(std::optional<uint16_t> index);

  // What the title or the row there says when it has no room for all of it; else empty.
  std::string GetTip(Point onScreen) const;
  void ShowBoxMenu(Point onScreen);
  void OnListPainted();  // The list may have been scrolled.

 private:
  using enum linkTableBox::Id;
  enum : uint16_t { kBrowseField = 2300, kAddIndex, kDescription };  // of its menu
  friend VLinkBoxTitleButton;
  friend VLinkFieldListBox;

  void SetupDialog() override;
  bool LaysOutControls() const override { return false; }
  intptr_t OnMessage(const Msg&) override;
  void placeControls();
  void onDrop(const VFieldListItem&);

  VLinkDiagramWnd& diagram_;
  LinkBox& table_;
  FieldItems items_;
  VLinkBoxTitleButton title_;
  VLinkFieldListBox fields_;
  bool highlighted_ = false;
};

}  // namespace vr
