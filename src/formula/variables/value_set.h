// The values of variables at one moment of a report's run, with the states of the user function libraries.
// Local variables have no place here: they live only as long as an evaluation.
#pragma once
#include "formula/variables/variable.h"

namespace vr {

// Which variables a set takes when it copies another.
enum class FLValueSetKind : int32_t { All = 0, Reading = 1, Printing = 2, SharedOnly = 3 };

class FLVariableValueSet : public QMObject, public RefCounted {
 public:
  explicit FLVariableValueSet(FLFormulaInterface* owner = nullptr, FLValueSetKind = FLValueSetKind::All);
  ~FLVariableValueSet() override;
  static Ref<FLVariableValueSet> Create(const FLVariableValueSet& source, FLValueSetKind);

  // What the evaluator reads and assigns: None until it is assigned. That of a shared variable stands in the
  // main report's set. Good until a set changes in another way. Asked at every access: it must be quick.
  FLRunValue& ValueOf(FLFormulaVariable&);

  void CopyFrom(const FLVariableValueSet& source);
  ErrorCode Update(const FLVariableValueSet* source);  // null empties it

  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);  // of its owner's variables
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  FLFormulaInterface* owner_;
  FLValueSetKind kind_;
};

}  // namespace vr
