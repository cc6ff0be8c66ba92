// The mouse drags a row to another place of its dialog, as a step of a script:
//
//   DialogScript(crossTabFieldsPage::kTemplate)
//       .step("drag", drag({kTree, "Customers.Country"}, {kColumns, "Orders.Date"}))
#pragma once
#include "platform/window/script_steps.h"

namespace vr {

// A row of a list or tree, or with an empty text the middle of any control.
struct DragEnd {
  uint16_t control;
  std::string row;
};
// `typed` are keys that are pressed before the button is released. False: there is no such row.
std::function<bool(CDialog&)> drag(DragEnd from, DragEnd to, std::string typed = {});

}  // namespace vr
