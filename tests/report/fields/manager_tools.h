#pragma once
#include <doctest/doctest.h>

#include <set>

#include "support/full_report.h"
#include "support/stored.h"

namespace vr {

// The formula names in a list, with blanks between them.
inline std::string namesIn(const RDFieldManagerInterface& fields, FieldKind kind) {
  std::string names;
  for (const RDFieldDefinition* field : fields.GetFields(kind))
    names += (names.empty() ? "" : " ") + field->GetFormulaName();
  return names;
}

// Becomes null when the field is deleted.
inline FieldReference watch(RDFieldDefinition& field) {
  return FieldReference(nullptr, &field, CountedAs::Nothing);
}

inline RDSQLExpressionFieldDefinition& addExpression(TestReport& report, std::string name,
                                                     std::string text = {}) {
  RDSQLExpressionFieldDefinition* expression = nullptr;
  must(report.fields().GetSQLExpressionField(std::move(name), expression));
  expression->SetExpressionText(std::move(text));
  return *expression;
}

}  // namespace vr
