#include "report/selection/selection_analysis.h"

#include <map>
#include <set>

#include "formula/run/code.h"
#include "formula/values/compare.h"
#include "formula/variables/variable.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"
#include "report/selection/intervals.h"

namespace vr {
namespace {

using Item = SelectionItem;
using Op = FLOpcode;

constexpr size_t kStackRoom = 1010;  // as formulas have when they run (FLEvaluator::kStackSize)
// Formulas are expanded where they are named, and may name each other many times over.
constexpr size_t kMostInstructions = 1 << 20, kDeepestExpansion = 64;

// Instructions of which it is enough to know how many operands they take, and comparisons.
struct OperatorRow {
  Op first, last;
  uint8_t operands;
  Item::Kind gives = Item::Opaque;
};
constexpr OperatorRow kOperators[] = {
    {Op::PushPreviousFieldValue, Op::PushNextFieldValue, 0},
    {Op::Assign, Op::Assign, 2},
    {Op::AssignElement, Op::AssignElement, 3},
    {Op::LoadVariable, Op::LoadVariable, 1},
    {Op::EvaluateAfterMark, Op::AlertMessage, 0},
    {Op::NegateNumber, Op::NegateCurrency, 1},
    {Op::AddNumber, Op::PercentCurrency, 2},
    {Op::EqualNumber, Op::EqualDateTime, 2, Item::Equal},
    {Op::LikeString, Op::LikeStringArray, 2, Item::Like},
    {Op::StartsWithString, Op::StartsWithStringArray, 2, Item::StartsWith},
    {Op::EqualString, Op::EqualString, 2, Item::Equal},
    {Op::LessNumber, Op::LessStringRange, 2, Item::Less},
    {Op::GreaterNumber, Op::GreaterStringRange, 2, Item::Greater},
    {Op::InString, Op::InString, 2},
    {Op::InNumberRange, Op::InStringRangeArray, 2, Item::Equal},
    {Op::StringElement, Op::VariableArraySlice, 2},
    {Op::ReDim, Op::ReDimPreserve, 2},
    {Op::UdaString, Op::UdaStringArray, 2, Item::Attribute},
};

Item constantItem(FLRunValue value) {
  return {value ? Item::Constant : Item::Opaque, nullptr, std::move(value)};
}

bool isConstant(const Item& item, FLRunKind kind) {
  return item.kind == Item::Constant && item.constant.is(kind);
}

bool isTruth(const Item& item, bool truth) {
  return isConstant(item, FLRunKind::Boolean) && item.constant.boolean() == truth;
}

Item comparison(Item::Kind kind, Item left, Item right) {
  if (left.kind == Item::Constant && (kind == Item::Equal || kind == Item::Less || kind == Item::Greater)) {
    std::swap(left, right);
    if (kind != Item::Equal) kind = kind == Item::Less ? Item::Greater : Item::Less;
  }
  if (left.kind != Item::Field || left.negated || right.kind != Item::Constant) return {};
  return {kind, left.field, std::move(right.constant)};
}

// A constant behind a condition decides only once that has not met a null.
Item decidedBehind(Item condition, FLRunValue truth) {
  if (condition.kind == Item::IsNull) return constantItem(std::move(truth));
  return {Item::Decided, condition.field, std::move(truth)};
}

// A constant decides, or has no say.
Item joined(Item::Kind kind, Item left, Item right) {
  const auto decides = [&](const Item& one) {
    return one.constant.boolean() == (kind == Item::Or);
  };
  if (isConstant(left, FLRunKind::Boolean)) return decides(left) ? std::move(left) : std::move(right);
  if (left.kind == Item::Decided && decides(left)) return left;
  if (isConstant(right, FLRunKind::Boolean))
    return decides(right) ? decidedBehind(std::move(left), std::move(right.constant)) : std::move(left);
  Item all{kind};
  if (left.kind == kind)
    all = std::move(left);
  else
    all.operands.push_back(std::move(left));
  if (right.kind == kind)
    std::ranges::move(right.operands, std::back_inserter(all.operands));
  else
    all.operands.push_back(std::move(right));
  return all;
}

// "and" and "or" are compiled as conditionals.
Item conditional(std::span<Item> parts) {
  Item &condition = parts[0], &then = parts[1], &otherwise = parts[2];
  if (isConstant(condition, FLRunKind::Boolean))
    return std::move(condition.constant.boolean() ? then : otherwise);
  if (isTruth(otherwise, false)) return joined(Item::And, std::move(condition), std::move(then));
  if (isTruth(then, true)) return joined(Item::Or, std::move(condition), std::move(otherwise));
  return {};
}

Item arrayOf(std::span<Item> elements) {
  std::vector<FLRunValue> values;
  for (const Item& one : elements) {
    if (one.kind != Item::Constant) return {};
    values.push_back(one.constant);
  }
  return constantItem(FLRunValue::Array(values));
}

// A range between its bounds, of which it may lack one.
Item rangeOf(std::span<Item> bounds, uint8_t flags) {
  const auto isKnown = [](const Item& one) {
    return one.kind == Item::Constant;
  };
  if (!std::ranges::all_of(bounds, isKnown)) return {};
  return constantItem(FLMakeRange(flags & RangeNoLower ? FLRunValue() : bounds.front().constant,
                                  flags & RangeNoUpper ? FLRunValue() : bounds.back().constant, flags));
}

Item concatenation(std::span<Item> arrays) {
  std::vector<FLRunValue> values;
  for (const Item& one : arrays) {
    if (!isConstant(one, FLRunKind::Array)) return {};
    values.insert(values.end(), one.constant.items().begin(), one.constant.items().end());
  }
  return constantItem(FLRunValue::Array(values));
}

Item opaque(std::span<Item>) {
  return {};
}

// ---- Variables

// The variables that outlive a formula. A selection may count records in them: "n := n + 1; n mod 3 = 0".
class KeptVariables {
 public:
  void give(const FLFormulaVariable& variable) {
    if (!isKept(variable)) return;
    areGiven_ = true;
    given_.insert(&variable);
  }
  void use(const FLFormulaVariable& variable) {
    if (isKept(variable) && !given_.contains(&variable)) taken_.insert(&variable);
  }
  // Only a run can tell what the formula, and those that it names, do with theirs.
  void useAllOf(RDFieldDefinition& formula) {
    FieldCollector fields;  // It also collects the formula itself.
    formula.EnumerateFields(fields, {});
    for (RDFieldDefinition* field : fields)
      if (const FLFormula* named = field->AsFormula()) {
        areGiven_ |= named->GetCompiled().properties.AssignsGlobalOrShared;
        for (const auto& variable : named->GetCompiled().variables) use(*variable);
      }
  }
  VariableSet takeGiven() { return std::exchange(given_, {}); }
  void addGiven(const VariableSet& more) { given_.insert(more.begin(), more.end()); }

