/*
 * Builds one small shop in three database formats and opens its tables for tests, either directly
 * or through a dictionary. One SQL script fills a SQLite file and a PostgreSQL database, and the
 * xBase files are written from what SQLite answers, so the rows agree. Both kinds of shop hand
 * their tables to the same function, which picks the format by place. The dictionary kind first
 * collects tables, links and formulas, then writes them at the first request, so everything has to
 * be added before that.
 */
#include "database/access/read/shop.h"

#include <algorithm>

#include "support/postgres_server.h"
#include "support/xbase_tables.h"

namespace vr {
namespace {

constexpr char kShopSource[] = "Shop";

// SQLite and PostgreSQL both run this text, so it has to stay within what the two accept. The rows
// hold edge cases on purpose: order 13 names customer 9, who does not exist, order 14 is NULL in
// all but its id, and item Z is in no order.
constexpr char kShopStatements[] = R"(
  CREATE TABLE customers(id integer PRIMARY KEY, name varchar(12), region varchar(2), boss integer);
  INSERT INTO customers VALUES (1, 'Abel', 'N', NULL), (2, 'Abelson', 'S', 1), (3, 'Cruz', 'N', 1),
    (4, 'Dürr', NULL, 3);
  CREATE TABLE orders(id integer PRIMARY KEY, customer smallint, region varchar(5), item varchar(1));
  INSERT INTO orders VALUES (10, 1, 'N', 'A'), (11, 1, 'S', 'B'), (12, 2, 'S', 'A'), (13, 9, 'North', 'C'),
    (14, NULL, NULL, NULL), (15, 3, 'N', 'B');
  CREATE TABLE items(code varchar(3), price numeric(6, 2), story varchar(300));
  INSERT INTO items VALUES ('A', 0.29, 'All about A'), ('B', 12.5, 'B is better'), ('Z', 1.5, NULL);
  CREATE TABLE calls(customer integer, topic varchar(1));
  INSERT INTO calls VALUES (1, 'x'), (1, 'y'), (1, 'z'), (2, 'w'), (3, 'u'), (3, 'v');
  CREATE TABLE prefixes(start varchar(4));
  INSERT INTO prefixes VALUES ('Abel'), ('C'), ('Dü'), ('A_'), ('Q');
  CREATE TABLE settings(title varchar(10));
  INSERT INTO settings VALUES ('Spring');
)";

// The columns stand in the order of the CREATE TABLE statements, because the rows come from SELECT
// *. The width of an xBase number counts its decimal point, so numeric(6, 2) becomes N(7,2).
constexpr std::pair<const char*, const char*> kShopXBaseColumns[] = {
    {"customers", "ID N(4,0); NAME C(12); REGION C(2); BOSS N(4,0)"},
    {"orders", "ID N(4,0); CUSTOMER N(4,0); REGION C(5); ITEM C(1)"},
    {"items", "CODE C(3); PRICE N(7,2); STORY M"},
    {"calls", "CUSTOMER N(4,0); TOPIC C(1)"},
    {"prefixes", "START C(4)"},
    {"settings", "TITLE C(10)"},
};

// Joins the values of a row with "|" and writes an empty value as the given null text. With
// "NULL", customer 1 becomes "1|Abel|N|NULL".
Rows selectedRows(SqliteDatabase& file, const std::string& select, const std::string& null) {
  Rows rows;
  for (const auto& values : file.query(select)) {
    std::string& row = rows.emplace_back();
    for (size_t i = 0; i < values.size(); i++) row += (i ? "|" : "") + (values[i].empty() ? null : values[i]);
  }
  return rows;
}

struct ShopFiles : TestFolder {
  ShopFiles() {
    SqliteDatabase file(*this / "shop.db");
    // The SQLite file has to be filled first, as the loop below reads the xBase rows from it.
    file.execute(kShopStatements);
    for (const auto& [name, columns] : kShopXBaseColumns)
      writeXBaseTable(*this / name + ".dbf",
                      {columns, selectedRows(file, "SELECT * FROM " + std::string(name), "NULL")});
  }
};

void startShopServer() {
  // The database is made at the first call and kept, so a run that reads nothing from PostgreSQL
  // does not need one. The data source is registered again at each call.
  static const PostgresDatabase server = [] {
    PostgresDatabase made;
    made.execute(kShopStatements);
    return made;
  }();
  server.registerDataSource(kShopSource);
}

// For "o=orders" the alias is "o" and the table "orders". Without "=" the position is npos, substr
// takes the whole name, and both are the same.
decltype(auto) addShopTable(auto& owner, const std::string& name, Place place) {
  const size_t equals = name.find('=');
  const std::string alias = name.substr(0, equals),
                    table = equals == name.npos ? name : name.substr(equals + 1);
  if (place == Place::XBase) return owner.addFile(alias, shopFolder() / (table + ".dbf"));
  if (place == Place::Sqlite)
    return owner.addServerTable(alias, sqliteLogOn(shopFolder() / "shop.db"), table);
  startShopServer();
  return owner.addServerTable(alias, postgresLogOn(kShopSource), table);
}

}  // namespace

