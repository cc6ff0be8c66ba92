#pragma once
#include <cstdint>
#include <string_view>

namespace vr {

// Some failures are told where they happen, such as those of a database. Whoever tells what a call answers
// watches it, and does not repeat them. Some calls answer no more than that they have failed: the watch knows
// whether the user has cancelled them. Any thread may watch.
class MessageWatch {
 public:
  MessageWatch();
  // Whether there was a message box since then, and the last one had this text.
  bool HasShown(std::string_view text) const;
  bool HasShownAny() const;
  // Whether the user has since then cancelled what a call needed from him.
  bool HasCancelled() const;

  static void Note(std::string_view text);  // by whoever shows a box
  static void NoteCancel();                 // by whoever answers only that it has failed

 private:
  const uint32_t boxesBefore_, cancelsBefore_;
};

}  // namespace vr
