#include "driver_session.h"

#include <doctest/doctest.h>

#include <charconv>

#include "framework/base/date.h"
#include "framework/base/error.h"
#include "framework/base/number_text.h"
#include "framework/options/options_store.h"

namespace vr {
namespace {

std::string inHexadecimal(std::string_view bytes) {
  std::string text;
  for (const uint8_t byte : bytes) text += {"0123456789ABCDEF"[byte >> 4], "0123456789ABCDEF"[byte & 15]};
  return text;
}

std::string slotAsText(SQLDataFile file, FieldType type, const std::byte* slot) {
  char digits[400];
  std::string memo;
  switch (type) {
    case FieldType::Boolean:
    case FieldType::Int16s: return std::to_string(valueAs<int16_t>(slot));
    case FieldType::Int32s: return std::to_string(valueAs<int32_t>(slot));
    case FieldType::Number:
    case FieldType::Currency:
      return {digits,
              std::to_chars(digits, std::end(digits), valueAs<double>(slot), std::chars_format::fixed).ptr};
    case FieldType::Date: return isoDate(QMDayNumberToDate(valueAs<int32_t>(slot)));
    case FieldType::Time: return isoTime(QMSecondsToTime(valueAs<int32_t>(slot)));
    case FieldType::DateTime:
      return isoDate(QMDayNumberToDate(valueAs<DateTime>(slot).day)) + ' ' +
             isoTime(QMSecondsToTime(valueAs<DateTime>(slot).seconds));
    case FieldType::String: return std::string(valueText(slot));
    default:
      REQUIRE(sqlDriver().SQLFetchPersistentMemoField(file, slot, type, memo) == 0);
      return type == FieldType::Blob ? inHexadecimal(memo) : memo;
  }
}

}  // namespace

PhysSQLDriver& sqlDriver() {
  static const auto driver = [] {
    GetDatabaseOptions().morePrintEngineErrorMessages = false;
    std::unique_ptr<PhysSQLDriver> opened;
    REQUIRE(DBOpenDriver("XQSODBC.DLL", opened) == 0);
    return opened;
  }();
  return *driver;
}

std::string sqlDriverMessage() {
  std::string texts;
  for (QMErrorInfoPtr error = QMGetCurrentError(); error; error = error->cause()) texts += error->text();
  return texts;
}

DriverSession::DriverSession(const DriverLogOn& logOn)
    : request{.password = logOn.password, .noPrompt = !logOn.mayPrompt} {
  putDriverText(block.server, sizeof block.server, logOn.server);
  putDriverText(block.database, sizeof block.database, logOn.database);
  putDriverText(block.user, sizeof block.user, logOn.user);
  if (!logOn.connectText.empty()) connect = DBGlobalBuffer::OfText(logOn.connectText);
  result = sqlDriver().LogOn(block, request, connect, handle);
}

DriverSession::DriverSession(const SampleDatabase& database) : DriverSession(DriverLogOn{database.server()}) {
  REQUIRE_MESSAGE(result == 0, sqlDriverMessage());
}

void DriverSession::logOff() {
  if (handle) CHECK(sqlDriver().SQLLogOffSQLServer(std::exchange(handle, 0)) == 0);
}

SQLDataFile DriverSession::open(const std::string& location) {
  OpenedDataFile opened;
  const ErrorCode code = sqlDriver().SQLOpenDataFileIfRecognized(handle, block, {location}, opened);
  REQUIRE_MESSAGE(code == 0, sqlDriverMessage());
  REQUIRE_MESSAGE(opened.recognized, location);
  return opened.handle;
}

TableDescription DriverSession::describe(const std::string& location) {
  SQLDataFile file = open(location);
  TableDescription description;
  const ErrorCode code = sqlDriver().SQLFetchDataFileInfo(file, description);
  CHECK_MESSAGE(code == 0, sqlDriverMessage());
  CHECK(sqlDriver().SQLCloseDataFile(handle, file) == 0);
  return description;
}

TableIndexes DriverSession::indexes(const std::string& location) {
  const TableDescription description = describe(location);
  SQLDataFile file = open(location);
  TableIndexes indexes;
  const ErrorCode code = sqlDriver().SQLFetchDataFileIndexInfo(file, &description, indexes);
  CHECK_MESSAGE(code == 0, sqlDriverMessage());
  CHECK(sqlDriver().SQLCloseDataFile(handle, file) == 0);
  return indexes;
}

StoredTable storedTable(DriverSession& session, const std::string& location, const std::string& alias) {
  StoredTable table{location, session.describe(location)};
  if (!alias.empty()) table.description.name = alias;
  return table;
}

FieldDescription storedField(std::string name, FieldType type, uint16_t length) {
  if (length == 0) length = FixedSizeOf(type);
  return {.name = std::move(name), .type = type, .length = length, .keyLength = length};
}

DriverRead::DriverRead(DriverSession& session, std::vector<StoredTable> tables,
                       const DriverReadOptions& options)
    : session_(session.handle) {
  for (StoredTable& stored : tables) {
    TableDescription& description = stored.description;
    for (FieldDescription& field : description.fields) {
      field.inRecord = true;
      field.recordOffset = description.recordLength;
      description.recordLength += field.length;
    }
    tables_.push_back({description, session.open(stored.location),
                       std::vector<std::byte>(description.recordLength),
                       std::vector<DriverFlag>(description.fields.size())});
  }

  SQLQueryArguments query{.session = session_,
                          .logOn = &session.block,
                          .links = options.links,
                          .drivesRead = options.drivesRead,
                          .sorts = options.sorts,
                          .distinct = options.distinct};
  for (const ReadTable& table : tables_) query.tables.push_back({table.file, &table.description});
  const TableIndexes indexes{.indexes = {{.keyFields = options.keyFields}}, .chosen = {0}};
  if (!options.keyFields.empty()) {
    query.drivesRead = false;
    query.tables[0].indexes = &indexes;
    query.tables[0].lookup = LookupOptions{.partialMatch = options.partialMatch};
  }
  result = sqlDriver().BuildAndExecute(query, statement);
}

DriverRead::~DriverRead() {
  for (ReadTable& table : tables_) {
    CHECK(sqlDriver().SQLTermDataFileForReading(table.file) == 0);
    CHECK(sqlDriver().SQLCloseDataFile(session_, table.file) == 0);
  }
}

RecordBuffers DriverRead::ReadTable::buffers() {
  return {values.data(), nulls.data()};
}

TextRow DriverRead::presentRow() {
  TextRow row;
  for (const ReadTable& table : tables_) {
    for (size_t i = 0; i < table.nulls.size(); ++i) {
      const FieldDescription& field = table.description.fields[i];
      row.push_back(table.nulls[i] ? ""
                                   : slotAsText(table.file, field.type, &table.values[field.recordOffset]));
    }
  }
  return row;
}

std::optional<TextRow> DriverRead::next() {
  for (ReadTable& table : tables_) {
    bool gotRecord = false;
    uint32_t skipped = 0;
    result =
        sqlDriver().SQLReadNextRecurringRecord(session_, table.file, table.buffers(), gotRecord, skipped);
    if (!gotRecord) return {};
  }
  return presentRow();
}

TextRows DriverRead::rest() {
  TextRows rows;
  while (auto row = next()) rows.push_back(std::move(*row));
  return rows;
}

TextRows DriverRead::lookUp(const std::string& key, std::vector<DriverFlag> nulls) {
  TextRows rows;
  LookupKey lookup{reinterpret_cast<const std::byte*>(key.data()), nulls.data(), uint16_t(nulls.size())};
  for (;; lookup.first = false) {
    bool gotRecord = false;
    result = sqlDriver().SQLLookupMatchingRecurringRecord(session_, file(), lookup, tables_[0].buffers(),
                                                          gotRecord);
    CHECK_MESSAGE(result == 0, sqlDriverMessage());
    if (!gotRecord) return rows;
    rows.push_back(presentRow());
  }
}

}  // namespace vr
