// Gives a cross-tab another description: its rows, its columns and how they look.
#pragma once
#include <memory>

#include "report/commands/report_command.h"

namespace vr {

struct CrossTabDescription;

class CrossTabLayoutCommand : public ObjectCommand {
 public:
  CrossTabLayoutCommand(RDReportDocument&, const RDReportObject& crossTab,
                        std::shared_ptr<const CrossTabDescription>);

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;

 private:
  std::shared_ptr<const CrossTabDescription> description_;
};

}  // namespace vr
