// Alerts are sorted by their level whenever a group comes, goes or changes. Other commands do this one before
// such a change, and undo it after they have taken the change back: then the alerts stand as before.
#pragma once
#include "report/commands/fields/alert_commands.h"

namespace vr {

class AlertOrder : public AlertCommand {
 public:
  using AlertCommand::AlertCommand;
  ErrorCode Do() override {
    keepOrder();
    return 0;
  }
  ErrorCode Undo() override {
    restoreOrder();
    return 0;
  }
};

}  // namespace vr
