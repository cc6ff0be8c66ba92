// What the report model asks of the database.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "database/access/report_options.h"
#include "framework/base/error.h"
#include "framework/base/object.h"
#include "model/enums.h"
#include "report/fields/field_reference.h"
#include "values/value_bytes.h"

namespace vr {

class OlapCube;
class RDReportDocument;

using DBFieldHandle = uint32_t;
inline constexpr DBFieldHandle kNoFieldHandle = 0;

struct DBColumnInfo {
  std::string tableAlias, name;
  FieldType type = FieldType::String;
  uint16_t length = 255;
  std::string description;
  bool early = false;          // known before records are read
  bool notSelectable = false;  // ranges of its values cannot be handed to the driver
  enum { Plain, Cube, CubeGeneration } olap = Plain;
  bool olapProperty = false;
  std::string serverTable, serverName;  // where the server knows it by other names
};

struct DBTableInfo {
  std::string alias;
  std::string location, subLocation, connection;
  std::string cubeName;  // empty for a plain table
  bool listsColumns = true;
  std::vector<DBColumnInfo> columns;
};

// A parameter of a query or a stored procedure.
struct DBParameterInfo {
  std::string name;
  VRParameterFieldType kind = vrStoreProcedureParameter;
  FieldType type = FieldType::String;
  std::string prompt;
  bool nullAllowed = true;
  std::optional<int32_t> optionWord;
  std::vector<std::pair<ValueBytes, std::string>> pickList;  // with descriptions
};

// A function of the server, for SQL expressions.
struct DBScalarFunction {
  enum Group { Conversion, Numeric, System, String, DateTime, Aggregate } group = Numeric;
  uint32_t identifier = 0;
  std::string name;
  FieldType result = FieldType::Unknown;  // unknown: that of its first argument
  std::vector<FieldType> arguments;       // unknown: any
  std::vector<std::string> namedValues;   // words that may stand as arguments: SQL_TSI_DAY
  bool withoutParentheses = false;
  bool escaped = false;  // written {fn name(...)}
};

struct TableLogOn {
  std::string server, database, user, password;
};
struct DBSessionInfo {
  std::string user, password;
};
struct DBTableLocation {
  std::string location, subLocation, connection;
};
struct DBDriverInfo {
  std::string file, descriptiveName;
};

class DBChangeListener {
 public:
  // Without `now` the column is gone; without a handle, those that nobody used may be. False: it has no
  // field.
  virtual bool OnColumnChanged(DBFieldHandle, const DBColumnInfo* before, const DBColumnInfo* now) = 0;
  virtual void OnTableRenamed(std::string_view oldName, std::string_view newName) = 0;

 protected:
  ~DBChangeListener() = default;
};

// The tables of a report. By itself it has none. What it does not have answers error::notSupported.
class DBDatabaseDefinition {
 public:
  DBDatabaseDefinition();  // with the user's options
  virtual ~DBDatabaseDefinition() = default;
  // For every report that is made or read.
  using Factory = std::unique_ptr<DBDatabaseDefinition> (*)(RDReportDocument&);
  static std::unique_ptr<DBDatabaseDefinition> Create(RDReportDocument&);
  static Factory SetFactory(Factory);  // answers the one before

  DBReportOptions options;
  DBChangeListener* listener = nullptr;

  // ---- Columns. A handle stays good while its column is counted; one that is only found, until the next
  // change.
  virtual ErrorCode GetTables(std::vector<DBTableInfo>&) const;
  virtual ErrorCode FindField(std::string_view table, std::string_view field, DBFieldHandle&);
  virtual ErrorCode FindQualifiedField(std::string_view tableDotField, DBFieldHandle&);
  virtual ErrorCode GetColumnInfo(DBFieldHandle, DBColumnInfo&) const { return error::notSupported; }
  // Called at the column's first use, or its first hold.
  virtual void CountField(DBFieldHandle, CountedAs) {}
  virtual void ReleaseField(DBFieldHandle, CountedAs) {}
  virtual ErrorCode WriteColumnReference(DBFieldHandle, QMTSLVStream&) const { return error::notSupported; }
  virtual ErrorCode ReadColumnReference(DBFieldHandle&, QMTSLVStream&);
  virtual ErrorCode ReadArchivedColumnReference(DBFieldHandle&, QMArchive&);
  // Visits the values of the first records, until `visit` answers false. Null values are left out.
  virtual ErrorCode BrowseValues(DBFieldHandle, uint32_t mostRecords,
                                 const std::function<bool(std::string_view bytes)>& visit) {
    return error::notSupported;
  }

