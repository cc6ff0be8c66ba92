/*
 * Fills a new SQLite table with large rows while another table of the same file is read after each
 * one, then commits and reads the result back.
 */
#include "plugins/export/k7modbc/new_table.h"
#include "support/sample_database.h"

using namespace vr;

TEST_CASE("A new table leaves the others of its file to their readers until it is complete") {
  const SampleDatabase target(BackEnd::Sqlite, "CREATE TABLE Other (A INTEGER)");
  const std::string text(1 << 20, 'x');  // A few of these are more than a transaction keeps in memory.
  const auto table =
      newSqliteTable(target.server(), "Sales \"2026\"",
                     {{"Note", ExportValueType::Text, false}, {"Day", ExportValueType::Date, false}});
  for (int row = 0; row < 8; ++row) {
    table->add({.type = ExportValueType::Text, .text = text.c_str(), .length = uint32_t(text.size())});
    table->add({.isNull = 1});
    table->endRow();
    CHECK(target.query("SELECT count(*) FROM Other") == TextRows{{"0"}});
  }
  table->commit();
  // Eight texts of 1 << 20 characters make 8 << 20. count() passes over nulls, so the days give 0.
  CHECK(target.query("SELECT count(*), sum(length(Note)), count(Day) FROM \"Sales \"\"2026\"\"\"") ==
        TextRows{{"8", std::to_string(8 << 20), "0"}});
}
