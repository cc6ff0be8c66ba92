// Brings an object before the others of its section, or behind them.
#pragma once
#include "report/commands/report_command.h"

namespace vr {

class StackingOrderCommand : public ObjectCommand {
 public:
  // The name tells the way: textId::bringForward, bringToFront, sendBackward or sendToBack.
  StackingOrderCommand(RDReportDocument& report, const RDReportObject& object, int32_t nameId)
      : ObjectCommand(report, nameId, object), nameId_(nameId) {}

  bool CanUndo() const override { return true; }
  ErrorCode Do() override;  // Answers error::notSupported if the object lies as far as it can.
  ErrorCode Undo() override { return moveTo(oldPlace_); }
  ErrorCode Redo() override { return moveTo(newPlace_); }

 private:
  ErrorCode moveTo(uint16_t place);

  int32_t nameId_;
  uint16_t oldPlace_ = 0, newPlace_ = 0;
};

}  // namespace vr
