// How an object looks: its format, border, highlighting, and the part of a picture that shows.
#pragma once
#include "framework/picture/picture_scale.h"
#include "report/commands/snapshot.h"
#include "report/commands/value_command.h"
#include "report/formats/border.h"

namespace vr {

class RDFieldFormat;
class RDFontColour;
class RDReportObjectFormat;

// Replaces one of an object's formats, with its formulas.
template <class Format>
class FormatCommand : public ValueCommand<Snapshot, ObjectCommand> {
 public:
  FormatCommand(RDReportDocument&, const RDReportObject&, const Format&);

 private:
  ErrorCode get(Snapshot&) const override;
  ErrorCode set(const Snapshot&) override;
};
using ChangeObjectFormatCommand = FormatCommand<RDReportObjectFormat>;
using ChangeFieldFormatCommand = FormatCommand<RDFieldFormat>;  // how a field object shows its value
// Of a field or a subreport, which keeps its size, unlike with ChangeFontCommand.
using ChangeFontColourCommand = FormatCommand<RDFontColour>;

// The object gives way where the new border would leave the section, at the left or at the top.
class ChangeAdornmentCommand : public ObjectCommand {
 public:
  ChangeAdornmentCommand(RDReportDocument&, const RDReportObject&, const RDAdornmentType&);
  ChangeAdornmentCommand(RDReportDocument&, const RDReportObject&, const BorderValues&);  // Formulas stay.

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;
  ErrorCode Redo() override { return steps_.redo(); }

 private:
  Snapshot border_;
  CommandSteps steps_;
};

// ---- What else changes with the look

// Replaces all conditions of a field. Only numbers have any: other fields drop them when they are bound anew.
class HighlightingCommand : public ValueCommand<std::vector<HighlightRule>, ObjectCommand> {
 public:
  HighlightingCommand(RDReportDocument&, const RDReportObject& field, std::vector<HighlightRule>);

  ErrorCode Check() override;  // Refuses conditions for a field that is no number.

 private:
  ErrorCode get(std::vector<HighlightRule>&) const override;
  ErrorCode set(const std::vector<HighlightRule>&) override;
};

// Crops and scales a picture, whose size follows.
class ChangePictureFormatCommand : public ObjectCommand {
 public:
  ChangePictureFormatCommand(RDReportDocument&, const RDReportObject& picture, const PictureScale&);

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override { return steps_.undo(); }
  ErrorCode Redo() override { return steps_.redo(); }

 private:
  PictureScale scale_;
  CommandSteps steps_;
};

}  // namespace vr
