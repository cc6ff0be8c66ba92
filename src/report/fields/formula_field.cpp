#include "report/fields/formula_field.h"

#include <algorithm>

#include "formula/compile/compile_service.h"
#include "formula/ufl/libraries.h"
#include "formula/variables/variable.h"
#include "framework/app/message.h"
#include "platform/base/enum_size.h"
#include "platform/system/stack.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_lists.h"
#include "report/fields/summary_field.h"
#include "report/objects/report_object.h"
#include "text_ids.h"

namespace vr {
namespace {

enum CompiledAs { AnyValue, OwnType, Condition };
enum Life { Stays, BuiltIn, EndsWithUse, EndsWithUseAndHold };  // ReleaseUse relies on this order.

struct FormulaKindRow {
  FieldType type;
  CompiledAs compiledAs;
  Life life;
  bool sendsUseNotices;
  uint32_t nameId = 0;  // with either, the given name does not count
  std::string_view name = {};
};

// clang-format off
constexpr FormulaKindRow kFormulaKinds[] = {  // by FLFormulaKind
    {FieldType::String,  AnyValue,  Stays,              true},   // Named
    {FieldType::Boolean, Condition, BuiltIn,            false, textId::recordSelectionFormulaName},
    {FieldType::Boolean, Condition, BuiltIn,            false, textId::groupSelectionFormulaName},
    {FieldType::Boolean, Condition, BuiltIn,            false, 0, "Record_Search"},
    {FieldType::Boolean, Condition, BuiltIn,            false, 0, "Group_Search"},
    {FieldType::Number,  AnyValue,  EndsWithUseAndHold, false},  // AnonymousNumber
    {FieldType::String,  OwnType,   EndsWithUseAndHold, false},  // Format
    {FieldType::String,  Condition, Stays,              false},  // AnonymousCondition
    {FieldType::String,  AnyValue,  Stays,              false, 0, "Running_Total_Condition_Formula"},
    {FieldType::String,  OwnType,   EndsWithUseAndHold, false},  // AnonymousTyped
    {FieldType::Boolean, Condition, BuiltIn,            false, textId::supplementarySelectionFormulaName},
    {FieldType::String,  Condition, Stays,              true},   // ListedCondition
    {FieldType::Boolean, OwnType,   EndsWithUse,        false},  // AlertCondition
    {FieldType::String,  OwnType,   EndsWithUse,        false},  // AlertMessage
};
// clang-format on
static_assert(std::size(kFormulaKinds) == enumSize<FLFormulaKind>());

// A damaged file may have a kind that there is not.
const FormulaKindRow& rowOf(FLFormulaKind kind) {
  const bool known = size_t(kind) < std::size(kFormulaKinds);
  return kFormulaKinds[size_t(known ? kind : FLFormulaKind::ListedCondition)];
}

FieldType typeOfAttribute(int32_t attribute) {
  constexpr int32_t kStrikeoutAttribute = 32, kUnderlineAttribute = 33;  // of fonts
  if (attribute == kFlagAttribute || attribute == kStrikeoutAttribute || attribute == kUnderlineAttribute)
    return FieldType::Boolean;
  const bool number = attribute >= 1 && attribute <= kNumberAttribute && attribute != kTextAttribute;
  return number ? FieldType::Number : FieldType::String;
}

EvaluationLevel levelOf(const FLProperties& needs) {
  if (needs.UsesSummaries || needs.UsesRunningTotals || needs.NeedsPrintTime)
    return EvaluationLevel::WhilePrinting;
  return needs.UsesRecordData ? EvaluationLevel::WhileReading : EvaluationLevel::BeforeReading;
}

// The compiler uses the formulas that a text names, and compiles them itself: only it can see that they form
// a circle or nest too deep. So a first use compiles nothing while it is at work.
thread_local bool compilerAtWork = false;

class CompilerScope {
 public:
  explicit CompilerScope(bool atWork) : before_(std::exchange(compilerAtWork, atWork)) {}
  CompilerScope(const CompilerScope&) = delete;
  ~CompilerScope() { compilerAtWork = before_; }

