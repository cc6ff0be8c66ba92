// What a database knows of the members of its cubes.
#include "olap/outline/olap_database.h"

#include "database/access/registry/log_on.h"
#include "support/linked_tables.h"
#include "support/star.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Gives each test a cube of its own, linked as the table Sales, with handles for the two
// dimensions that the tests ask about.
struct StarTables : LinkedTables {
  StarTables() {
    addServerTable("Sales", sqliteLogOn(star.definition), "shop.Sales", "XQOESBSE.DLL");
    date = field("Sales.Date");
    region = field("Sales.Region");
  }
  // As a member it is built before the constructor's body runs, which needs its definition for the
  // log-on.
  const Star star;
  DBFieldHandle date, region;
};

// Writes each member as its name, a colon and its code, so one comparison covers names, codes and
// order.
std::string namesOf(const OLAPDatabase::Members& members) {
  std::string text;
  for (const OlapMember& member : members) text += member.name + ':' + std::to_string(member.code) + ' ';
  return text;
}

}  // namespace

TEST_CASE("A selection grows by each member, and is told as it was made") {
  StarTables tables;
  DBOpenedDatabase& database = tables.database;
  CHECK(OLAPDatabase::AddMembers(database, tables.date, {{"2023"}, {"Gen2,Date", olapCode::Generation}}) ==
        0);
  CHECK(OLAPDatabase::AddMembers(database, tables.date, {{"2024", olapCode::Children}}) == 0);
  OLAPDatabase::Members selected, named;
  CHECK(OLAPDatabase::ListSelectedMembers(database, tables.date, selected) == 0);
  CHECK(OLAPDatabase::ListNamedMembers(database, tables.date, named) == 0);
  // The two calls of AddMembers add up. Single members and whole generations are told in separate
  // lists; 0 is the code of a member given without one, 4 stands for its children.
  CHECK(namesOf(selected) == "2023:0 2024:4 ");
  CHECK(namesOf(named) == "Gen2,Date:1026 ");

  CHECK(OLAPDatabase::ClearSelection(database, tables.date) == 0);
  // Emptied here so that the next check does not depend on whether the call replaces the list or
  // adds to it.
  selected.clear();
  CHECK(OLAPDatabase::ListSelectedMembers(database, tables.date, selected) == 0);
  CHECK(selected.empty());
  // The cube has no year 1999, and selecting an unknown member fails.
  CHECK(OLAPDatabase::AddMembers(database, tables.date, {{"1999"}}) != 0);
}

TEST_CASE("Known members have descriptions, children and ancestors") {
  StarTables tables;
  DBOpenedDatabase& database = tables.database;
  // Makes the countries and cities known; the calls below ask about them.
  must(OLAPDatabase::AddMembers(database, tables.region, {{"Region", olapCode::Descendants}}));
  // A member is found by name or by alias, whatever the case of its letters, and the text begins
  // with the name as it was asked for. Köln has no alias and so no brackets. An unknown name is no
  // error here: the call succeeds with empty text.
  const struct {
    const char *member, *description;
  } cases[] = {
      {"Germany", "Germany(Deutschland), Region, Generation 2, Level 1, (+)"},
      {"deutschland", "deutschland(Deutschland), Region, Generation 2, Level 1, (+)"},
      {"Köln", "Köln, Region, Generation 3, Level 0, (+)"},
      {"Atlantic", ""},
  };
  for (const auto& [member, description] : cases) {
    std::string text;
    CHECK(OLAPDatabase::DescribeMember(database, tables.region, member, text) == 0);
    CHECK(text == description);
  }
  std::vector<OlapChild> children;
  // The parent is given by its alias. The cities have none, so they keep their names although
  // aliases are asked for.
  CHECK(OLAPDatabase::GetChildren(database, tables.region, "Deutschland", true, children) == 0);
  CHECK(children == std::vector<OlapChild>{{"Halle (Saale)", false}, {"Köln", false}});
  std::optional<std::string> ancestor;
  // Generation 2 above Köln is its country, given here by its alias; generation 1 below is the top
  // of the dimension.
  CHECK(OLAPDatabase::FindAncestor(database, tables.region, "Köln", 2, /*useAliases=*/true, ancestor) == 0);
  CHECK(ancestor == "Deutschland");
  CHECK(tables.definition.GetOlapAncestor(tables.region, "Köln", 1) == "Region");
}

TEST_CASE("Members stand in the cube's order, whichever was selected first") {
  for (const bool all : {false, true}) {
    StarTables tables;
    must(OLAPDatabase::AddMembers(tables.database, tables.date, {{"2024"}}));
    // 2023 becomes known after 2024 in both rounds, once with the whole dimension and once by
    // itself, and must still come first.
    must(all ? OLAPDatabase::LearnDimension(tables.database, tables.date)
             : OLAPDatabase::AddMembers(tables.database, tables.date, {{"2023"}}));
    std::vector<OlapChild> years;
    must(OLAPDatabase::GetChildren(tables.database, tables.date, "Date", /*useAliases=*/false, years));
    // Ends the test on an empty list, before the first element is read.
    REQUIRE(!years.empty());
    CHECK(years[0].name == "2023");
  }
}

