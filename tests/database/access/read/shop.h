// One small shop, with the same rows in a SQLite file, a PostgreSQL database and xBase files.
//
//   customers   id, name, region, boss        orders     id, customer, region, item
//   items       code, price, story (a memo)   calls      customer, topic
//   prefixes    start                         settings   title (one row)
#pragma once
#include <doctest/doctest.h>

#include "support/folder.h"
#include "support/linked_tables.h"
#include "support/sqlite_rows.h"
#include "support/test_document.h"

namespace vr {

enum class Place { Sqlite, Postgres, XBase };
const char* placeName(Place);

using Rows = std::vector<std::string>;
Rows sorted(Rows);

// The shop's files lie in this folder for as long as the program runs: "shop.db", "orders.dbf" and so on.
const TestFolder& shopFolder();
// What SQLite answers to a hand-written statement, as LinkedTables writes its rows.
Rows shopQuery(const std::string& select);

struct Shop : LinkedTables {
  // The name is that of a table, or "alias=table".
  DBTableRecord& add(const std::string& name, Place);
};

struct ShopDictionary {
  TestDocument document;
};

// The same tables, read through a dictionary that outlives the database.
struct DocumentShop : ShopDictionary, LinkedTables {
  DocumentShop() { QMThrowError(database.SetDocument(&document)); }
  TestDictTable& add(const std::string& name, Place);
  void link(const TestLink& described) { document.link(described); }
};

}  // namespace vr

template <>
struct doctest::StringMaker<vr::Rows> {
  static String convert(const vr::Rows&);
};
