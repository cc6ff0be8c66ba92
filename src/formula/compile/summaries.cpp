/*
 * Replaces a call by a reference to a field that the host supplies. FLReplaceCallByField looks up
 * the function, takes the row of kFamilies for its kind of call and runs that method of a
 * Resolver, which checks the arguments, finds the groups and then asks the host for the field. A
 * step that fails notes its reason and place in the Resolver and answers false, and these become
 * the cause and position of the family's general error. The rank of a ranked summary has to be
 * checked before the Resolver runs, because ResolveSummary reads it without a test.
 */
#include "formula/compile/summaries.h"

#include "model/enums.h"
#include "platform/base/enum_size.h"

namespace vr {
namespace {

using Id = FLFunctionId;

constexpr int32_t kHighestRank = 100;
constexpr ErrorCode kTotalGroupInside = 50111;  // "The group of the total must contain the other group."
constexpr int32_t kGroupOfReport = 0;           // the owner of a group name; grids have groups too

// Null is allowed, so an argument that is not given can be tested directly.
bool isText(const FLParseNode* node) {
  return node && node->is(FLNodeKind::StringLiteral);
}

// Finds the field for one call. Its steps answer false when they have noted why, and where.
class Resolver {
 public:
  // The call's name serves as the place of errors that concern no single argument. The Resolver
  // points into the call's nodes and must not be used once the call has been replaced.
  Resolver(FLFormulaInterface& host, const FLParseNode& call, const FLBuiltin& function)
      : host_(host), function_(function), name_(call.left.get()), arguments_(FLListItems(call.right.get())) {}

  bool ResolveSummary(FLFieldRef& result) {
    const bool ranked = function_.field == FLFieldCall::RankedSummary;
    const bool paired = function_.field == FLFieldCall::SummaryOfTwo;
    // The arguments before the group: two with a rank or a second field, otherwise one. Up to two
    // more may follow, the group's field and its condition, so NthLargest takes two to four.
    const size_t leading = ranked || paired ? 2 : 1;
    if (!count(leading, leading + 2)) return false;
    // The rank stands before the field.
    const FLParseNode *field = argument(ranked), *second = paired ? argument(1) : nullptr;

    FLAreaPair* group = nullptr;
    // The order matters: the group is looked up only after its field has passed the check, and the
    // host is asked last. Reading the rank relies on RequireRank having accepted it.
    return checkSummarized(field) && checkSummarized(second) && checkGroupField(argument(leading)) &&
           ResolveGroup(argument(leading), argument(leading + 1), group) &&
           findSummary(group, field->field(), operation(), result, second ? &second->field() : nullptr,
                       ranked ? *FLGetInteger(argument(0)->value()) : 0);
  }

  bool ResolvePercentage(FLFieldRef& result) {
    if (!count(1, 5) || !checkSummarized(argument(0)) || !checkGroupField(argument(1))) return false;
    // Behind the group's field stands its condition, a text, or already the field of the total's group.
    const bool hasCondition = arguments_.size() == 5 || isText(argument(2));
    // With (field, group, "condition", total) the total's group is argument 3, with (field, group,
    // total, "condition") it is argument 2. Five arguments leave no doubt, so there argument 2
    // counts as the condition even if it is no text, and lookUpCondition refuses it.
    const size_t total = hasCondition ? 3 : 2;
    if (!checkGroupField(argument(total))) return false;

    FLField& field = argument(0)->field();
    FLAreaPair *group = nullptr, *totalGroup = nullptr;
    FLFieldRef part, whole;
    // A group that is not given is the whole report, both for the part and for the total.
    if (!ResolveGroup(argument(1), hasCondition ? argument(2) : nullptr, group) ||
        !findSummary(group, field, operation(), part) ||
        !ResolveGroup(argument(total), argument(total + 1), totalGroup))
      return false;
    // The outer group has the lower level. A group at level 1 with a total at level 2 is refused;
    // equal levels pass.
    if (group && totalGroup && group->GetGroupLevel() < totalGroup->GetGroupLevel())
      return refuse(kTotalGroupInside, name_);
    // The percentage is itself a summary, made from two others: the part is what it summarizes and
    // the whole is its second field. Both must exist before it can be asked for.
    return findSummary(totalGroup, field, operation(), whole) &&
           findSummary(group, *part.get(), vrSTDPercentage, result, whole.get());
  }

