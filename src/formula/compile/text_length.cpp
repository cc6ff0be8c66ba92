/*
 * Estimates for each node that gives a text or an array of texts how long the text can become,
 * counting one more for its end, and stores this in the node. Children are finished before their
 * parents, so a node's length follows from those below it; literals and fields bring theirs along.
 * Estimation also remembers what local variables hold as the walk goes through the formula. For a
 * function call it uses the function's entry in the table of builtins, which can be one of the
 * textLength functions at the end; these read the arguments through Arguments.
 */
#include "formula/compile/text_length.h"

#include <algorithm>
#include <unordered_map>

#include "formula/builtins/builtin.h"
#include "formula/builtins/picture.h"
#include "formula/error.h"
#include "framework/base/text.h"
#include "values/default_format.h"

namespace vr {
namespace {

using N = FLNodeKind;

// Stands for an unknown length and is also the limit for known ones.
constexpr uint32_t kAny = kFLAnyTextLength;
constexpr uint32_t kOneCharacter = 2;  // with the end

// Takes 64 bits, so that a sum or product cannot wrap round to a small number before it is
// limited.
uint32_t capped(uint64_t length) {
  return uint32_t(std::min<uint64_t>(length, kAny));
}

bool holdsText(const FLParseNode& node) {
  return node.type == FLValueType::String || node.type == FLValueType::StringArray;
}

// Items that are no texts are passed over. If no text is left, nothing is known and the answer is
// kAny.
uint32_t longestOf(const FLParseNode* list) {
  uint32_t longest = 0;
  for (const FLParseNode* item : FLListItems(list))
    if (holdsText(*item)) longest = std::max(longest, item->length);
  return longest ? longest : kAny;
}

uint32_t joinedLength(const FLParseNode& left, const FLParseNode& right) {
  // An array's length is that of its longest element, so adding elements takes the larger of the
  // two and not the sum.
  if (left.type == FLValueType::StringArray) return std::max(left.length, right.length);
  // Both lengths count an end and the result has one: lengths 6 and 4 give 9, which is 8
  // characters and the end.
  return holdsText(left) && holdsText(right) ? capped(uint64_t(left.length) + right.length - 1) : kAny;
}

uint32_t subscriptedLength(const FLParseNode& base, const FLParseNode& index) {
  // An element of an array can be as long as the longest.
  if (base.type != FLValueType::String) return base.length;
  if (index.type == FLValueType::Number) return kOneCharacter;
  if (!index.is(N::IntegerRangeLiteral)) return base.length;
  // The bounds may stand in either order. For 2 to 4 in a text of length 10 the result is 4: three
  // characters and the end. A bound below 1 or past the last character leaves the length of the
  // whole text.
  const auto [first, last] = std::minmax({index.value().lower().integer(), index.value().upper().integer()});
  return first > 0 && uint32_t(last) < base.length ? uint32_t(last - first) + 2 : base.length;
}

// Follows the lengths of local variables through the text. Others may have been assigned anywhere.
class Estimation {
 public:
  FLWalk enter(const FLParseNode& node) {
    // leave() takes this back, so the depths tell how many loops and branches enclose the node
    // being visited.
    if (uint32_t* depth = depthOf(node)) ++*depth;
    return FLWalk::Children;
  }

  bool leave(FLParseNode& node) {
    // Must happen before nodes of other types are passed over, or the depth would stay raised
    // after a loop, whose type is Boolean.
    if (uint32_t* depth = depthOf(node)) --*depth;
    if (!holdsText(node)) return true;
    node.length = lengthOf(node);
    // No text has length 0, since even an empty one has its end. It marks a node that should not
    // give a text, and Estimate() makes an error of it.
    return node.length != 0;
  }

 private:
  uint32_t* depthOf(const FLParseNode& node) {
    switch (node.kind) {
      case N::For:
      case N::WhileLoop:
      case N::WendLoop:
      case N::DoLoop: return &loopDepth_;
      case N::ThenElse:
      case N::And:  // these three may leave out their right operand
      case N::Or:
      case N::Imp: return &branchDepth_;
      default: return nullptr;
    }
  }

