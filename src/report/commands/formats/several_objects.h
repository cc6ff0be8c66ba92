// Change the looks of several objects at once. This cannot be undone, and nobody is asked.
#pragma once
#include <functional>
#include <span>
#include <string>

#include "framework/draw/char_format.h"
#include "model/enums.h"
#include "report/commands/report_command.h"

namespace vr {

class SeveralObjectsCommand : public ReportCommand {
 public:
  using Objects = std::span<RDReportObject* const>;

  bool BlocksUndo() const override { return false; }
  ErrorCode Do() override;

 protected:
  // The change leaves out those that it does not suit.
  SeveralObjectsCommand(RDReportDocument&, Objects, std::function<ErrorCode(Objects)> change);

 private:
  std::vector<std::unique_ptr<AwaitedObject>> objects_;  // Only until they are changed.
  std::function<ErrorCode(Objects)> change_;
};

// Aligns the values of fields, and all paragraphs of texts.
struct AlignObjectsCommand : SeveralObjectsCommand {
  AlignObjectsCommand(RDReportDocument&, Objects, VRAlignment);
};

// ---- The fonts of fields and texts
struct ChangeObjectsFontCommand : SeveralObjectsCommand {
  ChangeObjectsFontCommand(RDReportDocument&, Objects, FontCharFormat changes);
};
struct ChangeObjectsFontNameCommand : SeveralObjectsCommand {
  ChangeObjectsFontNameCommand(RDReportDocument&, Objects, std::string face);
};
struct ChangeObjectsFontSizeCommand : SeveralObjectsCommand {
  ChangeObjectsFontSizeCommand(RDReportDocument&, Objects, int32_t points);
};
struct ChangeObjectsFontStyleCommand : SeveralObjectsCommand {
  ChangeObjectsFontStyleCommand(RDReportDocument&, Objects, VRChangeFontStyle, bool on);
};

}  // namespace vr
