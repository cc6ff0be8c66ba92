// Finds the columns of a report's tables by their exact names, in constant time.
#pragma once
#include <unordered_map>

#include "database/access/connection_record.h"
#include "database/access/read/field_chain.h"

namespace vr {

// Nobody tells it of changes: what it remembers is checked against the tables before it is believed.
class DBColumnIndex {
 public:
  // The name is "table.field". Answers nothing when it has not learnt that name, or the column has moved.
  std::optional<DBTableColumn> Find(const DBConnectionRecord&, const std::string& name) const;
  // Takes note of all columns of the table at this place.
  void Learn(const DBTableRecord&, uint16_t place);

 private:
  struct Place {
    uint16_t table, field;
  };
  std::unordered_map<std::string, Place> places_;
};

}  // namespace vr
