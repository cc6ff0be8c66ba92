/*
 * Checks how the text of a cube definition becomes a Definition, and which message a faulty text
 * gives. readDefinition takes the text itself with a path, of which only the last part appears as
 * the title and in messages; loadDefinition takes a path and reads the file. The cases share no
 * state: one reads a whole star, one a text with odd quoting, and one goes through a table of
 * faults.
 */
#include "plugins/olap/common/cube/definition.h"

#include <doctest/doctest.h>

#include "plugins/database/common/cells/failure.h"
#include "support/star.h"

using namespace vr;
using namespace vr::cube;

TEST_CASE("A definition names the tables and columns of a star, and nothing else") {
  const Definition shop = readDefinition(starDefinition("shop.db"), "/srv/shop.cube");
  CHECK(shop.title == "shop.cube");
  CHECK(shop.database.name == "shop.db");
  REQUIRE(shop.cubes.size() == 1);
  const CubeDefinition& sales = shop.cubes[0];
  CHECK(sales.name == "Sales");
  CHECK(sales.measures.size() == 5);
  CHECK(sales.measures[1].operation == Operation::Count);
  // A count may stand without a column; the column is then present in the record but not given.
  CHECK(!sales.measures[1].column.isGiven());
  CHECK(sales.dimensions[0].levels[0].alias.name == "country_de");
  CHECK(sales.dimensions[1].isTime);
  CHECK(sales.dimensions[1].levels[2].order.name == "month_number");
  // A column name carries the number of its line in the definition along with its text.
  CHECK(sales.dimensions[1].levels[2].order.line == 14);
  CHECK(sales.variables == std::vector<std::pair<std::string, std::string>>{{"Latest", "2024 March"}});
}

TEST_CASE("Names in quotes may hold anything; tabs and backslashes of those that people see become blanks") {
  // The text starts with a byte order mark and mixes both kinds of line ends and leading blanks,
  // none of which may disturb the reading. A # inside a word or quotes belongs to the name, while
  // the one after a blank starts a comment.
  const Definition read = readDefinition(
      "\xEF\xBB\xBF"
      "database a#b.db\r\ncube \"My \"\"big\"\" \\cube\" from \"from\"  # ok\r\n"
      " measure N count \"a # b\"\r\n dimension \"A\tB\" from t key k by f\n level level",
      "a.cube");
  CHECK(read.database.name == "a#b.db");
  // Doubled quotes give one quote, and the backslash becomes a blank beside the one already there,
  // hence two blanks before cube.
  CHECK(read.cubes[0].name == "My \"big\"  cube");
  CHECK(read.cubes[0].facts.name == "from");
  CHECK(read.cubes[0].measures[0].column.name == "a # b");
  CHECK(read.cubes[0].dimensions[0].name == "A B");
  // The second "level" is a name, although the same word also begins a line.
  CHECK(read.cubes[0].dimensions[0].levels[0].column.name == "level");
}

TEST_CASE("A fault in a definition names its line") {
  const std::string start = "database d\ncube C from f\nmeasure M sum m\n",
                    dimension = "dimension D from t key k by f\n";
  // A dimension without levels is reported at its own line, even when the next dimension reveals
  // it. Names are compared without regard to case, so m collides with M, and "measures" is taken
  // before anyone declares it.
  const std::pair<std::string, const char*> cases[] = {
      {"", "a.cube, line 0: \"a.cube\" has no database."},
      {"cube C from f", "a.cube, line 1: \"a.cube\" has no database."},
      {"database d\ncube C from f", "a.cube, line 2: \"C\" has no measure."},
      {"# nothing\n\ncubes C from f", "a.cube, line 3: \"cubes\" cannot stand here."},
      {"database", "a.cube, line 1: The line ends too early."},
      {"database d e", "a.cube, line 1: \"e\" cannot stand here."},
      {"database \"d", "a.cube, line 1: A quote is not closed."},
      {"measure M sum m", "a.cube, line 1: Nothing before this line can have a \"measure\"."},
      {start + "level l", "a.cube, line 4: Nothing before this line can have a \"level\"."},
      {start + "measure m max x", "a.cube, line 4: The name \"m\" is given twice."},
      {start + "measure N median m", "a.cube, line 4: \"median\" cannot stand here."},
      {start + "measure N sum", "a.cube, line 4: The line ends too early."},
      {start + dimension, "a.cube, line 4: \"D\" has no level."},
      {start + dimension + "dimension E from t key k by f", "a.cube, line 4: \"D\" has no level."},
      {start + dimension + "level l order", "a.cube, line 5: The line ends too early."},
      {start + "dimension measures from t key k by f",
       "a.cube, line 4: The name \"measures\" is given twice."},
  };
  for (const auto& [text, message] : cases) {
    CAPTURE(text);
    CHECK_THROWS_WITH_AS(readDefinition(text, "/srv/a.cube"), message, cells::Failure);
  }
  CHECK_THROWS_WITH(loadDefinition("/srv/none.cube"), "There is no definition of cubes \"/srv/none.cube\".");
}
