#include "database/access/remembered_parameters.h"

#include <algorithm>

#include "database/access/database_dialogs.h"
#include "framework/app/message.h"
#include "platform/system/time.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

using ParamValues = std::vector<PhysDbParamValue>;  // in the form of the report
using RememberedParams = std::vector<std::unique_ptr<DBStoredProcParam>>;

// The last two are kinds that nobody can be asked for. They are no reason to refuse the procedure.
bool isAcceptedKind(const DBParamDesc& param) {
  const FieldType kind = param.valueKind;
  return IsNumericType(kind) || (kind >= FieldType::Boolean && kind <= FieldType::PersistentMemo) ||
         kind == FieldType::DateTime || kind == kUnsupportedValueKind || kind == FieldType::Unknown;
}

ValueBytes defaultValueOf(FieldType type) {
  if (IsNumericType(type)) return ValueBytes::Of(0.0);
  const DateTime now = dateTimeOf(localNow());
  switch (type) {
    case FieldType::Boolean: return ValueBytes::Of(uint16_t(0));
    case FieldType::Date: return ValueBytes::Of(now.day);
    case FieldType::Time: return ValueBytes::Of(now.seconds);
    case FieldType::DateTime: return ValueBytes::Of(now);
    case FieldType::String: return ValueBytes::OfText("");
    default: return {};
  }
}

bool areSameValues(std::span<const PhysDbParamValue> a, std::span<const PhysDbParamValue> b) {
  return std::ranges::equal(a, b, [](const PhysDbParamValue& one, const PhysDbParamValue& other) {
    return one.isRange == other.isRange && one.value == other.value &&
           (!one.isRange || (one.end == other.end && one.inclusion == other.inclusion));
  });
}

// Answers nothing when a value cannot be converted.
std::optional<ParamValues> reportValuesOf(const DBParamDesc& param) {
  ParamValues values = param.IsNull() ? ParamValues() : param.values;
  for (PhysDbParamValue& value : values) {
    for (std::string* bound : {&value.value, &value.end}) {
      if (bound->empty()) continue;
      auto converted = param.ToReportValue(*bound);
      if (!converted) return {};
      *bound = std::move(*converted);
    }
  }
  return values;
}

// A parameter that has these values already keeps its bytes, which may be more exact than the report's.
ErrorCode storeValues(std::span<const PhysDbParamValue> values, FieldType type, DBParamDesc& param) {
  const auto present = reportValuesOf(param);
  if (!values.empty() && present && areSameValues(*present, values)) return 0;
  return param.SetValuesFromList(values, type) ? 0 : QMSetError(error::invalidParameterValues);
}

// The field is made to take whatever is given.
std::unique_ptr<DBStoredProcParam> makeRemembered(const std::string& name, FieldType type,
                                                  ParameterSettings settings,
                                                  std::span<const PhysDbParamValue> values) {
  if (std::ranges::any_of(values, &PhysDbParamValue::isRange) && !settings.rangeValues) {
    settings.rangeValues = true;
    settings.discreteValues = false;
  }
  settings.multipleValues |= values.size() > 1;
  auto made = std::make_unique<DBStoredProcParam>(name, type, std::move(settings));
  made->value.SetFromDriverValues(values);
  if (values.empty()) made->value.SetSingleValue(nullptr);
  return made;
}

std::unique_ptr<DBStoredProcParam> withValues(const DBStoredProcParam& param,
                                              std::span<const PhysDbParamValue> values) {
  return makeRemembered(param.field.GetName(), param.field.GetValueType(), param.field.settings(), values);
}

DBStoredProcParamSet* findParamSet(const DBConnectionRecord& connection, std::string_view procedure) {
  for (const auto& set : connection.parameterSets)
    if (set->procedure == procedure) return set.get();
  return nullptr;
}

// Without a type, the first one of the name.
std::unique_ptr<DBStoredProcParam>* findRemembered(DBStoredProcParamSet* set, std::string_view name,
                                                   std::optional<FieldType> type = {}) {
  if (!set) return nullptr;
  const auto found = std::ranges::find_if(set->params, [&](const auto& one) {
    return one->field.GetName() == name && (!type || one->field.GetValueType() == *type);
  });
  return found == set->params.end() ? nullptr : &*found;
}

