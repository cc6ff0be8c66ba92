// Errors that know their formula and the place in its text, so that an editor can put the caret there.
#pragma once
#include <string_view>

#include "framework/base/error.h"

namespace vr {

class FLFormula;

class FLFormulaErrorInfo : public QMErrorInfo {
 public:
  // Answers an empty pointer for code 0. When the memory is full, the cause stands in for the record, or else
  // the record for a full memory.
  static QMErrorInfoPtr Create(ErrorCode, FLFormula*, uint32_t position, QMErrorInfoPtr cause = {},
                               std::string text = {}) noexcept;
  // Makes an error the thread's current one, and answers the code.
  static ErrorCode ReportError(ErrorCode, FLFormula*, uint32_t position, ErrorCode cause = 0,
                               std::string_view text = {});
  static ErrorCode ReportErrorWithCause(ErrorCode, FLFormula*, uint32_t position, QMErrorInfoPtr cause,
                                        std::string_view text = {});

  // The first record for the formula, else the last for any; it lives as long as the chain.
  static const FLFormulaErrorInfo* FindInChain(const QMErrorInfoPtr& chain, const FLFormula* = nullptr);
  // Shows the records for the formula, and clears the current error. Also: ShowAndRelease.
  static void Show(QMErrorInfoPtr chain, CWnd* parent, const FLFormula*);

  FLFormula* formula() const { return formula_; }  // may be null
  uint32_t position() const { return position_; }  // a byte of its text; 0 also for no place at all

 private:
  FLFormulaErrorInfo(ErrorCode code, FLFormula* formula, uint32_t position, QMErrorInfoPtr cause,
                     std::string text)
      : QMErrorInfo(code, std::move(cause), std::move(text)), formula_(formula), position_(position) {}
  FLFormula* formula_;
  uint32_t position_;
};

// In a parse, a compile or an evaluation only the first error counts.
struct FLFirstError {
  ErrorCode code;

  // Answers the first error. Later ones, and 0, change nothing.
  ErrorCode Report(ErrorCode id, FLFormula* formula, uint32_t at, std::string_view text = {},
                   ErrorCode cause = 0) {
    if (id && !code) code = FLFormulaErrorInfo::ReportError(id, formula, at, cause, text);
    return code;
  }
  // Like Report, for those that tell a failure by false: return first.Fail(...);
  bool Fail(ErrorCode id, FLFormula* formula, uint32_t at, std::string_view text = {}, ErrorCode cause = 0) {
    static_cast<void>(Report(id, formula, at, text, cause));
    return false;
  }
};

}  // namespace vr
