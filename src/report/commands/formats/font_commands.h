// The font and the colour of a field or a text, and the alignment of a text.
#pragma once
#include <vector>

#include "framework/draw/char_format.h"
#include "framework/draw/font_key.h"
#include "model/enums.h"
#include "report/commands/value_command.h"

namespace vr {

// The object also gets the size at which it shows as much as before.
class ChangeFontCommand : public ObjectCommand {
 public:
  // Changes what the format's mask names, and the colour if there is one.
  ChangeFontCommand(RDReportDocument&, const RDReportObject&, FontCharFormat changes,
                    std::optional<Color> = {});

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override { return steps_.undo(); }
  ErrorCode Redo() override { return steps_.redo(); }

 private:
  ErrorCode makeRoom(const RDReportObject&, const LogicalFont&);

  FontCharFormat changes_;
  std::optional<Color> colour_;
  CommandSteps steps_;
};
// In a text all runs and fields change, whatever fonts they have.
using ChangeTextFontCommand = ChangeFontCommand;

// There is one entry for each paragraph; a single one holds for all.
class ChangeTextFormatCommand : public ValueCommand<std::vector<int32_t>, ObjectCommand> {
 public:
  ChangeTextFormatCommand(RDReportDocument&, const RDReportObject& text, VRAlignment);

 private:
  ErrorCode get(std::vector<int32_t>&) const override;
  ErrorCode set(const std::vector<int32_t>&) override;
};

}  // namespace vr
