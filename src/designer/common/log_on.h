// A read never asks for a password. So whoever shows something of the database has the user log on before.
#pragma once
#include "framework/base/error.h"

namespace vr {

class DBOpenedDatabase;
struct DBTableRecord;

// Logs on to the servers that know the user by name: those of all tables, or of this one. Of the failures it
// only answers error::userCancelled; the read tells the others.
ErrorCode LogOnToRead(DBOpenedDatabase&, const DBTableRecord* only = nullptr);

}  // namespace vr
