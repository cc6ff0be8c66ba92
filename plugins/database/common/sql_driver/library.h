// The entries of a server driver, over the SQL core. A library that names this folder in its `needs` as one
// that it exports has them all, and defines `driverPart` for what is its own.
#pragma once
#include "plugins/database/common/sql/query.h"

namespace vr::sql {

// All calls may throw Failure.
class DriverPart {
 public:
  // The names under which the known servers are listed. When a server is given: only the name for that one,
  // whether it exists or not.
  virtual std::vector<std::string> serverTypes(const std::string& server) const = 0;
  // The user may be asked for what is missing or wrong in `logOn`, and then it holds what he has entered.
  virtual std::shared_ptr<Session> logOn(LogOn& logOn, const std::string& serverType,
                                         bool mayPrompt) const = 0;

  // Whether a log-on may bring a connect text. Other libraries get a description of the connection as the
  // server's name.
  virtual bool takesConnectText() const { return false; }

  // Before it is asked which tables there are. A session that knows them by itself may be out of date.
  virtual void refresh(std::shared_ptr<Session>&) const {}

  struct FoundTable {
    Table table;
    std::vector<Column> columns;
  };
  // What lies at a location; nothing when there is no such table. The name is the one that the report has
  // stored, and may be empty. The last argument is what the report has stored with the table for its driver,
  // such as the text of a command. It may be null.
  virtual std::optional<FoundTable> find(Connection&, const std::string& location, TableKind,
                                         const std::string& knownName, const SQLTablePrivateInfo*) const;
  // Adds what the catalog does not know of a table.
  virtual void describe(Session&, const Table&, TableDescription&) const {}
  // The session over which a query of these tables is to run, where the rows depend on their descriptions.
  // The tables may have other names there.
  virtual std::shared_ptr<Session> sessionFor(const std::shared_ptr<Session>& session,
                                              std::vector<QueryTable>&, const SQLOpenOptions*) const {
    return session;
  }

 protected:
  ~DriverPart() = default;
};
const DriverPart& driverPart();

}  // namespace vr::sql
