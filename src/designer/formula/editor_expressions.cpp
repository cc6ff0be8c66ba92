/*
 * Lets the shared formula editor work on an SQL expression field of a report: it supplies the
 * title, the text, the check, the place of an error, and the names, words and literals to insert.
 * A check runs on a temporary field, and a change to the report is handed over as a command that
 * this code builds but does not run. Names are quoted with the characters that the opened database
 * reports, while literals have fixed SQL forms. The syntax argument of the language methods is
 * ignored.
 */
#include "designer/formula/editor_expressions.h"

#include "database/access/server/server_services.h"
#include "database/definition/database_definition.h"
#include "database/dictionary/query/parameters.h"
#include "designer/fields/database_items.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/dialogs/quoted_string.h"
#include "framework/options/options_store.h"
#include "report/commands/fields/sql_expression_commands.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/sql_expression.h"
#include "text_ids.h"
#include "values/literal.h"

namespace vr {
namespace {

constexpr FormulaEditorTexts kExpressionTexts{textId::askSaveSqlExpression, textId::askCreateSqlExpression,
                                              textId::askSaveWrongSqlExpression, textId::sqlEditorBarState};

// A quote within the name is doubled, or it would end it.
std::string quotedName(std::string name, const DBQuoteChars& quotes) {
  // With square brackets as quotes, the name `a]b` first becomes `a]]b` and then `[a]]b]`. An
  // opening quote within the name needs no change, as it ends nothing.
  QMString::Replace(name, quotes.closing, quotes.closing + quotes.closing);
  return quotes.opening + name + quotes.closing;
}

}  // namespace

// The base is constructed first, so report() can already be used to build the function source.
EditedSQLExpression::EditedSQLExpression(RDSQLExpressionFieldDefinition& expression, bool isDraft)
    : FormulaEditorSubject(expression, isDraft, kExpressionTexts, GetSQLEditorOptions()),
      functionSource_(report().GetDatabaseDefinition()),
      operatorSource_(/*ofSQL=*/true) {
  fieldSource_.SetReport(&GetFieldManager());
  fieldSource_.expandFirstNodes = false;
}

std::string EditedSQLExpression::GetTitle() const {
  return resourceText(textId::sqlExpressionEditor) + GetName();
}

FormulaText EditedSQLExpression::GetText() const {
  // Without a field the text is empty. The syntax is left at its default, as these expressions
  // have no choice of one.
  return {expression() ? expression()->GetExpressionText() : std::string()};
}

// A temporary expression, which stands in no list, is checked in place of the report's own. So that one keeps
// its type and its fields.
ErrorCode EditedSQLExpression::Check(const FormulaText& text) {
  RDSQLExpressionFieldDefinition checked(&GetFieldManager(), GetName());
  checked.SetExpressionText(text.text);
  return checked.Check();
}

// If no expression of the report is found for the failure, its place is taken to lie in the edited
// text. A place in another expression is refused, since it would mark unrelated text here.
std::optional<FormulaTextRange> EditedSQLExpression::FindError(const QMErrorInfoPtr& failure) const {
  const SQLExpressionErrorInfo* record = FindSQLExpressionError(failure);
  const RDSQLExpressionFieldDefinition* about = findFailedSQLExpression(GetFieldManager(), failure);
  // An error without a place selects nothing: with the whole text selected, the next key would replace it.
  if (!record || record->begin == record->kNoPlace || (about && about != expression())) return {};
  return FormulaTextRange{record->begin, record->end};
}

// The editor switches to the returned name before it shows the error. An empty one makes it stay
// with the present expression.
std::string EditedSQLExpression::FindOtherName(const QMErrorInfoPtr& failure) const {
  const RDSQLExpressionFieldDefinition* about = findFailedSQLExpression(GetFieldManager(), failure);
  return about && about != expression() && isNamed(*about) ? about->GetName() : std::string();
}

// ---- The language

std::string EditedSQLExpression::GetKeywords(FLSyntax) const {
  return functionSource_.GetWordList();
}

std::string EditedSQLExpression::WriteLiteral(FieldType type, const ValueBytes& value, FLSyntax) const {
  if (IsStringOrMemoType(type)) return QuotedStringCodec('\'').QuoteString(valueText(value.data()));
  if (type == FieldType::Currency) type = FieldType::Number;  // An amount without its sign.
  if (IsNumericType(type) || type == FieldType::Boolean)
    return FLValue::WriteFormulaLiteral(type, value.data(), FLLiteralStyle::Generated);
  // Text, numbers, amounts and Boolean values have returned by now. A time whose parameter form is
  // 10:30:00 becomes {t '10:30:00'}, the ODBC escape that a driver translates for its database. A
  // date does not use this text but is formatted from its stored integer.
  const std::string text = FormatParameterValue({type, value});
  switch (type) {
    case FieldType::Date: return FormatSQLDate(valueAs<int32_t>(value.data()));
    case FieldType::Time: return "{t '" + text + "'}";
    case FieldType::DateTime: return "{ts '" + text + "'}";
    default: return text;
  }
}

std::string EditedSQLExpression::WriteName(VFieldListItem& item) const {
  const auto* column = dynamic_cast<const VDBFieldItem*>(&item);
  DBQuoteChars quotes;
  // An error code other than 0 means that the quote characters are unknown. The result is then
  // empty, as it is for an item that is no column, and the frame inserts nothing for an empty
  // name.
  if (!column || DBDefGetQuoteChars(report().GetDatabaseDefinition().GetOpenedDatabase(), quotes)) return {};
  const std::string table = column->GetColumn().tableAlias,
                    name = quotedName(column->GetColumn().name, quotes);
  // With double quotes, the alias Orders and the column Ship Date give "Orders"."Ship Date". Each
  // part is quoted by itself, so the dot stays outside the quotes.
  return table.empty() ? name : quotedName(table, quotes) + "." + name;
}

// ---- Others

ErrorCode EditedSQLExpression::create(const std::string& name, RDFieldDefinition*& field) {
  RDSQLExpressionFieldDefinition* made = nullptr;
  if (auto e = GetFieldManager().GetSQLExpressionField(name, made)) return e;
  // Set after success only, so the caller's pointer keeps its value if an error is returned.
  field = made;
  return 0;
}

std::unique_ptr<QMCommand> EditedSQLExpression::makeNewCommand(const std::string& name,
                                                               const FormulaText& text) const {
  // The user may insist on saving a text that failed its check, so the command is told to keep a
  // faulty one.
  return std::make_unique<NewSQLExpressionCommand>(document(), name, text.text, FaultyText::Kept);
}

std::unique_ptr<QMCommand> EditedSQLExpression::makeEditCommand(const FormulaText& text) const {
  return std::make_unique<EditSQLExpressionCommand>(document(), GetName(), text.text);
}

}  // namespace vr