  // Behind a condition only those have a value that both of its branches give one.
  void beginBranches() { outer_.push_back(given_); }
  bool beginSecondBranch() {
    if (outer_.empty()) return false;
    std::swap(outer_.back(), given_);
    return true;
  }
  void endBranches() {
    std::erase_if(given_, [&](const auto* variable) { return !outer_.back().contains(variable); });
    outer_.pop_back();
  }

  bool areGiven() const { return areGiven_; }
  const VariableSet& taken() const { return taken_; }

 private:
  static bool isKept(const FLFormulaVariable& variable) { return variable.GetScope() != FLScope::Local; }

  VariableSet given_;  // a value, since this record began
  VariableSet taken_;  // as others have left them
  std::vector<VariableSet> outer_;
  bool areGiven_ = false;
};

// Whether the selection counts in variables that it takes: it sets them itself, or a formula that is
// evaluated while records are read, also for those that the selection then leaves out.
bool countsIn(const VariableSet& taken, const RDFormulaFieldDefinition& selection) {
  if (taken.empty()) return false;
  if (MaySetAny(selection, taken)) return true;
  const RDReportDefinition* report = selection.GetReportDefinition();
  return report &&
         std::ranges::any_of(report->GetFieldManager().GetFields(FieldKind::Formula), [&](const auto* field) {
           return field->IsUsed() && field->IsEvaluatedWhileReadingRecords() &&
                  MaySetAny(static_cast<const RDFormulaFieldDefinition&>(*field), taken);
         });
}

// ---- Fields

bool hasRanges(const RDFieldDefinition* field) {
  if (!field) return false;
  const FieldType type = field->GetValueType();
  return (type >= FieldType::Int8s && type <= FieldType::String) || type == FieldType::DateTime;
}

// Whether the database can select by it.
bool isSelectable(const RDFieldDefinition& field) {
  if (field.IsSQLExpressionField() || field.IsDictionaryField()) return true;
  auto* column = dynamic_cast<const RDDatabaseFieldDefinition*>(&field);
  DBColumnInfo info;
  return column && !column->GetColumn(info) && !info.notSelectable;
}

class Analysis {
 public:
  Analysis(const ParameterContext& parameters, bool keepFormulasAsFields, bool caseSensitive)
      : parameters_(parameters), keepFormulas_(keepFormulasAsFields), caseSensitive_(caseSensitive) {}

