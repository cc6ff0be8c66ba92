// Fields that clients write as a text: formulas, and expressions that the database computes.
#pragma once
#include "automation/fields/field_proxy.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "served/IFormulaFieldDefinition.h"
#include "served/ISQLExpressionFieldDefinition.h"

namespace vr {

class RDFormulaFieldDefinitionProxy
    : public Faces<RDFormulaFieldDefinitionProxy, FieldProxyOf<RDFormulaFieldDefinition>,
                   IFormulaFieldDefinition, IFieldDefinition> {
 public:
  using Faces::Faces;
  const std::string& FormulaFieldName() const { return object().GetName(); }
  const std::string& Text() const;     // Notes its syntax, for IReport's LastGetFormulaSyntax.
  Status SetText(Ready, std::string);  // in the report's syntax; a faulty text is kept too
  // A text that does not compile is no failure of the call: the message tells why.
  void Check(VARIANT_BOOL& ok, BSTR& message);
};

class RDSQLExpressionFieldDefinitionProxy
    : public Faces<RDSQLExpressionFieldDefinitionProxy, FieldProxyOf<RDSQLExpressionFieldDefinition>,
                   ISQLExpressionFieldDefinition, IFieldDefinition> {
 public:
  using Faces::Faces;
  const std::string& SQLExpressionFieldName() const { return object().GetName(); }
  const std::string& Text() const { return object().GetExpressionText(); }
  Status SetText(Ready, std::string);
  void Check(VARIANT_BOOL& ok, BSTR& message);
};

}  // namespace vr
