/*
 * Reads the conditions that a formula sets on one field into a SelectionRangeSet, and writes such
 * a set as formula text. AnalyseConditionTerm goes through the "and", "or" and "not" of a term,
 * has a TermReader read each comparison below them, and combines the sets; BuildFieldCondition
 * intersects the results of several terms. RangeKind::Formula marks whatever the operators cannot
 * express, and AppendConditionText then takes the caller's own text instead. Writing follows the
 * row that OperatorOf gives for the kind.
 */
#include "report/definition/selection_text.h"

#include <algorithm>

#include "formula/parse/names.h"
#include "framework/base/text.h"
#include "framework/dialogs/quoted_string.h"
#include "report/definition/selection_operators.h"
#include "report/fields/field_definition.h"
#include "report/selection/intervals.h"
#include "values/literal.h"

namespace vr {
namespace {

using N = FLNodeKind;

// ---- Reading one value

// Which parameters can be a value. `Exact` also wants constants that the field itself could hold:
// alternatives are gathered in one list, where others would be converted.
enum class Accepted : uint8_t { Exact, Single, Any, Several };

// The type has to be the field's own, or both numeric, or a date for a date-time field unless
// Exact is asked. Then the number of values counts: Several wants a parameter with multiple or
// range values, Exact and Single refuse one, and Any takes both.
bool takesParameter(const RDFieldDefinition& field, const FLField& parameter, Accepted accepted) {
  const FieldType type = parameter.GetValueType(), own = field.GetValueType();
  const bool isDayOfMoments = type == FieldType::Date && own == FieldType::DateTime;
  if (!parameter.IsPromptingVarField() || (type != own && !(field.IsNumeric() && IsNumericType(type)) &&
                                           !(isDayOfMoments && accepted != Accepted::Exact)))
    return false;
  const bool several = parameter.AllowsMultipleValues() || parameter.AllowsRangeValues();
  return accepted == Accepted::Any || several == (accepted == Accepted::Several);
}

// A date that is compared with a date-time stands for its whole day, so it stays a date.
std::optional<FieldValue> constantFor(const RDFieldDefinition& field, const FLRunValue& constant,
                                      Accepted accepted) {
  // The field's own type is tried first; null bytes mean that it cannot hold the constant. The
  // cases below then keep the constant in a type of its own, so a value's type can differ from the
  // field's.
  if (ValueBytes bytes = BytesForField(field, constant); !bytes.IsNull())
    return MakeFieldValue(field, std::move(bytes), true);
  if (accepted == Accepted::Exact) return {};
  if (field.IsNumeric() && constant.isNumeric())
    return FieldValue{FieldType::Number, ValueBytes::Of(constant.scaled())};
  if (field.GetValueType() == FieldType::DateTime && constant.is(FLRunKind::Date))
    return FieldValue{FieldType::Date, ValueBytes::Of(constant.day())};
  if (field.GetValueType() == FieldType::String && constant.is(FLRunKind::String))
    return FieldValue{FieldType::String, ValueBytes::OfText(constant.text())};
  return {};
}

std::optional<FieldValue> valueFor(const RDFieldDefinition& field, const FLParseNode& node,
                                   Accepted accepted) {
  if (node.IsConstant()) return constantFor(field, node.value(), accepted);
  // Only parameters pass among the fields. A comparison with another database field gives no
  // value, and so its term ends as RangeKind::Formula.
  if (!node.is(N::Field) || !takesParameter(field, node.field(), accepted)) return {};
  return MakeParameterReferenceValue(static_cast<RDFieldDefinition&>(node.field()).GetFormulaReference());
}

bool isPeriod(const RDFieldDefinition& field, const FLParseNode& node) {
  const FieldType type = field.GetValueType();
  // The same span of ids as in SelectionPeriods, so what can be chosen there can be read here.
  // Both rest on the ids between the two ends being periods.
  return (type == FieldType::Date || type == FieldType::DateTime) && node.is(N::FunctionCall) &&
         node.function().id >= FLFunctionId::WeekToDateFromSun &&
         node.function().id <= FLFunctionId::LastYearYTD;
}

// ---- Reading one term

class TermReader {
 public:
  // An alternative is one of several that "or" joins.
  TermReader(RDFieldDefinition& field, bool isAlternative)
      : field_(field),
        single_(isAlternative ? Accepted::Exact : Accepted::Single),
        set_(&field, RangeKind::Formula) {}

