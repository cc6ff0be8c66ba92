/*
 * Runs a list of commands as one, where done_ counts the steps that stand done: advance raises it,
 * and undo takes those steps back and sets it to zero. If a step fails, abandon undoes the ones
 * before it and returns the first error.
 */
#include "report/commands/command_steps.h"

#include <algorithm>
#include <utility>

#include "framework/document/document.h"

namespace vr {

ErrorCode recoverFrom(ErrorCode failure, QMDoc& document, const std::function<ErrorCode()>& takeBack) {
  // The error is saved first, because taking back can set another. If that fails too, the history
  // no longer fits the document and is cleared.
  const QMErrorInfoPtr chain = QMMakeCurrentError(failure);
  if (guarded(takeBack)) document.GetRootDocument().ClearHistory();
  return QMSetCurrentError(chain);
}

// Steps behind done_ have been undone, and a new step takes their place.
ErrorCode CommandSteps::run(std::unique_ptr<QMCommand> step) {
  while (steps_.GetSize() > done_) steps_.DeleteAt(steps_.GetSize() - 1);
  if (auto e = guarded([&] { add(std::move(step)); })) return abandon(e);
  return runAdded(Checks::BeforeEach);
}

ErrorCode CommandSteps::abandon(ErrorCode failure) {
  return recoverFrom(failure, document_, [&] { return undo(); });
}

void CommandSteps::add(std::unique_ptr<QMCommand> step) {
  if (step) steps_.Add(std::move(step));
}

ErrorCode CommandSteps::check() {
  for (int32_t i = done_; i < steps_.GetSize(); ++i)
    if (auto e = steps_[i]->Check()) return e;
  return 0;
}

ErrorCode CommandSteps::runAdded(Checks checks) {
  return advance([checks](QMCommand& step) -> ErrorCode {
    if (checks == Checks::BeforeEach)
      if (auto e = step.Check()) return e;
    return step.Do();
  });
}

ErrorCode CommandSteps::undo(Order order) {
  // Reset first, so even after a failed Undo no step counts as done.
  const int32_t count = std::exchange(done_, 0);
  for (int32_t i = 0; i < count; ++i)
    if (auto e = steps_[order == Order::FirstToLast ? i : count - 1 - i]->Undo()) return e;
  return 0;
}

ErrorCode CommandSteps::redo() {
  return advance(&QMCommand::Redo);
}

bool CommandSteps::canUndo() const {
  return std::ranges::all_of(steps_, &QMCommand::CanUndo);
}

bool CommandSteps::blocksUndo() const {
  return std::ranges::any_of(steps_, &QMCommand::BlocksUndo);
}

// The step that fails has taken back its own changes.
ErrorCode CommandSteps::advance(const std::function<ErrorCode(QMCommand&)>& perform) {
  for (; done_ < steps_.GetSize(); ++done_)
    if (auto e = guarded([&] { return perform(*steps_[done_]); })) return abandon(e);
  return 0;
}

}  // namespace vr
