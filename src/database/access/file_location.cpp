#include "database/access/file_location.h"

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <map>
#include <set>
#include <vector>

#include "database/access/folder_names.h"
#include "framework/base/path.h"
#include "framework/base/text.h"
#include "platform/system/file.h"
#include "platform/system/names.h"

namespace vr {
namespace {

constexpr std::string_view kPathSeparators = "/\\";
constexpr size_t kNoSeparator = std::string_view::npos;

bool isForeignPath(std::string_view path) {
  return !QMSplitPath(path).drive.empty() || IsUNCPath(path);
}

std::string withSlashes(std::string_view path) {
  std::string native(path);
  std::ranges::replace(native, '\\', '/');
  return native;
}

// Takes the first name and the separator behind it off the path.
std::string_view takeLevel(std::string_view& path) {
  const size_t end = path.find_first_of(kPathSeparators);
  const std::string_view level = path.substr(0, end);
  path.remove_prefix(end == kNoSeparator ? path.size() : end + 1);
  return level;
}

// "/srv/" of "/srv/data/". Empty when there is nothing above the folder.
std::string_view withoutLastLevel(std::string_view folder) {
  const size_t end = folder.substr(0, folder.size() - 1).find_last_of(kPathSeparators);
  return folder.substr(0, end == kNoSeparator ? 0 : end + 1);
}

std::optional<std::string> findIgnoringCase(const std::string& path) {
  std::error_code failure;
  std::filesystem::path found;
  for (const std::filesystem::path& level : std::filesystem::path(path)) {
    const bool isExact = std::filesystem::exists(found / level, failure);
    const std::string name = isExact ? level.string() : findNameInFolder(found, level.string());
    if (name.empty() && !isExact) return {};
    found /= name;
  }
  return found.string();
}

// A relative path moves with the report.
bool isMissing(const std::string& storedPath) {
  return !isRelativePath(storedPath) && !fileExists(storedPath) &&
         (isForeignPath(storedPath) || !findIgnoringCase(withSlashes(storedPath)));
}

// Only where there are some does anybody look at the disk.
std::vector<std::string> missingNamesakesAmong(std::span<const std::string> storedPaths) {
  std::map<std::string, std::set<std::string>> byName;
  for (const std::string& path : storedPaths) byName[upperText(fileNameOf(path))].insert(path);
  std::vector<std::string> missing;
  for (const auto& [name, paths] : byName)
    if (paths.size() > 1) std::ranges::copy_if(paths, std::back_inserter(missing), isMissing);
  return missing;
}

// Where a stored file lies if it has moved together with the report, which was in `formerFolder` then.
std::optional<std::string> findMovedFile(std::string_view storedPath, std::string_view formerFolder,
                                         std::string_view reportFolder) {
  DBFileLocation place = DBFileLocation::FromPath(storedPath);
  place.ComputeRelativeFolder(formerFolder);
  const bool isOnOtherDrive = place.relativeFolder.empty() && !sameStoredPath(place.folder, formerFolder);
  const std::optional<std::string> path = place.GetPathFromBase(reportFolder);
  return path && !isOnOtherDrive ? findIgnoringCase(*path) : std::nullopt;
}

// The deepest folder around all of them. Empty when they lie on different drives.
std::string folderAround(std::span<const std::string> paths) {
  std::string folder = paths.empty() ? "" : std::string(folderOf(paths.front()));
  const auto isWithin = [&](const std::string& path) {
    return upperText(path).starts_with(upperText(folder));
  };
  while (!std::ranges::all_of(paths, isWithin)) folder.resize(withoutLastLevel(folder).size());
  return folder;
}

// The files of relative paths that have the name of one that is gone.
std::set<std::string> relativeNamesakes(std::span<const std::string> storedPaths,
                                        std::span<const std::string> gone, std::string_view reportFolder) {
  std::set<std::string> files;
  for (const std::string& path : storedPaths)
    if (isRelativePath(path) && std::ranges::any_of(gone, [&](const std::string& other) {
          return upperText(fileNameOf(other)) == upperText(fileNameOf(path));
        }))
      files.insert(findStoredFile(path, reportFolder));
  return files;
}

// From the file's own name upwards.
size_t countSharedNames(std::string_view storedPath, const std::string& path) {
  const std::string stored = upperText(withSlashes(storedPath)), found = upperText(path);
  const auto ends = std::mismatch(stored.rbegin(), stored.rend(), found.rbegin(), found.rend());
  return size_t(std::count(stored.rbegin(), ends.first, '/'));
}

// The folder from which the report has moved together with files of one name, which are gone from their
// places. It is empty when less than two of them are found, with those that are `known`.
std::string findFormerFolder(std::span<const std::string> gone, const std::set<std::string>& known,
                             std::string_view reportFolder) {
  std::string best;
  std::pair<size_t, size_t> most = {known.empty() ? 1 : 0, SIZE_MAX};  // files, and names in their paths
  std::set<std::string> tried;
  const auto consider = [&](const std::string& folder) {
    if (!tried.insert(folder).second) return;
    std::set<std::string> found;
    size_t names = 0;
    for (const std::string& path : gone)
      if (const auto file = findMovedFile(path, folder, reportFolder);
          file && !known.contains(*file) && found.insert(*file).second)
        if (!known.empty()) names += countSharedNames(path, *file);  // A single file tells little else.
    if (std::pair(found.size(), names) <= most) return;
    best = folder;
    most = {found.size(), names};
  };
  // Of equal ones the nearest counts: further away may lie another copy.
  const auto considerAround = [&](std::span<const std::string> files) {
    for (std::string_view moved = reportFolder; !moved.empty(); moved = withoutLastLevel(moved))
      for (std::string around = folderAround(files); !around.empty();
           around.resize(withoutLastLevel(around).size()))
        consider(around + std::string(reportFolder.substr(moved.size())));
  };
  // A folder around all has moved.
  considerAround(gone);
  // Or one around some: others lay elsewhere, as on another drive. Neighbours by name share the most folders.
  if (best.empty())
    for (size_t i = 1; i < gone.size(); ++i) considerAround(gone.subspan(i - 1, 2));
  // Or the report's own folder, with one of them, has another name now.
  if (best.empty())
    for (const std::string& path : gone) consider(std::string(folderOf(path)));
  return best;
}

}  // namespace

DBFileLocation DBFileLocation::FromPath(std::string_view path) {
  return {.fileName = fileNameOf(path), .folder = folderOf(path)};
}

std::string DBFileLocation::GetBaseName() const {
  return QMSplitPath(fileName).name;
}

std::string DBFileLocation::GetExtension() const {
  return QMSplitPath(fileName).extension;
}

std::optional<std::string> DBFileLocation::ResolveRelativeFolder(std::string_view base) const {
  if (base.empty()) return {};
  std::string_view remainder = relativeFolder;
  while (!remainder.empty()) {
    std::string_view behind = remainder;
    const std::string_view level = takeLevel(behind);
    if (level == "..") {
      const size_t parentEnd = base.substr(0, base.size() - 1).find_last_of(kPathSeparators);
      if (parentEnd == kNoSeparator) return {};
      base = base.substr(0, parentEnd + 1);
    } else if (level != "." && !level.empty()) {
      break;
    }
    remainder = behind;
  }
  return std::string(base) + (isForeignPath(base) ? std::string(remainder) : withSlashes(remainder));
}

std::optional<std::string> DBFileLocation::GetPathFromBase(std::string_view base) const {
  std::optional<std::string> path = ResolveRelativeFolder(base);
  if (path) *path += fileName;
  return path;
}

void DBFileLocation::ComputeRelativeFolder(std::string_view base) {
  if (base.empty() || folder.empty()) return;
  const bool ignoreCase = isForeignPath(base);
  std::string_view rest = folder;
  bool sharesRoot = false;
  while (!base.empty() && !rest.empty()) {
    std::string_view baseBehind = base, restBehind = rest;
    const std::string_view ours = takeLevel(restBehind), theirs = takeLevel(baseBehind);
    if (ignoreCase ? upperText(ours) != upperText(theirs) : ours != theirs) break;
    base = baseBehind;
    rest = restBehind;
    sharesRoot = true;
  }
  if (!sharesRoot) return;
  relativeFolder.clear();
  for (; !base.empty(); takeLevel(base)) relativeFolder += "..\\";
  relativeFolder += rest;
}

DBFileLocation DBSplitLocation(std::string_view location) {
  const bool isAbsolute = isForeignPath(location) || location.find_first_of(kPathSeparators) == 0;
  const bool isBareName = !isAbsolute && QMSplitPath(location).extension.empty();
  if (location.starts_with('<') || isBareName) return {.fileName = std::string(location)};
  return DBFileLocation::FromPath(location);
}

std::string findStoredFile(std::string_view storedPath, std::string_view reportFolder) {
  if (storedPath.empty()) return {};
  auto fromReport = [&](std::string_view path) {
    std::string whole(path.starts_with('/') ? "" : reportFolder);
    QMAppendPathPart(whole, path);
    return whole;
  };
  const bool isForeign = isForeignPath(storedPath);
  const std::string asStored = isForeign ? std::string(storedPath) : fromReport(withSlashes(storedPath));
  if (!isForeign) {
    // Here "\" may also be a letter of a file's name.
    if (std::string exact = fromReport(storedPath); fileExists(exact)) return exact;
    if (auto found = findIgnoringCase(asStored)) return *found;
  }
  if (reportFolder.empty()) return asStored;
  return findIgnoringCase(fromReport(fileNameOf(storedPath))).value_or(asStored);
}

std::map<std::string, std::string> findMovedFiles(std::span<const std::string> storedPaths,
                                                  std::string_view reportFolder, std::string& formerFolder) {
  if (formerFolder.empty()) {
    const std::vector<std::string> gone = missingNamesakesAmong(storedPaths);
    formerFolder = findFormerFolder(gone, relativeNamesakes(storedPaths, gone, reportFolder), reportFolder);
  }
  std::map<std::string, std::string> found;
  if (formerFolder.empty()) return found;
  for (const std::string& path : storedPaths)
    if (isMissing(path))
      if (auto file = findMovedFile(path, formerFolder, reportFolder)) found[path] = std::move(*file);
  return found;
}

bool isRelativePath(std::string_view path) {
  return path.find_first_of(kPathSeparators) != 0 && QMSplitPath(path).drive.empty();
}

bool sameStoredPath(std::string_view a, std::string_view b) {
  if (a == b) return true;
  if (isForeignPath(a) && isForeignPath(b)) return upperText(withSlashes(a)) == upperText(withSlashes(b));
  return QMComparePaths(std::string(a), std::string(b));
}

bool hasFileExtension(std::string_view path, std::string_view extension) {
  return equalNames(QMSplitPath(path).extension, "." + std::string(extension));
}

}  // namespace vr
