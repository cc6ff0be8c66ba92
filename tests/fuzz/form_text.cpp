// Any text is read as the form of a data environment without harm, and what it lists can be asked for.
#include "designer/database/environment/command_text.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const auto form = DsrReadForm({reinterpret_cast<const char*>(data), size});
  if (!form) return 0;
  const DataEnvironmentRecord environment(*form);
  for (const DeCommand& command : environment.GetCommands()) {
    DeGetShapeText(environment, command);
    environment.ResolveControlField(command.name, "field");
    environment.ResolveControlField(command.groupingName, "field");
  }
  if (environment.GetCommands().empty()) return 0;
  const std::string& first = environment.GetCommands().front().name;
  for (size_t level = 0; environment.GetCommandForLevel(first, level); ++level) {
  }
  return 0;
}
