// What the dialogs and the link diagram ask about tables and fields. The texts that they show are those of
// definition/table_item.h: GetName (also DBObjectNameText, DBObjectNameText2, DBObjectSecondNameText),
// GetDescription (also DBIndexNamePart) and GetDisplayName (also DBTableDisplayText).
#pragma once
#include "database/access/opened_database.h"

namespace vr {

class DBFieldItemBase;
class DBTableItemBase;

// The name and the description of a field, as dialogs list those of a table, an index or a link.
std::string DBIndexDescription(const DBFieldItemBase&);

// How many of the table's fields have a handle or serve a link; of a document's table, how many are in use.
// Also: DBDefCountUsedFieldsBySession, DBDefCountUsedFieldsInDocument.
size_t DBDefCountUsedTableFields(const DBOpenedDatabase&, DBTableItemBase&);

// Whether the driver has marked "table.field" as a key, and lists no values for it. The generations of a cube
// have the same mark. Only tests call this and the next two.
bool DBDefIsKeyField(const DBOpenedDatabase&, std::string_view qualifiedName);

// Whether the report reads through a query document, and whether that has been run.
bool DBDefQueryFlag(const DBOpenedDatabase&);
bool DBDefIsQueryOpen(const DBOpenedDatabase&);

}  // namespace vr
