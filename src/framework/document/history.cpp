// The commands of a tree of documents. Whoever hears of a change may end the history while a command runs.
#include "framework/document/history.h"

#include "framework/app/message.h"
#include "framework/document/document.h"
#include "framework/document/running_command.h"

namespace vr {

// Head of this thread's chain of running commands, linked through outer_; null while none runs.
thread_local const RunningCommand* RunningCommand::innermost_ = nullptr;

RunningCommand::RunningCommand(const QMDoc& document)
    : root_(document.GetRootDocument()), outer_(std::exchange(innermost_, this)) {}
RunningCommand::~RunningCommand() {
  innermost_ = outer_;
}

// Walks outward from the innermost command and compares root documents. If a command of tree A
// starts one of tree B, both trees count as running.
bool isCommandRunning(const QMDoc& document) {
  const RunningCommand* one = RunningCommand::innermost_;
  while (one && &one->root_ != &document.GetRootDocument()) one = one->outer_;
  return one;
}

// What a command answers for one of its moves.
template <class F>
static ErrorCode perform(const QMDoc& root, F move) {
  const RunningCommand running(root);
  return guarded(move);
}

// Neither calls Check nor touches the list of commands, yet isCommandRunning sees it while Do
// runs.
ErrorCode doWithoutHistory(QMCommand&& command) {
  return perform(command.document.GetRootDocument(), [&] { return command.Do(); });
}

std::string QMCommand::GetName() const {
  return nameId == kNoName ? "Command" : resourceText(uint32_t(nameId));
}

ErrorCode QMCommand::Undo() {
  return error::notImplemented;
}

// Hands out shared ownership, so a command outlives a history that is cleared while it runs. Null
// past the end, which Redo takes as nothing to redo.
std::shared_ptr<QMCommand> QMDoc::commandAt(size_t index) const {
  return index < commands_.size() ? commands_[index] : nullptr;
}

// Lowers doneCommands_ first, so that it does not exceed the list's size when a command's
// destructor looks at the history.
void QMDoc::keepCommands(size_t count) {
  doneCommands_ = std::min(doneCommands_, count);
  while (commands_.size() > count) {
    std::shared_ptr<QMCommand> last = std::move(commands_.back());  // out of the list before it ends
    commands_.pop_back();
  }
}

void QMDoc::ClearHistory() {
  GetRootDocument().keepCommands(0);
}

void QMDoc::TruncateRedo() {
  QMDoc& root = GetRootDocument();
  root.keepCommands(root.doneCommands_);
}

ErrorCode QMDoc::SubmitCommand(std::unique_ptr<QMCommand> command) {
  if (IsSaving()) return QMSetError(error::fileInUse);
  QMDoc& root = GetRootDocument();  // the command may close this document
  if (auto e = guarded([&] { return command->Check(); })) return e;
  if (auto e = perform(root, [&] { return command->Do(); })) return e;
  // Not before Do has succeeded: a failed command leaves what can be redone. Afterwards the list
  // ends at doneCommands_, so the new command goes in at that index.
  root.TruncateRedo();
  // What cannot be undone, or not be kept for it, ends the history: nothing before it can be undone either.
  if (command->CanUndo() && !guarded([&] { root.commands_.push_back(std::move(command)); }))
    ++root.doneCommands_;
  else
    root.ClearHistory();
  return 0;
}

ErrorCode QMDoc::Undo() {
  if (IsSaving()) return QMSetError(error::fileInUse);
  QMDoc& root = GetRootDocument();
  const size_t done = root.doneCommands_;
  if (!done) return 0;
  std::shared_ptr<QMCommand> command = root.commands_[done - 1];
  ErrorCode e = perform(root, [&] { return command->Undo(); });
  // The count alone is not enough: with 2 done, a cleared history that has got 2 new commands
  // counts 2 again, but holds another command at index 1. An error clears the undone commands as
  // well as the done ones.
  if (e || root.doneCommands_ != done || root.commandAt(done - 1) != command)
    root.ClearHistory();
  else
    --root.doneCommands_;
  return e;
}

ErrorCode QMDoc::Redo() {
  if (IsSaving()) return QMSetError(error::fileInUse);
  QMDoc& root = GetRootDocument();
  const size_t done = root.doneCommands_;
  std::shared_ptr<QMCommand> command = root.commandAt(done);
  if (!command) return 0;
  ErrorCode e = perform(root, [&] { return command->Redo(); });
  // Tested before the error, since doneCommands_ may no longer mark the place of this command. If
  // just the command failed, those done before it can still be undone.
  if (root.doneCommands_ != done || root.commandAt(done) != command)
    root.ClearHistory();
  else if (e)
    root.TruncateRedo();
  else
    ++root.doneCommands_;
  return e;
}

bool QMDoc::GetUndoName(std::string& name) const {
  const QMDoc& root = GetRootDocument();
  if (root.doneCommands_) name = root.commands_[root.doneCommands_ - 1]->GetName();
  return root.doneCommands_ > 0;
}

bool QMDoc::GetRedoName(std::string& name) const {
  const QMDoc& root = GetRootDocument();
  std::shared_ptr<QMCommand> next = root.commandAt(root.doneCommands_);
  if (next) name = next->GetName();
  return next != nullptr;
}

int QMDoc::GetUndoNames(QMStringArray& names) const {
  const QMDoc& root = GetRootDocument();
  names.RemoveAll();
  // Starts with the newest: with 3 done the indices are 2, 1, 0, so the first name is that of
  // GetUndoName.
  for (size_t i = root.doneCommands_; i--;) names.Add(root.commands_[i]->GetName());
  return names.GetSize();
}

int QMDoc::GetRedoNames(QMStringArray& names) const {
  const QMDoc& root = GetRootDocument();
  names.RemoveAll();
  for (size_t i = root.doneCommands_; i < root.commands_.size(); ++i) names.Add(root.commands_[i]->GetName());
  return names.GetSize();
}

}  // namespace vr
