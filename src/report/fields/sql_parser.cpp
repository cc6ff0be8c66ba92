/*
 * Works out the type and length of an SQL expression, and the columns it names, by recursive
 * descent over the given tables and functions. whole() calls expression(), which goes down through
 * term() and factor() to value(); value() comes back to expression() for parentheses and
 * arguments. All of them eat from the front of rest_, the part not yet read. The first failure
 * ends the parse, and the place where rest_ then stands tells how much was understood. A refusal
 * need not mean wrong SQL, only that this grammar cannot judge it.
 */
#include "report/fields/sql_parser.h"

#include <algorithm>

#include "platform/base/ascii.h"
#include "report/fields/field_kinds.h"

namespace vr {
namespace {

// Bounds the recursion. The whole text is level 1, so 99 nested parentheses pass and the 100th is
// refused.
constexpr int kDeepestNesting = 100;
// Lengths count the closing 0 and end up in a uint16_t, which the first limit keeps from
// overflowing when texts are joined.
constexpr uint32_t kLongestText = 65534, kTextOfUnknownLength = 255;

struct Typed {
  FieldType type;
  uint32_t length = 0;  // For a string, with its 0.
};
using Parsed = std::optional<Typed>;

bool beginsName(char c) {
  // Bytes from 0x80 up belong to letters beyond ASCII in UTF-8. Without the cast, a signed char
  // would never reach that value.
  return isAsciiLetter(c) || c == '_' || uint8_t(c) >= 0x80;
}
bool sameName(std::string_view a, std::string_view b) {
  return fieldNameKey(a) == fieldNameKey(b);
}
bool isOffered(FieldType type) {
  return type != FieldType::Unknown && !IsMemoType(type) && !IsBinaryType(type);
}
bool fits(FieldType given, FieldType wanted) {
  // A date fits where a date-time is wanted, and the reverse, but a date does not fit where a time
  // is wanted.
  return wanted == FieldType::Unknown || given == wanted || (IsNumericType(given) && IsNumericType(wanted)) ||
         (IsMomentType(given) && IsMomentType(wanted) &&
          (given == FieldType::DateTime || wanted == FieldType::DateTime));
}

// A quoted name in other letter case is not accepted here: some servers tell such names apart, so the server
// is asked.
struct Name {
  std::string text;
  bool isQuoted = false;
  bool isFor(std::string_view object) const { return isQuoted ? text == object : sameName(text, object); }
};

Parsed calculated(Typed a, Typed b) {
  if (!IsNumericType(a.type) || !IsNumericType(b.type)) return {};
  // Currency times a number stays Currency; two whole numbers give Number. Anything not numeric,
  // such as a difference of dates, is refused here.
  const bool money = a.type == FieldType::Currency || b.type == FieldType::Currency;
  return Typed{money ? FieldType::Currency : FieldType::Number};
}

// What a function gives that answers either of them.
Parsed either(Typed a, Typed b) {
  if (a.type == b.type) return Typed{a.type, std::max(a.length, b.length)};
  return calculated(a, b);
}

Parsed joined(Typed a, Typed b) {
  if (a.type != FieldType::String || b.type != FieldType::String) return {};
  // Both lengths count a 0 and the result needs one: 11 and 21 give 31. The 2 keeps two lengths of
  // 0 from wrapping below zero.
  return Typed{FieldType::String, std::min(std::max(a.length + b.length, 2u) - 1, kLongestText)};
}

// Good for one text only: whole() moves the list of fields out. The text, tables and functions are
// only viewed, so they must outlive the parser.
class Parser {
 public:
  Parser(std::string_view text, std::span<const DBTableInfo> tables,
         std::span<const DBScalarFunction> functions)
      : rest_(text), length_(text.size()), tables_(tables), functions_(functions) {}

  SQLExpressionResult whole() {
    const Parsed value = expression();
    skipSpace();
    // For "Orders.Qty + 'a'" with a numeric Qty, rest_ is set back to just after the plus sign, so
    // 12 bytes are understood.
    if (!value || !rest_.empty()) return {.understood = uint32_t(length_ - rest_.size())};
    const uint32_t length = value->type == FieldType::String ? value->length : FixedSizeOf(value->type);
    return {true, value->type, uint16_t(length), std::move(fields_)};
  }

 private:
  // The text is wrong from there on.
  Parsed wrongFrom(std::string_view place) {
    // The place must be a tail of the original text, because whole() counts the understood bytes
    // from the size of what is left.
    rest_ = place;
    return {};
  }

