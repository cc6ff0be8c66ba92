#include "platform/window/standard_dialogs.h"

#include "platform/base/error.h"

namespace vr {

const DialogTemplate& standardDialog(uint16_t id) {
  if (auto* t = resources().dialog(id)) return *t;
  static const Resources folder = loadResources(resourceFolder()).value_or(Resources());
  auto* t = folder.dialog(id);
  if (!t) throw CResourceException("dialog " + std::to_string(id) + " is missing");
  return *t;
}

}  // namespace vr
