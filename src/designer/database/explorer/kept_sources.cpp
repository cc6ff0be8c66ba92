/*
 * Keeps data sources as files below the settings folder, as favorites and as a history. A favorite
 * is one file named after its source. The history has up to five numbered files, and their order
 * is kept apart from them, in profile entries with the newest first, so a file's number says
 * nothing of its age. Adding to the history and loading it both begin with readUsedSources, which
 * drops the entries whose files give no source.
 */
#include "designer/database/explorer/kept_sources.h"

#include <algorithm>
#include <filesystem>

#include "designer/database/explorer/data_source_file.h"
#include "designer/database/explorer/node.h"
#include "framework/app/message.h"
#include "framework/app/system.h"
#include "framework/options/options.h"
#include "platform/system/file.h"
#include "platform/system/program.h"
#include "platform/window/message_box.h"

namespace vr {
namespace {

constexpr char kExtension[] = ".sds", kHistorySection[] = "Data Source History";
// This is the number of history files as well as of profile entries, and pathForUsed relies on the
// two being equal.
constexpr size_t kMostUsed = 5;
constexpr uint64_t kMostFileBytes = 1 << 20;  // A larger file is no data source.

// ---- Files

std::string historyPath(size_t number) {
  // The numbers begin with 0, so the files run from DataSource0.sds to DataSource4.sds, while the
  // profile entries run from file1 to file5.
  return GetDataSourceFolder() + "History/DataSource" + std::to_string(number) + kExtension;
}

std::string favoritePath(const ExplorerNode& node) {
  std::string name = node.GetName();
  // Characters that file names may not have become underscores, so "a/b:c" is kept as "a_b_c.sds".
  // Names that differ only in these share a path, and AddToFavorites refuses the second one.
  for (char& c : name)
    if (std::string_view("\\/:*?\"<>|").find(c) != std::string_view::npos) c = '_';
  return GetDataSourceFolder() + name + kExtension;
}

std::unique_ptr<ExplorerNode> readSourceFile(const std::string& path) {
  try {
    const std::optional<std::string> bytes = readWholeFile(path, kMostFileBytes);
    return bytes ? ReadDataSource(*bytes) : nullptr;
  } catch (const CFileException&) {
    return nullptr;
  }
}

bool writeSourceFile(const std::string& path, const ExplorerNode& node) {
  // A node that cannot be written as text gets the same warning as a file that cannot be created.
  const std::optional<std::string> text = WriteDataSource(node);
  if (text) {
    try {
      const std::filesystem::path folder = std::filesystem::path(path).parent_path();
      std::error_code exists;  // Any other trouble shows when the file is written.
      std::filesystem::create_directories(folder, exists);
      // The folder and the file are given rights for their owner alone.
      std::filesystem::permissions(folder, std::filesystem::perms::owner_all, exists);
      replaceFile(path, *text, 0600);
      return true;
    } catch (const CFileException&) {
    }
  }
  QMMessageBoxIds(textId::fileWarning, textId::dataSourceFileNotCreated, MB_OK | MB_ICONEXCLAMATION);
  return false;
}

// The text of olapServer is "OLAP", which is sought in the driver's name.
bool isOlapSource(const ExplorerNode& node) {
  return node.GetPropertyText(ExplorerProperty::DriverName).find(resourceText(textId::olapServer)) !=
         std::string::npos;
}

// ---- The paths of the five, the newest first

std::string usedEntry(size_t place) {
  return "file" + std::to_string(place + 1);
}

std::vector<std::string> usedPaths() {
  std::vector<std::string> paths;
  for (size_t place = 0; place < kMostUsed; ++place) {
    std::string path = QMGetAppProfileString(kHistorySection, usedEntry(place));
    // Empty entries are skipped, so a gap between two paths closes.
    if (!path.empty()) paths.push_back(std::move(path));
  }
  return paths;
}

void saveUsedPaths(std::vector<std::string> paths) {
  // Missing places are filled with empty texts, which overwrite what stood there: with two paths,
  // file3 to file5 become empty.
  paths.resize(kMostUsed);
  saveTogether([&] {
    for (size_t place = 0; place < kMostUsed; ++place)
      SaveProfileString(kHistorySection, usedEntry(place), paths[place]);
  });
}

struct UsedSource {
  std::string path;
  std::unique_ptr<ExplorerNode> node;
};

// Sources whose files cannot be read are forgotten.
std::vector<UsedSource> readUsedSources() {
  std::vector<UsedSource> sources;
  const std::vector<std::string> paths = usedPaths();
  std::vector<std::string> readable;
  for (const std::string& path : paths) {
    std::unique_ptr<ExplorerNode> node = readSourceFile(path);
    if (!node) continue;
    readable.push_back(path);
    sources.push_back({path, std::move(node)});
  }
  // The profile is written only when a path was dropped.
  if (readable != paths) saveUsedPaths(std::move(readable));
  return sources;
}

std::string pathForUsed(const ExplorerNode& node, const std::vector<UsedSource>& used) {
  // A source of the same name keeps its file. Otherwise the first free number is taken: with files
  // 0 and 2 in use, that is 1. With fewer than five in use one of the five is free, so the last
  // line is reached only with a full list, and gives up the oldest file.
  for (const UsedSource& source : used)
    if (source.node->GetName() == node.GetName()) return source.path;
  for (size_t number = 0; used.size() < kMostUsed && number < kMostUsed; ++number)
    if (std::ranges::find(used, historyPath(number), &UsedSource::path) == used.end())
      return historyPath(number);
  return used.back().path;
}

}  // namespace

std::string GetDataSourceFolder() {
  return settingsFolder() + "/vantrel-reports/data-sources/";
}

bool AddToFavorites(const ExplorerNode& node) {
  if (isOlapSource(node)) {
    QMMessageBoxIds(textId::olapServer, textId::olapNotAsFavorite, MB_OK | MB_ICONEXCLAMATION);
    return false;
  }
  // A table counts as done, though nothing is written for it.
  if (node.GetKind() == ExplorerNodeKind::Table) return true;
  const std::string path = favoritePath(node);
  if (fileExists(path)) {
    QMMessageBoxIds(textId::fileWarning, textId::favoriteNameUsed, MB_OK | MB_ICONEXCLAMATION);
    return false;
  }
  return writeSourceFile(path, node);
}

bool DeleteFavorite(const ExplorerNode& node) {
  std::error_code failure;
  // With the error code, remove answers false instead of throwing, both when there was no such
  // file and when it could not be deleted.
  return std::filesystem::remove(favoritePath(node), failure);
}

bool AddToHistory(const ExplorerNode& node) {
  if (isOlapSource(node)) return false;
  if (node.GetKind() == ExplorerNodeKind::Table) return true;
  const std::vector<UsedSource> used = readUsedSources();
  const std::string path = pathForUsed(node, used);
  // The file is written before the order is changed, so a failure here does not put a path in
  // front that has no file.
  if (!writeSourceFile(path, node)) return false;
  // The source moves to the front and the others keep their order: after A, B, C, using C gives C,
  // A, B.
  std::vector<std::string> paths = {path};
  for (const UsedSource& source : used)
    if (source.path != path) paths.push_back(source.path);
  saveUsedPaths(std::move(paths));
  return true;
}

void LoadFavorites(ExplorerNode& folder) {
  std::vector<std::unique_ptr<ExplorerNode>> favorites;
  // Files that give no source are left out without a message.
  for (const std::string& name : filesIn(GetDataSourceFolder(), std::string("*") + kExtension))
    if (auto node = readSourceFile(GetDataSourceFolder() + name)) favorites.push_back(std::move(node));
  folder.AddSortedChildren(std::move(favorites), /*byDescription=*/false);
}

void LoadHistory(ExplorerNode& folder) {
  // The children keep the order of the profile, the newest first, and are not sorted by name as
  // favorites are.
  for (UsedSource& source : readUsedSources()) folder.AddChild(std::move(source.node));
}

}  // namespace vr
