// The dialog in which the user picks a command of the project's data environments.
#pragma once
#include <optional>

#include "designer/database/environment/host_project.h"

namespace vr {

class CWnd;

// Answers the command's place in the list; nothing when the user cancels.
std::optional<size_t> askForDataEnvironmentCommand(CWnd* parent,
                                                   const std::vector<DataEnvironmentItem>& commands);

}  // namespace vr