  const VariableSet& takenVariables() const { return variables_.taken(); }
  // Whether the item is all that the formula does. It may also set variables, and a null stops it where it
  // computes what nobody takes.
  bool isAll() const { return !dropsValues_ && !variables_.areGiven(); }

  // Nothing for code with loops, and for code that leaves other than one value.
  std::optional<Item> run(const FLCode& code, size_t depth) {
    Walk walk{code, depth};
    for (uint32_t at = 0; at < code.size(); at = walk.instruction.next) {
      for (; !walk.ends.empty() && walk.ends.back() == at; walk.ends.pop_back()) {
        variables_.endBranches();
        if (!walk.replace(3, conditional)) return {};
      }
      walk.instruction = code.Decode(at);
      if (walk.instruction.opcode == Op::End) break;
      if (++instructions_ > kMostInstructions || !step(walk)) return {};
    }
    if (walk.stack.size() != 1 || !walk.ends.empty()) return {};
    return std::move(walk.stack.front());
  }

  // Nothing where only a run can tell.
  std::optional<Item> follow(RDFieldDefinition& formula, size_t depth) {
    const KeptVariables before = variables_;
    auto item = run(*formula.AsFormula()->GetCompiled().code, depth);
    if (item) return item;
    variables_ = before;
    variables_.useAllOf(formula);
    return {};
  }

 private:
  struct Walk {
    const FLCode& code;
    size_t depth;
    FLInstruction instruction;
    std::vector<Item> stack;
    // Where the conditionals end whose second branch is being read, the innermost last.
    std::vector<uint32_t> ends;
    // Variables that are about to get a value, by their places on the stack.
    std::map<size_t, const FLFormulaVariable*> targets;

    bool push(Item item) {
      if (stack.size() == kStackRoom) return false;
      stack.push_back(std::move(item));
      return true;
    }
    bool drop(size_t count) {
      if (stack.size() < count) return false;
      stack.resize(stack.size() - count);
      return true;
    }
    // A known value gets another form. What becomes of a field's, the database is not told.
    template <class Convert>
    bool convert(Convert change) {
      if (stack.empty()) return false;
      Item& top = stack.back();
      if (top.kind == Item::Constant)
        change(top.constant);
      else
        top = {};
      return true;
    }
    template <class Combine>
    bool replace(size_t count, Combine combine) {
      if (stack.size() < count) return false;
      Item made = combine(std::span(stack).last(count));
      return drop(count) && push(std::move(made));
    }
  };

