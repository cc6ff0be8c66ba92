// The demo's database, for tests.
#pragma once
#include "orders/orders_database.h"
#include "support/sqlite_rows.h"

namespace vr {

inline void generateOrders(SqliteDatabase& database, int orders) {
  generateOrders(*database.handle(), orders);
}

}  // namespace vr
