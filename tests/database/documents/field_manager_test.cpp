/*
 * Checks how a dictionary's field manager finds fields, compiles and evaluates formulas, keeps
 * parameters, and writes its formulas and table sources to a record stream and reads them back.
 * The fixture gives each of its tests an empty catalog, to which tables and formulas are added
 * through two helpers. A formula's text gives definitions to the fields it names, so the order in
 * which names are looked up and formulas are added matters. The last case goes without the fixture
 * and opens a catalog from files it has written.
 */
#include "database/access/access_fixture.h"
#include "framework/files/memory_file.h"
#include "framework/files/tlv_file.h"
#include "support/dictionary_maker.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

// The manager belongs to the master view, which shows the tables that are added.
struct ManagerTest : AccessTest {
  TestFolder folder;
  const std::shared_ptr<DictStoredCatalog> catalog = emptyCatalog();
  // Both references point into the catalog, so it has to be declared, and thus built, before them.
  DictView& master = catalog->GetMasterView();
  DictFieldManager& manager = catalog->GetFieldManager();

  DictStoredTable& addPeople(const std::string& name = "people") {
    // The tests rely on this layout: field 0 is ID, field 1 is NAME, and the only row holds 1 and
    // Ann.
    writeXBaseTable(folder / (name + ".dbf"), {"ID N(4,0); NAME C(10)", {"1|Ann"}});
    DBTableSource& source = addFileSource(catalog->GetPhysicalTables(), name, folder / (name + ".dbf"));
    return master.AddTable(DictStoredTable::CreateFromSource(*catalog, master.AsDocument(), source));
  }
  // The formula's field in the formula table uses it before it has a text, so no later use makes it compile.
  RDFormulaFieldDefinition& addFormula(const std::string& name, const std::string& text) {
    RDFormulaFieldDefinition& formula = *manager.GetOrCreateFormula(name, DictCreate::IfMissing);
    formula.SetFormulaText(text);
    // The result is dropped because some texts are meant to fail; a test that cares asks
    // IsCompiled or Evaluate.
    static_cast<void>(formula.Compile());
    return formula;
  }
};

// A stream in memory, at its beginning when it is to be read.
struct Records : QMTLVDiskFile {
  Records() : QMTLVDiskFile(std::make_unique<QMMemFile>()) {}
  Records& fromStart() {
    uint64_t position = 0;
    QMThrowError(Seek(0, SEEK_SET, position));
    return *this;
  }
};

}  // namespace

TEST_CASE_FIXTURE(ManagerTest, "Formulas name fields by the document's names or by the physical ones") {
  DictStoredTable& people = addPeople();
  DictField& name = people.GetField(1);
  name.SetName("Name");
  master.AsDocument().useAliasNames = true;
  // The field exists, but nothing has used it yet, so there is no definition to find. Compiling
  // the formula below makes one.
  CHECK(manager.FindField("people.Name", DictCreate::No) == nullptr);
  CHECK(manager.FindFieldByFormulaName("people.NAME") == nullptr);
  RDFormulaFieldDefinition& formula = addFormula("loud", "UpperCase({people.Name}) + {people.Name}");
  DictFieldDefinition* definition = manager.FindField("people.Name", DictCreate::No);
  REQUIRE(formula.IsCompiled());
  CHECK((&definition->GetDictField() == &name && name.IsInUse()));
  CHECK(manager.FindFieldByFormulaName("@loud") == &formula);
  CHECK(manager.FindFieldByFormulaName("loud") == nullptr);
  // The table now has a column that shows the formula. Looking up the formula's name, in other
  // letter case too, leads to that column.
  DictField& shown = people.AddFormulaField("Loud", formula);
  CHECK(&manager.FindField("@LOUD", DictCreate::IfMissing)->GetDictField() == &shown);
  CHECK(manager.FindField("people.Loud", DictCreate::No) != nullptr);
  people.RemoveField(shown);

  master.AsDocument().useAliasNames = false;
  CHECK(manager.FindFieldByFormulaName("people.NAME") == definition);
  CHECK(manager.FindFieldByFormulaName("people.ID") != nullptr);
  // The callback returns the new count, which is never zero, so the walk goes on to its end. NAME
  // and ID are the two, as the formula's column has been removed.
  int databaseFields = 0;
  CHECK(manager.ForEachDatabaseField([&](RDFieldDefinition&) { return ++databaseFields; }));
  CHECK(databaseFields == 2);

  // Removing the formula must also give up its hold on NAME and take its field out of the formula
  // table.
  manager.RemoveFormula(formula);
  CHECK_FALSE(name.IsInUse());
  CHECK((manager.GetFormulaTable().GetFieldCount() == 0 && !manager.FindFormula("loud")));
}

