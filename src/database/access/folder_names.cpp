#include "database/access/folder_names.h"

#include <chrono>
#include <map>
#include <memory>
#include <mutex>
#include <unordered_map>

#include "framework/base/text.h"

namespace vr {
namespace {

namespace fs = std::filesystem;

using NamesByCapitals = std::unordered_map<std::string, std::string>;

using Clock = std::chrono::steady_clock;

struct Listing {
  fs::file_time_type changed;
  Clock::time_point listed;
  std::shared_ptr<const NamesByCapitals> names;
};

constexpr size_t kMostListings = 8;
// Some servers and devices never tell a new time, however often a folder changes.
constexpr std::chrono::seconds kLongestUse(2);

// Two changes within one step of a file system's clock leave the same time. Some know whole seconds only.
std::chrono::milliseconds clockStepOf(fs::file_time_type time) {
  const bool isWholeSecond = time == std::chrono::floor<std::chrono::seconds>(time);
  return std::chrono::milliseconds(isWholeSecond ? 2000 : 100);
}

std::shared_ptr<const NamesByCapitals> listFolder(const fs::path& folder, std::error_code& failure) {
  auto names = std::make_shared<NamesByCapitals>();
  for (fs::directory_iterator entry(folder, failure), end; entry != end; entry.increment(failure)) {
    const std::string name = entry->path().filename().string();
    const auto [known, isNew] = names->try_emplace(upperText(name), name);
    if (!isNew && name < known->second) known->second = name;
  }
  return names;
}

std::shared_ptr<const NamesByCapitals> namesIn(const fs::path& folder) {
  static std::mutex changing;  // Nobody waits for another's folder: that may lie on a slow server.
  static std::map<fs::path, Listing> listings;
  const fs::file_time_type now = fs::file_time_type::clock::now();
  std::error_code failure;
  const fs::file_time_type changed = fs::last_write_time(folder, failure);
  if (failure) return std::make_shared<NamesByCapitals>();
  {
    const std::lock_guard lock(changing);
    const auto known = listings.find(folder);
    if (known != listings.end() && known->second.changed == changed &&
        Clock::now() - known->second.listed < kLongestUse)
      return known->second.names;
  }
  std::shared_ptr<const NamesByCapitals> names = listFolder(folder, failure);
  if (failure || now - changed < clockStepOf(changed)) return names;
  const std::lock_guard lock(changing);
  if (listings.size() >= kMostListings) listings.clear();
  listings[folder] = {changed, Clock::now(), names};
  return names;
}

}  // namespace

std::string findNameInFolder(const fs::path& folder, const std::string& name) {
  std::error_code failure;  // The program may go to another folder.
  const auto names = namesIn(folder.empty() ? fs::current_path(failure) : fs::absolute(folder, failure));
  const auto found = names->find(upperText(name));
  return found == names->end() ? "" : found->second;
}

}  // namespace vr
