/*
 * Runs OLAP queries over a generated star and compares their cells with figures taken by SQL from
 * the same tables. SalesQuery holds what a query needs: a test fills the axes and slices, sets
 * field values if slices use them, calls run and then reads results through cell. Since cell reads
 * the result of the last run, it may be called only after a run that gave cells. The other tests
 * look at the error codes and at whether there are cells.
 */
#include "olap/cubes/query.h"

#include <cmath>

#include "olap/cubes/slice_condition.h"
#include "report/fields/field_data_value.h"
#include "report/text/value_source.h"
#include "support/star.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// What fields hold now: texts by the names of the fields.
struct Values : FieldValueSource {
  std::map<std::string, std::string> texts;
  // A field without an entry answers 0 with a null value, so having no value is not a failure. An
  // entry with an empty text does give a value, which is a separate case for slices. Entries are
  // found by the short name, such as "Name" for Customers.Name.
  ErrorCode GetFieldValue(RDFieldDefinition& field, Ref<DSDataValue>& value) override {
    const auto found = texts.find(field.GetName());
    value = nullptr;
    if (found != texts.end()) value = makeRef<DSFieldDataValue>(&field, found->second.c_str());
    return 0;
  }
};

// An empty list stands for the whole dimension and not for no members.
Ref<RDOlapDimensionSelection> select(const std::string& dimension, std::vector<OlapMemberItem> members) {
  auto selection = makeRef<RDOlapDimensionSelection>(dimension);
  selection->mode =
      members.empty() ? RDOlapDimensionSelection::AllMembers : RDOlapDimensionSelection::ListedMembers;
  selection->members = std::move(members);
  return selection;
}

struct SalesQuery {
  Star star;
  TestReport report;
  Ref<RDOlapCubeInfo> cube{&report.definition().GetCubeManager().AddCube(RDOlapCubeInfo(
      {.driverPath = kOlapManagerLibrary, .databaseName = star.definition, .cubeName = "Sales"}))};
  PerAxis<RDOlapSelectionList> dimensions;
  RDOlapGridQualifyDimConditionList slices;
  Values values;
  OLAPQuery query;

  RDOlapGridQualifyDimCondition& addSlice(std::string_view dimension) {
    std::unique_ptr<RDOlapGridQualifyDimCondition> slice;
    must(RDOlapGridQualifyDimCondition::CreateForDimensionName(report.fields(), *cube, dimension, slice));
    // The list owns the condition through a pointer, so the returned reference stays good when
    // more slices are added.
    return *slices.emplace_back(std::move(slice));
  }
  ErrorCode run() {
    return query.Execute(*cube, dimensions, slices, values, [] { return false; });
  }
  // "" for an empty cell. The members are found by their names.
  std::string cell(std::initializer_list<std::pair<const char*, const char*>> members) {
    ComPtr<IOlapCellSpec> cell;
    REQUIRE(query.GetCellValues()->NewCellSpec(cell.out()) == S_OK);
    for (const auto& [dimensionName, name] : members) {
      ComPtr<IOlapDimension> dimension;
      ComPtr<IOlapMember> member;
      must(cube->FindDimension(dimensionName, dimension));
      REQUIRE(dimension->GetMember(Bstr(name).get(), member.out()) == S_OK);
      REQUIRE(cell->AddMember(member.get()) == S_OK);
    }
    double value = 0;
    const HRESULT h = cell->GetValue(&value);
    // Hundredths are rounded to a whole number, so 12.34 becomes "1234" and small floating-point
    // differences do not matter. Any status but S_OK is taken as an empty cell.
    return h == S_OK ? std::to_string(std::lround(value * 100)) : "";
  }
  std::string fromTables(const std::string& value, const std::string& condition) {
    // Scales and rounds in the same way as cell, so that the two texts can be compared directly.
    return star.database.query("SELECT CAST(round(100 * " + value + ") AS integer) FROM " + kStarFacts +
                               " WHERE " + condition)[0][0];
  }
};

}  // namespace

