// The order that a server has given to records. Where the report sorts them otherwise later, those that are
// equal then still lie as the server had them, and no longer as their table has them.
#pragma once
#include "report/saved/record_order.h"

namespace vr {

class SRSavedRecords;

struct ServerOrder {
  SortFieldList keys;
  SortFieldList distinctKeys;  // By these no two records are equal. Empty until somebody has looked.
  // The database was out of reach when its own order was wanted. So this one does until the report changes.
  bool isAccepted = false;
};

// Whether sorting the records by `now` leaves some in the server's order. Where its keys do not tell, the
// records do: by a number that each has for itself, they come as from a new query.
bool ShowsServerOrder(ServerOrder&, SRSavedRecords&, DSDataSourceBase&, const SortFieldList& now);

}  // namespace vr
