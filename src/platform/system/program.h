// Other programs, and what the machine tells about itself.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/system/thread.h"

namespace vr {

// A started program; ready for waits once it has ended. It goes on when this object goes.
class Program {
 public:
  // The program and its arguments, as they are: no shell reads them. A program without a folder is looked up
  // in PATH.
  explicit Program(const std::vector<std::string>& arguments, const std::string& folder = {});
  explicit operator bool() const { return state_ != nullptr; }  // whether it was started
  CSyncObject& ended() const;                                   // Only for a program that was started.
  std::optional<int> exitCode() const;  // once it has ended; 128 and the signal's number when it was killed

 private:
  struct State;
  std::shared_ptr<State> state_;
};

// Whether it is an http, https or mailto address. openDocument never takes one for the name of a file.
bool isInternetAddress(const std::string& target);

// Shows an http, https or mailto address or an existing file with the program that the user chose for it.
// False when the target is none of these, or nothing opens it. Waits for that answer, but for a second at
// most.
bool openDocument(const std::string& target);

std::optional<std::string> environmentVariable(const char* name);
std::string homeFolder();
std::string settingsFolder();  // the XDG configuration folder

// Numbered as the callers of QMGetSpecialFolderPath do.
enum class SpecialFolder { Desktop = 0, Documents = 5, Favorites = 6, Recent = 8 };
std::string specialFolder(SpecialFolder);  // empty when there is none

}  // namespace vr
