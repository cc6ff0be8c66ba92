// Giving a database another dictionary or query to read through.
#pragma once
#include "database/access/opened_database.h"

namespace vr {

// The handles of fields in use that the document lacks. One that was only looked at, as in a list of all
// fields, has a handle too.
std::vector<DBFieldHandle> DBFindLostFields(const DBOpenedDatabase&);

// Lets the database read through the document of another file, for a program. The user is told of the fields
// that the report loses. Where nobody can be told, it answers error::dictionaryFieldNotFound for one, and
// nothing changes.
ErrorCode DBDefSetDocumentLocation(DBOpenedDatabase&, const std::string& path);

}  // namespace vr
