// The values that a report remembers for the parameters of its stored procedures, one set for each procedure.
// A set is named by the physical name of the procedure's table. Names count with their letter case.
#pragma once
#include <span>
#include <string_view>

#include "database/access/connection_record.h"
#include "report/sources/prompting_value.h"

namespace vr {

struct DBStoredProcParam {
  DBStoredProcParam(std::string name, FieldType type, ParameterSettings settings)
      : field(nullptr, std::move(name), type, std::move(settings)), value(&field) {}

  RDPromptingVarFieldDefinition field;
  DSPromptingVarValue value;
};

struct DBStoredProcParamSet {
  std::string procedure;
  std::vector<std::unique_ptr<DBStoredProcParam>> params;  // in the driver's order
};

// The type of the parameter field for a driver's parameter.
FieldType DBParameterFieldType(const DBParamDesc&);

struct DBParameterSync {
  bool mayPrompt = false;
  bool useDriverValues = false;  // Without a prompt, the set takes the parameters' values instead.
  // Values that win over the remembered ones; then nothing is asked. May be null.
  const DBParamList* callerValues = nullptr;
};
// Brings the procedure's set in step with its parameters, asks for the values, and gives them to the
// parameters. With DBChangeKind::ValuesKept it asks only when a parameter is new. A parameter of a type that
// reports lack is shown and answers error::notImplemented; a value that does not fit,
// error::invalidParameterValues; the dialog, what DatabaseDialogs do. After a failure the set and the
// parameters are as they were. Also: MakeStoredProcParamValue, PromptStoredProcParams,
// WriteParamValuesToDriver, ReadParamValuesFromDriver.
ErrorCode SyncStoredProcParams(DBConnectionRecord&, std::string_view procedure, DBParamList&,
                               const DBParameterSync& = {});

// The next three functions are about the first remembered parameter of that name, in whichever set. When
// there is none, they answer null, answer nothing, and do nothing. Only tests call the first and the last: a
// report sets values by ApplyParamFieldValues, which also gives them to the tables.
const RDPromptingVarFieldDefinition* FindParamField(const DBConnectionRecord&, std::string_view paramName);
// The values that its procedure would get, in the report's form; none is null.
std::optional<std::vector<PhysDbParamValue>> CheckParamValues(DBConnectionRecord&,
                                                              std::string_view paramName);
void SetParamFieldValue(DBConnectionRecord&, std::string_view paramName, const void* value);

// Gives one remembered parameter a value of its field's type, or null. The tables keep theirs. Only tests
// call it.
void SetStoredProcParamValue(DBConnectionRecord&, std::string_view paramName, std::string_view procedure,
                             const void* value);
// The remembered parameters of that name are from now on asked for as this field is. Also: UpdateParamFields.
void UpdateStoredProcParamFields(DBConnectionRecord&, std::string_view paramName,
                                 const RDPromptingVarFieldDefinition& source);
// Gives the remembered parameters of that name these values of their field's type; none is null. When that is
// a change, the tables get them too. A value that does not fit answers error::invalidParameterValues and
// changes nothing. Also: ApplyParamValues.
ErrorCode ApplyParamFieldValues(DBConnectionRecord&, std::string_view paramName,
                                std::span<const PhysDbParamValue>, bool& changed);

// The values with which a table has just been added, or that the user has given it, become those of all
// parameters with the same names and types, since the report has one field for them. `given` has the names of
// those that count; null means all. A value that one of the other tables cannot take answers
// error::invalidParameterValues and changes nothing.
ErrorCode ShareParamValues(DBConnectionRecord&, const DBTableRecord& newest, const DBParamList* given);
// After a failed change: what is remembered of the procedure is again what its tables have. Without a table
// it is forgotten.
void RestoreStoredProcParams(DBConnectionRecord&, const std::string& procedure);

void PruneStoredProcParamSets(DBConnectionRecord&, std::span<const std::string> proceduresToKeep);
ErrorCode RemoveStoredProcParamSet(DBConnectionRecord&, std::string_view procedure);  // Always answers 0.

}  // namespace vr
