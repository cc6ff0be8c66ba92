// Writes a small dictionary. That of an older kind has tables of files/plain_btrieve.module.cpp, which is
// installed for as long as this lives.
//
//   DictionaryMaker file;
//   file.addTable("orders", folder / "orders.dbf");      // It is also in the master view, under these names.
//   file.addFormula("Double", "{orders.id} * 2");
//   file.addView("Sales", {{"Bookings", {"Number=orders.id", "Twice=@Double"}}}, {{"orders.customer",
//   "customers.id"}}); file.write();
#pragma once
#include <map>

#include "database/dictionary/catalog.h"
#include "support/library_folders.h"
#include "support/test_document.h"

namespace vr {

class DictionaryMaker : public TestLibraryFolders {
 public:
  DictionaryMaker();
  ~DictionaryMaker();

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

  struct ShownTable {
    std::string name;
    std::vector<std::string> fields;  // "shown name=table.field" or "shown name=@formula"
  };
  void addTable(const std::string& alias, const std::string& path);
  void addServerTable(const std::string& alias, const DBServerLogOn&);
  void addFormula(const std::string& name, const std::string& text);
  // The links are those of the master view too.
  void addView(const std::string& name, const std::vector<ShownTable>&, const std::vector<TestLink>& = {});
  void addBrowseValue(const std::string& shownField, const std::string& value);

  // Writes it at `path`, whose extension tells its kind.
  void write();
  // Opens what it has written. Throws what that answers.
  std::shared_ptr<DictStoredCatalog> open(DictSharing = DictSharing::OpenAnew);
  std::shared_ptr<DictStoredCatalog> writeAndOpen() {
    write();
    return open();
  }

  TestFolder folder;
  std::string path = folder / "shop.dc5";

 private:
  void addSource(DBTableSource&, const std::string& driver);
  uint32_t addMember(DictFile members, uint32_t owner, uint32_t member, size_t place);
  uint32_t addShownTable(const ShownTable&, uint32_t physicalId);
  uint32_t addLink(const TestLink&);
  DBTableField& physicalField(const std::string& qualifiedName);
  std::vector<std::string> storedRowsOf(const DictTableLayout&) const;
  std::string btrieveFileOf(const DictTableLayout&) const;

  Library btrieve_;
  TestDocument described_;  // It has the physical tables, with the ids that are written.
  std::map<DictFile, std::vector<std::vector<std::string>>> rows_;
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
