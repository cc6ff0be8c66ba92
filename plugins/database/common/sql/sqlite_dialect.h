// A SQLite column can hold anything, and its texts sort by their bytes. So each connection gets functions
// that convert a value as the driver would, and collations that compare as the engine does:
//
//   as_number(x)  as_boolean(x)  as_date(x)  as_time(x)  as_datetime(x)    an empty text is null
//   as_hundredths(x)                                  a hundred times as_number(x), with exact cents
//   as_held_number(x)                                 as_number(x), the same for all that a report holds alike
//   as_number(x, 'price') and its like                the same; for a value that does not fit they name the column
//   as_text(x, n)                                     cut for a field of n bytes; with 0 it stays whole
//   octet_length(x)                                   in bytes, as PostgreSQL's
//   QMStrCmp  QMStrCmpI                               collations, with and without letter case
//   QMStrKey(x, n)  QMStrKeyI(x, n)                   bytes that sort as as_text(x, n) does under them
//   QMMatchWildcard(text, pattern, withCase)  QMStrStartsWith(text, start, withCase)
//   var_samp  var_pop  stddev_samp  stddev_pop        aggregates
#pragma once
#include <sqlite3.h>

#include "plugins/database/common/sql/dialect.h"

namespace vr::sql {

std::unique_ptr<Dialect> sqliteDialect(Connection&, LetterCase);

// Answers SQLite's code.
int addReportFunctions(sqlite3*);

}  // namespace vr::sql
