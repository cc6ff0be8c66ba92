// Writes the statement that reads a group of linked tables.
#pragma once
#include "plugins/database/common/sql/catalog.h"

namespace vr::sql {

// A table as the database has it, and as the report has stored it. The description's name is the alias.
struct QueryTable {
  Table table;
  std::vector<Column> columns;
  TableDescription description;
};

// Tables and fields are named by their positions.
struct QueryLink {
  size_t fromTable = 0, toTable = 0;
  std::vector<std::pair<uint16_t, uint16_t>> fields;
  SQLJoinType join = SQLJoinType::Equal;
  bool partialMatch = false;  // The last to-field, if it is a text, need only begin with the from-field.
};

// The parts of a statement, without their keywords.
struct Clauses {
  std::string values;
  std::string from;
  std::string where;

  std::string text() const;
};

// Every call throws Failure for a field whose column is missing.
class Select {
 public:
  // The tables are joined in their order, each by all links that connect it to those before it.
  Select(std::vector<QueryTable>, const std::vector<QueryLink>&);

  const std::vector<QueryTable>& tables() const { return tables_; }
  const FieldDescription& field(size_t table, uint16_t field) const;
  const Column& column(size_t table, uint16_t field) const;
  std::string value(size_t table, uint16_t field) const;  // The field as an expression that can be read.

  size_t addValue(const std::string& expression);  // Answers its position in the row.
  Clauses clauses() const;

 private:
  std::string name(size_t table, uint16_t field) const;
  std::string join(size_t table, const std::vector<QueryLink>&) const;
  std::string linkCondition(const QueryLink&) const;

  std::vector<QueryTable> tables_;
  std::vector<std::string> values_;
  std::string from_;
};

// The condition that a value, taken as a text, begins with another.
std::string beginsWith(const std::string& value, const std::string& start);

std::string joined(const std::vector<std::string>& parts, std::string_view separator);

}  // namespace vr::sql
