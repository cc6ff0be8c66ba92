// What the name of a driver library tells. A driver is known by its logical name, "XQSODBC.DLL"; its file has
// a "2" as the second character. The characters from the third on give its kind.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vr {

inline constexpr std::string_view kOlapServerDriver = "XQSOLAP.DLL", kOlapOutlineDriver = "XQOESBSE.DLL";

enum class DBDriverFamily {
  Other,
  File,        // "B"
  Server,      // "S"
  Olap,        // "O"
  Directory,   // "IR"
  Dictionary,  // "CT"
};
DBDriverFamily DBDriverFamilyOf(std::string_view name);

// The logical name for what a client wrote: in capitals, cut at the first ".", with ".DLL".
std::string DBLogicalDriverName(std::string_view name);
// Whether both name one driver, whatever their second characters, extensions and letter case.
bool DBDriverNamesMatch(std::string_view a, std::string_view b);

// The text shown beside a database type, such as " [XBASE]"; nothing for a driver that has none.
std::optional<std::string> DBKnownDriverTypeName(std::string_view name);
// Whether the driver is offered when a report is converted to another one.
bool DBKnownDriverIsListed(std::string_view name);

bool DBIsBtrieveDriver(std::string_view name);
bool DBIsJetDriver(std::string_view name);
bool DBIsJetDirectoryDriver(std::string_view name);
// Whether it is the driver whose tables hold the host's own record sets.
bool DBIsRecordSetDriver(std::string_view name);

// The logical names of these library files, each once, in the order in which they are tried.
std::vector<std::string> DBOrderKnownDrivers(const std::vector<std::string>& files);
// The known drivers to which a data file, a dictionary or a directory with this path is offered, in that
// order.
std::vector<std::string> DBDriversForPath(std::vector<std::string> known, DBDriverFamily,
                                          std::string_view path);

}  // namespace vr
