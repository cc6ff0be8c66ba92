// Commands take several steps, and others hear of each. What has yet to follow counts on what is there.
#pragma once
#include "framework/base/error.h"

namespace vr {

class QMCommand;
class QMDoc;

// Stands for such steps while it lives. The history makes one for each command; who changes a report in steps
// of his own makes one too.
class RunningCommand {
 public:
  explicit RunningCommand(const QMDoc&);
  RunningCommand(const RunningCommand&) = delete;
  ~RunningCommand();

 private:
  friend bool isCommandRunning(const QMDoc&);
  static thread_local const RunningCommand* innermost_;
  const QMDoc& root_;
  const RunningCommand* const outer_;
};

// Whether the caller is served while a command of this document's tree is done, undone or redone.
bool isCommandRunning(const QMDoc&);
// Does a command that no history keeps, as a part of another change.
ErrorCode doWithoutHistory(QMCommand&&);

}  // namespace vr
