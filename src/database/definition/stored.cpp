#include "database/definition/stored.h"

#include <unordered_set>

#include "database/access/driver_change.h"
#include "database/access/open_error.h"
#include "database/access/server_files.h"
#include "database/definition/handle_services.h"
#include "database/definition/stored_document.h"
#include "database/definition/stored_groups.h"
#include "framework/base/path.h"
#include "framework/options/options_store.h"

namespace vr {
namespace stored {
namespace {

// Older streams lack the record kSettings, and begin with the header. Nobody here uses these numbers, but the
// record is written when the report is saved again, and other programs take 5 for a missing one.
constexpr DBStoredSettings kSettingsOfOldStreams = {.first = 5};

struct Header {
  bool throughDictionary = false;
  uint16_t major = 1, minor = 0;
  char letter = kNewestLetter;

  bool isKnown() const {
    return major == 1 && minor == 0 && letter >= kOldestLetter && letter <= kNewestLetter;
  }
};

void transferBeginning(Stream& stream, DBStoredSettings& settings, Header& header) {
  if (!stream.IsReading() || (stream.IsNext(kSettings) && stream.NextLength() == kSettings.forms[0].length))
    stream.Values(kSettings, {settings.first, settings.second, settings.third});
  stream.Values(kHeader, {header.throughDictionary, header.major, header.minor, header.letter});
}

// ---- Writing

DBTableRecord copyToStore(const DBConnectionRecord& connection, const DBTableRecord& table) {
  DBTableRecord copy = table;
  const auto& stored = connection.storedServerPaths;  // Also those of data files that a program has named.
  if (!copy.isServerTable)
    if (const auto named = stored.find(copy.GetFullPath()); named != stored.end())
      copy.SetFullPath(named->second);
  if (copy.dictionaryFile)
    if (const auto named = stored.find(*copy.dictionaryFile); named != stored.end())
      copy.dictionaryFile = named->second;
  if (copy.logOn)
    if (const auto named = stored.find(copy.logOn->serverName); named != stored.end())
      copy.logOn->serverName = named->second;
  return copy;
}

void writeTables(Stream& stream, const DBOpenedDatabase& database) {
  const DBConnectionRecord& connection = database.Connection();
  SQLUserParts userParts = database.serverRequest.userParts;
  DBReportOptions options = database.options;
  uint16_t count = stream.CountOf(connection.Tables().size());
  bool verifies = connection.verifyOnEveryPrint;

  transferUserSql(stream, userParts);
  stream.Values(kTableCount, {count, verifies});
  for (const auto& table : connection.Tables()) {
    DBTableRecord copy = copyToStore(connection, *table);
    transferTable(stream, copy);
  }
  writeLinks(stream, connection.links);
  transferOptions(stream, options);
}

void writeEnding(Stream& stream, const DBOpenedDatabase& database) {
  SQLUserParts::Clause order = database.serverRequest.userParts.orderBy;
  writePrivateData(stream, database.Connection());
  transferUserOrder(stream, order);
  writeConnectBuffers(stream, database.Connection());
  for (const auto& table : database.Connection().Tables()) {
    std::string description = table->description;
    stream.Text(kTableDescription, description);
  }
}

// ---- Reading

void readTables(Stream& stream, DBOpenedDatabase& database) {
  DBConnectionRecord& connection = database.Connection();
  uint16_t count = 0;
  transferUserSql(stream, database.serverRequest.userParts);
  stream.Values(kTableCount, {count, connection.verifyOnEveryPrint});

  std::unordered_set<std::string> aliases;
  for (; count; --count) {
    DBTableRecord table;
    const bool hadOldParameters = transferTable(stream, table);
    if (stream.Failed()) return;
    if (!aliases.insert(table.name).second) return stream.Fail(QMSetError(error::dictionaryIntegrityError));
    if (hadOldParameters) database.changeKind = DBChangeKind::OldParametersRead;
    DBTableRecord* made = nullptr;
    stream.Fail(DBMakeTableRecord(connection, std::move(table), DBTableNaming::Keep, made));
  }
  readLinks(stream, connection);
  transferOptions(stream, database.options);
}

void readEnding(Stream& stream, DBOpenedDatabase& database) {
  readPrivateData(stream, database.Connection());
  transferUserOrder(stream, database.serverRequest.userParts.orderBy);
  readConnectBuffers(stream, database.Connection());
  for (const auto& table : database.Connection().Tables())
    if (stream.Has(kTableDescription) || stream.IsNext(kTableDescription))
      stream.Text(kTableDescription, table->description);
}

ErrorCode readDatabase(QMTLVFile& file, DBOpenedDatabase& database) {
  Stream stream(file, Stream::Direction::Read);
  Header header;
  database.storedSettings = kSettingsOfOldStreams;
  transferBeginning(stream, database.storedSettings, header);
  if (stream.Failed()) return stream.Result();

  if (header.throughDictionary) {
    readDictionary(stream, database);
  } else if (header.isKnown()) {
    stream.letter = header.letter;
    readTables(stream, database);
  } else {
    return QMSetError(error::dictionaryIntegrityError, DBFailAndShow(error::reportDatabaseTooNew, {}));
  }
  readEnding(stream, database);
  return stream.Result();
}

}  // namespace
}  // namespace stored

ErrorCode DBDefWriteStream(const DBOpenedDatabase& database, QMTLVFile& file) {
  stored::Stream stream(file, stored::Stream::Direction::Write);
  DBStoredSettings settings = database.storedSettings;
  stored::Header header = {.throughDictionary = DBIsBasedOnDocument(database)};
  stored::transferBeginning(stream, settings, header);
  if (header.throughDictionary)
    stored::writeDictionary(stream, database);
  else
    stored::writeTables(stream, database);
  stored::writeEnding(stream, database);
  return stream.Result();
}

ErrorCode DBDefReadStream(QMTLVFile& file, std::string_view reportPath,
                          std::unique_ptr<DBOpenedDatabase>& result,
                          std::span<DBConnectionRecord* const> around) {
  result.reset();
  auto database = std::make_unique<DBOpenedDatabase>();
  database->Connection().reportFolder = folderOf(reportPath);
  if (auto e = stored::readDatabase(file, *database)) return e;

  DBFollowMovedFiles(database->Connection(), around);
  DBDefSetDefaultLocation(*database, reportPath);
  database->driverChangePending = DBDefDriverChangeNeeded(*database);
  // An OLAP driver reads this from the user's options, and DBOptionsScope does not set it.
  GetDatabaseOptions().olapGenerationCount = database->options.olapGenerationCount;
  result = std::move(database);
  return 0;
}

}  // namespace vr
