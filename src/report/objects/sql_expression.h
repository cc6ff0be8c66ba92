// Checks the text of an SQL expression field against the report's database.
#pragma once
#include <string>
#include <vector>

#include "engine/field_type.h"
#include "framework/error.h"

namespace vr {

class RDReportDefinition;

struct SQLExpressionResult {
  bool accepted = false;
  FieldType type = FieldType::String;
  uint16_t length = 255;
  std::vector<std::string> fieldNames;  // "table.field"
};

class SQLExpressionTextBuilder {
 public:
  explicit SQLExpressionTextBuilder(RDReportDefinition& owner) : owner_(owner) {}
  ErrorCode Build(std::string_view text, SQLExpressionResult&);

 private:
  RDReportDefinition& owner_;
};

}  // namespace vr
