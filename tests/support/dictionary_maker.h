// Writes a small dictionary over tables of our real drivers. What fails here throws the error's chain.
//
//   DictionaryMaker file;
//   file.addFile("orders", folder / "orders.dbf");  // It is also in the master view, under its own names.
//   file.addFormula("Double", "{orders.ID} * 2");
//   file.addView("Sales", {{"Bookings", {"Number=orders.ID", "Twice=@Double"}}},
//                {{"orders.CUSTOMER", "customers.ID"}});
//   const auto catalog = file.writeAndOpen();
#pragma once
#include <map>

#include "support/library_folders.h"
#include "support/linked_tables.h"
#include "support/test_catalog.h"

namespace vr {

class DBServerTableSource;

class DictionaryMaker {
 public:
  DictionaryMaker();
  ~DictionaryMaker();
  DictionaryMaker(const DictionaryMaker&) = delete;

  struct Cell {
    Cell(const char* field, std::string text) : field(field), text(std::move(text)) {}
    Cell(const char* field, uint32_t number) : field(field), text(std::to_string(number)) {}
    const char* field;
    std::string text;
  };
  // What is not named is 0 or empty.
  void add(DictFile, std::initializer_list<Cell>);
  // Replaces a cell of a row that is there.
  void set(DictFile, size_t row, Cell);
  size_t countRows(DictFile file) const { return rows_.at(file).size(); }
  using Row = std::vector<std::string>;
  Row takeOut(DictFile, size_t row);
  void putBack(DictFile, size_t row, const Row&);

  struct ShownTable {
    std::string name;
    std::vector<std::string> fields;  // "shown name=table.field" or "shown name=@formula"
  };
  void addFile(const std::string& alias, const std::string& path);
  // Without a location, the table has its alias for a name.
  void addServerTable(const std::string& alias, const DBServerLogOn&, const std::string& location = {});
  void addFormula(const std::string& name, const std::string& text);
  // The physical field of that name, in any letter case.
  DBTableField& physicalField(std::string_view qualifiedName) const;
  // A table with all fields of that one, under lower-case names.
  ShownTable allOf(const std::string& alias, const std::string& shownName = {}) const;
  // A link's fields are physical ones, in any letter case, or it starts from "@formula". Each to-field needs
  // an index of its own. The links are those of the master view too.
  void addView(const std::string& name, const std::vector<ShownTable>&, const std::vector<TestLink>& = {});
  void addViewOfAll(const std::vector<TestLink>& = {});  // It shows each table as `allOf` does.
  void addBrowseValue(const std::string& shownField, const std::string& value);

  // Writes it at `path`, whose extension tells its kind. That of an older kind has tables of
  // files/plain_btrieve.module.cpp, which is installed from then on.
  void write();
  // Opens what it has written. Its server tables get their passwords, which no dictionary keeps.
  std::shared_ptr<DictStoredCatalog> open(DictSharing = DictSharing::OpenAnew);
  std::shared_ptr<DictStoredCatalog> writeAndOpen() {
    write();
    return open();
  }

  TestFolder folder;
  std::string path = folder / "shop.dc5";

 private:
  struct OlderTables {
    TestLibraryFolders folders;
    Library btrieve = folders.install("plain_btrieve", "wbtrv32.so");
  };
  void addSource(DBTableSource&, const std::string& driver);
  void addParameters(const DBServerTableSource&);
  uint32_t addMember(DictFile members, uint32_t owner, uint32_t member, size_t place);
  uint32_t addShownTable(const ShownTable&, uint32_t physicalId);
  uint32_t addLink(const TestLink&);
  std::vector<std::string> storedRowsOf(const DictTableLayout&) const;
  std::string btrieveFileOf(const DictTableLayout&) const;

  std::unique_ptr<OlderTables> olderTables_;
  std::shared_ptr<DictStoredCatalog> described_ =
      emptyCatalog();                             // It has the tables, with the ids that are written.
  std::map<std::string, std::string> passwords_;  // by the tables' aliases
  std::map<DictFile, std::vector<Row>> rows_;
  std::map<std::string, uint32_t> shownFields_;
  size_t viewCount_ = 0, masterTables_ = 0, masterLinks_ = 0;
  uint32_t lastId_ = 5000;
};

// Two tables, and a view that renames them. Its rows are kShownRows.
struct ShopDictionary : DictionaryMaker {
  ShopDictionary();
};
inline constexpr char kShownColumns[] =
    "Bookings.Number Bookings.Total Kunden.Name Kunden.Etikett Bookings.Gross";
inline const std::vector<std::string> kShownRows = {"10|5.5|Dürr|Ü-Dürr|13", "11|20|Abel|Ü-Abel|41",
                                                    "12|0.25|Dürr|Ü-Dürr|2.5", "13|7|||"};

// Such a dictionary over clients.dbf and orders.dbf, for the program that knows nothing of our readers
// (support/makers/dictionary.py).
inline constexpr char kShopLines[] = R"(dictionary Geschäft
table clients clients.dbf
table orders orders.dbf
formula Gross = {orders.AMOUNT} * 2 + {clients.ID}
formula Label = 'Ü-' + {clients.NAME}
view Verkäufe
shown Kunden
field Kürzel = clients.ID
field Voller Name = clients.NAME
field Etikett = @Label
shown Bookings
field Number = orders.ID
field Total = orders.AMOUNT
field Gross = @Gross
link orders.CLIENT = clients.ID
browse Kunden.Voller Name = Müller
browse Kunden.Voller Name = Abel
)";

// What a report reads through a document of the catalog.
std::vector<std::string> rowsOf(const std::shared_ptr<DictCatalog>&, DictDocument&, std::string_view columns);

}  // namespace vr
