// How the field manager's fields follow the database's columns, tables and parameters.
#include "database/access/connection_record.h"
#include "database/access/database_dialogs.h"
#include "database/access/opened_database.h"
#include "database/access/server/clause_text.h"
#include "database/definition/database_definition.h"
#include "platform/window/application.h"
#include "report/bands/layout_edits.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/fields/design_columns.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_names.h"
#include "report/fields/parameter_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/sql_expression.h"
#include "report/fields/uncounted_columns.h"
#include "report/needs/automation.h"
#include "report/sources/data_source_manager.h"

namespace vr {
namespace {

// Where the server has this variable, a time series can run up to the latest member: "Y-T-D(Latest)".
constexpr std::string_view kLatestVariable = "Latest";

template <class F>
void rewriteSQLExpressions(RDFieldManager& fields, F rewrite) {
  for (RDFieldDefinition* field : fields.GetFields(FieldKind::SQLExpression)) {
    auto& expression = static_cast<RDSQLExpressionFieldDefinition&>(*field);
    expression.SetExpressionText(rewrite(expression.GetExpressionText()));
  }
}

void renameInSQLExpressions(RDFieldManager& fields, std::vector<SQLRenamedColumn> columns) {
  if (columns.empty() || fields.GetFields(FieldKind::SQLExpression).empty()) return;
  // A dictionary's names are not those of the server.
  if (fields.GetDatabaseDefinition()->GetOpenedDatabase().HasDocument()) return;
  std::vector<DBTableInfo> tables;
  const bool areListed = !fields.GetDatabaseDefinition()->GetTables(tables);
  for (auto& [before, now] : columns)
    before.isOnlyOne = areListed && !hasColumnElsewhere(tables, before.table, before.name);
  rewriteSQLExpressions(fields, [&](std::string_view text) { return SQLWithColumnsRenamed(text, columns); });
}

DSDataSourceManager* sourcesOf(const RDReportDefinition& report) {
  RDReportDocument* document = report.GetDocument();
  return document ? document->GetDataSourceManager() : nullptr;
}

// Whether only the records of the last run hold on to the field. Nobody misses its column then.
bool isHeldByRecordsAlone(const RDDatabaseFieldDefinition& field,
                          std::span<const RDDatabaseFieldDefinition* const> ofDesign,
                          std::span<const FieldReference> uncounted) {
  return field.GetHoldCount() > 0 && !std::ranges::count(ofDesign, &field) &&
         std::ranges::none_of(uncounted, [&](const FieldReference& use) { return use.Is(&field); });
}

}  // namespace

// ---- Columns and tables

void RDFieldManager::RegisterDatabaseCallbacks() {
  if (report_) GetDatabaseDefinition()->SetListener(this);
}

void RDFieldManager::dropDatabaseField(RDDatabaseFieldDefinition& field) {
  {
    // A use of a field without a handle would ask the database for the column that it has just lost.
    const bool hadColumn = field.GetFieldHandle() != kNoFieldHandle;
    const FieldReference use(nullptr, hadColumn ? &field : nullptr);
    DeleteCrossTabsUsingField(*report_, field);
    DeleteObjectsUsingField(*report_, field);
    field.NotifyDependents(HintDeleted);
  }
  RemoveField(field);
}

RDDatabaseFieldDefinition* RDFieldManager::findChangedField(DBFieldHandle handle,
                                                            const DBColumnInfo* before) const {
  if (RDDatabaseFieldDefinition* field = findCountedField(handle)) return field;
  if (before) return findColumnField(before->tableAlias, before->name);
  // A dictionary does not describe what it has lost. A field whose values a parameter offers is not counted.
  DBColumnInfo lost;
  if (GetDatabaseDefinition()->GetColumnInfo(handle, lost)) return nullptr;
  RDDatabaseFieldDefinition* field = findColumnField(lost.tableAlias, lost.name);
  return field && field->GetFieldHandle() == handle ? field : nullptr;
}

bool RDFieldManager::OnColumnChanged(DBFieldHandle handle, const DBColumnInfo* before,
                                     const DBColumnInfo* now) {
  if (handle == kNoFieldHandle) {  // All changes of a table have been told.
    takeColumnChanges();
    return walk(FieldKind::Database, [&](RDFieldDefinition& listed) {
      auto& field = static_cast<RDDatabaseFieldDefinition&>(listed);
      DBColumnInfo column;
      if (!field.IsUsedOrHeld() && GetDatabaseDefinition()->GetColumnInfo(field.GetFieldHandle(), column))
        dropDatabaseField(field);
      return true;
    });
  }
  RDDatabaseFieldDefinition* field = findChangedField(handle, before);
  const bool isKnown = field != nullptr;
  if (now) {
    columnChanges_.push_back({handle, before ? *before : DBColumnInfo(), *now});
    return isKnown;
  }
  // A verification may have mapped several fields onto the column.
  for (; field; field = findCountedField(handle)) dropDatabaseField(*field);
  return isKnown;
}

bool RDFieldManager::MapFields(std::vector<DBFieldMapItem>& fields, const DBTableRecord& stored,
                               const DBTableRecord& current) {
  RDReportDocument* document = report_ ? report_->GetDocument() : nullptr;
  if (!document) return false;
  if (mapFieldsByEvent(*document, fields, stored, current)) return true;
  if (hasDisplay()) return false;  // The user may map what an unused formula names.
  const std::vector<FieldReference> uncounted = useUncountedColumns(*report_);
  const std::vector<const RDDatabaseFieldDefinition*> columns = ColumnsOfDesign(*report_);
  return std::ranges::all_of(fields, [&](const DBFieldMapItem& item) {
    if (item.mappedTo) return true;
    const RDDatabaseFieldDefinition* field = findColumnField(stored.name, item.name);
    return field && isHeldByRecordsAlone(*field, columns, uncounted);
  });
}

// Columns may take each other's names. So their fields are found before any is renamed, and texts first name
// interim tables that no report can have. Unused formulas may also name columns without a field.
void RDFieldManager::takeColumnChanges() {
  struct ChangedField {
    const ColumnChange& change;
    FieldReferenceTo<RDDatabaseFieldDefinition> field;
    FieldType oldType = FieldType::Unknown;
    uint32_t oldLength = 0;
  };
  const std::vector<ColumnChange> changes = std::exchange(columnChanges_, {});
  std::vector<ChangedField> fields;
  for (const ColumnChange& change : changes) {
    const auto add = [&](RDDatabaseFieldDefinition* field) {
      fields.push_back(
          {change, FieldReferenceTo<RDDatabaseFieldDefinition>(nullptr, field, CountedAs::Nothing)});
    };
    RDDatabaseFieldDefinition* const first = findChangedField(change.handle, &change.before);
    if (first) add(first);
    // An earlier verification may have mapped others onto the same column.
    ForEach<RDDatabaseFieldDefinition>([&](RDDatabaseFieldDefinition& other) {
      if (&other != first && other.GetFieldHandle() == change.handle && other.IsUsedOrHeld()) add(&other);
      return true;
    });
  }
  if (changes.empty()) return;
  const CrossTabNames crossTabs(*report_);
  {
    const RDReportDefinition::BusyScope busy(*report_);
    const auto interimName = [](size_t column) {
      return "\x01" + std::to_string(column);
    };
    const auto isRenamed = [](const ColumnChange& change) {
      return change.before.name != change.now.name || change.before.tableAlias != change.now.tableAlias;
    };
    for (size_t i = 0; i < changes.size(); ++i) {
      const auto& [handle, before, now] = changes[i];
      if (isRenamed(changes[i]))
        RenameFieldInFormulaTexts(before.tableAlias, before.name, interimName(i) + "." + now.name);
    }
    for (auto& [change, field, oldType, oldLength] : fields) {
      if (!field) continue;
      const DBColumnInfo& now = change.now;
      oldType = field->GetValueType();
      oldLength = field->GetLength();
      field->SetTableAlias(now.tableAlias);
      field->SetName(now.name);
      field->SetTypeAndLength(now.type, now.length);
      if (now.early != change.before.early) static_cast<void>(field->UpdateValueType());
    }
    std::vector<SQLRenamedColumn> renamed;
    for (size_t i = 0; i < changes.size(); ++i) {
      const auto& [handle, before, now] = changes[i];
      if (!isRenamed(changes[i])) continue;
      RenameInAllFormulas(before.tableAlias + "." + interimName(i), now.tableAlias, FieldKind::Database);
      renamed.push_back({{before.tableAlias, before.name}, now.name});
    }
    renameInSQLExpressions(*this, std::move(renamed));
  }
  std::map<std::string, std::string> tables;
  for (const auto& [handle, before, now] : changes)
    if (before.tableAlias != now.tableAlias) tables.try_emplace(before.tableAlias, now.tableAlias);
  if (DSDataSourceManager* sources = sourcesOf(*report_); sources && !tables.empty())
    sources->OnTablesRenamed(tables);
  crossTabs.Follow();
  for (const auto& [change, field, oldType, oldLength] : fields)
    if (field) field->NotifyTypeChange(oldType, oldLength);
  compileStaleFormulas();
}

void RDFieldManager::OnTableRenamed(std::string_view oldName, std::string_view newName) {
  if (!report_) return;
  const CrossTabNames crossTabs(*report_);
  const auto rename = [&] {
    rewriteSQLExpressions(*this,
                          [&](std::string_view text) { return SQLWithTableRenamed(text, oldName, newName); });
    RenameInAllFormulas(oldName, newName, FieldKind::Database);
  };
  ChangeNames(*report_, rename, {{std::string(oldName), std::string(newName)}});
  compileStaleFormulas();
  crossTabs.Follow();
}

// ---- Parameters of queries and stored procedures

// What the database says of a parameter. Its names count with their letter case, as several procedures can
// have "Buyer" and "buyer". Only a name that has changed on the server is found in another one, by the first
// field that looks for it.
const DBParameterInfo* RDFieldManager::findReported(const RDPromptingVarFieldDefinition& parameter,
                                                    std::span<const DBParameterInfo> reported) const {
  const std::string& name = parameter.GetDatabaseParameterName();
  const auto isTaken = [&](const DBParameterInfo& one) {
    return std::ranges::any_of(GetFields(FieldKind::Parameter), [&](RDFieldDefinition* field) {
      const auto& other = static_cast<const RDPromptingVarFieldDefinition&>(*field);
      return other.IsFromDatabase() && other.GetDatabaseParameterName() == one.name;
    });
  };
  // Of several with the same name, one of the same kind is meant.
  const DBParameterInfo* info = nullptr;
  for (const bool exactly : {true, false}) {
    for (const DBParameterInfo& one : reported)
      if ((exactly ? one.name == name : sameFieldName(one.name, name) && !isTaken(one)) &&
          (!info || one.kind == parameter.settings().parameterType))
        info = &one;
    if (info) break;
  }
  return info;
}

// Parameters that the database still has take what it says of them; the others go.
void RDFieldManager::refreshDatabaseParameters(std::span<const DBParameterInfo> reported) {
  std::vector<FieldReference> uses;
  ForEach<RDPromptingVarFieldDefinition>([&](RDPromptingVarFieldDefinition& parameter) {
    if (!parameter.IsFromDatabase()) return true;
    const DBParameterInfo* info = findReported(parameter, reported);
    if (!info) {
      parameter.NotifyDependents(HintDeleted);
      std::erase_if(databaseParameters_, [&](const FieldReference& use) { return use.Is(&parameter); });
      RemoveField(parameter);
      report_->Changed(ChangeParameterDeleted);
      return true;
    }
    uses.emplace_back(nullptr, &parameter);
    parameter.SetDatabaseParameterName(info->name);
    parameter.SetNullAllowed(info->nullAllowed);
    parameter.SetValueType(info->type);
    if (info->optionWord) parameter.SetOptionWord(*info->optionWord);
    return true;
  });
  databaseParameters_ = std::move(uses);
}

RDFieldDefinition& RDFieldManager::addDatabaseParameter(const DBParameterInfo& info) {
  ParameterSettings settings{.prompt = info.prompt,
                             .parameterType = info.kind,
                             .nullAllowed = info.nullAllowed,
                             .optionWord = info.optionWord.value_or(0),
                             .creationName = info.name};
  for (const auto& [value, description] : info.pickList)
    if (!value.IsNull()) settings.defaults.push_back({value, description});
  auto made =
      std::make_unique<RDPromptingVarFieldDefinition>(this, info.name, info.type, std::move(settings));
  RDPromptingVarFieldDefinition& parameter = *made;
  while (FindParameterFieldByName(parameter.GetName()))
    parameter.SetName(parameter.GetName() + std::to_string(parameter.GetSequenceNumber()));
  enlist(std::move(made));
  databaseParameters_.emplace_back(nullptr, &parameter);
  report_->Changed(ChangeParameterAdded);
  return parameter;
}

ErrorCode RDFieldManager::SyncDatabaseParameterFields() {
  if (!report_) return 0;
  std::vector<DBParameterInfo> reported;
  if (auto e = GetDatabaseDefinition()->GetParameters(reported)) return e;
  return TakeDatabaseParameters(reported);
}

ErrorCode RDFieldManager::TakeDatabaseParameters(std::span<const DBParameterInfo> reported) {
  if (!report_) return 0;
  refreshDatabaseParameters(reported);

  // The report's own come first, then those of the database in its order, then what it did not report.
  std::unordered_map<const RDFieldDefinition*, size_t> ranks;
  for (const DBParameterInfo& info : reported) {
    const RDFieldDefinition* known = nthWhere<RDPromptingVarFieldDefinition>(0, [&](auto& parameter) {
      return parameter.settings().parameterType == info.kind &&
             parameter.GetDatabaseParameterName() == info.name;
    });
    ranks.try_emplace(known ? known : &addDatabaseParameter(info), ranks.size() + 1);
  }
  std::vector<RDFieldDefinition*> order = GetFields(FieldKind::Parameter);
  std::ranges::stable_sort(order, {}, [&](RDFieldDefinition* field) -> size_t {
    if (const auto rank = ranks.find(field); rank != ranks.end()) return rank->second;
    return static_cast<RDPromptingVarFieldDefinition*>(field)->IsFromDatabase() ? SIZE_MAX : 0;
  });
  SetFieldOrder(FieldKind::Parameter, std::move(order));
  DSDataSourceManager* const sources = sourcesOf(*report_);
  return sources ? sources->MergeParameters(nullptr) : 0;
}

ErrorCode RDFieldManager::SyncDatabaseParameters(bool resolveLinks) {
  if (resolveLinks) ResolveParameterLinks();
  return SyncDatabaseParameterFields();
}

ErrorCode RDFieldManager::FinishLoadingParameters() {
  std::vector<std::string> stored;
  ForEach<RDPromptingVarFieldDefinition>([&](RDPromptingVarFieldDefinition& parameter) {
    if (parameter.IsFromDatabase()) stored.push_back(parameter.GetDatabaseParameterName());
    return true;
  });
  if (auto e = SyncDatabaseParameterFields()) return e;
  // Older reports were stored with one field for "Buyer" and "buyer". The value of the other stands with its
  // procedure, and nobody is to be asked for it.
  ForEach<RDPromptingVarFieldDefinition>([&](RDPromptingVarFieldDefinition& parameter) {
    const std::string& name = parameter.GetDatabaseParameterName();
    if (report_ && parameter.IsFromDatabase() && !std::ranges::count(stored, name) &&
        std::ranges::any_of(stored, [&](const std::string& one) { return sameFieldName(one, name); }))
      report_->GetDatabaseDefinition().SetState(DBChangeKind::FilledFromDirectory);
    return true;
  });
  ForEach<RDPromptingVarFieldDefinition>([&](RDPromptingVarFieldDefinition& parameter) {
    if (report_ && parameter.IsFromDatabase())
      report_->GetDatabaseDefinition().BindParameter(parameter.GetDatabaseParameterName(), parameter);
    return true;
  });
  return 0;
}

// ---- Parameters that offer the values of a column

void RDFieldManager::ResolveParameterLinks() {
  for (size_t i = 0; RDPromptingVarFieldDefinition* parameter = GetParameterField(i); ++i) {
    const std::string& name = parameter->settings().linkedFieldName;
    if (name.empty() || FindDatabaseFieldByAnyName(name)) continue;
    RDDatabaseFieldDefinition* field = nullptr;
    if (FindDatabaseFieldByName(name, field)) parameter->SetLinkedFieldName({});
    const FieldReference announced(nullptr, field);  // Its first use, though short, tells the report of it.
  }
}

void RDFieldManager::ApplyParameterLinks(bool take) {
  if (!take) return linkedFields_.clear();
  for (size_t i = 0; RDPromptingVarFieldDefinition* parameter = GetParameterField(i); ++i)
    if (const std::string& name = parameter->settings().linkedFieldName; !name.empty())
      linkedFields_.emplace_back(nullptr, FindDatabaseFieldByAnyName(name));
  // Before the first read, the generations of a dimension do not use it yet.
  for (size_t i = 0; auto* field = GetFieldAt<RDDatabaseFieldDefinition>(i); ++i)
    if (auto* column = dynamic_cast<const RDOLAPCrossTabFieldDefinition*>(field); column && column->IsUsed())
      linkedFields_.emplace_back(nullptr, FindDatabaseFieldByAnyName(column->GetTableAlias() + "." +
                                                                     column->GetNameWithoutGeneration()));
}

// ---- Variables of a cube's server

bool RDFieldManager::ImportOlapServerVariables(OlapCube* cube) {
  std::vector<std::pair<std::string, std::string>> variables;
  if (!report_ || !GetDatabaseDefinition()->GetOlapServerVariables(cube, variables)) return false;
  bool hasLatest = false;
  for (const auto& [name, value] : variables) {
    RDPromptingVarFieldDefinition* parameter = nullptr;
    if (auto e = AddParameterField("&" + name, FieldType::String, {.defaults = {{ValueBytes::OfText(value)}}},
                                   parameter, /*prefixed=*/true))
      report_->ReportError(e);
    hasLatest |= name == kLatestVariable;
  }
  return hasLatest;
}

}  // namespace vr