  // ---- Words
  void skipSpace() { rest_.remove_prefix(std::min(rest_.find_first_not_of(" \t\r\n"), rest_.size())); }
  bool comes(std::string_view sign) {
    // Spaces are dropped even when the sign does not come, and value() relies on that.
    skipSpace();
    return rest_.starts_with(sign);
  }
  bool take(std::string_view sign) {
    if (!comes(sign)) return false;
    rest_.remove_prefix(sign.size());
    return true;
  }
  template <class F>
  std::string_view takeWhile(F belongs) {
    const std::string_view taken(rest_.begin(), std::ranges::find_if_not(rest_, belongs));
    rest_.remove_prefix(taken.size());
    return taken;
  }
  // Reads a quoted name after its opening sign. A doubled closing sign stands for itself.
  std::optional<std::string> quotedUpTo(char close) {
    // For it''s' the first round takes "it", the doubled sign adds one quote, and the second round
    // takes "s", giving it's. A missing closing sign gives nothing.
    for (std::string text;; text += close, rest_.remove_prefix(1)) {
      const size_t end = rest_.find(close);
      if (end == rest_.npos) return {};
      text += rest_.substr(0, end);
      rest_.remove_prefix(end + 1);
      if (!rest_.starts_with(close)) return text;
    }
  }
  std::string_view word() {
    skipSpace();
    if (rest_.empty() || !beginsName(rest_[0])) return {};
    return takeWhile([](char c) { return beginsName(c) || isAsciiDigit(c) || c == '$' || c == '#'; });
  }
  std::optional<Name> name() {
    for (const auto& [open, close] : {std::pair("\"", '"'), {"`", '`'}, {"[", ']'}}) {
      // Once an opening sign is taken, an unclosed name is a failure; no other reading is tried.
      if (!take(open)) continue;
      auto text = quotedUpTo(close);
      return text ? std::optional(Name{std::move(*text), true}) : std::nullopt;
    }
    const std::string_view plain = word();
    return plain.empty() ? std::nullopt : std::optional(Name{std::string(plain)});
  }

  // ---- The grammar. Two minus signs begin a comment, which would swallow the rest of the statement.
  Parsed expression() {
    // Failures leave the count raised, which does no harm because no rule is tried again after
    // one.
    if (++depth_ > kDeepestNesting) return {};
    Parsed left = term();
    // This test has to come before take("-"), which would read the first sign of a comment as a
    // subtraction.
    while (left && !comes("--")) {
      const bool joins = take("||"), adds = !joins && take("+");
      if (!joins && !adds && !take("-")) break;
      const std::string_view operand = rest_;
      const Parsed right = term();
      if (!right) return {};
      // A plus sign joins when its left side is a string, so 'a' + 1 is refused at the 1.
      left = joins || (adds && left->type == FieldType::String) ? joined(*left, *right)
                                                                : calculated(*left, *right);
      if (!left) return wrongFrom(operand);
    }
    --depth_;
    return left;
  }

  Parsed term() {
    Parsed left = factor();
    while (left && (take("*") || take("/") || take("%"))) {
      const std::string_view operand = rest_;
      const Parsed right = factor();
      if (!right) return {};
      left = calculated(*left, *right);
      if (!left) return wrongFrom(operand);
    }
    return left;
  }

  Parsed factor() {
    if (comes("--")) return {};
    const bool hasSign = take("-") || take("+");
    const Parsed operand = value();
    // Passing the operand twice refuses a sign before anything but a number, and keeps Currency as
    // it is.
    return operand && hasSign ? calculated(*operand, *operand) : operand;
  }

  Parsed value() {
    if (take("(")) return closedBy(")", expression());
    if (take("{")) return closedBy("}", escape());
    // The failed takes above have skipped the spaces, so this is the first byte of the value and
    // rest_[0] can be tested directly.
    const std::string_view start = rest_;
    if (take("'")) {
      const auto text = quotedUpTo('\'');
      if (!text || text->size() >= kLongestText) return wrongFrom(start);
      // The added 1 is for the closing 0: 'abc' has length 4.
      return Typed{FieldType::String, uint32_t(text->size() + 1)};
    }
    if (!rest_.empty() && (isAsciiDigit(rest_[0]) || rest_[0] == '.')) return number();
    // A quoted name is never taken for a function.
    const bool mayBeFunction = !rest_.empty() && beginsName(rest_[0]);
    const auto first = name();
    if (!first) return {};
    Parsed found;
    if (take(".")) {
      const auto second = name();
      found = second ? column(&*first, *second) : std::nullopt;
    } else {
      // A name before a parenthesis can only be a function. Any other is tried as a column first,
      // so a column hides a function of the same name that is called without parentheses.
      if (!comes("(")) found = column(nullptr, *first);
      if (!found && mayBeFunction) return call(first->text, start);
    }
    return found ? found : wrongFrom(start);
  }

  Parsed closedBy(std::string_view sign, Parsed inside) {
    // The inside has already been read when this runs, as it is an argument of the call.
    return inside && take(sign) ? inside : std::nullopt;
  }

  Parsed number() {
    // No spaces are skipped within a number. "5." and ".5" pass; a lone "." has no digits and
    // fails, and so does "1e".
    size_t digits = takeWhile(isAsciiDigit).size();
    if (rest_.starts_with('.')) {
      rest_.remove_prefix(1);
      digits += takeWhile(isAsciiDigit).size();
    }
    if (rest_.starts_with('e') || rest_.starts_with('E')) {
      rest_.remove_prefix(rest_.size() > 1 && (rest_[1] == '+' || rest_[1] == '-') ? 2 : 1);
      if (takeWhile(isAsciiDigit).empty()) return {};
    }
    return digits ? Parsed(Typed{FieldType::Number}) : std::nullopt;
  }