 private:
  bool before_;
};

// Sets a flag of a formula for a time, in which the formula may be deleted.
class FlagScope {
 public:
  FlagScope(RDFormulaFieldDefinition& formula, bool& flag, bool value = true)
      : formula_(nullptr, &formula, CountedAs::Nothing), flag_(flag), before_(std::exchange(flag, value)) {}
  ~FlagScope() {
    if (formula_) flag_ = before_;
  }
  bool FormulaLives() const { return bool(formula_); }

 private:
  FieldReference formula_;
  bool& flag_;
  bool before_;
};

// Tests the formula and all that it reaches by `next`, each once.
template <class Next, class Test>
bool anyReached(const RDFieldDefinition& formula, Next next, Test test) {
  std::vector<const RDFieldDefinition*> waiting{&formula};
  std::unordered_set<const RDFieldDefinition*> met{&formula};
  while (!waiting.empty()) {
    const RDFieldDefinition& field = *waiting.back();
    waiting.pop_back();
    if (test(field)) return true;
    for (const RDFieldDefinition* reached : next(field))
      if (reached && met.insert(reached).second) waiting.push_back(reached);
  }
  return false;
}

std::vector<RDFieldDefinition*> fieldsNamedBy(const RDFieldDefinition& field) {
  if (!field.IsFormulaField()) return {};
  return static_cast<const RDFormulaFieldDefinition&>(field).GetReferencedFields();
}

}  // namespace

RDFormulaFieldDefinition::RDFormulaFieldDefinition(RDFieldManagerBase* owner) : RDFieldDefinition(owner) {}

RDFormulaFieldDefinition::RDFormulaFieldDefinition(RDFieldManagerBase* owner, std::string name,
                                                   const FormulaRole& role)
    : RDFieldDefinition(owner), kind_(role.kind), formatAttribute_(role.formatAttribute), codeIsValid_(true) {
  followOwner(role.ownerObject);
  currentFieldValue_.Set(role.currentFieldValue);
  const FormulaKindRow& row = rowOf(kind_);
  FieldType type = row.type;
  std::string ownName = row.nameId ? resourceText(row.nameId) : std::string(row.name);
  if (kind_ == FLFormulaKind::Format) {
    type = typeOfAttribute(formatAttribute_);
    ownName = formulaNameText(role.attributeName);
  }
  setFirstName(std::move(ownName.empty() ? name : ownName));
  SetTypeAndLength(type, type == FieldType::String ? kFLAnyTextLength : FixedSizeOf(type));
}

RDFormulaFieldDefinition::~RDFormulaFieldDefinition() {
  beginEnding();
  dropCompiled();
  followOwner(nullptr);
}

RDFormulaFieldDefinition* RDFormulaFieldDefinition::Duplicate(RDFormulaFieldDefinition* model) {
  if (!model || !model->GetOwner()) return nullptr;
  const FormulaRole role{model->kind_, model->formatAttribute_, FormulaName::None,
                         model->GetCurrentFieldValueSource(), model->ownerObject_};
  RDFormulaFieldDefinition* copy = nullptr;
  if (model->GetOwner()->AddFormulaField(model->GetName(), role, copy)) return nullptr;
  if (rowOf(model->kind_).compiledAs == OwnType)
    copy->SetTypeAndLength(model->GetValueType(), uint16_t(model->GetLength()));
  copy->SetFormulaTextAndSyntax(model->text_, model->syntax_);
  copy->SetLinkedFormula(model->GetLinkedFormula());
  return copy;
}

bool RDFormulaFieldDefinition::IsBuiltIn() const {
  return rowOf(kind_).life == BuiltIn;
}

bool RDFormulaFieldDefinition::SendsUseNotices() const {
  return rowOf(kind_).sendsUseNotices;
}

// ---- The text and its surroundings

// The formula is marked as stale before its dependents compile again, or they would take over what the old
// text gave.
void RDFormulaFieldDefinition::SetFormulaTextAndSyntax(std::string text, FLSyntax syntax) {
  if (text == text_ && syntax == syntax_) return;
  const std::string before = std::exchange(text_, std::move(text));
  syntax_ = syntax;
  MarkStale();
  NotifyDependents(HintTextChanged, reinterpret_cast<intptr_t>(&before));
}

ErrorCode RDFormulaFieldDefinition::SetCurrentFieldValueSource(RDFieldDefinition* field) {
  currentFieldValue_.Set(field);
  return Compile();
}

ErrorCode RDFormulaFieldDefinition::SetOwnerObject(RDReportObject* object) {
  followOwner(object);
  return Compile();
}

void RDFormulaFieldDefinition::followOwner(RDReportObject* object) {
  if (ownerObject_) ownerObject_->RemoveDependent(this);
  ownerObject_ = object;
  if (ownerObject_) ownerObject_->AddDependent(this);
}

void RDFormulaFieldDefinition::SetLinkedFormula(RDFormulaFieldDefinition* formula) {
  linked_.Set(formula);
}

// ---- Compiling

ErrorCode RDFormulaFieldDefinition::Compile() {
  if (ownerIsBusy()) return 0;
  FLFormulaInterface* host = GetOwner() ? GetOwner()->GetFormulaInterface() : nullptr;
  if (!host) return QMSetError(error::notSupported);
  const RDReportDefinition* report = GetOwner()->IsReportManager() ? GetReportDefinition() : nullptr;
  const DateTime printed = report ? report->GetDocument()->GetPrintDateTime() : DateTime{};
  // Asking the clock anew would make the formulas stale that were compiled a second ago.
  host->SetPrintDateTime(printed.day == kNoDate ? host->GetPrintDate() : printed.day,
                         printed.seconds == kNoTime ? host->GetPrintTime() : printed.seconds);

  // A field that it names may get another type by being compiled for it. A format then replaces its formulas.
  const FieldReference untilDone(nullptr, IsUsed() ? this : nullptr, CountedAs::Hold);
  const CompilerScope compiler(true);
  const FlagScope deaf(*this, ignoresChanges_);
  FLFormulaCompileService& service = host->GetCompileService();
  switch (rowOf(kind_).compiledAs) {
    case AnyValue: return service.Compile(*this);
    case OwnType: return service.CompileWithValueType(*this, GetValueType());
    default: return service.CompileCondition(*this);
  }
}

void RDFormulaFieldDefinition::SetCompiled(FLCompiled next) {
  const CompilerScope compiler(false);
  const FieldType oldType = GetValueType();
  const uint32_t oldLength = GetLength();
  const EvaluationLevel oldLevel = GetEvaluationLevel();
  // A text without a statement must not take from it the type that the next text will have to give.
  if (next.code || rowOf(kind_).compiledAs == AnyValue)
    SetTypeAndLength(next.type, uint16_t(std::min<uint32_t>(next.length, UINT16_MAX)));
  isCompiled_ = codeIsValid_ = true;
  staleIsAnnounced_ = false;
  SetResult({});

  const FlagScope deaf(*this, ignoresChanges_);
  install(std::move(next));
  if (deaf.FormulaLives()) announceValueType(oldType);
  if (deaf.FormulaLives() && GetLength() != oldLength) NotifyDependents(HintValueLengthChanged, oldLength);
  if (deaf.FormulaLives() && GetEvaluationLevel() != oldLevel)
    NotifyDependents(HintEvaluationLevelChanged, intptr_t(oldLevel));
}

// What the old and the new have in common is counted throughout. Only a formula in use counts at all.
void RDFormulaFieldDefinition::install(FLCompiled next) {
  std::vector<RDFieldDefinition*> fields;
  fields.reserve(next.fields.size());
  for (FLField* field : next.fields) fields.push_back(static_cast<RDFieldDefinition*>(field));

  const FLCompiled before = std::exchange(compiled_, std::move(next));
  const bool countedBefore = std::exchange(counts_, IsUsed() && isCompiled_);
  if (counts_) count(compiled_, true);
  if (countedBefore) count(before, false);
  named_.Set(fields, counts_ ? CountedAs::Use : CountedAs::Nothing);
}

void RDFormulaFieldDefinition::count(const FLCompiled& what, bool add) {
  for (const auto& variable : what.variables) {
    variable->CountUse(int(levelOf(what.properties)), add);
    add ? variable->AddReference() : variable->ReleaseReference();
  }
  for (const FLAlertRef& named : what.alerts)
    if (auto* alert = dynamic_cast<RDReportAlert*>(named.get()))
      add ? alert->AddDependent(this) : alert->RemoveDependent(this);

  if (what.userFunctions.empty() && !what.properties.UsesToWords) return;
  FLFormulaInterface* host = GetOwner()->GetFormulaInterface();
  if (!host) return;
  FLUserFunctionLibraries& libraries = host->GetUserFunctionLibraries();
  for (uint16_t function : what.userFunctions)
    add ? libraries.AddFunctionUser(function) : libraries.RemoveFunctionUser(function);
  if (what.properties.UsesToWords) add ? libraries.AddUser() : libraries.RemoveUser();
}

// The compiled formula's properties stay: they are stored, and tell its level. So do the fields that it
// names, which no longer count: each compiler that meets the formula uses it for a moment, and must not
// change how it is stored.
void RDFormulaFieldDefinition::dropCompiled() {
  const FormulaReference linked = std::move(linked_);
  const std::vector<RDFieldDefinition*> named = named_.Get();  // A stored formula's fields stand only there.
  isCompiled_ = codeIsValid_ = false;
  SetResult({});
  FLCompiled nothing{.type = compiled_.type,
                     .length = compiled_.length,
                     .properties = compiled_.properties,
                     .fields = {named.begin(), named.end()}};
  nothing.properties.UsesToWords = false;
  install(std::move(nothing));
}

void RDFormulaFieldDefinition::MarkStale() {
  isCompiled_ = codeIsValid_ = false;
  SetResult({});
  if (!counts_) compiled_.variables.clear();  // The compiler takes them for references of this formula.
  const auto code = std::exchange(compiled_.code, nullptr);  // its holds go when all else is in order
}

std::vector<RDFieldDefinition*> RDFormulaFieldDefinition::GetReferencedFields() const {
  return named_.Get();
}

void RDFormulaFieldDefinition::SetAlertProperties(bool usesAlerts, bool assignsShared) {
  compiled_.properties.UsesAlerts = usesAlerts;
  compiled_.properties.AssignsShared = assignsShared;
}

bool RDFormulaFieldDefinition::IsEmpty() const {
  const FLProperties& properties = GetProperties();
  return !properties.AssignsGlobalOrShared && !properties.UsesPreviousOrNext &&
         compiled_.userFunctions.empty() &&
         std::ranges::all_of(compiled_.variables, [](auto& v) { return v->GetScope() == FLScope::Local; });
}

EvaluationLevel RDFormulaFieldDefinition::GetEvaluationLevel() const {
  return levelOf(GetProperties());
}

bool RDFormulaFieldDefinition::HasPrintTimeState() const {
  return IsEvaluatedWhilePrintingRecords() && GetProperties().AssignsGlobalOrShared;
}

// ---- Counts

void RDFormulaFieldDefinition::AddUse() {
  RDFieldDefinition::AddUse();
  if (GetUseCount() > 1) return;
  if (isCompiled_) MarkStale();                       // it was compiled without a use, and counts nothing
  if (!compilerAtWork) static_cast<void>(Compile());  // a faulty one tells when it is evaluated
}

void RDFormulaFieldDefinition::ReleaseUse() {
  if (!IsUsed()) return;
  RDFieldDefinition::ReleaseUse();
  if (IsUsed()) return;
  // Deep in a chain of formulas, the rest keeps its uses until this one compiles again or ends.
  if (isStackNearlyFull()) return;
  const FieldReference self(nullptr, this, CountedAs::Nothing);
  dropCompiled();
  if (!self || rowOf(kind_).life < EndsWithUse || ownerIsBusy()) return;
  if (GetHoldCount() > 0)
    NotifyDependents(HintDeleted);  // The latest run still holds it. For all others it has ended.
  else
    removeFromOwner();
}

void RDFormulaFieldDefinition::ReleaseHold() {
  RDFieldDefinition::ReleaseHold();
  if (!IsUsedOrHeld() && rowOf(kind_).life == EndsWithUseAndHold) removeFromOwner();
}

// ---- Following what it names

void RDFormulaFieldDefinition::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) {
  if (source == ownerObject_) {
    if (hint == HintDeleted) followOwner(nullptr);
    return;
  }
  if (!named_.Contains(source)) {
    if (hint == HintAlertRenamed && dynamic_cast<RDReportAlert*>(source)) followChange(hint);
    return;
  }
  const FieldReference self(nullptr, this, CountedAs::Nothing);
  const bool searches = kind_ == FLFormulaKind::RecordSearch || kind_ == FLFormulaKind::GroupSearch;
  if (hint == HintDeleted) {
    changed = true;
    std::erase(compiled_.fields, static_cast<RDFieldDefinition*>(source));
    const auto code = compiled_.code;  // Its holds go when all else is in order, as in MarkStale.
    MarkStale();
    named_.Remove(source);
  }
  if (!self) return;
  if (searches && (hint == HintDeleted || hint == HintSearchEnded)) {
    changed = true;
    SetFormulaText({});
    if (self) static_cast<void>(Compile());
    return;
  }
  if (hint == HintDeleted || ignoresChanges_) return;
  followChange(hint);
  if (self && (kind_ == FLFormulaKind::AlertCondition || kind_ == FLFormulaKind::AlertMessage)) {
    const FlagScope deaf(*this, ignoresChanges_);
    NotifyDependents(hint, value);
  }
}

