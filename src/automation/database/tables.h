// The tables of a report's database, as clients see them.
#pragma once
#include "automation/database/matching_argument.h"
#include "automation/served/collection.h"
#include "database/definition/database_definition.h"
#include "served/IDatabaseTable.h"
#include "served/IDatabaseTables.h"

namespace vr {

class DBDatabaseDefinitionProxy;

// What all objects about a report's database have: they keep its proxy, and through it the report.
template <class Base>
class AboutDatabase : public Base {
 public:
  using Base::Base;

 protected:
  DBDatabaseDefinition& database() const { return this->template about<DBDatabaseDefinition>(); }
  DBDatabaseDefinitionProxy& proxy() const {
    return static_cast<DBDatabaseDefinitionProxy&>(*this->GetParent());
  }
};

// The table that the report has at a position, whichever that is by now.
class CMDatabaseTable : public AboutDatabase<Faces<CMDatabaseTable, ServedWrapper, IDatabaseTable>> {
 public:
  CMDatabaseTable(DBDatabaseDefinition& database, uint16_t place) : AboutDatabase(database), place_(place) {}
  uint16_t place() const { return place_; }  // from 0

  Result<std::string> Name() const;
  Status SetName(Ready, const RequiredText&);
  Result<std::string> Location() const { return locationText(&DBTableLocation::location); }
  Status SetLocation(Ready, const RequiredText&);
  // Only of a table in a file that has several: its name there, and the file's connect text.
  Result<std::string> SubLocation() const { return locationText(&DBTableLocation::subLocation); }
  Result<std::string> ConnectBufferString() const { return locationText(&DBTableLocation::connection); }
  Status SetTableLocation(Ready, std::string location, std::string subLocation, std::string connection);
  Kept<CCmdTarget> Fields();

  // Both hand data to the table's driver (table_data.h). Without a tag, the second takes them for
  // a record set.
  Status SetPrivateData(Ready, int32_t tag, const VARIANT& data);
  Status SetDataSource(Ready, const VARIANT& data, const Matching<int32_t>& tag);

  Result<std::string> DllName() const { return driverText(&DBDriverInfo::file); }
  // The interface spells it like this, and clients call it by this name.
  Result<std::string> DecriptiveName() const { return driverText(&DBDriverInfo::descriptiveName); }
  Result<VRDatabaseType> DatabaseType() const;
  Result<std::string> LogOnServerName() const { return logOnText(&TableLogOn::server); }
  Result<std::string> LogOnDatabaseName() const { return logOnText(&TableLogOn::database); }
  Result<std::string> LogOnUserID() const { return logOnText(&TableLogOn::user); }
  Result<std::string> SessionUserID() const;
  Result<bool> TestConnectivity(Idle) const;  // A failure only where the driver cannot try it.
  // The first is for the server of a table, the second for a database file that has users of its own.
  Status SetLogOnInfo(Ready, std::string server, const MatchingText& database, const MatchingText& user,
                      const MatchingText& password);
  Status SetSessionInfo(Ready, std::string user, std::string password);
  Status CheckDifferences(int32_t& differences, VARIANT* reserved) const;  // table_comparison.h has the bits.

 private:
  Result<std::string> locationText(std::string DBTableLocation::*) const;
  Result<std::string> driverText(std::string DBDriverInfo::*) const;
  Result<std::string> logOnText(std::string TableLogOn::*) const;
  uint16_t place_;
};

class CMDatabaseTables : public AboutDatabase<Collection<CMDatabaseTables, IDatabaseTables>> {
 public:
  using AboutDatabase::AboutDatabase;

  int32_t Count() const { return database().GetTableCount(); }
  Result<Kept<CMDatabaseTable>> Item(int32_t index) const;
  // With anything of a driver or a log-on the table is one of that server; otherwise it lies in a file. The
  // connect information is a text, but for the driver for record sets a record set. The type is a TableKind.
  Status Add(Ready, std::string location, const MatchingText& subLocation, const VARIANT& connectInfo,
             const Matching<int32_t>& type, const MatchingText& driver, const MatchingText& server,
             const MatchingText& serverType, const MatchingText& database, const MatchingText& user,
             const MatchingText& password);
  Status AddStoredProcedure(Ready, std::string location, const MatchingText& subLocation,
                            const VARIANT& connectInfo, const Matching<int32_t>& type,
                            const MatchingText& driver, const MatchingText& server,
                            const MatchingText& serverType, const MatchingText& database,
                            const MatchingText& user, const MatchingText& password,
                            const VARIANT& parameterValueInfos);
  Status Delete(Ready, int32_t index);  // error::tableInUse while the report shows something of it
};

}  // namespace vr
