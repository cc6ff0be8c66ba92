// A report keeps a copy of its dictionary.
#include "database/definition/stored_samples.h"
#include "dictionary_file.h"
#include "support/linked_tables.h"

using namespace vr;

TEST_CASE("A report that is based on a dictionary opens without it") {
  ShopDictionary file;
  file.addView("Other", {{"Clients", {"Area=clients.REGION"}}});
  file.write();
  std::string stored;
  {
    LinkedTables report;
    const auto catalog = file.open();
    QMThrowError(report.database.SetDocument(&catalog->FindViewByName("Other")->AsDocument()));
    report.database.catalog = catalog;
    report.database.location = file.path;
    report.use("Clients.Area");
    REQUIRE(sample::writeDefinition(report.database, stored) == 0);
    CHECK_FALSE(catalog->saveUsedOnly);
    CHECK(catalog->GetView(0).GetFieldMode() == 0);
  }
  for (const bool isThere : {true, false}) {
    CAPTURE(isThere);
    if (!isThere) removeFile(file.path);
    std::unique_ptr<DBOpenedDatabase> database;
    REQUIRE(sample::readDefinition(stored, database) == 0);
    REQUIRE(database->HasDocument());
    CHECK(database->infoFieldRefs.empty());
    CHECK(rowsOf(database->catalog, *database->document, "Clients.Area") ==
          std::vector<std::string>{"N", "S", "N"});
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
