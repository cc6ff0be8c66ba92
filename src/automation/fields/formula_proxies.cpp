/*
 * Lets clients read, write and check the text of formulas and SQL expressions. Writing records the
 * change and then hands the text to the report definition; checking is a separate call, whose
 * outcome describeCheck turns into a flag and a message.
 */
#include "automation/fields/formula_proxies.h"

#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_names.h"

namespace vr {

// Both outputs are set in either case: a good text gives VARIANT_TRUE and a null message. A
// failure is made the current error first, since the described message is read from that.
static void describeCheck(ErrorCode failure, VARIANT_BOOL& ok, BSTR& message) {
  ok = failure ? VARIANT_FALSE : VARIANT_TRUE;
  message = nullptr;
  if (!failure) return;
  std::string reason;
  static_cast<void>(QMMakeCurrentError(failure).GetDescribedMessage(reason));
  refuse(hand(reason, &message));
}

// ---- Formulas

const std::string& RDFormulaFieldDefinitionProxy::Text() const {
  document()->lastFormulaSyntax = object().GetSyntax();
  return object().GetFormulaText();
}

Status RDFormulaFieldDefinitionProxy::SetText(Ready, std::string text) {
  RecordChange();
  // Despite its name, the call sets the text of any formula. It answers why a text does not compile.
  static_cast<void>(document()->GetReportDefinition()->SetSelectionFormula(object(), std::move(text),
                                                                           document()->formulaSyntax));
  // The compile error is dropped, so clients learn of it through Check.
  return {};
}

void RDFormulaFieldDefinitionProxy::Check(VARIANT_BOOL& ok, BSTR& message) {
  describeCheck(object().Compile(), ok, message);
}

// ---- SQL expressions

Status RDSQLExpressionFieldDefinitionProxy::SetText(Ready, std::string text) {
  RecordChange();
  SetSQLExpressionText(*document()->GetReportDefinition(), object(), std::move(text));
  return {};
}

void RDSQLExpressionFieldDefinitionProxy::Check(VARIANT_BOOL& ok, BSTR& message) {
  describeCheck(object().Check(), ok, message);
}

}  // namespace vr
