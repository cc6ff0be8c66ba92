#include "database/access/access_fixture.h"
#include "framework/files/memory_file.h"
#include "framework/files/tlv_file.h"
#include "support/test_document.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

struct ManagerTest : AccessTest {
  TestFolder folder;
  TestDocument document;
  DictFieldManager& manager = document.GetFieldManager();

  TestDictTable& addPeople(const std::string& name = "people") {
    writeXBaseTable(folder / (name + ".dbf"), {"ID N(4,0); NAME C(10)", {"1|Ann"}});
    return document.addFile(name, folder / (name + ".dbf"));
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
  addPeople().shownName = "Staff";
  TestDictField& name = document.field("Staff.name");
  CHECK(manager.FindField("Staff.name", DictCreate::No) == nullptr);
  CHECK(manager.FindFieldByFormulaName("people.NAME") == nullptr);
  RDFormulaFieldDefinition& formula = document.addFormula("loud", "UpperCase({Staff.name}) + {Staff.name}");
  DictFieldDefinition* definition = manager.FindField("Staff.name", DictCreate::No);
  REQUIRE(formula.IsCompiled());
  CHECK((&definition->GetDictField() == &name && name.uses == 1));
  CHECK(manager.FindFieldByFormulaName("@loud") == &formula);
  CHECK(manager.FindFieldByFormulaName("loud") == nullptr);
  CHECK(manager.FindField("@LOUD", DictCreate::IfMissing) ==
        manager.FindField("Formulas.loud", DictCreate::No));

  document.useAliasNames = false;
  CHECK(manager.FindFieldByFormulaName("people.NAME") == definition);
  CHECK(manager.FindFieldByFormulaName("people.ID") != nullptr);
  int databaseFields = 0;
  CHECK(manager.ForEachDatabaseField([&](RDFieldDefinition&) { return ++databaseFields; }));
  CHECK(databaseFields == 2);

  manager.RemoveFormula(formula);
  CHECK((name.uses == 0 && manager.GetFormulaTable().GetFieldCount() == 0 && !manager.FindFormula("loud")));
}

TEST_CASE_FIXTURE(ManagerTest, "Formulas keep their variables, and a circle is a failure") {
  RDFormulaFieldDefinition& counter = document.addFormula("count", "numberVar n; n := n + 1");
  REQUIRE((counter.Evaluate({}) == 0 && counter.Evaluate({}) == 0));
  CHECK(counter.GetResult().amount() == 2);
  CHECK_FALSE(document.addFormula("itself", "{@itself} + 'x'").IsCompiled());
  CHECK(document.addFormula("around", "{Formulas.around}").Evaluate({}) != 0);
}

TEST_CASE_FIXTURE(ManagerTest, "Each table has its own value for a parameter") {
  using enum DictFieldManager::Parameters;
  RDPromptingVarFieldDefinition& city = manager.GetOrCreateParameterField("City", FieldType::Number, {});
  RDPromptingVarFieldDefinition& year = manager.GetOrCreateParameterField("Year", FieldType::Number, {});
  CHECK(&manager.GetOrCreateParameterField("CITY", FieldType::String, {.prompt = "Where?"}) == &city);
  CHECK((city.GetValueType() == FieldType::String && city.settings().prompt == "Where?"));
  const FieldReference use(nullptr, &year);
  CHECK((manager.GetParameterFieldCount() == 2 && manager.GetParameterFieldCount(InUse) == 1));
  CHECK((manager.GetParameterField(0, InUse) == &year && !manager.GetParameterField(1, InUse)));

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
  document.addFormula("first", "{@second} + {people.id}").flagWord = 1;
  document.addFormula("second", "2");
  document.field("Formulas.first").SetHelpText("Two more");
  document.field("Formulas.first").SetName("First");
  people.GetField(0).extraWord = 1;
  CHECK(manager.FindTableByPhysicalId(people.GetID()) == document.tables[0].get());

  for (const bool usedOnly : {false, true}) {
    document.catalog.saveUsedOnly = usedOnly;
    Records stream;
    REQUIRE(manager.SaveFormulasAndSources(stream) == 0);
    REQUIRE(stream.WriteRecord(0x5007, "next") == 0);
    TestDocument loaded;
    DictFieldManager& again = loaded.GetFieldManager();
    REQUIRE(again.LoadFormulasAndSources(stream.fromStart()) == 0);
    CHECK(again.FindFormula("first")->GetFormulaText() == "{@second} + {people.id}");
    CHECK(loaded.field("Formulas.First").GetHelpText() == "Two more");
    CHECK((again.FindFormula("second") == nullptr) == usedOnly);
    CHECK(loaded.catalog.tables.GetCount() == (usedOnly ? 1 : 2));
    CHECK(again.FindPhysicalField("people", "NAME") ==
          again.FindPhysicalFieldById(people.GetField(1).GetID()));
    uint16_t tag = 0, length = 0;
    CHECK((stream.PeekRecordHeader(tag, length) == 0 && tag == 0x5007));
  }

  Records cut;
  CHECK(manager.LoadFormulasAndSources(cut) == 0);
  REQUIRE((cut.WriteRecord(20510, {"@x", 3}) == 0 && cut.WriteRecord(20521, {"x", 2}) == 0));
  CHECK(manager.LoadFormulasAndSources(cut.fromStart()) == error::invalidTlvRecord);
  CHECK(manager.FindFormula("x") == nullptr);
}

TEST_CASE_FIXTURE(ManagerTest, "Formulas and tables are loaded from a catalog's files, and from a host") {
  TestDocumentCatalog& catalog = document.catalog;
  catalog.files[DictFile::Formulas].rows = {
      TestRow(1920).text(0, "tax").text(64, "19").text(1664, "Percent")};
  catalog.files[DictFile::Tables].rows = {
      TestRow(1298).number(0, 7).text(4, "orders").text(1224, kXBaseDriver)};
  REQUIRE(manager.LoadSourcesFromCatalog() == 0);
  CHECK(manager.FindFormula("tax")->GetFormulaText() == "19");
  CHECK(catalog.tables.FindTableByID(7)->GetKind() == DBTableSourceKind::File);

  catalog.host = std::make_shared<TestHostObject>();
  catalog.host->add("drivers", {{"key", "x"}, {"name", kXBaseDriver}});
  catalog.host->add("formulas", {{"name", "tax"}, {"text", "21"}});
  catalog.host->add("tables", {{"location", "PC_DB://people"}, {"name", "people"}, {"driverKey", "x"}});
  catalog.host->add("tables", {{"location", "people"}, {"name", "nowhere"}, {"driverKey", "x"}});
  CHECK(manager.LoadSourcesFromHost() == error::dictionaryIntegrityError);
  CHECK(manager.FindFormula("tax")->GetFormulaText() == "21");
  REQUIRE(catalog.tables.GetCount() == 2);
  CHECK(catalog.tables.GetAt(1).GetTableName() == "people");
}
