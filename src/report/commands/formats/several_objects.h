// Change the looks of several objects, as one step of the history. Those that a change does not suit are left
// out.
#pragma once
#include <span>
#include <string>

#include "framework/draw/char_format.h"
#include "model/enums.h"
#include "report/commands/command_groups.h"

namespace vr {

class SeveralObjectsCommand : public QMStepwiseGroupCommand {
 public:
  using QMStepwiseGroupCommand::QMStepwiseGroupCommand;
  using Objects = std::span<RDReportObject* const>;

  ErrorCode Do() override;
  ErrorCode Undo() override;
  ErrorCode Redo() override;

 private:
  ErrorCode tell(ErrorCode) const;
};

// Aligns the values of fields, and all paragraphs of texts.
struct AlignObjectsCommand : SeveralObjectsCommand {
  AlignObjectsCommand(RDReportDocument&, Objects, VRAlignment);
};

// ---- The fonts of fields and texts
struct ChangeObjectsFontCommand : SeveralObjectsCommand {
  ChangeObjectsFontCommand(RDReportDocument&, Objects, const FontCharFormat& changes);
};
struct ChangeObjectsFontNameCommand : ChangeObjectsFontCommand {
  ChangeObjectsFontNameCommand(RDReportDocument&, Objects, std::string face);
};
struct ChangeObjectsFontSizeCommand : ChangeObjectsFontCommand {
  ChangeObjectsFontSizeCommand(RDReportDocument&, Objects, int32_t points);
};
struct ChangeObjectsFontStyleCommand : ChangeObjectsFontCommand {
  ChangeObjectsFontStyleCommand(RDReportDocument&, Objects, VRChangeFontStyle, bool on);
};

}  // namespace vr
