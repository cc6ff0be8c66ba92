// A report keeps a copy of its dictionary.
#include <filesystem>

#include "database/definition/stored_samples.h"
#include "framework/base/path.h"
#include "support/dictionary_maker.h"
#include "support/linked_tables.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

// The definition of a report over these columns of the dictionary's view.
std::string storedReport(DictionaryMaker& file, const char* view, const char* columns,
                         const char* entry = "") {
  LinkedTables report;
  const auto catalog = file.writeAndOpen();
  QMThrowError(report.database.SetDocument(&catalog->FindViewByName(view)->AsDocument()));
  report.database.catalog = catalog;
  report.database.location = file.path;
  report.database.secondaryLocation = entry;
  report.database.Connection().reportFolder = folderOf(file.path);
  report.use(columns);
  std::string stored;
  REQUIRE(sample::writeDefinition(report.database, stored) == 0);
  CHECK_FALSE(catalog->saveUsedOnly);
  CHECK(catalog->GetView(0).GetFieldMode() == 0);
  return stored;
}

}  // namespace

TEST_CASE("A report that is based on a dictionary opens without it") {
  ShopDictionary file;
  // The way between these two leads through the orders, of which nothing is shown.
  writeXBaseTable(file.folder / "bills.dbf", {"NR N(4,0); ORDER N(4,0)", {"1|11", "2|10", "3|12"}});
  file.addFile("bills", file.folder / "bills.dbf");
  file.addView("Other", {{"Bills", {"Nr=bills.NR"}}, {"Clients", {"Name=clients.NAME"}}},
               {{"bills.ORDER", "orders.ID"}, {"orders.CLIENT", "clients.ID"}});
  constexpr char kColumns[] = "Bills.Nr Clients.Name";
  std::string stored = storedReport(file, "Other", kColumns);
  for (const bool isThere : {true, false}) {
    CAPTURE(isThere);
    if (!isThere) removeFile(file.path);
    std::unique_ptr<DBOpenedDatabase> database;
    REQUIRE(sample::readDefinition(stored, database) == 0);
    REQUIRE(database->HasDocument());
    CHECK(database->infoFieldRefs.empty());
    CHECK(rowsOf(database->catalog, *database->document, kColumns) ==
          std::vector<std::string>{"1|Abel", "2|Dürr", "3|Dürr"});
  }

  std::unique_ptr<DBOpenedDatabase> database;
  for (size_t at = stored.find("\x38\x20") + 4; at < stored.size(); at += 97) {
    std::string damaged = stored;
    damaged[at] ^= char(0x5A);
    static_cast<void>(sample::readDefinition(damaged, database));
  }
  stored.resize(stored.find("\x38\x20") + 4 + 200);
  CHECK(sample::readDefinition(stored, database));
}

TEST_CASE("A dictionary moves with its report, and so do its tables when it has gone") {
  const char* place = "";
  SUBCASE("from the place that the report works out") {}
  SUBCASE("from one in other letters") {
    place = "SHOP.DC5";
  }
  ShopDictionary file;
  std::string stored = storedReport(file, "Sales", kShownColumns, place);
  const TestFolder there;
  for (const auto& entry : std::filesystem::directory_iterator(folderOf(file.path)))
    std::filesystem::rename(entry, there / entry.path().filename().string());
  const auto open = [&](const std::string& report) {
    std::unique_ptr<DBOpenedDatabase> database;
    REQUIRE(sample::readDefinition(stored, database, report) == 0);
    CHECK(rowsOf(database->catalog, *database->document, kShownColumns) == kShownRows);
    return database;
  };
  CHECK(open(there / "report.rpt")->location == there / "shop.dc5");
  removeFile(there / "shop.dc5");
  const auto database = open(there / "report.rpt");
  CHECK(database->location == file.path);

  // It also finds them from where it is saved next.
  database->Connection().reportFolder = folderOf(file.path);
  REQUIRE(sample::writeDefinition(*database, stored) == 0);
  open(file.folder / "report.rpt");
}

TEST_CASE("A report keeps the name of its catalog's entry") {
  ShopDictionary file;
  std::string stored = storedReport(file, "Sales", kShownColumns, "Sales of the shop");
  for (const bool isThere : {true, false}) {
    CAPTURE(isThere);
    if (!isThere) removeFile(file.path);
    std::unique_ptr<DBOpenedDatabase> database;
    REQUIRE(sample::readDefinition(stored, database, file.folder / "report.rpt") == 0);
    CHECK(rowsOf(database->catalog, *database->document, kShownColumns) == kShownRows);
    CHECK(database->secondaryLocation == "Sales of the shop");
    REQUIRE(sample::writeDefinition(*database, stored) == 0);
  }
}

TEST_CASE("The copy of a dictionary keeps a link that starts from a formula") {
  ShopDictionary file;
  file.addFormula("Key", "{orders.CLIENT} + 1");
  file.set(DictFile::Links, 0, {"FromPTblID", 0u});
  file.set(DictFile::LinkFields, 0, {"PFieldID", 0u});
  file.set(DictFile::LinkFields, 0, {"FormName", "Key"});
  constexpr char kColumns[] = "Bookings.Number Kunden.Name";
  const std::string stored = storedReport(file, "Sales", kColumns);
  removeFile(file.path);
  std::unique_ptr<DBOpenedDatabase> database;
  REQUIRE(sample::readDefinition(stored, database) == 0);
  CHECK(rowsOf(database->catalog, *database->document, kColumns) ==
        std::vector<std::string>{"10|Cruz", "11|Dürr", "12|Cruz", "13|"});
}
