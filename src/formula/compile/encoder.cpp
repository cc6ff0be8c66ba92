// The tree may be as deep as the text is long, so nothing here recurses. An agenda holds what is still to be
// written; a node is replaced in it by its children, instructions and labels.
//
// The evaluator trusts the code to keep its stack in order: every node leaves exactly one value, a list one
// for each item, and a missing operand is refused.
#include "formula/compile/encoder.h"

#include <algorithm>
#include <unordered_map>

#include "formula/compile/operators.h"
#include "formula/error.h"
#include "formula/variables/variable.h"

namespace vr {
namespace {

using N = FLNodeKind;
using Op = FLOpcode;

// Nodes that become one instruction whatever their types are.
struct Plain {
  N kind;
  Op opcode;
  uint8_t operand = 0;
};
// clang-format off
constexpr Plain kLiterals[] = {
    {N::NumberLiteral, Op::PushNumber},               {N::IntegerLiteral, Op::PushInteger},
    {N::BooleanLiteral, Op::PushBoolean},             {N::StringLiteral, Op::PushString},
    {N::DateLiteral, Op::PushDate},                   {N::TimeLiteral, Op::PushTime},
    {N::DateTimeLiteral, Op::PushDateTime},           {N::NumberRangeLiteral, Op::PushNumberRange},
    {N::StringRangeLiteral, Op::PushStringRange},     {N::IntegerRangeLiteral, Op::PushIntegerRange},
    {N::DateRangeLiteral, Op::PushDateRange},         {N::TimeRangeLiteral, Op::PushTimeRange},
    {N::DateTimeRangeLiteral, Op::PushDateTimeRange},
};
constexpr Plain kOfFields[] = {
    {N::PreviousValue, Op::PushPreviousFieldValue},   {N::NextValue, Op::PushNextFieldValue},
    {N::PreviousIsNull, Op::PreviousIsNull},          {N::IsNull, Op::IsNull},
    {N::NextIsNull, Op::NextIsNull},
};
constexpr Plain kOfAlerts[] = {
    {N::IsAlertEnabled, Op::IsAlertEnabled},          {N::IsAlertTriggered, Op::IsAlertTriggered},
    {N::AlertMessage, Op::AlertMessage},
};
constexpr Plain kUnary[] = {
    {N::Not, Op::Not},
    {N::UpTo, Op::MakeRange, RangeNoLower | RangeBothIncluded},
    {N::UpToWithoutUpper, Op::MakeRange, RangeNoLower | RangeLowerIncluded},
    {N::UpFrom, Op::MakeRange, RangeNoUpper | RangeBothIncluded},
    {N::UpFromWithoutLower, Op::MakeRange, RangeNoUpper | RangeUpperIncluded},
    {N::ValueToRange, Op::ValueToRange},
    {N::ValueToArray, Op::MakeArray, 1},
    {N::ArrayToRangeArray, Op::ArrayToRangeArray},
    {N::ToCurrency, Op::NumberToCurrency},
    {N::NumberRangeToCurrencyRange, Op::NumberRangeToCurrencyRange},
    {N::NumberArrayToCurrencyArray, Op::NumberArrayToCurrencyArray},
    {N::NumberRangeArrayToCurrencyRangeArray, Op::NumberRangeArrayToCurrencyRangeArray},
    {N::DateToDateTimeStart, Op::DateToDateTimeStart},
    {N::DateToDateTimeEnd, Op::DateToDateTimeEnd},
    {N::DateRangeToDateTimeRange, Op::DateRangeToDateTimeRange},
    {N::DateArrayToDateTimeArray, Op::DateArrayToDateTimeArray},
    {N::DateRangeArrayToDateTimeRangeArray, Op::DateRangeArrayToDateTimeRangeArray},
};
constexpr Plain kBinary[] = {
    {N::Power, Op::Power},
    {N::ConcatText, Op::ConcatText},
    {N::Eqv, Op::EqualBoolean},
    {N::To, Op::MakeRange, RangeBothIncluded},
    {N::ToWithoutLower, Op::MakeRange, RangeUpperIncluded},
    {N::ToWithoutUpper, Op::MakeRange, RangeLowerIncluded},
    {N::ToWithoutBoth, Op::MakeRange, 0},
};
constexpr Plain kOfVariables[] = {
    {N::Assign, Op::Assign}, {N::ForAssign, Op::Assign},
    {N::ReDim, Op::ReDim},   {N::ReDimPreserve, Op::ReDimPreserve},
};
// clang-format on

const Plain* rowOf(std::span<const Plain> rows, N kind) {
  const auto found = std::ranges::find(rows, kind, &Plain::kind);
  return found == rows.end() ? nullptr : &*found;
}

FLValueType typeOf(const FLNodePtr& node) {
  return node ? node->type : FLValueType::None;
}

constexpr uint32_t kForValues = 3;  // counter, end and step stay on the stack while the loop runs

struct Label {
  uint32_t number;
};

// Where an exit goes, and how many values the stack must hold there.
struct Exit {
  Label end;
  uint32_t depth;
};

// What surrounds a node.
struct Place {
  uint32_t depth = 0;  // values on the stack
  std::optional<Exit> whileLoop, forLoop;

