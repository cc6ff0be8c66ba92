// Changes of the tables that lie below random reports.
#pragma once
#include "chance.h"
#include "support/sample_database.h"

namespace vr {

// Gives the sales other columns, types or places, and keeps their values. Answers what it has done.
std::string rebuildTables(const SampleDatabase& shop, Chance&);

// Puts a table of SQLite into a data file beside it, from which reports read it then. The columns are those
// of writeXBaseTable, under the names that they have in the database. The file also has a deleted row.
void putInFile(const SampleDatabase& shop, const std::string& table, const std::string& columns,
               const std::string& codePage = "cp1252");

}  // namespace vr
