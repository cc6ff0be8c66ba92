// New names for a report's fields, in all formulas and group orders that name them.
#pragma once
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vr {

class RDFormulaFieldDefinition;
class RDPromptingVarFieldDefinition;
class RDReportDefinition;
class RDRunningTotalFieldDefinition;
class RDSQLExpressionFieldDefinition;
enum class FieldKind : int16_t;

// Runs a change that gives things other names, and nothing else. What the report has read stays. Nothing
// compiles meanwhile, so the caller does it afterwards. `tables` has the new names by the former ones.
void ChangeNames(RDReportDefinition&, const std::function<void()>& change,
                 const std::map<std::string, std::string>& tables = {});

void RenameFormulaField(RDReportDefinition&, RDFormulaFieldDefinition&, std::string name);
void RenameRunningTotalField(RDReportDefinition&, RDRunningTotalFieldDefinition&, std::string name);
void RenameParameterField(RDReportDefinition&, RDPromptingVarFieldDefinition&, std::string name);
void RenameSQLExpressionField(RDReportDefinition&, RDSQLExpressionFieldDefinition&, std::string name);
void SetSQLExpressionText(RDReportDefinition&, RDSQLExpressionFieldDefinition&, std::string);

// Renames fields in the formulas by which groups are ordered, and tells nobody.
void RenameFieldInGroupOrders(RDReportDefinition&, std::string_view oldName, std::string_view newName,
                              FieldKind);
void RenameInGroupOrders(RDReportDefinition&, std::string_view table, std::string_view oldColumn,
                         std::string_view newColumn);

// What the formulas in cross-tabs call their rows and columns. One without an alias is called by its field,
// and the formulas must follow when that has another name.
class CrossTabNames {
 public:
  explicit CrossTabNames(RDReportDefinition&);
  void Follow() const;  // The fields have their new names.

 private:
  RDReportDefinition& report_;
  std::vector<std::vector<std::string>> before_;  // of each cross-tab
};

}  // namespace vr