  Place above(uint32_t values) const { return {depth + values, whileLoop, forLoop}; }
};

// What is wanted of a variable; for other nodes it makes no difference. Where nothing is wanted, the
// reference is pushed too, and dropped.
enum class Use { Value, Reference, Nothing };

struct Subtree {
  const FLParseNode* node;
  Place place;
  Use use = Use::Value;
};
struct Instruction {
  Op opcode;
  uint64_t operand = 0;  // A jump has its label's number here.
};
struct Nothing {};
using Task = std::variant<Subtree, Instruction, Label, Nothing>;

class Encoding {
 public:
  Encoding(FLFormulaInterface& host, FLFormula& formula, FLCode& code)
      : host_(host), formula_(formula), code_(code) {}

  ErrorCode run(const FLParseNode& root) {
    plan({Subtree{&root}, Instruction{Op::End}});
    while (!agenda_.empty() && !error_.code) {
      const Task task = agenda_.back();
      agenda_.pop_back();
      std::visit([this](const auto& what) { write(what); }, task);
    }
    for (uint32_t at : jumps_) {
      const uint32_t target = labels_[valueAs<uint32_t>(&code_.bytes[at])];
      std::memcpy(&code_.bytes[at], &target, sizeof target);
    }
    return error_.code;
  }

 private:
  // The tasks come before all that was planned earlier.
  void plan(std::initializer_list<Task> tasks) {
    agenda_.insert(agenda_.end(), std::rbegin(tasks), std::rend(tasks));
  }
  void fail(ErrorCode code) { error_.Fail(code, &formula_, position_); }

  Label newLabel() {
    labels_.push_back(0);
    return {uint32_t(labels_.size() - 1)};
  }
  static Instruction jump(Op opcode, Label to) { return {opcode, to.number}; }

  Instruction constant(Op opcode, FLRunValue value) {
    code_.constants.push_back(std::move(value));
    return {opcode, code_.constants.size() - 1};
  }
  Instruction truth(bool value) { return constant(Op::PushBoolean, FLRunValue::Boolean(value)); }

  void write(Nothing) {}
  void write(Label label) { labels_[label.number] = code_.size(); }
  void write(Instruction instruction) {
    const FLOperand operand = FLOperandOf(instruction.opcode);
    code_.bytes.push_back(uint8_t(instruction.opcode));
    if (operand == FLOperand::Target) jumps_.push_back(code_.size());
    for (uint32_t byte = 0; byte < FLOperandSize(operand); ++byte)
      code_.bytes.push_back(uint8_t(instruction.operand >> 8 * byte));
  }