TEST_CASE_FIXTURE(ManagerTest, "Letter case counts in formulas, also between two constants") {
  // Both rounds use the name "same", so the second gives a new text to the formula of the first.
  // Only the first text compares two constants.
  for (const char* text : {"'a' = 'A'", "stringVar a := 'a'; a = 'A'"}) {
    RDFormulaFieldDefinition& formula = addFormula("same", text);
    REQUIRE(formula.Evaluate({}) == 0);
    CHECK_FALSE(formula.GetResult().boolean());
  }
}

TEST_CASE_FIXTURE(ManagerTest, "Formulas keep their variables, and a circle is a failure") {
  // The variable starts at 0 and outlives an evaluation: the first gives 1, the second 2.
  RDFormulaFieldDefinition& counter = addFormula("count", "numberVar n; n := n + 1");
  REQUIRE((counter.Evaluate({}) == 0 && counter.Evaluate({}) == 0));
  CHECK(counter.GetResult().amount() == 2);
  CHECK_FALSE(addFormula("itself", "{@itself} + 'x'").IsCompiled());
  // This circle leads through a field that shows the formula.
  RDFormulaFieldDefinition& around = *manager.GetOrCreateFormula("around", DictCreate::IfMissing);
  addPeople().AddFormulaField("Around", around);
  master.AsDocument().useAliasNames = true;
  // The formula exists without a text until now, because the column it names could only be added
  // once there was a formula to show. The failure is looked for in Evaluate, not in IsCompiled.
  addFormula("around", "{people.Around}");
  CHECK(around.Evaluate({}) != 0);
}

TEST_CASE_FIXTURE(ManagerTest, "Each table has its own value for a parameter") {
  using enum DictFieldManager::Parameters;
  RDPromptingVarFieldDefinition& city = manager.GetOrCreateParameterField("City", FieldType::Number, {});
  RDPromptingVarFieldDefinition& year = manager.GetOrCreateParameterField("Year", FieldType::Number, {});
  // Letter case does not count here, so the existing parameter is returned, with its type and
  // settings replaced by the new ones.
  CHECK(&manager.GetOrCreateParameterField("CITY", FieldType::String, {.prompt = "Where?"}) == &city);
  CHECK((city.GetValueType() == FieldType::String && city.settings().prompt == "Where?"));
  // Holding a reference is what puts a parameter in use. The index then counts among those in use,
  // so year is number 0 although it was created second.
  const FieldReference use(nullptr, &year);
  CHECK((manager.GetParameterFieldCount() == 2 && manager.GetParameterFieldCount(InUse) == 1));
  CHECK((manager.GetParameterField(0, InUse) == &year && !manager.GetParameterField(1, InUse)));

  // The result is false only when a different value is replaced, as Rome replaces Oslo. A first
  // value for a table counts as unchanged, and so does a name that is not found.
  const struct {
    const char *field, *value, *table;
    bool unchanged;
  } steps[] = {{"City", "Oslo", "a", true},
               {"City", "Oslo", "a", true},
               {"City", "Rome", "a", false},
               {"City", "Bern", "b", true},
               {"city", "Riga", "a", true}};  // No parameter has exactly this name.
  for (const auto& step : steps)
    CHECK(manager.SetPromptValue(step.field, step.value, step.table) == step.unchanged);
  CHECK(valueText(manager.FindPromptValue("City", "a")->GetDiscreteValue(0)) == "Rome");
  CHECK(valueText(manager.FindPromptValue("City", "b")->GetDiscreteValue(0)) == "Bern");
  CHECK(manager.FindPromptValue("city", "a") == nullptr);
}

