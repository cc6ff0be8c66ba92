/*
 * Splits, joins and compares paths that may be local or come from a system with drives and
 * servers. Paths of the second kind are recognised first and pass through as text, since the local
 * file system cannot resolve them. Local ones get "/" as separator and are made absolute;
 * comparison then follows links, while QMFullPath follows only those that stand before a "..".
 */
#include "framework/base/path.h"

#include <algorithm>
#include <filesystem>

#include "platform/system/file.h"

namespace vr {
namespace fs = std::filesystem;
namespace {

constexpr std::string_view kSeparators = "/\\";

bool hasDrive(std::string_view path) {
  return path.size() >= 2 && path[1] == ':';
}

// "C:\a" counts, but "C:a" does not: without a separator at index 2 it is treated as a local
// relative name.
bool isOfAnotherSystem(std::string_view path) {
  return (hasDrive(path) && path.find_first_of(kSeparators) == 2) || IsUNCPath(path);
}

fs::path absolutePath(std::string_view path) {
  std::string text(path);
  std::ranges::replace(text, '\\', '/');
  std::error_code failure;
  fs::path whole = fs::absolute(text, failure);
  return failure ? fs::path(text) : whole;
}

// Behind a link, ".." is the folder around the one to which the link leads, as everywhere in the system.
fs::path withoutSteps(const fs::path& path) {
  fs::path plain;
  std::error_code failure;
  for (const fs::path& step : path) {
    if (step == ".") continue;
    if (step != "..") {
      plain /= step;
      continue;
    }
    // If /a/link leads to /b/c, "/a/link/.." becomes /b. A link that cannot be resolved is dropped
    // like a plain folder, giving /a.
    if (fs::is_symlink(plain, failure))
      if (const fs::path target = fs::canonical(plain, failure); !failure) plain = target;
    plain = plain.parent_path();
  }
  return plain;
}

// Where a file lies or would lie, with the links followed that lead there.
fs::path placeOf(std::string_view path) {
  if (isOfAnotherSystem(path)) return path;
  std::error_code failure;
  fs::path place = fs::weakly_canonical(absolutePath(path), failure);
  return failure ? fs::path(QMFullPath(path)) : place;
}

}  // namespace

// Each take cuts from the front of what is left, so the order matters: "C:\a.b\x.tar.gz" gives
// "C:", "\a.b\", "x.tar" and ".gz". With the directory gone, its points and wildcards no longer
// count.
PathParts QMSplitPath(std::string_view path) {
  auto take = [&](size_t count) {
    std::string part(path.substr(0, count));
    path.remove_prefix(part.size());
    return part;
  };
  PathParts parts;
  parts.drive = take(hasDrive(path) ? 2 : 0);
  parts.directory = take(path.find_last_of(kSeparators) + 1);  // npos + 1 is 0
  parts.hasWildcard = path.find_first_of("*?") != path.npos;
  // Without a point, rfind gives npos, so the name takes everything and the extension stays empty.
  parts.name = take(path.rfind('.'));
  parts.extension = path;
  return parts;
}

void QMAppendPathPart(std::string& path, std::string_view part) {
  // An empty path gets no separator, or a relative name would start at the root.
  if (!path.empty() && kSeparators.find(path.back()) == kSeparators.npos) path += '/';
  path += part;
}

std::string QMMakePath(const PathParts& parts) {
  std::string path = parts.directory;
  QMAppendPathPart(path, parts.name);
  if (!parts.extension.empty() && !parts.extension.starts_with('.')) path += '.';
  path += parts.extension;
  // Only the first character of the drive is used, so "C" and "C:" both give "C:".
  return parts.drive.empty() ? path : parts.drive.substr(0, 1) + ':' + path;
}

std::string QMFullPath(std::string_view path) {
  if (path.empty() || isOfAnotherSystem(path)) return std::string(path);
  return withoutSteps(absolutePath(path));
}

std::string folderOf(std::string_view path) {
  PathParts parts = QMSplitPath(path);
  return parts.drive + parts.directory;
}

std::string fileNameOf(std::string_view path) {
  PathParts parts = QMSplitPath(path);
  return parts.name + parts.extension;
}

bool QMComparePaths(const std::string& a, const std::string& b) {
  if (a.empty() || b.empty()) return false;
  // Comparing the files themselves needs both to exist; otherwise their resolved places decide.
  if (fileExists(a) && fileExists(b)) return sameFile(a, b);
  return placeOf(a) == placeOf(b);
}

bool IsUNCPath(std::string_view path) {
  return path.starts_with("\\\\");
}

std::string ToUNC(std::string_view path) {
  return std::string(path);  // shares are mounted into the one tree here: no drive stands for one
}

bool QMIsURL(std::string_view text) {
  return text.starts_with("http://");
}

}  // namespace vr
