// The parameters of a report's stored procedures as texts, by the places of table and parameter. Without a
// table's place they are those of the first table that has any.
//
// A table past the end answers error::notSupported, one that is no stored procedure error::badNumberOfFiles,
// and a parameter past the end error::invalidParameterValues.
//
// Only tests call these functions. A report gets its parameters by DBDefGetParameters
// (access/server/server_services.h), and gives them values by ApplyParamFieldValues
// (access/remembered_parameters.h).
#pragma once
#include "database/access/opened_database.h"

namespace vr {

using DBTablePlace = std::optional<size_t>;

DBTablePlace DBDefFirstTableWithParams(const DBOpenedDatabase&);
// A table that is no stored procedure has none. Also: DBDefCountTableParams, DBDefGetTableParamCount,
// DBDefGetParamCountOrFirst.
ErrorCode DBDefParamCountAt(const DBOpenedDatabase&, DBTablePlace, size_t& count);

// Also: DBDefGetParamNameAndType.
ErrorCode DBDefParamNameAndType(const DBOpenedDatabase&, DBTablePlace, size_t parameter, std::string& name,
                                SQLDataType&);
// The text is empty for a parameter without a value, and "VRWNull" for a null. Also: DBDefGetParamValueText.
ErrorCode DBDefParamValueText(const DBOpenedDatabase&, DBTablePlace, size_t parameter, std::string& text);
// The report remembers the value too. "VRWNull" is null. A text that is no value of the parameter's type
// answers error::indexInOtherDirectory, whose number programs know for this too, and changes nothing. Also:
// DBDefSetParamValue.
ErrorCode DBDefSetParamValueText(DBOpenedDatabase&, DBTablePlace, size_t parameter, std::string_view text);

// The parameters of all procedures, or of the query, counted through. Also: DBDefCountItems.
size_t DBDefCountAllItems(const DBOpenedDatabase&);
// A number past the end answers error::notSupported. Also: DBDefItemAt.
ErrorCode DBDefFindItem(const DBOpenedDatabase&, size_t number, DBParameterInfo&);

}  // namespace vr