  uint32_t* lengthOfLocal(const FLParseNode& node) {
    // Arrays and variables of wider scope are not followed.
    if (!node.is(N::Variable) || node.type != FLValueType::String || node.variable().scope != FLScope::Local)
      return nullptr;
    // Before its first assignment it is the empty text.
    return &localLengths_.try_emplace(lowerText(node.variable().name), 1).first->second;
  }

  uint32_t assign(const FLParseNode& target, uint32_t length) {
    // In a loop a text may grow with each turn, as in s := s + "a", so nothing is assumed. In a
    // branch the assignment may be left out: a recorded 6 stays 6 when 4 is assigned, while
    // outside of branches it becomes 4.
    if (uint32_t* recorded = lengthOfLocal(target))
      *recorded = loopDepth_ ? kAny : branchDepth_ ? std::max(*recorded, length) : length;
    return length;
  }

  // 0: no such node gives a text.
  uint32_t lengthOf(const FLParseNode& node) {
    switch (node.kind) {
      case N::StringLiteral:
      case N::Field: return node.length;
      // A variable that is not followed may hold any text.
      case N::Variable: return lengthOfLocal(node) ? *lengthOfLocal(node) : kAny;
      case N::VariableRead:
      case N::ValueToArray:
      case N::ReDimPreserve: return node.left->length;
      // The value of these nodes is that of their right child; for If this is the ThenElse with
      // both branches.
      case N::Sequence:
      case N::If:
      case N::AssignElement:
      case N::PreviousValue:
      case N::NextValue: return node.right->length;
      case N::ThenElse: return std::max(node.left->length, node.right->length);
      case N::Assign: return assign(*node.left, node.right->length);
      case N::Add:
      case N::ConcatText: return joinedLength(*node.left, *node.right);
      case N::Subscript:
      case N::VariableSubscript: return subscriptedLength(*node.left, *node.right);
      case N::ArrayLiteral: return longestOf(node.left.get());
      // The elements are new and empty, so just the end counts. ReDimPreserve keeps the old
      // elements and with them the old length.
      case N::ReDim: return 1;
      case N::AlertMessage: return kAny;
      case N::FunctionCall: {
        const auto estimate = FLFindBuiltin(node.function().id)->textLength;
        // A function without an estimate gives 0, which becomes an error.
        return estimate ? estimate(node) : 0;
      }
      default: return 0;
    }
  }

  std::unordered_map<std::string, uint32_t> localLengths_;  // by name, in lower case
  uint32_t loopDepth_ = 0, branchDepth_ = 0;
};

// ---- Arguments. Of one that is not given as little is known as of one that is no literal.

class Arguments {
 public:
  explicit Arguments(const FLParseNode& call) : items_(FLListItems(call.right.get())) {}
  size_t size() const { return items_.size(); }
  // Does not check the index, unlike the methods below: use it only for arguments that the
  // function requires.
  const FLParseNode& operator[](size_t i) const { return *items_[i]; }

  // A count or a position; what is negative fails when the call runs. The check of some calls has turned
  // whole literals into an IntegerLiteral: see "Ni" in builtins/builtin.h.
  std::optional<uint32_t> whole(size_t i, N literal = N::NumberLiteral) const {
    // The kind of literal must be exactly the one asked for; a whole number under the other kind
    // counts as unknown.
    if (i >= size() || !items_[i]->is(literal)) return {};
    return uint32_t(std::max(FLRoundToWhole(items_[i]->value()), 0));
  }
  const FLRunValue* text(size_t i) const {
    return i < size() && items_[i]->is(N::StringLiteral) ? &items_[i]->value() : nullptr;
  }
  uint32_t characters(size_t i, uint32_t assumed) const { return text(i) ? text(i)->length() : assumed; }
  // Whether a picture is no literal, and so may be any text.
  bool isTextOfRecord(size_t i) const { return i < size() && holdsText(*items_[i]) && !text(i); }
  // The most characters that a text in this argument can have.
  uint32_t mostCharacters(size_t i, uint32_t unlessGiven) const {
    // The node's length includes the end, which is taken off here.
    return i < size() && holdsText(*items_[i]) ? items_[i]->length - 1 : unlessGiven;
  }

