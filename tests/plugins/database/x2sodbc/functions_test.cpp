#include <doctest/doctest.h>

#include "database/access/table_info.h"
#include "driver_session.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/session.h"

using namespace vr;

// The editor of SQL expressions lists them.
TEST_CASE("each database knows the functions that are offered for it") {
  const std::map<FieldType, std::string> columns = {{FieldType::Unknown, "n"}, {FieldType::Number, "n"},
                                                    {FieldType::String, "s"},  {FieldType::Date, "d"},
                                                    {FieldType::Time, "t"},    {FieldType::DateTime, "m"}};
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, "CREATE TABLE v(n int, s text, d date, t time, m timestamp)");
    DriverSession session(database);
    std::vector<DBScalarFunction> functions;
    REQUIRE(sqlDriver().SQLGetFunctionInfoFromServer(session.handle, functions) == 0);
    CHECK(!functions.empty());
    const auto logOn = std::make_shared<sql::Session>(sql::resolveDataSource(
        {.server = database.server(), .user = kPostgresUser, .password = kPostgresPassword}));
    for (const DBScalarFunction& function : functions) {
      std::string call;
      for (const FieldType argument : function.arguments)
        call += (call.empty() ? "" : ", ") + columns.at(argument);
      if (!function.withoutParentheses) call = '(' + call + ')';
      INFO(database.server(), ": ", function.name, call);
      CHECK_NOTHROW(sql::Transaction(logOn)->resultColumns("SELECT " + function.name + call + " FROM v"));
    }
  }
}
