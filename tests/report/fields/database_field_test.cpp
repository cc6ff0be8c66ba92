/*
 * Checks database-field definitions against a report's test database: how uses and holds reach the
 * column, what happens when the column vanishes, where a heading comes from, and how the records
 * of columns, dimensions and generations are written and read. The cube tests share a fixture in
 * which Cube.Year is the dimension and its Gen 2 field a generation that draws on it. Selections
 * are set on the dimension first, and the generation then derives its own from them.
 */
#include "field_tools.h"

using namespace vr;
using namespace vr::fieldTest;

namespace {

using Members = std::vector<OlapMember>;

struct Cube : TestReport {
  Cube() { database().addCube("Year", 255); }
  RDOLAPDatabaseFieldDefinition& year() {
    return dynamic_cast<RDOLAPDatabaseFieldDefinition&>(field("Cube.Year"));
  }
  RDOLAPCrossTabFieldDefinition& quarter() {
    return dynamic_cast<RDOLAPCrossTabFieldDefinition&>(field("Cube.Year, Gen 2"));
  }
};

struct Selection : OlapSelection {
  void Select(std::string_view of, Members a, Members b) override {
    dimension = of;
    first = a;
    second = b;
  }
  Members TakeSelection(std::string_view) override { return first; }
  std::string dimension;
  Members first, second;
};

}  // namespace

TEST_CASE("A column is registered while its field is used or held") {
  TestReport report;
  auto& amount = static_cast<RDDatabaseFieldDefinition&>(report.field("Orders.Amount"));
  // The steps run on one field and build on each other. The column counts the field once, however
  // often the field itself is used: after two AddUse calls its count is still 1. In the fifth step
  // the last use goes while a hold remains, so the column keeps its handle.
  const struct {
    void (RDFieldDefinition::*step)();
    uint32_t uses, holds;
  } steps[] = {
      {&RDFieldDefinition::AddUse, 1, 0},     {&RDFieldDefinition::AddUse, 1, 0},
      {&RDFieldDefinition::ReleaseUse, 1, 0}, {&RDFieldDefinition::AddHold, 1, 1},
      {&RDFieldDefinition::ReleaseUse, 0, 1}, {&RDFieldDefinition::ReleaseHold, 0, 0},
      {&RDFieldDefinition::AddHold, 0, 1},    {&RDFieldDefinition::ReleaseHold, 0, 0},
  };
  for (const auto& [step, uses, holds] : steps) {
    (amount.*step)();
    const DBFieldChain::Counts column = report.database().counts("Orders.Amount");
    CHECK(column.uses == uses);
    CHECK(column.holds == holds);
    CHECK((amount.GetFieldHandle() != kNoFieldHandle) == (uses + holds > 0));
  }
}

TEST_CASE("A column that has gone meanwhile is reported at the next use, and is never released") {
  TestReport report;
  auto& amount = static_cast<RDDatabaseFieldDefinition&>(report.field("Orders.Amount"));
  // The reference is a temporary that ends with this statement, so the column disappears while
  // nobody uses the field, and nothing is reported until the next use.
  use(amount);
  report.database().removeColumn("Orders.Amount");
  report.database().verifyUnnoticed();
  FieldReference used = use(amount);
  CHECK(report.errors.size() == 1);
  CHECK(amount.GetFieldHandle() == kNoFieldHandle);
  CHECK(amount.UpdateValueType() == error::databaseFieldNotUpdated);
  report.database().add("Orders", "Amount", FieldType::Currency, {});
  const FieldReference held(nullptr, &amount, CountedAs::Hold);
  // The field counted this use, but the missing column never received it. Now that the column
  // exists again, dropping the use must not take anything from the column's count.
  used.Set(nullptr);
  CHECK(report.database().counts("Orders.Amount").uses == 0);
}

TEST_CASE("The heading of a column is the database's description, also while nobody uses it") {
  TestReport report;
  RDFieldDefinition& amount = report.field("Orders.Amount");
  use(amount);
  auto describe = [&](std::string text) {
    report.database().column("Orders.Amount").description = std::move(text);
    report.database().verifyUnnoticed();
  };
  for (const auto& [length, heading] : {std::pair(40, std::string(40, 'x')), {41, std::string("Amount")}}) {
    describe(std::string(size_t(length), 'x'));  // The longer one explains the column.
    CHECK(amount.GetColumnHeading() == heading);
  }
  describe("Net amount");
  // A heading equal to the current description is not kept as the field's own, so the next
  // description replaces it. Amount differs from the description at the time it is set, and
  // therefore stays.
  amount.SetColumnHeading("Net amount");
  describe("Amount due");
  CHECK(amount.GetColumnHeading() == "Amount due");
  amount.SetColumnHeading("Amount");
  CHECK(amount.GetColumnHeading() == "Amount");
}

