// The values of a query's parameters, where a text names them as "{?name}".
#pragma once
#include <string>
#include <string_view>

#include "database/documents/field_manager.h"

namespace vr {

struct DictParameterValue {
  FieldType type = FieldType::String;
  ValueBytes value;
};

// Finds the value that was given for the read of this subreport, or else the parameter's first default.
// Without one it tells the user, and answers error::userCancelled; where there is no user, the answer names
// the parameter. Letter case does not count. The user reads `shownName`, unless it is empty.
ErrorCode FindParameterValue(const DictFieldManager&, std::string_view name, std::string_view subreportName,
                             DictParameterValue&, std::string_view shownName = {});

bool IsPlaceholder(std::string_view text);
// A value as a filter names it: 2.500000, 1, Date (2001, 03, 15), 13:05:00, or a text as it is. For a field
// of an integer type, a number is rounded down.
std::string FormatParameterValue(const DictParameterValue&, FieldType fieldType = FieldType::String);
// {d '2001-03-15'}
std::string FormatSQLDate(int32_t day);

// The SQL text with the values in place of their names. A text is always one literal of the statement: it
// fills the quotes in which it stands, or else gets its own. In other quotes it answers error::notSupported,
// since it could end them, and comments stay as they are. A name without its end is error::invalidTlvRecord.
ErrorCode ExpandSQLText(const DictFieldManager&, std::string_view text, std::string_view subreportName,
                        std::string& expanded);

}  // namespace vr
