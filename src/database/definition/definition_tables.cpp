// The tables of a definition: listing, renaming and removing them.
#include "database/access/read/field_services.h"
#include "database/access/table_names.h"
#include "database/access/tables/table_places.h"
#include "database/definition/handle_services.h"
#include "database/definition/observers.h"
#include "database/definition/table_drivers.h"
#include "database/definition/work.h"
#include "database/dictionary/document.h"
#include "database/documents/document_fields.h"
#include "platform/base/text.h"

namespace vr {
namespace {

// The table is open only while its fields are being described. If it cannot be opened, the answer
// is a dictionary error and `columns` stays as it was.
ErrorCode listDictionaryColumns(DictTable& table, std::vector<DBColumnInfo>& columns) {
  if (!table.Open()) return QMSetError(error::dictionaryIntegrityError);
  for (size_t place = 0; place < table.GetFieldCount(); ++place)
    columns.push_back(DBDescribeDocumentField(table.GetField(place)));
  table.Close();
  return 0;
}

// Formulas read a reference such as {Orders.Amount} only up to kMostReferenceCharacters.
bool leavesRoomForColumns(std::string_view alias, const DBTableRecord& table) {
  // The dot takes a character too, so a column must be shorter than the room that is left. With a
  // limit of 10, "Orders" would leave 4, and a column could have 3. The minimum keeps the unsigned
  // subtraction from wrapping: an alias as long as the limit or longer leaves 0, which no column
  // fits.
  const size_t room = kMostReferenceCharacters - std::min(characterCount(alias), kMostReferenceCharacters);
  return std::ranges::all_of(table.fields,
                             [&](const DBFieldRecord& column) { return characterCount(column.name) < room; });
}

// {a.b.c} can be the column "b.c" of a table "a", or "c" of "a.b". A report with both would not open again.
bool haveColumnsCalledAlike(std::string_view alias, const DBTableRecord& table, const DBTableRecord& other) {
  // Only a dot in a table's name can move the border between table and column. Without one in
  // either name, full names agree only where the table names do, and SetTableAlias compares those
  // itself.
  if (alias.find('.') == alias.npos && other.name.find('.') == other.name.npos) return false;
  for (const DBFieldRecord& column : table.fields) {
    // The new alias "a.b" with a column "c" gives "a.b.c", which a table "a" with a column "b.c"
    // gives as well. Hence whole names are compared, each column with each of the other table.
    const std::string name = std::string(alias) + '.' + column.name;
    for (const DBFieldRecord& others : other.fields)
      if (DBCompareNames(name, other.name + '.' + others.name, DBNameMatch::Loose)) return true;
  }
  return false;
}

}  // namespace

// ---- Listing

bool DBDatabaseDefinition::UsesDictionary() const {
  return database_->HasDocument();
}

bool DBDatabaseDefinition::HasServerTables() const {
  return DBDefHasServerTable(*database_);
}

uint16_t DBDatabaseDefinition::GetTableCount() const {
  // A place counts in the document's tables when there is a document, and otherwise in those of
  // the connection. The methods below choose in the same way, so a place fits only the list that
  // it was counted in.
  return uint16_t(UsesDictionary() ? database_->document->GetTableCount()
                                   : DBDefCountSessionTables(*database_));
}

ErrorCode DBDatabaseDefinition::GetTableAlias(uint16_t place, std::string& alias) const {
  // Places begin at 0, so the count itself is already refused. `alias` is then left untouched.
  if (place >= GetTableCount()) return QMSetError(error::notSupported);
  alias = UsesDictionary() ? database_->document->GetTable(place).GetName()
                           : database_->Connection().Tables()[place]->name;
  return 0;
}

ErrorCode DBDatabaseDefinition::GetTableFields(uint16_t place, std::vector<DBColumnInfo>& columns) const {
  // This comes before the check, so a refused place does not leave the columns of an earlier call
  // behind.
  columns.clear();
  if (place >= GetTableCount()) return QMSetError(error::notSupported);
  if (UsesDictionary()) return listDictionaryColumns(database_->document->GetTable(place), columns);
  DBTableRecord& table = *database_->Connection().Tables()[place];
  for (size_t field = 0; field < table.fields.size(); ++field)
    columns.push_back(DBDescribeColumn({&table, uint16_t(field)}));
  return 0;
}

ErrorCode DBDatabaseDefinition::GetTables(std::vector<DBTableInfo>& tables) const {
  // The list gets its full length at once. After an error halfway, the entries not yet reached are
  // still there but empty, so the result has to be looked at before the list.
  tables.assign(GetTableCount(), {});
  for (uint16_t place = 0; place < tables.size(); ++place) {
    DBTableInfo& info = tables[place];
    if (auto e = GetTableAlias(place, info.alias)) return e;
    if (auto e = GetTableFields(place, info.columns)) return e;
    // The tables of a document get an alias and columns only. Their location, connection and cube
    // name stay empty.
    if (UsesDictionary()) continue;
    DBTableLocation location;
    if (auto e = GetTableLocation(place, location)) return e;
    info.location = std::move(location.location);
    info.subLocation = std::move(location.subLocation);
    info.connection = std::move(location.connection);
    if (DBIsCubeTable(*database_->Connection().Tables()[place])) info.cubeName = info.alias;
  }
  return 0;
}

// Gives one reference for each place, in the order of the places. For a document it is made from
// the dictionary's table, and otherwise from the item that the connection keeps for the table's
// record.
DBTableRefs DBDatabaseDefinition::CollectTables() const {
  DBConnectionRecord& connection = database_->Connection();
  DBTableRefs observers;
  for (uint16_t place = 0; place < GetTableCount(); ++place) {
    if (UsesDictionary())
      observers.push_back(std::make_unique<DBTableRef>(&database_->document->GetTable(place)));
    else
      observers.push_back(std::make_unique<DBTableRef>(&connection.ItemOf(*connection.Tables()[place])));
  }
  return observers;
}

// ---- Renaming and removing

ErrorCode DBDatabaseDefinition::SetTableAlias(uint16_t place, std::string_view alias) {
  // All the checks come before the name is replaced, so a refused alias leaves the table and the
  // report as they were. The table itself is left out of the comparison with the others; otherwise
  // its present alias would be refused as taken.
  DBTableRecord* table = nullptr;
  if (auto e = DBDefTableAt(*database_, place, table)) return e;
  if (alias.empty()) return QMSetError(error::notSupported);
  if (!DBCanNameTable(alias) || !leavesRoomForColumns(alias, *table)) return QMSetError(error::invalidName);
  for (const auto& other : database_->Connection().Tables())
    if (other.get() != table && (DBCompareNames(other->name, alias, DBNameMatch::Loose) ||
                                 haveColumnsCalledAlike(alias, *table, *other)))
      return QMSetError(error::aliasExists);
  // The record bears the new name before anyone is told of it. Setting the alias that the table
  // already has succeeds and tells nobody.
  const std::string oldAlias = std::exchange(table->name, std::string(alias));
  if (oldAlias != table->name) DBDefTellOfNewAlias(*database_, oldAlias, table->name);
  return 0;
}

ErrorCode DBDatabaseDefinition::RemoveTable(uint16_t place) {
  DBTableRecord* table = nullptr;
  if (auto e = DBDefTableAt(*database_, place, table)) return e;
  if (auto e = requireNoRead()) return e;
  // This may still answer error::tableInUse, as long as a column of the table is counted.
  return DBDefDeleteTable(*database_, *table);
}

ErrorCode DBDatabaseDefinition::RemoveTableByName(std::string_view alias) {
  const DBTableRecord* table = DBFindTableRecord(database_->Connection(), alias);
  if (!table) return QMSetError(error::databaseFileNotFound);
  // Going by the place lets RemoveTable make the same checks, whichever way the table was named.
  return RemoveTable(uint16_t(*DBDefGetSessionIndex(*database_, *table)));
}

}  // namespace vr