const DBStoredProcParam* findInAnySet(const DBConnectionRecord& connection, const DBParamDesc& param) {
  for (const auto& set : connection.parameterSets)
    if (const auto* found = findRemembered(set.get(), param.name, DBParameterFieldType(param)))
      return found->get();
  return nullptr;
}

// Of several types in its set, the one that the first of the procedures has, as the report's field does.
DBStoredProcParam* findFirstRemembered(const DBConnectionRecord& connection, std::string_view name) {
  for (const auto& set : connection.parameterSets) {
    const auto* first = findRemembered(set.get(), name);
    if (!first) continue;
    for (const auto& table : connection.Tables()) {
      if (table->physicalName != set->procedure || !table->parameters) continue;
      const auto param = std::ranges::find(*table->parameters, name, &DBParamDesc::name);
      if (param == table->parameters->end()) continue;
      const auto* ofTable = findRemembered(set.get(), name, DBParameterFieldType(*param));
      return (ofTable ? ofTable : first)->get();
    }
    return first->get();
  }
  return nullptr;
}

// Procedures of the same name can lie in several schemas or databases, and share a set. What is remembered of
// one of them stays when another one has been matched.
void keepOtherProcedures(const DBConnectionRecord& connection, DBStoredProcParamSet& former,
                         RememberedParams& matched) {
  const auto isTable = [&](const auto& table, const DBStoredProcParam& param) {
    return table->physicalName == former.procedure && table->parameters &&
           std::ranges::any_of(*table->parameters, [&](const DBParamDesc& one) {
             return one.name == param.field.GetName() &&
                    DBParameterFieldType(one) == param.field.GetValueType();
           });
  };
  for (auto& param : former.params) {
    const bool isMatched = std::ranges::any_of(matched, [&](const auto& one) {
      return one->field.GetName() == param->field.GetName() &&
             one->field.GetValueType() == param->field.GetValueType();
    });
    if (!isMatched &&
        std::ranges::any_of(connection.Tables(), [&](const auto& table) { return isTable(table, *param); }))
      matched.push_back(std::move(param));
  }
}

void setOnlyValue(DBStoredProcParam& param, const void* value) {
  if (!value) param.field.SetNullAllowed(true);
  param.value.SetSingleValue(value);
}

// What the set is to hold for a parameter. `known` is what it has held so far, if anything.
ErrorCode matchParameter(DBParamDesc param, const DBStoredProcParam* known, const DBParameterSync& how,
                         std::unique_ptr<DBStoredProcParam>& matched) {
  bool takesOwnValues = !known || how.useDriverValues;
  if (how.callerValues) {
    const auto given = std::ranges::find(*how.callerValues, param.name, &DBParamDesc::name);
    if (given != how.callerValues->end()) {
      const auto values = reportValuesOf(*given);
      if (!values) return QMSetError(error::invalidParameterValues);
      if (auto e = storeValues(*values, DBParameterFieldType(*given), param)) return e;
      takesOwnValues = true;
    }
  }
  const auto values = takesOwnValues ? reportValuesOf(param) : known->value.BuildDriverValues();
  if (!values) return QMSetError(error::invalidParameterValues);

  ParameterSettings settings =
      known ? known->field.settings()
            : ParameterSettings{.prompt = param.name, .parameterType = vrStoreProcedureParameter};
  settings.nullAllowed = param.nullAllowed;
  const FieldType type = DBParameterFieldType(param);
  matched = makeRemembered(param.name, type, std::move(settings), *values);
  if (values->empty() && !known && !param.IsNull())
    matched->value.SetSingleValue(defaultValueOf(type).data());
  return 0;
}

ErrorCode askForValues(const RememberedParams& params) {
  std::vector<DSPromptingVarValue*> values;
  for (const auto& param : params) values.push_back(&param->value);
  return values.empty() ? 0 : GetDatabaseDialogs().EnterParameterValues(values);
}

// A parameter that takes no null and has no value gets the default of its type. Also: CheckValues.
ParamValues completedValues(DBStoredProcParam& param) {
  if (!param.field.settings().nullAllowed && param.value.BuildDriverValues().empty())
    param.value.SetSingleValue(defaultValueOf(param.field.GetValueType()).data());
  return param.value.BuildDriverValues();
}

