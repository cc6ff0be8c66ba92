#include "database/access/file_location.h"

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <map>
#include <set>
#include <vector>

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
  namespace fs = std::filesystem;
  std::error_code failure;
  fs::path found;
  for (const fs::path& level : fs::path(path)) {
    if (fs::exists(found / level, failure)) {
      found /= level;
      continue;
    }
    const std::string wanted = upperText(level.string());
    std::optional<fs::path> match;  // Of several, the first by name, so that every run takes the same.
    for (fs::directory_iterator entry(found.empty() ? "." : found, failure), end; entry != end;
         entry.increment(failure)) {
      const fs::path name = entry->path().filename();
      if (upperText(name.string()) == wanted && (!match || name < *match)) match = name;
    }
    if (!match) return {};
    found /= *match;
  }
  return found.string();
}

// Only where there are some does anybody look at the disk.
std::vector<std::string> missingNamesakesAmong(std::span<const std::string> storedPaths) {
  std::map<std::string, std::set<std::string>> byName;
  for (const std::string& path : storedPaths) byName[upperText(fileNameOf(path))].insert(path);
  std::vector<std::string> missing;
  for (const auto& [name, paths] : byName)
    if (paths.size() > 1) std::ranges::copy_if(paths, std::back_inserter(missing), isMissingFile);
  return missing;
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

std::optional<std::string> findMovedFile(std::string_view storedPath, std::string_view formerFolder,
                                         std::string_view reportFolder) {
  DBFileLocation place = DBFileLocation::FromPath(storedPath);
  place.ComputeRelativeFolder(formerFolder);
  const bool isOnOtherDrive = place.relativeFolder.empty() && !sameStoredPath(place.folder, formerFolder);
  const std::optional<std::string> path = place.GetPathFromBase(reportFolder);
  return path && !isOnOtherDrive ? findIgnoringCase(*path) : std::nullopt;
}

bool isMissingFile(std::string_view storedPath) {
  return !fileExists(findStoredFile(storedPath, /*reportFolder=*/{}));
}

std::string findFormerFolder(std::span<const std::string> allPaths, std::string_view reportFolder) {
  const std::vector<std::string> storedPaths = missingNamesakesAmong(allPaths);
  std::string best;
  std::pair<size_t, bool> bestRank;
  const auto consider = [&](const std::string& folder) {
    std::set<std::string> found;
    for (const std::string& path : storedPaths)
      if (auto file = findMovedFile(path, folder, reportFolder)) found.insert(std::move(*file));
    const bool heldAll =
        std::ranges::all_of(storedPaths, [&](const std::string& path) { return path.starts_with(folder); });
    const std::pair rank(found.size(), heldAll);
    if (found.size() < 2 || rank < bestRank) return;
    best = folder;
    bestRank = rank;
  };
  // Of two that are as good, the later one has more of the report's folder, or stands higher.
  for (std::string_view moved = reportFolder; !moved.empty(); moved = withoutLastLevel(moved))
    for (const std::string& path : storedPaths)
      for (std::string around = folderOf(path); !around.empty();
           around.resize(withoutLastLevel(around).size())) {
        const std::string folder = around + std::string(reportFolder.substr(moved.size()));
        if (findMovedFile(path, folder, reportFolder)) consider(folder);
      }
  return best;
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