TEST_CASE("An ancestor is sought in the cube of its field") {
  StarTables tables;
  // A second table on the same cube, so both have a Region with a member Köln.
  tables.addServerTable("Other", sqliteLogOn(tables.star.definition), "shop.Sales", "XQOESBSE.DLL");
  const DBFieldHandle region = tables.field("Other.Region");
  for (DBFieldHandle handle : {tables.region, region})
    must(OLAPDatabase::AddMembers(tables.database, handle, {{"Köln"}}));
  // Spoils the generations in Sales alone. With 7 for each member there, the right answer for
  // generation 2 has to come from Other.
  for (DBFieldRecord& field : tables.table("Sales").fields)
    for (MemberDescription& member : field.subFields) member.generation = 7;
  std::optional<std::string> ancestor;
  CHECK(OLAPDatabase::FindAncestor(tables.database, region, "Köln", 2, /*useAliases=*/false, ancestor) == 0);
  CHECK(ancestor == "Germany");
}

TEST_CASE("After another log-on, members are known as they are then") {
  StarTables tables;
  // Selects Köln anew each time before asking, so that a changed cube has a chance to be noticed.
  const auto ancestorOfKoeln = [&] {
    must(OLAPDatabase::AddMembers(tables.database, tables.region, {{"Köln"}}));
    std::optional<std::string> ancestor;
    must(OLAPDatabase::FindAncestor(tables.database, tables.region, "Köln", 2, /*useAliases=*/false,
                                    ancestor));
    return ancestor;
  };
  CHECK(ancestorOfKoeln() == "Germany");
  const_cast<SqliteDatabase&>(tables.star.database)
      .execute("UPDATE city SET country = 'Peru' WHERE name = 'Köln'");
  // The change in the city table stays unseen as long as the log-on lasts.
  CHECK(ancestorOfKoeln() == "Germany");
  DBTableRecord& sales = tables.table("Sales");
  // The table gives up its session before the server is logged off, so the next call has to start
  // with a new one.
  sales.session = kNoSession;
  CHECK(DBLogOffServerByName(sales.driverName, *sales.logOn) == 0);
  CHECK(ancestorOfKoeln() == "Peru");

  uint16_t generation = 0;
  // Reading the members again keeps Köln known, still at generation 3 below its new country.
  CHECK(OLAPDatabase::ReadMembers(tables.database) == 0);
  CHECK(OLAPDatabase::GetMemberGeneration(tables.database, tables.region, "Köln", generation) == 0);
  CHECK(generation == 3);
}

TEST_CASE("Pairs that form a circle have no ancestor") {
  StarTables tables;
  // Each of the two stands above the other, so a walk upwards would never come to a top by itself.
  tables.table("Sales").fields[0].values = {{"a", "b"}, {"b", "a"}};
  // Filled beforehand, to show that the call clears the result when it finds nothing.
  std::optional<std::string> ancestor = "stale";
  CHECK(OLAPDatabase::FindAncestor(tables.database, tables.region, "a", 1, /*useAliases=*/false, ancestor) ==
        0);
  CHECK(ancestor == std::nullopt);
}

TEST_CASE("Alias tables and the best members are kept with the fields") {
  StarTables tables;
  DBOpenedDatabase& database = tables.database;
  OLAPDatabase::TopN counts;
  must(OLAPDatabase::SetOptions(database, tables.region, {.top = 5, .bottom = 2}));
  // A count that is left out keeps its earlier value: 5 and 2 followed by a top of 3 gives 3 and
  // 2. Going back to none takes ResetOptions.
  must(OLAPDatabase::SetOptions(database, tables.region, {.top = 3}));
  CHECK(OLAPDatabase::GetOptions(database, tables.region, counts) == 0);
  CHECK(counts == OLAPDatabase::TopN{3, 2, 0});
  must(OLAPDatabase::ResetOptions(database, tables.region));
  CHECK(OLAPDatabase::GetOptions(database, tables.region, counts) == 0);
  CHECK(counts == OLAPDatabase::TopN());

  std::string table = "stale";
  CHECK(OLAPDatabase::SetAliasTableOfTable(database, "sales", "Default"));
  // The table is found whatever the case of its name, but the name must match as a whole: "Sale"
  // finds nothing and empties the text.
  CHECK(OLAPDatabase::GetAliasTableOfTable(database, "SALES", table));
  CHECK(table == "Default");
  CHECK_FALSE(OLAPDatabase::GetAliasTableOfTable(database, "Sale", table));
  CHECK(table.empty());

  // The values have no aliases.
  for (DBFieldRecord& field : tables.table("Sales").fields)
    field.firstExtraText = field.type == FieldType::String ? "Long" : "";
  // The empty text of a field that is not a string must not hide the alias table of the others.
  CHECK(OLAPDatabase::GetAliasTableOfTable(database, "Sales", table));
  CHECK(table == "Long");
}