// The remembered parameters of that name and type that have other values.
std::vector<std::unique_ptr<DBStoredProcParam>*> findDiffering(const DBConnectionRecord& connection,
                                                               std::string_view name, FieldType type,
                                                               std::span<const PhysDbParamValue> values) {
  std::vector<std::unique_ptr<DBStoredProcParam>*> differing;
  for (const auto& set : connection.parameterSets)
    if (auto* param = findRemembered(set.get(), name, type);
        param && !areSameValues((*param)->value.BuildDriverValues(), values))
      differing.push_back(param);
  return differing;
}

// What parameters of tables are to become. Nothing changes until all of them have taken their values.
using ChangedParams = std::vector<std::pair<DBParamDesc*, DBParamDesc>>;

// All parameters of the tables that have that name and type are to get the values.
ErrorCode prepareTables(DBConnectionRecord& connection, std::string_view name, FieldType type,
                        std::span<const PhysDbParamValue> values, ChangedParams& changed) {
  for (const auto& table : connection.Tables()) {
    if (!table->parameters) continue;
    for (DBParamDesc& param : *table->parameters)
      if (param.name == name && DBParameterFieldType(param) == type)
        if (auto e = storeValues(values, type, changed.emplace_back(&param, param).second)) return e;
  }
  return 0;
}

void commit(ChangedParams changed) {
  for (auto& [param, withNewValues] : changed) *param = std::move(withNewValues);
}

}  // namespace

FieldType DBParameterFieldType(const DBParamDesc& param) {
  if (IsIntegerType(param.valueKind)) return FieldType::Number;
  return IsMemoType(param.valueKind) ? FieldType::String : param.valueKind;
}

ErrorCode SyncStoredProcParams(DBConnectionRecord& connection, std::string_view procedure,
                               DBParamList& params, const DBParameterSync& how) {
  if (!std::ranges::all_of(params, isAcceptedKind)) {
    QMMessageBoxIds(error::databaseErrorCaption.value, textId::parameterTypeNotSupported,
                    MB_OK | MB_ICONEXCLAMATION);
    return QMSetError(error::notImplemented);
  }
  DBStoredProcParamSet* set = findParamSet(connection, procedure);
  // A parameter of unknown kind cannot be asked for, and no set is begun with one.
  if (!set && std::ranges::count(params, FieldType::Unknown, &DBParamDesc::valueKind)) return 0;

  RememberedParams matched;
  bool anyIsNew = !set;
  for (const DBParamDesc& param : params) {
    const auto* remembered = findRemembered(set, param.name, DBParameterFieldType(param));
    anyIsNew |= !remembered;
    const DBStoredProcParam* known = remembered ? remembered->get() : nullptr;
    // The value will count for all procedures, so what the others have stands until another one is given.
    if (!known && how.mayPrompt) known = findInAnySet(connection, param);
    if (auto e = matchParameter(param, known, how, matched.emplace_back())) return e;
  }
  if (how.mayPrompt && !how.callerValues && (anyIsNew || connection.changeKind != DBChangeKind::ValuesKept))
    if (auto e = askForValues(matched)) return e;

  DBParamList written = params;
  for (size_t i = 0; i < written.size(); i++)
    if (auto e = storeValues(completedValues(*matched[i]), matched[i]->field.GetValueType(), written[i]))
      return e;
  params = std::move(written);
  if (set)
    keepOtherProcedures(connection, *set, matched);
  else
    set = connection.parameterSets.emplace_back(std::make_unique<DBStoredProcParamSet>()).get();
  *set = {std::string(procedure), std::move(matched)};
  return 0;
}

const RDPromptingVarFieldDefinition* FindParamField(const DBConnectionRecord& connection,
                                                    std::string_view paramName) {
  const DBStoredProcParam* param = findFirstRemembered(connection, paramName);
  return param ? &param->field : nullptr;
}

std::optional<ParamValues> CheckParamValues(DBConnectionRecord& connection, std::string_view paramName) {
  DBStoredProcParam* param = findFirstRemembered(connection, paramName);
  return param ? std::optional(completedValues(*param)) : std::nullopt;
}

void SetParamFieldValue(DBConnectionRecord& connection, std::string_view paramName, const void* value) {
  if (DBStoredProcParam* param = findFirstRemembered(connection, paramName)) setOnlyValue(*param, value);
}

