// The report's selection and sort order, as far as a driver can serve them. A driver may deliver more than
// the ranges say, so the report still selects for itself.
#pragma once
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "database/access/read/read_plan.h"

namespace vr {

// ---- What the report asks for

// Replaces the range fields. Those that stand for no field, or whose driver reads no ranges, are left out.
void DBDefSetRangeFields(DBOpenedDatabase&, std::vector<ColumnRanges>);

struct DBRangedField {
  DBFieldHandle field = kNoFieldHandle;
  bool ranged = false;
};
// Marks the fields that have ranges, and none unless the options allow indexes. Only tests call it.
void DBDefMarkRangedFields(const DBOpenedDatabase&, std::span<DBRangedField>);

// Whether the sort fields lie together: all in data files, or all on one server that also has every other
// used field. `usableCount` is the number of fields when they lie in data files, and otherwise 0.
bool DBDefCheckOrderOnOneServer(const DBOpenedDatabase&, std::span<const DBSortField>, size_t& usableCount);
// Replaces the sort order. It is kept only for data files, and only when the options allow indexes. Without
// `complete`, the report sorts by further fields.
void DBDefSetTableOrder(DBOpenedDatabase&, std::vector<DBSortField>, bool complete);
// The table in which all sort fields lie; null when there are none, or when they lie in several.
const DBTableRecord* DBDefGetTableOrderSession(const DBOpenedDatabase&);
// Whether the first sort field lies on a server.
bool DBDefSortStartsOnServer(const DBOpenedDatabase&);
// The index of the driving table that delivers the sort order. Without a read, one is planned to find that
// table, which may fail.
ErrorCode DBDefFindSortIndex(const DBOpenedDatabase&, std::optional<uint16_t>& index);

enum class DBSortDemand { LeadingFields, AllFields };
// Whether an index serves the sort order; the next read then uses it. Without a sort order for data files,
// the answer is yes unless a table is a stored procedure. It is always no when the options allow no indexes.
// Also: DBDefCheckTableOrder.
ErrorCode DBDefCheckIndexUse(DBOpenedDatabase&, DBSortDemand, bool& served);

// ---- What a driver gets

// A driver gets the ends of a pattern without its keyword, which is `keywordLength` bytes long. An end that
// is missing belongs to the range.
RangeDescription::Pair DBDriverPairOf(const RangeElement&, size_t keywordLength = 0);

// A table as the choice of ranges and indexes sees it, be it a report's own or one of a document.
struct DBIndexedTable {
  std::span<const FieldDescription> fields;
  std::span<const IndexDescription> indexes;
  // Without takesAnyRange it takes no patterns, no negated ranges and no lists of them.
  bool onServer = false, takesAnyRange = false;
  // The position of the handle's field; nothing when that is not one of this table.
  std::function<std::optional<uint16_t>(DBFieldHandle)> numberOf;
};
// The answer is good while the database and the table exist.
DBIndexedTable DBAsIndexedTable(const DBOpenedDatabase&, const DBTableRecord&);

struct DBIndexRanges {
  std::vector<RangeDescription> ranges;
  uint16_t index = 0;  // When there are ranges, the first of them belongs to this index's first key.
};
// For a file: the first index with the most leading keys that have one plain range each. For a server: all
// ranges of the leading keys of all indexes.
DBIndexRanges DBBuildRangesForIndex(const DBOpenedDatabase&, const DBIndexedTable&);
DBIndexRanges DBBuildRangesForIndex(const DBOpenedDatabase&, const DBReadTable&);
// All ranges of the table's fields, whatever its indexes.
std::vector<RangeDescription> DBBuildRangesForTable(const DBOpenedDatabase&, const DBIndexedTable&);
// The first index whose keys are the sort fields, in their direction. With further keys, it would deliver
// records that the report takes for equal in another order than that of the file.
std::optional<uint16_t> DBFindSortIndex(const DBOpenedDatabase&, const DBIndexedTable&);
// Chooses the index in whose order a driving file is read: that of the sort order, else none. Answers the
// ranges. Their index is not chosen, for nearly every report shows in which order its records come: where it
// does not sort them, among equal ones, by groups in original order, and by what it counts.
std::vector<RangeDescription> DBChooseIndexForRead(const DBOpenedDatabase&, const DBIndexedTable&,
                                                   TableIndexes&, bool readsRanges);

}  // namespace vr
