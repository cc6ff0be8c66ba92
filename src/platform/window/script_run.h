// What asks the user asks the scripts first.
#pragma once
#include <optional>
#include <string_view>

namespace vr {

struct ModalPeer;

struct ScriptRun {
  static bool waiting();          // scripts or answers are queued: there is somebody to ask
  static void begin(ModalPeer&);  // the dialog is open. Its script runs; without one, and without a person, it is cancelled
  // A message box with this text: the answer that was queued. None: a person decides, if there is one.
  static std::optional<int> answerTo(std::string_view message);
};

}  // namespace vr
