// One small shop, with the same rows in a SQLite file, a PostgreSQL database and xBase files.
//
//   customers   id, name, region, boss        orders     id, customer, region, item
//   items       code, price, story (a memo)   calls      customer, topic
//   prefixes    start                         settings   title (one row)
#pragma once
#include <doctest/doctest.h>

#include "support/dictionary_maker.h"
#include "support/folder.h"
#include "support/linked_tables.h"
#include "support/sqlite_rows.h"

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

struct ShopDictionaryFile {
  DictionaryMaker maker;
  std::shared_ptr<DictStoredCatalog> catalog;  // Null until it has been written.
};

// The same tables, read through a dictionary that outlives the database. It is written when the report first
// asks for something, and nothing can be added to it afterwards.
class DocumentShop : public ShopDictionaryFile, public LinkedTables {
 public:
  // The dictionary's only view shows all fields, under lower-case names. Without a name there, the table
  // keeps its alias.
  void add(const std::string& name, Place, const std::string& shownName = {});
  void add(const std::string& table, const DBServerLogOn&);
  // It names physical fields, in any letter case. The view shows it in a table "Formulas".
  void addFormula(const std::string& name, const std::string& text);
  void link(const TestLink& link) { links_.push_back(link); }  // as DictionaryMaker::addView takes it

  DictDocument& document();  // the view, which the database reads through
  DictField& shown(std::string_view qualifiedName);
  DBTableSource& physical(std::string_view alias);

  DBFieldHandle field(std::string_view qualifiedName);
  void use(std::string_view qualifiedNames);
  using LinkedTables::use;

 private:
  std::vector<DictionaryMaker::ShownTable> tables_;
  DictionaryMaker::ShownTable formulas_{"Formulas"};
  std::vector<TestLink> links_;
};

}  // namespace vr

template <>
struct doctest::StringMaker<vr::Rows> {
  static String convert(const vr::Rows&);
};
