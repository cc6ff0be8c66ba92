// What the report model asks of the database, of grids and charts, and of the object model.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/value_bytes.h"
#include "framework/error.h"
#include "framework/proxy.h"
#include "model/enums.h"
#include "report/fields/field_reference.h"
#include "report/fields/group_owner.h"

namespace vr {

class OlapCube;
class RDFieldManager;
class RDGroupOptions;
class RDReportDefinition;
class RDReportDocument;

// ---- The database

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

// Of a query or a stored procedure.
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

struct DBReportOptions {
  bool useIndexForSpeed = true;
  bool translateDosStrings = true, translateDosMemos = true;
  VRConvertDateTimeType convertDateTimeType = vrKeepDateTimeType;
  bool convertNullFieldToDefault = false;
  bool morePrintEngineErrorMessages = true;
  bool sqlDataCaseSensitive = false;
  bool asyncQuery = false, selectDistinct = false;
};

struct DBLogOnInfo {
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
  virtual void CountField(DBFieldHandle, CountedAs) {}  // its first use, or its first hold
  virtual void ReleaseField(DBFieldHandle, CountedAs) {}
  virtual ErrorCode WriteColumnReference(DBFieldHandle, QMTSLVStream&) const { return error::notSupported; }
  virtual ErrorCode ReadColumnReference(DBFieldHandle&, QMTSLVStream&);
  virtual ErrorCode ReadArchivedColumnReference(DBFieldHandle&, QMArchive&);
  // Of the first records, until `visit` answers false. Null values are left out.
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
  virtual ErrorCode GetTableLogOnInfo(uint16_t table, DBLogOnInfo&) const { return error::notSupported; }
  virtual ErrorCode SetTableLogOnInfo(uint16_t table, const DBLogOnInfo&, bool allTables) {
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
  virtual ErrorCode CanGroupOnServer(bool& possible) { return possible = false, 0; }
  virtual bool MustWithdrawGroupingOnServer() { return false; }  // the report's wish for it
  virtual ErrorCode IsDictionaryFormula(DBFieldHandle, bool& isFormula) { return isFormula = false, 0; }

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

// ---- Grids and charts: report objects of these kinds derive from one of the following too.

class GridContents {
 public:
  virtual uint8_t GetGridIdentifier() const = 0;  // no other grid of its kind in the report has it
  virtual size_t GetDataKindCount() const = 0;
  virtual void CountLabels() = 0;
  virtual ErrorCode RemoveEmptyGroups() = 0;  // and summaries, whose field is gone
  virtual std::optional<FieldType> GetRowColumnValueType(std::string_view name) const = 0;
  virtual void CollectValueGridFields(FieldCollector&) const = 0;

 protected:
  ~GridContents() = default;
};

class CrossTabContents : public GridContents {
 public:
  virtual size_t GetGroupCount() const = 0;
  virtual RDGroupOptions* GetGroup(size_t index) = 0;
  virtual RDGroupOptions* FindGroup(GroupOwner rowOrColumn, uint8_t index) = 0;
  virtual void Refresh() = 0;

 protected:
  ~CrossTabContents() = default;
};

class OlapGridContents : public GridContents {
 public:
  virtual OlapCube* GetCubeInfo() const = 0;
  virtual void UpdateHeadings() = 0;
  virtual ErrorCode ReplaceDimension(const std::vector<RDFieldDefinition*>&, bool& missing,
                                     bool& dropped) = 0;

 protected:
  ~OlapGridContents() = default;
};

class AnalysisContents {
 public:
  virtual std::vector<RDFieldDefinition*> GetNumericConditionFields() const = 0;  // those that must be
  virtual void CollectValueGridFields(FieldCollector&) const = 0;

 protected:
  ~AnalysisContents() = default;
};

// ---- OLAP

struct OlapMember {
  std::string name;
  uint16_t code = 0;  // below 1024 a member, from 2048 on a relation
  uint16_t level = 0;
  bool operator==(const OlapMember&) const = default;
};

// Of a grid or a cube: two lists of members for each dimension.
class OlapSelection {
 public:
  virtual void Select(std::string_view dimension, std::vector<OlapMember> first,
                      std::vector<OlapMember> second) = 0;
  virtual std::vector<OlapMember> TakeSelection(
      std::string_view dimension) = 0;  // the first, then the second

 protected:
  ~OlapSelection() = default;
};

class OlapCube {
 public:
  virtual ErrorCode GetDimensionNames(std::vector<std::string>&) = 0;

 protected:
  ~OlapCube() = default;
};

// Fields of dimensions and generations derive from this too.
class OlapFieldPlace {
 public:
  virtual OlapCube* GetCube() const = 0;
  virtual RDFieldDefinition* GetDimensionField() const = 0;  // a dimension's is null
  virtual uint16_t GetLevel() const = 0;

 protected:
  ~OlapFieldPlace() = default;
};

class RDOLAPCubeManager : public QMObject {
 public:
  explicit RDOLAPCubeManager(RDReportDefinition&);
  const std::vector<OlapCube*>& GetCubes() const { return cubes_; }
  ErrorCode CopyCubeInfo(QMArchive&, OlapCube*&);
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode ReadTSLV(QMTSLVStream&);
  ErrorCode LoadFromArchive(QMArchive&);  // an archived object

 private:
  std::vector<OlapCube*> cubes_;
};

ErrorCode createOlapDimensionField(RDFieldManager&, OlapCube*, std::string_view name,
                                   std::unique_ptr<RDFieldDefinition>&);
ErrorCode createOlapGenerationField(RDFieldManager&, RDFieldDefinition& dimension, uint16_t level,
                                    std::unique_ptr<RDFieldDefinition>&);
ErrorCode createOlapGridSummaryField(RDFieldManager&, std::unique_ptr<RDFieldDefinition>&);
ErrorCode loadOlapField(QMTSLVStream&, RDFieldManager&, std::unique_ptr<RDFieldDefinition>&);  // of the three

// ---- The object model

Kept<QMProxy> createAutomationProxy(QMObjectWithProxy&);  // for fields, areas, sections, sort fields, alerts

class DSRecordReader;
class RDSection;
// These two are called only for a section that has a proxy.
void fireSectionFormatEvent(RDSection&, DSRecordReader*);
void firePropertyChange(QMObjectWithProxy&, int32_t dispatchId);
// The named members of a main report.
void addReportMember(RDReportDocument&, RDSection&);
void removeReportMember(RDReportDocument&, RDSection&);

// ---- Other passes over the report

ErrorCode refreshDataSourceParameters(RDReportDocument&);  // after parameter fields have come or gone
struct ArrangeOptions {
  int32_t pageHeaderAlignment = 0, pageFooterAlignment = 0, columnPlacement = 0;
};
ErrorCode arrangeColumns(RDReportDocument&, ArrangeOptions);

}  // namespace vr
