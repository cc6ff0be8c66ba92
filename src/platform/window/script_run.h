// What asks the user asks the scripts first.
#pragma once
#include <optional>
#include <string_view>

namespace vr {

struct ModalPeer;

struct ScriptRun {
  static bool waiting();  // scripts or answers are queued: there is somebody to ask
  // The dialog is open: its script runs. Without a script and without a person it is cancelled.
  static void begin(ModalPeer&);
  // A message box with this text: the answer that was queued. None: a person decides, if there is one.
  static std::optional<int> answerTo(std::string_view message);
};

}  // namespace vr
