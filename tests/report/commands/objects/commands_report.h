// What the tests of object commands ask of a report.
#pragma once
#include <doctest/doctest.h>

#include "report/commands/report_command.h"
#include "report/objects/design.h"

namespace vr {

// Builds a command from the report's document and the given arguments, and submits it. The noted
// changes are cleared first, so a test sees only those of its last command.
struct CommandsReport : Design {
  template <class Command, class... Arguments>
  ErrorCode submit(Arguments&&... arguments) {
    changes.clear();
    return document().SubmitCommand(
        std::make_unique<Command>(document(), std::forward<Arguments>(arguments)...));
  }
  std::vector<std::string> undoNames() const {
    QMStringArray names;
    document().GetUndoNames(names);
    return {names.begin(), names.end()};
  }
  // Groups count from 0, and the section must exist.
  RDSection& section(AreaKind kind, bool header, uint16_t group = 0) const {
    return *definition().GetSection(kind, 0, group, header);
  }
};

using Codes = std::vector<int32_t>;
using Names = std::vector<std::string>;

}  // namespace vr