  void write(const Subtree& tree) {
    if (!tree.node) return fail(error::parseTreeNotEncoded);
    const FLParseNode& node = *tree.node;
    const Place& place = tree.place;
    position_ = node.start;
    const Subtree left{node.left.get(), place}, right{node.right.get(), place.above(1)};
    const Subtree target{left.node, place, Use::Reference};

    if (node.is(N::Variable)) return writeVariable(node, tree.use);
    if (node.is(N::Sequence))
      return plan({Subtree{left.node, place, Use::Nothing}, Instruction{Op::Pop},
                   Subtree{right.node, place, tree.use}});
    if (tree.use == Use::Reference) return fail(error::parseTreeNotEncoded);

    if (auto* row = rowOf(kLiterals, node.kind)) return write(constant(row->opcode, node.value()));
    if (auto* row = rowOf(kOfFields, node.kind)) return writeField(row->opcode, right.node);
    if (auto* row = rowOf(kOfAlerts, node.kind)) return writeAlert(row->opcode, right.node);
    if (auto* row = rowOf(kUnary, node.kind)) return plan({left, Instruction{row->opcode, row->operand}});
    if (auto* row = rowOf(kBinary, node.kind))
      return plan({left, right, Instruction{row->opcode, row->operand}});
    if (auto* row = rowOf(kOfVariables, node.kind)) return plan({target, right, Instruction{row->opcode}});

    switch (node.kind) {
      case N::Field: return writeField(Op::PushFieldValue, &node);
      case N::EvaluateAfter: return writeEvaluateAfter(right.node);
      case N::VariableRead:
      case N::UnaryPlus: return plan({left});
      case N::List: return plan({left, right});
      case N::ArrayLiteral: return plan({left, Instruction{Op::MakeArray, FLCountList(left.node)}});
      case N::FunctionCall: return planCall(node, place);
      case N::AssignElement: return planElementAssignment(node, place);
      case N::And:
      case N::Or:
      case N::Xor:
      case N::Imp: return planLogic(node, place);
      case N::If: return planIf(node, place);
      case N::WhileLoop:
      case N::WendLoop: return planWhile(node, place);
      case N::DoLoop: return planDo(node, place);
      case N::For: return planFor(node, place);
      case N::ExitFor: return writeExit(place.forLoop, place, error::exitForOutsideLoop);
      case N::ExitWhile: {
        const bool basic = formula_.GetSyntax() == FLSyntax::Basic;
        return writeExit(place.whileLoop, place,
                         basic ? error::exitDoOutsideLoop : error::exitWhileOutsideLoop);
      }
      default: break;
    }

    const FLOperatorRow* row = FLFindOperator(node.kind, typeOf(node.left), typeOf(node.right));
    if (!row) return fail(error::parseTreeNotEncoded);
    plan({node.is(N::VariableSubscript) ? target : left, right.node ? Task(right) : Nothing{},
          Instruction{row->code}});
  }

  // ---- What the code keeps alive

  // The place of a thing in its list, in which each thing stands once.
  template <class Item>
  uint32_t indexOf(const void* thing, std::vector<Item>& list, auto makeItem) {
    const auto [entry, isNew] = indexes_.emplace(thing, uint32_t(list.size()));
    if (isNew) list.push_back(makeItem());
    return entry->second;
  }

  void writeVariable(const FLParseNode& node, Use use) {
    const FLVariableName& name = node.variable();
    FLFormulaVariable* variable = host_.GetVariableManager().FindVariable(name.name, name.scope, &formula_);
    if (!variable || variable->GetValueType() != node.type) return fail(error::parseTreeNotEncoded);
    write({Op::PushReference, indexOf(variable, code_.variables, [&] {
             return FLCode::Variable{variable->shared_from_this(), node.type, name.scope == FLScope::Local};
           })});
    if (use == Use::Value) write(Instruction{Op::LoadVariable});
  }

  void writeField(Op opcode, const FLParseNode* node) {
    if (!node || !node->is(N::Field)) return fail(error::parseTreeNotEncoded);
    FLField& field = node->field();
    write({opcode, indexOf(&field, code_.fields, [&] {
             return FLCode::Field{FLFieldHold(&field), field.GetValueType(), field.AllowsMultipleValues(),
                                  field.AllowsRangeValues()};
           })});
  }

  void writeEvaluateAfter(const FLParseNode* argument) {
    if (argument && argument->is(N::Field)) return writeField(Op::EvaluateAfterMark, argument);
    write(constant(Op::PushNumber, FLRunValue::Number(0)));  // the field was folded into its value
  }

  void writeAlert(Op opcode, const FLParseNode* node) {
    if (!node || !node->is(N::Alert)) return fail(error::parseTreeNotEncoded);
    FLAlert& alert = node->alert();
    write({opcode, indexOf(&alert, code_.alerts, [&] { return FLAlertRef(&alert); })});
  }

  // ---- Forms with several parts

  void planCall(const FLParseNode& call, const Place& place) {
    const FLCallOperand operand{call.function().id, uint16_t(FLCountList(call.right.get())),
                                call.function().userFunction};
    Instruction instruction{Op::CallFunction};
    std::memcpy(&instruction.operand, &operand, sizeof operand);
    plan({call.right ? Task(Subtree{call.right.get(), place}) : Nothing{}, instruction});
  }

  void planElementAssignment(const FLParseNode& node, const Place& place) {
    if (!node.left) return fail(error::parseTreeNotEncoded);
    plan({Subtree{node.left->left.get(), place, Use::Reference},
          Subtree{node.left->right.get(), place.above(1)}, Subtree{node.right.get(), place.above(2)},
          Instruction{Op::AssignElement}});
  }

