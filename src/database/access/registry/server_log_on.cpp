#include "database/access/registry/server_log_on.h"

#include "database/access/file_location.h"
#include "database/access/registry/connection_text.h"
#include "database/access/registry/shown_server_type.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "platform/system/file.h"
#include "platform/system/names.h"
#include "text_ids.h"

namespace vr {
namespace {

bool logOnNamesAgree(std::string_view a, std::string_view b) {
  return upperText(DBWithoutOuterSpace(a)) == upperText(DBWithoutOuterSpace(b));
}

// A server or a database may be a file, and files that differ in letter case are different ones.
bool logOnPlacesAgree(std::string_view a, std::string_view b) {
  const std::string first(DBWithoutOuterSpace(a)), second(DBWithoutOuterSpace(b));
  if (first == second) return true;
  auto isPath = [](const std::string& name) {
    return name.find('/') != name.npos || fileExists(name);
  };
  return isPath(first) || isPath(second) ? sameStoredPath(first, second) : logOnNamesAgree(first, second);
}

void takeUnlessEmpty(std::string& stored, std::string_view given) {
  if (!given.empty()) stored = given;
}

void takeOrClear(std::string& stored, std::string_view given) {
  if (equalNames(given, "NULL") || equalNames(given, "VRWNull"))
    stored.clear();
  else
    takeUnlessEmpty(stored, given);
}

}  // namespace

bool DBLogOnTexts::Matches(const DBLogOnTexts& other, DBLogOnMatch match) const {
  if (!logOnPlacesAgree(serverName, other.serverName)) return false;
  if (!logOnPlacesAgree(database, other.database)) return false;
  return !DBComparesUsers(match) || logOnNamesAgree(userId, other.userId);
}

void DBServerLogOn::Update(const DBLogOnTexts& given, std::optional<std::string_view> newPassword) {
  if (serverType == "New" && serverName == "New") {
    serverType.clear();
    serverName.clear();
  }
  SetServer(given.serverType);
  takeUnlessEmpty(serverName, given.serverName);
  takeOrClear(database, given.database);
  takeOrClear(userId, given.userId);
  if (newPassword) password = *newPassword;
}

void DBServerLogOn::SetStrings(const DBLogOnTexts& given, std::optional<std::string_view> newPassword) {
  takeUnlessEmpty(serverName, given.serverName);
  takeUnlessEmpty(database, given.database);
  takeUnlessEmpty(userId, given.userId);
  if (newPassword) password = *newPassword;
}

void DBServerLogOn::SetServer(std::string_view type) {
  takeUnlessEmpty(serverType, type);
}

std::array<DBLabelledText, 4> DBDescribeLogOn(const DBLogOnTexts& logOn) {
  return {{
      {resourceText(textId::serverTypeLabel), DBShownServerType(logOn.serverType)},
      {resourceText(logOn.serverIsDictionary ? textId::dictionaryPathLabel : textId::serverNameLabel),
       logOn.serverName},
      {resourceText(logOn.databaseIsFile ? textId::dataFilePathLabel : textId::databaseLabel),
       logOn.database},
      {resourceText(textId::userIdLabel), logOn.userId},
  }};
}

}  // namespace vr