  bool ResolveGroupName(FLFieldRef& result) {
    FLAreaPair* group = nullptr;
    if (!count(1, 2) || !checkGroupField(argument(0)) || !ResolveGroup(argument(0), argument(1), group))
      return false;
    FLField* field = nullptr;
    const ErrorCode e = host_.CreateGroupNameField(kGroupOfReport, *group, field);
    return take(field, e, result) || fail(QMSetError(error::groupNameNotResolved, e), name_);
  }

  bool ResolveSpecialVariable(FLFieldRef& result) {
    if (!count(0, 0)) return false;
    FLField* field = nullptr;
    // The function's number in the table of builtins tells the host which variable is meant.
    const ErrorCode e = host_.CreateSpecialVarField(int32_t(function_.number), field);
    return take(field, e, result) || fail(e, name_);
  }

  // Set by fail(), and to be read only after a step has answered false.
  ErrorCode reason;
  const FLParseNode* place = nullptr;

 private:
  // Finds the group that a summary is about. Without a field it is the whole report.
  bool ResolveGroup(const FLParseNode* field, const FLParseNode* condition, FLAreaPair*& group) {
    if (!field) {
      group = host_.FindAreaPair(kFLReportAreaPair);
      return true;
    }
    // Stays 0 for a group without a condition.
    int32_t number = 0;
    // The same text is looked up differently for each type of the group's field, so the type goes
    // along with it.
    if (condition && !lookUpCondition(field->field().GetValueType(), *condition, number)) return false;
    group = host_.FindGroupCondition(field->field(), number, /*exact=*/true);
    return group || refuse(error::noMatchingGroup, field);
  }

  bool lookUpCondition(FieldType type, const FLParseNode& condition, int32_t& number) {
    using Host = FLFormulaInterface;
    // Fields of these four types can have a condition. For the others, such as texts, the pointer
    // stays null and a condition is an error.
    const auto lookup = type == FieldType::Boolean    ? &Host::LookupBooleanGroupCondition
                        : type == FieldType::Date     ? &Host::LookupDateGroupCondition
                        : type == FieldType::Time     ? &Host::LookupTimeGroupCondition
                        : type == FieldType::DateTime ? &Host::LookupDateTimeGroupCondition
                                                      : nullptr;
    if (!lookup) return refuse(error::groupConditionNotAllowed, &condition);
    if (!isText(&condition)) return refuse(error::groupConditionNotString, &condition);
    const std::optional<int32_t> found = (host_.*lookup)(condition.value().text());
    number = found.value_or(0);
    // This tests whether something was found and not the number, so a condition numbered 0 is
    // valid.
    return found || refuse(error::unknownGroupCondition, &condition);
  }

  bool findSummary(FLAreaPair* group, FLField& summarized, int32_t operation, FLFieldRef& result,
                   FLField* second = nullptr, int32_t number = 0) {
    FLField* field = nullptr;
    const ErrorCode e = host_.GetSummaryField(group, summarized, operation, second, number, field);
    return take(field, e, result) || fail(QMSetError(error::summaryNotResolved, e), name_);
  }

  // Success takes both no error code and a field. The caller must pass an empty reference, since
  // the answer is whether it holds a field afterwards.
  static bool take(FLField* field, ErrorCode failure, FLFieldRef& result) {
    if (!failure) result = FLFieldRef(field);
    return bool(result);
  }

  // ---- Arguments. One that is not given passes.

  const FLParseNode* argument(size_t i) const { return i < arguments_.size() ? arguments_[i] : nullptr; }
  int32_t operation() const { return int32_t(function_.number); }

  bool count(size_t least, size_t most) {
    // Both errors of number stand at the function's name, as there may be no argument to point to.
    if (arguments_.size() > most) return refuse(error::tooManyArguments, name_);
    return arguments_.size() >= least || refuse(error::notEnoughArguments, name_);
  }

