/*
 * Keeps counts of shown boxes and of cancels for the whole process. A watch copies both when it is
 * made, and later asks whether they differ. The box count and the last text change together under
 * one mutex; the cancels are a lone atomic.
 */
#include "platform/window/message_watch.h"

#include <atomic>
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

std::atomic<uint32_t> cancels = 0;

}  // namespace

MessageWatch::MessageWatch() : boxesBefore_(countShownBoxes()), cancelsBefore_(cancels) {}

// Reads the count directly, as countShownBoxes would lock the same mutex again.
bool MessageWatch::HasShown(std::string_view text) const {
  std::lock_guard lock(shownBoxes().mutex);
  return shownBoxes().count != boxesBefore_ && shownBoxes().lastText == text;
}

bool MessageWatch::HasShownAny() const {
  return countShownBoxes() != boxesBefore_;
}

bool MessageWatch::HasCancelled() const {
  return cancels != cancelsBefore_;
}

void MessageWatch::NoteCancel() {
  ++cancels;
}

void MessageWatch::Note(std::string_view text) {
  std::lock_guard lock(shownBoxes().mutex);
  ++shownBoxes().count;
  shownBoxes().lastText = text;
}

}  // namespace vr