  // Good for one call, as it moves the set out; AnalyseConditionTerm makes a new reader for each
  // comparison.
  SelectionRangeSet read(const FLParseNode& term) {
    const bool isTruth = field_.GetValueType() == FieldType::Boolean;
    if (isField(term)) return SelectionRangeSet(&field_, isTruth ? RangeKind::True : RangeKind::Formula);
    // The field has to stand on the left: "3 < {field}" is not read. A take that fails may have
    // left a kind and some values in set_, so a fresh set is returned instead.
    if (!term.left || !isField(*term.left) || !term.right || !take(term.kind, *term.right))
      return SelectionRangeSet(&field_, RangeKind::Formula);
    return std::move(set_);
  }

 private:
  // Compares objects, not names.
  bool isField(const FLParseNode& node) const { return node.is(N::Field) && &node.field() == &field_; }

  bool take(N comparison, const FLParseNode& operand) {
    switch (comparison) {
      case N::Less: return takeBound(RangeKind::Less, operand);
      case N::Greater: return takeBound(RangeKind::Greater, operand);
      // "=" outside of alternatives also accepts a parameter with several values. Among
      // alternatives it must be a single value of the field's own type.
      case N::Equal: return takeMembers(operand, single_ == Accepted::Exact ? single_ : Accepted::Any);
      case N::In:
        // A parameter after "in" must have several values or ranges, and takeMembers records it as
        // Equal. So "{field} in {?Ids}" is written back as "{field} = {?Ids}". A single constant
        // after "in" is not taken.
        return (operand.is(N::To) || operand.is(N::ArrayLiteral) || isPeriod(field_, operand) ||
                (operand.is(N::Field) && single_ != Accepted::Exact)) &&
               takeMembers(operand, Accepted::Several);
      case N::Like: return takePatterns(RangeKind::Like, operand);
      case N::StartsWith: return takePatterns(RangeKind::StartsWith, operand);
      case N::Uda: return takePatterns(RangeKind::Attribute, operand);
      default: return false;
    }
  }

  bool takeValue(RangeKind kind, const FLParseNode& operand, Accepted accepted) {
    // Set even if no value follows; read discards the set in that case.
    set_.kind = kind;
    auto value = valueFor(field_, operand, accepted);
    if (!value) return false;
    value->inclusive = true;  // `inclusive` of a parameter says nothing yet.
    set_.values.push_back(std::move(*value));
    return true;
  }

  bool takeBound(RangeKind kind, const FLParseNode& operand) {
    if (!takeValue(kind, operand, single_)) return false;
    // "<" and ">" leave out the bound itself, whereas takeValue has just marked it as included.
    set_.values[0]->inclusive = false;
    return true;
  }

  bool takeList(RangeKind kind, const FLParseNode& array) {
    const auto elements = FLListItems(array.left.get());
    // One element that cannot be read fails the whole list. An empty list never reaches takeValue,
    // so the set keeps the RangeKind::Formula it was made with.
    return std::ranges::all_of(elements, [&](auto* one) { return takeValue(kind, *one, single_); });
  }

  bool takePatterns(RangeKind kind, const FLParseNode& operand) {
    // A list and a single pattern get the same kind; only the number of values tells them apart.
    return operand.is(N::ArrayLiteral) ? takeList(kind, operand) : takeValue(kind, operand, single_);
  }

