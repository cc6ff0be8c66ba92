// What the driver of test_driver.module.cpp serves from memory. The driver reads it at every call, so a test
// changes it directly.
#pragma once
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "database/drivers/description_api.h"
#include "database/drivers/sql_blocks_api.h"
#include "values/value_bytes.h"

namespace vr {

// One driver has both names. Under the second its tables are cubes.
inline constexpr char kTestDriver[] = "XQSMEM.DLL", kTestCubeDriver[] = "XQOMEM.DLL";

struct TestServer {
  struct Column : FieldDescription {
    std::vector<ValueBytes> rows;  // It is null beyond them.
  };
  // The tables are joined already: a query gives the n-th rows of all of them, whatever its links say.
  struct Table {
    std::string name;
    TableKind kind = TableKind::Recurring;
    uint16_t subType = 0;
    std::deque<Column> columns;
  };
  std::deque<Table> tables;

  DriverCode openAnswer = DriverCode::Ok;  // to every opening of a table
  // How many rows it has delivered. The one of `failsAtRow` fails.
  uint32_t rowsRead = 0, failsAtRow = 0;
  bool isBusy = false;  // A query that can be cancelled does not begin until it is idle.
  // It says that it selects and groups. That serves tests of the planning: a read neither selects nor groups.
  bool claimsToGroup = false;

  // ---- SQL expressions
  std::vector<SQLFunction> functions[6];  // by DBScalarFunction::Group
  DriverCode functionsAnswer = DriverCode::Ok;
  std::optional<FieldType> expressionType;  // Without it, every expression is refused.
  uint16_t expressionLength = 0;
  std::vector<std::string> askedExpressions;

  std::vector<std::pair<std::string, std::string>> cubeVariables;
};

// The module exports a variable of this type, "FindTestServer", through which it finds the server of a name.
using TestServerFinder = std::shared_ptr<TestServer> (*)(std::string_view name);

}  // namespace vr
