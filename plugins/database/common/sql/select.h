// Writes how a statement joins a group of linked tables, and how it names their fields.
#pragma once
#include <functional>

#include "plugins/database/common/sql/catalog.h"
#include "plugins/database/common/sql/procedure_params.h"

namespace vr::sql {

// A table as the database has it, and as the report has stored it.
struct QueryTable {
  Table table;
  std::vector<Column> columns;
  TableDescription description;
  std::vector<Argument> arguments;  // A stored procedure's arguments.
  std::string alias = {};           // In the statement. Empty: the description's name.
};

// Tables and fields are named by their positions.
struct QueryLink {
  size_t fromTable = 0, toTable = 0;
  std::vector<std::pair<uint16_t, uint16_t>> fields;
  SQLJoinType join = SQLJoinType::Equal;
  bool partialMatch = false;  // The last to-field, if it is a text, need only begin with the from-field.
  std::vector<std::string> collations = {};  // by which the fields compare; see Select::chooseCollations
};

// Every call throws Failure for a field whose column is missing.
class Select {
 public:
  // The tables are joined in their order, each by all links that connect it to those before it.
  Select(std::vector<QueryTable>, std::vector<QueryLink>);

  // Where both columns of a link have rules of their own by which texts compare, those of the to-table hold,
  // as in a look-up. PostgreSQL refuses a join that does not say so, and SQLite one by a collation that it
  // lacks.
  using CollationOf = std::function<std::string(const Table&, const std::string& column)>;
  void chooseCollations(const CollationOf&);

  const std::vector<QueryTable>& tables() const { return tables_; }
  const FieldDescription& field(size_t table, uint16_t field) const;
  const Column& column(size_t table, uint16_t field) const;
  // Whether the read ends at a text that has become too long for the field. Until then, a text is selected,
  // grouped and ranked as a whole. Others are cut first.
  bool mustTextFit(size_t table, uint16_t field) const;
  std::string name(size_t table, uint16_t field) const;   // The field's column, behind its alias.
  std::string value(size_t table, uint16_t field) const;  // The same in a form that can be read.

  // The columns that number the rows of a table. None when a row of a later table can stand alone: then the
  // rows of the join cannot be divided by the numbers of the first one's. None beside a view either: SQLite's
  // plan names the tables that it reads, which can have the same names as these.
  std::vector<SortedQuery::RowNumber> rowNumbers() const;

  // The FROM clause without its keyword. The arguments of all procedures are its parameters, in their order.
  std::string from() const;
  std::vector<Cell> arguments() const;              // The texts stay in the tables.
  std::string fromWithLiterals(Connection&) const;  // The clause for people to read.

 private:
  std::string fromWith(std::span<const std::string> arguments) const;
  std::string join(size_t table, const std::string& source) const;
  std::string linkCondition(const QueryLink&) const;

  std::vector<QueryTable> tables_;
  std::vector<QueryLink> links_;
};

// PostgreSQL cuts names after 63 bytes. These are aliases that it still tells apart: a name that would become
// the same as another one gets a number, and no text that was written for it finds the wrong table.
std::vector<std::string> distinctWhenCut(std::vector<std::string> names);
void giveDistinctAliases(std::vector<QueryTable>&);

// The condition that a value, taken as a text, begins with another.
std::string beginsWith(const std::string& value, const std::string& start);

std::string joined(const std::vector<std::string>& parts, std::string_view separator);

}  // namespace vr::sql
