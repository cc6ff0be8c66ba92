// What the user has changed in the copy of a format. Only that reaches the report, so that several objects
// can take it and each keeps the rest.
#pragma once
#include <memory>
#include <vector>

#include "report/fields/formula_field.h"
#include "report/formats/field_format.h"
#include "report/formats/font_colour.h"
#include "report/formats/format.h"

namespace vr {

class QMCommand;
class RDReportDocument;
struct FormatSample;

inline bool isSameFormula(const RDFormulaFieldDefinition* one, const RDFormulaFieldDefinition* other) {
  if (!one || !other) return one == other;
  return one->GetFormulaText() == other->GetFormulaText() && one->GetSyntax() == other->GetSyntax();
}

template <class V, class A>
bool isSameFormat(const RDFormat<V, A>& one, const RDFormat<V, A>& other) {
  if (!(*one == *other)) return false;
  for (size_t i = 0; i < formatTable<V>().attributes.size(); ++i)
    if (!isSameFormula(one.GetFormula(A(i)), other.GetFormula(A(i)))) return false;
  return true;
}
bool isSameFormat(const RDFieldFormat&, const RDFieldFormat&);
bool isSameFormat(const RDFontColour&, const RDFontColour&);

// The commands that give objects what was changed, to be done one after the other.
using FormatCommands = std::vector<std::unique_ptr<QMCommand>>;
// Makes the commands one step of the history; null if there are none.
std::unique_ptr<QMCommand> MakeFormatCommand(RDReportDocument&, FormatCommands);

// Gives the target each attribute and each formula in which the two differ, and the attributes whose bits are
// set in `chosen`. Answers whether it has changed.
template <class V, class A>
bool takeChanges(RDFormat<V, A>& target, const RDFormat<V, A>& before, const RDFormat<V, A>& now,
                 uint32_t chosen = 0) {
  bool changed = false;
  const std::span<const Attribute<V>> attributes = formatTable<V>().attributes;
  for (size_t i = 0; i < attributes.size(); ++i) {
    const Attribute<V>& one = attributes[i];
    AttributeValue value = one.get(*now);
    if ((value != one.get(*before) || chosen >> i & 1) && value != one.get(*target)) {
      one.set(target.edit(), std::move(value));
      changed = true;
    }
    if (!isSameFormula(now.GetFormula(A(i)), before.GetFormula(A(i)))) {
      target.CopyFormula(A(i), now);
      changed = true;
    }
  }
  return changed;
}

// What the pages Common, Border and Hyperlink have changed, for the edited object or for another one. Each
// object also gets the place that its new border needs.
void AddObjectChanges(const RDReportObject&, const FormatSample& before, const FormatSample& now,
                      FormatCommands&);
// What all pages have changed, for another object than the edited one.
void AddAllChanges(const RDReportObject&, const FormatSample& before, const FormatSample& now,
                   FormatCommands&);

}  // namespace vr
