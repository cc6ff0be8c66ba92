/*
 * Creates the nodes of the tree, turns them into literals, and reads and deletes long chains
 * without recursion. SetLiteral is where a node becomes a literal, whether it is new or folded, so
 * kind, type and length agree with the value. The Fold methods first compute a value from literal
 * children and change the node only if that succeeds. They don't descend, so inner calls must be
 * folded before outer ones.
 */
#include "formula/parse/node.h"

#include <cmath>

#include "values/date_text.h"

namespace vr {
namespace {

using N = FLNodeKind;

struct LiteralKinds {
  N scalar, range;
};
// The kinds of literals, by FLRunKind up to String.
constexpr LiteralKinds kLiteralKinds[] = {
    {N::Invalid, N::Invalid},
    {N::NumberLiteral, N::NumberRangeLiteral},
    {N::NumberLiteral, N::NumberRangeLiteral},
    {N::IntegerLiteral, N::IntegerRangeLiteral},
    {N::BooleanLiteral, N::Invalid},
    {N::DateLiteral, N::DateRangeLiteral},
    {N::TimeLiteral, N::TimeRangeLiteral},
    {N::DateTimeLiteral, N::DateTimeRangeLiteral},
    {N::StringLiteral, N::StringRangeLiteral},
};
// Catches a missing or surplus row, but not a wrong order: the rows are found by the number of the
// FLRunKind.
static_assert(std::size(kLiteralKinds) == size_t(FLRunKind::String) + 1);

// A range takes its kind from its lower bound, which must therefore be of a kind up to String.
// Larger kinds of plain values give Invalid.
N literalKindOf(const FLRunValue& value) {
  if (value.is(FLRunKind::Range)) return kLiteralKinds[size_t(value.lower().kind())].range;
  return value.kind() <= FLRunKind::String ? kLiteralKinds[size_t(value.kind())].scalar : N::Invalid;
}

// Turns the tree until its top has no left child, so that every node ends without children.
void deleteTree(FLNodePtr top) {
  while (top) {
    if (FLNodePtr left = std::move(top->left)) {
      // Sequence(Sequence(a, b), c) becomes Sequence(a, Sequence(b, c)): the left child moves to
      // the top, and the old top takes over its right child.
      top->left = std::move(left->right);
      left->right = std::move(top);
      top = std::move(left);
    } else {
      // The right child is released before the old top is deleted. So the destructor that runs
      // here finds no children, and the calls don't nest.
      top = std::move(top->right);
    }
  }
}

template <class Data>
FLNodePtr createLeaf(N kind, Data data, uint32_t start, uint32_t end) {
  FLNodePtr node = FLParseNode::Create(kind, start, end);
  node->data = std::move(data);
  return node;
}

// Takes null as well. An IntegerLiteral gives nothing, so a number that is already folded isn't
// folded again.
std::optional<int32_t> wholeNumberOf(const FLParseNode* node) {
  return node && node->is(N::NumberLiteral) ? FLExactInteger(node->value().scaled()) : std::nullopt;
}

// ---- Dates and times that are made of literals

using Arguments = std::span<const FLParseNode* const>;

// Reads only the first three parts, so the six of a date-time can be passed whole. At least three
// must be there.
std::optional<int32_t> dayOfParts(Arguments parts) {
  const auto year = wholeNumberOf(parts[0]), month = wholeNumberOf(parts[1]), day = wholeNumberOf(parts[2]);
  if (!year || !month || !day) return {};
  // Must come before the test of the year, which would refuse 0. Here kNoDate is a valid result;
  // further down it means that the parts make no date.
  if (*year == 0 && *month == 0 && *day == 0) return kNoDate;
  if (*year < 1 || *year > 9999) return {};
  const int32_t number = QMDateToDayNumber(*year, *month, *day);
  return number == kNoDate ? std::nullopt : std::optional(number);
}

std::optional<int32_t> secondsOfParts(Arguments parts) {
  const auto hour = wholeNumberOf(parts[0]), minute = wholeNumberOf(parts[1]),
             second = wholeNumberOf(parts[2]);
  if (!hour || !minute || !second) return {};
  const int32_t seconds = QMTimeToSeconds(*hour, *minute, *second);
  return seconds == kNoTime ? std::nullopt : std::optional(seconds);
}

// A date literal gives nothing here, so CDate of one stays a call.
std::optional<DateTime> momentOf(const FLParseNode& literal) {
  switch (literal.kind) {
    case N::NumberLiteral: return FLDateTimeOfDays(literal.value().amount());
    // The text is read by the user's regional settings at the moment of folding, and the literal
    // keeps that result.
    case N::StringLiteral:
      return FLParseDateTime(literal.value().text(), FLDateTextMode::DateAndTime, LOCALE_USER_DEFAULT);
    case N::DateTimeLiteral: return literal.value().when();
    default: return {};
  }
}

// An empty value tells FoldDateCall to leave the call as it is.
FLRunValue foldDate(Arguments arguments) {
  if (arguments.size() == 1)
    if (const auto when = momentOf(*arguments[0])) return FLRunValue::Date(when->day);
  if (arguments.size() == 3)
    if (const auto day = dayOfParts(arguments)) return FLRunValue::Date(*day);
  return {};
}

FLRunValue foldTime(Arguments arguments) {
  if (arguments.size() == 1) {
    // Only the fraction of a day counts for a time: 2.75 is taken as 0.75.
    const FLParseNode& only = *arguments[0];
    const auto when =
        only.is(N::NumberLiteral) ? FLDateTimeOfDays(std::fmod(only.value().amount(), 1)) : momentOf(only);
    if (when) return FLRunValue::Time(when->seconds);
  }
  if (arguments.size() == 3)
    if (const auto seconds = secondsOfParts(arguments)) return FLRunValue::Time(*seconds);
  return {};
}

FLRunValue foldDateTime(Arguments arguments) {
  const size_t count = arguments.size();
  if (count == 3 || count == 6) {
    // With three arguments seconds is an optional that holds 0, not an empty one, so the date
    // begins at midnight.
    const auto day = dayOfParts(arguments), seconds = count == 6 ? secondsOfParts(arguments.last(3)) : 0;
    return day && seconds ? FLRunValue::DateTime({*day, *seconds}) : FLRunValue();
  }
  // Holds for CDateTime(CDate(2024, 1, 31), CTime(8, 0, 0)) only once both inner calls have become
  // literals.
  if (count == 2 && arguments[0]->is(N::DateLiteral) && arguments[1]->is(N::TimeLiteral))
    return FLRunValue::DateTime({arguments[0]->value().day(), arguments[1]->value().seconds()});
  if (count != 1 || arguments[0]->is(N::DateTimeLiteral)) return {};  // CDateTime takes no date-time
  if (arguments[0]->is(N::DateLiteral)) return FLRunValue::DateTime({arguments[0]->value().day(), 0});
  const auto when = momentOf(*arguments[0]);
  return when ? FLRunValue::DateTime(*when) : FLRunValue();
}

}  // namespace

// ---- Nodes

FLParseNode::~FLParseNode() {
  // Each child is emptied by a loop, so the members that are destroyed afterwards are null.
  deleteTree(std::move(left));
  deleteTree(std::move(right));
}

FLNodePtr FLParseNode::Create(FLNodeKind kind, uint32_t start, uint32_t end, FLNodePtr left,
                              FLNodePtr right) {
  auto node = std::make_unique<FLParseNode>();
  node->kind = kind;
  node->start = start;
  node->end = end;
  node->left = std::move(left);
  node->right = std::move(right);
  return node;
}

// Invalid is only a placeholder; SetLiteral sets the kind from the value.
FLNodePtr FLParseNode::CreateLiteral(FLRunValue value, uint32_t start, uint32_t end) {
  FLNodePtr node = Create(N::Invalid, start, end);
  node->SetLiteral(std::move(value));
  return node;
}

FLNodePtr FLParseNode::CreateField(FLField& field, uint32_t start, uint32_t end) {
  return createLeaf(N::Field, FLFieldRef(&field), start, end);
}

FLNodePtr FLParseNode::CreateAlert(FLAlert& alert, uint32_t start, uint32_t end) {
  return createLeaf(N::Alert, FLAlertRef(&alert), start, end);
}

FLNodePtr FLParseNode::CreateVariable(FLVariableName name, FLValueType type, uint32_t start, uint32_t end) {
  FLNodePtr node = createLeaf(N::Variable, std::move(name), start, end);
  node->type = type;
  return node;
}

// Copying a node that needs its children, such as a FunctionCall, would give an incomplete one.
FLNodePtr FLParseNode::CopyLeaf() const {
  FLNodePtr copy = createLeaf(kind, data, start, end);
  copy->type = type;
  copy->length = length;
  return copy;
}

// Takes the value by copy or move, so it doesn't depend on the children that are dropped here. The
// position stays, and still points at the text that was folded.
void FLParseNode::SetLiteral(FLRunValue literal) {
  kind = literalKindOf(literal);
  type = FLTypeOfValue(literal);
  // A text of 3 characters gives 4, an empty one 1, and a range of texts 0. It must be read before
  // the value is moved away.
  length = literal.is(FLRunKind::String) ? literal.length() + 1 : 0;
  data = std::move(literal);
  left = nullptr;
  right = nullptr;
}

bool FLParseNode::FoldInteger() {
  const auto whole = wholeNumberOf(this);
  if (whole) SetLiteral(FLRunValue::Integer(*whole));
  return whole.has_value();
}

// The children may be missing, since wholeNumberOf takes null. The forms that leave out a bound,
// such as _to, are not folded.
bool FLParseNode::FoldIntegerRange() {
  const auto lower = wholeNumberOf(left.get()), upper = wholeNumberOf(right.get());
  if (!is(N::To) || !lower || !upper) return false;
  SetLiteral(FLRunValue::Range(FLRunValue::Integer(*lower), FLRunValue::Integer(*upper)));
  return true;
}

bool FLParseNode::FoldDateCall() {
  if (!is(N::FunctionCall)) return false;
  // These point into the tree and are invalid once SetLiteral has dropped the children.
  const auto arguments = FLListItems(right.get());
  FLRunValue folded;
  switch (function().id) {
    case FLFunctionId::CDate: folded = foldDate(arguments); break;
    case FLFunctionId::CTime: folded = foldTime(arguments); break;
    case FLFunctionId::CDateTime: folded = foldDateTime(arguments); break;
    default: break;
  }
  if (!folded) return false;
  SetLiteral(std::move(folded));
  return true;
}

// ---- Lists

size_t FLCountList(const FLParseNode* list) {
  // List(a, List(b, c)) counts 3: one for each cell and one for the item that ends the chain.
  size_t count = 0;
  for (; list; list = list->is(N::List) ? list->right.get() : nullptr) ++count;
  return count;
}

// The slots lie inside the list's own nodes. Items may be replaced through them, but replacing a
// List cell invalidates the slots behind it.
std::vector<FLNodePtr*> FLSplitList(FLNodePtr& list) {
  std::vector<FLNodePtr*> slots;
  FLNodePtr* rest = &list;
  for (; *rest && (*rest)->is(N::List); rest = &(*rest)->right) slots.push_back(&(*rest)->left);
  // The last item sits directly in the right child of the last cell, or in the given slot if there
  // is only one item.
  if (*rest) slots.push_back(rest);
  return slots;
}

// A last item that is itself a List would be taken for more cells of this one.
std::vector<const FLParseNode*> FLListItems(const FLParseNode* list) {
  std::vector<const FLParseNode*> items;
  for (; list && list->is(N::List); list = list->right.get()) items.push_back(list->left.get());
  if (list) items.push_back(list);
  return items;
}

}  // namespace vr
