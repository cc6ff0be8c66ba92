/*
 * Remembers what a formula was at one moment, to tell later whether values computed with it still
 * hold. The constructor takes code, type, length and text from the formula, and what its special
 * fields stand for from the helpers above it. Matches puts the same questions to the formula as it
 * is now and compares the answers. MatchesButForTime also accepts a formula for which only the
 * clock has moved on.
 */
#include "engine/analysis/items/compiled_copy.h"

#include <algorithm>

#include "engine/analysis/items/special_fields.h"
#include "formula/run/code.h"
#include "formula/values/compare.h"
#include "formula/variables/variable.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"

namespace vr {
namespace {

bool followsClock(const RDFormulaFieldDefinition& formula) {
  const RDReportDefinition* report = formula.GetReportDefinition();
  // With a fixed print date, or without a report, a formula does not follow the clock.
  return report && !report->GetDocument()->IsPrintDateFixed();
}

// What the formula's fields PrintDate and PrintTime stand for; nothing where it names neither.
DateTime namedMomentOf(const RDFormulaFieldDefinition& formula) {
  // Each half stays unset unless its field is named. A formula with only PrintDate keeps kNoTime,
  // so it still matches when just the print time has changed.
  DateTime moment{kNoDate, kNoTime};
  const RDReportDefinition* report = formula.GetReportDefinition();
  for (const FLField* field : formula.GetCompiled().fields) {
    const auto* special = dynamic_cast<const RDSpecialVarFieldDefinition*>(field);
    if (!special || !report) continue;
    if (special->GetSpecialType() == vrSVTPrintDate) moment.day = report->GetDocument()->GetPrintDate();
    if (special->GetSpecialType() == vrSVTPrintTime) moment.seconds = report->GetDocument()->GetPrintTime();
  }
  return moment;
}

// What the formula's other special fields stand for.
std::vector<ValueBytes> specialValuesOf(const RDFormulaFieldDefinition& formula) {
  // The values stand in the order of the compiled fields and do not say whose they are. Matches
  // settles that by comparing the fields as well.
  std::vector<ValueBytes> values;
  const RDReportDefinition* report = formula.GetReportDefinition();
  for (const FLField* field : formula.GetCompiled().fields) {
    const auto* special = dynamic_cast<const RDSpecialVarFieldDefinition*>(field);
    if (!special || !report) continue;
    const VRSpecialVarType type = special->GetSpecialType();
    const auto row = std::ranges::find(kStoredSpecialFields, type, &StoredSpecialField::type);
    // The print date and time are left out because namedMomentOf has them. MatchesButForTime can
    // thus overlook a change of moment and still insist on the other values.
    if (row != kStoredSpecialFields.end() && type != vrSVTPrintDate && type != vrSVTPrintTime)
      values.push_back(row->value(*report->GetDocument(), nullptr));
  }
  return values;
}

bool namesFile(const RDFormulaFieldDefinition& formula) {
  return std::ranges::any_of(formula.GetCompiled().fields, [](const FLField* field) {
    const auto* special = dynamic_cast<const RDSpecialVarFieldDefinition*>(field);
    return special && special->GetSpecialType() == vrSVTFilename;
  });
}

bool isSameField(const FLCode::Field& a, const FLCode::Field& b) {
  // Fields are compared by identity, unlike variables: another field of the same name is a
  // different one. The type is compared too, as the same field may have changed it.
  return a.field.get() == b.field.get() && a.type == b.type && a.hasSeveralValues == b.hasSeveralValues &&
         a.hasRanges == b.hasRanges;
}

// Variables may be made anew whenever a formula compiles.
bool hasSameName(const FLFormulaVariable& a, const FLFormulaVariable& b) {
  return a.GetScope() == b.GetScope() && a.GetName() == b.GetName();
}

bool isSameVariable(const FLCode::Variable& a, const FLCode::Variable& b) {
  return a.type == b.type && a.isLocal == b.isLocal && hasSameName(*a.variable, *b.variable);
}

bool isSameAlert(const FLAlertRef& a, const FLAlertRef& b) {
  return a.get() == b.get();
}

bool isSameCode(const FLCode& a, const FLCode& b) {
  // Equal bytes are not enough. Constants, fields, alerts and variables lie in lists beside them,
  // and each list has to agree in order.
  return &a == &b || (a.bytes == b.bytes && std::ranges::equal(a.constants, b.constants, FLIsSameValue) &&
                      std::ranges::equal(a.fields, b.fields, isSameField) &&
                      std::ranges::equal(a.alerts, b.alerts, isSameAlert) &&
                      std::ranges::equal(a.variables, b.variables, isSameVariable));
}

}  // namespace

CompiledCopy::CompiledCopy(const RDFormulaFieldDefinition* formula) {
  if (!formula) return;
  code_ = formula->GetCompiled().code;
  type_ = formula->GetValueType();
  length_ = formula->GetLength();
  text_ = formula->GetFormulaText();
  moment_ = namedMomentOf(*formula);
  specialValues_ = specialValuesOf(*formula);
  followsClock_ = followsClock(*formula);
}

CompiledCopy CompiledCopy::OfFile(const RDFormulaFieldDefinition* formula) {
  CompiledCopy copy(formula);
  // Only these values go. The code stays, so the questions about variables are still answered.
  if (formula && namesFile(*formula)) copy.specialValues_.clear();  // It matches nothing.
  return copy;
}

bool CompiledCopy::Matches(const RDFormulaFieldDefinition* formula) const {
  if (!formula) return !code_ && text_.empty();
  const FLCode* now = formula->GetCompiled().code.get();
  // Without code there is only the text to go by. With code the text is not compared, so an edit
  // that compiles to the same code still matches.
  if (!code_) return text_ == formula->GetFormulaText();
  return now && type_ == formula->GetValueType() && length_ == formula->GetLength() &&
         moment_ == namedMomentOf(*formula) && specialValues_ == specialValuesOf(*formula) &&
         isSameCode(*code_, *now);
}

bool CompiledCopy::MatchesButForTime(const RDFormulaFieldDefinition& formula) const {
  const bool tellsTime = formula.GetProperties().UsesCurrentDateTime || moment_ != DateTime{kNoDate, kNoTime};
  // Suppose a formula names PrintDate and the day has changed. Matches fails on the moment, but
  // the answer is still true if the text and the other special values are the same and the print
  // date was not fixed then and is not now.
  return Matches(&formula) ||
         (tellsTime && followsClock_ && followsClock(formula) && text_ == formula.GetFormulaText() &&
          specialValues_ == specialValuesOf(formula));
}

bool CompiledCopy::UsesVariable(const FLFormulaVariable& variable) const {
  return code_ && std::ranges::any_of(code_->variables, [&](const FLCode::Variable& used) {
           return hasSameName(*used.variable, variable);
         });
}

bool CompiledCopy::UsesSharedVariables() const {
  // One variable that is not local is enough. A copy without code, or whose code has no variables,
  // answers false.
  return code_ && !std::ranges::all_of(code_->variables, &FLCode::Variable::isLocal);
}

}  // namespace vr
