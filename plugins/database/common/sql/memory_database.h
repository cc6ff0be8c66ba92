// Tables in memory, which any number of connections read once they are filled.
#pragma once
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "plugins/database/common/cells/cell.h"

struct sqlite3;
struct sqlite3_stmt;

namespace vr::sql {

// Filling it throws Failure. It must outlast its connections.
class MemoryDatabase {
 public:
  MemoryDatabase();
  ~MemoryDatabase();
  MemoryDatabase(const MemoryDatabase&) = delete;

  // The columns have names, and types as SQLite understands them.
  using Columns = std::vector<std::pair<std::string, std::string>>;
  void addTable(const std::string& name, const Columns&);
  void addRow(const std::vector<cells::Cell>&);  // to the table that was added last
  void finish();                                 // From here on it can be read.

  const std::string& name() const { return name_; }  // a URI that only this process knows

 private:
  const std::string name_;
  std::unique_ptr<sqlite3, int (*)(sqlite3*)> database_;
  std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> insertion_;
};

}  // namespace vr::sql
