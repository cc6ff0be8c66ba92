// All that the formula language knows of the report around it. The report's classes derive from these.
//
//   FLField              whatever a formula can name and read
//   FLFormula            a text to compile, what came of it, and its last result; reached from its field
//   FLAlert, FLAreaPair  alerts and groups
//   FLFormulaInterface   finds them and reads records; owns variables, compiler, evaluator and libraries
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "formula/values/run_value.h"
#include "framework/base/object.h"
#include "framework/base/ref.h"
#include "values/data_value.h"

namespace vr {

class FLCode;
class FLEvaluatorHolder;
class FLFormula;
class FLFormulaCompileService;
class FLFormulaVariable;
class FLFormulaVariableManager;
class FLUserFunctionLibraries;
class FLVariableValueSet;
class RDBusinessCalendar;
class RDReportObject;
struct FLLibrariesInUse;

// ---- Fields

class FLField {
 public:
  virtual FieldType GetValueType() const = 0;
  virtual uint32_t GetLength() const = 0;  // A text's length counts its characters, and one for its end.

  virtual bool IsEvaluatedBeforeReadingRecords() const { return false; }
  virtual bool IsEvaluatedWhileReadingRecords() const { return false; }
  virtual bool IsEvaluatedWhilePrintingRecords() const { return false; }

  virtual FLFormula* AsFormula() { return nullptr; }
  virtual bool IsSummaryField() const { return false; }
  virtual bool IsRunningTotalField() const { return false; }
  virtual bool IsSpecialVarField() const { return false; }
  virtual bool IsGroupNameField() const { return false; }
  virtual bool IsPromptingVarField() const { return false; }  // a parameter

  virtual bool IsTotalPageCount() const { return false; }
  virtual bool AllowsMultipleValues() const { return false; }
  virtual bool AllowsRangeValues() const { return false; }
  // Null unless it is a summary or a running total.
  virtual FLField* GetSummarizedField() const { return nullptr; }
  // A running total: whether it needs the formula, directly or through others. A group name: whether its
  // group is made by the formula.
  virtual bool DependsOnFormula(FLFormula&) const { return false; }

  // A parse tree uses the fields that it names; compiled code only holds them.
  virtual void AddUse() = 0;
  virtual void ReleaseUse() = 0;
  virtual void AddHold() = 0;
  virtual void ReleaseHold() = 0;

 protected:
  FLField() = default;
  FLField(const FLField&) {}  // Nobody refers to a copy yet, so it takes no whereabouts.
  FLField& operator=(const FLField&) { return *this; }
  ~FLField() {
    if (whereabouts_) *whereabouts_ = nullptr;
  }

 private:
  template <void (FLField::*)(), void (FLField::*)()>
  friend class FLCountedField;
  std::shared_ptr<FLField*> whereabouts_;  // lets references notice that a field was deleted in spite of them
};

// A pointer to a field that counts as a use of it, or as a hold. It becomes null when the field is deleted.
template <void (FLField::*add)(), void (FLField::*release)()>
class FLCountedField {
 public:
  FLCountedField() = default;
  explicit FLCountedField(FLField* field) {
    if (!field) return;
    if (!field->whereabouts_) field->whereabouts_ = std::make_shared<FLField*>(field);
    whereabouts_ = field->whereabouts_;
    (field->*add)();
  }
  FLCountedField(const FLCountedField& other) : FLCountedField(other.get()) {}
  FLCountedField(FLCountedField&&) noexcept = default;
  FLCountedField& operator=(FLCountedField other) noexcept {
    whereabouts_.swap(other.whereabouts_);
    return *this;
  }
  ~FLCountedField() {
    if (FLField* field = get()) (field->*release)();
  }
  FLField* get() const { return whereabouts_ ? *whereabouts_ : nullptr; }
  FLField* operator->() const { return get(); }
  explicit operator bool() const { return get() != nullptr; }

 private:
  std::shared_ptr<FLField*> whereabouts_;
};
using FLFieldRef = FLCountedField<&FLField::AddUse, &FLField::ReleaseUse>;
using FLFieldHold = FLCountedField<&FLField::AddHold, &FLField::ReleaseHold>;

// ---- Alerts and groups

class FLAlert {
 public:
  virtual void AddRef() const = 0;
  virtual void Release() const = 0;
  virtual const std::string& GetName() const = 0;
  virtual bool IsEnabled() const = 0;
  virtual const std::string& GetDefaultMessage() const = 0;
  virtual FLFormula* GetAlertCondition() const = 0;  // Each answers null if the alert has no such formula.
  virtual FLFormula* GetAlertMessage() const = 0;

 protected:
  ~FLAlert() = default;
};
using FLAlertRef = Ref<FLAlert>;

// A group, or the report as a whole.
class FLAreaPair {
 public:
  virtual int32_t GetGroupLevel() const = 0;  // grows inwards; the report's is the lowest

