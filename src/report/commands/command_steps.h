// The commands of which a larger command is made. They are done all or not at all: after a failure the report
// is as it was before the first of them, for the older commands of the history count on that. If it cannot be
// brought back, the history is cleared.
//
//   ErrorCode Do() override {
//     if (auto e = steps_.run(makeRoom())) return e;
//     return steps_.run(std::make_unique<Move>(...));
//   }
//   ErrorCode Undo() override { return steps_.undo(); }
//   ErrorCode Redo() override { return steps_.redo(); }
#pragma once
#include <functional>
#include <memory>

#include "framework/base/error.h"
#include "framework/document/history.h"

namespace vr {

// Runs `takeBack` after a failure, and clears the document's history if that fails too. Answers `failure`,
// which is the thread's current error again, with its causes.
ErrorCode recoverFrom(ErrorCode failure, QMDoc&, const std::function<ErrorCode()>& takeBack);

class CommandSteps {
 public:
  explicit CommandSteps(QMDoc& document) : document_(document) {}

  // Checks the step, does it and keeps it; a null step is nothing to do. After a failure all earlier steps
  // are undone. Steps that are not done when this is called are dropped, so a command may build its steps
  // anew.
  ErrorCode run(std::unique_ptr<QMCommand>);
  // For a failure of the owner's own work between its steps: undoes those that are done, and answers the
  // code.
  ErrorCode abandon(ErrorCode failure);

  // ---- Steps that are collected first and run later
  void add(std::unique_ptr<QMCommand>);  // A null step is left out.
  ErrorCode check();                     // Checks those that are not done, up to the first that refuses.
  enum class Checks { AreDone, BeforeEach };
  ErrorCode runAdded(Checks);  // Does those that are not done. It fails as `run` does.

  // ---- In the history
  enum class Order { LastToFirst, FirstToLast };
  ErrorCode undo(Order = Order::LastToFirst);  // Stops at a failure, after which the history is of no use.
  ErrorCode redo();                            // After a failure those that were redone are undone again.
  bool canUndo() const;                        // Whether all can; true without steps.
  bool blocksUndo() const;                     // Whether any does.
  bool isEmpty() const { return steps_.IsEmpty(); }

 private:
  ErrorCode advance(const std::function<ErrorCode(QMCommand&)>& perform);

  QMDoc& document_;
  QMOwnerArray<QMCommand> steps_;
  int32_t done_ = 0;  // So many steps, counted from the first, are in effect.
};

}  // namespace vr
