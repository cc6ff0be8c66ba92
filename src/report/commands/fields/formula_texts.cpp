/*
 * Lets commands find formulas again and give them back their former state. A place is resolved
 * anew on each use, through a live reference, the built-in kind or the name, so it also works
 * after undo has made the formula again. Commands fill the lists before a change, or around it in
 * the case of a rename, and read them back on undo. Faulty formulas come back through whole field
 * records, renamed ones through their texts alone.
 */
#include "report/commands/fields/formula_texts.h"

#include <unordered_map>

#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_names.h"

namespace vr {
namespace {

using PlacesWithTexts = std::vector<std::pair<FormulaPlace, std::string>>;

// The report's own formulas come first, if they exist, then the field manager's, read by index
// until it answers null. That list also holds the anonymous formulas of formats and groups.
std::vector<RDFormulaFieldDefinition*> allFormulas(const RDReportDefinition& report) {
  using enum FLFormulaKind;
  std::vector<RDFormulaFieldDefinition*> formulas;
  for (FLFormulaKind kind :
       {RecordSelection, GroupSelection, SupplementarySelection, RecordSearch, GroupSearch})
    if (RDFormulaFieldDefinition* own = report.GetBuiltInFormula(kind)) formulas.push_back(own);
  for (size_t i = 0; auto* formula = report.GetFieldManager().GetFieldAt<RDFormulaFieldDefinition>(i); ++i)
    formulas.push_back(formula);
  return formulas;
}

PlacesWithTexts allTexts(const RDReportDefinition& report) {
  PlacesWithTexts texts;
  for (RDFormulaFieldDefinition* formula : allFormulas(report))
    texts.emplace_back(FormulaPlace(*formula), formula->GetFormulaText());
  return texts;
}

}  // namespace

// The reference counts as no use, so keeping a place does not make an unused formula look used.
FormulaPlace::FormulaPlace(RDFormulaFieldDefinition& formula)
    : kind_(formula.GetFormulaKind()), name_(formula.GetName()) {
  formula_.Set(&formula);
}

RDFormulaFieldDefinition* FormulaPlace::find(const RDReportDefinition& report) const {
  // The order matters: a living formula is found even under another name. Kind and name serve only
  // once the reference is empty.
  if (formula_) return formula_.get();
  if (RDFormulaFieldDefinition* own = report.GetBuiltInFormula(kind_)) return own;
  // An anonymous formula has just a label, which must not be taken for a name.
  if (isAnonymousFormulaKind(kind_)) return nullptr;
  return static_cast<RDFormulaFieldDefinition*>(findNamedField(report, FieldKind::Formula, name_));
}

std::vector<RDFormulaFieldDefinition*> FindFaultyFormulas(const RDReportDefinition& report) {
  std::vector<RDFormulaFieldDefinition*> formulas = allFormulas(report);
  std::erase_if(formulas, [](const RDFormulaFieldDefinition* formula) {
    return !formula->IsUsed() || formula->IsCompiled() || !formula->HasText();
  });
  return formulas;
}

// A formula without a use may be faulty too. It compiles once another formula names it.
ErrorCode FaultyFormulas::keep(const RDReportDefinition& report) {
  // A second call replaces the earlier list. Formulas without text are left out.
  formulas_.clear();
  for (RDFormulaFieldDefinition* formula : allFormulas(report))
    if (!formula->IsCompiled() && formula->HasText())
      if (auto e = add(*formula)) return e;
  return 0;
}

ErrorCode FaultyFormulas::keepNaming(const RDFieldDefinition& field) {
  formulas_.clear();
  // Asks for the fields that a formula refers to now, so this must run while the field still
  // exists. The field itself is skipped, since a formula may name itself.
  for (RDFormulaFieldDefinition* formula : allFormulas(*field.GetReportDefinition()))
    if (formula != &field && std::ranges::count(formula->GetReferencedFields(), &field))
      if (auto e = add(*formula)) return e;
  return 0;
}

ErrorCode FaultyFormulas::add(RDFormulaFieldDefinition& formula) {
  // The record is written in its place in the list. The first failure ends the caller's loop.
  return formulas_.emplace_back(FormulaPlace(formula), FieldRecord()).second.write(formula);
}

ErrorCode FaultyFormulas::restore(const RDReportDefinition& report) const {
  // Formulas that are gone are passed over without an error.
  for (const auto& [place, record] : formulas_)
    if (RDFormulaFieldDefinition* formula = place.find(report))
      if (auto e = record.read(*formula)) return e;
  return 0;
}

ErrorCode FormulaTexts::rename(RDReportDefinition& report, const std::function<ErrorCode()>& rename) {
  // Taken before the callback runs, because it overwrites the texts. If it fails, `changed_` still
  // holds what it held before.
  PlacesWithTexts texts = allTexts(report);
  if (auto e = rename()) return e;
  changed_.clear();
  for (auto& [place, text] : texts)
    if (const RDFormulaFieldDefinition* formula = place.find(report);
        formula && formula->GetFormulaText() != text)
      changed_.push_back({std::move(place), std::move(text), formula->GetFormulaText()});
  return 0;
}

ErrorCode FormulaTexts::renameBack(RDReportDefinition& report,
                                   const std::function<ErrorCode()>& rename) const {
  // These are the texts under the new name. Formulas that the rename had not touched get exactly
  // these back. Say P went from {A} to {B}, while Q had {B} all along: the callback may turn both
  // into {A}, then P gets its `before`, {A}, and Q its text from here, {B}.
  const PlacesWithTexts texts = allTexts(report);
  if (auto e = rename()) return e;
  // A format's formula that undo has made anew is not found by its place, but by the text that it had after
  // the rename.
  std::unordered_map<const RDFormulaFieldDefinition*, const std::string*> before;
  // The keys are views into `changed_`, which stays unaltered while this map lives.
  std::unordered_map<std::string_view, const std::string*> beforeOfLost;
  for (const Changed& one : changed_)
    if (const RDFormulaFieldDefinition* formula = one.place.find(report))
      before[formula] = &one.before;
    else
      beforeOfLost[one.after] = &one.before;
  // Looks for the formula itself first, then for its text among the lost ones, and otherwise
  // answers the text unchanged.
  auto textBefore = [&](const RDFormulaFieldDefinition* formula, const std::string& text) {
    if (const auto known = before.find(formula); known != before.end()) return *known->second;
    const auto lost = beforeOfLost.find(text);
    return lost == beforeOfLost.end() ? text : *lost->second;
  };

  bool restored = false;
  ChangeNames(report, [&] {
    for (auto& [place, text] : texts) {
      RDFormulaFieldDefinition* formula = place.find(report);
      if (!formula) continue;
      const std::string wanted = textBefore(formula, text);
      // Texts that are already right are not set again. If none is set, the selection formulas are
      // not compiled either.
      if (formula->GetFormulaText() == wanted) continue;
      formula->SetFormulaText(wanted);
      restored = true;
    }
  });
  // Formulas that were faulty before stay so.
  if (restored) static_cast<void>(report.CompileSelectionFormulas());
  return 0;
}

}  // namespace vr
