// A generated database of orders; the same for the same size. Money is whole cents.
//
//   customers   id  name  country
//   orders      id  customer  day  product  quantity  price
#pragma once
#include "support/sqlite_rows.h"

namespace vr {

void generateOrders(SqliteDatabase&, int orders);  // of about 30 for each customer, in no order
MemoryRows orderRows(SqliteDatabase&);             // the two tables, joined

}  // namespace vr
