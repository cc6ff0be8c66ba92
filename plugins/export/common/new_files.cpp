#include "plugins/export/common/new_files.h"

#include <fcntl.h>
#include <stdlib.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

#include "platform/system/file_rights.h"
#include "plugins/export/common/failure.h"
#include "plugins/export/common/output.h"

namespace vr {

namespace {

constexpr std::string_view kStaging = ".~vr-export-", kDrawn = "XXXXXX";  // mkdtemp draws the latter

// Other computers hear of locks on the files of a network folder, but not of those on folders.
int openLock(const std::string& staging, int flags = 0) {
  return open((staging + "/.~lock").c_str(), O_RDWR | O_NOFOLLOW | O_CLOEXEC | flags, 0600);
}

// Where the file system knows no locks, all of them stay.
void removeAbandoned(const std::string& folder) {
  std::error_code ignored;
  for (std::filesystem::directory_iterator entry(folder, ignored), end; !ignored && entry != end;
       entry.increment(ignored)) {
    const std::string name = entry->path().filename();
    if (!name.starts_with(kStaging) || name.size() != kStaging.size() + kDrawn.size()) continue;
    const int found = openLock(entry->path());
    if (found < 0) continue;
    std::error_code kept;
    if (!flock(found, LOCK_EX | LOCK_NB)) std::filesystem::remove_all(entry->path(), kept);
    close(found);
    std::filesystem::remove(entry->path(), kept);  // A network folder keeps open files until now.
  }
}

}  // namespace

NewFiles::NewFiles(const std::string& firstFile)
    : folder_(std::filesystem::absolute(firstFile).parent_path().string()) {
  removeAbandoned(folder_);
  makeStaging();
  if (staging_.empty())
    throw ExportFailure(textId::exportCannotWrite, {firstFile, std::generic_category().message(errno)});
}

// Before it is locked, another export may take the new folder for an abandoned one.
void NewFiles::makeStaging() {
  do {
    if (inUse_ >= 0) close(inUse_);
    staging_ = folder_ + '/' + std::string(kStaging) + std::string(kDrawn);
    if (!mkdtemp(staging_.data())) return staging_.clear();
    inUse_ = openLock(staging_, O_CREAT);
  } while ((flock(inUse_, LOCK_EX | LOCK_NB) && errno == EWOULDBLOCK) || access(staging_.c_str(), F_OK));
}

NewFiles::~NewFiles() {
  std::error_code ignored;
  if (inUse_ >= 0) close(inUse_);
  if (!staging_.empty()) std::filesystem::remove_all(staging_, ignored);
}

std::string NewFiles::Add(const std::string& name) {
  ownOutput(folder_ + '/' + name);  // Fails where this file could not take its place, while none has changed.
  names_.push_back(name);
  return staging_ + '/' + name;
}

void NewFiles::Publish() {
  std::vector<std::string> moved;
  std::vector<std::unique_ptr<FormatOutput>> copied;  // A link stays a link, and may lead to another drive.
  for (const std::string& name : names_) {
    if (std::filesystem::is_symlink(folder_ + '/' + name)) {
      copied.push_back(ownOutput(folder_ + '/' + name));
      copied.back()->writeFile(staging_ + '/' + name);
    } else {
      keepRights(name);
      moved.push_back(name);
    }
  }
  for (const std::string& name : moved) std::filesystem::rename(staging_ + '/' + name, folder_ + '/' + name);
  for (const std::unique_ptr<FormatOutput>& output : copied) output->finish();
}

// Who may read or write a file may do so after it was written over.
void NewFiles::keepRights(const std::string& name) const {
  const std::optional<FileRights> rights = FileRights::of(folder_ + '/' + name);
  if (!rights && errno == ENOENT) return;
  const int file = open((staging_ + '/' + name).c_str(), O_RDONLY | O_CLOEXEC);
  const bool isGiven = rights && file >= 0 && rights->giveTo(file);
  const int failure = errno;
  if (file >= 0) close(file);
  if (!isGiven)
    throw ExportFailure(textId::exportCannotWrite, {name, std::generic_category().message(failure)});
}

}  // namespace vr
