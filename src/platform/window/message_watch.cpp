#include "platform/window/message_watch.h"

#include <mutex>
#include <string>

namespace vr {
namespace {

struct ShownBoxes {
  std::mutex mutex;
  uint32_t count = 0;
  std::string lastText;
};

ShownBoxes& shownBoxes() {
  static auto& boxes = *new ShownBoxes;  // boxes are also shown while the process ends
  return boxes;
}

uint32_t countShownBoxes() {
  std::lock_guard lock(shownBoxes().mutex);
  return shownBoxes().count;
}

}  // namespace

MessageWatch::MessageWatch() : boxesBefore_(countShownBoxes()) {}

bool MessageWatch::HasShown(std::string_view text) const {
  std::lock_guard lock(shownBoxes().mutex);
  return shownBoxes().count != boxesBefore_ && shownBoxes().lastText == text;
}

void MessageWatch::Note(std::string_view text) {
  std::lock_guard lock(shownBoxes().mutex);
  ++shownBoxes().count;
  shownBoxes().lastText = text;
}

}  // namespace vr
