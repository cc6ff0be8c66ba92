// A link between two tables of a report. It names its from-fields, and reaches its to-fields only through
// indexes of the to-table: one chosen index, or between server tables a list of them.
#pragma once
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "database/drivers/sql_api.h"

namespace vr {

struct DBTableRecord;

// How two tables that are looked up from the same one combine their matches; read/level_stepper.h shows each.
enum class DBLookupType : uint16_t { Parallel, Product, Series };

// A stored link has room for so many indexes.
inline constexpr size_t kMostLinkIndexes = 10;

// "Attribute A" to "E" are what operations such as DBLinkSetAttrC call these members.
struct DBLinkRecord {
  DBTableRecord* from = nullptr;
  std::vector<uint16_t> fromFields;
  DBTableRecord* to = nullptr;

  bool hasIndex = false;          // attribute A
  uint16_t index = 0;             // attribute B; the chosen index, while `hasIndex`
  std::vector<uint16_t> indexes;  // When there are any, they serve the link instead of the chosen one.

  SQLJoinType joinType = SQLJoinType::Equal;         // attribute C
  DBLookupType lookupType = DBLookupType::Parallel;  // attribute D
  // Attribute E. A text in the last to-field need only begin with that of its from-field.
  bool partialMatch = false;

  // The numbers of the to-table's indexes that serve the link, in order; none when it has no index.
  std::vector<uint16_t> ServingIndexes() const;
  // The key fields of those indexes, one after the other, and at most one for each from-field.
  std::vector<uint16_t> ToFields() const;
  // The sum of the lengths of the from-fields.
  uint32_t FromLength() const;

  // Setting and clearing answer whether something has changed. Clearing between tables on one server always
  // counts: there `indexes` serve the link, and go too. Only tests clear a choice.
  bool SetIndexChoice(uint16_t number);
  bool ClearIndexChoice();
  // Lists the to-table's indexes whose keys, one index after the other, are exactly these fields, as far as
  // such indexes can be found.
  void FindIndexes(std::span<const std::string> toFieldNames);

  bool operator==(const DBLinkRecord&) const = default;
};

using DBLinkList = std::vector<DBLinkRecord>;

// The first link from one table to the other, passing over `skip`; null when there is none.
DBLinkRecord* DBLinkFind(DBLinkList&, const DBTableRecord& from, const DBTableRecord& to,
                         const DBLinkRecord* skip = nullptr);
// Removes the links from and to the table.
void DBLinkRemoveForTable(DBLinkList&, const DBTableRecord&);
// Gives every link from one table to the other this join type. Also: DBLinkSetAttrC.
void DBLinkSetJoinType(DBLinkList&, const DBTableRecord& from, const DBTableRecord& to, SQLJoinType);
// Whether a link has this field of the table on either side.
bool DBLinkFindFieldUse(const DBLinkList&, const DBTableRecord&, uint16_t field);

}  // namespace vr
