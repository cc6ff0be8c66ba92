#include "database/access/registry/shown_server_type.h"

#include "framework/app/message.h"

namespace vr {

std::string DBShownServerType(const std::string& serverType) {
  constexpr uint32_t kCommands = 50107;  // the id of a text
  constexpr std::string_view kStoredName = "Vivuda Zero";
  if (!serverType.starts_with(kStoredName)) return serverType;
  return resourceText(kCommands) + serverType.substr(kStoredName.size());
}

}  // namespace vr
