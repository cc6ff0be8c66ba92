/*
 * Puts a random record selection on a report and returns the same condition in SQL, so that a
 * query can tell which records the report should select. Two tables pair each formula with its
 * SQL; selectRandomly joins entries of both and changes the two texts in step. A parameter goes
 * into the report first, then gets its value, and the selection formula is set after that. The
 * draws from Chance decide everything, so their order is part of what a seed means.
 */
#include "random_selection.h"

#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/SQLExpressionFieldDefinition.h"
#include "client/SQLExpressionFieldDefinitions.h"
#include "random_condition.h"

namespace vr {
namespace random_selection {

using client::ParameterFieldDefinition;
using client::Value;

// The two texts must select the same records. The SQL is joined to others with a bare AND, so one
// with an OR at its top level needs its own parentheses.
struct Condition {
  const char *formula, *sql;
};

// Who says NULL means it: such a report does not convert nulls to defaults.
constexpr Condition kConditions[] = {
    {"", "1 = 1"},
    {"", "1 = 1"},
    {"{sales.pieces} > 4", "pieces > 4"},
    {"{sales.pieces} in 2 to 8 and {sales.id} <> 9", "pieces BETWEEN 2 AND 8 AND id <> 9"},
    {"{sales.pieces} in [1, 3, 5 to_ 9]", "(pieces IN (1, 3) OR pieces >= 5 AND pieces < 9)"},
    {"{sales.day} >= Date (2024, 3, 1)", "day >= '2024-03-01'"},
    {"not IsNull ({sales.country})", "country IS NOT NULL"},
    {"IsNull ({sales.price}) or {sales.price} < 50", "(price IS NULL OR price < 50)"},
    {"{sales.price} > {sales.pieces} * 5", "price > pieces * 5"},
    {"{sales.name} in [\"Bo\", \"Li\", \"ZOE\"]", "name COLLATE report IN ('Bo', 'Li', 'ZOE')"},
    {"{sales.name} startswith \"A\" or {sales.country} = \"Peru\"",
     "(substr(name, 1, 1) = 'A' OR country COLLATE report = 'Peru')"},
    {"{@Letters} = 2", "length(name) = 2"},
    {"{people.born} > 1980", "(SELECT born FROM people WHERE people.name = sales.name) > 1980"},
    {"{sales.paid}", "paid"},
    {"not {sales.paid} or {sales.pieces} > 5", "(NOT paid OR pieces > 5) AND paid IS NOT NULL"},
    {"{sales.sent} > DateTime (2024, 7, 11, 12, 0, 0)", "sent > '2024-07-11 12:00:00'"},
    {"{sales.pieces} > 100", "pieces > 100"},  // none
    {"{sales.id} mod 3 = 1", "id % 3 = 1"},    // No server takes this.
    {"{sales.day} in YearToDate", "day <= '2024-03-11'"},
    {"{sales.day} in MonthToDate or {sales.pieces} > 8",
     "(day >= '2024-03-01' AND day <= '2024-03-11' OR pieces > 8)"},
    {"{%Doubled} > 7", "pieces * 2 > 7"},
};

// `allow` runs once, when the parameter is added, and `give` each time values are set. An empty
// condition leaves `formula` null, which selectRandomly tests. The condition's formula goes in
// front of an "and" without parentheses, so it must hold no bare "or".
struct Parameter {
  const char* name;
  VRFieldValueType type;
  Condition condition;  // Without one, only other formulas use it.
  void (*allow)(const ParameterFieldDefinition&);
  void (*give)(const ParameterFieldDefinition&);
};
// The SQL spells out the values that `give` sets, such as 9 for Most, so both must change
// together.
const Parameter kParameters[] = {
    {"Most",
     vrNumberField,
     {"{sales.pieces} <= {?Most}", "pieces <= 9"},
     [](const ParameterFieldDefinition&) {},
     [](const ParameterFieldDefinition& most) {
       most.SetCurrentValue(9);
     }},
    {"Names",
     vrStringField,
     {"{sales.name} = {?Names}", "name COLLATE report IN ('Anna', 'Bo', 'Zoë')"},
     [](const ParameterFieldDefinition& names) { names.setEnableMultipleValues(true); },
     [](const ParameterFieldDefinition& names) {
       // Values may be set more than once on the same report, and adding without clearing would
       // pile them up.
       names.ClearCurrentValueAndRange();
       for (const char* name : {"Anna", "Bo", "Zoë"}) names.AddCurrentValue(name);
     }},
    {"Days",
     vrDateField,
     {"{sales.day} = {?Days}", "day >= '2024-02-11' AND day < '2024-06-11'"},
     [](const ParameterFieldDefinition& days) { days.setDiscreteOrRangeKind(vrRangeValue); },
     [](const ParameterFieldDefinition& days) {
       // February 11 and June 11, 2024. Only the lower bound is included, so June 11 itself is
       // out, as in the SQL.
       constexpr DATE kFirst = 45333, kEnd = 45454;  // days since the end of 1899
       days.ClearCurrentValueAndRange();
       days.AddCurrentRange(Value(Variant::date(kFirst)), Value(Variant::date(kEnd)),
                            vrRangeIncludeLowerBound);
     }},
    {"Least",
     vrNumberField,
     {},
     [](const ParameterFieldDefinition& least) { least.SetDefaultValue(100); },
     [](const ParameterFieldDefinition& least) {
       // Unlike the default of 100, so the results can show which of the two a formula used.
       least.SetCurrentValue(2.5);
     }},
    {"Region",
     vrStringField,
     {},
     [](const ParameterFieldDefinition& region) { region.SetDefaultValue("all"); },
     [](const ParameterFieldDefinition& region) {
       region.SetCurrentValue("Norway");
     }},
    {"All",
     vrBooleanField,
     {},
     [](const ParameterFieldDefinition& all) { all.SetDefaultValue(true); },
     [](const ParameterFieldDefinition& all) {
       all.SetCurrentValue(false);
     }}};

}  // namespace random_selection

std::string selectRandomly(const client::Report& report, Chance& chance, int depth) {
  using namespace random_selection;
  const Condition& condition = chance.any(kConditions);
  std::string formula = condition.formula, sql = condition.sql;
  for (const Parameter& parameter : kParameters) {
    // A parameter without a condition is passed over before the draw, so it uses up no chance.
    if (!parameter.condition.formula || !chance.oneIn(6)) continue;
    // With "{sales.pieces} > 4" and Most this gives "{sales.pieces} <= {?Most} and ({sales.pieces}
    // > 4)". An empty formula gets no "and ()".
    formula = parameter.condition.formula + (formula.empty() ? "" : " and (" + formula + ")");
    sql += " AND " + std::string(parameter.condition.sql);
  }
  if (depth && chance.oneIn(2)) {
    const RandomCondition more = RandomCondition::make(chance, depth);
    formula = more.formula + (formula.empty() ? "" : " and (" + formula + ")");
    sql += " AND " + more.isTrue;
  }
  addParametersOf(report, formula);
  // True only if the formula uses the expression and the report lacks it, since a report can be
  // selected on again.
  bool needsDoubled = formula.find("{%Doubled}") != formula.npos;
  for (const client::SQLExpressionFieldDefinition& one : report.SQLExpressionFields())
    needsDoubled &= one.SQLExpressionFieldName() != "Doubled";
  if (needsDoubled) report.SQLExpressionFields().Add("Doubled", "sales.pieces * 2");
  // The SQL for YearToDate and MonthToDate ends on this day, so it must change with it.
  constexpr DATE kPrinted = 45362;  // March 11, 2024
  report.setPrintDate(kPrinted);
  report.setRecordSelectionFormula(formula);
  return sql;
}

// Narrows or replaces the selection of a report and returns the formula now in force, not SQL.
std::string selectOtherwise(const client::Report& report, Chance& chance) {
  constexpr const char* kMore[] = {"{sales.id} > 11", "{sales.name} <> \"Bo\"", "{sales.pieces} mod 2 = 1"};
  // Below 40, so that the range "id to 39" cannot run backwards.
  const std::string now = report.RecordSelectionFormula(), id = std::to_string(chance.below(40));
  switch (chance.below(5)) {
    case 0:
      // The parentheses keep an "or" in the old formula from taking the new condition into only
      // one of its branches.
      report.setRecordSelectionFormula((now.empty() ? "" : "(" + now + ") and ") + chance.any(kMore));
      break;
    case 1: report.setRecordSelectionFormula("{sales.id} > " + id); break;
    case 2: report.setRecordSelectionFormula("{sales.id} in [3, 7, " + id + " to 39]"); break;
    default: selectRandomly(report, chance);
  }
  // Comes after the switch because selectRandomly sets the print date itself. From March 11 this
  // goes back to January 12 at the earliest.
  if (chance.oneIn(3)) report.setPrintDate(report.PrintDate() - chance.below(60));
  return report.RecordSelectionFormula();
}

void addParametersOf(const client::Report& report, const std::string& formula) {
  for (const random_selection::Parameter& parameter : random_selection::kParameters) {
    // Starts as whether the formula names the parameter, braces included; the loop clears it if
    // the report already has one.
    bool isMissing = formula.find("{?" + std::string(parameter.name) + "}") != formula.npos;
    for (const client::ParameterFieldDefinition& one : report.ParameterFields())
      isMissing &= one.ParameterFieldName() != parameter.name;
    if (isMissing) parameter.allow(report.ParameterFields().Add(parameter.name, parameter.type));
  }
  // Runs even if nothing was added, so parameters already there get their values too.
  setParameters(report);
}

// Parameters whose names are not in the table keep what they have.
void setParameters(const client::Report& report) {
  for (const client::ParameterFieldDefinition& parameter : report.ParameterFields())
    for (const random_selection::Parameter& known : random_selection::kParameters)
      if (parameter.ParameterFieldName() == known.name) known.give(parameter);
}

}  // namespace vr
