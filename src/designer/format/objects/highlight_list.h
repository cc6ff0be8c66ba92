// The list of the Highlighting Expert: each row shows a condition, and how the field looks when it holds. The
// last row, "new item", stands for one that is yet to be made.
#pragma once
#include "designer/dragging/field_drag_list_box.h"
#include "report/formats/border.h"
#include "report/objects/field_object.h"

namespace vr {

struct HighlightLook {
  BorderValues border;
  Color font;
  static HighlightLook Of(const RDFieldObject&);
  HighlightLook When(const HighlightCondition&) const;  // what becomes of it when the condition holds
};

// "5 <= value <= 10". The smaller value comes first, wherever the condition has it.
std::string HighlightConditionText(const HighlightCondition&);

class VHighlightConditionList : public VFieldDragListBox {
 public:
  // The conditions and the object's own look must outlive the window.
  VHighlightConditionList(const std::vector<HighlightCondition>& conditions, const HighlightLook& own)
      : conditions_(conditions), own_(own) {}
  void Open(CDialog&, uint16_t id);
  void ShowConditions(int selected);  // Call it after each change.

 protected:
  bool DrawItem(DRAWITEMSTRUCT&) override;

 private:
  void drawSample(CDC&, const Rect&, const HighlightLook&) const;

  const std::vector<HighlightCondition>& conditions_;
  const HighlightLook& own_;
};

}  // namespace vr
