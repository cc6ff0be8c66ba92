#include "platform/system/held_folder.h"

#include <fcntl.h>
#include <stdlib.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <map>
#include <mutex>
#include <set>

#include "platform/system/file.h"

namespace vr {
namespace {

constexpr char kDrawn[] = "XXXXXX", kAnyDrawn[] = "??????";
// The sticky bit says that whoever made the folder has locked it. Others must not be taken for abandoned.
constexpr mode_t kOnlyOwner = 0700, kIsHeld = kOnlyOwner | S_ISVTX;

// Where the file system knows no locks or refuses the bit, a folder stays after a crash.
int openFolder(const std::string& path) {
  return open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
}
int hold(const std::string& path) {
  const int folder = openFolder(path);
  if (folder >= 0 && !flock(folder, LOCK_SH)) static_cast<void>(!fchmod(folder, kIsHeld));
  return folder;
}
bool isAbandoned(int folder) {
  struct stat status;
  return !fstat(folder, &status) && status.st_uid == geteuid() && (status.st_mode & 07777) == kIsHeld &&
         !flock(folder, LOCK_EX | LOCK_NB);
}

void removeAll(const std::string& path) {
  std::error_code ignored;
  std::filesystem::remove_all(path, ignored);
}

void removeAbandoned(const std::string& start) {
  const size_t slash = start.rfind('/');
  const std::string within = start.substr(0, slash);
  for (const std::string& name : filesIn(within, start.substr(slash + 1) + kAnyDrawn)) {
    const std::string path = within + "/" + name;
    const int folder = openFolder(path);
    if (folder < 0) continue;
    if (isAbandoned(folder)) removeAll(path);
    close(folder);
  }
}

struct Folders {
  std::mutex turn;
  std::set<std::string> cleared;    // the starts of paths
  std::map<std::string, int> held;  // their descriptors
};
Folders& folders() {  // Some folders go while the process ends.
  static auto& all = *new Folders;
  return all;
}

// The lock goes last.
template <class End>
void letGo(const std::string& path, End end) {
  int folder = -1;
  {
    const std::lock_guard turn(folders().turn);
    const auto found = folders().held.find(path);
    if (found == folders().held.end()) return;
    folder = found->second;
    folders().held.erase(found);
  }
  end(folder);
  if (folder >= 0) close(folder);
}

}  // namespace

std::string makeHeldFolder(const std::string& start) {
  Folders& all = folders();
  {
    const std::lock_guard turn(all.turn);
    if (all.cleared.insert(start).second) removeAbandoned(start);
  }
  std::string path = start + kDrawn;
  if (!mkdtemp(path.data())) throwFileError(path, errno);
  const std::lock_guard turn(all.turn);
  all.held[path] = hold(path);
  return path;
}

void removeHeldFolder(const std::string& path) {
  letGo(path, [&](int) { removeAll(path); });
}

void giveHeldFolderAway(const std::string& path) {
  letGo(path, [](int folder) { static_cast<void>(!fchmod(folder, kOnlyOwner)); });
}

}  // namespace vr
