/*
 * Builds the text of a designer file from short lists of commands, has it parsed into a
 * DataEnvironmentRecord and checks what is derived from the tree of commands: the names of fields,
 * the levels of group headers and the text of a command with its children. Parents are given by
 * name, so a list can also hold circles or a parent that does not exist, and the tests expect
 * nothing to come out for those.
 */
#include "designer/database/environment/environment_file.h"

#include "designer/database/environment/command_text.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

struct Command {
  std::string name, parent, grouping;
  int groups = 0;  // how many of its fields, from the first; -1: it is to be grouped, but by none
};

// The uneven blanks around the equals signs and the remark after the Grouping number are part of
// what the parser has to cope with.
DataEnvironmentRecord environmentOf(const std::vector<Command>& commands) {
  std::string file =
      "Begin {3D2A6C10-51B7-4E6F-9A58-07C1E2B4D963} E\nNumRecordsets = " + std::to_string(commands.size()) +
      '\n';
  // Writes the count and then as many properties, numbered from 1. For -1 the loop does not run,
  // so NumGroups = -1 stands there without a single field.
  const auto fields = [&](const char* word, const char* count, int most) {
    file += std::string(count) + " = " + std::to_string(most) + '\n';
    for (int i = 1; i <= most; ++i)
      file += std::string("BeginProperty ") + word + std::to_string(i) + "\nName = \"f" + std::to_string(i) +
              "\"\nEndProperty\n";
  };
  int number = 0;
  for (const Command& one : commands) {
    file += "BeginProperty Recordset" + std::to_string(++number) + "\nCommandName = \"" + one.name +
            "\"\nCommandText = \"from " + one.name + "\"\nParentCommandName=   \"" + one.parent +
            "\"\nGrouping = " + (one.groups ? "-1  'True" : "0   'False") + "\nGroupingName = \"" +
            one.grouping + "\"\n";
    fields("Field", "NumFields", 3);
    fields("Grouping", "NumGroups", one.groups);
    // Only a command with a parent gets a relation. It joins a of the parent to b of the child,
    // which returns as RELATE "a" TO "b" in the text.
    if (!one.parent.empty())
      file +=
          "RelationCount = 1\nBeginProperty Relation1\nParentField = \"a\"\nChildField = "
          "\"b\"\nEndProperty\n";
    file += "EndProperty\n";
  }
  return DataEnvironmentRecord(*DsrReadForm(file + "End"));
}

}  // namespace

TEST_CASE("A field of a command is called as in the report's table") {
  const std::vector<Command> plain = {{"C1"}, {"C2", "C1"}, {"C3", "C2"}},
                             grouped = {{"C1", "", "G", 1}, {"C2", "C1"}},
                             undivided = {{"C1", "", "G", -1}, {"C2", "C1"}},
                             circle = {{"C1", "C2"}, {"C2", "C1"}}, orphan = {{"C2", "C1"}};
  // A table is named after the environment and the root command, and the path below the root goes
  // before the field. A real grouping becomes the root: under G, C2 has C1-C2-F, while with -1
  // groups it stays C2-F.
  const struct {
    const std::vector<Command>& commands;
    const char *member, *table, *field;  // Without a table it has no name.
  } cases[] = {
      {plain, "C1", "E_C1", "F"},       {plain, "C2", "E_C1", "C2-F"},     {plain, "C3", "E_C1", "C2-C3-F"},
      {grouped, "G", "E_C1", "F"},      {grouped, "C1", "E_C1", "C1-F"},   {grouped, "C2", "E_C1", "C1-C2-F"},
      {undivided, "C1", "E_C1", "F"},   {undivided, "C2", "E_C1", "C2-F"}, {plain, "c1", nullptr, nullptr},
      {circle, "C1", nullptr, nullptr}, {orphan, "C2", nullptr, nullptr},
  };
  for (const auto& one : cases) {
    CAPTURE(one.member);
    const auto column = environmentOf(one.commands).ResolveControlField(one.member, "F");
    REQUIRE(column.has_value() == (one.table != nullptr));
    if (column) CHECK(column->table + '.' + column->field == std::string(one.table) + '.' + one.field);
  }
}

TEST_CASE("The groups and commands of a tree take the levels of group headers in the order of the file") {
  // D stands before its parent C in the file, and so it does in the levels of B. A grouping
  // precedes its own command, hence G A E.
  const DataEnvironmentRecord environment =
      environmentOf({{"A", "", "G", 2}, {"B"}, {"D", "C"}, {"C", "B"}, {"E", "A"}, {"X", "Y"}, {"Y", "X"}});
  const struct {
    const char *member, *levels;
  } cases[] = {{"A", "G A E "}, {"G", "G A E "}, {"B", "B D C "}, {"D", "B D C "}, {"X", ""}, {"none", ""}};
  for (const auto& one : cases) {
    CAPTURE(one.member);
    std::string levels;
    // Levels count from 0, and the first one without a member ends the loop.
    for (size_t level = 0; const DeMember found = environment.GetCommandForLevel(one.member, level); ++level)
      levels += (found.isGrouping ? found.command->groupingName : found.command->name) + ' ';
    CHECK(levels == one.levels);
  }
}

TEST_CASE("The text of a command tells the whole tree") {
  // A lone command without groups gives an empty text, not null. Children are appended first and
  // the grouping is computed around the result, so a grouped parent gets a SHAPE within a SHAPE.
  const struct {
    std::vector<Command> commands;
    const char* text;  // of the first one; null when there is none
  } cases[] = {
      {{{"A"}, {"B"}}, ""},
      {{{"A", "", "G", 2}}, R"(SHAPE {from A} AS "A" COMPUTE "A" BY "f1", "f2")"},
      {{{"A"}, {"B", "A"}}, R"(SHAPE {from A} AS "A" APPEND ({from B} AS "B" RELATE "a" TO "b") AS "B")"},
      {{{"A", "", "G", 1}, {"B", "A"}},
       R"(SHAPE (SHAPE {from A} AS "A" APPEND ({from B} AS "B" RELATE "a" TO "b") AS "B") AS "A" )"
       R"(COMPUTE "A" BY "f1")"},
      {{{"A"}, {"B", "A"}, {"C", "B"}},
       R"(SHAPE {from A} AS "A" APPEND ((SHAPE {from B} AS "B" APPEND ({from C} AS "C" RELATE "a" TO "b") )"
       R"(AS "C") AS "B" RELATE "a" TO "b") AS "B")"},
      {{{"A", "B"}, {"B", "A"}}, nullptr},
      {{{"A"}, {"A", "A"}}, nullptr},
  };
  for (const auto& one : cases) {
    const DataEnvironmentRecord environment = environmentOf(one.commands);
    const auto text = DeGetShapeText(environment, environment.GetCommands().front());
    REQUIRE(text.has_value() == (one.text != nullptr));
    if (text) CHECK(*text == one.text);
  }
  CHECK(DeGetSql(DeCommandType::Text, "SELECT 1") == "SELECT 1");
  CHECK(DeGetSql(DeCommandType::Table, "shop.Orders") == "SELECT * FROM shop.Orders");
  // The blank and the quotes force quoting, with each inner quote doubled, whereas shop.Orders
  // above stays bare, dot included.
  CHECK(DeGetSql(DeCommandType::Table, "Order \"lines\"") == "SELECT * FROM \"Order \"\"lines\"\"\"");
}
