// A page of the report expert on which the user takes fields from a tree into a list, and orders them there.
#pragma once
#include "designer/dragging/drag_manager.h"
#include "designer/experts/expert_pages.h"
#include "designer/fields/field_tree_filler.h"

namespace vr {

class FieldListPage : public VWizardPageDialog {
 protected:
  struct Controls {
    uint16_t tree, browse, add, remove, list;
  };
  FieldListPage(uint16_t templateId, CWnd* expert, ReportExpertInfo&, const Controls&);

  // ---- What the rows stand for, and what the user does with them
  virtual std::vector<RDFieldDefinition*> GetListedFields() const = 0;
  virtual bool CanAdd(const RDFieldDefinition&) const { return true; }
  virtual int AddEntry(RDFieldDefinition&, int place) = 0;  // Answers the row that shows the field then.
  virtual void RemoveEntry(int row) = 0;
  virtual void MoveEntry(int from, int to) = 0;

  void ListEntries(int selected);  // -1: none of them
  int GetSelectedEntry() const { return list_.GetCurrentIndex(); }
  void MoveSelectedEntry(int step);

  bool OnInitDialog() override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  ReportExpertInfo& settings_;
  VFieldTreeFiller filler_{FieldListing::RecordFields, {.cubeFields = true}};

 private:
  void addSelected();
  void addDropped(const QMPtrArray<VFieldListItem>&);
  void removeSelected();

  const Controls ids_;
  DragManagerTree tree_{filler_};
  FieldItems items_;  // one for each row
  DragManagerListBox list_;
  int dragged_ = -1;  // the row that the user moves within the list
};

}  // namespace vr
