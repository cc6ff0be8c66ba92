/*
 * Resolves the same call in two ways, by compiling it as a formula and by reading it as a field
 * expression, and expects the same field or the same error from both. The host puts the request
 * into the field's name, so a comparison of strings covers operation, fields, group and number.
 * Further tests cover texts that are only valid or only tried as expressions, refusals by the
 * host, and the use counts of fields.
 */
#include "report_host.h"

using namespace vr;

namespace {

// The one field that the formula uses, or its error.
std::string inFormula(ReportHost& host, const char* text) {
  TestFormula& formula = host.addFormula(text);
  if (auto e = formula.Compile()) return outcome(e);
  // A percentage rests on two other summaries, but the formula lists just the outer field, so one
  // entry is right there too.
  REQUIRE(formula.GetCompiled().fields.size() == 1);
  return ReportHost::nameOf(*formula.GetCompiled().fields[0]);
}

std::string inExpression(ReportHost& host, const char* text) {
  FLFieldRef field;
  if (auto e = FLFormulaHolder(host).ResolveFieldExpression(text, field)) return outcome(e);
  // The name is read while the reference still holds the field.
  return ReportHost::nameOf(*field.get());
}

struct Case {
  const char *text, *result;
};

}  // namespace

TEST_CASE("A call names the same field of the report in a formula and in a field expression") {
  // PercentOfSum({n}, {region}) shows the nesting: summary 0 of n is made in region and in the
  // report, and summary 19 then takes the first with the second, again in region. Error places
  // count bytes: in "Sum({n}, {?p})" the second argument starts at 9.
  const Case cases[] = {
      {"{n}", "n"},
      {"Sum({n})", "summary 0 of n in report"},
      {"StdDev({c}, {region})", "summary 3 of c in region"},
      {"Count({s}, {d}, 'monthly')", "summary 6 of s in d/4"},
      {"Mode({s})", "summary 17 of s in report"},
      {"WeightedAverage({n}, {c}, {region})", "summary 12 of n, c in region"},
      {"PthPercentile(100, {n})", "summary 14 #100 of n in report"},
      {"NthMostFrequent(3, {s}, {d}, 'monthly')", "summary 18 #3 of s in d/4"},
      {"GroupName({region})", "name of region"},
      {"GroupName({d}, 'monthly')", "name of d/4"},
      {"PageNumber", "special 7"},
      {"RecordNumber", "special 6"},
      {"PageNofM", "special 17"},

      {"PercentOfSum({n}, {region})",
       "summary 19 of summary 0 of n in region, summary 0 of n in report in region"},
      {"PercentOfCount({s}, {d}, 'monthly')",
       "summary 19 of summary 6 of s in d/4, summary 6 of s in report in d/4"},
      {"PercentOfMaximum({n}, {d}, 'monthly', {region})",
       "summary 19 of summary 4 of n in d/4, summary 4 of n in region in d/4"},
      {"PercentOfSum({n}, {d}, 'monthly', {d}, 'monthly')",
       "summary 19 of summary 0 of n in d/4, summary 0 of n in d/4 in d/4"},
      {"PercentOfSum({n}, {region}, {d}, 'monthly')", "29214 at 0, 50111"},  // the total lies further in
      {"PercentOfSum({n}, {region}, 1)", "29214 at 28, 29208"},

      {"Sum({?p})", "29214 at 4, 29207"},
      {"Sum({n}, {?p})", "29214 at 9, 29209"},
      {"Sum({n}, 'region')", "29214 at 9, 29208"},
      {"Sum({n}, {s})", "29214 at 9, 29213"},
      {"Sum({n}, {region}, 'monthly')", "29214 at 19, 29210"},
      {"Sum({n}, {d}, 4)", "29214 at 14, 29211"},
      {"Sum({n}, {d}, 'never')", "29214 at 14, 29212"},
      {"NthLargest({n}, {n})", "29185 at 11"},
      {"GroupName({s})", "29243 at 10, 29213"},
  };
  for (const auto& [text, result] : cases) {
    CAPTURE(std::string(text));
    // Both checks share a host, so the expression is resolved after the formula has already made
    // the field. It must find that one or fail in the same way.
    ReportHost host;
    CHECK(inFormula(host, text) == result);
    CHECK(inExpression(host, text) == result);
  }
}

TEST_CASE("A field expression is nothing but a field, of whatever type") {
  // A call that yields a plain value, such as Abs(1), is refused, and so is a bare string. The
  // place skips leading blanks: " 'n'" fails at 1. An empty text is an error at 0.
  const Case cases[] = {
      {"{memo}", "memo"},
      {"Sum({memo})", "29214 at 4, 29207"},
      {"Sum(1, 2)", "29214 at 4, 29208"},
      {"Sum", "29214 at 0, 29217"},
      {"PageNumber(1)", "29215 at 0, 29216"},
      {"Abs(1)", "29238 at 0"},
      {" 'n'", "29208 at 1"},
      {"", "29208 at 0"},
  };
  for (const auto& [text, result] : cases) {
    CAPTURE(std::string(text));
    ReportHost host;
    CHECK(inExpression(host, text) == result);
  }
}

TEST_CASE("Why the report cannot make a field is the cause of the error") {
  ReportHost host;
  // The code of this refusal is the 14596 that ends each chain below. The outer codes tell which
  // kind of field was wanted and where: "1 + " puts Sum at 4.
  host.refusal = error::notSupported;
  CHECK(inFormula(host, "1 + Sum({n})") == "29214 at 4, 29214, 14596");
  CHECK(inFormula(host, "GroupName({region})") == "29243 at 0, 29243, 14596");
  CHECK(inFormula(host, "PrintDate") == "29215 at 0, 14596");
}

TEST_CASE("Compiling leaves no use of a field behind") {
  ReportHost host;
  // The first text names the same percentage twice, the second joins a currency summary and a
  // string. What they return does not matter here; both formulas stay in the host, and still no
  // field may count a use.
  inFormula(host, "PercentOfSum({n}, {region}) + PercentOfSum({n}, {region})");
  inFormula(host, "Sum({c}) + 'a'");
  for (const auto& field : host.fields) CHECK(field->uses == 0);
}