  virtual ErrorCode GetParameters(std::vector<DBParameterInfo>&) const;
  virtual void BindParameter(std::string_view reportName, std::string_view parameter, RDFieldDefinition&) {}

  // ---- SQL expressions
  virtual ErrorCode GetScalarFunctions(std::vector<DBScalarFunction>&) { return 0; }  // appends
  // Asks the server. False: it does not take the text for an expression over the report's tables.
  virtual bool CheckSQLExpression(std::string_view, FieldType&, uint16_t& length) { return false; }

  // ---- Tables, by their place
  virtual ErrorCode GetTableLogOnInfo(uint16_t table, TableLogOn&) const { return error::notSupported; }
  virtual ErrorCode SetTableLogOnInfo(uint16_t table, const TableLogOn&, bool allTables) {
    return error::notSupported;
  }
  virtual ErrorCode GetTableSessionInfo(uint16_t table, DBSessionInfo&) const { return error::notSupported; }
  virtual ErrorCode SetTableSessionInfo(uint16_t table, const DBSessionInfo&, bool allTables) {
    return error::notSupported;
  }
  virtual ErrorCode GetTableLocation(uint16_t table, DBTableLocation&) const { return error::notSupported; }
  virtual ErrorCode SetTableLocation(uint16_t table, const DBTableLocation&) { return error::notSupported; }
  virtual ErrorCode GetTableDllInfo(uint16_t table, DBDriverInfo&) const { return error::notSupported; }
  virtual bool TestTableConnectivity(uint16_t table) { return false; }

  // ---- Against the database as it is now
  virtual bool HasChanged() { return false; }
  virtual ErrorCode NeedsVerification(bool& needed);
  virtual ErrorCode Verify(bool silently, bool withoutAsking) { return 0; }  // tells the listener

  virtual void SetState(int32_t) {}  // for what the next verification is made

  // ---- Grouping on the server
  virtual ErrorCode CanGroupOnServer(bool& possible) {
    possible = false;
    return 0;
  }
  virtual bool MustWithdrawGroupingOnServer() { return false; }  // the report's wish for it
  virtual ErrorCode IsDictionaryFormula(DBFieldHandle, bool& isFormula) {
    isFormula = false;
    return 0;
  }

  // ---- Cubes
  virtual size_t CountCubes() const { return 0; }
  virtual bool UsesScriptMethod() const { return false; }
  virtual std::optional<std::string> GetOlapAncestor(DBFieldHandle, std::string_view member,
                                                     uint16_t generation) {
    return {};
  }
  // Names and values; false without the server's driver. Without a cube: that of the first field.
  virtual bool GetOlapServerVariables(OlapCube*, std::vector<std::pair<std::string, std::string>>&) {
    return false;
  }

  // ---- The stream "Database (TLV)" of the document
  virtual ErrorCode SaveToReport(RDReportDocument&);
  virtual ErrorCode LoadFromReport(RDReportDocument&);
  virtual ErrorCode OnReportLoaded() { return 0; }
  virtual ErrorCode SetReportPath(std::string_view) { return 0; }  // tables may lie beside the report
  virtual std::vector<std::unique_ptr<QMObject>> DescribeTables() const { return {}; }  // for ReportInfo
  virtual bool CanSaveInOlderFormat(std::string& message) const { return true; }
};

ErrorCode refreshDataSourceParameters(RDReportDocument&);  // after parameter fields have come or gone
}  // namespace vr
