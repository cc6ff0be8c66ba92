// Tells what the user picks in a drop-down list from the rows that arrow keys and the wheel pass while it is
// closed; both are reported alike. For dialogs that do something with each pick.
//
//   if (picks_.IsPick(m)) addChosen();
#pragma once
#include <utility>

#include "platform/window/message.h"

namespace vr {

class DropDownPicks {
 public:
  explicit DropDownPicks(uint16_t control) : control_(control) {}

  // Wants each message of the dialog.
  bool IsPick(const Msg& m) {
    if (m.key() == command(control_, CBN_DROPDOWN)) isOpen_ = true;
    if (m.key() == command(control_, CBN_CLOSEUP)) isOpen_ = false;  // comes behind the choice
    return m.key() == command(control_, CBN_SELCHANGE) && std::exchange(isOpen_, false);
  }

 private:
  const uint16_t control_;
  bool isOpen_ = false;
};

}  // namespace vr