void SetStoredProcParamValue(DBConnectionRecord& connection, std::string_view paramName,
                             std::string_view procedure, const void* value) {
  if (const auto* param = findRemembered(findParamSet(connection, procedure), paramName))
    setOnlyValue(**param, value);
}

void UpdateStoredProcParamFields(DBConnectionRecord& connection, std::string_view paramName,
                                 const RDPromptingVarFieldDefinition& source) {
  for (const auto& set : connection.parameterSets)
    for (auto& param : set->params) {
      const RDPromptingVarFieldDefinition& field = param->field;
      if (field.GetName() != paramName) continue;
      ParameterSettings settings = source.settings();
      settings.nullAllowed = field.settings().nullAllowed;
      if (source.GetValueType() != field.GetValueType()) settings.defaults.clear();
      param = makeRemembered(field.GetName(), field.GetValueType(), std::move(settings),
                             param->value.BuildDriverValues());
    }
}

ErrorCode ApplyParamFieldValues(DBConnectionRecord& connection, std::string_view paramName,
                                std::span<const PhysDbParamValue> values, bool& changed) {
  changed = false;
  // The report has one field for the name, and it has the type of the first parameter. Those of other types
  // keep their values.
  const DBStoredProcParam* first = findFirstRemembered(connection, paramName);
  if (!first) return 0;
  const FieldType type = first->field.GetValueType();
  const std::vector<std::unique_ptr<DBStoredProcParam>*> differing =
      findDiffering(connection, paramName, type, values);
  if (differing.empty()) return 0;
  ChangedParams stored;
  if (auto e = prepareTables(connection, paramName, type, values, stored)) return e;
  commit(std::move(stored));
  for (auto* param : differing) *param = withValues(**param, values);
  changed = true;
  return 0;
}

ErrorCode ShareParamValues(DBConnectionRecord& connection, const DBTableRecord& newest,
                           const DBParamList* given) {
  ChangedParams stored;
  RememberedParams shared;
  for (const DBParamDesc& one : *newest.parameters) {
    if (one.extra || (given && !std::ranges::count(*given, one.name, &DBParamDesc::name))) continue;
    const auto* param =
        findRemembered(findParamSet(connection, newest.physicalName), one.name, DBParameterFieldType(one));
    if (!param) continue;
    const ParamValues values = (*param)->value.BuildDriverValues();
    if (auto e = prepareTables(connection, one.name, (*param)->field.GetValueType(), values, stored))
      return e;
    shared.push_back(withValues(**param, values));
  }
  // The report's form of a number may be less exact than that of the server.
  for (auto& [param, withNewValues] : stored)
    for (const DBParamDesc& one : *newest.parameters)
      if (one.name == param->name && one.sqlType == param->sqlType && one.columnSize == param->columnSize &&
          one.decimalDigits == param->decimalDigits && !one.IsNull())
        withNewValues.values = one.values;
  commit(std::move(stored));
  for (const auto& one : shared) {
    const ParamValues values = one->value.BuildDriverValues();
    for (auto* other : findDiffering(connection, one->field.GetName(), one->field.GetValueType(), values))
      *other = withValues(**other, values);
  }
  return 0;
}

void RestoreStoredProcParams(DBConnectionRecord& connection, const std::string& procedure) {
  bool isCalled = false;
  for (const auto& table : connection.Tables()) {
    if (table->physicalName != procedure || !table->parameters || table->parameters->empty()) continue;
    DBParamList stored = *table->parameters;
    static_cast<void>(SyncStoredProcParams(connection, procedure, stored, {.useDriverValues = true}));
    isCalled = true;
  }
  if (!isCalled) static_cast<void>(RemoveStoredProcParamSet(connection, procedure));
}

void PruneStoredProcParamSets(DBConnectionRecord& connection, std::span<const std::string> proceduresToKeep) {
  std::erase_if(connection.parameterSets,
                [&](const auto& set) { return !std::ranges::count(proceduresToKeep, set->procedure); });
}

ErrorCode RemoveStoredProcParamSet(DBConnectionRecord& connection, std::string_view procedure) {
  std::erase_if(connection.parameterSets, [&](const auto& set) { return set->procedure == procedure; });
  return 0;
}

}  // namespace vr
