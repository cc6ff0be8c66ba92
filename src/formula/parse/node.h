// The tree into which both syntaxes are parsed. A node has at most two children; longer forms nest:
//
//   a; b; c           Sequence(Sequence(a, b), c)
//   f(a, b, c)        FunctionCall(FunctionName, List(a, List(b, c)))
//   if a then b       If(a, ThenElse(b, else part or none))
//   for i := a to b   For(List(ForAssign(i, a), b or List(b, step)), body)
//   x[i] := a         AssignElement(List(x, i), a)
//
// Chains of statements, operators, items and else-ifs make a tree as deep as its text is long. So nothing
// recurses over it: use FLWalkTree.
#pragma once
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "formula/builtins/function_id.h"
#include "formula/host.h"

namespace vr {

// The kinds up to Uda are also those of tokens; many of them never stand in a tree. The numbers are stored
// nowhere, but the order matters: parser and substituter ask for ranges of kinds.
// clang-format off
enum class FLNodeKind : int32_t {
  Invalid = 0, EndOfText = 1,
  NumberLiteral = 3, BooleanLiteral, StringLiteral, DateTimeLiteral, Field, FunctionName,
  Identifier, Variable,
  Shared = 11, Global, Local, Dim, As,
  NumberWord = 16, CurrencyWord, BooleanWord, DateWord, TimeWord, DateTimeWord, StringWord,
  RangeWord, ArrayWord,
  Assign = 25, Sequence, OpenParenthesis, CloseParenthesis, OpenBracket, CloseBracket, List,
  Percent = 32, Not, Multiply, Divide, Power, IntDivide, Mod, ConcatText, Add, Subtract,
  ToCurrency = 42,                                          // "$", and the conversion of a number
  To = 43, ToWithoutLower, ToWithoutUpper, ToWithoutBoth,   // to  _to  to_  _to_
  UpTo = 47, UpToWithoutUpper, UpFrom, UpFromWithoutLower,  // upTo  upTo_  upFrom  upFrom_
  Is = 51, In, Less, Greater, GreaterOrEqual, LessOrEqual, Equal, NotEqual, And, Or, Xor, Eqv, Imp,
  If = 64, Then, Else, ElseIf, End, Do, For, While, Until, Loop, Exit, Wend, Next, Step, Select,
  Case, Default,
  Rem = 81, Let, Call, LineEnd, Colon, Like, StartsWith, ReDim, ReDimPreserve, Uda,

  // Made by the checker. VariableRead has its variable on the left; the others were calls, and have their
  // Field or Alert on the right.
  VariableRead = 91, EvaluateAfter, PreviousValue, NextValue, PreviousIsNull, IsNull, NextIsNull,
  IsAlertEnabled = 98, IsAlertTriggered, AlertMessage, Alert,

  IntegerLiteral = 102, DateLiteral, TimeLiteral,
  NumberRangeLiteral = 105, StringRangeLiteral, IntegerRangeLiteral, DateRangeLiteral, TimeRangeLiteral,
  DateTimeRangeLiteral,

  ArrayLiteral = 111, FunctionCall, Subscript, VariableSubscript, AssignElement, UnaryPlus,
  UnaryMinus, ThenElse,
  WhileLoop = 119,  // condition, body
  WendLoop = 120,  // like WhileLoop, but an exit in it leaves the loop around it
  DoLoop = 121,     // body, condition
  ExitWhile = 122, ExitFor, ForAssign,

  // Conversions of their left child. Nothing makes a DateToDateTimeEnd.
  ValueToRange = 125, ValueToArray, ArrayToRangeArray,
  NumberRangeToCurrencyRange = 128, NumberArrayToCurrencyArray, NumberRangeArrayToCurrencyRangeArray,
  DateToDateTimeStart = 131, DateToDateTimeEnd, DateRangeToDateTimeRange, DateArrayToDateTimeArray,
  DateRangeArrayToDateTimeRangeArray,
};
// clang-format on

enum class FLScope : int32_t { Shared = 0, Global = 1, Local = 2 };

struct FLVariableName {  // An Identifier node has one too.
  std::string name;
  FLScope scope = FLScope::Global;
};
struct FLFunctionRef {
  FLFunctionId id;
  uint16_t userFunction = 0;  // its index, for FLFunctionId::UserFunction
};

struct FLParseNode;
using FLNodePtr = std::unique_ptr<FLParseNode>;  // a reference to one is a slot, whose node may be replaced

struct FLParseNode {
  FLNodeKind kind = FLNodeKind::Invalid;
  FLValueType type = FLValueType::None;
  uint32_t length = 0;          // For a text: the most characters that it can have, and one for its end.
  uint32_t start = 0, end = 0;  // bytes of the formula's text
  FLNodePtr left, right;
  std::variant<std::monostate, FLRunValue, FLVariableName, FLFunctionRef, FLFieldRef, FLAlertRef> data;