TEST_CASE_FIXTURE(ManagerTest,
                  "Formulas and tables come back from their stream, which ends at another record") {
  DBTableSource& people = *addPeople().GetPhysicalTable();
  addPeople("unused");
  addFormula("first", "{@second} + {people.ID}").flagWord = 1;
  addFormula("second", "2");
  DictField& first = *manager.GetFormulaTable().FindFieldByName("first");
  first.SetHelpText("Two more");
  // Only the field in the formula table is renamed. The formula stays "first", so the two are
  // looked up by different names after loading.
  first.SetName("First");
  people.GetField(0).extraWord = 1;
  CHECK(manager.FindTableByPhysicalId(people.GetID()) == &master.GetOwnTable(0));

  // With saveUsedOnly the formula "second" and the table "unused" stay out, so one table comes
  // back instead of two.
  for (const bool usedOnly : {false, true}) {
    catalog->saveUsedOnly = usedOnly;
    Records stream;
    REQUIRE(manager.SaveFormulasAndSources(stream) == 0);
    // This record is not the manager's. Loading has to stop in front of it, so that peeking
    // afterwards still shows its tag.
    REQUIRE(stream.WriteRecord(0x5007, "next") == 0);
    const auto loaded = emptyCatalog();
    DictFieldManager& again = loaded->GetFieldManager();
    REQUIRE(again.LoadFormulasAndSources(stream.fromStart()) == 0);
    CHECK(again.FindFormula("first")->GetFormulaText() == "{@second} + {people.ID}");
    CHECK(again.GetFormulaTable().FindFieldByName("First")->GetHelpText() == "Two more");
    CHECK((again.FindFormula("second") == nullptr) == usedOnly);
    CHECK(loaded->GetPhysicalTables().GetCount() == (usedOnly ? 1 : 2));
    CHECK(again.FindPhysicalField("people", "NAME") ==
          again.FindPhysicalFieldById(people.GetField(1).GetID()));
    uint16_t tag = 0, length = 0;
    CHECK((stream.PeekRecordHeader(tag, length) == 0 && tag == 0x5007));
  }

  Records cut;
  CHECK(manager.LoadFormulasAndSources(cut) == 0);
  // The lengths 3 and 2 include the closing zero of each text. The load fails after these records
  // and must leave no formula x behind.
  REQUIRE((cut.WriteRecord(20510, {"@x", 3}) == 0 && cut.WriteRecord(20521, {"x", 2}) == 0));
  CHECK(manager.LoadFormulasAndSources(cut.fromStart()) == error::invalidTlvRecord);
  CHECK(manager.FindFormula("x") == nullptr);
}

TEST_CASE("Formulas and tables are loaded from a catalog's files") {
  DictionaryMaker file;
  file.add(DictFile::Formulas, {{"FormName", "tax"}, {"FormText", "19"}, {"HelpText", "Percent"}});
  file.add(DictFile::Tables, {{"PTableID", 7}, {"AliasName", "orders"}, {"DbDllName", kXBaseDriver}});
  const auto catalog = file.writeAndOpen();
  const DictFieldManager& manager = catalog->GetFieldManager();
  CHECK(manager.FindFormula("tax")->GetFormulaText() == "19");
  CHECK(manager.GetFormulaTable().GetField(0).GetHelpText() == "Percent");
  CHECK(catalog->GetPhysicalTables().FindTableByID(7)->GetKind() == DBTableSourceKind::File);
}
