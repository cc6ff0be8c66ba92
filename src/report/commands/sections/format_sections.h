// All that a person did to the sections of a report in one dialog, as one command.
#pragma once
#include "report/commands/command_groups.h"
#include "report/commands/sections/detail_layout.h"

namespace vr {

class RDArea;
class RDSectionOptions;

struct SectionAction {
  enum class Kind : int32_t { Delete, InsertBelow, MergeBelow, MoveUp, MoveDown };
  Kind kind;
  const RDArea* area;
  int32_t place;  // In the area, as the earlier actions left it.
};

// The new options of an area, of a section, or of an area together with its only section.
struct SectionListItem {
  const RDArea* area;
  int32_t place;  // The section's place in its area, when all actions are done.
  std::unique_ptr<const RDSectionOptions> options;
  bool changed = false;
};

struct SectionFormatting {
  std::vector<SectionAction> actions;
  std::vector<SectionListItem> items;
  bool multipleColumns = false;
  SectionLayoutRecord layout;
};

class FormatSectionsCommand : public QMStepwiseGroupCommand {
 public:
  FormatSectionsCommand(RDReportDocument&, SectionFormatting);

  // A subreport in an area from which a section is deleted is taken to be gone for good.
  bool CanUndo() const override { return canUndo_; }
  bool BlocksUndo() const override { return !canUndo_; }
  ErrorCode Do() override;
  ErrorCode Undo() override;
  ErrorCode Redo() override;

 private:
  ErrorCode format(const SectionFormatting&);
  ErrorCode changeOptions(const SectionListItem&);
  ErrorCode changeLayout(const SectionFormatting&);

  std::optional<SectionFormatting> wanted_;  // Only until it is done.
  bool canUndo_;
};

}  // namespace vr