const char* placeName(Place place) {
  // The index is the enumerator's value, so the names have to keep the order of Place.
  constexpr const char* kNames[] = {"SQLite", "PostgreSQL", "xBase"};
  return kNames[int(place)];
}

Rows sorted(Rows rows) {
  std::ranges::sort(rows);
  return rows;
}

const TestFolder& shopFolder() {
  static const ShopFiles files;
  return files;
}

Rows shopQuery(const std::string& select) {
  SqliteDatabase file(shopFolder() / "shop.db");
  return selectedRows(file, select, "");
}

DBTableRecord& Shop::add(const std::string& name, Place place) {
  return addShopTable(*this, name, place);
}

// ---- The dictionary

void DocumentShop::add(const std::string& name, Place place, const std::string& shownName) {
  addShopTable(maker, name, place);
  tables_.push_back(maker.allOf(name.substr(0, name.find('=')), shownName));
}

void DocumentShop::add(const std::string& table, const DBServerLogOn& logOn) {
  maker.addServerTable(table, logOn);
  tables_.push_back(maker.allOf(table));
}

void DocumentShop::addFormula(const std::string& name, const std::string& text) {
  std::string exact = text;
  // Each {field} gets its exact qualified name, while {@formula} stays as written. The search goes
  // on one character after the brace, so a replacement of another length does no harm.
  for (size_t at = exact.find('{'); at != exact.npos; at = exact.find('{', at + 1)) {
    const size_t length = exact.find('}', at) - at - 1;
    const std::string field = exact.substr(at + 1, length);
    if (!field.starts_with('@')) exact.replace(at + 1, length, maker.physicalField(field).GetQualifiedName());
  }
  maker.addFormula(name, exact);
  formulas_.fields.push_back(name + "=@" + name);
}

DictDocument& DocumentShop::document() {
  // The lists are read just once, when the catalog is still null. The formulas come last, and
  // their table is left out if there are none.
  if (!catalog) {
    if (!formulas_.fields.empty()) tables_.push_back(formulas_);
    maker.addView("Shop", tables_, links_);
    catalog = maker.writeAndOpen();
    QMThrowError(database.SetDocument(catalog->GetDocument()));
  }
  return *catalog->GetDocument();
}

DictField& DocumentShop::shown(std::string_view qualifiedName) {
  DictField* found = document().FindFieldByQualifiedName(qualifiedName);
  if (!found) QMThrowError(QMSetError(error::dictionaryFieldNotFound, 0, std::string(qualifiedName)));
  return *found;
}

DBTableSource& DocumentShop::physical(std::string_view alias) {
  // The catalog is null until the document has been asked for.
  document();
  return *catalog->GetPhysicalTables().FindTable(alias, DBTableSourceList::By::Alias);
}

DBFieldHandle DocumentShop::field(std::string_view qualifiedName) {
  // This hides the inherited method so that the dictionary is written before a field is looked up.
  document();
  return LinkedTables::field(qualifiedName);
}

void DocumentShop::use(std::string_view qualifiedNames) {
  document();
  LinkedTables::use(qualifiedNames);
}

}  // namespace vr

// Failed checks print rows as "[1|Abel][2|Abelson]", which shows where each row ends.
doctest::String doctest::StringMaker<vr::Rows>::convert(const vr::Rows& rows) {
  std::string text;
  for (const std::string& row : rows) text += "[" + row + "]";
  return text.c_str();
}
