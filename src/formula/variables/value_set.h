// The values of variables at one moment of a report's run, with the states of the user function libraries.
// Local variables have no place here: they live only as long as an evaluation.
#pragma once
#include "formula/variables/user_function_state.h"
#include "formula/variables/variable.h"
#include "framework/base/pool.h"

namespace vr {

class FieldSink;

// Which variables a set takes when it copies another: those that formulas use until all records are read, or
// while they are printed.
enum class FLValueSetKind : int32_t { All = 0, Reading = 1, Printing = 2, SharedOnly = 3 };

class FLVariableValueSet : public QMObject, public RefCounted, public Pooled<FLVariableValueSet> {
 public:
  explicit FLVariableValueSet(FLFormulaInterface* owner = nullptr, FLValueSetKind = FLValueSetKind::All);
  ~FLVariableValueSet() override;
  static Ref<FLVariableValueSet> Create(const FLVariableValueSet& source, FLValueSetKind);

  void SetOwner(FLFormulaInterface* owner) { owner_ = owner; }
  bool HasNoValues() const { return values_.empty(); }
  FLValueSetKind GetKind() const { return kind_; }

  // What the evaluator reads and assigns: None until it is assigned. That of a shared variable stands in the
  // main report's set. Good until a set changes in another way. Also: GetValueSlot.
  FLRunValue& ValueOf(FLFormulaVariable& variable) {
    return (variable.GetScope() == FLScope::Shared ? topSet() : *this).ownValueOf(variable);
  }
  // Looks only in this set. Answers null if the variable has no place here.
  const FLRunValue* FindValue(const FLFormulaVariable&) const;

  // Whether the same variables have a place in both, with the same values.
  bool HasSameValues(const FLVariableValueSet&) const;

  const FLUserFunctionStates& GetLibraryStates() const { return libraryStates_; }
  void ReplaceLibraryStates(FLUserFunctionStates states) { libraryStates_ = std::move(states); }

  void CopyFrom(const FLVariableValueSet& source);
  ErrorCode Update(const FLVariableValueSet* source);  // null empties it
  // Takes only the values that have changed between two moments.
  void TakeChanges(const FLVariableValueSet& before, const FLVariableValueSet& after);

  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);  // Reads values for the variables of its owner.
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  // The value of a variable in a set. While the value lives, its set is told when the variable goes.
  struct FLVariableValue {
    FLVariableValue(FLVariableValueSet& set, FLFormulaVariable& variable) : set(set), variable(variable) {
      variable.AddDependent(&set);
    }
    FLVariableValue(const FLVariableValue&) = delete;
    ~FLVariableValue() { variable.RemoveDependent(&set); }

    FLVariableValueSet& set;
    FLFormulaVariable& variable;
    FLRunValue value;
  };

  FLRunValue& ownValueOf(FLFormulaVariable& variable) {
    const size_t guess = variable.lastSlot_;
    if (guess < values_.size() && &values_[guess]->variable == &variable) return values_[guess]->value;
    return findOrAdd(variable);
  }
  FLRunValue& findOrAdd(FLFormulaVariable&);
  size_t slotOf(const FLFormulaVariable&) const;  // Answers the count of slots if the variable has none.
  FLVariableValueSet& topSet();
  void copyValues(const FLVariableValueSet& source, FLValueSetKind);

  ErrorCode saveValue(QMTSLVStream&, const FLVariableValue&) const;
  ErrorCode loadValue(FieldSink&);
  ErrorCode loadLibraryState(FieldSink&);

  FLFormulaInterface* owner_;
  FLValueSetKind kind_;
  std::vector<std::unique_ptr<FLVariableValue>> values_;
  FLUserFunctionStates libraryStates_;
};

}  // namespace vr