  bool step(Walk& walk) {
    const FLInstruction& instruction = walk.instruction;
    const Op opcode = instruction.opcode;
    auto* field = static_cast<RDFieldDefinition*>(instruction.field);
    if (instruction.constant) return walk.push(constantItem(*instruction.constant));
    // Conditions do not tell numbers from currencies (BytesForField).
    if (opcode >= Op::NumberToCurrency && opcode <= Op::NumberRangeArrayToCurrencyRangeArray) return true;
    switch (opcode) {
      case Op::PushFieldValue: return walk.push(hasRanges(field) ? valueOf(*field, walk.depth) : Item{});
      case Op::EvaluateAfterMark:
        if (field) static_cast<void>(valueOf(*field, walk.depth));  // It may set variables.
        return walk.push({});
      case Op::IsNull:
        if (field && field->IsFormulaField()) static_cast<void>(valueOf(*field, walk.depth));
        return walk.push(hasRanges(field) && isSelectable(*field) ? Item{Item::IsNull, field} : Item{});
      case Op::PushReference:
        if (walk.code.Decode(instruction.next).opcode == Op::LoadVariable)
          variables_.use(*instruction.variable);
        else
          walk.targets[walk.stack.size()] = instruction.variable;
        return walk.push({});
      case Op::Pop:
        if (walk.stack.empty()) return false;
        // A variable that is only declared lies there as a target.
        dropsValues_ |=
            !walk.targets.erase(walk.stack.size() - 1) && walk.stack.back().kind != Item::Constant;
        return walk.drop(1);
      case Op::ConcatArray: return walk.replace(2, concatenation);
      case Op::MakeArray: return walk.replace(instruction.count, arrayOf);
      case Op::MakeRange:
        return walk.replace(instruction.flags & (RangeNoLower | RangeNoUpper) ? 1 : 2,
                            [&](std::span<Item> bounds) { return rangeOf(bounds, instruction.flags); });
      case Op::ValueToRange:
      case Op::ArrayToRangeArray: return walk.convert(FLConvertToRange);
      case Op::DateToDateTimeStart:
      case Op::DateRangeToDateTimeRange:
      case Op::DateArrayToDateTimeArray:
      case Op::DateRangeArrayToDateTimeRangeArray: return walk.convert(FLConvertToDateTime);
      case Op::DateToDateTimeEnd:
        return walk.convert([](FLRunValue& date) {
          date = FLRunValue::DateTime({date.day(), kSecondsPerDay - 1});
        });
      case Op::CallFunction: return walk.replace(instruction.count, opaque);
      case Op::Not:
        if (walk.stack.empty()) return false;
        walk.stack.back().Negate();
        return true;
      case Op::Jump:
        if (!variables_.beginSecondBranch()) return false;
        walk.ends.push_back(instruction.target);
        return true;
      case Op::JumpIfFalse:  // the condition waits for both branches; but "xor" only jumps over a Not
        if (walk.code.Decode(instruction.next).opcode == Op::Not) return walk.replace(2, opaque);
        variables_.beginBranches();
        return true;
      default: return applyOperator(walk);
    }
  }

  bool applyOperator(Walk& walk) {
    const Op opcode = walk.instruction.opcode;
    const auto row = std::ranges::find_if(
        kOperators, [&](const OperatorRow& one) { return opcode >= one.first && opcode <= one.last; });
    if (row == std::end(kOperators) || walk.stack.size() < row->operands) return false;
    if (const auto target = walk.targets.extract(walk.stack.size() - row->operands))
      reachVariable(opcode, *target.mapped());
    return walk.replace(row->operands, [&](std::span<Item> operands) {
      if (row->gives == Item::Opaque) return Item{};
      if (operands[0].kind == Item::Constant && operands[1].kind == Item::Constant)
        return comparedNow(row->gives, operands[0].constant, operands[1].constant);
      return comparison(row->gives, std::move(operands[0]), std::move(operands[1]));
    });
  }

  // An array keeps its other elements.
  void reachVariable(Op opcode, const FLFormulaVariable& variable) {
    if (opcode != Op::Assign && opcode != Op::ReDim) variables_.use(variable);
    if (opcode == Op::Assign || opcode == Op::AssignElement || opcode >= Op::ReDim) variables_.give(variable);
  }

  // Known values of parameters may decide which conditions count at all: {?Region} = "all" or ...
  Item comparedNow(Item::Kind kind, const FLRunValue& left, const FLRunValue& right) const {
    constexpr std::pair<Item::Kind, FLComparison> kKnown[] = {{Item::Equal, FLComparison::Equal},
                                                              {Item::Less, FLComparison::Less},
                                                              {Item::Greater, FLComparison::Greater}};
    for (const auto& [item, comparison] : kKnown)
      if (const auto holds = FLCompareValues(left, comparison, right, caseSensitive_); item == kind && holds)
        return constantItem(FLRunValue::Boolean(*holds));
    return {};
  }

