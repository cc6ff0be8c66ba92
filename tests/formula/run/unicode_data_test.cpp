// The table of all characters as records: formulas give what awk gives for the same file.
#include <doctest/doctest.h>

#include <sstream>

#include "support/folder.h"
#include "support/formula_host.h"

using namespace vr;

TEST_CASE("A selection, a running count and a joined text agree with awk") {
  const std::string path = "/usr/share/unicode/UnicodeData.txt";
  // In awk "&&" binds tighter than "||", so a combining class from 220 to 229 is enough by itself.
  // Fields count from 1 there, so $14 is columns[13] below.
  const std::string expected = outputOf({"awk", "-F;", R"(
      ($3 == "Lu" || $3 == "Lt") && $2 ~ /^(LATIN|GREEK) .* WITH / || $4 >= 220 && $4 < 230 {
        print ++count ": U+" $1 " " substr($2, 1, 30) ($14 == "" ? "" : " -> " tolower($14))
      })",
                                         path});

  TestHost host;
  TestField &code = host.addField("code", FieldType::String),
            &name = host.addField("name", FieldType::String),
            &category = host.addField("category", FieldType::String),
            &combining = host.addField("combining", FieldType::Number),
            &lower = host.addField("lower", FieldType::String);
  // The end of "to_" is left out, which matches "< 230" in awk.
  TestFormula& selection = host.addFormula(
      "{category} in ['Lu', 'Lt'] and {name} like ['LATIN * WITH *', 'GREEK * WITH *'] "
      "or {combining} in 220 to_ 230",
      FLSyntax::Vantrel, FLFormulaKind::RecordSelection);
  // The count rises when the line formula is evaluated, which happens for selected records only.
  // Evaluating it for others would put the numbers out of step with awk.
  host.addNamedFormula("@count", "WhileReadingRecords; numberVar seen; seen := seen + 1");
  TestFormula& line = host.addFormula(
      "formula = ToText({@count}, 0, \"\") & \": U+\" & {code} & \" \" & Left({name}, 30)\n"
      "If Not IsNull({lower}) Then formula = formula & \" -> \" & LCase({lower})",
      FLSyntax::Basic);
  REQUIRE(!selection.Compile());
  REQUIRE(!line.Compile());

  std::string printed;
  std::istringstream file(readFile(path));
  for (std::string record; std::getline(file, record);) {
    std::vector<std::string> columns;
    std::istringstream cells(record);
    // An empty last cell isn't delivered by getline. That does no harm, since the columns read
    // here all have a semicolon behind them.
    for (std::string cell; std::getline(cells, cell, ';');) columns.push_back(cell);
    code.set(FLRunValue::String(columns.at(0)));
    name.set(FLRunValue::String(columns.at(1)));
    category.set(FLRunValue::String(columns.at(2)));
    combining.set(FLRunValue::Number(FLValueScale(std::stoi(columns.at(3)))));
    // An empty cell becomes null, so IsNull holds and no arrow is printed.
    lower.set(columns.at(13).empty() ? FLRunValue() : FLRunValue::String(columns[13]));

    bool selected = false;
    REQUIRE(!host.GetEvaluatorHolder().EvaluateCondition(selection, true, selected));
    if (!selected) continue;
    REQUIRE(!line.evaluate());
    printed.append(line.GetResult().text()) += '\n';
  }
  // Two short or empty outputs could agree by accident, so the expected one must have a real size.
  CHECK(expected.size() > 10000);
  CHECK(printed == expected);
}
