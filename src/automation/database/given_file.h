// Files that a program names. A relative path counts from the folder in which the program is then. It may go
// on to another one, and save the report in a third, so the path of a file that is there becomes whole.
#pragma once
#include <string>
#include <string_view>

namespace vr {

class DBDatabaseDefinition;

// For a table. Once the report has a file, relative paths count from its folder, and stay.
std::string GivenFile(const DBDatabaseDefinition&, const std::string& path);
// For a server that may be a database file. Other names stay.
std::string GivenServer(std::string_view driverName, const std::string& server);
// For the server to which a table of the report moves. Relative paths count as those of its tables do.
std::string GivenServer(const DBDatabaseDefinition&, std::string_view driverName, const std::string& server);
// For a connect text that names such a file, which may be that of the server too.
struct GivenConnection {
  std::string text;
  std::string path, given;  // for KeepGivenPath; both are empty if the text has stayed
};
GivenConnection GivenConnectText(std::string_view driverName, const std::string& server,
                                 const std::string& text);
// The report goes on calling the file by the path that was given, as long as that leads there from its
// folder. So both can be copied together.
void KeepGivenPath(DBDatabaseDefinition&, const std::string& wholePath, const std::string& given);

}  // namespace vr