void RDFormulaFieldDefinition::followChange(int32_t hint) {
  changed = true;
  if (!IsUsed()) return MarkStale();
  if (ownerIsBusy()) {
    MarkStale();
    if (!std::exchange(staleIsAnnounced_, true)) NotifyDependents(HintStale);
    return;
  }
  const FlagScope reason(*this, compilingForParameters_, hint == HintParameterOptionsChanged);
  static_cast<void>(Compile());
}

// The walk through the formulas goes depth first, but without recursion: a chain of formulas may be longer
// than the stack allows.
void RDFormulaFieldDefinition::EnumerateFields(FieldCollector& fields, FieldWalk walk) {
  struct Entered {
    const RDFormulaFieldDefinition* formula;
    std::vector<RDFieldDefinition*> named;
    size_t next = 0;
  };
  std::vector<Entered> path;
  auto enter = [&](RDFormulaFieldDefinition& formula) {
    if (formula.kind_ == FLFormulaKind::Format && !walk.formatFormulas) return;
    formula.RDFieldDefinition::EnumerateFields(fields, walk);
    if (fields.Enter(&formula, walk)) path.push_back({&formula, formula.named_.Get()});
  };

  enter(*this);
  while (!path.empty()) {
    Entered& innermost = path.back();
    if (innermost.next == innermost.named.size()) {
      for (const FLAlertRef& named : innermost.formula->compiled_.alerts)
        if (auto* alert = dynamic_cast<RDReportAlert*>(named.get())) alert->VisitUsedFields(fields, walk);
      path.pop_back();
    } else if (RDFieldDefinition& field = *innermost.named[innermost.next++]; field.IsFormulaField()) {
      enter(static_cast<RDFormulaFieldDefinition&>(field));
    } else {
      field.EnumerateFields(fields, walk);
    }
  }
}

bool RDFormulaFieldDefinition::IsInList(std::span<RDFieldDefinition* const> fields) const {
  return anyReached(*this, fieldsNamedBy, [&](const RDFieldDefinition& field) {
    return field.RDFieldDefinition::IsInList(fields);
  });
}

bool RDFormulaFieldDefinition::RestsOnSingleUseDatabaseField() const {
  auto below = [](const RDFieldDefinition& field) {
    auto* summary = dynamic_cast<const RDSummaryFieldDefinitionBase*>(&field);
    return summary ? std::vector{summary->GetSummarizedField()} : fieldsNamedBy(field);
  };
  return anyReached(*this, below, [](const RDFieldDefinition& field) {
    return field.IsDatabaseField() && field.RestsOnSingleUseDatabaseField();
  });
}

}  // namespace vr
