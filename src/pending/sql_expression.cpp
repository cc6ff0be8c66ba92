// SQL expressions cannot be checked until there is a parser for them.
#include "report/objects/sql_expression.h"

namespace vr {

ErrorCode SQLExpressionTextBuilder::Build(std::string_view, SQLExpressionResult&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
