// The SQL that all servers have in common. What it does not accept may still be right: the server knows.
//
//   expression   term { + - || term }
//   term         factor { * / % factor }
//   factor       [ + - ] value
//   value        12.5   'it''s'   {d '2001-01-15'}   ( expression )
//                table.column   column   NAME(arguments)   NAME   {fn NAME(arguments)}
//
// Names may stand in "quotes", `back quotes` or [brackets].
#pragma once
#include <span>

#include "database/access/table_info.h"
#include "report/fields/sql_expression.h"

namespace vr {

SQLExpressionResult parseSQLExpression(std::string_view, std::span<const DBTableInfo>,
                                       std::span<const DBScalarFunction>);

}  // namespace vr
