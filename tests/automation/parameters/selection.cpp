// What a client answers for a parameter selects the records that the database itself would select.
#include "automation/database/client_shop.h"
#include "automation/parameters/parameter_fields.h"
#include "dates.h"

using namespace vr;

namespace {

// The rows sit close to the compared values: seen differs by one second between rows 1 and 2,
// amount has a fraction and a negative, and row 4 has NULL dates, which a comparison in SQL
// doesn't select.
constexpr char kRows[] =
    "CREATE TABLE t(id integer PRIMARY KEY, amount numeric(8, 2), name varchar(20), born date, seen "
    "timestamp, "
    "paid boolean);"
    "INSERT INTO t VALUES (1, 0.35, 'Zoë', '2001-02-28', '2001-02-28 10:00:00', 0),"
    "(2, 1, 'Ana', '2001-03-01', '2001-02-28 10:00:01', 1), (3, 2.5, 'Bo', '1999-12-31', '2002-01-01 "
    "00:00:00', 1),"
    "(4, 10, 'Cy', NULL, NULL, 0), (5, -3, 'Di', '2004-02-29', '2001-03-01 23:59:59', 1);";

struct Given {
  const char* call;
  std::vector<Variant> arguments;
};
// The formula and the SQL condition must pick the same ids once the calls in given have answered
// {?P}. More than one call makes check() allow multiple values.
struct Selection {
  VRFieldValueType type;
  VRDiscreteOrRangeKind kind;
  std::vector<Given> given;
  const char *formula, *where;
};
// An equals sign matches one of several values, or a value inside a range. The range from 0.35 to
// 2.5 with just its lower bound included takes rows 1 and 2 and leaves out row 3, whose amount is
// 2.5. 36001 seconds are 10:00:01, so that row finds 2, 3 and 5. SQLite keeps the timestamp as
// text, whose time starts at character 12. The last row answers with null, which makes IsNull true
// for all records, hence the condition 1.
const Selection kSelections[] = {
    {vrNumberField, vrDiscreteValue, {{"SetCurrentValue", {0.35}}}, "{t.amount} = {?P}", "amount = 0.35"},
    {vrCurrencyField, vrDiscreteValue, {{"SetCurrentValue", {1}}}, "{t.amount} > {?P}", "amount > 1"},
    {vrStringField, vrDiscreteValue, {{"SetCurrentValue", {"Zoë"}}}, "{t.name} = {?P}", "name = 'Zoë'"},
    {vrBooleanField, vrDiscreteValue, {{"SetCurrentValue", {true}}}, "({t.amount} > 2) = {?P}", "amount > 2"},
    {vrDateField,
     vrDiscreteValue,
     {{"SetCurrentValue", {day(2004, 2, 29)}}},
     "{t.born} = {?P}",
     "born = '2004-02-29'"},
    {vrDateTimeField,
     vrDiscreteValue,
     {{"SetCurrentValue", {moment(2001, 2, 28, 36001)}}},
     "{t.seen} >= {?P}",
     "seen >= '2001-02-28 10:00:01'"},
    {vrTimeField,
     vrDiscreteValue,
     {{"SetCurrentValue", {TimeToVariant(36000)}}},
     "Time ({t.seen}) > {?P}",
     "substr(seen, 12) > '10:00:00'"},
    {vrNumberField,
     vrDiscreteValue,
     {{"AddCurrentValue", {1}}, {"AddCurrentValue", {2.5}}},
     "{t.amount} = {?P}",
     "amount IN (1, 2.5)"},
    {vrStringField,
     vrDiscreteValue,
     {{"AddCurrentValue", {"Ana"}}, {"AddCurrentValue", {"Bo"}}},
     "{t.name} = {?P}",
     "name IN ('Ana', 'Bo')"},
    {vrNumberField,
     vrRangeValue,
     {{"AddCurrentRange", {0.35, 2.5, int32_t(vrRangeIncludeLowerBound)}}},
     "{t.amount} = {?P}",
     "amount >= 0.35 AND amount < 2.5"},
    {vrNumberField,
     vrRangeValue,
     {{"AddCurrentRange", {1, 1, int32_t(vrRangeNoUpperBound | vrRangeIncludeLowerBound)}}},
     "{t.amount} = {?P}",
     "amount >= 1"},
    {vrDateField,
     vrRangeValue,
     {{"AddCurrentRange", {day(2001, 2, 28), day(2001, 3, 1), 3}}},
     "{t.born} = {?P}",
     "born BETWEEN '2001-02-28' AND '2001-03-01'"},
    {vrNumberField,
     vrDiscreteAndRangeValue,
     {{"AddCurrentValue", {-3}}, {"AddCurrentRange", {2, 10, 3}}},
     "{t.amount} = {?P}",
     "amount = -3 OR amount BETWEEN 2 AND 10"},
    {vrNumberField,
     vrDiscreteValue,
     {{"SetCurrentValue", {Variant()}}},
     "IsNull ({?P}) or {t.amount} = {?P}",
     "1"},
};

// Builds table, parameter, answers and formula in the given report, then compares the ids it
// selects with those of the database. The report must not have a parameter P yet.
void check(const Selection& selection, RDReportDocument& report, const SampleDatabase& database) {
  const ClientTables tables(report);
  REQUIRE(tables.add("t", database) == S_OK);
  const Kept<CMParameterFieldDefinitions> list = makeKept<CMParameterFieldDefinitions>(report);
  const NamedClient parameter(NamedClient(*list)("Add", {"P", int32_t(selection.type)}));
  // Kind and multiple values are set before the answers, because a change of kind can drop values
  // that are already there.
  CHECK(parameter.put("DiscreteOrRangeKind", int32_t(selection.kind)) == S_OK);
  CHECK(parameter.put("EnableMultipleValues", selection.given.size() > 1) == S_OK);
  for (auto& [call, arguments] : selection.given) {
    // Rows give either one argument or three; with another number this would read past the end of
    // the vector.
    const HRESULT status = arguments.size() == 1
                               ? parameter.call(call, {arguments[0]})
                               : parameter.call(call, {arguments[0], arguments[1], arguments[2]});
    CHECK(status == S_OK);
  }
  RDReportDefinition& definition = *report.GetReportDefinition();
  // The formula names both t and P, so it is set after the two have been added.
  must(definition.SetSelectionFormula(*definition.GetRecordSelectionFormula(), selection.formula,
                                      FLSyntax::Vantrel));
  // An answer of null counts as an answer as well: the last selection gives one and must not be
  // asked again.
  CHECK(!parameter("NeedsCurrentValue").boolVal);
  CHECK(tables.rows({"t.id"}) == database.query(std::string("SELECT id FROM t WHERE ") + selection.where));
}

}  // namespace

