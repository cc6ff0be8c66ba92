/*
 * Writes texts to a formula and an SQL expression as a client would and asks Check about them. A
 * faulty text is stored as it was given, and the fault shows in the message of Check, which
 * checked turns into one string. Each field gets a valid text and then a faulty one, and both
 * refuse new texts while the document is formatting.
 */
#include "report/definition/change.h"
#include "report/fields/special_fields.h"
#include "served/IFormulaFieldDefinition.h"
#include "served/ISQLExpressionFieldDefinition.h"
#include "support/client.h"
#include "support/test_report.h"

using namespace vr;

namespace {

template <class I>
std::string checked(QMObjectWithProxy& field) {  // the message, or "ok"
  ComPtr<I> client;
  REQUIRE(field.QueryInterface(I::iid, client.outVoid()) == S_OK);
  VARIANT_BOOL ok = VARIANT_FALSE;
  Variant message;
  // Set by hand because Check writes straight into bstrVal; null there means that there is no
  // message.
  message.vt = VT_BSTR;
  message.bstrVal = nullptr;
  REQUIRE(client->Check(&ok, &message.bstrVal) == S_OK);
  // The flag and the message must agree: a message comes exactly when the text is not right.
  CHECK((ok == VARIANT_TRUE) == !message.bstrVal);
  return message.bstrVal ? textOf(message.bstrVal) : "ok";
}

}  // namespace

TEST_CASE("Clients write formulas and SQL expressions as texts") {
  TestReport report;
  RDFormulaFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
  const NamedClient formula(net);
  CHECK(checked<IFormulaFieldDefinition>(net) == "ok");

  report.document().formulaSyntax = FLSyntax::Basic;
  CHECK(formula.put("Text", "formula = {Orders.Amount} >") == S_OK);
  CHECK(report.sent(ChangeFormulaText));
  // The write leaves Vantrel here although the document is set to Basic. Reading Text in the next
  // line makes it Basic, so the order of these checks matters.
  CHECK(report.document().lastFormulaSyntax == FLSyntax::Vantrel);
  CHECK(textOf(formula("Text").bstrVal) == "formula = {Orders.Amount} >");
  CHECK(report.document().lastFormulaSyntax == FLSyntax::Basic);
  const std::string reason = checked<IFormulaFieldDefinition>(net);
  CHECK_MESSAGE((reason != "ok" && !reason.empty()), reason);

  RDSQLExpressionFieldDefinition* twice = nullptr;
  must(report.fields().GetSQLExpressionField("Twice", twice));
  const NamedClient expression(*twice);
  CHECK(expression.put("Text", "Orders.Amount * 2") == S_OK);
  CHECK(report.sent(ChangeSQLExpressionText));
  // The type follows from the text: a currency column times 2 is currency.
  CHECK(expression("ValueType").lVal == vrCurrencyField);
  CHECK(checked<ISQLExpressionFieldDefinition>(*twice) == "ok");
  CHECK(expression.put("Text", "Orders.Nothing") == S_OK);
  CHECK(checked<ISQLExpressionFieldDefinition>(*twice).find("Orders.Nothing") != std::string::npos);

  report.document().BeginPrintFormatting();
  CHECK(formula.put("Text", "1") == E_ACCESSDENIED);
  CHECK(expression.put("Text", "1") == E_ACCESSDENIED);
  report.document().EndPrintFormatting();
}
