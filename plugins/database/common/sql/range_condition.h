// The ranges of one field as a condition of SQL.
#pragma once
#include "database/drivers/description_api.h"
#include "plugins/database/common/sql/dialect.h"

namespace vr::sql {

// The condition admits exactly the values that the ranges do, and can stand beside AND as it is. Nothing when
// the database cannot say that. `type` is that of the field.
std::optional<std::string> rangeCondition(Dialect&, const ValueForms&, FieldType type,
                                          const RangeDescription&);

// The conditions joined by AND, or by OR. Either result can stand beside AND as it is. Long lists are nested,
// for a parser has a limit to the length of a chain.
std::string allOf(std::span<const std::string> conditions);
std::string anyOf(std::span<const std::string> conditions);

}  // namespace vr::sql
