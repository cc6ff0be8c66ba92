#pragma once
#include <cstdint>
#include <string_view>

namespace vr {

// Some failures are told where they happen, such as those of a database. Whoever tells what a call answers
// watches it, and does not repeat them. Any thread may watch.
class MessageWatch {
 public:
  MessageWatch();
  // Whether there was a message box since then, and the last one had this text.
  bool HasShown(std::string_view text) const;

  static void Note(std::string_view text);  // by whoever shows a box

 private:
  const uint32_t boxesBefore_;
};

}  // namespace vr
