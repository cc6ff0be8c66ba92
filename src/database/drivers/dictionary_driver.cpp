#include "database/drivers/dictionary_driver.h"

namespace vr {

constexpr DriverTraits kDictionaryDriverTraits{DriverKind::Dictionary, "PhysDictVersionNumber",
                                               /*newestMinor=*/7, /*exemptedMinor=*/7};

PhysDictDriver::PhysDictDriver(std::string_view name) : DriverDLL(name, kDictionaryDriverTraits) {}

ErrorCode PhysDictDriver::InitPhysicalDictionary() {
  return init_();
}

ErrorCode PhysDictDriver::TermPhysicalDictionary() {
  return term_();
}

ErrorCode PhysDictDriver::FetchDictionaryName(std::string& name) {
  return takeDriverText(name, fetchName_, freeName_);
}

ErrorCode PhysDictDriver::CanFetchSingleDataFileInfo(bool& answer) {
  if (canFetchSingle_) return askDriver(answer, canFetchSingle_);
  answer = bool(fetchFile_);  // Version 1.4 can, but cannot say so.
  return RequireLoaded();
}

ErrorCode PhysDictDriver::CanFetchDataFileIndexInfo(bool& answer) {
  return askDriver(answer, canFetchIndexes_);
}

ErrorCode PhysDictDriver::CanBuildIndex(bool& answer) {
  return askDriver(answer, canBuildIndex_);
}

ErrorCode PhysDictDriver::CanFetchDataFileLinksInfo(bool& answer) {
  return askDriver(answer, canFetchLinks_);
}

ErrorCode PhysDictDriver::OpenDictionaryIfRecognized(const std::string& path, const DictionaryLogOn& logOn,
                                                     bool& recognized, DriverHandle& dictionary) {
  DriverFlag answer = 0;
  DriverHandle cell = logOn.withoutPrompt ? open_option::kWithoutPrompt : 0;
  const ErrorCode e = open_ ? open_(path.c_str(), &answer, &cell)
                            : open16_(path.c_str(), &answer, &cell, textOrNull(logOn.location),
                                      textOrNull(logOn.connectText), textOrNull(logOn.password));
  recognized = !e && answer;
  dictionary = recognized ? cell : 0;
  return e;
}

ErrorCode PhysDictDriver::CloseDictionary(DriverHandle dictionary) {
  return close_(dictionary);
}

ErrorCode PhysDictDriver::FetchLimitedDictInfo(DriverHandle dictionary, const DictionaryLogOn& logOn) {
  return limit_(dictionary, textOrNull(logOn.user), textOrNull(logOn.password),
                textOrNull(logOn.connectText));
}

ErrorCode PhysDictDriver::describeFile(const DictFileEntry& entry, DictionaryFile& file) const {
  file = {driverText(entry.path), driverText(entry.driverName)};
  if (entry.table) file.table = describeTable(*entry.table, GetFieldLayout());
  // Without the fields, the positions of an index's keys say nothing.
  if (entry.indexes && !file.table.fields.empty())
    file.indexes.indexes = describeIndexes(*entry.indexes).indexes;
  return keysLieIn(file.indexes, file.table) ? 0 : QMSetError(error::dictionaryIntegrityError);
}

ErrorCode PhysDictDriver::FetchDictionaryInfo(DriverHandle dictionary, std::vector<DictionaryFile>& files,
                                              bool namesOnly) {
  files.clear();
  DictionaryInfo* info = nullptr;
  if (auto e = fetchFiles_ ? fetchFiles_(dictionary, &info) : fetchFiles2_(dictionary, &info, namesOnly))
    return e;
  if (!info) return 0;
  auto copy = [&]() -> ErrorCode {
    std::vector<DictionaryFile> described;
    for (const DictFileEntry& entry : driverArray(info->files, info->fileCount))
      if (auto e = describeFile(entry, described.emplace_back())) return e;
    files = std::move(described);
    return 0;
  };
  return copyAndFree(copy, [&] { return freeFiles_(&info); });
}

ErrorCode PhysDictDriver::FetchDictFileInfo(DriverHandle dictionary, const std::string& tableName,
                                            const DictionaryLogOn& logOn, DictionaryFile& file) {
  file = {};
  DictFileEntry* entry = nullptr;
  const ErrorCode e = fetchFile_ ? fetchFile_(dictionary, tableName.c_str(), &entry)
                                 : fetchFile16_(dictionary, tableName.c_str(), &entry, logOn.withoutPrompt,
                                                textOrNull(logOn.location), textOrNull(logOn.connectText));
  if (e) return e;
  if (!entry) return QMSetError(error::databaseFileNotFound);
  auto copy = [&]() -> ErrorCode {
    DictionaryFile described;
    if (auto e = describeFile(*entry, described)) return e;
    file = std::move(described);
    return 0;
  };
  return copyAndFree(copy, [&] {
    static_cast<void>(freeFile_(&entry));  // The copy is good whatever the driver says to this.
    return ErrorCode{};
  });
}

}  // namespace vr