  bool checkRecordField(const FLParseNode* node, ErrorCode ofOtherField) {
    if (!node) return true;
    if (!node->is(FLNodeKind::Field)) return refuse(error::fieldRequired, node);
    // Groups and summaries need a value for each record, so a field that is evaluated at another
    // time is refused with the caller's error.
    return node->field().IsEvaluatedWhileReadingRecords() || refuse(ofOtherField, node);
  }
  bool checkGroupField(const FLParseNode* node) {
    return checkRecordField(node, error::notGroupConditionField);
  }
  bool checkSummarized(const FLParseNode* node) {
    if (!checkRecordField(node, error::fieldNotSummarizable)) return false;
    // Memos and blobs have values while records are read, but cannot be summarized.
    return !node || !FLIsMemoOrBlob(node->field().GetValueType()) ||
           refuse(error::fieldNotSummarizable, node);
  }

  // The answer is false in every case, so a check can end with "|| fail(...)".
  bool fail(ErrorCode why, const FLParseNode* at) {
    reason = why;
    place = at;
    return false;
  }
  bool refuse(ErrorCode why, const FLParseNode* at) { return fail(QMSetError(why), at); }

  FLFormulaInterface& host_;
  const FLBuiltin& function_;
  const FLParseNode* name_;
  std::vector<const FLParseNode*> arguments_;
};

struct Family {
  bool (Resolver::*resolve)(FLFieldRef&);
  ErrorCode failure;
};
// The position is the value of FLFieldCall, so the rows must keep the order of that enum. The
// first stands for functions that give no field.
constexpr Family kFamilies[] = {
    // by FLFieldCall
    {nullptr, error::badParseTree},
    {&Resolver::ResolveGroupName, error::groupNameNotResolved},
    {&Resolver::ResolveSpecialVariable, error::specialVariableNotResolved},
    {&Resolver::ResolveSummary, error::summaryNotResolved},
    {&Resolver::ResolveSummary, error::summaryNotResolved},
    {&Resolver::ResolveSummary, error::summaryNotResolved},
    {&Resolver::ResolvePercentage, error::summaryNotResolved},
};
// Catches a kind of call without a row, but not rows in the wrong order.
static_assert(std::size(kFamilies) == enumSize<FLFieldCall>());

}  // namespace

bool FLReplaceCallByField(FLFormulaCompiler& compiler, FLNodePtr& call) {
  const FLBuiltin* function = FLFindBuiltin(call->function().id);
  // An unknown function is treated like one that gives no field, and ends in badParseTree.
  const Family& family = kFamilies[size_t(function ? function->field : FLFieldCall::None)];
  if (!family.resolve) return compiler.Fail(family.failure, call.get());
  // Without arguments there is no rank to look at; ResolveSummary then reports that arguments are
  // missing.
  if (function->field == FLFieldCall::RankedSummary && call->right &&
      !check::RequireRank(compiler, *FLListItems(call->right.get())[0], function->id))
    return false;
  Resolver resolver(compiler.host(), *call, *function);
  FLFieldRef field;
  if (!(resolver.*family.resolve)(field))
    return compiler.Fail(family.failure, resolver.place, resolver.reason);
  // The new node keeps the call's place in the text, so later errors still point to what the user
  // wrote.
  call = FLParseNode::CreateField(*field.get(), call->start, call->end);
  return compiler.CheckFieldReference(*call);
}

bool check::RequireField(FLFormulaCompiler& compiler, const FLParseNode& node, const Requirement& types) {
  return node.is(FLNodeKind::Field) ? types(compiler, node) : compiler.Fail(types.otherwise, &node);
}

bool check::RequireRank(FLFormulaCompiler& compiler, const FLParseNode& node, FLFunctionId function) {
  if (!node.is(FLNodeKind::NumberLiteral)) return compiler.Fail(error::numberRequired, &node);
  // PthPercentile takes 0 to 100, the other functions 1 to 100: a rank of 0 is refused, a
  // percentile of 0 is not.
  const bool percentile = function == Id::PthPercentile;
  const std::optional<int32_t> rank = FLGetInteger(node.value());
  if (rank && *rank >= (percentile ? 0 : 1) && *rank <= kHighestRank) return true;
  return compiler.Fail(percentile ? error::notPercentile : error::notOneToHundred, &node);
}

}  // namespace vr
