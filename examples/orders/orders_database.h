// A generated database of orders; the same for the same size. Its columns have declared types, which give
// the report's fields theirs. A price is an amount in whole cents, such as 12.90.
//
//   customers   id  name  country
//   orders      id  customer  day  product  quantity  price
#pragma once
#include <functional>
#include <string>

struct sqlite3;

namespace vr {

// Replaces the file.
void makeDatabase(const std::string& path, const std::function<void(sqlite3&)>& fill);
void executeSql(sqlite3&, const std::string& statements);  // throws what fails
void generateOrders(sqlite3&, int orders);                 // of about 30 for each customer, in no order

}  // namespace vr