TEST_CASE("Records of database fields") {
  Cube report;
  auto column = [](const std::string& table, const std::string& name, FieldType type, int length) {
    // The key ends in a zero byte that its length word counts: Orders.Amount has 13 characters and
    // is stored with 14.
    const std::string key = table + "." + name + '\0';
    Values values = {record(114, 2, {head(name, type, length)}), word(0x1008), word(int(key.size()))};
    for (const char c : key) values.push_back(byte(c));
    return record(115, 4, values);
  };
  CHECK(isSavedAs(report, report.field("Orders.Amount"), column("Orders", "Amount", FieldType::Currency, 8)));

  std::unique_ptr<RDFieldDefinition> read;
  auto load = [&](const Value& value) {
    return report.read(recordBytes(report, value), [&](QMTSLVStream& stream) {
      return RDDatabaseFieldDefinition::CreateFromTSLV(stream, report.fields(), nullptr, read);
    });
  };
  const Value year = column("Cube", "Year", FieldType::String, 255);
  // Two names, but one code and three levels.
  const Value dimension = record(
      116, 4, {year, word(2), text("a"), text("b"), word(1), word(5), word(3), word(1), word(2), word(3)});
  REQUIRE_FALSE(load(dimension));
  CHECK(read->GetFormulaName() == "Cube.Year");
  // The lists are matched by position, and the names decide how many members there are. Member b
  // has no code and gets 0; the third level has no name and is dropped.
  CHECK(dynamic_cast<RDOLAPDatabaseFieldDefinition&>(*read).GetMembers() ==
        Members{{"a", 5, 1}, {"b", 0, 2}});
  REQUIRE_FALSE(load(record(117, 4, {dimension, word(2)})));
  CHECK(dynamic_cast<RDOLAPCrossTabFieldDefinition&>(*read).GetGeneration() == 2);

  CHECK(load(record(117, 4, {dimension, word(2), reference("", FieldKind::Database, 0)})) ==
        error::unsupportedVersion);
  CHECK(load(record(115, 4, {}, 0x701)) == error::unsupportedVersion);
  CHECK(load(record(118, 4, {})) == error::notSupported);
}

TEST_CASE("A generation keeps its dimension when the report is saved") {
  Cube report;
  const FieldReference used = use(report.quarter());
  CHECK(report.quarter().GetDimensionField() == &report.year());
  const std::string bytes = written(report, [&](QMTSLVStream& to) { return report.fields().SaveTSLV(to); });
  RDFieldManager other(&report.definition());
  REQUIRE_FALSE(report.read(bytes, [&](QMTSLVStream& from) { return other.ReadTSLV(from); }));
  CHECK(other.FindDatabaseFieldByAnyName("Cube.Year")->GetUseCount() == 1);
}

TEST_CASE("What a dimension's member means for its second generation") {
  Cube report;
  const OlapMember ancestor{"Ancestor of \"m\"", 2051, 2};
  // Generation 2 keeps a member of level 2 that has code 0 or 5. A member above the generation
  // either keeps its name and gets another code, 2049 from level 1 and 2050 from level 0, or
  // yields nothing; an empty result still counts as success.
  const std::pair<OlapMember, Members> cases[] = {
      {{"m", 0, 2}, {{"m", 0, 2}}},    {{"m", 5, 2}, {{"m", 5, 2}}},
      {{"m", 4, 2}, {ancestor}},  // only its children are selected
      {{"m", 6, 2}, {ancestor}},       {{"m", 0, 3}, {ancestor}},
      {{"m", 4, 1}, {{"m", 2049, 1}}}, {{"m", 5, 0}, {}},  // its children lie above the generation
      {{"m", 7, 0}, {{"m", 2050, 0}}}, {{"m", 0, 1}, {}},
  };
  for (const auto& c : cases) {
    CAPTURE(c.first.code);
    CAPTURE(c.first.level);
    report.year().SetMemberLists({c.first});
    REQUIRE(report.quarter().AdaptSelectionToGeneration());
    CHECK(report.quarter().GetMembers() == c.second);
  }
}

TEST_CASE("Selections are handed over in two lists, under the name of the dimension") {
  Cube report;
  CHECK(report.year().SelectDefaultMember());
  CHECK_FALSE(report.year().SelectDefaultMember());
  CHECK(report.year().GetMembers() == Members{{"Year", 0, 1}});

  const OlapMember member{"a", 0, 2}, marked{"b", 1028, 2}, relation{"c", 2051, 2};
  report.year().SetMemberLists({relation, marked, member});
  Selection grid;
  report.year().HandOverSelection(grid);
  CHECK(grid.first == Members{member});
  CHECK(grid.second == Members{relation, marked});

  report.quarter().HandOverAdaptedSelection(grid);
  CHECK(grid.dimension == "Year");
  CHECK(grid.second == Members{relation});
  // The generation has handed over last, so this reads the first list it left in grid. The
  // relation went into the second list and is therefore lost to the dimension.
  report.year().LoadBackSelection(grid);
  CHECK(report.year().GetMembers() == Members{marked, member});
}
