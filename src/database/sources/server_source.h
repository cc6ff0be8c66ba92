// The table source of a table, a view or a stored procedure on a server.
//
// It logs on when it is opened, sharing the calling thread's sessions, and holds the session until it is
// closed. When the connection is lost the session leaves the registry, so that the next opening logs on
// again.
// A server that is a file is sought from the catalog's folder.
#pragma once
#include <functional>
#include <optional>

#include "database/access/registry/opened_list.h"
#include "database/sources/table_source.h"

namespace vr {

class DBServerFile;
struct DBSession;

class DBServerTableSource final : public DBTableSource {
 public:
  DBServerTableSource(DBTableSourceOwner& owner, uint32_t id) : DBTableSource(owner, id) {}
  // `location` names the table on the server. The driver and the log-on are the session's, which keeps no
  // password.
  DBServerTableSource(DBTableSourceOwner&, std::string_view location, TableKind, const DBSession&,
                      uint32_t id = 0);
  ~DBServerTableSource() override;
  std::unique_ptr<DBTableSource> Clone(uint32_t id) const override;

  DBTableSourceKind GetKind() const override { return DBTableSourceKind::Server; }
  PhysSQLDriver& GetDriver() const { return *driver_; }  // Also: GetDriverHandle.
  std::string GetFullPath() const override;              // The server, "." and the location.
  std::string GetServerTableName() const override { return tableName_; }
  // Reads the description of an open table; for a stored procedure, its parameters too.
  ErrorCode LoadFromOpenFile(DriverHandle file) override;

  // ---- Parameters

  size_t GetParameterCount() const { return parameters_.size(); }
  size_t GetStoredParameterCount() const { return storedParameterCount_; }  // Also before they are loaded.
  DBTableParameter* GetParameter(size_t position) const;                    // Null behind the last one.
  std::optional<uint16_t> FindParameter(const DBTableParameter&) const;
  void AddParameter(std::unique_ptr<DBTableParameter>);
  void AddParametersFromList(const DBParamList&);
  std::optional<DBParamList> GetParameterList() const override;

  // ---- The session

  const DBServerLogOn& GetLogOn() const { return logOn_; }  // Also: GetLogOnRecord.
  void SetLogOn(const DBServerLogOn&);                      // Forgets the session.
  DBServerLogOn GetLogOnInfo() const override { return logOn_; }
  ErrorCode SetLogOnInfo(const DBServerLogOn&, DBLogOnTime = DBLogOnTime::WhenOpened) override;
  // Whether a program or a user has led it away from the server that its document names.
  bool IsLedElsewhere() const;
  // Whether both are read through one driver, from the same server and database.
  bool MatchesSource(const DBServerTableSource&, DBLogOnMatch = DBLogOnMatch::User) const;

  DBSessionHandle GetSession() const { return session_; }  // kNoSession when it has none.
  // A server that is a file gets the path under which it is found now. Logging on does this first.
  void LocateServerFile();
  // Finds a session or logs on, and fails as DBRegistryLogOnSession does. With `Everyone`, the owner's other
  // sources of the same log-on take the session too.
  enum class Share { Nobody, Everyone };
  ErrorCode LogOnSession(Share = Share::Nobody);
  // Takes the session with its texts and its driver, and marks the catalog as modified when they differ. The
  // password is the session's, if it is known. Answers false for a session that is not open. Also:
  // SetSession.
  bool RefreshSession(DBSessionHandle, const std::string& password = {});
  // The connection of its session, for an info library. Without a session it answers error::serverNotOpened.
  ErrorCode FetchConnectInfo(SQLConnectInfo&);

  // ---- Opening and reading

  ErrorCode OpenDataFile() override;
  ErrorCode OpenDataFileAndIndexChoice(const TableDescription&, const TableIndexes&) override;
  ErrorCode TestOpen() override;  // Leaves no new session behind.
  ErrorCode InitQueryForReading(SQLQueryArguments&, SQLGeneratedParts&, SQLQueryProgress* = nullptr) override;

  // Asks the driver, with the session if there is one. It logs on nowhere.
  ErrorCode GetCapability(SQLCapability, SQLAnswer&);
  std::optional<std::string> FetchDatabaseName() override { return logOn_.serverType; }
  bool CanReadSortedOrder() override { return can(SQLCapability::Sorts); }
  bool IsSQLCompatible() override { return can(SQLCapability::Ranges); }
  bool AcceptsSQLText() override { return true; }
  ErrorCode FetchJoinOptionInfo(std::vector<SQLJoinChoice>&);
  bool HasJoinOptions();

 private:
  void storeOwnPart(StoredSource&) const override;
  void takeOwnPart(const StoredSource&) override;
  ErrorCode bindDriver() override;
  void prepareRecordRead() override;
  bool can(SQLCapability);
  void noteServer(const std::string& next);
  std::string findServerFile(const std::string& serverName) const;
  void takeSession(const DBSession&);
  std::shared_ptr<DBSession> currentSession() const;
  using Opener = std::function<ErrorCode(std::shared_ptr<DBSession>, std::unique_ptr<DBServerFile>&)>;
  ErrorCode openBy(const Opener&);
  DBServerFile& serverFile() const;

  std::shared_ptr<PhysSQLDriver> driver_;
  DBServerLogOn logOn_;
  // The log-on has the path under which a server's file was found. This one is stored while it leads there.
  std::string givenServerPath_;
  std::optional<std::string> ledFrom_;  // the document's server, once there has been another
  DBListedSessionSlot session_;
  std::vector<SQLQueryField> wantedFields_;  // They are the catalog's as they were when it was opened.
};

}  // namespace vr
