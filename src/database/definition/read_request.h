// What a report wants of the next read, and which of its own work a server may take over. No result depends
// on how much of it is taken: DBDatabaseDefinition says afterwards what the report can skip.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "database/drivers/sql_query.h"
#include "report/selection/push_down.h"

namespace vr {

struct ReadRequest {
  // A column by its table's alias, or without a table one of `expressions`.
  struct Field {
    std::string table, name;
    bool operator==(const Field&) const = default;
  };
  struct Expression {
    std::string name, text;
    FieldType type = FieldType::String;
    uint16_t length = 0;
  };
  struct Summary {
    Field of;
    VRSummaryType operation = vrSTSum;   // Servers compute those up to vrSTDistinctCount.
    FieldType type = FieldType::Number;  // of its result
    uint16_t length = 8;
  };
  struct Sort {
    Field field;
    bool descending = false;
  };

  // Each record has these, besides the columns that the report's fields count as used.
  std::vector<Field> fields;
  std::vector<Expression> expressions;  // all that are named anywhere in the request

  // With groups, the server delivers one record for each of them, with the summaries and without details.
  std::vector<Field> groups;
  std::vector<Summary> summaries;

  std::vector<Sort> sorts;

  std::vector<NamedFieldRanges> ranges;
  std::optional<SQLSelection> selection;  // Leaves are places in `ranges`. No selection: all must hold.
  bool isWholeSelection = true;  // If false, the report selects among the records, and can use no groups.
};

}  // namespace vr
