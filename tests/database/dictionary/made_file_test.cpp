#include "database/dictionary/catalog.h"
#include "support/dictionary_maker.h"
#include "support/makers/makers.h"
#include "support/xbase_tables.h"

using namespace vr;

TEST_CASE("A dictionary that another program has written gives its rows under their new names") {
  DictionaryMaker file;  // Only for its folder and the libraries.
  writeXBaseTable(file.folder / "clients.dbf", {"ID N(4,0); NAME C(6)", {"1|Abel", "2|Müller"}});
  writeXBaseTable(file.folder / "orders.dbf", {"ID N(4,0); CLIENT N(4,0); AMOUNT N(7,2)",
                                               {"10|2|5.50", "11|1|20", "12|2|0.25", "13|9|7"}});
  makeFile("dictionary", kShopLines, file.path);

  const auto catalog = file.open();
  CHECK(catalog->GetName() == "Geschäft");
  REQUIRE(catalog->GetViewCount() == 1);
  CHECK(catalog->GetView(0).GetName() == "Verkäufe");
  DictDocument& sales = *catalog->GetDocument();
  // The second name fills its column, and takes one byte more here.
  CHECK(
      rowsOf(catalog, sales, "Bookings.Number Bookings.Total Kunden.Kürzel Kunden.Etikett Bookings.Gross") ==
      std::vector<std::string>{"10|5.5|2|Ü-Müller|13", "11|20|1|Ü-Abel|41", "12|0.25|2|Ü-Müller|2.5",
                               "13|7|||"});

  DictField* name = sales.FindFieldByQualifiedName("Kunden.Voller Name");
  REQUIRE(name);
  CHECK(name->GetReferenceName() == "clients.NAME");
  CHECK(name->GetBrowseValues() == std::vector{ValueBytes::OfText("Müller"), ValueBytes::OfText("Abel")});
}
