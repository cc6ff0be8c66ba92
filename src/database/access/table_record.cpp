/*
 * Builds table records from what a driver describes, and answers questions about their names,
 * connections and indexes. An index refers to its fields by their positions in the table, so its
 * key numbers must be translated whenever fields move or the index goes to another record. The
 * list of indexes holds the table's own first and the generated ones after them, and
 * generatedIndexCount tells where the second part begins. Code that adds or removes generated
 * indexes must change the list and the count together.
 */
#include "database/access/table_record.h"

#include <algorithm>

#include "database/access/file_location.h"
#include "database/access/registry/driver_names.h"
#include "database/access/registry/session.h"
#include "database/access/server_files.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/base/text.h"
#include "platform/system/file.h"
#include "text_ids.h"

namespace vr {
namespace {

// Key fields are compared by number and in order, so keys (1, 2) and (2, 1) differ. This has a
// meaning only if both tables number their fields alike.
bool sameIndex(const DBIndexRecord& a, const DBIndexRecord& b) {
  return a.keyFields == b.keyFields && a.unique == b.unique && a.ascending == b.ascending &&
         a.caseSensitive == b.caseSensitive &&
         DBCompareNames(a.fileName, b.fileName, DBNameMatch::IgnoringCase) &&
         DBCompareNames(a.tagName, b.tagName, DBNameMatch::IgnoringCase);
}

// The span looks into the table's own list and must not be used after that list has changed.
std::span<const DBIndexRecord> generatedIndexesOf(const DBTableRecord& table) {
  return std::span(table.indexes).subspan(table.OwnIndexes().size());
}

}  // namespace

// A server location may hold characters that a path would be split at, so it goes whole into the
// folder and the file name becomes empty.
void DBTableRecord::SetFullPath(std::string_view path) {
  const DBFileLocation split =
      isServerTable ? DBFileLocation{.folder = std::string(path)} : DBSplitLocation(path);
  location = split.folder;
  fileName = split.fileName;
}

// The alias, the location and the log-on are not filled in here; the description's name becomes
// the physical name only.
DBTableRecord DBTableRecordFrom(const TableDescription& description, const TableIndexes& indexes) {
  DBTableRecord table;
  table.physicalName = description.name;
  table.kind = description.kind;
  table.subType = description.subType;
  table.indexes = indexes.indexes;
  DBTableAppendFields(table, description);
  return table;
}

// New fields go to the end, so the positions that indexes hold for the earlier ones stay right.
void DBTableAppendFields(DBTableRecord& table, const TableDescription& description) {
  for (DBFieldRecord field : description.fields) {
    // The offsets of the description do not hold for this record, so the field starts outside both
    // the record and the keys.
    field.inRecord = field.inKeys = false;
    field.recordOffset = field.keyOffset = 0;
    // Both texts end up the same, and the second name wins. An empty second name with the
    // description "Amount" gives "Amount" twice; "Total" with "Amount" gives "Total" twice.
    if (field.secondName.empty()) field.secondName = field.description;
    field.description = field.secondName;
    table.fields.push_back(std::move(field));
  }
}

bool DBCompareNames(std::string_view a, std::string_view b, DBNameMatch match) {
  if (a == b) return true;
  if (match == DBNameMatch::Exact) return false;
  auto comparable = [&](std::string_view name) {
    std::string upper = upperText(name);
    if (match == DBNameMatch::Loose) {
      // For a name of blanks alone the search finds nothing, and npos + 1 is 0, so the whole name
      // is erased. It then equals an empty name.
      upper.erase(upper.find_last_not_of(' ') + 1);
      upper.erase(0, upper.find_first_not_of(' '));
    }
    return upper;
  };
  return comparable(a) == comparable(b);
}

// An exact name goes before a loose one, so a table with both "amount" and "Amount" answers the
// right one for each. Among several loose matches the first wins.
std::optional<uint16_t> DBFindField(const DBTableRecord& table, std::string_view name) {
  auto nameAt = [&](size_t field) -> const std::string& {
    return table.fields[field].name;
  };
  if (const auto exact = table.fieldPositions.Find(name, table.fields.size(), nameAt))
    return uint16_t(*exact);
  for (size_t i = 0; i < table.fields.size(); ++i)
    if (DBCompareNames(nameAt(i), name, DBNameMatch::Loose)) return uint16_t(i);
  return {};
}

// Finds a field of the earlier record in the present one. An exact match stands. A loose one
// counts only if the name was unambiguous before: if the table had "Id" and "ID" and now has just
// "ID", a search for "Id" finds nothing, since "ID" is the other field.
std::optional<uint16_t> DBFindFieldAgain(const DBTableRecord& before, std::string_view name,
                                         const DBTableRecord& now) {
  const std::optional<uint16_t> found = DBFindField(now, name);
  if (!found || now.fields[*found].name == name) return found;
  const auto alike = std::ranges::count_if(before.fields, [&](const DBFieldRecord& field) {
    return DBCompareNames(field.name, name, DBNameMatch::Loose);
  });
  return alike > 1 ? std::nullopt : found;
}

// Uses the table's alias and not its physical name. A field number out of range throws.
std::string DBQualifiedFieldName(const DBTableRecord& table, uint16_t field) {
  return table.name + "." + table.fields.at(field).name;
}

std::optional<uint16_t> DBFindFieldValue(const DBFieldRecord& field, std::string_view text,
                                         DBNameMatch match) {
  for (size_t i = 0; i < field.values.size(); ++i)
    if (DBCompareNames(field.values[i].first, text, match)) return uint16_t(i);
  return {};
}

// Whether each table has its own user's rights. A table without a password may share another
// user's session.
static bool comeAsThemselves(const DBTableRecord& a, const DBTableRecord& b) {
  // Reads both log-ons, so the caller must have made sure that they exist. Two passwords are
  // enough even if the tables have one session in common.
  const bool haveSessions = a.session != kNoSession && b.session != kNoSession && a.session != b.session;
  return haveSessions || (!a.logOn->password.empty() && !b.logOn->password.empty());
}

// Server and database must match in any case; the user matters only if both tables come as
// themselves. Without sessions, "ann" with a password and "bob" without one are on the same
// server, but with two passwords they are not.
bool DBTablesOnSameServer(const DBTableRecord& a, const DBTableRecord& b) {
  if (!a.isServerTable || !b.isServerTable || !a.logOn || !b.logOn) return false;
  if (!DBDriverNamesMatch(a.driverName, b.driverName)) return false;
  const DBConnectionTexts first = {*a.logOn, a.connectBuffer.get()},
                          second = {*b.logOn, b.connectBuffer.get()};
  if (!DBSameConnection(first, second, DBLogOnMatch::Database)) return false;
  // A SQLite file has no users. A table that has moved there may still name the one of its former server.
  return !comeAsThemselves(a, b) || DBSameConnection(first, second, DBLogOnMatch::User) ||
         DBLiesInSqliteFile(a);
}

// Stricter than DBTablesOnSameServer, since one query runs as one user. If a table names no user
// and one of the two has no session yet, they may share.
bool DBTablesShareQuery(const DBTableRecord& a, const DBTableRecord& b) {
  if (!DBTablesOnSameServer(a, b)) return false;
  // Who names no user mostly shares the other's session. Only the sessions tell whether he is a third.
  const bool namesNone = a.logOn->userId.empty() || b.logOn->userId.empty();
  if (namesNone && (a.session == kNoSession || b.session == kNoSession)) return true;
  // A server may have both "ann" and "Ann" as its users.
  return a.logOn->userId == b.logOn->userId || DBLiesInSqliteFile(a);
}

// Numbers start at 0. The pointer leads into the table's list and holds until that list changes;
// on failure it is left as it was.
ErrorCode DBTableGetIndex(const DBTableRecord& table, uint16_t number, const DBIndexRecord*& index) {
  if (number >= table.indexes.size()) return QMSetError(error::dictionaryIntegrityError);
  index = &table.indexes[number];
  return 0;
}

bool DBIndexHasField(const DBIndexRecord& index, uint16_t field) {
  return std::ranges::find(index.keyFields, field) != index.keyFields.end();
}

bool DBTableIndexesUseField(const DBTableRecord& table, uint16_t field) {
  return std::ranges::any_of(table.indexes, [&](const auto& index) { return DBIndexHasField(index, field); });
}

// Changes the numbers in the indexes alone, not the order of the fields. Two numbers cannot be
// swapped by two plain calls: with keys (2, 5), turning 2 into 5 gives (5, 5), and the next call
// changes both. Use a free number in between.
void DBTableRenumberField(DBTableRecord& table, uint16_t oldNumber, uint16_t newNumber) {
  for (DBIndexRecord& index : table.indexes) std::ranges::replace(index.keyFields, oldNumber, newNumber);
}

// Key fields of 4 and 10 bytes give 14. An index without key fields is made by an expression,
// which has a length of its own.
uint32_t DBIndexKeyLength(const DBTableRecord& table, const DBIndexRecord& index) {
  if (index.keyFields.empty()) return index.expressionLength;
  uint32_t length = 0;
  for (uint16_t field : index.keyFields) length += table.fields.at(field).length;
  return length;
}

std::string DBIndexKeyText(const DBTableRecord& table, const DBIndexRecord& index,
                           std::string_view separator) {
  if (index.keyFields.empty()) return index.expression;
  std::string text;
  for (uint16_t field : index.keyFields) {
    // A number without a field is left out of the text, whereas DBIndexKeyLength throws for it.
    if (field >= table.fields.size()) continue;
    if (!text.empty()) text += separator;
    text += table.fields[field].name;
  }
  return text;
}

std::string DBIndexKeyNamesText(const DBTableRecord& table, const DBIndexRecord& index) {
  return DBIndexKeyText(table, index, QMLoadString(textId::keyFieldSeparator).value_or(", "));
}

// With three own and two generated indexes, the numbers 3 and 4 are the generated ones.
bool DBTableIsGeneratedIndex(const DBTableRecord& table, uint16_t number) {
  return number >= table.OwnIndexes().size() && number < table.indexes.size();
}

ErrorCode DBTableRemoveIndex(DBTableRecord& table, uint16_t number) {
  if (!DBTableIsGeneratedIndex(table, number)) return QMSetError(error::notSupported);
  // The generated indexes behind it move down by one, so numbers and pointers taken earlier no
  // longer fit.
  table.indexes.erase(table.indexes.begin() + number);
  --table.generatedIndexCount;
  return 0;
}

// A table without generated indexes answers true.
bool DBGeneratedIndexFilesExist(const DBTableRecord& table, std::string_view reportFolder) {
  return std::ranges::all_of(generatedIndexesOf(table), [&](const DBIndexRecord& index) {
    // Whatever folder and extension the stored name has, the file lies beside the table's.
    const std::string file = QMSplitPath(index.fileName).name + ".ndx";
    return fileExists(findStoredFile(table.location + file, reportFolder));
  });
}

// Compares pair by pair, so the order and the number of the indexes count. Generated ones are left
// out.
bool DBSameIndexes(const DBTableRecord& a, const DBTableRecord& b) {
  return std::ranges::equal(a.OwnIndexes(), b.OwnIndexes(), sameIndex);
}

// Replaces the generated indexes of one record with those of another, which must not be the same
// record, because the target's are dropped first.
void DBMergeGeneratedIndexes(const DBTableRecord& from, DBTableRecord& to) {
  // The list must be cut before the count is reset; with a count of 0 the old generated indexes
  // would pass for the table's own.
  to.indexes.resize(to.OwnIndexes().size());
  to.generatedIndexCount = 0;
  for (DBIndexRecord index : generatedIndexesOf(from)) {
    bool complete = true;
    for (uint16_t& key : index.keyFields) {
      // The key is carried over by field name: if key 4 is "City" and that is field 7 of the
      // target, it becomes 7.
      const std::optional<uint16_t> field = DBFindFieldAgain(from, from.fields.at(key).name, to);
      complete = complete && field;
      // The 0 merely fills the place; an index that lacks a field is dropped below and not
      // shortened.
      key = field.value_or(0);
    }
    if (!complete) continue;
    to.indexes.push_back(std::move(index));
    ++to.generatedIndexCount;
  }
}

}  // namespace vr
