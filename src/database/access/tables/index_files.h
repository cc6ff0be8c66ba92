// Index files that a driver does not find by itself, and what is known of a table's indexes. A name that no
// table of the report has answers error::databaseFileNotFound. With a document, the names are those of its
// physical tables.
#pragma once
#include "database/access/opened_database.h"

namespace vr {

class CWnd;
class DictField;

ErrorCode DBFindTableHandle(const DBOpenedDatabase&, std::string_view name, DBTableRecord*&);

// Asks the user for an index file beside the table's, until one lies there, and adds its indexes to the
// table. One that the driver does not recognise is no failure, and is not `attached`. Cancelling answers
// error::userCancelled; a server table error::notSupported, and a prepared read error::databaseAlreadyRead.
ErrorCode DBAttachIndex(CWnd* owner, DBOpenedDatabase&, DBTableRecord&, bool& attached);
// The same, and it tells the user of the success. Attaching nothing answers error::userCancelled. With a
// document it does as DBChooseIndexFile.
ErrorCode DBAttachIndexWithMessage(CWnd* owner, DBOpenedDatabase&, std::string_view table);
// Gives the current form of a table what the index files attached to its stored form hold now. A file that
// can no longer be read is left out.
void DBAddAttachedIndexes(const DBTableRecord& stored, const std::string& dataPath, DBTableRecord& current);
// The same question for a physical table of the document. When the user cancels, or no table has exactly
// this name, nothing happens.
ErrorCode DBChooseIndexFile(CWnd* owner, DBOpenedDatabase&, std::string_view table);

// Whether the table may have indexes that its driver does not know, or the driver cannot be asked.
ErrorCode DBTableLacksIndexInfo(const DBOpenedDatabase&, std::string_view table, bool& lacks);
// The same for a physical table of the document; false when there is none of exactly this name.
bool DBDocTableLacksIndexInfo(const DBOpenedDatabase&, std::string_view table);

struct DBIndexPosition {
  uint16_t index = 0, key = 0;
  bool operator==(const DBIndexPosition&) const = default;
};
// What holds for a table without any index.
enum class DBWithoutIndexes {
  NoFieldIsKey,
  PlainFieldsAreKeys,  // Each field but a memo or a blob counts as the first key of the first index.
};
// The first index that begins with the field, or else the last that holds it; nothing when none does.
std::optional<DBIndexPosition> DBDefFindFieldIndexPosition(const DBOpenedDatabase&, DBFieldHandle,
                                                           DBWithoutIndexes);
std::optional<DBIndexPosition> DBFindTablePosition(const DictField&, DBWithoutIndexes);

}  // namespace vr
