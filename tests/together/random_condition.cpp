/*
 * Builds a random formula together with two SQL tests, one for its being true and one for its
 * being false. Leaves come from kLeaves, and the operators join the three strings of their
 * operands. The two tests are not each other's negation, since on a null neither holds.
 */
#include "random_condition.h"

namespace vr {
namespace random_condition {

// The parameters have the values of random_selection.cpp, which are not their defaults.
constexpr struct {
  // Where a range runs backwards the SQL has its ends in order: "5/6 _to 5/3" becomes from 5/3 up
  // to but without 5/6.
  const char *formula, *sql;
} kLeaves[] = {
    {"{sales.country} = \"Peru\"", "country COLLATE report = 'Peru'"},
    {"{sales.country} startswith \"P\"", "substr(country, 1, 1) COLLATE report = 'P'"},
    {"Length ({sales.country}) = 4", "length(country) = 4"},
    {"{sales.name} = \"Bo\"", "name COLLATE report = 'Bo'"},
    {"{sales.price} > 40", "price > 40"},
    {"{sales.stock} in [1, 3, 5 to 7]", "(stock IN (1, 3) OR stock BETWEEN 5 AND 7)"},
    {"{sales.stock} < 5", "stock < 5"},
    {"{sales.due} > Date (2024, 5, 3)", "due > '2024-05-03'"},
    {"{sales.sent} >= DateTime (2024, 7, 11, 0, 0, 0)", "sent >= '2024-07-11 00:00:00'"},
    {"{sales.sent} in Date (2024, 7, 11) to Date (2024, 7, 10)",
     "sent >= '2024-07-10' AND sent < '2024-07-12'"},
    {"{sales.due} in Date (2024, 5, 6) _to Date (2024, 5, 3)", "due >= '2024-05-03' AND due < '2024-05-06'"},
    {"{sales.paid}", "paid"},
    {"IsNull ({sales.stock})", "stock IS NULL"},
    {"not IsNull ({sales.due})", "due IS NOT NULL"},
    {"{sales.stock} > {?Least}", "stock > 2.5"},
    {"{sales.price} < {?Least} * 20", "price < 50"},
    {"{sales.country} = {?Region}", "country COLLATE report = 'Norway'"},
    {"{?Region} = \"all\"", "false"},
    {"{?Least} > 1", "true"},
    {"{?All}", "false"},
    {"True", "true"},
    {"False", "false"}};

static std::string both(const std::string& a, const std::string& b) {
  return "(" + a + " AND " + b + ")";
}
static std::string either(const std::string& a, const std::string& b) {
  return "(" + a + " OR " + b + ")";
}

// The condition must be true or false before a branch counts. A null in the branch not taken does
// no harm.
static RandomCondition choice(const RandomCondition& a, const RandomCondition& then,
                              const RandomCondition& otherwise) {
  return {"(if " + a.formula + " then " + then.formula + " else " + otherwise.formula + ")",
          either(both(a.isTrue, then.isTrue), both(a.isFalse, otherwise.isTrue)),
          either(both(a.isTrue, then.isFalse), both(a.isFalse, otherwise.isFalse))};
}

}  // namespace random_condition

RandomCondition RandomCondition::make(Chance& chance, int depth) {
  using namespace random_condition;
  // Depth 0 gives a leaf, and operands get one less, so the recursion ends.
  if (!depth || chance.oneIn(4)) {
    const auto& [formula, sql] = chance.any(kLeaves);
    // IS turns an SQL null into false: with stock null, both "(stock < 5) IS TRUE" and its IS
    // FALSE fail.
    const std::string truth = "(" + std::string(sql) + ") IS ";
    return {formula, truth + "TRUE", truth + "FALSE"};
  }
  const RandomCondition a = make(chance, depth - 1);
  switch (chance.below(6)) {
    case 0: return {"(not (" + a.formula + "))", a.isFalse, a.isTrue};
    case 1: return choice(a, make(chance, depth - 1), make(chance, depth - 1));
    case 2:
    case 3: {
      const RandomCondition b = make(chance, depth - 1);
      // The left side is read first. If it is false the right may be null; if it is null the whole
      // stops, though SQL would call null AND false false.
      return {"(" + a.formula + " and " + b.formula + ")", both(a.isTrue, b.isTrue),
              either(a.isFalse, both(a.isTrue, b.isFalse))};
    }
    default: {
      const RandomCondition b = make(chance, depth - 1);
      // The mirror of "and": the right side counts only once the left is false.
      return {"(" + a.formula + " or " + b.formula + ")", either(a.isTrue, both(a.isFalse, b.isTrue)),
              both(a.isFalse, b.isFalse)};
    }
  }
}

}  // namespace vr
