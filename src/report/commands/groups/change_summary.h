// Lets an object show another summary of the same field, over the same group; in a cross-tab all cells
// follow. The summary that it showed stays as it is, for others may show it too.
#pragma once
#include "report/commands/groups/summary_choice.h"
#include "report/commands/object_place.h"
#include "report/commands/objects/move_resize.h"
#include "report/commands/report_command.h"
#include "report/formats/highlighting.h"

namespace vr {

class RDFieldObject;

class ChangeSummaryCommand : public ObjectCommand {
 public:
  ChangeSummaryCommand(RDReportDocument&, const RDReportObject&, const SummaryChoice&);

  bool CanUndo() const override { return true; }
  // Answers error::notSupported if the object shows no summary of a group, of the report or of a cross-tab.
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  ErrorCode keep(RDFieldObject&);
  void widen(RDFieldObject&, int32_t neededBefore);

  struct OldLook {
    Snapshot format;
    std::vector<HighlightRule> highlighting;  // Removed when the values are no numbers.
  };

  KeptSummaryChoice choice_;
  ShownSummaries oldSummary_;
  std::vector<OldLook> oldLooks_;  // of all objects whose summary changes
  std::string oldToolTip_;
  std::vector<std::unique_ptr<MoveResizeCommand>> widenings_;  // of objects without room for their new values
};

}  // namespace vr
