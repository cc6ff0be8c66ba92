// Delete objects. Undo brings them back at their old places; only subreports are gone for good.
#pragma once
#include <span>

#include "report/commands/command_groups.h"
#include "report/commands/kept_object.h"

namespace vr {

class ClearObjectCommand : public ObjectCommand {
 public:
  // `Follows`: where placement is not free, the guidelines of the section get the room that is left to them.
  enum class Layout { Stays, Follows };
  ClearObjectCommand(RDReportDocument&, const RDReportObject&, Layout = Layout::Stays);

  bool CanUndo() const override { return canUndo_; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  bool canUndo_;
  Layout layout_;
  KeptObject kept_;
  CommandSteps arrangement_;
};

class ClearObjectsCommand : public QMUndoGroupCommand {
 public:
  ClearObjectsCommand(RDReportDocument&, std::span<RDReportObject* const>);

  ErrorCode Check() override { return 0; }  // The children are made, and checked, only in Do.
  bool CanUndo() const override { return canUndo_; }
  bool BlocksUndo() const override { return !canUndo_; }
  ErrorCode Do() override;

 private:
  std::vector<std::unique_ptr<AwaitedObject>> objects_;  // Only until they are cleared.
  bool canUndo_;
};

}  // namespace vr