TEST_CASE("A query gives the cells of chosen members and slices") {
  SalesQuery sales;
  const int32_t children = int32_t(OlapRelation::Children);
  // Listing Germany with this relation brings in its children as well, which is why a cell for
  // Köln can be read below.
  sales.dimensions.rows = {select("Region", {{"\\\\Region\\\\Germany", children}})};
  sales.dimensions.columns = {select("Date", {{"\\\\Date\\\\2023"}, {"\\\\Date\\\\2024"}})};
  sales.addSlice("Measures").SetMemberName("\\\\Most");
  sales.addSlice("Product").SetMemberName("\\\\Product\\\\Tools");
  REQUIRE(sales.run() == 0);
  // One condition serves both levels, as the name is sought in the country and the city column:
  // Germany matches by the first and Köln by the second.
  for (const char* region : {"Germany", "Köln"})
    for (const char* year : {"2023", "2024"})
      CHECK(sales.cell({{"Region", region}, {"Date", year}}) ==
            sales.fromTables("max(amount)", "family = 'Tools' AND year = " + std::string(year) + " AND '" +
                                                region + "' IN (country, city.name)"));
}

TEST_CASE("The first field with a text names the member of a slice; without any, all is shown") {
  SalesQuery sales;
  sales.dimensions.rows = {select("Region", {})};
  sales.addSlice("Measures").SetMemberName("\\\\Amount");
  RDFieldDefinition* fields[] = {&sales.report.field("Customers.Name"),
                                 &sales.report.field("Customers.Country")};
  sales.addSlice("Product").SetFields(fields);
  // An empty Name is passed over, so Country decides and gives Toys. When both have texts, Name
  // wins because it comes first in the list. With no texts the slice does not restrict anything,
  // and the condition "1" lets all rows through.
  const struct {
    std::map<std::string, std::string> texts;
    const char* condition;
  } cases[] = {
      {{{"Name", ""}, {"Country", "Toys"}}, "family = 'Toys'"},
      {{{"Name", "Tools"}, {"Country", "Toys"}}, "family = 'Tools'"},
      {{}, "1"},
  };
  for (const auto& [texts, condition] : cases) {
    sales.values.texts = texts;
    REQUIRE(sales.run() == 0);
    CHECK(sales.cell({{"Region", "USA"}}) ==
          sales.fromTables("sum(amount)", "country = 'USA' AND " + std::string(condition)));
  }
}

TEST_CASE("A field may name a member that the cube does not have, and then there are no cells") {
  SalesQuery sales;
  sales.dimensions.rows = {select("Region", {})};
  RDFieldDefinition* family = &sales.report.field("Customers.Name");
  sales.addSlice("Product").SetFields({&family, 1});
  // Toys and Tools are product families. Books is in no dimension used here, and USA belongs to
  // Region, so neither names a product. Tools comes last to show that the query gives cells again
  // after runs without them.
  for (const char* const text : {"Toys", "Books", "USA", "Tools"}) {
    sales.values.texts = {{"Name", text}};
    CHECK(sales.run() == 0);
    CHECK(bool(sales.query.GetCellValues()) == std::string_view(text).starts_with("To"));
  }
  // The same unknown name set on the slice itself, and not taken from a field, makes the run fail.
  sales.slices[0]->SetMemberName("Books", true);
  CHECK(sales.run() == error::sliceDimNotAdded);
}

TEST_CASE("A query answers why it failed, and has no cells then") {
  SalesQuery sales;
  sales.dimensions.rows = {select("Region", {{"\\\\Region\\\\Spain"}})};
  CHECK(sales.run() == error::fieldObjectsFailed);
  CHECK_FALSE(sales.query.GetCellValues());
  sales.dimensions.rows = {select("Customer", {})};
  CHECK(sales.run() == error::dimensionNotFound);
  sales.dimensions.rows = {select("Region", {})};
  // Region is now on both axes, and a dimension can be used only once in a query.
  sales.dimensions.columns = {select("Region", {})};
  CHECK(sales.run() == error::sliceDimNotAdded);
  // The same query object is used throughout, so this also shows that failed runs do not spoil a
  // later one.
  sales.dimensions.columns = {select("Date", {})};
  CHECK(sales.run() == 0);
  CHECK(sales.query.GetCellValues());
}
