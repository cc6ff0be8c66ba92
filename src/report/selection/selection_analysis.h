// Finds what a selection formula says about single fields, so that a database can look for records by it.
// The byte code is run on a stack of items instead of values:
//
//   {Orders.Id} > 3 and Length({Customers.Name}) < 9      And { Greater(Orders.Id, 3), Opaque }
#pragma once
#include <functional>
#include <set>
#include <vector>

#include "formula/values/run_value.h"
#include "framework/base/error.h"

namespace vr {

class FLFormulaVariable;
class RDFieldDefinition;
class RDFormulaFieldDefinition;
class RDPromptingVarFieldDefinition;

struct SelectionItem {
  // clang-format off
  enum Kind : uint8_t {
    Opaque,         // whatever the analysis cannot use: it may be true for any record
    Constant,
    Decided,        // The constant, unless the field is null; without a field, unless any is that is read.
    Field, IsNull,  // Field and IsNull concern the item's field.
    // The next six compare the field with the constant: a value, a range, or an array of which any element
    // will do.
    Equal, Less, Greater, Like, StartsWith, Attribute,
    And, Or,  // And and Or join the operands, none of which has the same kind.
  };
  // clang-format on

  Kind kind = Opaque;
  RDFieldDefinition* field = nullptr;
  FLRunValue constant;
  bool negated = false;  // Only a condition on a field is ever negated.
  std::vector<SelectionItem> operands;

  void Negate();
  bool IsNeverTrue() const;
};

// Gathers the conditions of selections.
class SelectionAccumulator {
 public:
  // Adds the item as one more condition that must hold. Its leaves go through SelectionRangeSet::FromFormula
  // with `analysable`.
  virtual ErrorCode AddSelection(const SelectionItem&, bool& analysable) = 0;

 protected:
  ~SelectionAccumulator() = default;
};

// A parameter's value in a run, as formulas see it: one value, a range, an array of either, or none.
using ParameterContext = std::function<FLRunValue(const RDPromptingVarFieldDefinition&)>;

// Hands the formula's conditions to the accumulator. `analysable` tells whether they say all that it does.
// Formulas that it names are expanded; with `keepFormulasAsFields` they are compared as columns are.
ErrorCode AnalyseSelectionFormula(const RDFormulaFieldDefinition*, const ParameterContext&,
                                  SelectionAccumulator&, bool& analysable, bool keepFormulasAsFields);

// Variables that outlive a formula.
using VariableSet = std::set<const FLFormulaVariable*>;

// Those that the formula uses as others have left them. It takes none to which it gives a value before,
// itself or by a formula that it names, but all where only a run can tell.
VariableSet FindTakenVariables(RDFormulaFieldDefinition&);
bool MaySetAny(const RDFormulaFieldDefinition&, const VariableSet&);

// Whether it takes what was set for the records before: "NumberVar n := n + 1; n mod 3 = 0" selects every
// third one.
bool SelectsByFormerRecords(RDFormulaFieldDefinition& selection);

}  // namespace vr
