// What is done with files by name.
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <cerrno>

#include "platform/base/text.h"
#include "platform/system/file.h"
#include "platform/system/file_rights.h"
#include "platform/system/names.h"
#include "platform/system/private_folder.h"

namespace vr {

// In "/a" the slash is at 0, and cutting there would leave nothing, so the root is spelled out. A
// bare name lies in the current folder.
static std::string folderOf(const std::string& path) {
  size_t slash = path.rfind('/');
  return slash == std::string::npos ? "." : slash ? path.substr(0, slash) : "/";
}

void throwFileError(const std::string& path, int osError) {
  int cause = CFileException::causeOf(osError);
  // ENOENT does not tell whether the file or its folder is missing, so the folder is looked up.
  // The exception gets osError as passed in, whatever access does to errno.
  if (osError == ENOENT && access(folderOf(path).c_str(), F_OK)) cause = CFileException::badPath;
  throw CFileException(cause, path, osError);
}

// O_EXCL lets the system check and take a name in one step, so two processes cannot get the same
// file. The random start merely makes taken names rare; after ffff the digits go on with 0000. The
// caller owns the descriptor.
static TemporaryFile makeNewFile(const std::string& folder, std::string_view prefix,
                                 std::string_view extension, uint32_t rights) {
  constexpr int kTries = 100;
  uint32_t number = 0;
  if (getentropy(&number, 2)) number = uint32_t(getpid());
  for (int i = 0; i < kTries; ++i, ++number) {
    char digits[5];
    snprintf(digits, sizeof digits, "%04x", number & 0xFFFF);
    TemporaryFile file;
    file.path = folder + "/" + std::string(prefix) + digits + std::string(extension);
    file.descriptor = open(file.path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, rights);
    if (file.descriptor >= 0) return file;
    if (errno != EEXIST) throwFileError(file.path, errno);
  }
  throwFileError(folder, EEXIST);
}

TemporaryFile makeTemporaryFile(const std::string& folder, std::string_view prefix,
                                std::string_view extension) {
  return makeNewFile(folder.empty() ? temporaryFolder() : folder, prefix, extension, 0600);
}

static bool takesFiles(const std::string& folder) {
  constexpr uint64_t kLeastRoom = 16 << 20;
  struct statvfs disk;
  // The room is what ordinary users may still fill: 4096 free blocks of 4096 bytes are just
  // enough. Making a file takes the rights to write to the folder and to enter it.
  return !statvfs(folder.c_str(), &disk) && uint64_t(disk.f_bavail) * disk.f_frsize >= kLeastRoom &&
         !access(folder.c_str(), W_OK | X_OK);
}

std::string temporaryFolderOr(const std::string& otherFolder) {
  const char* named = getenv("TMPDIR");
  struct stat status;
  const std::string usual =
      named && *named == '/' && !stat(named, &status) && S_ISDIR(status.st_mode) ? named : "/tmp";
  for (const std::string& folder : {usual, std::string("/var/tmp"), otherFolder})
    if (takesFiles(folder)) return folder;
  // Where no folder qualifies the caller still gets a path, and learns what is wrong when it makes
  // a file there.
  return usual;
}
std::string temporaryFolder() {
  return temporaryFolderOr({});
}

std::optional<FileStatus> fileStatus(const std::string& path) {
  struct stat status;
  if (stat(path.c_str(), &status)) return {};
  return FileStatus{uint64_t(status.st_size), fileTime(status.st_mtim), fileTime(status.st_atim),
                    S_ISDIR(status.st_mode), access(path.c_str(), W_OK) != 0};
}

bool fileExists(const std::string& path) {
  return !access(path.c_str(), F_OK);
}

bool sameFile(const std::string& a, const std::string& b) {
  struct stat one, other;
  // Inode numbers are unique only within one device, so both must agree. A path that cannot be
  // looked up equals nothing, not even itself.
  return !stat(a.c_str(), &one) && !stat(b.c_str(), &other) && one.st_ino == other.st_ino &&
         one.st_dev == other.st_dev;
}

void removeFile(const std::string& path) {
  if (unlink(path.c_str())) throwFileError(path, errno);
}

void renameFile(const std::string& from, const std::string& to) {
  if (!renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE)) return;
  // EINVAL is the answer of a file system that does not know RENAME_NOREPLACE.
  if (errno != EINVAL) throwFileError(errno == EEXIST ? to : from, errno);
  if (fileExists(to)) throwFileError(to, EEXIST);  // a file system that cannot tell by itself
  if (rename(from.c_str(), to.c_str())) throwFileError(from, errno);
}

