#include "platform/system/program.h"

#include <fcntl.h>
#include <pwd.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <fstream>
#include <thread>

#include "platform/base/percent.h"
#include "platform/system/file.h"
#include "platform/system/names.h"

extern char** environ;

namespace vr {

struct Program::State {
  CEvent ended{true};  // stays set
  std::atomic<int> code{0};
};

Program::Program(const std::vector<std::string>& arguments, const std::string& folder) {
  if (arguments.empty() || arguments[0].empty()) return;
  std::vector<char*> argv;
  for (auto& argument : arguments) argv.push_back(const_cast<char*>(argument.c_str()));
  argv.push_back(nullptr);

  // The program starts with what every program expects: no files of ours, no blocked or ignored signals.
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_addclosefrom_np(&files, 3);
  if (!folder.empty()) posix_spawn_file_actions_addchdir_np(&files, folder.c_str());
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  sigset_t none, all;
  sigemptyset(&none);
  sigfillset(&all);
  posix_spawnattr_setsigmask(&attributes, &none);
  posix_spawnattr_setsigdefault(&attributes, &all);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
  pid_t process = 0;
  int error = posix_spawnp(&process, argv[0], &files, &attributes, argv.data(), environ);
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&files);
  if (error) return;

  state_ = std::make_shared<State>();
  auto watch = [state = state_, process] {
    int status = 0;
    while (waitpid(process, &status, 0) < 0 && errno == EINTR) {
    }
    state->code = WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status);
    state->ended.SetEvent();
  };
  try {
    std::thread(watch).detach();
  } catch (const std::system_error&) {
    watch();
  }
}

CSyncObject& Program::ended() const {
  return state_->ended;
}

std::optional<int> Program::exitCode() const {
  if (!state_ || !state_->ended.Lock(0)) return {};
  return state_->code;
}

bool isInternetAddress(const std::string& target) {
  const std::string lower = lowerName(target);
  return lower.starts_with("http://") || lower.starts_with("https://") || lower.starts_with("mailto:");
}

// Mail programs would send any file that an address names as an attachment.
static bool isHarmless(const std::string& address) {
  for (char c : address)
    if (uint8_t(c) <= 0x20 || c == 0x7F) return false;
  return !lowerName(address).starts_with("mailto:") ||
         lowerName(percentDecoded(address)).find("attach") == std::string::npos;
}

bool openDocument(const std::string& target) {
  std::string opened = target;
  if (isInternetAddress(target)) {
    if (!isHarmless(target)) return false;
  } else {
    // Begins with a slash, so it is never taken for an option.
    char* path = realpath(target.c_str(), nullptr);
    if (!path) return false;
    opened = path;
    free(path);
  }
  // Without a desktop, xdg-open ends only with the program that it has found, and the caller may be a window.
  constexpr uint32_t kLatestRefusal = 1000;  // ms; a refusal took 450 on a busy machine
  const Program opener({"xdg-open", opened});
  return opener && (!opener.ended().Lock(kLatestRefusal) || opener.exitCode() == 0);
}

std::optional<std::string> environmentVariable(const char* name) {
  const char* value = getenv(name);
  return value ? std::optional<std::string>(value) : std::nullopt;
}

static std::string fromUserRecord(char* passwd::*field) {
  char buffer[4096];
  passwd record, *found = nullptr;
  return !getpwuid_r(geteuid(), &record, buffer, sizeof buffer, &found) && found ? found->*field : "";
}

std::string homeFolder() {
  auto named = environmentVariable("HOME");
  return named && named->starts_with('/') ? *named : fromUserRecord(&passwd::pw_dir);
}

std::string settingsFolder() {
  auto named = environmentVariable("XDG_CONFIG_HOME");
  return named && named->starts_with('/') ? *named : homeFolder() + "/.config";
}

// Desktops name the user's folders in a file of lines such as XDG_DOCUMENTS_DIR="$HOME/Documents".
static std::string desktopFolder(const std::string& name) {
  std::ifstream file(settingsFolder() + "/user-dirs.dirs");
  std::string start = "XDG_" + name + "_DIR=\"";
  for (std::string line; std::getline(file, line);) {
    if (!line.starts_with(start) || line.find('"', start.size()) == line.npos) continue;
    std::string folder = line.substr(start.size(), line.find('"', start.size()) - start.size());
    return folder.starts_with("$HOME") ? homeFolder() + folder.substr(5) : folder;
  }
  return {};
}

std::string specialFolder(SpecialFolder which) {
  std::string home = homeFolder(), folder;
  switch (which) {
    case SpecialFolder::Desktop: folder = desktopFolder("DESKTOP"); break;
    case SpecialFolder::Documents:
      folder = desktopFolder("DOCUMENTS");
      if (folder.empty()) folder = fileExists(home + "/Documents") ? home + "/Documents" : home;
      break;
    case SpecialFolder::Favorites:
    case SpecialFolder::Recent: break;  // desktops keep lists of these, not folders
  }
  return fileExists(folder) ? folder : std::string();
}

}  // namespace vr
