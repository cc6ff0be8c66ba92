// What all commands share that put a new object into a section. A derived class only makes the object.
#pragma once
#include "report/commands/command_steps.h"
#include "report/commands/kept_object.h"
#include "report/commands/placement.h"
#include "report/commands/report_command.h"

namespace vr {

class InsertObjectCommand : public ReportCommand {
 public:
  // An empty rectangle becomes as large as the object wants to be.
  InsertObjectCommand(RDReportDocument&, int32_t nameId, const RDSection&, const Rect&);

  bool CanUndo() const override { return true; }
  void SeekFreePlace(FreePlace sought) { sought_ = sought; }
  // An object that finds no room answers error::insertedObjectNotPlaced.
  ErrorCode Do() override;
  ErrorCode Undo() override { return steps_.undo(); }
  ErrorCode Redo() override { return steps_.redo(); }
  // Where the object stands, once the command was done.
  const ObjectLocation& GetLocation() const { return location_; }

 protected:
  // Makes an object for the section, which it does not enter. It may change the rectangle that was asked for.
  virtual ErrorCode BuildObject(RDSection&, Rect&, std::unique_ptr<RDReportObject>&) = 0;

 private:
  ErrorCode place(RDSection&, Rect, std::unique_ptr<RDReportObject>);

  int32_t section_;  // its index
  Rect rect_;
  FreePlace sought_ = FreePlace::NotSought;
  ObjectLocation location_;
  CommandSteps steps_;
};

}  // namespace vr
