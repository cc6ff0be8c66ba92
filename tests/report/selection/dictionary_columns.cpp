// Selections on the columns of a report that reads through a dictionary.
#include "conditions.h"
#include "support/dictionary_maker.h"
#include "support/sqlite_rows.h"

using namespace vr;

namespace {

// It shows the table "things" as T, and its column "short_name" as S. The report ends before the dictionary.
struct DictionaryReport {
  // The order counts: the table must exist before the dictionary describes it, and the dictionary
  // must be written before it is opened. The report's own tables are cleared so that T can come
  // from the dictionary alone.
  DictionaryReport() {
    SqliteDatabase(file.folder / "a.db").execute("CREATE TABLE things(n integer, short_name varchar(4))");
    file.addServerTable("things", sqliteLogOn(file.folder / "a.db"));
    file.addFormula("Twice", "{things.n} * 2");
    file.addView("Things", {{"T", {"n=things.n", "S=things.short_name"}}, {"Formulas", {"Twice=@Twice"}}});
    catalog = file.writeAndOpen();
    report.database().setTables({});
    must(report.definition().GetDatabaseDefinition().GetOpenedDatabase().SetDocument(catalog->GetDocument()));
  }

  // Members end in reverse order, so the report goes first, then the catalog, then the files.
  DictionaryMaker file;
  std::shared_ptr<DictStoredCatalog> catalog;
  TestReport report;
};

}  // namespace

TEST_CASE_FIXTURE(DictionaryReport, "A dictionary's formula is ruled out of a selection") {
  CHECK(Analysed(report, "{T.n} > 4").analysable);
  CHECK(Analysed(report, "{Formulas.Twice} > 4 and not IsNull({Formulas.Twice})").text() == "?");

  // To the report this formula is a database field like others, so the cast holds; only the
  // database definition, asked with the field's handle, tells the difference.
  const FieldReferenceTo<RDDatabaseFieldDefinition> twice(
      nullptr, &static_cast<RDDatabaseFieldDefinition&>(report.field("Formulas.Twice")));
  bool isFormula = false;
  must(report.definition().GetDatabaseDefinition().IsDictionaryFormula(twice->GetFieldHandle(), isFormula));
  CHECK(isFormula);
}

TEST_CASE_FIXTURE(DictionaryReport, "A server gets its own names of a dictionary's column") {
  const Analysed analysed(report, "{T.S} < 'b'");
  // The field list carries the names behind the dictionary, while the object list below keeps the
  // handle of the report's own column.
  const auto renamed = analysed.tree.GetRoot().ranges.FromFieldList();
  REQUIRE(renamed);
  CHECK(renamed->table + "." + renamed->field == "things.short_name");

  const auto column = analysed.tree.GetRoot().ranges.FromObjectList();
  REQUIRE(column);
  CHECK(column->column == static_cast<RDDatabaseFieldDefinition&>(report.field("T.S")).GetFieldHandle());
}
