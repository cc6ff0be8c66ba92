/*
 * Checks that tables listed in a catalogue, a text file of names and paths, behave like the same
 * tables added file by file. Most cases build a small shop of orders and clients, choose its
 * catalogue for a report, then move, change or remove files and look at the rows, the verified
 * description or the error. The parser is also tested by itself, on text held in memory.
 */
#include "plugins/database/x2ctxbse/catalogue.h"

#include <doctest/doctest.h>

#include <filesystem>

#include "database/access/opened_tables.h"
#include "database/access/tables/choose_tables.h"
#include "database/definition/handle_services.h"
#include "support/folder.h"
#include "support/kept_report.h"
#include "support/linked_tables.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

// Two linked tables and the catalogue that lists them. One lies in a folder below, so paths
// relative to the catalogue are put to use. The folder is declared before the catalogue's path,
// which is built from it.
struct ShopFiles {
  TestFolder folder;
  const std::string catalogue = folder / "shop.ddf";

  ShopFiles() {
    std::filesystem::create_directory(folder / "old");
    writeXBaseTable(folder / "old/clients.dbf", {"ID N(4,0); NAME C(6)", {"1|Abel", "2|Müller"}});
    writeXBaseTable(folder / "orders.dbf",
                    {.columns = "ID N(4,0); CLIENT N(4,0); AMOUNT N(7,2); AT T; NOTES M",
                     .rows = {"10|2|5.50|2024-02-29 13:05:00|rush", "11|1|20|NULL|", "12|2|0.25|NULL|"},
                     .dialect = "vfp"});
    // Blanks around the equals sign and an empty line are left in on purpose of the format: both
    // entries must be read alike.
    writeFile(catalogue,
              "[xBase tables]\r\nBestellungen = orders.dbf\r\n\r\nOld clients=old/clients.dbf\r\n");
  }
};

// Joins the orders to their clients and gives the rows. The client's name is asked for last, so it
// ends a row, and the same call serves tables from either source.
std::vector<std::string> rowsOfShop(LinkedTables& report, const std::string& orders,
                                    const std::string& clients) {
  report.link({orders + ".CLIENT", clients + ".ID"});
  for (const char* column : {"ID", "AMOUNT", "AT", "NOTES"}) report.use(report.field(orders + "." + column));
  report.use(report.field(clients + ".NAME"));
  return report.rows();
}

}  // namespace

TEST_CASE_FIXTURE(ShopFiles, "The tables of a catalogue are those of their files") {
  LinkedTables listed, files;
  REQUIRE(DBChooseTableForAlias(listed.database, {.path = catalogue}) == 0);
  files.addFile("Bestellungen", folder / "orders.dbf");
  files.addFile("Old clients", folder / "old/clients.dbf");
  for (const char* name : {"Bestellungen", "Old clients"}) {
    CHECK(listed.table(name).fields == files.table(name).fields);
    CHECK(listed.table(name).indexes == files.table(name).indexes);
    CHECK(listed.table(name).dictionaryFile == catalogue);
  }
  const std::vector<std::string> rows = rowsOfShop(listed, "Bestellungen", "Old clients");
  CHECK(rows == rowsOfShop(files, "Bestellungen", "Old clients"));
  CHECK(rows.size() == 3);
  // The first order belongs to client 2, which is Müller, so the link has been followed and not
  // just the order of the rows.
  CHECK(rows[0].ends_with("|Müller"));

  // A table that has lost its file finds it again.
  LinkedTables lost;
  REQUIRE(DBChooseTableForAlias(lost.database, {.path = catalogue}) == 0);
  // With its path emptied, the table has nothing but its name and its catalogue to be found by.
  lost.table("Old clients").SetFullPath("");
  REQUIRE(DBLocateTableByName(lost.database.Connection(), "Old clients") == 0);
  CHECK(lost.table("Old clients").GetFullPath() == folder / "old/clients.dbf");
}