void copyFile(const std::string& from, const std::string& to) {
  // The source comes first: if it cannot be opened, the target has not been touched yet.
  CFile source(from, CFile::modeRead | CFile::shareDenyWrite);
  CFile target(to, CFile::modeWrite | CFile::modeCreate | CFile::shareExclusive);
  std::vector<char> buffer(1 << 16);
  while (size_t n = source.Read(buffer.data(), buffer.size())) target.Write(buffer.data(), n);
  target.Close();
}

std::optional<std::string> readWholeFile(const std::string& path, uint64_t most) {
  CFile file(path, CFile::modeRead | CFile::shareDenyNone);
  if (file.GetLength() > most) return {};
  std::string bytes(size_t(file.GetLength()), '\0');
  bytes.resize(file.Read(bytes.data(), bytes.size()));
  return bytes;
}

void replaceFile(const std::string& path, std::string_view bytes, uint32_t rightsOfNewFile) {
  std::string target = path;
  // rename would replace a link itself, so the link is followed first. A path that does not exist
  // yet gives null and is used as it stands.
  if (char* real = realpath(path.c_str(), nullptr)) {
    target = real;
    free(real);
  }
  std::string folder = folderOf(target);
  const std::optional<FileRights> rights = FileRights::of(target);
  // Without a file there are no rights to keep. Any other failure ends here, before something is
  // written.
  if (!rights && errno != ENOENT) throwFileError(target, errno);
  std::string start = target.substr(target.rfind('/') + 1) + "~";
  // It lies in the target's own folder because rename does not cross file systems. Until giveTo
  // has run, a replacement is open to its owner only.
  TemporaryFile made = makeNewFile(folder, start, ".new", rights ? 0600 : rightsOfNewFile);
  CFile file;
  try {
    file.Attach(made.descriptor, made.path, CFile::modeReadWrite);
    file.Write(bytes.data(), bytes.size());
    // This needs the descriptor, so it comes before Close, and it follows Write, since writing can
    // clear the set-user-ID bit. Flush must come before the rename, or a crash could leave the
    // name on a file without its bytes.
    if (rights && !rights->giveTo(made.descriptor)) throwFileError(made.path, errno);
    file.Flush();
    file.Close();
    if (rename(made.path.c_str(), target.c_str())) throwFileError(target, errno);
  } catch (...) {
    unlink(made.path.c_str());
    throw;
  }
  int opened = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (opened < 0) return;  // it may be writable only; then the new name may not survive a power cut
  fsync(opened);
  close(opened);
}

// Only the last star is remembered. On a mismatch it takes one byte more and the rest is tried
// again: with "*bd" and "abcbd", the b at 1 matches, c is not d, and the star grows until it
// covers "abc".
bool matchesPattern(std::string_view name, std::string_view pattern) {
  if (pattern == "*.*") pattern = "*";  // as ever, also for names without a point
  size_t n = 0, p = 0, star = std::string_view::npos, behindStar = 0;
  while (n < name.size()) {
    if (p < pattern.size() && pattern[p] == '*') {
      star = p++;
      behindStar = n;
    } else if (p < pattern.size() && pattern[p] == '?') {
      // Steps over a whole character, which may have several bytes.
      nextCharacter(name, n);
      ++p;
    } else if (p < pattern.size() && lowerLetter(pattern[p]) == lowerLetter(name[n])) {
      ++n;
      ++p;
    } else if (star != std::string_view::npos) {
      n = ++behindStar;
      p = star + 1;
    } else {
      return false;
    }
  }
  // The name is used up, so just stars may be left: "ab" fits "ab**" but not "ab?".
  return pattern.find_first_not_of('*', p) == std::string_view::npos;
}

std::vector<std::string> filesIn(const std::string& folder, std::string_view pattern) {
  std::vector<std::string> names;
  DIR* listed = opendir(folder.c_str());
  // A folder that cannot be read counts as empty. Subfolders are listed like files, and
  // held_folder.cpp relies on that.
  if (!listed) return names;
  while (dirent* entry = readdir(listed))
    if (entry->d_name != std::string_view(".") && entry->d_name != std::string_view("..") &&
        matchesPattern(entry->d_name, pattern))
      names.push_back(entry->d_name);
  closedir(listed);
  std::sort(names.begin(), names.end());
  return names;
}

}  // namespace vr