  bool takeMembers(const FLParseNode& operand, Accepted accepted) {
    if (field_.GetValueType() == FieldType::Boolean) {
      // Truth values become a kind without values: "{field} = False" gives RangeKind::False. A
      // parameter is refused here.
      if (!operand.is(N::BooleanLiteral)) return false;
      set_.kind = operand.value().boolean() ? RangeKind::True : RangeKind::False;
      return true;
    }
    if (isPeriod(field_, operand)) {
      // Comes before the general case, because a period is a function call and valueFor would give
      // nothing for it.
      const char* name = FLFunctionNameFromId(operand.function().id);
      set_.kind = RangeKind::InPeriod;
      // Inclusive, and an expression: the name is written without quotes.
      set_.values.push_back(FieldValue{FieldType::String, ValueBytes::OfText(name), true, true});
      return true;
    }
    if (operand.is(N::ArrayLiteral)) return takeList(RangeKind::OneOf, operand);
    if (!operand.is(N::To)) return takeValue(RangeKind::Equal, operand, accepted);
    // The left end is stored first and the right one second, which orderBounds relies on; it runs
    // only when both were read.
    return takeValue(RangeKind::Between, *operand.left, single_) &&
           takeValue(RangeKind::Between, *operand.right, single_) && orderBounds();
  }

  // Formulas take the ends of a range either way round.
  bool orderBounds() {
    FieldValue &from = *set_.values[0], &to = *set_.values[1];
    // "in 10 to 3" is kept as 3 and 10. A parameter's value is not known here, so a range with one
    // stays as written. The answer is always true, to end the chain in takeMembers.
    if (!from.expression && !to.expression && IntervalAlgebra(field_).Compare(from, to) > 0)
      std::swap(from, to);
    return true;
  }

