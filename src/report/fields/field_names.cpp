/*
 * Renames fields and carries the new name into whatever refers to them by text: formulas, the
 * orders of groups, and the formulas inside cross-tabs. The rename functions for the kinds of
 * fields share one path, which notes the old names, rewrites the texts, renames the field, lets
 * the cross-tabs follow, compiles the selection formulas and then reports the change. The old
 * state has to be taken first, because both the cross-tabs and the data sources find out what to
 * do by comparing before with after.
 */
#include "report/fields/field_names.h"

#include <unordered_set>

#include "formula/rename.h"
#include "report/bands/areas.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"
#include "report/needs/grids.h"
#include "report/objects/report_object.h"
#include "report/sources/data_source_manager.h"

namespace vr {
namespace {

// Visits the groups of the report, up to the first number without an area pair, and then the rows
// and columns of its cross-tabs, which have options of the same type.
template <class F>
void forEachGroupOptions(const RDReportDefinition& report, F&& visit) {
  for (uint16_t n = 0; RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n)
    visit(group->GetGroupOptions());
  for (RDReportObject* object : report.GetCrossTabs()) {
    auto& crossTab = dynamic_cast<CrossTabContents&>(*object);
    for (size_t i = 0; i < crossTab.GetGroupCount(); ++i) visit(*crossTab.GetGroup(i));
  }
}

void renameField(RDReportDefinition& report, RDFieldDefinition& field, std::string name, ChangeCode code) {
  FieldTextNotice notice(field, field.GetName());
  const CrossTabNames crossTabs(report);
  ChangeNames(report, [&] {
    // The texts come first: the new name is moved into the field on the next line and is empty or
    // unspecified after that.
    report.GetFieldManager().RenameInAllFormulas(notice.before, name, field.GetStorageKind());
    field.SetName(std::move(name));
    // The formulas by which groups are ordered name the field as it is called now.
    forEachGroupOptions(report, [](RDGroupOptions& group) { group.Refresh(); });
  });
  crossTabs.Follow();
  static_cast<void>(report.CompileSelectionFormulas());  // those that were faulty before stay so
  report.Changed(code, &notice);
}

}  // namespace

// Groups of a server are known by texts that name fields. A formula that compiles may come to use others, so
// the texts of before and after are compared first.
void ChangeNames(RDReportDefinition& report, const std::function<void()>& change,
                 const std::map<std::string, std::string>& tables) {
  const RDReportDefinition::BusyScope busy(report);
  DSDataSourceManager* const sources =
      report.GetDocument() ? report.GetDocument()->GetDataSourceManager() : nullptr;
  // Without a document or its sources this stays empty, and only the change itself is run.
  const auto usesBefore = sources ? sources->DescribeUses() : DSDataSourceManager::NamedUses();
  change();
  if (sources) sources->OnTablesRenamed(tables, &usesBefore);
}

void RenameFormulaField(RDReportDefinition& report, RDFormulaFieldDefinition& field, std::string name) {
  renameField(report, field, std::move(name), ChangeFormulaName);
}

void RenameRunningTotalField(RDReportDefinition& report, RDRunningTotalFieldDefinition& field,
                             std::string name) {
  renameField(report, field, std::move(name), ChangeRunningTotalName);
}

void RenameParameterField(RDReportDefinition& report, RDPromptingVarFieldDefinition& field,
                          std::string name) {
  renameField(report, field, std::move(name), ChangeParameterName);
}

void RenameSQLExpressionField(RDReportDefinition& report, RDSQLExpressionFieldDefinition& field,
                              std::string name) {
  renameField(report, field, std::move(name), ChangeSQLExpressionName);
}

void SetSQLExpressionText(RDReportDefinition& report, RDSQLExpressionFieldDefinition& field,
                          std::string text) {
  // Takes the old text before it is replaced; listeners get it with the change, even if the new
  // text fails the check.
  FieldTextNotice notice(field, field.GetExpressionText());
  field.SetExpressionText(std::move(text));
  static_cast<void>(field.Check());  // It may still be faulty.
  report.Changed(ChangeSQLExpressionText, &notice);
}

void RenameFieldInGroupOrders(RDReportDefinition& report, std::string_view oldName, std::string_view newName,
                              FieldKind kind) {
  forEachGroupOptions(report,
                      [&](RDGroupOptions& group) { group.RenameInConditions(oldName, newName, kind); });
}

void RenameInGroupOrders(RDReportDefinition& report, std::string_view table, std::string_view oldColumn,
                         std::string_view newColumn) {
  forEachGroupOptions(
      report, [&](RDGroupOptions& group) { group.RenameColumnInConditions(table, oldColumn, newColumn); });
}

// ---- Rows and columns of cross-tabs

CrossTabNames::CrossTabNames(RDReportDefinition& report) : report_(report) {
  // The names are kept by the cross-tab's place in the list, and Follow pairs them by that place.
  // Between the two, no cross-tab may be added, removed or moved, nor may one gain rows or
  // columns.
  for (RDReportObject* object : report.GetCrossTabs())
    before_.push_back(dynamic_cast<CrossTabContents&>(*object).GetRowColumnNames());
}

// Fields may take each other's names, so the texts first have interim ones.
void CrossTabNames::Follow() const {
  const auto interimName = [](size_t group) {
    return "\x01" + std::to_string(group);
  };
  for (size_t i = 0; i < before_.size(); ++i) {
    const auto& crossTab = dynamic_cast<CrossTabContents&>(*report_.GetCrossTabs().at(i));
    const std::vector<std::string>& before = before_[i];
    const std::vector<std::string> now = crossTab.GetRowColumnNames();
    if (before == now) continue;
    std::unordered_set<const RDReportObject*> objects;
    crossTab.ForEachObject([&](RDReportObject& object) { objects.insert(&object); });
    std::vector<RDFormulaFieldDefinition*> formulas, compiled;
    for (RDFieldDefinition* field : report_.GetFieldManager().GetFields(FieldKind::Formula)) {
      auto* formula = static_cast<RDFormulaFieldDefinition*>(field);
      // Other formulas keep their texts, as do those without an owner object, since null is not in
      // the set.
      if (!objects.contains(formula->GetOwnerObject())) continue;
      formulas.push_back(formula);
      if (formula->IsCompiled()) compiled.push_back(formula);
    }
    // All groups must reach their interim names before one gets its final name. If A and B swap,
    // the first pass turns A into interim 0 and B into interim 1, and the second turns these into
    // B and A. Finishing group 0 first would give B, which group 1 would then turn back into A.
    for (const bool first : {true, false})
      for (size_t group = 0; group < now.size(); ++group) {
        if (before[group] == now[group]) continue;
        const std::string interim = interimName(group);
        FLRenameVisitor visitor(first ? interim : now[group], first ? before[group] : interim,
                                *report_.GetFieldManager().GetFormulaInterface());
        for (RDFormulaFieldDefinition* formula : formulas) visitor.AddFormula(formula);
        visitor.Run();
      }
    // Waits for both passes, as the texts hold interim names in between. Formulas that were not
    // compiled before are left so.
    for (RDFormulaFieldDefinition* formula : compiled) static_cast<void>(formula->Compile());
  }
}

}  // namespace vr
