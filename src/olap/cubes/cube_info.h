// Which cube a grid or a field shows, and how to reach it. Records of a report belong to its
// RDOLAPCubeManager (report/needs/olap.h), where equal descriptions share one; whoever uses a record keeps a
// Ref to it.
//
//   record 106   seven texts: type of the database, extra text, driver path, database name, cube name,
//                user name, connection string
//
// A connection string has pairs like USR="an""na", separated by semicolons. No password is ever stored.
#pragma once
#include <array>
#include <string>
#include <string_view>

#include "database/access/registry/session_handle.h"
#include "database/access/table_info.h"
#include "framework/base/object.h"
#include "framework/base/ref.h"
#include "olap/component_api.h"
#include "platform/com/com_ptr.h"
#include "report/needs/olap.h"

namespace vr {

class FieldSink;

struct OlapCubeTexts {
  std::string databaseType;  // for people
  std::string extraText;     // kept for those who use it; we leave it empty
  std::string driverPath;    // the library, perhaps followed by two backslashes and a type of database
  std::string databaseName, cubeName, userName, connectionString;
};

// The log-on of the server driver that shows a cube as tables.
struct OlapLogOnTexts {
  std::string library, server, user, database, password;
  // The last two texts of IOlapCubeLogOn::GetLogOnTexts. The log-on of a driver has no place for them, so
  // nothing reads them.
  std::array<std::string, 2> others;
};

class RDOlapCubeInfo final : public QMObject, public RefCounted, public OlapCube {
 public:
  RDOlapCubeInfo() = default;
  explicit RDOlapCubeInfo(OlapCubeTexts texts, ComPtr<IOlapConnection> connection = {})
      : texts_(std::move(texts)), connection_(std::move(connection)) {}

  // The report whose tables may know the password. Null when it goes.
  void SetReport(const RDReportDefinition* report) { report_ = report; }
  const OlapCubeTexts& GetTexts() const { return texts_; }
  // The texts by which it is opened next. An open cube stays until CloseCube, an open connection until Clear.
  void SetTexts(OlapCubeTexts texts) { texts_ = std::move(texts); }
  void SetPassword(std::string password) { password_ = std::move(password); }  // for the next Connect
  bool IsOpen() const { return bool(cube_); }

  // ---- Each of these opens what is not open yet, and keeps it. After CloseCube, a connection that took the
  // log-on of a table gives way to a new one if the tables have another log-on now.
  // Answers the errors of OLAPDatabaseManager::Connect.
  ErrorCode Connect(ComPtr<IOlapConnection>&);
  ErrorCode FindCube(ComPtr<IOlapCube>&);  // or error::cubeNotOpened
  // Or error::dimensionNotFound, and error::dimensionNotOpened when it has another reason.
  ErrorCode FindDimension(std::string_view name, ComPtr<IOlapDimension>&);
  ErrorCode GetDimensionNames(std::vector<std::string>&) override;  // or error::cubeDimensionsNotRead
  ErrorCode GetLogOnInfo(OlapLogOnTexts&);                          // or error::cubeLogOnInfoFailed
  // Logs on to a driver that shows the cube as tables, which asks for a missing password. Without a name, it
  // is that of GetLogOnInfo. Answers error::olapDllNotOpened. Also: ShowLogOnDialog.
  ErrorCode LogOnToServer(std::string_view driver, DBSessionHandle&);
  // Whether the database can be reached now. What is open stays untouched.
  ErrorCode TestConnection();

  void InitFrom(const RDOlapCubeInfo&);  // all but the password
  // Shares the other's open connection and cube. What the other has not opened is closed here too.
  void TakeInterfaces(const RDOlapCubeInfo&);
  void CloseCube() { cube_ = nullptr; }  // The connection stays open for the next FindCube.
  void Clear();  // closes the cube and the connection, and forgets all but the password

  // Whether both describe the same cube. Letter case counts only in paths. Two that share one open cube
  // match, whatever their texts say.
  bool Matches(const RDOlapCubeInfo&) const;
  // The two families of OLAP drivers have the same names but for the second letter.
  static bool SameDriverName(std::string_view path, std::string_view other);
  // Two users are two log-ons. A user that only one string has does not count, nor does a password that only
  // the first has: that is a record in use, and the stored form of the same cube has lost its password.
  static bool SameConnectionString(std::string_view, std::string_view other);

  // ---- Storing. The string in memory loses its password too.
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);
  ErrorCode TransferTexts(FieldSink&);         // without a record around them, as on the clipboard
  ErrorCode SerializeEx(QMArchive&) override;  // the object in an older report; it can only be read

 private:
  struct TakenLogOn {
    TableLogOn logOn;
    std::string connectionString;  // as it was before, perhaps without a user
  };
  std::vector<TableLogOn> logOnsOfTables() const;
  std::optional<TableLogOn> logOnOfTables() const;
  std::string credentials(const std::optional<TableLogOn>& ofTables) const;
  void leaveFormerUser();
  void dropPasswordFromText();

  OlapCubeTexts texts_;
  std::string password_;  // never stored
  const RDReportDefinition* report_ = nullptr;
  ComPtr<IOlapConnection> connection_;
  std::optional<TakenLogOn> taken_;  // the log-on of a table that has opened the connection
  ComPtr<IOlapCube> cube_;
};

}  // namespace vr
