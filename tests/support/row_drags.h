// The mouse drags a row to another place of its dialog, as a step of a script:
//
//   DialogScript(22006).step("drag", drag({kTree, "Customers.Country"}, {kColumns, "Orders.Date"}))
#pragma once
#include "platform/window/script_steps.h"

namespace vr {

// A row of a list or tree, or with an empty text the middle of any control.
struct DragEnd {
  uint16_t control;
  std::string row;
};
std::function<bool(CDialog&)> drag(DragEnd from, DragEnd to);  // False: there is no such row.

}  // namespace vr