  void planChoice(Subtree condition, Task whenTrue, Task whenFalse) {
    const Label otherwise = newLabel(), end = newLabel();
    plan({condition, jump(Op::JumpIfFalse, otherwise), whenTrue, jump(Op::Jump, end), otherwise, whenFalse,
          end});
  }

  void planLogic(const FLParseNode& node, const Place& place) {
    const Subtree left{node.left.get(), place}, right{node.right.get(), place};
    if (node.is(N::Or)) return planChoice(left, truth(true), right);
    if (!node.is(N::Xor)) return planChoice(left, right, truth(node.is(N::Imp)));
    const Label end = newLabel();  // "a xor b" is a, or "not a" when b is true
    plan({left, Subtree{right.node, place.above(1)}, jump(Op::JumpIfFalse, end), Instruction{Op::Not}, end});
  }

  void planIf(const FLParseNode& node, const Place& place) {
    if (!node.right) return fail(error::parseTreeNotEncoded);
    planChoice({node.left.get(), place}, Subtree{node.right->left.get(), place},
               Subtree{node.right->right.get(), place});
  }

  // ---- Loops. Their bodies may be empty.

  static Task body(const FLNodePtr& node, const Place& place) {
    return node ? Task(Subtree{node.get(), place, Use::Nothing}) : Nothing{};
  }
  static Task dropValueOf(const FLNodePtr& body) { return body ? Task(Instruction{Op::Pop}) : Nothing{}; }

  void planWhile(const FLParseNode& loop, const Place& place) {
    const Label top = newLabel(), end = newLabel();
    Place inside = place;
    if (loop.is(N::WhileLoop)) inside.whileLoop = Exit{end, place.depth};
    plan({top, Subtree{loop.left.get(), place}, jump(Op::LoopJumpIfFalse, end), body(loop.right, inside),
          dropValueOf(loop.right), jump(Op::LoopJump, top), end, truth(true)});
  }

  void planDo(const FLParseNode& loop, const Place& place) {
    const Label top = newLabel(), end = newLabel();
    Place inside = place;
    inside.whileLoop = Exit{end, place.depth};
    plan({top, body(loop.left, inside), dropValueOf(loop.left), Subtree{loop.right.get(), inside},
          Instruction{Op::Not}, jump(Op::LoopJumpIfFalse, top), end, truth(true)});
  }

  void planFor(const FLParseNode& loop, const Place& place) {
    const FLParseNode* header = loop.left.get();
    if (FLCountList(header) != kForValues) return fail(error::parseTreeNotEncoded);
    const Label top = newLabel(), end = newLabel();
    Place inside = place.above(kForValues);
    inside.forLoop = Exit{end, inside.depth};
    // header->left assigns the start value to the counter, which is its left child.
    plan({Subtree{header, place}, top, jump(Op::ForTest, end), body(loop.right, inside),
          dropValueOf(loop.right), Subtree{header->left->left.get(), inside, Use::Reference},
          Instruction{Op::ForStep}, jump(Op::LoopJump, top), end, Instruction{Op::PopN, kForValues},
          truth(true)});
  }

  // An exit may stand in an operand, above values that nobody will take any more.
  void writeExit(const std::optional<Exit>& exit, const Place& place, ErrorCode withoutLoop) {
    if (!exit) return fail(withoutLoop);
    for (uint32_t left = place.depth - exit->depth, count; left; left -= count)
      write({Op::PopN, count = std::min<uint32_t>(left, UINT8_MAX)});
    write(jump(Op::LoopJump, exit->end));
  }

  FLFormulaInterface& host_;
  FLFormula& formula_;
  FLCode& code_;
  FLFirstError error_;
  uint32_t position_ = 0;         // in the text, of the last node
  std::vector<Task> agenda_;      // the next one last
  std::vector<uint32_t> labels_;  // The position of each label.
  std::vector<uint32_t> jumps_;   // where operands stand that still hold a label's number
  std::unordered_map<const void*, uint32_t> indexes_;  // of variables, fields and alerts in their lists
};

}  // namespace

ErrorCode FLEncoder::Encode(FLFormula& formula, const FLParseNode* tree,
                            std::shared_ptr<const FLCode>& code) {
  code = nullptr;
  if (!tree) return 0;
  auto made = std::make_shared<FLCode>();
  if (auto e = Encoding(host_, formula, *made).run(*tree)) return e;
  code = std::move(made);
  return 0;
}

}  // namespace vr
