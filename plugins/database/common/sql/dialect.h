// How a database says what a value means to a report, so that selecting, sorting and grouping give the same
// result there as in the engine. SQLite and PostgreSQL each implement it.
#pragma once
#include "plugins/database/common/sql/connection.h"
#include "values/field_type.h"
#include "values/pattern_kind.h"

namespace vr::sql {

// A column or an SQL expression, with the type and length in which the report reads it.
struct ReportValue {
  std::string sql;  // A quoted name, or an expression in brackets.
  Column column;
  FieldType type = FieldType::String;
  uint16_t length = 0;  // 0 if the whole text counts
};

// Expressions for one value. What the database cannot say is empty.
struct ValueForms {
  std::string exact;  // What the report reads: null where it reads null, and without fractions of a second.
  std::string held;   // The same for all that a report holds alike. Empty where `exact` is that.

  // Bounds are put on `compared`. Where it can, that is the column itself, which an index serves; where it
  // cannot, an index may still narrow `day` down. What the report reads as null may lie beyond all bounds,
  // and is then kept out by `guard`.
  std::string compared, guard, day;
  // `compared` is a binary number, so it may differ in its last bit from a decimal.
  bool holdsDoubles = false;

  std::string key;        // Groups are made by it: equal for all values that the report takes for one group.
  std::string groupName;  // The value that stands for the whole group.
  // An expression that the database orders as the report does, so its MIN and MAX are right. Empty where
  // there is none; then `key` must not be sorted by either.
  std::string ranked;

  // What is added up for a number, and what follows the sum or the average to make it one again. The report
  // adds hundredths, so that 0.1 and 0.2 make exactly 0.3.
  std::string addend, addendScale;
};

class Dialect {
 public:
  virtual ~Dialect() = default;

  // Nothing when the column has a type that only the driver can turn into the report's.
  virtual std::optional<ValueForms> formsOf(const ReportValue&) = 0;
  // A boolean, a moment or a text, as a bound for `compared`.
  virtual std::string literal(const Cell&) = 0;
  // The condition that a text matches a pattern of the formula language, or begins with another text.
  virtual std::string matches(const ValueForms&, PatternKind, std::string_view pattern) = 0;
};

// Formulas take no notice of the white space at the end of a text. These are the codes of its characters.
inline constexpr int kWhiteSpaceCodes[] = {0x20, 0x09, 0xA0, 0x3000};

}  // namespace vr::sql
