// The list of the fields that an expert's details show. Its page takes the drops.
#pragma once
#include "designer/dragging/field_drag_list_box.h"
#include "framework/dialogs/private_messages.h"

namespace vr {

class VDetailFieldDragListBox : public VFieldDragListBox {
 public:
  bool changedByDrag = false;  // tells the page, which resets it, that the drag is over this list

 protected:
  intptr_t OnMessage(const Msg& m) override {
    if (m.id != QM_QUERY_DROP && m.id != QM_DROP) return VFieldDragListBox::OnMessage(m);
    changedByDrag = true;
    CWnd* page = GetParent();
    return page ? page->SendMessage(m.id, m.wParam, m.lParam) : 0;
  }
};

}  // namespace vr