  Item valueOf(RDFieldDefinition& field, size_t depth) {
    if (isSelectable(field) || (keepFormulas_ && field.IsFormulaField())) return {Item::Field, &field};
    if (auto* parameter = dynamic_cast<RDPromptingVarFieldDefinition*>(&field))
      return constantItem(parameters_(*parameter));
    const FLFormula* formula = field.AsFormula();
    if (!formula || !formula->GetCompiled().code || depth == kDeepestExpansion ||
        !(field.IsEvaluatedBeforeReadingRecords() || field.IsEvaluatedWhileReadingRecords()))
      return {};
    // Of other formulas, only those that it names are sure to have been evaluated before it.
    const VariableSet given = variables_.takeGiven();
    auto item = follow(field, depth + 1);
    // What is set before records are read has no value of this one.
    if (field.IsEvaluatedBeforeReadingRecords()) static_cast<void>(variables_.takeGiven());
    variables_.addGiven(given);
    return item ? std::move(*item) : Item{};
  }

  const ParameterContext& parameters_;
  bool keepFormulas_, caseSensitive_;
  size_t instructions_ = 0;
  KeptVariables variables_;
  bool dropsValues_ = false;
};

}  // namespace

void SelectionItem::Negate() {
  if (kind == Decided || isConstant(*this, FLRunKind::Boolean)) {
    constant = FLRunValue::Boolean(!constant.boolean());
  } else if (field) {
    negated = !negated;
  } else if (kind == And || kind == Or) {
    kind = kind == And ? Or : And;
    for (SelectionItem& operand : operands) operand.Negate();
  } else {
    *this = {};
  }
}

bool SelectionItem::IsNeverTrue() const {
  return (kind == Decided || isConstant(*this, FLRunKind::Boolean)) && !constant.boolean();
}

ErrorCode AnalyseSelectionFormula(const RDFormulaFieldDefinition* formula, const ParameterContext& parameters,
                                  SelectionAccumulator& accumulator, bool& analysable,
                                  bool keepFormulasAsFields) {
  analysable = true;
  if (!formula || !formula->GetCompiled().code) return 0;
  Analysis analysis(parameters, keepFormulasAsFields, comparesLetterCase(*formula));
  const auto item = analysis.run(*formula->GetCompiled().code, 0);
  analysable = item && analysis.isAll();
  // Where it matters which records the report sees, the database may leave out none.
  if (!item || isTruth(*item, true)) return 0;
  if (countsIn(analysis.takenVariables(), *formula)) {
    analysable = false;
    return 0;
  }
  return accumulator.AddSelection(*item, analysable);
}

VariableSet FindTakenVariables(RDFormulaFieldDefinition& formula) {
  KeptVariables all;
  all.useAllOf(formula);
  if (all.taken().empty() || !formula.GetCompiled().code) return {};
  const ParameterContext anyValue = [](auto&) {
    return FLRunValue();
  };
  // Pages only show what formulas of reading time have found. These set no variable again then.
  const bool isForPages = formula.IsEvaluatedWhilePrintingRecords();
  Analysis analysis(anyValue, /*keepFormulasAsFields=*/isForPages, /*caseSensitive=*/true);
  static_cast<void>(analysis.follow(formula, 0));
  return analysis.takenVariables();
}

bool MaySetAny(const RDFormulaFieldDefinition& formula, const VariableSet& variables) {
  const FLCompiled& compiled = formula.GetCompiled();
  return compiled.properties.AssignsGlobalOrShared &&
         std::ranges::any_of(compiled.variables,
                             [&](const auto& variable) { return variables.contains(variable.get()); });
}

bool SelectsByFormerRecords(RDFormulaFieldDefinition& selection) {
  return countsIn(FindTakenVariables(selection), selection);
}

}  // namespace vr
