// Ranges and sort orders of a database that is read through a document (database/dictionary/document.h). The
// services of access/read/driver_ranges.h call these functions by themselves.
#pragma once
#include <span>

#include "database/access/opened_database.h"
#include "database/sources/table_source.h"

namespace vr {

// Whether the table's driver takes ranges.
bool DBSourceReadsRanges(DBTableSource&);
// Answers as DBDefCheckOrderOnOneServer does. No server and no file can sort by a formula or by a column of a
// query's result.
bool DBCheckDocumentOrder(const DBOpenedDatabase&, std::span<const DBSortField>, size_t& usableCount);
// The index of the driving file that delivers the sort order. Without a read, one is planned to find that
// table, which may fail. Also: FindIndexForSortOrder, FindSoleSortTable, FindSortIndex, FindRangeIndex,
// IndexNumberForSort.
ErrorCode DBFindDocumentSortIndex(const DBOpenedDatabase&, std::optional<uint16_t>& index);

}  // namespace vr
