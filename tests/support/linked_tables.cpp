/*
 * Opens tables through drivers, links them and reads their records back as lines of text, for
 * tests. Tables are added first, since link and field look them up, and fields are put to use
 * before a read is prepared. rows prepares a read, polls until a record is there and has next
 * fetch it; next fills the shared record buffer, from which columnText makes the text of each
 * column. Failures throw, but next returns the error code of the read itself.
 */
#include "support/linked_tables.h"

#include "database/access/opened_tables.h"
#include "database/access/read/field_services.h"
#include "database/access/read/record_turns.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/log_on.h"
#include "database/access/registry/opened_list.h"
#include "framework/base/date.h"
#include "framework/base/number_text.h"
#include "support/postgres_server.h"

namespace vr {
namespace {

// There is one word more than there are separators, so words can be empty: "a,b" gives "a" and
// "b", "a," gives "a" and "", and an empty text gives one empty word.
std::vector<std::string> wordsOf(std::string_view text, char separator) {
  std::vector<std::string> words;
  for (size_t start = 0, end = 0; start <= text.size(); start = end + 1) {
    end = std::min(text.find(separator, start), text.size());
    words.emplace_back(text.substr(start, end - start));
  }
  return words;
}

// The table and the fields of "table.field,field".
std::pair<std::string, std::vector<std::string>> linkEnd(const std::string& text) {
  // The first dot parts them: "orders.id,line" gives "orders" with "id" and "line". The table's
  // alias therefore cannot have a dot itself.
  const size_t dot = text.find('.');
  return {text.substr(0, dot), wordsOf(text.substr(dot + 1), ',')};
}

std::string withLeadingZeros(int number, int width) {
  return formatPadded(number, /*zeros=*/true, width);
}

// Padding keeps the width fixed: day 5 of month 3 in 2024 reads 2024-03-05.
std::string isoDayText(int32_t dayNumber) {
  const auto [year, month, day] = QMDayNumberToDate(dayNumber);
  return withLeadingZeros(year, 4) + '-' + withLeadingZeros(month, 2) + '-' + withLeadingZeros(day, 2);
}

std::string isoTimeText(int32_t seconds) {
  const auto [hour, minute, second] = QMSecondsToTime(seconds);
  return withLeadingZeros(hour, 2) + ':' + withLeadingZeros(minute, 2) + ':' + withLeadingZeros(second, 2);
}

DBTableRecord& addOpened(DBConnectionRecord& connection, const DBLogOnInfo& opened,
                         const std::string& alias) {
  DBOpenedTableInfo info;
  QMThrowError(DBFetchOpenedInfo(connection, opened, info));
  DBTableRecord values = DBTableRecordFrom(opened, info);
  // The alias must be set before the move below, for the record is made from these values.
  values.name = alias;
  DBTableRecord* made = nullptr;
  QMThrowError(DBMakeTableRecord(connection, std::move(values), DBTableNaming::Keep, made));
  return *made;
}

}  // namespace

DBServerLogOn sqliteLogOn(const std::string& path) {
  return {{.serverName = path}};
}

DBServerLogOn postgresLogOn(const std::string& dataSource) {
  return {{.serverName = dataSource, .userId = kPostgresUser}, kPostgresPassword};
}

LinkedTables::LinkedTables(DBDatabaseDefinition& given)
    : definition(given), database(given.GetOpenedDatabase()) {}

// own_ is declared before the two references, so it is built first and they can bind to what it
// holds. With the other constructor own_ stays null, and the given definition must outlive this
// object.
LinkedTables::LinkedTables()
    : own_(std::make_unique<DBDatabaseDefinition>()), definition(*own_), database(own_->GetOpenedDatabase()) {
  database.options.morePrintEngineErrorMessages = false;
}

// A read may still be open here: when columnText throws within rows, the call that ends the read
// is skipped. It is ended before its sessions are released, and a failed release is dropped, as a
// destructor should not throw.
LinkedTables::~LinkedTables() {
  DBDefEndRead(database);
  (void)DBReleaseDefinitionSessions(database.Connection());
}

DBTableRecord& LinkedTables::addServerTable(const std::string& alias, DBServerLogOn logOn,
                                            const std::string& location, const char* driver) {
  DBSessionAnswer answer;
  QMThrowError(DBRegistryLogOnSession(driver, logOn, {.mayPrompt = false}, answer));
  DBLogOnInfo opened;
  QMThrowError(DBOpenServerByName(answer.session, {location.empty() ? alias : location}, opened));
  DBTableRecord& added = addOpened(database.Connection(), opened, alias);
  // The record was built from the opened table's description, so the caller's password is put into
  // its log-on separately.
  added.logOn->password = logOn.password;
  return added;
}

DBTableRecord& LinkedTables::addFile(const std::string& alias, const std::string& path) {
  std::shared_ptr<PhysDbDriver> driver;
  QMThrowError(DBRegistry().GetDriver(kXBaseDriver, driver));
  DBLogOnInfo opened;
  QMThrowError(DBOpenDataFile(driver, path, {}, opened));
  return addOpened(database.Connection(), opened, alias);
}

DBTableRecord& LinkedTables::table(std::string_view alias) const {
  DBTableRecord* found = DBFindTableRecord(database.Connection(), alias);
  // Throwing here lets link take the address of the result without a check for null.
  if (!found) QMThrowError(error::databaseFileNotFound);
  return *found;
}

// The from fields are kept as indexes, while the to fields go to FindIndexes as names. The link
// points to the table records themselves, so they must stay where they are while it exists.
void LinkedTables::link(const TestLink& described) {
  const auto [fromTable, fromFields] = linkEnd(described.from);
  auto [toTable, toFields] = linkEnd(described.to);
  DBLinkRecord link{.from = &table(fromTable), .to = &table(toTable)};
  for (const std::string& name : fromFields) link.fromFields.push_back(DBFindField(*link.from, name).value());
  // Each name is replaced by the one that the table record itself holds; an unknown field throws
  // at value().
  for (std::string& name : toFields) name = link.to->fields[DBFindField(*link.to, name).value()].name;
  link.FindIndexes(toFields);
  link.joinType = described.join;
  link.lookupType = described.lookup;
  link.partialMatch = described.partialMatch;
  // Added last, so that a failure above leaves the connection without a half-made link.
  database.Connection().links.push_back(std::move(link));
}

DBFieldHandle LinkedTables::field(std::string_view qualifiedName) {
  DBFieldHandle handle = kNoFieldHandle;
  QMThrowError(DBDefFindQualifiedField(database, qualifiedName, handle));
  return handle;
}

void LinkedTables::use(std::string_view qualifiedNames) {
  // Exactly one blank belongs between two names, as a second one would make an empty name that is
  // looked up too.
  for (const std::string& name : wordsOf(qualifiedNames, ' ')) use(field(name));
}

void LinkedTables::use(DBFieldHandle handle) {
  // The use is counted first, so a field that fails here does not become a column.
  QMThrowError(database.fields.AddUse(handle));
  columns_.push_back(handle);
}

ErrorCode LinkedTables::next(std::string& row, bool& got) {
  row.clear();
  record.resize(DBDefGetRecordSize(database));
  if (auto e = DBDefReadNextRecord(database, record, got)) return e;
  // The separator depends on the position and not on the text, so two null columns give "|".
  for (size_t i = 0; got && i < columns_.size(); i++) row += (i ? "|" : "") + columnText(columns_[i]);
  return 0;
}

std::vector<std::string> LinkedTables::rows(const DBReadArguments& arguments) {
  QMThrowError(DBDefPrepareRead(database, arguments));
  std::vector<std::string> all;
  std::string row;
  ErrorCode result = 0;
  constexpr uint32_t kTurn = 10;  // milliseconds
  // Only next can set got to false, so the wait below must also end when no record is left.
  for (bool got = true; got && !result;) {
    for (; !DBDefIsNextRecordThere(database, kTurn); ++turns) continue;
    result = next(row, got);
    if (got) all.push_back(row);
  }
  // An error is held in result until the read has ended, and thrown only then.
  DBDefEndRead(database);
  QMThrowError(result);
  return all;
}

// Works on the record that next read last. A position counts within either the flat record or the
// plain one, so the buffer is chosen before the offset is used, and a null returns before anything
// is read at that offset.
std::string LinkedTables::columnText(DBFieldHandle handle) {
  DBFieldPosition position;
  QMThrowError(DBDefGetFieldPosition(database, handle, position));
  std::vector<std::byte> flat(DBDefGetFlatRecordSize(database));
  QMThrowError(DBDefGetFlatRecord(database, flat));
  const std::vector<std::byte>& bytes = position.flat ? flat : record;
  if (!position.HasValueIn(bytes)) return {};

  const std::byte* value = &bytes[position.offset];
  std::string memo;
  DBColumnInfo column;
  QMThrowError(DBDefDescribeField(database, handle, column));
  switch (column.type) {
    case FieldType::Int16s: return std::to_string(valueAs<int16_t>(value));
    case FieldType::Int32s: return std::to_string(valueAs<int32_t>(value));
    case FieldType::Number:
    // Both types are stored as doubles multiplied by kNumberScale, hence the division.
    case FieldType::Currency: return formatNumber(valueAs<double>(value) / kNumberScale, 15, false);
    case FieldType::Boolean: return valueAs<int16_t>(value) ? "true" : "false";
    case FieldType::Date: return isoDayText(valueAs<int32_t>(value));
    case FieldType::DateTime:
      return isoDayText(valueAs<DateTime>(value).day) + ' ' + isoTimeText(valueAs<DateTime>(value).seconds);
    case FieldType::String: return std::string(valueText(value));
    // Each type without a case of its own is fetched as a memo, through the bytes in the record.
    default: QMThrowError(DBDefGetMemoField(database, handle, value, memo)); return memo;
  }
}

}  // namespace vr
