// A new table in a database. It appears with all its rows at once, when `commit` has been called.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "plugins/database/common/sql/data_source.h"
#include "plugins/export/common/table_job.h"

namespace vr {

struct NewColumn {
  std::string name;
  ExportValueType type;
  bool isPicture;
};

// Every call throws with the database's own text. A table that exists already is a failure.
class NewTable {
 public:
  virtual ~NewTable() = default;

  void add(const ExportValue&);  // the row's next value, which is copied
  virtual void endRow() = 0;
  virtual void commit() = 0;

 protected:
  struct Value {
    ExportValueType type{};
    bool isNull = true, isBytes = false;
    std::string text;  // as the database reads it, or the bytes
  };
  std::vector<Value> values;
  size_t used = 0;  // how many of the values are not sent yet; the others are kept for their memory
};

std::unique_ptr<NewTable> newSqliteTable(const std::string& file, const std::string& name,
                                         const std::vector<NewColumn>&);
std::unique_ptr<NewTable> newPostgresTable(const sql::DataSource&, const std::string& name,
                                           const std::vector<NewColumn>&);

// The declared types of a database's columns.
struct ColumnTypes {
  const char *whole, *number, *currency, *boolean, *date, *time, *dateTime, *text, *bytes;
  const char* of(const NewColumn&) const;
};
// "CREATE TABLE ...", with all names quoted.
std::string tableDefinition(const std::string& name, const std::vector<NewColumn>&, const ColumnTypes&);

}  // namespace vr