  Parsed escape() {
    constexpr std::pair<std::string_view, FieldType> kLiterals[] = {
        {"d", FieldType::Date}, {"t", FieldType::Time}, {"ts", FieldType::DateTime}};
    const std::string_view kind = word();
    skipSpace();
    // The start is taken before word() moves on, so an unknown function is reported from its name.
    // For the literals below, the text between the quotes is not examined.
    if (const std::string_view start = rest_; sameName(kind, "fn")) return call(word(), start, true);
    for (auto [letters, type] : kLiterals)
      if (sameName(kind, letters) && take("'") && quotedUpTo('\'')) return Typed{type};
    return {};
  }

  // Finds a column. Without a table's name, only one table may have a column of that name.
  Parsed column(const Name* tableName, const Name& columnName) {
    const DBColumnInfo* found = nullptr;
    std::string fullName;
    for (const DBTableInfo& table : tables_) {
      if (tableName && !tableName->isFor(table.alias)) continue;
      for (const DBColumnInfo& one : table.columns) {
        if (!columnName.isFor(one.name)) continue;
        // A second match makes the name ambiguous: with ID in two tables, ID alone is refused,
        // while Orders.ID is found.
        if (std::exchange(found, &one)) return {};
        fullName = table.alias + "." + one.name;
      }
    }
    if (!found || !isOffered(found->type)) return {};
    // Each column is listed once, in the database's spelling and not in that of the text.
    if (!std::ranges::count(fields_, fullName)) fields_.push_back(std::move(fullName));
    return Typed{found->type, found->length};
  }

  // A name may stand for several functions that differ in their arguments. `start` is where the call begins.
  Parsed call(std::string_view functionName, std::string_view start, bool escaped = false) {
    std::vector<const DBScalarFunction*> named;
    const bool hasParentheses = take("(");
    for (const DBScalarFunction& f : functions_)
      if (f.group != DBScalarFunction::Aggregate && f.escaped == escaped &&
          f.withoutParentheses != hasParentheses && sameName(f.name, functionName))
        named.push_back(&f);
    if (named.empty()) return wrongFrom(start);

    std::vector<Typed> arguments;
    if (hasParentheses && !take(")")) {
      do {
        // Named values are tried first, or such a word would be looked up as a column. Their type,
        // Unknown, suits whatever the function wants.
        const Parsed argument = takeNamedValue(named) ? Typed{FieldType::Unknown} : expression();
        if (!argument) return {};
        arguments.push_back(*argument);
      } while (take(","));
      if (!take(")")) return {};
    }
    auto suits = [](Typed given, FieldType wanted) {
      return given.type == FieldType::Unknown || fits(given.type, wanted);
    };
    for (const DBScalarFunction* f : named) {
      // The number of arguments must agree too. The first function that suits decides, even if its
      // result is then refused.
      if (!std::ranges::equal(arguments, f->arguments, suits)) continue;
      if (f->result != FieldType::Unknown)
        return isOffered(f->result) ? Parsed(Typed{f->result, lengthOfResult(arguments)}) : std::nullopt;
      // What a conversion gives depends on the server's names for its types.
      if (arguments.empty() || !f->namedValues.empty()) return {};
      // The result follows the arguments: the first one, merged with each later one declared
      // Unknown. Currency and a number give Currency; strings of 11 and 31 give 31.
      Parsed result = arguments[0];
      for (size_t i = 1; i < arguments.size() && result; ++i)
        if (f->arguments[i] == FieldType::Unknown) result = either(*result, arguments[i]);
      return result;
    }
    return wrongFrom(start);
  }

  // There is room for all texts that the function gets.
  static uint32_t lengthOfResult(const std::vector<Typed>& arguments) {
    uint32_t length = 1;
    // Lengths 200 and 101 give 1 + 199 + 100 = 300, while 11 and 11 give 21, which is raised to
    // 255. A length of 0 is skipped, as subtracting 1 would wrap.
    for (const Typed& argument : arguments)
      if (argument.type == FieldType::String && argument.length) length += argument.length - 1;
    return std::clamp(length, kTextOfUnknownLength, kLongestText);
  }

  bool takeNamedValue(const std::vector<const DBScalarFunction*>& functions) {
    const std::string_view before = rest_, given = word();
    for (const DBScalarFunction* f : functions)
      for (const std::string& value : f->namedValues)
        if (!given.empty() && sameName(value, given)) return true;
    // The word is put back, because expression() has to read it next.
    rest_ = before;
    return false;
  }

  std::string_view rest_;
  const size_t length_;
  std::span<const DBTableInfo> tables_;
  std::span<const DBScalarFunction> functions_;
  std::vector<std::string> fields_;
  int depth_ = 0;
};

}  // namespace

SQLExpressionResult parseSQLExpression(std::string_view text, std::span<const DBTableInfo> tables,
                                       std::span<const DBScalarFunction> functions) {
  // Memory can run out while names are copied, and the exception passes through here; Build()
  // makes the call inside guarded().
  return Parser(text, tables, functions).whole();
}

}  // namespace vr
