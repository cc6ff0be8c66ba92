// What a report is told of its tables, in plain values that need no driver's header.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "model/enums.h"
#include "values/value_bytes.h"

namespace vr {

using DBFieldHandle = uint32_t;
inline constexpr DBFieldHandle kNoFieldHandle = 0;

struct DBColumnInfo {
  std::string tableAlias, name;
  FieldType type = FieldType::String;
  uint16_t length = 255;
  std::string description;
  bool early = false;  // known before records are read
  // Ranges of its values cannot be handed to the driver. It is a formula of a dictionary or of a query.
  bool notSelectable = false;
  // Cube: a column of a cube that is no generation.
  enum { Plain, Cube, CubeGeneration } olap = Plain;
  // The driver calls it a dimension (OlapIsDimension in outline_reader.h).
  bool olapProperty = false;
  std::string serverTable, serverName;  // where the server knows it by other names
};

struct DBTableInfo {
  std::string alias;
  std::string location, subLocation, connection;  // those of its DBTableLocation
  std::string cubeName;                           // empty for a plain table
  bool listsColumns = true;                       // false: lists show only its name. Nothing here sets that.
  std::vector<DBColumnInfo> columns;
};

// A parameter of a query or a stored procedure.
struct DBParameterInfo {
  std::string name;
  VRParameterFieldType kind = vrStoreProcedureParameter;
  FieldType type = FieldType::String;
  std::string prompt;
  bool nullAllowed = true;
  std::optional<int32_t> optionWord;                         // 1: nobody is asked for its value.
  std::vector<std::pair<ValueBytes, std::string>> pickList;  // with descriptions
};

// A function of the server, for SQL expressions.
struct DBScalarFunction {
  enum Group { Conversion, Numeric, System, String, DateTime, Aggregate } group = Numeric;
  uint32_t identifier = 0;  // the driver's own, which nothing reads
  std::string name;
  FieldType result = FieldType::Unknown;  // unknown: that of its first argument
  std::vector<FieldType> arguments;       // unknown: any
  std::vector<std::string> namedValues;   // words that may stand as arguments: SQL_TSI_DAY
  bool withoutParentheses = false;
  bool escaped = false;  // written {fn name(...)}
};

// The first opens the server of a table. The second opens a database file that has users of its own, or the
// connection of a command.
struct TableLogOn {
  std::string server, database, user, password;
};
struct DBSessionInfo {
  std::string user, password;
};
// What the texts are depends on the table: DBDefTableFilePath in tables/table_places.h.
struct DBTableLocation {
  std::string location, subLocation, connection;
};
struct DBDriverInfo {
  std::string file, descriptiveName;
  bool onServer = false;
};

struct DBFieldMapItem;
struct DBTableRecord;

class DBChangeListener {
 public:
  // A table has changed: its fields in use may be mapped otherwise than by their names. True: what has no
  // counterpart now has gone. Else the user is asked for it.
  virtual bool MapFields(std::vector<DBFieldMapItem>&, const DBTableRecord& /*stored*/,
                         const DBTableRecord& /*current*/) {
    return false;
  }
  // Without `now` the column is gone. A call without a handle ends the changes of a table: only then all new
  // names hold, and columns that nobody used may be gone. False: it has no field.
  virtual bool OnColumnChanged(DBFieldHandle, const DBColumnInfo* before, const DBColumnInfo* now) = 0;
  virtual void OnTableRenamed(std::string_view oldName, std::string_view newName) = 0;

 protected:
  ~DBChangeListener() = default;
};

}  // namespace vr