 private:
  std::vector<const FLParseNode*> items_;
};

// ---- ToText. Widths do not count the end. A result that is longer than its estimate is cut (StoreResult in
// run/evaluator.cpp), so the constants give way to longer texts that the region or the user has chosen.

uint32_t charactersOf(std::initializer_list<std::string_view> texts) {
  uint32_t sum = 0;
  for (std::string_view text : texts) sum += uint32_t(QMString::GetLength(text));
  return sum;
}

// Adds up signs, digits with their separators, and decimals. A Number without further arguments
// gives 7 + (18 + 5 * 5 + 15) + 10 = 75 under a format whose own texts are short.
uint64_t amountWidth(const Arguments& arguments) {
  constexpr uint32_t kNumberSigns = 7, kCurrencySigns = 12, kWholeDigits = 18, kDecimals = 10, kGroups = 5;
  constexpr uint32_t kBrackets = 2;
  constexpr uint32_t kThousandsSeparator = 5, kDecimalSeparator = 15;

  if (arguments.isTextOfRecord(1)) return kAny;
  uint64_t wholeDigits = kWholeDigits, groups = kGroups;
  uint64_t decimals = arguments.whole(1, N::IntegerLiteral).value_or(kDecimals);
  const FLRunValue* picture = arguments.text(1);
  if (picture) {
    // In "#,##0.00" the point is at 5, so there are 8 - 1 - 5 = 2 decimals and one group; the
    // whole digits stay at 18, as the picture only raises them.
    const int32_t point = QMString::FindChar(picture->text(), '.');
    if (point == kNotFound) return kAny;
    wholeDigits = std::max(kWholeDigits, uint32_t(point));
    decimals = picture->length() - 1 - uint32_t(point);
    groups = uint64_t(std::ranges::count(picture->text(), ','));
  }
  // With a picture, the arguments for the separators stand one place further on.
  const size_t separators = picture ? 3 : 2;
  const bool isCurrency = arguments[0].type == FLValueType::Currency;
  const RDNumericFieldFormatInstance& format = defaultAmountFormat(isCurrency);
  const uint64_t signs = std::max(isCurrency ? kCurrencySigns : kNumberSigns,
                                  charactersOf({format.currencySymbol}) + kBrackets);
  const uint64_t digits = wholeDigits + groups * arguments.mostCharacters(separators, kThousandsSeparator) +
                          arguments.mostCharacters(separators + 1, kDecimalSeparator);
  // A text that the format shows for zero takes the place of the digits, so the longer of the two
  // counts.
  const uint64_t zero =
      format.zeroValueString == kDefaultFormatName ? 0 : charactersOf({format.zeroValueString});
  return signs + std::max(digits, zero) + decimals;
}

uint32_t dateWidth(const RDDateFieldFormatInstance& date) {
  constexpr uint32_t kUsual = 60, kParts = 45;
  // The separators matter only when they are unusually long: 20 characters in all give 65 instead
  // of 60.
  return std::max(kUsual, kParts + charactersOf({date.prefixSeparator, date.firstSeparator,
                                                 date.secondSeparator, date.suffixSeparator,
                                                 date.dayOfWeekSeparator}));
}

uint32_t timeWidth(const RDFieldFormatInstance& format) {
  constexpr uint32_t kUsual = 20, kParts = 6;
  return std::max(kUsual, kParts + charactersOf({format.time->hourMinuteSeparator,
                                                 format.time->minuteSecondSeparator,
                                                 format.dateTime->separator}));
}

uint64_t dateOrTimeWidth(const Arguments& arguments) {
  constexpr uint32_t kDesignator = 10;

  if (arguments.isTextOfRecord(1)) return kAny;
  const FLRunValue* picture = arguments.text(1);
  // A DateTime is neither Time nor Date, so both are true for it.
  const bool dates = arguments[0].type != FLValueType::Time, times = arguments[0].type != FLValueType::Date;
  const RDFieldFormatInstance& format =
      defaultFormatFor(picture || !dates ? FieldType::Time : times ? FieldType::DateTime : FieldType::Date);
  const auto designator = [&](size_t argument, const std::string& usual) {
    // A text given as argument decides alone; without one the format's own text counts, but at
    // least 10.
    return arguments.mostCharacters(argument, std::max(kDesignator, charactersOf({usual})));
  };
  const uint32_t longest =
      times ? std::max(designator(2, format.time->amString), designator(3, format.time->pmString)) : 0;
  if (picture) return FLEstimatePictureLength(picture->text(), longest, dates, times);
  // A DateTime with short separators and designators gives 60 + 20 + 10 = 90.
  return (dates ? dateWidth(*format.date) : 0) + (times ? timeWidth(format) + longest : 0);
}

}  // namespace

ErrorCode FLStringLengthEstimator::Estimate(FLFormula& formula, FLNodePtr& tree) {
  Estimation estimation;
  FLFirstError first;
  FLWalkTree(
      tree, [&](FLNodePtr& node) { return estimation.enter(*node); },
      [&](FLNodePtr& node) {
        // The error is placed at the start of the node whose length came out as 0.
        return estimation.leave(*node) || first.Fail(error::badParseTree, &formula, node->start);
      });
  return first.code;
}

namespace textLength {

uint32_t any(const FLParseNode&) {
  return kAny;
}

// The length that the call already had is kept, so it must have been set before this walk.
uint32_t asChecked(const FLParseNode& call) {
  return call.length;
}

uint32_t firstArgument(const FLParseNode& call) {
  // For functions whose result is never longer than their first argument, which must be there.
  return Arguments(call)[0].length;
}

uint32_t longestArgument(const FLParseNode& call) {
  return longestOf(call.right.get());
}

uint32_t character(const FLParseNode&) {
  return kOneCharacter;
}

uint32_t calendarName(const FLParseNode&) {
  constexpr uint32_t kUsual = 25;
  // A name has to fit with its end, so longer names raise the usual limit.
  return std::max(kUsual, FLLongestCalendarName() + 1);
}

// Not capped as the others are: 256 is a length of its own (kLongestResult in compiler.cpp).
uint32_t leftOrRight(const FLParseNode& call) {
  const auto count = Arguments(call).whole(1);
  // Left(s, 5) gives 6, however short s may be.
  return count ? *count + 1 : kAny;
}

uint32_t space(const FLParseNode& call) {
  const auto count = Arguments(call).whole(0);
  // The count is at most the largest int32_t, so adding 1 cannot overflow before the limit
  // applies.
  return count ? capped(*count + 1) : kAny;
}

uint32_t replicateString(const FLParseNode& call) {
  const Arguments arguments(call);
  const auto count = arguments.whole(1, N::IntegerLiteral);
  // A text of length 3 repeated 4 times gives 2 * 4 + 1 = 9: the end is taken off first and added
  // once.
  return count ? capped(uint64_t(arguments[0].length - 1) * *count + 1) : kAny;
}

uint32_t mid(const FLParseNode& call) {
  const Arguments arguments(call);
  const auto start = arguments.whole(1), count = arguments.whole(2);
  // A count that is given but no literal makes the result unknown; one that is left out means the
  // rest of the text.
  if (!start || (arguments.size() > 2 && !count)) return kAny;
  const uint32_t length = arguments[0].length;
  // From position 4 of a text of length 11 there remain 7 characters and the end, so 8. A start
  // behind the text leaves only the end.
  const uint32_t rest = *start > length ? 1 : length - *start + 1;
  return count ? std::min(*count + 1, rest) : rest;
}

// The shorter the text that is sought, the more often it can be found.
uint32_t replace(const FLParseNode& call) {
  const Arguments arguments(call);
  // A sought text that is no literal is taken to be one character long, which is the worst case.
  const uint64_t text = arguments[0].length - 1, sought = arguments.characters(1, 1);
  const uint64_t replacement = arguments[2].length - 1;
  // Such a replacement cannot make the text longer.
  if (!sought || sought >= replacement) return arguments[0].length;
  // 10 characters with 3 sought and 5 put in their place: three finds give 15, one character is
  // left over, and with the end it is 17.
  return capped(text / sought * replacement + text % sought + 1);
}

uint32_t toText(const FLParseNode& call) {
  constexpr uint32_t kBoolean = 15;
  const Arguments arguments(call);
  switch (arguments[0].type) {
    case FLValueType::Boolean: return kBoolean;
    // Only a literal has a known length here.
    case FLValueType::String: return capped(arguments.characters(0, kAny) + 1);
    case FLValueType::Number:
    // The widths can be kAny already, so the end is added before the limit is applied.
    case FLValueType::Currency: return capped(amountWidth(arguments) + 1);
    default: return capped(dateOrTimeWidth(arguments) + 1);
  }
}

}  // namespace textLength
}  // namespace vr
