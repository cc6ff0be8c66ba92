#include "database/drivers/directory_driver.h"

#include "database/drivers/lent_blocks.h"
#include "framework/options/options_store.h"

namespace vr {

constexpr DriverTraits kDirectoryDriverTraits{DriverKind::Directory, "PhysDirVersionNumber",
                                              /*newestMinor=*/3, /*exemptedMinor=*/3};

PhysDirDriver::PhysDirDriver(std::string_view name) : DriverDLL(name, kDirectoryDriverTraits) {}

ErrorCode PhysDirDriver::InitPhysicalDirectory() {
  return init_();
}

ErrorCode PhysDirDriver::TermPhysicalDirectory() {
  return term_();
}

ErrorCode PhysDirDriver::FetchDirectoryName(std::string& name) {
  return takeDriverText(name, fetchName_, freeName_);
}

ErrorCode PhysDirDriver::CanFetchFileLinksInfo(bool& answer) {
  return askDriver(answer, canFetchLinks_);
}

ErrorCode PhysDirDriver::DefaultFileLinkLookupType(DefaultLookupType& lookup) {
  lookup = {};
  if (!lookupType_) return RequireLoaded();
  return askDriver(lookup.userMayChange, lookupType_, &lookup.type);
}

ErrorCode PhysDirDriver::OpenDirectoryIfRecognized(const std::string& path,
                                                   const DirectoryOpenOptions& options, bool& recognized,
                                                   DriverHandle& directory) {
  DriverFlag answer = 0;
  DriverHandle cell = GetDatabaseOptions().IncludeSystemTable ? open_option::kSystemTables : 0;
  if (options.withoutPrompt) cell |= open_option::kWithoutPrompt;
  auto open = [&](const auto& entry, auto... more) {
    return entry(path.c_str(), &answer, &cell, textOrNull(options.password), more...);
  };
  auto openByNewest = [&] {
    if (openEx_) return open(openEx_, options.callerValue, textOrNull(options.user));
    if (open8_) return open(open8_, options.callerValue);
    return open(open_);
  };
  const ErrorCode e = openByNewest();
  recognized = !e && answer;
  directory = recognized ? cell : 0;
  return e;
}

ErrorCode PhysDirDriver::CloseDirectory(DriverHandle directory) {
  return close_(directory);
}

ErrorCode PhysDirDriver::FirstDirectoryEntry(DriverHandle directory, bool& found) {
  return askDriver(found, first_, directory);
}

ErrorCode PhysDirDriver::NextDirectoryEntry(DriverHandle directory, bool& found) {
  return askDriver(found, next_, directory);
}

ErrorCode PhysDirDriver::SeekDirectoryEntry(DriverHandle directory, const std::string& name, bool& found) {
  return askDriver(found, seek_, directory, name.c_str());
}

ErrorCode PhysDirDriver::FetchDirectoryEntryFileInfo(DriverHandle directory, DirectoryFile& file) {
  file = {};
  DirEntryFileInfo info;
  if (auto e = fetchFile_(directory, &info)) return e;
  auto copy = [&] {
    file = {.path = driverText(info.path),
            .driverNames = driverTexts(info.driverNames, info.driverCount),
            .tableName = driverText(info.tableName),
            .directoryPath = driverText(info.directoryPath),
            .connectText = driverText(info.connectText)};
    if (info.hasLogOn)
      file.logOn = {driverText(info.server), driverText(info.database), driverText(info.user),
                    driverText(info.password)};
  };
  return copyAndFree(copy, [&] { return freeFile_(&info); });
}

ErrorCode PhysDirDriver::FetchDirectoryEntryFileLinks(DriverHandle directory,
                                                      std::span<const DirectoryTable> tables,
                                                      const DirectoryTable& current,
                                                      const TableIndexes* currentIndexes,
                                                      std::vector<DirectoryLink>& links) {
  links.clear();
  return guarded([&]() -> ErrorCode {
    LentBlocks blocks(GetFieldLayout());
    std::vector<const DataFileInfo*> infos;
    std::vector<const char*> paths;
    for (const DirectoryTable& table : tables) {
      infos.push_back(blocks.lend(table.table));
      paths.push_back(table.path.c_str());
    }
    const FileLinksRequest request{.tableCount = driverCount(tables.size()),
                                   .tables = infos.data(),
                                   .paths = paths.data(),
                                   .table = blocks.lend(current.table),
                                   .path = current.path.c_str(),
                                   .indexes = blocks.lend(currentIndexes)};
    DirFileLinks* fetched = nullptr;
    if (auto e = fetchLinks_(directory, &request, &fetched)) return e;
    if (!fetched) return 0;
    auto copy = [&] {
      for (const DirFileLink& link : driverArray(fetched->links, fetched->linkCount))
        links.push_back({.fromFile = driverText(link.fromFile),
                         .toFile = driverText(link.toFile),
                         .fromFields = driverTexts(link.fromFields, link.fromFieldCount),
                         .toIndex = link.toIndex,
                         .partialMatch = link.partialMatch != 0});
    };
    return copyAndFree(copy, [&] { return freeLinks_(&fetched); });
  });
}

}  // namespace vr