TEST_CASE_FIXTURE(ShopFiles, "Tables that have moved with their catalogue and the report are found there") {
  // Two reports are needed because reading and verifying each repair the path, and one would hide
  // whether the other does.
  LinkedTables read, verified;
  for (LinkedTables* report : {&read, &verified})
    REQUIRE(DBChooseTableForAlias(report->database, {.path = catalogue}) == 0);
  std::filesystem::create_directory(folder / "there");
  // The memo file of the orders has to move along with its table. Nothing is left at the old
  // paths, so a table can be found only by way of the report's new folder.
  for (const char* name : {"shop.ddf", "orders.dbf", "orders.fpt", "old"})
    std::filesystem::rename(folder / name, (folder / "there/") + name);
  for (LinkedTables* report : {&read, &verified})
    report->database.Connection().reportFolder = folder / "there/";

  // The rows are read first, since it is this read that brings the path up to date.
  CHECK(rowsOfShop(read, "Bestellungen", "Old clients").size() == 3);
  CHECK(read.table("Old clients").GetFullPath() == folder / "there/old/clients.dbf");
  CHECK(DBDefVerify(verified.database, {.silently = true}) == 0);
  CHECK(verified.table("Old clients").GetFullPath() == folder / "there/old/clients.dbf");
}

TEST_CASE_FIXTURE(ShopFiles,
                  "A verified table has the columns of the file that is read, wherever its catalogue leads") {
  // This table has the same column names in another order, and its AMOUNT is a text, so a
  // description of the wrong file would show in the values.
  writeXBaseTable(folder / "newer.dbf", {"AMOUNT C(4); MORE C(3); ID N(4,0)", {"much|x|77"}});
  for (const bool catalogueChanges : {true, false}) {
    CAPTURE(catalogueChanges);
    // Written anew in each round, because the first round leaves the catalogue pointing to the
    // newer file.
    writeFile(catalogue, "[xBase tables]\nOrders = orders.dbf\n");
    LinkedTables report;
    REQUIRE(DBChooseTableForAlias(report.database, {.path = catalogue}) == 0);
    if (catalogueChanges)
      writeFile(catalogue, "[xBase tables]\nOrders = newer.dbf\n");
    else
      must(report.definition.SetTableLocation(0, {folder / "newer.dbf"}));
    CHECK(DBDefVerify(report.database, {.silently = true}) == 0);
    CHECK(!report.definition.HasChanged());
    report.use("Orders.ID Orders.AMOUNT");
    // A catalogue changed afterwards does not move the table, which goes on reading orders.dbf. A
    // location set by hand does, and the columns then come from newer.dbf.
    CHECK(report.rows().front() == (catalogueChanges ? "10|5.5" : "77|much"));
    CHECK(report.table("Orders").physicalName == "Orders");
  }
}

TEST_CASE_FIXTURE(ShopFiles,
                  "A catalogue's file that a report does not read may be gone when it is verified") {
  LinkedTables report;
  REQUIRE(DBChooseTableForAlias(report.database, {.path = catalogue}) == 0);
  // The catalogue still lists the clients, but the report no longer has them, so their missing
  // file must not matter. The orders are in use, and the loss of theirs is an error.
  must(report.definition.RemoveTableByName("Old clients"));
  std::filesystem::remove(folder / "old/clients.dbf");
  CHECK(!report.definition.HasChanged());
  CHECK(DBDefVerify(report.database, {.silently = true}) == 0);
  std::filesystem::remove(folder / "orders.dbf");
  CHECK(DBDefVerify(report.database, {.silently = true}) == error::databaseFileNotFound);
}

TEST_CASE_FIXTURE(ShopFiles, "A report through a catalogue prints what one on the files does") {
  std::string pages[2];
  // The flag is also the index of the result: pages[0] comes from the files and pages[1] from the
  // catalogue.
  for (const bool isListed : {false, true}) {
    KeptReport report{KeptReport::Bare()};
    LinkedTables tables(report.definition().GetDatabaseDefinition());
    if (isListed) {
      REQUIRE(DBChooseTableForAlias(tables.database, {.path = catalogue}) == 0);
    } else {
      tables.addFile("Bestellungen", folder / "orders.dbf");
      tables.addFile("Old clients", folder / "old/clients.dbf");
    }
    tables.link({"Bestellungen.CLIENT", "Old clients.ID"});
    for (const char* field : {"Old clients.NAME", "Bestellungen.AMOUNT"}) report.show(field);
    report.sortBy("Bestellungen.AMOUNT", vrDescendingOrder);
    pages[isListed] = report.pages();
  }
  // Amounts run from high to low. The printed text has ü as the single byte FC, not in UTF-8.
  CHECK(pages[0] == "Abel 20.00 M\xFCller 5.50 M\xFCller 0.25");
  CHECK(pages[0] == pages[1]);
}

