// How an object looks: its format, border, highlighting, and the part of a picture that shows.
#pragma once
#include "framework/picture/picture_scale.h"
#include "report/commands/snapshot.h"
#include "report/commands/value_command.h"
#include "report/formats/border.h"

namespace vr {

class RDReportObjectFormat;

class ChangeObjectFormatCommand : public ValueCommand<Snapshot, ObjectCommand> {
 public:
  ChangeObjectFormatCommand(RDReportDocument&, const RDReportObject&, const RDReportObjectFormat&);

 private:
  ErrorCode get(Snapshot&) const override;
  ErrorCode set(const Snapshot&) override;
};

// The object gives way where the new border would leave the section, at the left or at the top. Formulas of
// the border stay.
class ChangeAdornmentCommand : public ObjectCommand {
 public:
  ChangeAdornmentCommand(RDReportDocument&, const RDReportObject&, const BorderValues&);

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;
  ErrorCode Redo() override { return steps_.redo(); }

 private:
  BorderValues border_;
  CommandSteps steps_;
};

// Replaces all conditions of a field. Only numbers have any: other fields drop them when they are bound anew.
class HighlightingCommand : public ValueCommand<std::vector<HighlightRule>, ObjectCommand> {
 public:
  HighlightingCommand(RDReportDocument&, const RDReportObject& field, std::vector<HighlightRule>);

  ErrorCode Check() override;  // Refuses conditions for a field that is no number.

 private:
  ErrorCode get(std::vector<HighlightRule>&) const override;
  ErrorCode set(const std::vector<HighlightRule>&) override;
};

// Crops and scales a picture, whose size follows. This cannot be undone, and nobody is asked.
class ChangePictureFormatCommand : public ObjectCommand {
 public:
  ChangePictureFormatCommand(RDReportDocument&, const RDReportObject& picture, const PictureScale&);

  bool BlocksUndo() const override { return false; }
  ErrorCode Do() override;

 private:
  PictureScale scale_;
};

}  // namespace vr
