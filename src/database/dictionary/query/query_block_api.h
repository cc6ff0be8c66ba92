// How a query document describes its query to an info library, which makes SQL of it.
//
// All conditions must hold. Those on a summary select groups, the others rows. When some result is a summary,
// the others are what the rows are grouped by. A number that has no meaning here is an error.
#pragma once
#include "database/drivers/sql_blocks_api.h"

namespace vr {

enum class DictQueryOption : uint16_t { AllRows, DistinctRows };

enum class DictSortDirection : uint16_t { Ascending, Descending };

// How a value is compared with those of the filter.
enum class DictCondition : uint16_t {
  Equal,
  NotEqual,
  Less,
  LessOrEqual,
  Greater,
  GreaterOrEqual,
  Between,     // Takes two values, which both belong to the range.
  OneOf,       // Takes one value or more.
  StartsWith,  // StartsWith and the next one compare texts.
  Contains,
  IsNull,  // IsNull and the next one take no value.
  IsNotNull,
};

// A text of these blocks may be null, and is then empty.

struct DictQueryTable {
  const char* path = nullptr;  // For a server, the table's location there.
  const char* alias = nullptr;
  // The first: a result, a filter or a sort item has a field of the table. The second: a link begins or ends
  // there.
  DriverFlag isUsedByResult = 0, isJoined = 0;
};

struct DictQueryResult {
  uint16_t aggregate = 0;   // A DictAggregate: nothing, sum, average, maximum, minimum, count.
  uint16_t optionWord = 0;  // The field's, as it is stored (dictionary/field.h).
  DriverFlag isExpression = 0;
  const char* name = nullptr;  // For an expression, its text.
  const char* table = nullptr;
  const char* alias = nullptr;
};

struct DictQueryFieldRef {
  uint16_t aggregate = 0;
  uint16_t optionWord = 0;
  DriverFlag isExpression = 0;
  const char* name = nullptr;
  uint16_t type = uint16_t(FieldType::String);  // Unknown for a text that is a moment on its server.
};

struct DictQueryValue {
  const char* text = nullptr;
  DriverFlag isParameter = 0;  // The text is a parameter's value.
};

struct DictQueryFilter {
  const char* table = nullptr;
  DictQueryFieldRef field;
  DictCondition condition = DictCondition::Equal;
  uint16_t valueCount = 0;
  const DictQueryValue* values = nullptr;
};

struct DictQuerySort {
  const char* table = nullptr;
  DictQueryFieldRef field;
  DictSortDirection direction = DictSortDirection::Ascending;
  uint16_t secondWord = 0;  // Always 0.
};

struct DictQueryLink {
  DictQueryTable from, to;
  uint16_t fieldCount = 0;
  const DictQueryFieldRef *fromFields = nullptr, *toFields = nullptr;
  SQLJoinType joinType = SQLJoinType::Equal;
};

struct DictQueryBlock {
  DictQueryOption option = DictQueryOption::AllRows;
  uint16_t tableCount = 0;
  const DictQueryTable* tables = nullptr;
  uint16_t resultCount = 0;
  const DictQueryResult* results = nullptr;
  uint16_t filterCount = 0;
  const DictQueryFilter* filters = nullptr;
  uint16_t sortCount = 0;
  const DictQuerySort* sorts = nullptr;
  uint16_t linkCount = 0;
  const DictQueryLink* links = nullptr;
  DriverFlag isRun = 0;  // Otherwise only the SQL text is wanted.
};

}  // namespace vr
