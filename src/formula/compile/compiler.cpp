#include "formula/compile/compiler.h"

#include <algorithm>

#include "formula/compile/encoder.h"
#include "formula/compile/substituter.h"
#include "formula/compile/text_length.h"
#include "formula/parse/formula_object.h"
#include "formula/variables/variable.h"
#include "platform/system/stack.h"

namespace vr {
namespace {

// A longer estimate becomes kFLAnyTextLength. Most stop there by themselves, but Left(text, 255) gives 256.
constexpr uint32_t kLongestResult = 256;

// The innermost compile under way. It need not be the parent of the next one: a report compiles a formula as
// soon as a tree names it.
thread_local FLFormulaCompiler* running = nullptr;

FLEvaluationTime evaluationTimeOf(FLFormulaKind kind) {
  switch (kind) {
    case FLFormulaKind::RecordSelection:
    case FLFormulaKind::AnonymousTyped: return FLEvaluationTime::WhileReadingRecords;
    case FLFormulaKind::GroupSelection: return FLEvaluationTime::WhilePrintingRecords;
    default: return FLEvaluationTime::None;
  }
}

// Only the data source can select by an attribute, and only when nothing else is asked of the field.
bool repeatsAttributeField(FLNodePtr& tree) {
  std::unordered_map<const FLField*, int> mentions;
  std::vector<const FLField*> withAttribute;
  FLWalkTree(tree, [&](FLNodePtr& node) {
    if (node->is(FLNodeKind::Field)) ++mentions[&node->field()];
    if (node->is(FLNodeKind::Uda) && node->left->is(FLNodeKind::Field))
      withAttribute.push_back(&node->left->field());
    return FLWalk::Children;
  });
  return std::ranges::any_of(withAttribute, [&](const FLField* field) { return mentions[field] > 1; });
}

}  // namespace

FLFormulaCompiler::FLFormulaCompiler(FLFormulaInterface& host, FLFormula* formula,
                                     const FLFormulaCompiler* parent)
    : host_(host), formula_(formula), parent_(parent) {
  if (formula) evaluationTime_ = evaluationTimeOf(formula->GetFormulaKind());
}

FLFormulaCompiler::~FLFormulaCompiler() {
  releaseHolds();
}

void FLFormulaCompiler::releaseHolds() {
  for (const auto& variable : std::exchange(heldVariables_, {})) variable->ReleaseDeclaration();
  heldFields_.clear();
}

// ---- Entries

ErrorCode FLFormulaCompiler::Compile() {
  return compile(formula_->GetField().GetValueType(), formula_->GetField().GetLength(), 0);
}

ErrorCode FLFormulaCompiler::CompileWithValueType(FieldType type) {
  if (type == FieldType::Number || type == FieldType::Currency)
    return compile(type, FixedSizeOf(type), error::resultNotNumber);
  if (type == FieldType::Boolean) return compile(type, FixedSizeOf(type), error::resultNotBoolean);
  return compile(type, kFLAnyTextLength, error::resultNotString);
}

ErrorCode FLFormulaCompiler::CompileCondition() {
  return compile(FieldType::Boolean, FixedSizeOf(FieldType::Boolean), error::selectionResultNotBoolean);
}

// Type and length are those of a text without a statement. `otherType` is the error for a result of another
// type, or 0.
ErrorCode FLFormulaCompiler::compile(FieldType type, uint32_t length, ErrorCode otherType) {
  compiled_.type = type;
  compiled_.length = length;

  FLFormulaCompiler* const outer = std::exchange(running, this);
  outer_ = outer;
  depth_ = outer ? outer->depth_ + 1 : 0;
  const ErrorCode failure = guarded([&] {
    if (CompileTree() && otherType && compiled_.type != type) Fail(otherType, nullptr);
    return error_.code;
  });
  running = outer;

  if (!failure) {
    formula_->SetCompiled(std::move(compiled_));
    return 0;
  }
  const QMErrorInfoPtr told = QMGetCurrentError();  // tidying up may compile other formulas
  if (outer) outer->failedMeanwhile_[formula_] = told;
  formula_->MarkStale();
  releaseHolds();
  static_cast<void>(QMSetCurrentError(told));
  return failure;
}

// ---- Steps

bool FLFormulaCompiler::CompileTree() {
  if (depth_ > kFLMaxNesting || isStackNearlyFull()) return Fail(error::formulaTooComplex, nullptr);
  FLNodePtr tree;
  if (!passes(FLFormulaObject(host_).Parse(*formula_, tree))) return false;

  if (tree) {
    if (!CheckTypes(tree) || !takeResultType(*tree) || !CheckEvaluationTime(tree)) return false;
    const bool unsupported = repeatsAttributeField(tree);  // before fields are folded away
    if (!passes(FLValueSubstituter(host_).Run(*formula_, tree)) || !estimateResultLength(tree) ||
        !passes(FLEncoder(host_).Encode(*formula_, tree.get(), compiled_.code)))
      return false;
    if (unsupported) return Fail(error::notSupported, nullptr);  // last, so that any other error counts first
  }

  // These kinds count as evaluated at a fixed time, whatever the formula uses. An alert's formula counts as
  // one of print time, though SetProperty refuses it what is known only then.
  FLProperties& properties = compiled_.properties;
  if (IsKind(FLFormulaKind::AnonymousTyped) && !properties.NeedsPrintTime) properties.UsesRecordData = true;
  if (isAlertFormula()) properties.NeedsPrintTime = true;
  return true;
}

// Notes the error that a step has reported itself, and answers whether there is none so far.
bool FLFormulaCompiler::passes(ErrorCode reported) {
  if (!error_.code) error_.code = reported;
  return !error_.code;
}

bool FLFormulaCompiler::takeResultType(const FLParseNode& root) {
  if (FLIsRange(root.type)) return Fail(error::resultIsRange, &root);
  if (FLIsArray(root.type)) return Fail(error::resultIsArray, &root);
  if (root.type == FLValueType::Untyped || root.type == FLValueType::UntypedArray)
    return Fail(error::formulaVariableNotAssigned, &root);
  if (!FLIsScalar(root.type)) return Fail(error::badParseTree, &root);
  compiled_.type = FLTypeRowOf(root.type).fieldType;
  compiled_.length = FLTypeRowOf(root.type).fieldLength;
  return true;
}

bool FLFormulaCompiler::estimateResultLength(FLNodePtr& root) {
  if (compiled_.type != FieldType::String) return true;
  if (!passes(FLStringLengthEstimator().Estimate(*formula_, root))) return false;
  compiled_.length = root->length > kLongestResult ? kFLAnyTextLength : root->length;
  return true;
}

void FLFormulaCompiler::UseUserFunction(uint16_t index) {
  std::vector<uint16_t>& used = compiled_.userFunctions;
  const auto place = std::ranges::lower_bound(used, index);
  if (place == used.end() || *place != index) used.insert(place, index);
}

// ---- Formulas in formulas

bool FLFormulaCompiler::CheckFieldReference(FLParseNode& node) {
  FLFormula* named = node.field().AsFormula();
  return (!named || checkReferencedFormula(*named, node)) && TypeFieldReference(node);
}

bool FLFormulaCompiler::checkReferencedFormula(FLFormula& named, const FLParseNode& reference) {
  if (isBeingCompiled(named)) return Fail(error::formulaRefersToItself, &reference);
  if (const ErrorCode e = named.IsCompiled() ? 0 : compileReferenced(named))
    return e == error::formulaRefersToItself ? Fail(e, &reference)
                                             : Fail(error::errorInReferencedFormula, &reference, e);
  return !leadsToCircle(named) || Fail(error::formulaRefersToItself, &reference);
}

bool FLFormulaCompiler::isBeingCompiled(const FLFormula& formula) const {
  for (const FLFormulaCompiler* compiler = this; compiler; compiler = compiler->parent_)
    if (compiler->formula_ == &formula) return true;
  return false;
}

// Whether it names this formula, directly or through others that are compiled.
bool FLFormulaCompiler::leadsToCircle(FLFormula& first) {
  for (std::vector<FLFormula*> pending{&first}; !pending.empty();) {
    FLFormula* formula = pending.back();
    pending.pop_back();
    if (formula == formula_) return true;
    if (!formula->IsCompiled() || !searchedForCircles_.insert(formula).second) continue;
    for (FLField* field : formula->GetCompiled().fields)
      if (FLFormula* named = field->AsFormula()) pending.push_back(named);
  }
  return false;
}

// A formula that failed while this one was parsed is not tried again: a chain of formulas that ends in an
// error would take twice the time for each link.
ErrorCode FLFormulaCompiler::compileReferenced(FLFormula& named) {
  const auto failed = failedMeanwhile_.find(&named);
  if (failed != failedMeanwhile_.end()) return QMSetCurrentError(failed->second);
  return FLFormulaCompiler(host_, &named, this).Compile();
}

}  // namespace vr
