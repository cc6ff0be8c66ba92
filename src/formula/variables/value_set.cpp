/*
 * Holds the values of variables at one moment and carries them between moments. CopyFrom and
 * Create take a copy, Update puts one back, and TakeChanges applies only what differs. Reading and
 * assigning through ValueOf sends shared variables to the set that topSet finds by way of the
 * owner, while FindValue and copyValues stay within a single set. Each variable has at most one
 * slot in a set.
 */
#include "formula/variables/value_set.h"

#include <algorithm>

#include "formula/values/compare.h"
#include "framework/base/error.h"

namespace vr {
namespace {

bool takes(FLValueSetKind kind, const FLFormulaVariable& variable) {
  if (variable.GetScope() == FLScope::Local) return false;
  switch (kind) {
    case FLValueSetKind::Reading: return variable.IsUsedWhileReading();
    case FLValueSetKind::Printing: return variable.IsUsedWhilePrinting();
    case FLValueSetKind::SharedOnly: return variable.GetScope() == FLScope::Shared;
    default: return true;
  }
}

}  // namespace

FLVariableValueSet::FLVariableValueSet(FLFormulaInterface* owner, FLValueSetKind kind)
    : owner_(owner), kind_(kind) {}
FLVariableValueSet::~FLVariableValueSet() = default;

Ref<FLVariableValueSet> FLVariableValueSet::Create(const FLVariableValueSet& source, FLValueSetKind kind) {
  auto set = makeRef<FLVariableValueSet>(nullptr, kind);
  set->CopyFrom(source);
  return set;
}

// ---- Finding values

size_t FLVariableValueSet::slotOf(const FLFormulaVariable& variable) const {
  return size_t(std::ranges::find_if(values_, [&](auto& held) { return &held->variable == &variable; }) -
                values_.begin());
}

const FLRunValue* FLVariableValueSet::FindValue(const FLFormulaVariable& variable) const {
  const size_t slot = slotOf(variable);
  return slot < values_.size() ? &values_[slot]->value : nullptr;
}

// Equal counts and one slot per variable make the search in one direction enough. Library states
// are not compared.
bool FLVariableValueSet::HasSameValues(const FLVariableValueSet& other) const {
  return values_.size() == other.values_.size() && std::ranges::all_of(values_, [&](const auto& held) {
           const FLRunValue* value = other.FindValue(held->variable);
           return value && FLIsSameValue(held->value, *value);
         });
}

FLRunValue& FLVariableValueSet::findOrAdd(FLFormulaVariable& variable) {
  // For a variable without a slot this is the count of slots, which is just the index that
  // push_back gives it next. All sets share lastSlot_, so ownValueOf checks it before use.
  const size_t slot = variable.lastSlot_ = slotOf(variable);
  if (slot == values_.size()) values_.push_back(std::make_unique<FLVariableValue>(*this, variable));
  return values_[slot]->value;
}

FLVariableValueSet& FLVariableValueSet::topSet() {
  FLVariableValueSet* parent = owner_ ? owner_->GetMainReportValueSet() : nullptr;
  if (!parent) return *this;
  // A main set with the same owner is the top, and going on from there would never end. Otherwise
  // the climb continues, as from a subreport within a subreport.
  return parent->owner_ == owner_ ? *parent : parent->topSet();
}

// ---- From set to set

void FLVariableValueSet::copyValues(const FLVariableValueSet& source, FLValueSetKind kind) {
  // Writes to this set's own slots even for shared variables. ValueOf would write them into the
  // main report's set instead of keeping them in the copy.
  for (const auto& held : source.values_)
    if (takes(kind, held->variable)) ownValueOf(held->variable) = held->value;
}

void FLVariableValueSet::CopyFrom(const FLVariableValueSet& source) {
  // Must come first, since topSet starts from the owner.
  owner_ = source.owner_;
  copyValues(source, kind_);
  // In a subreport the shared variables have their values in the main report's set.
  if (kind_ == FLValueSetKind::Printing) copyValues(topSet(), FLValueSetKind::SharedOnly);
  if (kind_ != FLValueSetKind::SharedOnly) ReplaceLibraryStates(source.libraryStates_);
}

ErrorCode FLVariableValueSet::Update(const FLVariableValueSet* source) {
  // Going on would erase the very values that are to be read.
  if (source == this) return 0;
  if (!source) {
    values_.clear();
    libraryStates_.clear();
    return 0;
  }
  // What the source stands for but does not hold was not yet assigned at its moment.
  if (source->kind_ == FLValueSetKind::Printing) {
    // Values that are not used while printing stay, as a Printing source says nothing about them.
    std::erase_if(values_, [](auto& held) { return held->variable.IsUsedWhilePrinting(); });
    if (FLVariableValueSet& top = topSet(); &top != this)
      std::erase_if(top.values_, [&](auto& held) {
        return held->variable.GetScope() == FLScope::Shared && !source->FindValue(held->variable);
      });
  } else if (source->kind_ != FLValueSetKind::SharedOnly) {
    values_.clear();
  }
  return guarded([&] {
    // The reverse of copyValues: ValueOf brings shared values back to the main report's set.
    for (const auto& held : source->values_) ValueOf(held->variable) = held->value;
    if (source->kind_ != FLValueSetKind::SharedOnly) ReplaceLibraryStates(source->libraryStates_);
  });
}

void FLVariableValueSet::TakeChanges(const FLVariableValueSet& before, const FLVariableValueSet& after) {
  // Stands for a variable that had no place before. From a = 1, b = 2 to a = 1, b = 5, c = 7, b
  // and c are taken.
  const FLRunValue unassigned;
  for (const auto& held : after.values_) {
    const FLRunValue* old = before.FindValue(held->variable);
    if (!FLIsSameValue(old ? *old : unassigned, held->value)) ValueOf(held->variable) = held->value;
  }
}

// The formulas have changed, so no value of the run means anything any more.
void FLVariableValueSet::OnDependencyChanged(QMObject*, int32_t hint, intptr_t) {
  // FLVariableValue makes the set a dependent of its variable, so the end of one variable drops
  // the values of all.
  if (hint == HintDeleted) values_.clear();
}

}  // namespace vr
