#include "database/sources/file_source.h"

#include <algorithm>

#include "database/access/read/data_file.h"
#include "database/access/registry/connection_text.h"
#include "database/access/registry/driver_registry.h"
#include "database/dictionary/document.h"
#include "database/sources/stored_source.h"
#include "platform/system/file.h"
#include "platform/system/names.h"

namespace vr {
namespace {

void storeContainer(const DBFileLocation& container, StoredSource& stored) {
  stored.containerPath = container.GetFullPath();
  stored.containerRelativeFolder = container.relativeFolder;
}

DBFileLocation containerOf(const StoredSource& stored) {
  DBFileLocation container = DBFileLocation::FromPath(stored.containerPath);
  container.relativeFolder = stored.containerRelativeFolder;
  return container;
}

}  // namespace

// ---- A data file

DBFileTableSource::DBFileTableSource(DBTableSourceOwner& owner, DBFileSourceSettings settings, uint32_t id)
    : DBTableSource(owner, id),
      locationPair_(std::move(settings.locationPair)),
      driver_(std::move(settings.driver)) {
  driverName_ = driver_->GetDriverName();
  location_ = DBFileLocation::FromPath(settings.path);
  location_.ComputeRelativeFolder(GetCatalog().GetBaseFolder());
}

std::unique_ptr<DBTableSource> DBFileTableSource::Clone(uint32_t id) const {
  return std::make_unique<DBFileTableSource>(GetOwner(), settingsOfClone(), id);
}

// Where the driver XQBDAO is installed, it takes the place of XQBJET.
ErrorCode DBFileTableSource::bindDriver() {
  if (equalNames(driverName_, "XQBJET.DLL") && DBIsDAODriverPresent()) driverName_ = "XQBDAO.DLL";
  return DBRegistry().GetDriver(driverName_, driver_);
}

bool DBFileTableSource::ComputeRelativeFolder(std::string_view baseFolder) {
  location_.ComputeRelativeFolder(baseFolder);
  return true;
}

ErrorCode DBFileTableSource::LoadFromOpenFile(DriverHandle file) {
  TableDescription table;
  TableIndexes indexes;
  if (auto e = driver_->FetchDataFileInfo(file, table)) return e;
  if (table.fields.empty()) return QMSetError(error::noFieldsInFile, 0, GetFullPath());
  if (auto e = driver_->FetchDataFileIndexInfo(file, &table, indexes)) return e;
  return SetFromDriverInfo(table, indexes);
}

std::vector<std::string> DBFileTableSource::placesOf(const DBFileLocation& location) const {
  const std::string base = GetCatalog().GetBaseFolder();
  const std::string whereItWas = findStoredFile(location.GetFullPath(), base);
  const std::string fromCatalog = findStoredFile(location.GetPathFromBase(base).value_or(""), "");
  if (fromCatalog == whereItWas || !fileExists(fromCatalog)) return {whereItWas};
  return {fromCatalog, whereItWas};
}

ErrorCode DBFileTableSource::OpenDataFile() {
  for (const std::string& path : placesToTry()) {
    bool recognized = false;
    if (auto e = OpenIfRecognized(path, recognized)) return e;
    if (recognized) return 0;
  }
  return QMSetError(error::databaseFileNotFound);
}

ErrorCode DBFileTableSource::OpenDataFileAndIndexChoice(const TableDescription& table,
                                                        const TableIndexes& indexes) {
  ErrorCode result = 0;
  for (const std::string& path : placesToTry()) {
    result = OpenWithIndexChoice(path, table, indexes);
    if (!result) break;
  }
  return result;
}

ErrorCode DBFileTableSource::OpenIfRecognized(const std::string& path, bool& recognized) {
  OpenedDataFile opened;
  if (!IsOpen())
    if (auto e = driver_->OpenDataFileIfRecognized(path, {.logOn = logOnForDriver()}, opened)) return e;
  if (opened.recognized) file_ = std::make_unique<DBLocalFile>(driver_, opened.handle);
  recognized = IsOpen();
  return 0;
}

ErrorCode DBFileTableSource::OpenWithIndexChoice(const std::string& path, const TableDescription& table,
                                                 const TableIndexes& indexes) {
  if (IsOpen()) return 0;
  DriverHandle handle = 0;
  if (auto e = driver_->OpenDataFileAndIndexChoice(path, &table, &indexes, logOnForDriver(), handle))
    return e;
  file_ = std::make_unique<DBLocalFile>(driver_, handle);
  return 0;
}

ErrorCode DBFileTableSource::InitDataFileForReading(const TableDescription& table,
                                                    const TableIndexes* indexes,
                                                    std::span<const RangeDescription> ranges) {
  if (auto e = requireOpen()) return e;
  if (auto e = driver_->InitDataFileForReading(GetOpenHandle(), table, indexes, ranges)) return e;
  file_->reading = true;
  return 0;
}

ErrorCode DBFileTableSource::InitDataFileAndIndexForReading(const TableDescription& table,
                                                            const TableIndexes& indexes,
                                                            LookupOptions lookup) {
  if (auto e = requireOpen()) return e;
  if (auto e = driver_->InitDataFileAndIndexForReading2(GetOpenHandle(), table, indexes, lookup)) return e;
  file_->reading = true;
  return 0;
}

bool DBFileTableSource::CanFetchIndexInfo() {
  IndexInfoSupport support = IndexInfoSupport::Never;
  return !driver_->CanFetchDataFileIndexInfo(support) && support == IndexInfoSupport::AllKnown;
}

ErrorCode DBFileTableSource::FetchIndexesFromDriver(const std::string& indexPath) {
  OpenedDataFile opened;
  if (auto e = driver_->OpenDataAndIndexFileIfRecognized(placesToTry().front(), indexPath, opened)) return e;
  if (!opened.recognized) return QMSetError(error::databaseFileNotFound);
  DBLocalFile file(driver_, opened.handle);
  TableDescription table;
  TableIndexes indexes;
  if (auto e = driver_->FetchDataFileInfo(file.Handle(), table)) return e;
  if (auto e = driver_->FetchDataFileIndexInfo(file.Handle(), &table, indexes)) return e;
  // The file may have its fields in another order by now. The driver also lists those that it finds by
  // itself.
  const auto renumberKeys = [&](IndexDescription& index) {
    for (uint16_t& key : index.keyFields) {
      const std::optional<uint16_t> field = FindFieldPosition(table.fields[key].name);
      if (!field) return false;
      key = *field;
    }
    return true;
  };
  std::erase_if(indexes.indexes, [&, known = BuildIndexInfo().indexes](IndexDescription& index) {
    return !renumberKeys(index) || std::ranges::count(known, index) > 0;
  });
  if (auto e = addIndexes(indexes)) return e;
  return file.Close();
}

std::optional<std::string> DBFileTableSource::FetchDatabaseName() {
  std::string name;
  if (driver_->FetchDatabaseName(name)) return {};
  return name;
}

bool DBFileTableSource::CanReadSortedOrder() {
  bool answer = false;
  return !driver_->CanReadSortedOrder(answer) && answer;
}

bool DBFileTableSource::IsJetOrDaoDriver() const {
  return DBIsJetDriver(driverName_);
}

ErrorCode DBFileTableSource::SetLogOnInfo(const DBServerLogOn& logOn, DBLogOnTime) {
  password_ = logOn.password;
  return 0;
}

// ---- A table of a dictionary file

DBDictionaryTableSource::DBDictionaryTableSource(DBTableSourceOwner& owner, DBFileSourceSettings settings,
                                                 std::string_view internalAlias,
                                                 std::string_view dictionaryPath, uint32_t value, uint32_t id)
    : DBFileTableSource(owner, std::move(settings), id),
      dictLocation_(DBFileLocation::FromPath(dictionaryPath)),
      dictValue_(value),
      internalAlias_(internalAlias) {
  dictLocation_.ComputeRelativeFolder(GetCatalog().GetBaseFolder());
  tableName_ = internalAlias;
}

std::unique_ptr<DBTableSource> DBDictionaryTableSource::Clone(uint32_t id) const {
  return std::make_unique<DBDictionaryTableSource>(GetOwner(), settingsOfClone(), internalAlias_,
                                                   dictLocation_.GetFullPath(), dictValue_, id);
}

bool DBDictionaryTableSource::ComputeRelativeFolder(std::string_view baseFolder) {
  dictLocation_.ComputeRelativeFolder(baseFolder);
  return DBFileTableSource::ComputeRelativeFolder(baseFolder);
}

void DBDictionaryTableSource::SetDictFolder(std::string_view folder) {
  moveLocation(dictLocation_, folder);
}

void DBDictionaryTableSource::storeOwnPart(StoredSource& stored) const {
  stored.internalAlias = internalAlias_;
  storeContainer(dictLocation_, stored);
}

void DBDictionaryTableSource::takeOwnPart(const StoredSource& stored) {
  internalAlias_ = stored.internalAlias;
  dictLocation_ = containerOf(stored);
}

// ---- A table inside a directory

DBDirectoryTableSource::DBDirectoryTableSource(DBTableSourceOwner& owner, DBFileSourceSettings settings,
                                               std::string_view directoryPath, std::string_view connectText,
                                               uint32_t value, uint32_t id)
    : DBFileTableSource(owner, settings, id),
      dirLocation_(DBFileLocation::FromPath(directoryPath)),
      dirConnectInfo_(connectText),
      dirValue_(value) {
  location_ = {.fileName = settings.path};  // The base has split it like a file's path.
  dirLocation_.ComputeRelativeFolder(GetCatalog().GetBaseFolder());
}

std::unique_ptr<DBTableSource> DBDirectoryTableSource::Clone(uint32_t id) const {
  return std::make_unique<DBDirectoryTableSource>(GetOwner(), settingsOfClone(), dirLocation_.GetFullPath(),
                                                  dirConnectInfo_, dirValue_, id);
}

bool DBDirectoryTableSource::ComputeRelativeFolder(std::string_view baseFolder) {
  dirLocation_.ComputeRelativeFolder(baseFolder);
  return DBFileTableSource::ComputeRelativeFolder(baseFolder);
}

void DBDirectoryTableSource::SetDirName(std::string_view name) {
  GetCatalog().MarkModified();
  dirLocation_.fileName = name;
}

void DBDirectoryTableSource::SetDirFolder(std::string_view folder) {
  moveLocation(dirLocation_, folder);
}

void DBDirectoryTableSource::SetDirConnectInfo(std::string_view text) {
  GetCatalog().MarkModified();
  dirConnectInfo_ = text;
}

FileLogOn DBDirectoryTableSource::logOnForDriver() const {
  FileLogOn logOn = DBFileTableSource::logOnForDriver();
  logOn.server = placesOf(dirLocation_).front();
  logOn.database = dirConnectInfo_;
  if (!locationPair_) return logOn;
  logOn.user = locationPair_->user;
  if (logOn.password.empty()) logOn.password = locationPair_->password;
  return logOn;
}

void DBDirectoryTableSource::storeOwnPart(StoredSource& stored) const {
  if (locationPair_) stored.user = locationPair_->user;
  stored.connectText = DBWithoutPassword(dirConnectInfo_);
  storeContainer(dirLocation_, stored);
}

void DBDirectoryTableSource::takeOwnPart(const StoredSource& stored) {
  locationPair_ = {.user = stored.user};
  dirConnectInfo_ = stored.connectText;
  dirLocation_ = containerOf(stored);
}

}  // namespace vr