 protected:
  ~FLAreaPair() = default;
};
inline constexpr int32_t kFLReportAreaPair = 2;  // its kind; 1 is the page, 3 a group, 4 the details

// ---- Formulas

enum class FLSyntax : int32_t { Vantrel = 0, Basic = 1 };

enum class FLFormulaKind : int32_t {
  Named = 0,
  RecordSelection = 1,
  GroupSelection = 2,
  RecordSearch = 3,        // by which a viewer seeks a record
  GroupSearch = 4,         // Nothing here seeks by it.
  AnonymousNumber = 5,     // puts groups in specified order
  Format = 6,              // of one attribute
  AnonymousCondition = 7,  // Only files have it; nothing here makes one.
  RunningTotalCondition = 8,
  AnonymousTyped = 9,  // names groups; always evaluated while reading records
  SupplementarySelection = 10,
  ListedCondition = 11,  // Only files have it; nothing here makes one.
  AlertCondition = 12,
  AlertMessage = 13,
};

// What a formula needs and does. The first four decide when it can be evaluated.
struct FLProperties {
  bool UsesRecordData = false, UsesSummaries = false, UsesRunningTotals = false, NeedsPrintTime = false;
  bool UsesParameters = false, UsesPreviousOrNext = false, UsesCurrentDateTime = false;
  bool ComparesStrings = false, UsesDefaultAttribute = false, UsesCurrentFieldValue = false;
  bool UsesToWords = false, UsesAlerts = false, UsesTotalPageCount = false;
  bool AssignsGlobalOrShared = false, AssignsShared = false;
  bool operator==(const FLProperties&) const = default;
};

// All that a successful compile gives. Each list names a thing once. The formula that is in use counts what
// it keeps: uses of fields, references and uses of variables, users of user functions.
struct FLCompiled {
  std::shared_ptr<const FLCode> code;  // null for a text without a statement
  FieldType type = FieldType::String;
  uint32_t length = kFLAnyTextLength;
  FLProperties properties;
  std::vector<FLField*> fields;
  std::vector<std::shared_ptr<FLFormulaVariable>> variables;
  std::vector<FLAlertRef> alerts;
  std::vector<uint16_t> userFunctions;  // ascending
};

class FLFormula {
 public:
  virtual FLField& GetField() = 0;
  virtual const std::string& GetFormulaText() const = 0;
  virtual FLSyntax GetSyntax() const = 0;
  virtual FLFormulaKind GetFormulaKind() const = 0;
  virtual void SetFormulaTextAndSyntax(std::string text, FLSyntax) = 0;  // a change makes it stale

  // For a formula that formats: the field that is shown, and the object that shows it.
  virtual FLField* GetCurrentFieldValueSource() const { return nullptr; }
  virtual RDReportObject* GetOwnerObject() const { return nullptr; }
  // Fields that are known before records are read may be replaced by their values while compiling: never in a
  // formula that holds this back, and in a subreport only while it compiles for a parameter's new values.
  virtual bool HoldsBackFolding() const { return false; }
  virtual bool IsCompilingForParameters() const { return false; }

  virtual ErrorCode Compile() = 0;  // by the entry of the compile service that its kind asks for
  virtual bool IsCompiled() const = 0;
  // While it is stale it has no code, but still the lists and properties that it had.
  virtual const FLCompiled& GetCompiled() const = 0;
  // Called once after success. Its field takes the type and the length.
  virtual void SetCompiled(FLCompiled) = 0;
  virtual void MarkStale() = 0;  // Called after a failure. Drops the code and the result.

  // What the last evaluation gave; None: null. It has the type of the field, and a text fits its length.
  const FLRunValue& GetResult() const { return result_; }
  const void* GetResultData() const { return result_ ? result_.data() : nullptr; }  // until the next result
  void SetResult(FLRunValue result) { result_ = std::move(result); }

 protected:
  ~FLFormula() = default;

 private:
  FLRunValue result_;
};

// ---- The host

using FLDataValue = Ref<DSDataValue>;

// The rows and columns of the grid cell that is being formatted.
struct FLNamedValue {
  std::string name;
  DSDataValue* value;
};
using FLNamedValues = std::vector<FLNamedValue>;

// The base class knows no report, and runs formulas that need no fields.
class FLFormulaInterface : public QMObject {
 public:
  FLFormulaInterface();
  ~FLFormulaInterface() override;
  virtual ErrorCode Initialize();  // once, before anything else; the two readers below call it themselves

  FLFormulaVariableManager& GetVariableManager() const { return *variables_; }
  FLFormulaCompileService& GetCompileService() const { return *compileService_; }
  FLEvaluatorHolder& GetEvaluatorHolder() const { return *evaluatorHolder_; }
  FLUserFunctionLibraries& GetUserFunctionLibraries() const { return *libraries_; }
  ErrorCode ListLibrariesInUse(FLLibrariesInUse&);

  // Taken from the clock when they are first asked for, or set to none. A change makes formulas stale that
  // have the old values in their code, and those that use them.
  int32_t GetPrintDate();
  int32_t GetPrintTime();
  void SetPrintDateTime(int32_t day, int32_t seconds);

