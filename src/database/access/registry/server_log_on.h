// What is needed to log on to one server.
#pragma once
#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace vr {

// How much of two log-ons must agree. The server and the database always must: a report is never to read
// another database than the one it names.
enum class DBLogOnMatch {
  Database,  // The users may differ.
  User,
  // The same where a connect text may have led the open one to another host, if the wanted one names none.
  DatabaseOnAnyHost,
  UserOnAnyHost,
};
constexpr bool DBComparesUsers(DBLogOnMatch match) {
  return match == DBLogOnMatch::User || match == DBLogOnMatch::UserOnAnyHost;
}
constexpr bool DBServesFromAnyHost(DBLogOnMatch match) {
  return match == DBLogOnMatch::DatabaseOnAnyHost || match == DBLogOnMatch::UserOnAnyHost;
}

// A log-on without its password, as a session knows it.
struct DBLogOnTexts {
  std::string serverType, serverName, database, userId;
  bool serverIsDictionary = false;  // The server name is the path of a dictionary.
  bool databaseIsFile = false;      // The database is the path of a data file.

  // Names agree whatever their letter case and the white space around them; paths when they lead to the same
  // file. The server type takes no part.
  bool Matches(const DBLogOnTexts& other, DBLogOnMatch) const;

  bool operator==(const DBLogOnTexts&) const = default;
};

struct DBCorrectedLogOn;

struct DBServerLogOn : DBLogOnTexts {
  std::string password;  // never stored in a report
  // What it was before the user corrected it, for others that bring the same (corrected_log_on.h).
  std::shared_ptr<const DBCorrectedLogOn> correction = {};

  // Update and SetStrings change a log-on by the texts that somebody has given. Update is for the server
  // tables of a report and for the explorer. It takes the four that are not empty, and the password when one
  // is given. "NULL" and "VRWNull" empty the database or the user. A connection that is still called "New"
  // also takes an empty type and server.
  void Update(const DBLogOnTexts&, std::optional<std::string_view> newPassword = {});
  // For files, queries and the tables of documents: takes server name, database and user where they are not
  // empty, and the password when one is given.
  void SetStrings(const DBLogOnTexts&, std::optional<std::string_view> newPassword = {});
  // Takes a server type that is not empty.
  void SetServer(std::string_view type);
};

// The four texts with the labels under which dialogs show them.
struct DBLabelledText {
  std::string label, text;
};
std::array<DBLabelledText, 4> DBDescribeLogOn(const DBLogOnTexts&);

}  // namespace vr
