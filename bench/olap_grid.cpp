// A grid of 300 regions by 40 periods, three generations each, over a million facts: from opening the cube to
// the last cell. The peer is one GROUP BY with its joins, for the finest cells only, over the same file.
#include <sqlite3.h>

#include <random>

#include "compare.h"
#include "olap/component_api.h"
#include "platform/com/bstr.h"
#include "platform/com/com_ptr.h"
#include "platform/com/interfaces.h"
#include "platform/system/library.h"
#include "support/folder.h"
#include "support/sqlite_rows.h"

using namespace vr;

namespace {

constexpr int kFacts = 1'000'000, kCountries = 14, kCities = 285, kYears = 3;

constexpr char kDefinition[] = R"(database shop.db
cube Sales from sales
  measure Amount sum amount
  dimension Region from city key id by city_id
    level country
    level name
  time Date from day key id by day_id
    level year
    level month order month_number
)";

constexpr char kTables[] = R"(
PRAGMA journal_mode = OFF;
CREATE TABLE city(id integer PRIMARY KEY, country text, name text);
CREATE TABLE day(id integer PRIMARY KEY, year integer, month text, month_number integer);
CREATE TABLE sales(city_id integer, day_id integer, product_id integer, pieces integer, amount real);
BEGIN)";

constexpr char kFinestCells[] =
    "SELECT country, name, year, month, sum(amount) FROM sales JOIN city ON city.id = city_id "
    "JOIN day ON day.id = day_id GROUP BY country, name, year, month";

void fill(SqliteDatabase& database) {
  database.execute(kTables);
  for (int i = 0; i < kCities; ++i)
    database.execute("INSERT INTO city VALUES (" + std::to_string(i) + ", 'Country " +
                     std::to_string(i % kCountries) + "', 'City " + std::to_string(i) + "')");
  for (int day = 0; day < kYears * 365; ++day) {
    const int month = day % 365 * 12 / 365 + 1;
    database.execute("INSERT INTO day VALUES (" + std::to_string(day) + ", " +
                     std::to_string(2022 + day / 365) + ", 'Month " + std::to_string(month) + "', " +
                     std::to_string(month) + ")");
  }
  sqlite3_stmt* insert = nullptr;
  sqlite3_prepare_v2(database.handle(), "INSERT INTO sales VALUES (?, ?, ?, ?, ?)", -1, &insert, nullptr);
  std::minstd_rand random(1);
  for (int i = 0; i < kFacts; ++i) {
    sqlite3_bind_int(insert, 1, int(random() % kCities));
    sqlite3_bind_int(insert, 2, int(random() % (kYears * 365)));
    sqlite3_bind_int(insert, 3, int(random() % 1000));
    sqlite3_bind_int(insert, 4, int(random() % 20));
    sqlite3_bind_double(insert, 5, double(random() % 100'000) / 100);
    sqlite3_step(insert);
    sqlite3_reset(insert);
  }
  sqlite3_finalize(insert);
  database.execute("COMMIT");
}

void check(HRESULT h) {
  must(succeeded(h));
}

std::vector<ComPtr<IOlapMember>> membersOf(IOlapDimension& dimension) {
  ComPtr<IOlapMemberEnumerator> members;
  check(dimension.EnumerateMembers(nullptr, members.out()));
  std::vector<ComPtr<IOlapMember>> all;
  for (ComPtr<IOlapMember> member; members->Next(1, member.out()) == S_OK;) all.push_back(std::move(member));
  return all;
}

// Answers how many cells have a value.
size_t readGrid(const std::string& definition) {
  static const Library library(kOlapManagerLibrary);
  auto* entry = library.entry<HRESULT(const GUID&, const GUID&, void**)>("DllGetClassObject");
  ComPtr<IClassFactory> factory;
  check(entry(kOlapManagerClass, IClassFactory::iid, factory.outVoid()));
  ComPtr<IOlapDatabaseOpener> opener;
  check(factory->CreateInstance(nullptr, IOlapDatabaseOpener::iid, opener.outVoid()));
  Bstr name, text;
  ComPtr<IOlapConnection> connection;
  check(opener->OpenDatabase(Bstr(definition).get(), nullptr, nullptr, nullptr, nullptr, kOlapOpenStored,
                             name.out(), text.out(), connection.out()));
  ComPtr<IOlapCube> cube;
  check(connection->OpenCube(u"Sales", cube.out()));

  const auto query = cube.as<ODBECube2>();
  ComPtr<IOlapSliceSpec> spec;
  check(query->CreateNewSliceSpecObject(spec.out()));
  ComPtr<IOlapDimension> dimensions[2];
  for (const auto& [axis, title] : {std::pair(0, u"Region"), std::pair(1, u"Date")}) {
    check(cube->GetDimension(title, dimensions[axis].out()));
    ComPtr<IOlapMemberFilter> all;
    check(dimensions[axis]->NewMemberFilter(all.out()));
    check(all->Add(nullptr, 0));
    check(spec->AddSliceDimFilter(axis, all.get()));
  }
  ComPtr<IOlapCellValues> values;
  check(query->GetCellValues(spec.get(), values.out()));
  check(values->Retrieve());

  ComPtr<IOlapCellSpec> cell;
  check(values->NewCellSpec(cell.out()));
  const auto columns = membersOf(*dimensions[1]);
  size_t count = 0;
  for (const auto& row : membersOf(*dimensions[0])) {
    for (const auto& column : columns) {
      double value = 0;
      check(cell->AddMember(row.get()));
      check(cell->AddMember(column.get()));
      count += cell->GetValue(&value) == S_OK;
      check(cell->RemoveMember(row.get()));
      check(cell->RemoveMember(column.get()));
    }
  }
  return count;
}

}  // namespace

int main() {
  const TestFolder folder;
  {
    SqliteDatabase database(folder / "shop.db");
    fill(database);
  }
  writeFile(folder / "shop.cube", kDefinition);
  must(readGrid(folder / "shop.cube") == 300 * 40);
  compare(
      "olap_grid", "SQLite", [&] { readGrid(folder / "shop.cube"); },
      [&] {
        SqliteDatabase database(folder / "shop.db");
        must(database.query(kFinestCells).size() == kCities * kYears * 12);
      });
}
