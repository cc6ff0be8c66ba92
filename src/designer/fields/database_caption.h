// What trees call the database of a table.
#pragma once
#include <string>
#include <string_view>

namespace vr {

class DBDatabaseDefinition;
struct DBDriverInfo;

// "sales (ODBC - Sales)": the server's database, or the file or folder, with the kind of database. A
// dictionary gives one name to all its tables. Empty when there is no such table.
std::string GetDatabaseCaption(const DBDatabaseDefinition&, std::string_view table);

// The kind of database that a driver reads: "ODBC - Sales".
std::string GetDatabaseKind(const DBDriverInfo&);

}  // namespace vr
