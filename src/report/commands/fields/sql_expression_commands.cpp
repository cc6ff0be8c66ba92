/*
 * Makes, deletes, renames and edits the SQL expressions of a report. A new expression has to exist
 * before its text can be checked, so a refused one may have to be removed again. An edit stores a
 * record and the old text before it sets the new text, and undo needs both: it sets the old text
 * first and then reads the record over it.
 */
#include "report/commands/fields/sql_expression_commands.h"

#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_names.h"
#include "report/fields/special_fields.h"
#include "text_ids.h"

namespace vr {

NewSQLExpressionCommand::NewSQLExpressionCommand(RDReportDocument& report, std::string name, std::string text,
                                                 FaultyText faulty)
    : NewFieldCommand(report, textId::newSqlExpression, FieldKind::SQLExpression, std::move(name),
                      ChangeSQLExpressionAdded, ChangeSQLExpressionAdded),
      text_(std::move(text)),
      faulty_(faulty) {}

ErrorCode NewSQLExpressionCommand::make() {
  RDFieldManager& fields = GetReportDefinition().GetFieldManager();
  RDSQLExpressionFieldDefinition* expression = nullptr;
  if (auto e = fields.GetSQLExpressionField(name_, expression)) return e;
  expression->SetExpressionText(text_);
  const ErrorCode refused = expression->Check();
  // With FaultyText::Kept the error is dropped and the command succeeds with the expression as it
  // stands.
  if (!refused || faulty_ == FaultyText::Kept) return 0;
  // The field is already in the report at this point; without the removal, a command that failed
  // would leave it behind.
  fields.RemoveField(*expression);
  return refused;
}

DeleteSQLExpressionCommand::DeleteSQLExpressionCommand(RDReportDocument& report, std::string name)
    : DeleteFieldCommand(report, textId::deleteSqlExpression, FieldKind::SQLExpression, std::move(name),
                         ChangeSQLExpressionDeleted) {}

RenameSQLExpressionCommand::RenameSQLExpressionCommand(RDReportDocument& report, std::string oldName,
                                                       std::string newName)
    : RenameFieldCommand(report, textId::renameSqlExpression, FieldKind::SQLExpression, std::move(oldName),
                         std::move(newName)) {}

// ---- Edits

EditSQLExpressionCommand::EditSQLExpressionCommand(RDReportDocument& report, std::string name,
                                                   std::string text)
    : NamedFieldCommand(report, textId::editSqlExpression, FieldKind::SQLExpression, std::move(name)),
      newText_(std::move(text)) {}

// Tells only whether the expression can be found; the new text is not examined here.
ErrorCode EditSQLExpressionCommand::Check() {
  RDFieldDefinition* field = nullptr;
  return findField(field);
}

ErrorCode EditSQLExpressionCommand::Do() {
  RDSQLExpressionFieldDefinition* expression = nullptr;
  if (auto e = findField(expression)) return e;
  // Must come before the text is set, or the record would hold the new state.
  if (auto e = before_.write(*expression)) return e;
  oldText_ = expression->GetExpressionText();
  return followers_.keepDuring(*expression, [&] {
    SetSQLExpressionText(GetReportDefinition(), *expression, newText_);
    return ErrorCode();
  });
}

// The type and the length that the database told for the old text come back with it.
ErrorCode EditSQLExpressionCommand::Undo() {
  RDSQLExpressionFieldDefinition* expression = nullptr;
  if (auto e = findField(expression)) return e;
  return followers_.restore(GetReportDefinition(), [&]() -> ErrorCode {
    SetSQLExpressionText(GetReportDefinition(), *expression, oldText_);
    expression->DropReferencedFields();  // The record brings back those that it has.
    // Type and length are noted after the old text is set and before the record is read, because
    // the notification needs the values that the record replaces. If the length is 10 here and the
    // record brings 20, NotifyTypeChange is given 10 and the expression already has 20.
    const FieldType type = expression->GetValueType();
    const uint32_t length = expression->GetLength();
    // A record that cannot be read ends the undo here, before the type change is announced.
    if (auto e = before_.read(*expression)) return e;
    expression->NotifyTypeChange(type, length);
    return 0;
  });
}

}  // namespace vr
