// The tables of a database as a report sees them: their locations, fields, indexes and foreign keys.
#pragma once
#include "database/drivers/description_api.h"
#include "database/drivers/sql_api.h"
#include "plugins/database/common/sql/connection.h"

namespace vr::sql {

// "schema.table", or the name alone in a database without schemas.
std::string locationOf(const Connection&, const Table&);

// The tables, views and stored procedures that the options ask for.
std::vector<Table> listTables(Connection&, const SQLFetchOptions&);

// Finds the table at a location. Names may hold dots, so a location is never split: the catalog tells where
// the name begins. Leading qualifiers that name no schema are dropped. Letter case counts only where it tells
// two tables apart. Of a table and a stored procedure of one name, it finds the one of this kind: Recurring
// means the table. Where only one of the two is there, the kind does not matter. `knownName` is the name that
// the table had when a report described it: one that differs from it in letter case only is another table, on
// a server that tells them apart.
std::optional<Table> findTable(Connection&, const std::string& location, TableKind = TableKind::Recurring,
                               const std::string& knownName = {});

// The column of that name, or else the one whose name differs only in letter case; null when there is none.
const Column* findColumn(const std::vector<Column>&, const std::string& name);

// A column, given by its quoted name, in a form that can be read.
std::string readableValue(const Column&, const std::string& quotedName);
// The value of such a column (Column::isSingle) as the report reads it.
std::string numberOfSingle(const std::string& value);

// A memo's or blob's slot holds the number of its value among all that the query has delivered.
using MemoReference = uint32_t;

// A field that is a string has at most 255 characters.
inline constexpr uint32_t kMostCharactersOfString = 255, kMostBytesOfCharacter = 4;
inline constexpr uint16_t kLengthOfLongestString = kMostCharactersOfString * kMostBytesOfCharacter + 1;

// How far a table is searched for texts that are too long for a string: in its first rows, for some seconds
// among the first million, or in all rows however long that takes.
enum class LookForLongTexts { InFirstRows, Further, InAllRows };

// What the values tell about a column.
struct Sample {
  CellKind first = CellKind::Null;  // The kind of its first value.
  size_t mostBytes = 0;             // of the first rows
  size_t mostBytesLater = 0;        // of all that were asked

  void addValue(const Cell& value) {
    if (first == CellKind::Null) first = value.kind;
    if (value.kind != CellKind::Null) mostBytes = std::max(mostBytes, value.bytes.size());
  }
  void addLength(const Cell& length) {
    if (length.kind != CellKind::Null) mostBytes = std::max(mostBytes, size_t(length.integer));
  }
  bool lacksTypeOf(const Column& column) const {
    return column.kind == ColumnKind::Untyped && first == CellKind::Null;
  }
};
bool needsSample(const Column&);

// A field for each column. Timestamps become fields of the given type: date-time, date or string. Where the
// catalog does not tell a type or a length, the rows do; a stored procedure is not run for that. The fields
// of `known`, which may be null, keep their kind.
TableDescription describeFields(Connection&, const Table&, std::vector<Column>, FieldType timestamps,
                                LookForLongTexts, const TableDescription* known);
// The field for the only column of a query. Its rows are looked at only when the column has no type.
FieldDescription describeResult(Connection&, const std::string& query, const Column&);
FieldDescription describeColumn(const Column&, const Sample& = {});

// Whether a text is a memo may hang on the texts of the moment, and a report loses a field that changes
// between the two. So one that it has stays what it is, and so does a field whose values nobody has seen.
void keepKind(FieldDescription&, const FieldDescription& before, bool isUnseen);

// One index for each field, in their order, then the table's own indexes over several of them.
TableIndexes indexesOfFields(Connection&, const Table&, const std::vector<Column>&, const TableDescription&);

struct ForeignKey {
  std::string fromTable, toTable;     // their locations
  std::vector<std::string> from, to;  // The columns, pair by pair.
};
std::vector<ForeignKey> foreignKeys(Connection&, const Table& from, const Table& to);
std::vector<ForeignKey> allForeignKeys(Connection&);

}  // namespace vr::sql
