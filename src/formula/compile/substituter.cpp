#include "formula/compile/substituter.h"

#include <algorithm>
#include <unordered_map>

#include "formula/builtins/builtin.h"
#include "formula/compile/encoder.h"
#include "formula/error.h"
#include "formula/run/evaluator.h"

namespace vr {
namespace {

using N = FLNodeKind;

// When the value of a node is known; none is known earlier than its children.
//
//   AsWritten    a literal, or a list of them
//   Now          computed from literals
//   WithFields   computed from fields that have their values before records are read, such as parameters
//   Later        only when the formula is evaluated
enum class Known { AsWritten, Now, WithFields, Later };

// The first and the last of each run of kinds whose values follow from their children alone.
// clang-format off
constexpr std::pair<N, N> kComputedFromChildren[] = {
    {N::Sequence, N::UpFromWithoutLower}, {N::In, N::Greater},          {N::Equal, N::Equal},
    {N::And, N::If},                      {N::Like, N::StartsWith},     {N::PreviousValue, N::NextIsNull},
    {N::Subscript, N::Subscript},         {N::UnaryPlus, N::ThenElse},
    {N::ValueToRange, N::DateRangeArrayToDateTimeRangeArray},
};
// clang-format on

// Makes the value's numbers such as the literals of a text would give.
FLRunValue asLiteral(FLRunValue value) {
  if (value.is(FLRunKind::Number) || value.is(FLRunKind::Currency))
    return FLRunValue::Amount(value.scaled(), value.kind());
  if (value.is(FLRunKind::Range))
    return FLRunValue::Range(asLiteral(value.lower()), asLiteral(value.upper()), value.flags());
  return value;
}

void replaceByArray(FLNodePtr& slot, std::span<const FLRunValue> elements) {
  if (elements.empty()) return;  // there is no literal for an empty array
  const uint32_t start = slot->start, end = slot->end;
  FLNodePtr list;
  for (size_t i = elements.size(); i--;) {
    FLNodePtr item = FLParseNode::CreateLiteral(asLiteral(elements[i]), start, end);
    list =
        list ? FLParseNode::Create(N::List, start, end, std::move(item), std::move(list)) : std::move(item);
  }
  const FLValueType type = slot->type;
  slot = FLParseNode::Create(N::ArrayLiteral, start, end, std::move(list));
  slot->type = type;
}

void replace(FLNodePtr& slot, const FLRunValue& value) {
  if (value.is(FLRunKind::Array))
    replaceByArray(slot, value.items());
  else
    slot->SetLiteral(asLiteral(value));
}

class Substitution {
 public:
  Substitution(FLFormulaInterface& host, FLFormula& formula)
      : host_(host),
        formula_(formula),
        readsFields_(!formula.HoldsBackFolding() &&
                     host.AreFieldValuesAvailable(formula.IsCompilingForParameters())) {}

  ErrorCode run(FLNodePtr& tree) {
    FLWalkTree(
        tree, [](FLNodePtr&) { return FLWalk::Children; },
        [&](FLNodePtr& node) {
          known_[node.get()] = std::max({knownByItself(*node), known(node->left), known(node->right)});
          return true;
        });
    return fold(tree, Known::WithFields);
  }

 private:
  Known known(const FLNodePtr& node) const { return node ? known_.at(node.get()) : Known::AsWritten; }

  Known knownByItself(const FLParseNode& node) const {
    if (node.IsConstant() || node.is(N::List) || node.is(N::ArrayLiteral) || node.is(N::FunctionName))
      return Known::AsWritten;
    if (node.is(N::Field))
      return readsFields_ && node.field().IsEvaluatedBeforeReadingRecords() ? Known::WithFields
                                                                            : Known::Later;
    if (node.is(N::FunctionCall)) {
      const FLFunctionId id = node.function().id;
      if (id == FLFunctionId::MakeArray) return Known::AsWritten;
      return FLFindBuiltin(id)->folds ? Known::Now : Known::Later;
    }
    const bool computed = std::ranges::any_of(kComputedFromChildren, [&](auto kinds) {
      return node.kind >= kinds.first && node.kind <= kinds.second;
    });
    return computed ? Known::Now : Known::Later;
  }

  // Replaces the largest parts that are known by then.
  ErrorCode fold(FLNodePtr& tree, Known latest) {
    ErrorCode failure;
    FLWalkTree(tree, [&](FLNodePtr& slot) {
      const Known when = known(slot);
      if (when == Known::AsWritten) return FLWalk::Skip;
      if (when > latest || slot->is(N::ThenElse)) return FLWalk::Children;  // that has no value of its own
      failure = substitute(slot);
      if (failure && when == Known::WithFields) {  // with other values of the fields it may work
        QMClearError();
        failure = fold(slot, Known::Now);
      }
      return failure ? FLWalk::Stop : FLWalk::Skip;
    });
    return failure;
  }

  ErrorCode substitute(FLNodePtr& slot) {
    std::shared_ptr<const FLCode> code;
    if (auto e = FLEncoder(host_).Encode(formula_, slot.get(), code)) return e;
    std::vector<FLRunValue> values;
    // IsRecordDataOnly tells whether texts are compared with their letter case.
    if (auto e = host_.GetEvaluatorHolder().RunCode(formula_, *code, host_.IsRecordDataOnly(), slot->start,
                                                    values))
      return e;
    const std::vector<FLNodePtr*> items = FLSplitList(slot);
    if (items.size() != values.size()) return 0;  // a null value has ended the evaluation
    for (size_t i = 0; i < items.size(); ++i) replace(*items[i], values[i]);
    return 0;
  }

  FLFormulaInterface& host_;
  FLFormula& formula_;
  const bool readsFields_;
  std::unordered_map<const FLParseNode*, Known> known_;  // as the tree was; new nodes are not visited
};

}  // namespace

ErrorCode FLValueSubstituter::Run(FLFormula& formula, FLNodePtr& tree) {
  return Substitution(host_, formula).run(tree);
}

}  // namespace vr
