// Comparing the tables that a report has stored with what their drivers say now, and bringing them up to
// date. The report's options are in force meanwhile.
#pragma once
#include <functional>

#include "database/access/opened_database.h"

namespace vr {

// Why a table could not be compared. These bits stand beside those of table_change (table_comparison.h), and
// programs get them in the same way. A place past the end has kNotChecked.
namespace table_status {
inline constexpr uint32_t kFileNotOpened = 0x1;
inline constexpr uint32_t kServerTableNotOpened = 0x2;
inline constexpr uint32_t kServerNotOpened = 0x4;
inline constexpr uint32_t kDictionaryNotOpened = 0x40;  // The same bit as table_change::kDictionaryFile.
inline constexpr uint32_t kNotChecked = 0x1000;
}  // namespace table_status

struct DBVerifyOptions {
  bool showMessages = false;  // The user is told of each changed table, and of the outcome.
  // Shows no messages, whatever the options say, and stored procedures keep their values unasked.
  bool quiet = false;
  // Is asked before a table loses a column, or the fields of one get another. Where it answers false, the run
  // ends with error::userCancelled, and that table stays as it was. Null: all may change.
  std::function<bool()> mayLoseColumns;
};

// Gives each table that has changed its new form, and ends a read that is prepared. Handles and links follow
// their fields by name; the user maps the others (field_mapping.h), and names a dictionary or a database file
// that has moved. `changed` says whether a table has been replaced, also after a failure.
//
// Without a display, a table fails that has lost a field in use or would lose a link.
//
// A table that fails stays as it was. The others are still verified, and then the answer is the first
// failure. Only error::userCancelled ends the run at once.
ErrorCode DBVerifyDatabase(DBOpenedDatabase&, const DBVerifyOptions&, bool& changed);

// The two checks below log on where they must, but ask nothing, show nothing and change no table.

// Gives the bits of table_change for one table; after a failure, one of table_status. A place past the end
// answers error::notSupported.
ErrorCode DBVerifyTable(DBOpenedDatabase&, size_t table, uint32_t& differences);
// Whether any table differs or is out of reach, or the dictionary or query through which the report reads.
bool DBDefHasChanged(DBOpenedDatabase&);

}  // namespace vr
