// Giving a database another dictionary or query to read through.
#pragma once
#include "database/access/opened_database.h"

namespace vr {

struct DatabaseLocationRequest;

// Lets the database read through the document of another file, for a program. The user is told of the fields
// that the report loses. Where nobody can be told, it answers error::dictionaryFieldNotFound for one, and
// nothing changes.
ErrorCode DBDefSetDocumentLocation(DBOpenedDatabase&, const std::string& path);

// Lets the user choose the file, and its view. He may refuse to lose fields: then nothing changes, and the
// answer is error::userCancelled.
ErrorCode DBDefRunDocumentLocation(DBOpenedDatabase&, DatabaseLocationRequest&);

}  // namespace vr
