/*
 * Builds error records that carry a formula and a position, makes them the thread's current error,
 * and searches chains of causes for them. Both reporting methods end in Create, which links the
 * new record to its cause. The searches follow cause() from a record to what lies behind it, and
 * skip records of other classes.
 */
#include "formula/error.h"

namespace vr {

QMErrorInfoPtr FLFormulaErrorInfo::Create(ErrorCode code, FLFormula* formula, uint32_t position,
                                          QMErrorInfoPtr cause, std::string text) noexcept {
  if (!code) return {};
  // The cause is copied here, since it must still be there to answer if the allocation fails.
  if (auto* made = new (std::nothrow) FLFormulaErrorInfo(code, formula, position, cause, std::move(text)))
    return QMErrorInfoPtr(made);
  return cause ? cause : QMErrorInfo::Create(error::memoryFull);
}

ErrorCode FLFormulaErrorInfo::ReportError(ErrorCode code, FLFormula* formula, uint32_t position,
                                          ErrorCode cause, std::string_view text) {
  return ReportErrorWithCause(code, formula, position, QMMakeCurrentError(cause), text);
}

ErrorCode FLFormulaErrorInfo::ReportErrorWithCause(ErrorCode code, FLFormula* formula, uint32_t position,
                                                   QMErrorInfoPtr cause, std::string_view text) {
  static_cast<void>(QMSetCurrentError(Create(code, formula, position, std::move(cause), std::string(text))));
  return code;
}

const FLFormulaErrorInfo* FLFormulaErrorInfo::FindInChain(const QMErrorInfoPtr& chain,
                                                          const FLFormula* formula) {
  const FLFormulaErrorInfo* last = nullptr;
  for (const QMErrorInfo* record = chain.get(); record; record = record->cause().get()) {
    auto* ofFormula = dynamic_cast<const FLFormulaErrorInfo*>(record);
    if (!ofFormula) continue;
    // The outermost record of the formula wins; without a match the walk goes on to the innermost.
    if (formula && ofFormula->formula_ == formula) return ofFormula;
    last = ofFormula;
  }
  return last;
}

void FLFormulaErrorInfo::Show(QMErrorInfoPtr chain, CWnd* parent, const FLFormula* formula) {
  for (const QMErrorInfo* record = chain.get(); formula && record; record = record->cause().get()) {
    auto* ofFormula = dynamic_cast<const FLFormulaErrorInfo*>(record);
    if (ofFormula && ofFormula->formula_ == formula) record->Show(parent);
  }
  // Done also without a formula, when nothing was shown.
  QMClearError();
}

}  // namespace vr