  RDFieldDefinition& field_;
  // How strictly a lone value is judged: Exact among alternatives, Single elsewhere.
  const Accepted single_;
  SelectionRangeSet set_;
};

// ---- Reading all terms

constexpr std::pair<RangeKind, RangeKind> kOfSeveral[] = {
    {RangeKind::LikeAny, RangeKind::Like},
    {RangeKind::LikeNone, RangeKind::NotLike},
    {RangeKind::StartsWithAny, RangeKind::StartsWith},
    {RangeKind::StartsWithNone, RangeKind::NotStartsWith},
    {RangeKind::AttributeAny, RangeKind::Attribute},
    {RangeKind::AttributeNone, RangeKind::NotAttribute},
};

// Intersect and Union have kinds of their own for several patterns, with two bounds for each pattern. People
// know only "like", with a list of patterns.
void singlePatterns(SelectionRangeSet& set) {
  // Sets of any other kind are left alone, so this can follow every Intersect and Union.
  const auto row = std::ranges::find(kOfSeveral, set.kind, [](auto& pair) { return pair.first; });
  if (row == std::end(kOfSeveral)) return;
  set.kind = row->second;
  // Moves the first bound of each pair to the front. From a, a, b, b the swap of places 1 and 2
  // makes a, b, a, b, and the resize keeps a, b. Place 2 * i is never before i, so no pair is
  // overwritten before its turn.
  for (size_t i = 0; 2 * i < set.values.size(); ++i) std::swap(set.values[i], set.values[2 * i]);
  set.values.resize(set.values.size() / 2);
}

bool isInclusive(const SelectionRangeSet::Bound& bound) {
  // An open end has no value and counts as excluded.
  return bound && bound->inclusive;
}

// What none of the operators that people choose can say becomes RangeKind::Formula.
SelectionRangeSet asPeopleSelect(SelectionRangeSet set) {
  // "in 3 to 10" includes both 3 and 10. A range that leaves one of them out, or is open at one
  // end, would change its meaning if written so.
  const bool excludesAnEnd = (set.kind == RangeKind::Between || set.kind == RangeKind::NotBetween) &&
                             !std::ranges::all_of(set.values, isInclusive);
  if (excludesAnEnd || set.kind == RangeKind::InIntervals || set.kind == RangeKind::NotInIntervals)
    return SelectionRangeSet(set.field, RangeKind::Formula);
  return set;
}

// ---- Writing

constexpr std::pair<FieldType, const char*> kDefaultLiterals[] = {
    {FieldType::Boolean, "False"},
    {FieldType::Date, "Date (0, 0, 0)"},
    {FieldType::Time, "Time (0, 0, 0)"},
    {FieldType::String, "\"\""},
    {FieldType::DateTime, "DateTime (0, 0, 0, 0, 0, 0)"},
};

std::string defaultLiteral(FieldType type) {
  if (IsNumericType(type)) return "0";
  // Stands in for a value that is not there, so that the text still has an operand. A type without
  // a row gives an empty text.
  const auto row = std::ranges::find(kDefaultLiterals, type, [](auto& pair) { return pair.first; });
  return row == std::end(kDefaultLiterals) ? "" : row->second;
}

// In Basic an apostrophe begins a comment.
std::string quotedPart(std::string_view text, FLSyntax syntax) {
  // Only a text that holds a double quote gets apostrophes: 5" pipe becomes '5" pipe'.
  const bool single = syntax == FLSyntax::Vantrel && text.find('"') != text.npos;
  return QuotedStringCodec(single ? '\'' : '"').QuoteString(text);
}

std::string literalOf(const SelectionRangeSet& set, size_t index) {
  const FieldType type = set.field->GetValueType();
  // An index past the end and an open end are treated alike.
  const bool there = index < set.values.size() && set.values[index];
  if (!there) return defaultLiteral(type);
  const FieldValue& value = *set.values[index];
  const std::string_view text = IsStringOrMemoType(value.type) ? valueText(value.bytes.data()) : "";
  // Expressions, such as a parameter's reference or the name of a period, go on to be written
  // without quotes. Other constants are written by the type of the value, not of the field, so a
  // date that was kept for a date-time field comes out as a date.
  if (type == FieldType::String && !value.expression) return StringLiteral(text);
  const std::string literal = IsStringOrMemoType(value.type)
                                  ? std::string(text)
                                  : FLValue::ToFormulaText(value.type, value.bytes.data(), false);
  return literal.empty() ? defaultLiteral(type) : literal;
}

std::string operandsOf(const SelectionRangeSet& set, Operands operands) {
  switch (operands) {
    case Operands::One:
    case Operands::Period: return literalOf(set, 0);
    case Operands::Two: return literalOf(set, 0) + " to " + literalOf(set, 1);
    case Operands::List:
    case Operands::Patterns: break;
    default: return {};
  }
  // A single pattern stands alone, but a List keeps its brackets even around one value: "[3]". Two
  // values give "[1, 2]".
  if (operands == Operands::Patterns && set.values.size() == 1) return literalOf(set, 0);
  std::string list = literalOf(set, 0);
  for (size_t i = 1; i < set.values.size(); ++i) list += ", " + literalOf(set, i);
  return "[" + list + "]";
}

std::string textOfCondition(const SelectionRangeSet& set) {
  const SelectionOperator& chosen = OperatorOf(set.kind);
  const std::string field = set.field->GetFormulaReference();
  // Comparing the field with itself needs the field on both sides, which operandsOf cannot supply.
  if (set.kind == RangeKind::Any) return field + chosen.text + field;
  if (chosen.operands == Operands::None) return (chosen.negated ? "not " : "") + field;
  const std::string comparison = field + chosen.text + operandsOf(set, chosen.operands);
  // The brackets make "not" cover the whole comparison: NotBetween with 3 and 10 gives "not
  // ({field} in 3 to 10)".
  return chosen.negated ? "not (" + comparison + ")" : comparison;
}

}  // namespace

// It keeps a list of its own in place of recursion: a term may be nested deeper than the stack has room for.
// A node that joins others comes up twice, before and after its operands are read.
SelectionRangeSet AnalyseConditionTerm(const FLParseNode& term, RDFieldDefinition& field) {
  // For "{field} = 1 or {field} = 2" the "or" comes up and is put back beneath its operands. Each
  // operand adds a set to `read`; when the "or" returns, it merges the two into one. "not" changes
  // the last set in place, so exactly one is left at the end.
  struct Visit {
    const FLParseNode* node;
    bool isAlternative, operandsAreRead = false;
  };
  std::vector<Visit> pending{{&term, false}};
  std::vector<SelectionRangeSet> read;
  while (!pending.empty()) {
    // A copy, since the pop and the pushes below would invalidate a reference into the vector.
    const Visit visit = pending.back();
    pending.pop_back();
    const FLParseNode& node = *visit.node;
    const bool joins = node.is(N::And) || node.is(N::Or);
    if (!joins && !node.is(N::Not)) {
      read.push_back(TermReader(field, visit.isAlternative).read(node));
    } else if (!visit.operandsAreRead) {
      // An "and" inside the term makes its operands alternatives too, and "not" passes on what it
      // was given. Only a term without "and" or "or" is read with the looser rules.
      const bool isAlternative = visit.isAlternative || joins;
      // Pushed before the operands, so it comes up again after them. The left operand goes in last
      // and is read first.
      pending.push_back({&node, visit.isAlternative, true});
      if (joins) pending.push_back({node.right.get(), isAlternative});
      pending.push_back({node.left.get(), isAlternative});
    } else if (node.is(N::Not)) {
      read.back().Negate();
    } else {
      // The right operand was read last, so it lies on top; the left one below it receives the
      // result.
      const SelectionRangeSet second = std::move(read.back());
      read.pop_back();
      if (node.is(N::And))
        read.back().Intersect(second, {});
      else
        read.back().Union(second, false);  // What no ranges can say becomes RangeKind::Formula.
      singlePatterns(read.back());
    }
  }
  return asPeopleSelect(std::move(read[0]));
}

SelectionRangeSet BuildFieldCondition(const std::vector<const FLParseNode*>& terms,
                                      RDFieldDefinition& field) {
  // Starts as Any, which is also the answer if there are no terms. Each term can only narrow it.
  SelectionRangeSet whole(&field);
  for (const FLParseNode* term : terms) {
    whole.Intersect(AnalyseConditionTerm(*term, field), {});
    singlePatterns(whole);
    // One term that cannot be said settles the whole, so the others need not be read.
    if (whole.kind == RangeKind::Formula) break;
  }
  return asPeopleSelect(std::move(whole));
}

void AppendConditionText(std::string& text, const SelectionRangeSet& set, const ConditionWriting& how) {
  // Any restricts nothing and is left out, unless the caller wants it written as the field
  // compared with itself.
  if (set.kind == RangeKind::Any && !how.keepAny) return;
  AppendTerm(
      text,
      OperatorOf(set.kind).kind == RangeKind::Formula ? std::string(how.formulaText) : textOfCondition(set),
      how.joint);
}

// A literal ends with its line, so line breaks stand between literals.
std::string StringLiteral(std::string_view text, FLSyntax syntax) {
  std::string literal;
  while (true) {
    // A text of ab, CR, LF, cd becomes "ab"+chr(13)+chr(10)+"cd". One that ends with a line break
    // gets an empty literal after the last plus, and an empty text gives just an empty literal.
    // The kind of quote is chosen anew for each piece.
    const size_t end = std::min(text.find_first_of("\r\n"), text.size());
    literal += quotedPart(text.substr(0, end), syntax);
    text.remove_prefix(end);
    if (text.empty()) return literal;
    for (; !text.empty() && (text[0] == '\r' || text[0] == '\n'); text.remove_prefix(1))
      literal += text[0] == '\r' ? "+chr(13)" : "+chr(10)";
    literal += '+';
  }
}

// A comment on the last line would take in the closing parenthesis.
std::string parenthesized(const std::string& text) {
  // Only the last "//" matters, and only if no line break follows it. One inside a string on the
  // last line counts as well, which merely puts the closing parenthesis on a line of its own.
  const size_t comment = text.rfind("//");
  const bool endsInComment = comment != text.npos && text.find_first_of("\r\n", comment) == text.npos;
  return "(" + text + (endsInComment ? "\r\n)" : ")");
}

}  // namespace vr