TEST_CASE("Parameters select what SQL selects") {
  const SampleDatabase database(BackEnd::Sqlite, kRows);
  for (auto& selection : kSelections) {
    CAPTURE(selection.formula);
    CAPTURE(selection.where);
    // A new report for each selection, because check() adds a parameter named P; the database is
    // shared, since the selections just query it.
    const TestReport report;
    check(selection, report.document(), database);
  }
}

TEST_CASE("A subreport that runs by itself takes its own parameter's value") {
  const SampleDatabase database(BackEnd::Sqlite, kRows);
  const TestReport report;
  RDReportDefinition& subreport = addSubreport(report.document());
  must(subreport.FinishLoading());
  // The subreport's own document is passed, so table, parameter and formula all belong to it and
  // not to the report around it. The first selection asks for an amount of 0.35, which is row 1.
  check(kSelections[0], *subreport.GetDocument(), database);
}

TEST_CASE("A parameter that takes other kinds of values selects anew, also when it is answered with null") {
  const SampleDatabase database(BackEnd::Sqlite, kRows);
  // Both options change what the parameter accepts. The first pair fixes the element type, so the
  // second can be written in plain braces.
  for (const auto& [option, value] : {std::pair("EnableMultipleValues", Variant(true)),
                                      {"DiscreteOrRangeKind", int32_t(vrDiscreteAndRangeValue)}}) {
    CAPTURE(std::string(option));
    const TestReport report;
    const ClientTables tables(report.document());
    REQUIRE(tables.add("t", database) == S_OK);
    const Kept<CMParameterFieldDefinitions> list = makeKept<CMParameterFieldDefinitions>(report.document());
    const NamedClient parameter(NamedClient(*list)("Add", {"P", int32_t(vrStringField)}));
    // Here the formula is set before there is an answer, and it stays the same while the parameter
    // changes under it.
    must(report.definition().SetSelectionFormula(*report.definition().GetRecordSelectionFormula(),
                                                 "IsNull ({?P}) or {t.name} = {?P}", FLSyntax::Vantrel));
    CHECK(parameter.call("SetCurrentValue", {"Ana"}) == S_OK);
    // This first reading matters: it makes the report select with the old kind of parameter before
    // the option is put.
    CHECK(tables.rows({"t.id"}) == TextRows{{"2"}});
    CHECK(parameter.put(option, value) == S_OK);
    CHECK(parameter.call("SetCurrentValue", {Variant()}) == S_OK);
    // With null, IsNull is true for all five rows. A selection left over from "Ana" would still
    // give one.
    CHECK(tables.rows({"t.id"}).size() == 5);
  }
}