  FLParseNode() = default;
  FLParseNode(FLParseNode&&) = default;
  FLParseNode& operator=(FLParseNode&&) = default;
  ~FLParseNode();  // Does not recurse, so the tree may be deep.

  static FLNodePtr Create(FLNodeKind, uint32_t start, uint32_t end, FLNodePtr left = {},
                          FLNodePtr right = {});
  // Takes a scalar or a range. Kind, type and length follow from the value.
  static FLNodePtr CreateLiteral(FLRunValue, uint32_t start, uint32_t end);
  static FLNodePtr CreateField(FLField&, uint32_t start, uint32_t end);
  static FLNodePtr CreateAlert(FLAlert&, uint32_t start, uint32_t end);
  static FLNodePtr CreateVariable(FLVariableName, FLValueType, uint32_t start, uint32_t end);
  FLNodePtr CopyLeaf() const;   // Copies all but the children.
  void SetLiteral(FLRunValue);  // The node becomes a literal where it stands, and loses its children.

  bool is(FLNodeKind k) const { return kind == k; }
  bool IsConstant() const { return std::holds_alternative<FLRunValue>(data); }

  // ---- Each is asked only of the nodes that have it.
  const FLRunValue& value() const { return std::get<FLRunValue>(data); }
  const FLVariableName& variable() const { return std::get<FLVariableName>(data); }
  FLField& field() const { return *std::get<FLFieldRef>(data).get(); }
  FLAlert& alert() const { return *std::get<FLAlertRef>(data); }
  FLFunctionRef function() const {  // For a FunctionName, or its FunctionCall.
    return std::get<FLFunctionRef>(is(FLNodeKind::FunctionCall) ? left->data : data);
  }

  // ---- Each answers whether it changed the node.
  bool FoldInteger();       // a NumberLiteral that is whole and fits 32 bits
  bool FoldIntegerRange();  // a To between two of them
  bool FoldDateCall();      // CDate, CTime or CDateTime of literals. Also: ParseDateTimeText.
};

// ---- Lists: nothing, one item, or List cells with the rest on their right.

size_t FLCountList(const FLParseNode* list);
std::vector<FLNodePtr*> FLSplitList(FLNodePtr& list);  // the slots of its items
std::vector<const FLParseNode*> FLListItems(const FLParseNode* list);

// ---- Walking

enum class FLWalk { Children, Skip, Stop };

// Calls enter(slot) for each node, and unless that answers Skip, walks left, then right, then calls
// leave(slot). Both may replace the node in the slot. Answers false when enter said Stop, or leave false.
template <class Enter, class Leave>
bool FLWalkTree(FLNodePtr& root, Enter&& enter, Leave&& leave) {
  struct Visit {
    FLNodePtr* slot;
    bool entered;
  };
  std::vector<Visit> pending{{&root, false}};
  while (!pending.empty()) {
    const auto [slot, entered] = pending.back();
    pending.pop_back();
    if (!*slot) continue;
    if (entered) {
      if (!leave(*slot)) return false;
      continue;
    }
    const FLWalk next = enter(*slot);
    if (next == FLWalk::Stop) return false;
    if (next == FLWalk::Skip) continue;
    pending.insert(pending.end(), {{slot, true}, {&(*slot)->right, false}, {&(*slot)->left, false}});
  }
  return true;
}
template <class Enter>
bool FLWalkTree(FLNodePtr& root, Enter&& enter) {
  return FLWalkTree(root, enter, [](FLNodePtr&) { return true; });
}

}  // namespace vr
