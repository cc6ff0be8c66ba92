// How the field manager makes texts follow the new names of what they name.
#include "database/definition/database_definition.h"
#include "formula/field_names.h"
#include "formula/rename.h"
#include "framework/base/text.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_names.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"

namespace vr {
namespace {

// Behind the quoted text or the field's name that begins there. What its line does not close is none.
size_t behindEnclosed(std::string_view text, size_t at) {
  const char close = text[at] == '{' ? '}' : text[at];
  const size_t end = text.find_first_of(std::string{close, '\r', '\n'}, at + 1);
  return end != text.npos && text[end] == close ? end + 1 : at + 1;
}

// Behind the field's name that begins there. That of a column may have braces of its own: "{T.Share {net}}".
size_t behindName(std::string_view text, size_t at) {
  const bool isColumn = kFieldPrefixes.find(text.substr(at + 1, 1)) == kFieldPrefixes.npos;
  int open = 0;
  for (size_t i = at; isColumn && i < text.size() && text[i] != '\r' && text[i] != '\n'; ++i) {
    open += (text[i] == '{') - (text[i] == '}');
    if (!open) return i + 1;
  }
  return behindEnclosed(text, at);
}

// The pattern begins with "{". The first one is found in any letter case, so that the text changes, and its
// formula with it. With `thenExactly` the others are only found as they are written. Quoted texts stay, but
// hide no interim name, which begins with \x01: a quote in a comment may have found another one in that name.
bool replaceReferences(std::string& text, const std::string& pattern, const std::string& with,
                       bool thenExactly) {
  const int32_t characters = QMString::GetLength(pattern);
  const bool isInterim = pattern.find('\x01') != pattern.npos;
  std::string result;
  size_t done = 0, next = 0, nameEnd = 0;
  for (size_t at; (at = text.find_first_of("{\"'", next)) != text.npos;) {
    next = at + 1;
    if (text[at] != '{') {
      if (at >= nameEnd && !isInterim) next = behindEnclosed(text, at);  // A name may have quotes, too.
      continue;
    }
    nameEnd = std::max(nameEnd, behindName(text, at));
    // The two cases of a letter may differ in their bytes.
    const std::string found = QMString::Left(std::string_view(text).substr(at), characters);
    if (done && thenExactly ? found != pattern : !sameFieldName(found, pattern)) continue;
    result.append(text, done, at - done).append(with);
    next = done = at + found.size();
  }
  if (done) text = std::move(result.append(text, done));
  return done > 0;
}

std::string patternFor(std::string_view name, const FieldKindRow& row) {
  std::string pattern = "{";
  if (row.kind == FieldKind::Database) return pattern.append(name).append(".");
  if (row.kind != FieldKind::Parameter || !name.starts_with('&')) pattern += row.prefix;
  return pattern.append(name).append("}");
}

// The tables whose names begin with that one and a dot: "{a.b.Id}" is a column of "a.b", and none of "a".
std::vector<std::string> longerTableNames(const RDReportDefinition& report, const std::string& name) {
  std::vector<std::string> names;
  const DBDatabaseDefinition& database = report.GetDatabaseDefinition();
  std::string alias;
  for (uint16_t place = 0; place < database.GetTableCount() && !database.GetTableAlias(place, alias); ++place)
    if (sameFieldName(QMString::Left(alias, QMString::GetLength(name) + 1), name + "."))
      names.push_back(alias);
  return names;
}

}  // namespace

// Where only the letter case of a name changes, a reference may keep another one: it finds the field anyway.
bool RDFieldManager::RenameInFormulaText(std::string& text, std::string_view oldName,
                                         std::string_view newName, FieldKind kind) {
  const FieldKindRow* row = fieldKindRow(kind);
  if (oldName == newName || !row || (!row->prefix && kind != FieldKind::Database)) return false;
  return replaceReferences(text, patternFor(oldName, *row), patternFor(newName, *row),
                           sameFieldName(oldName, newName));
}

bool RDFieldManager::RenameColumnInFormulaText(std::string& text, std::string_view table,
                                               std::string_view oldName, std::string_view newName) {
  auto reference = [&](std::string_view column) {
    return std::string("{").append(table).append(".").append(column).append("}");
  };
  return oldName != newName && replaceReferences(text, reference(oldName), reference(newName), false);
}

std::vector<RDFormulaFieldDefinition*> RDFieldManager::allFormulas() const {
  std::vector<RDFormulaFieldDefinition*> formulas;
  for (const auto* list : {&unlisted_, &GetFields(FieldKind::Formula)})
    for (RDFieldDefinition* field : *list)
      if (field->IsFormulaField()) formulas.push_back(static_cast<RDFormulaFieldDefinition*>(field));
  return formulas;
}

// For a report that is busy: no formula compiles against half of the change, and none ends meanwhile.
void RDFieldManager::rewriteTexts(const std::function<bool(std::string&)>& rewrite) {
  for (RDFormulaFieldDefinition* formula : allFormulas())
    if (std::string text = formula->GetFormulaText(); rewrite(text)) formula->SetFormulaText(std::move(text));
  ForEach<RDPromptingVarFieldDefinition>([&](RDPromptingVarFieldDefinition& parameter) {
    if (std::string link = "{" + parameter.settings().linkedFieldName + "}"; rewrite(link))
      parameter.SetLinkedFieldName(link.substr(1, link.size() - 2));
    return true;
  });
}

// Formulas that fail stay stale, and say why when the report runs.
void RDFieldManager::compileStaleFormulas() {
  if (!IsBusy()) static_cast<void>(report_->CompileSelectionFormulas());
}

void RDFieldManager::RenameInAllFormulas(std::string_view oldName, std::string_view newName, FieldKind kind) {
  if (!report_ || oldName == newName) return;
  const std::string before(oldName), now(newName);  // The arguments may be a field's own name, which changes.
  std::vector<std::string> longer;
  if (kind == FieldKind::Database) longer = longerTableNames(*report_, before);
  // Meanwhile the columns of longer names are called by interim ones, which no table can have.
  const auto renameApart = [&](auto&& rename) {
    const auto interimName = [](size_t table) {
      return "\x01" + std::to_string(table);
    };
    for (size_t i = 0; i < longer.size(); ++i) rename(longer[i], interimName(i));
    const bool changed = rename(before, now);
    for (size_t i = 0; i < longer.size(); ++i) rename(interimName(i), longer[i]);
    return changed;
  };
  {
    const RDReportDefinition::BusyScope busy(*report_);
    rewriteTexts([&](std::string& text) {
      return renameApart([&](const std::string& from, const std::string& to) {
        return RenameInFormulaText(text, from, to, kind);
      });
    });
    if (kind == FieldKind::Database)
      for (size_t i = 0; auto* field = GetFieldAt<RDDatabaseFieldDefinition>(i); ++i)
        if (field->GetTableAlias() == before) field->SetTableAlias(now);
    renameApart([&](const std::string& from, const std::string& to) {
      RenameFieldInGroupOrders(*report_, from, to, kind);
      return true;
    });
  }
  compileStaleFormulas();
}

void RDFieldManager::RenameFieldInFormulaTexts(std::string_view table, std::string_view oldName,
                                               std::string_view newName) {
  if (!report_ || oldName == newName) return;
  {
    const RDReportDefinition::BusyScope busy(*report_);
    rewriteTexts([&](std::string& text) { return RenameColumnInFormulaText(text, table, oldName, newName); });
    RenameInGroupOrders(*report_, table, oldName, newName);
  }
  compileStaleFormulas();
}

bool RDFieldManager::RenameReportAlert(std::string_view newName, RDReportAlert& alert) {
  if (alert.GetName() == newName) return true;
  FLFormulaInterface* host = GetFormulaInterface();
  if (!host) return false;
  FLAlertRenameVisitor visitor(newName, alert, *host);
  for (RDFormulaFieldDefinition* formula : allFormulas()) visitor.AddFormula(formula);
  visitor.Run();
  return true;
}

bool RDFieldManager::RenameFieldInFormulas(std::string_view oldName, std::string_view newName) {
  if (oldName == newName) return true;
  FLFormulaInterface* host = GetFormulaInterface();
  if (!host) return false;
  FLRenameVisitor visitor(newName, oldName, *host);
  for (RDFormulaFieldDefinition* formula : allFormulas())
    if (formula->IsCompiled()) visitor.AddFormula(formula);
  visitor.Run();
  return true;
}

}  // namespace vr
