// Fields by their names, and what a handle stands for. A handle that stands for no field answers
// error::notSupported.
#pragma once
#include "database/access/opened_database.h"

namespace vr {

// Finding a field gives it a node when it has none, and counts no use. A name that no field has answers
// error::notSupported, and is shown to the user when the options allow messages.
ErrorCode DBDefFindField(DBOpenedDatabase&, std::string_view table, std::string_view field, DBFieldHandle&);
// The name is "table.field", or else "table:field".
ErrorCode DBDefFindQualifiedField(DBOpenedDatabase&, std::string_view name, DBFieldHandle&);

// The field of such a name, without a node or a message.
std::optional<DBTableColumn> DBDefLookUpField(const DBOpenedDatabase&, std::string_view name);

// How a report stores its reference to a field.
enum class DBObjectKind : uint16_t {
  FieldByName = 0x1008,
  DocumentField = 0x102C,  // a field of a dictionary or a query, by its table's id and its own
};
struct DBObjectKey {
  DBObjectKind kind = DBObjectKind::FieldByName;
  std::string descriptor;
};
ErrorCode DBDefGetObjectKindAndDescriptor(const DBOpenedDatabase&, DBFieldHandle, DBObjectKey&);
// An object of another kind answers error::notSupported.
ErrorCode DBDefResolveObject(DBOpenedDatabase&, const DBObjectKey&, DBFieldHandle&);

// The field's names, type and length. Also: DBDefGetFieldText, DBDefGetTableNameOf.
ErrorCode DBDefDescribeField(const DBOpenedDatabase&, DBFieldHandle, DBColumnInfo&);
DBColumnInfo DBDescribeColumn(DBTableColumn);
// "table.field"
ErrorCode DBDefGetFieldName(const DBOpenedDatabase&, DBFieldHandle, std::string& name);

// Whether a field of a server table has a use. Only tests call it.
bool DBDefAnyServerFieldUsed(const DBOpenedDatabase&);
// Tells the listener that each field of the table that has a handle is gone.
void DBReportTableFieldsGone(DBOpenedDatabase&, const DBTableRecord&);
// Removes the table after the listener has heard that all its fields are gone. The values for a procedure go
// with its last table. Answers as DBDefRemoveTable does.
ErrorCode DBDefRemoveTableWithFields(DBOpenedDatabase&, DBTableRecord&);

// The names of the tables with more than one link. When such a table is removed, the tables that it linked
// may deliver other records.
std::vector<std::string> DBDefLinkingTables(const DBOpenedDatabase&);
// Whether one of these tables is gone.
bool DBDefLacksTable(const DBOpenedDatabase&, const std::vector<std::string>& names);

}  // namespace vr
