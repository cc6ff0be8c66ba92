/*
 * Sets values for the string parameter of a catalog document through the database definition that
 * reads by it, and checks what is accepted, reported as changed and kept. The cases share one
 * definition and run in order, so each starts from the value that the earlier ones left.
 */
#include "database/access/opened_database.h"
#include "database/definition/database_definition.h"
#include "database/documents/field_manager.h"
#include "database/drivers/sql_params.h"
#include "support/test_catalog.h"

namespace vr {

TEST_CASE("A report that reads through a document gives its parameters their values") {
  const auto catalog = emptyCatalog();
  catalog->GetFieldManager().GetOrCreateParameterField("town", FieldType::String, {});
  DBDatabaseDefinition definition;
  REQUIRE(definition.GetOpenedDatabase().SetDocument(&catalog->GetMasterView().AsDocument()) == 0);
  const PhysDbParamValue rome{.value = "Rome"}, bonn{.value = "Bonn"},
      range{.value = "A", .end = "B", .isRange = true};
  // Replacing Rome by Bonn is the only change. A range and a pair of values are refused, an empty
  // list is accepted, and Bonn outlasts all three.
  const struct {
    const char* parameter;
    std::vector<PhysDbParamValue> given;
    bool changed;
    const char* kept;
    ErrorCode result = 0;
  } cases[] = {
      {"Town", {rome}, false, "none"},  // letter case counts
      {"town", {rome}, false, "Rome"},  // a first value changes nothing
      {"town", {rome}, false, "Rome"},
      {"town", {bonn}, true, "Bonn"},
      {"town", {range}, false, "Bonn", error::invalidParameterValues},
      {"town", {rome, bonn}, false, "Bonn", error::invalidParameterValues},
      {"town", {}, false, "Bonn"},
  };
  for (auto& c : cases) {
    // Starts with the opposite of the expected result, so a call that leaves the flag unwritten
    // fails, even when it returns an error.
    bool changed = !c.changed;
    CHECK(definition.SetParameterValues(c.parameter, c.given, changed) == c.result);
    CHECK(changed == c.changed);
    const auto values = definition.GetParameterValues("town");
    CHECK((values ? values->at(0).value.c_str() : std::string("none")) == c.kept);
  }
  // Detaches the document while the catalog it belongs to still exists.
  REQUIRE(definition.GetOpenedDatabase().SetDocument(nullptr) == 0);
}

}  // namespace vr
