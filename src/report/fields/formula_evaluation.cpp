// A formula field's value for the record at which a reader stands.
#include <cmath>

#include "formula/error.h"
#include "formula/run/evaluator.h"
#include "report/definition/formula_interface.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_lists.h"
#include "report/fields/formula_field.h"

namespace vr {
namespace {

// Calls run(evaluator, caseSensitive) with the reader attached.
template <class Run>
ErrorCode withReader(const RDFieldManagerBase* owner, DSRecordReader* reader, Run run) {
  // A formula without an owner, or whose owner has no formula interface, ends here with
  // notSupported, and run is not called.
  FLFormulaInterface* host = owner ? owner->GetFormulaInterface() : nullptr;
  if (!host) return QMSetError(error::notSupported);
  // Declared outside the branch so that the attachment lasts until run has returned. It stays
  // empty when the host already has this reader, as when one evaluation starts another for the
  // same record.
  std::optional<RDReportFormulaInterface::ReaderScope> attached;
  if (owner->IsReportManager()) {
    auto& reportHost = static_cast<RDReportFormulaInterface&>(*host);
    if (reportHost.GetRecordReader() != reader) attached.emplace(reportHost, reader);
  }
  const RDReportDefinition* report = owner->GetReportDefinition();
  // Without a report to ask, texts compare case-sensitively.
  return run(host->GetEvaluatorHolder(), !report || !report->IsCaseInsensitiveCompare());
}

// Hands take() the result, or else the default. It answers false for a value of another type than the caller
// wants.
template <class Take>
ErrorCode evaluateTo(RDFormulaFieldDefinition& formula, const FormulaContext& context,
                     const FLRunValue& byDefault, Take take) {
  if (auto e = formula.Evaluate(context, byDefault)) return e;
  // An empty result gives way to the default, which then goes through take() as well: a default of
  // the wrong type also ends in badFormulaResult.
  const FLRunValue& value = formula.GetResult() ? formula.GetResult() : byDefault;
  // With neither result nor default this succeeds without calling take(), so callers must set
  // their output beforehand.
  if (!value || take(value)) return 0;
  return FLFormulaErrorInfo::ReportError(error::badFormulaResult, &formula, /*position=*/0);
}

}  // namespace

ErrorCode RDFormulaFieldDefinition::Evaluate(const FormulaContext& context, const FLRunValue& byDefault) {
  // MarkStale and dropCompiled clear this flag and SetCompiled sets it again, so a formula whose
  // text has changed gives an error here until it has been compiled, not its old value.
  if (!codeIsValid_) return QMSetError(error::badFormulaCode);
  return withReader(GetOwner(), context.reader, [&](FLEvaluatorHolder& evaluator, bool caseSensitive) {
    return evaluator.Evaluate(*this, caseSensitive, {byDefault, context.currentFieldValue, context.grid});
  });
}

ErrorCode RDFormulaFieldDefinition::EvaluateCondition(DSRecordReader* reader, bool& holds) {
  // A stale formula answers false together with its error; a valid one starts from true for the
  // case of no code below.
  holds = codeIsValid_;
  if (!codeIsValid_) return QMSetError(error::badFormulaCode);
  if (!compiled_.code) return 0;  // An empty condition holds.
  // From here on a missing host must not leave the condition looking fulfilled.
  holds = false;
  return withReader(GetOwner(), reader, [&](FLEvaluatorHolder& evaluator, bool caseSensitive) {
    return evaluator.EvaluateCondition(*this, caseSensitive, holds);
  });
}

ErrorCode RDFormulaFieldDefinition::EvaluateToWhole(const FormulaContext& context,
                                                    const FLRunValue& byDefault, int64_t lowest,
                                                    int64_t highest, int64_t& whole) {
  whole = 0;
  return evaluateTo(*this, context, byDefault, [&](const FLRunValue& value) {
    if (!value.isNumeric()) return false;
    const double amount = value.amount();
    // With limits 1 and 10, 7.0 gives 7, while 2.5 and 11 are refused: whole stays 0 and the
    // caller gets badFormulaResult. NaN fails the comparisons, too.
    const bool fits = amount >= double(lowest) && amount <= double(highest) && amount == std::trunc(amount);
    if (fits) whole = int64_t(amount);
    return fits;
  });
}

ErrorCode RDFormulaFieldDefinition::EvaluateToNumber(const FormulaContext& context,
                                                     const FLRunValue& byDefault, double& scaled) {
  scaled = 0;
  return evaluateTo(*this, context, byDefault, [&](const FLRunValue& value) {
    // Unlike EvaluateToWhole, this takes scaled() instead of amount(), and checks neither range
    // nor fraction.
    if (value.isNumeric()) scaled = value.scaled();
    return value.isNumeric();
  });
}

ErrorCode RDFormulaFieldDefinition::EvaluateToBoolean(const FormulaContext& context,
                                                      const FLRunValue& byDefault, bool& truth) {
  truth = false;
  return evaluateTo(*this, context, byDefault, [&](const FLRunValue& value) {
    // The kind is tested first, so boolean() is read from a Boolean only; a number is not taken
    // for a truth value.
    truth = value.is(FLRunKind::Boolean) && value.boolean();
    return value.is(FLRunKind::Boolean);
  });
}

ErrorCode RDFormulaFieldDefinition::EvaluateToString(const FormulaContext& context,
                                                     const FLRunValue& byDefault, std::string& text) {
  // An empty text with return code 0 may mean an empty string or no value at all.
  text.clear();
  return evaluateTo(*this, context, byDefault, [&](const FLRunValue& value) {
    if (value.is(FLRunKind::String)) text = value.text();
    return value.is(FLRunKind::String);
  });
}

}  // namespace vr
