// The table sources that a file driver reads: a plain data file, one that a dictionary file describes, and a
// table inside a directory. Each file is sought first from the catalog's folder, then where it was.
#pragma once
#include "database/sources/table_source.h"

namespace vr {

// What a file source is made from.
struct DBFileSourceSettings {
  std::string path;
  std::shared_ptr<PhysDbDriver> driver;  // It is loaded, and may not be null.
  std::optional<DBLocationPair> locationPair;
};

class DBFileTableSource : public DBTableSource {
 public:
  DBFileTableSource(DBTableSourceOwner& owner, uint32_t id) : DBTableSource(owner, id) {}
  DBFileTableSource(DBTableSourceOwner&, DBFileSourceSettings, uint32_t id = 0);
  std::unique_ptr<DBTableSource> Clone(uint32_t id) const override;

  DBTableSourceKind GetKind() const override { return DBTableSourceKind::File; }
  PhysDbDriver& GetDriver() const { return *driver_; }  // Also: GetDriverHandle.
  bool ComputeRelativeFolder(std::string_view baseFolder) override;
  ErrorCode LoadFromOpenFile(DriverHandle file) override;

  ErrorCode OpenDataFile() override;
  ErrorCode OpenDataFileAndIndexChoice(const TableDescription&, const TableIndexes&) override;
  // The next two functions try one path. For the first, a file that the driver does not recognise is no
  // failure.
  ErrorCode OpenIfRecognized(const std::string& path, bool& recognized);
  ErrorCode OpenWithIndexChoice(const std::string& path, const TableDescription&, const TableIndexes&);

  ErrorCode InitDataFileForReading(const TableDescription&, const TableIndexes*,
                                   std::span<const RangeDescription>) override;
  ErrorCode InitDataFileAndIndexForReading(const TableDescription&, const TableIndexes&,
                                           LookupOptions) override;

  bool CanFetchIndexInfo() override;  // Whether the driver knows all indexes by itself.
  ErrorCode FetchIndexesFromDriver(const std::string& indexPath) override;
  std::optional<std::string> FetchDatabaseName() override;
  bool CanReadSortedOrder() override;
  bool IsSQLCompatible() override { return driver_->GetSQLCompatibleFlag(); }
  bool AcceptsSQLText() override { return IsSQLCompatible(); }
  bool IsJetOrDaoDriver() const override;
  const DBLocationPair* GetLocationPair() const override { return locationPair_ ? &*locationPair_ : nullptr; }
  DBServerLogOn GetLogOnInfo() const override { return {}; }
  ErrorCode SetLogOnInfo(const DBServerLogOn&, DBLogOnTime = DBLogOnTime::WhenOpened) override;

 protected:
  ErrorCode bindDriver() override;
  // The log-on is not cloned.
  DBFileSourceSettings settingsOfClone() const { return {GetFullPath(), driver_, std::nullopt}; }
  // Where the file lies as seen from the catalog's folder, if it is there, and then where it was.
  std::vector<std::string> placesOf(const DBFileLocation&) const;
  // The paths that the driver is offered, in order.
  virtual std::vector<std::string> placesToTry() const { return placesOf(location_); }
  virtual FileLogOn logOnForDriver() const { return {.password = password_}; }

  std::optional<DBLocationPair> locationPair_;

 private:
  std::shared_ptr<PhysDbDriver> driver_;
  std::string password_;
};

class DBDictionaryTableSource final : public DBFileTableSource {
 public:
  DBDictionaryTableSource(DBTableSourceOwner& owner, uint32_t id) : DBFileTableSource(owner, id) {}
  // The internal alias, which is the table's name inside the dictionary, becomes its name too.
  DBDictionaryTableSource(DBTableSourceOwner&, DBFileSourceSettings, std::string_view internalAlias,
                          std::string_view dictionaryPath, uint32_t value = 0, uint32_t id = 0);
  std::unique_ptr<DBTableSource> Clone(uint32_t id) const override;

  DBTableSourceKind GetKind() const override { return DBTableSourceKind::Dictionary; }
  bool HasLocation() const override { return !location_.fileName.empty(); }
  bool ComputeRelativeFolder(std::string_view baseFolder) override;
  std::string GetServerTableName() const override { return internalAlias_; }

  const std::string& GetInternalAlias() const { return internalAlias_; }
  const DBFileLocation& GetDictLocation() const { return dictLocation_; }
  uint32_t GetDictValue() const { return dictValue_; }  // It is kept for whoever made the source.
  void SetDictFolder(std::string_view);                 // It marks the catalog as modified.

 private:
  void storeOwnPart(StoredSource&) const override;
  void takeOwnPart(const StoredSource&) override;

  DBFileLocation dictLocation_;
  uint32_t dictValue_ = 0;
  std::string internalAlias_;
};

class DBDirectoryTableSource final : public DBFileTableSource {
 public:
  DBDirectoryTableSource(DBTableSourceOwner& owner, uint32_t id) : DBFileTableSource(owner, id) {}
  // The path of the settings names the table inside the directory, and is kept whole.
  DBDirectoryTableSource(DBTableSourceOwner&, DBFileSourceSettings, std::string_view directoryPath,
                         std::string_view connectText, uint32_t value = 0, uint32_t id = 0);
  std::unique_ptr<DBTableSource> Clone(uint32_t id) const override;

  DBTableSourceKind GetKind() const override { return DBTableSourceKind::Directory; }
  bool ComputeRelativeFolder(std::string_view baseFolder) override;

  const DBFileLocation& GetDirLocation() const { return dirLocation_; }
  const std::string& GetDirConnectInfo() const { return dirConnectInfo_; }
  uint32_t GetDirValue() const { return dirValue_; }  // It is kept for whoever made the source.
  // The setters mark the catalog as modified.
  void SetDirName(std::string_view);
  void SetDirFolder(std::string_view);
  void SetDirConnectInfo(std::string_view);

 private:
  void storeOwnPart(StoredSource&) const override;
  void takeOwnPart(const StoredSource&) override;
  std::vector<std::string> placesToTry() const override { return {GetFullPath()}; }
  FileLogOn logOnForDriver() const override;

  DBFileLocation dirLocation_;
  std::string dirConnectInfo_;
  uint32_t dirValue_ = 0;
};

}  // namespace vr