  ErrorCode SaveVariablesTSLV(QMTSLVStream&);
  ErrorCode LoadVariablesTSLV(QMTSLVStream&);
  ErrorCode SerializeEx(QMArchive&) override;

  // ---- Variables. The two of the main report are answered by subreports.
  virtual FLFormulaVariableManager* GetMainReportVariableManager() { return nullptr; }
  // If null, the evaluator keeps its own.
  virtual FLVariableValueSet* GetRecordSourceState() { return nullptr; }
  virtual FLVariableValueSet* GetMainReportValueSet() { return nullptr; }

  // ---- While compiling
  // Visits at least all formula fields, until the visit answers false. Answers whether it came to the end.
  virtual bool ForEachField(const std::function<bool(FLField&)>& visit) { return false; }
  virtual ErrorCode LookupField(std::string_view name, FLField*& field) { return error::notImplemented; }
  virtual FLAlert* FindAlert(std::string_view name) { return nullptr; }
  virtual ErrorCode GetSummaryField(FLAreaPair* group, FLField& summarized, int32_t operation,
                                    FLField* second, int32_t number, FLField*& field) {
    return unknown(field);
  }
  virtual ErrorCode CreateSpecialVarField(int32_t kind, FLField*& field) { return unknown(field); }
  virtual ErrorCode CreateGroupNameField(int32_t ownerKind, FLAreaPair& group, FLField*& field) { return 0; }
  virtual FLAreaPair* FindAreaPair(int32_t kind) { return nullptr; }
  // The first group on the field with that condition; a formula that names none asks for 0. `exact` is always
  // true, and nothing heeds it.
  virtual FLAreaPair* FindGroupCondition(FLField&, int32_t condition, bool exact) { return nullptr; }
  // What an alert's formula may use: a field with one value wherever the fields that it uses already are
  // evaluated, and wherever the alert's other formula is.
  virtual bool IsFieldConstantOverGroup(FLField&, FLFormula&, std::span<FLField* const> used) {
    return false;
  }
  virtual bool IsFieldConstantForLevel(FLField&, FLFormula&) { return false; }
  virtual std::optional<int32_t> LookupDateGroupCondition(std::string_view name) { return {}; }
  virtual std::optional<int32_t> LookupTimeGroupCondition(std::string_view name) { return {}; }
  virtual std::optional<int32_t> LookupDateTimeGroupCondition(std::string_view name) { return {}; }
  virtual std::optional<int32_t> LookupBooleanGroupCondition(std::string_view name) { return {}; }
  // Despite its name, it tells whether texts are compared with their letter case.
  virtual bool IsRecordDataOnly() { return false; }
  // Whether there is a record from which constant fields can be put into the code. In a subreport there is
  // none without `evenInSubreport`: see FLFormula::HoldsBackFolding.
  virtual bool AreFieldValuesAvailable(bool evenInSubreport) { return false; }

  // ---- While evaluating. No object, an object without data and an empty list are null. The lists are for
  // fields with several values or ranges; a range is two values, lower and upper, and one FLRangeFlags.
  using Values = std::vector<FLDataValue>;
  using RangeFlags = std::vector<uint8_t>;
  virtual ErrorCode GetPreviousFieldValue(FLField&, Values&, RangeFlags&) { return error::notImplemented; }
  virtual ErrorCode GetPreviousFieldData(FLField&, FLDataValue& value) { return unknown(value); }
  virtual ErrorCode GetFieldValue(FLField&, Values&, RangeFlags&) { return error::notImplemented; }
  virtual ErrorCode GetFieldData(FLField&, FLDataValue& value) { return unknown(value); }
  virtual ErrorCode GetNextFieldValue(FLField&, Values&, RangeFlags&) { return error::notImplemented; }
  virtual ErrorCode GetNextFieldData(FLField&, FLDataValue& value) { return unknown(value); }
  virtual bool IsInRepeatedGroupHeader() { return false; }
  virtual bool IsOnFirstRecord() { return false; }
  virtual bool IsOnLastRecord() { return false; }
  virtual void* GetUserFunctionState() { return nullptr; }                     // only libraries look into it
  virtual const RDBusinessCalendar* GetBusinessCalendar() { return nullptr; }  // Only tests have one.

  // ---- Grids. The type of a row or column of the grid around the object; nothing: there is none of the
  // name.
  virtual std::optional<FieldType> GetObjectValueType(RDReportObject*, std::string_view name) {
    return FieldType::String;
  }
  virtual DSDataValue* FindNamedItem(const FLNamedValues*, std::string_view name) { return nullptr; }

 private:
  static ErrorCode unknown(auto& out) {
    out = nullptr;
    return error::notImplemented;
  }

  // The members end in the reverse order.
  std::unique_ptr<FLUserFunctionLibraries> libraries_;
  std::unique_ptr<FLFormulaVariableManager> variables_;
  std::unique_ptr<FLEvaluatorHolder> evaluatorHolder_;
  std::unique_ptr<FLFormulaCompileService> compileService_;
  int32_t printDate_ = kNoDate, printTime_ = kNoTime;
};

}  // namespace vr
