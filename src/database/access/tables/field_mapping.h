// How the fields that a report uses find their places in a table that has changed.
#pragma once
#include "database/access/opened_database.h"
#include "database/access/table_comparison.h"

namespace vr {

// The position of a field that has no counterpart.
inline constexpr uint16_t kUnmappedField = 0xFFFF;

// Whether it is a memo, a blob or no value at all. Such a field is never mapped to a plain one, nor the other
// way round.
bool IsUnmappableFieldType(FieldType);

// Maps the stored fields that have a handle or serve a link to the current ones of the same name. Then the
// listener may map them. When one is left over the user is asked (DatabaseDialogs::MapFields), and the answer
// is the dialog's. It changes nothing.
ErrorCode DBMapTableFields(const DBOpenedDatabase&, const DBTableRecord& stored, const DBTableRecord& current,
                           DBFieldMapping&);

// Replaces the table as DBReplaceTableRecord does, and lets the handles of its fields follow the mapping;
// that of an unmapped field goes. The listener then hears of each, and at last once without a handle.
void DBDefReplaceTable(DBOpenedDatabase&, DBTableRecord& stored, DBTableRecord current,
                       const DBFieldMapping&);

}  // namespace vr
