// Any text is accepted or refused without harm, and an accepted one names only columns that there are.
#include "report/fields/sql_parser.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using F = DBScalarFunction;
  static const DBTableInfo tables[] = {
      {.alias = "t", .columns = {{"t", "n", FieldType::Number, 8}, {"t", "s", FieldType::String, 60000}}}};
  static const F functions[] = {
      {F::System, 1, "f", FieldType::Unknown, {FieldType::Unknown}},
      {F::String, 2, "g", FieldType::String, {FieldType::Unknown, FieldType::Number}, {"v"}, false, true}};
  const SQLExpressionResult result = parseSQLExpression(std::string(data, data + size), tables, functions);
  for (const std::string& name : result.fieldNames)
    if (name != "t.n" && name != "t.s") abort();
  return 0;
}