TEST_CASE("A catalogue is a list of names and paths") {
  std::string tooMany = "[xBase tables]\n";
  // This makes 65536 entries, one more than a 16-bit number can count.
  for (int table = 0; table <= UINT16_MAX; ++table) tooMany += std::to_string(table) + " = a\n";
  // The first equals sign parts name and path, so a path may hold another. Relative paths are put
  // behind the catalogue's folder without being simplified, and absolute ones stay. A and a are
  // the same name. Once the heading is there, a fault means damage, and so does an empty list;
  // without the heading the text is no catalogue.
  const struct {
    std::string text, tables;
  } cases[] = {
      {"[xBase tables]\nA = a.dbf\n  B b=/x/y = z.dbf", "A /shop/a.dbf;B b /x/y = z.dbf;"},
      {"\xEF\xBB\xBF[xBase tables] \r\n\r\nÄ = ../ä.dbf\r\n", "Ä /shop/../ä.dbf;"},
      {"[xBase tables]\nA = a.dbf\na = b.dbf", "damaged"},
      {"[xBase tables]\nA", "damaged"},
      {"[xBase tables]\nA =", "damaged"},
      {"[xBase tables]\n= a.dbf", "damaged"},
      {"[xBase tables] of mine\nA = a.dbf", "damaged"},
      {"[xBase tables]\n\xFF = a.dbf", "damaged"},
      {"[xBase tables]", "damaged"},
      {tooMany, "damaged"},
      {"A = a.dbf", "no catalogue"},
      {"", "no catalogue"},
  };
  for (const auto& [text, tables] : cases) {
    CAPTURE(text);
    std::string listed;
    try {
      // The text is handed over directly, so the path serves just to give the folder, and no such
      // file has to exist.
      xbase::SourceFile file("/shop/list.ddf", text);
      const auto found = xbase::readCatalogue(file);
      if (!found) listed = "no catalogue";
      for (const xbase::ListedTable& table : found.value_or(std::vector<xbase::ListedTable>()))
        listed += table.name + ' ' + table.path + ';';
    } catch (const xbase::Failure& failure) {
      // A failure of another kind shows its own text, which then appears in the failed comparison.
      listed = failure.code == DriverCode::FileIntegrity ? "damaged" : failure.what();
    }
    CHECK(listed == tables);
  }
}

TEST_CASE_FIXTURE(ShopFiles, "A catalogue whose files are gone or no tables adds none") {
  // The second path leads to the catalogue itself, a file that exists but is no table.
  for (const auto& [file, result] :
       {std::pair{"none.dbf", error::databaseFileNotFound}, {"shop.ddf", error::fileIntegrityError}}) {
    writeFile(catalogue, std::string("[xBase tables]\nOrders = orders.dbf\nMore = ") + file);
    LinkedTables report;
    CHECK(DBChooseTableForAlias(report.database, {.path = catalogue}) == result);
    // The first entry is good, yet it is not added either: a catalogue gives its tables together
    // or not at all.
    CHECK(report.database.Connection().Tables().empty());
  }
}

TEST_CASE_FIXTURE(ShopFiles, "A damaged catalogue is told from a file that is none") {
  for (const auto& [text, result] : {std::pair{"[xBase tables]\nOrders", error::fileNotOpened},
                                     {"Orders = orders.dbf", error::unknownDatabaseType}}) {
    writeFile(catalogue, text);
    DBLogOnInfo opened;
    CHECK(DBOpenDatabasePath(catalogue, {}, opened) == result);
    const QMErrorInfoPtr cause = QMGetCurrentError()->cause();
    // Both sides are truth values: damage must be the cause when the catalogue could not be
    // opened, and must not be when the type is unknown.
    CHECK((cause && cause->code() == error::fileIntegrityError) == (result == error::fileNotOpened));
  }
}
