// Lists of field items, whose fields are dragged onto any window that takes them: one that answers
// QM_QUERY_DROP and does something at QM_DROP. No dialog has such a list yet.
#pragma once
#include "designer/dragging/drag_tracker.h"
#include "designer/fields/field_list_item.h"
#include "framework/controls/drag_list_box.h"

namespace vr {

class VFieldItemDragList : public QMDragListBox {
 public:
  VFieldItemDragList();

  FieldItems& GetItems() { return items_; }
  // Lists the fields of the report, and of its database, in place of what is there.
  ErrorCode FillFromReport(RDFieldManager&, FieldListOptions);

 protected:
  virtual void BeginDrag();
  virtual CWnd* GetDropParent() const { return GetParent(); }  // whose children count as siblings, below
  virtual void Drop(Point);  // QM_DROP gets no argument: the receiver asks the list.
  virtual CWnd* FindDropTarget(Point);
  virtual bool CanDrag();  // whether the row at the caret has a field

  void OnBeginDrag() override { BeginDrag(); }
  intptr_t OnMessage(const Msg&) override;

 private:
  FieldItems items_;
  DragTracker drag_;
};

// A list whose rows can be dragged only onto its siblings, which get a QMPtrArray<VFieldListItem> of the
// selected rows. The items stay the list's. A sibling that takes them stores another x in the point of
// QM_QUERY_DROP.
class VSiblingFieldItemDragList : public VFieldItemDragList {
 protected:
  void Drop(Point) override;
  CWnd* FindDropTarget(Point) override;
};

}  // namespace vr
