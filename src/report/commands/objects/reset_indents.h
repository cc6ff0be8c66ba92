// Takes the indents out of a text that has become too narrow for them: those of a field's text, or of every
// paragraph of a text object.
#pragma once
#include <vector>

#include "report/commands/value_command.h"

namespace vr {

struct Indents {
  int32_t firstLine = 0, left = 0, right = 0;
};

// There is one entry for each paragraph; a single one holds for all.
class ResetIndentsCommand : public ValueCommand<std::vector<Indents>, ObjectCommand> {
 public:
  ResetIndentsCommand(RDReportDocument& report, const RDReportObject& object)
      : ValueCommand(std::vector<Indents>(1), report, kNoName, object) {}

  // Whether the new size takes room that the indents of the object's text need.
  static bool IsNeededFor(const RDReportObject&, Size newSize);

 private:
  ErrorCode get(std::vector<Indents>&) const override;
  ErrorCode set(const std::vector<Indents>&) override;
};

}  // namespace vr
