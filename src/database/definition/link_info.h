// A link as the callers of a DBDatabaseDefinition give and get it.
#pragma once
#include "database/access/link_record.h"

namespace vr {

class DBDatabaseDefinition;

// Tables and fields are named by their places. The fields are joined pairwise.
//
// The view of a dictionary may hide what joins its tables. Pairs of fields that it does not show are left
// out, and a link of a table that it does not show at all is not listed.
struct DBLinkInfo {
  uint16_t fromTable = 0, toTable = 0;
  std::vector<uint16_t> fromFields, toFields;
  // These three mean what those of DBLinkRecord do.
  SQLJoinType joinType = SQLJoinType::Equal;
  DBLookupType lookupType = DBLookupType::Parallel;
  bool partialMatch = false;
  // The index of the to-table that serves it. A new link without one finds one, as any within a server does.
  std::optional<uint16_t> index;

  bool operator==(const DBLinkInfo&) const = default;
};

// Removes the link that GetLinkInfo describes for that place; error::notSupported when there is none. Two
// tables of a dictionary's view may have several links, and the others stay.
ErrorCode DBRemoveLinkAt(DBDatabaseDefinition&, uint16_t place);

}  // namespace vr
