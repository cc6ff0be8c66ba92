// A query over server tables as the engine describes it, and the statement that the driver makes of it.
// sql_api.h says what the parts mean to a driver.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "database/drivers/description_api.h"
#include "database/drivers/sql_api.h"
#include "database/drivers/sql_text_api.h"

namespace vr {

struct DBParamList;

// One open table of a query. What it points to stays the caller's.
struct SQLQueryTable {
  SQLDataFile file = 0;
  const TableDescription* table = nullptr;  // The name in it is the table's alias.
  const TableIndexes* indexes = nullptr;    // May be null.
  const DBParamList* params = nullptr;      // Only a stored procedure has them.
  std::optional<LookupOptions> lookup;      // Only a table that is looked up has them.
};

struct SQLQueryLink {
  size_t from = 0, to = 0;                     // Positions among the query's tables.
  std::vector<uint16_t> fromFields, toFields;  // Positions among their fields, joined pairwise.
  SQLJoinType join = SQLJoinType::Equal;
  bool partialMatch = false;  // A text matches every to-field that begins with it.
};

// From here on `table` is an alias. It is empty where the field is an SQL expression.
struct SQLQueryRange {
  std::string table;
  RangeDescription range;
};

struct SQLSelection {
  SQLSelectionNode::Kind kind = SQLSelectionNode::True;
  std::vector<SQLSelection> children;
  uint16_t range = 0;  // The position of a leaf's range among those of the query.
};

struct SQLQuerySort {
  std::string table, field;
  bool descending = false;
};

struct SQLQueryField {
  std::string table, field;
  std::optional<SQLSummary> summary;
  bool isExpression = false;
  FieldType type = FieldType::String;
  uint16_t length = 0;
};

struct SQLQueryExpression {
  std::string name, text;
};

struct SQLQueryArguments {
  SQLSession session = 0;
  SQLServerLogOnBlock* logOn = nullptr;
  std::vector<SQLQueryTable> tables;
  std::vector<SQLQueryLink> links;
  bool drivesRead = true;  // The first table is read record by record; otherwise it is looked up (sql_api.h).
  bool textOnly = false;  // The statement is made but not executed.

  // What the server is to do besides joining. A driver of an older version does not hear of all of it.
  std::vector<SQLQueryRange> ranges;
  std::optional<SQLSelection> selection;  // Without it, all ranges must hold.
  std::vector<SQLQuerySort> sorts, groups;
  std::vector<SQLQueryField> wantedFields;
  std::vector<SQLQueryExpression> expressions;
  SQLUserParts userParts;
  bool groupOnServer = false;
  bool distinct = false;

  // With it, error::databaseDllError from one of the four newest entries is not shown to the user. These are
  // SQLBuildAndExecSQLQueryVer20 and later.
  bool quiet = false;
};

// Lets the user wait for a query that the server is still executing, and stop it.
class SQLQueryProgress {
 public:
  virtual bool IsEnabled() const = 0;  // Whether the driver may answer that the query is still executing.
  virtual uint32_t GetTimeout() const = 0;  // How many milliseconds one wait takes; 0 when it has no limit.
  virtual void SetWaiting(bool) = 0;  // Called before the first wait, and after the last one.
  virtual bool WaitForCancel() = 0;  // Waits for a while, and answers whether the user wants to stop.

 protected:
  ~SQLQueryProgress() = default;
};

}  // namespace vr
