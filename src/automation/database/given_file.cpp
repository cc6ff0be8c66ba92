/*
 * Turns the file names that clients give into whole paths, and remembers how they were given.
 * Relative names are kept when the connection has a report folder to start from; otherwise they
 * are resolved, be they plain paths, servers or values within a connect text. KeepGivenPath() then
 * stores the given spelling under the whole path, for the file and for tables beside it.
 */
#include "automation/database/given_file.h"

#include "database/access/file_location.h"
#include "database/access/opened_database.h"
#include "database/access/registry/connection_text.h"
#include "database/access/server_files.h"
#include "database/definition/database_definition.h"
#include "framework/base/path.h"
#include "platform/system/file.h"

namespace vr {

// The file is found in any letter case, as when it is opened.
static std::string wholePath(const std::string& path) {
  const std::string found = findStoredFile(path, /*reportFolder=*/{}), whole = QMFullPath(found);
  // A relative path is replaced if its whole form leads to the same file. One that starts at the
  // root, or that leads to no such file, comes back as it was given, which callers take as a sign
  // that nothing was resolved.
  return !path.starts_with('/') && sameFile(found, whole) ? whole : path;
}

static bool hasFolder(const DBDatabaseDefinition& database) {
  return !database.GetOpenedDatabase().Connection().reportFolder.empty();
}

std::string GivenFile(const DBDatabaseDefinition& database, const std::string& path) {
  return hasFolder(database) ? path : wholePath(path);
}

std::string GivenServer(std::string_view driverName, const std::string& server) {
  const std::string whole = wholePath(server);
  // A server's name need not be a file. It is replaced if wholePath() changed it and the driver's
  // own search, begun in the file's folder, answers something other than the bare name.
  const bool isFile = whole != server && DBFindServerFile(driverName, server, folderOf(whole)) != server;
  return isFile ? whole : server;
}

std::string GivenServer(const DBDatabaseDefinition& database, std::string_view driverName,
                        const std::string& server) {
  return hasFolder(database) ? server : GivenServer(driverName, server);
}

GivenConnection GivenConnectText(std::string_view driverName, const std::string& server,
                                 const std::string& text) {
  const std::string given = DBNamedServerFile(driverName, server, text), path = wholePath(given);
  if (path == given) return {text};
  for (const char* key : {"Database", "Data Source", "DSN"}) {
    // The file may stand under any of these keys, so the one whose value in effect is the given
    // name is rewritten.
    if (DBEffectiveConnectValue(key, text) != given) continue;
    std::string value = path;
    if (path.find(';') != path.npos) {  // Within braces, "}" is written twice.
      // The step of 2 passes over the pair just written; a step of 1 would find its second brace
      // again and never end. The path "/d/a;b}c" becomes "{/d/a;b}}c}".
      for (size_t at = 0; (at = value.find('}', at)) != value.npos; at += 2) value.insert(at, 1, '}');
      value = '{' + value + '}';
    }
    // The key is taken out and added anew at the end, so it occurs once. If "UID=u" is left, the
    // text becomes "UID=u;Database=/d/a.db"; a rest that is empty or ends in a semicolon gets no
    // further one.
    const std::string others = DBWithoutConnectKeys(text, {key});
    return {others + (others.empty() || others.ends_with(';') ? "" : ";") + key + '=' + value, path, given};
  }
  // No key names the file, so the text stays as it is, and the empty path and given name tell
  // KeepGivenPath() to do nothing.
  return {text};
}

void KeepGivenPath(DBDatabaseDefinition& database, const std::string& wholePath, const std::string& given) {
  DBConnectionRecord& connection = database.GetOpenedDatabase().Connection();
  const std::string& folder = connection.reportFolder;
  // With a report folder, the given name is kept only if it leads from there to the same file.
  // Otherwise the stored spelling would point elsewhere.
  if (wholePath == given || (!folder.empty() && !sameFile(findStoredFile(given, folder), wholePath))) return;
  connection.storedServerPaths[wholePath] = given;
  // A catalogue's tables mostly lie beside it.
  const std::string beside = folderOf(wholePath);
  // Tables of this catalogue get the same spelling. If "/r/sub/cat" was given as "sub/cat", a
  // table at "/r/sub/t" is stored as "sub/t"; one outside that folder is passed over.
  for (const auto& table : connection.Tables())
    if (const std::string path = table->GetFullPath();
        table->dictionaryFile == wholePath && path.starts_with(beside))
      connection.storedServerPaths[path] = folderOf(given) + path.substr(beside.size());
}

}  // namespace vr
