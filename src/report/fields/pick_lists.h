// The lists in which the designer offers fields.
#pragma once
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "database/access/table_info.h"
#include "framework/base/error.h"

namespace vr {

class RDFieldDefinition;
class RDFieldManager;

struct FieldListItem {
  enum Kind { Blank, Heading, ReportFieldsHeading, Field, Table, OlapTable, Column } kind;
  std::string text;  // with its indentation; a table's name between rules, and " " for a blank line
  RDFieldDefinition* field = nullptr;
  std::string table;      // the alias, also of a column's table
  DBColumnInfo column;    // It may have no field yet.
  bool expanded = false;  // The table's columns were listed.
};
using FieldList = std::vector<FieldListItem>;

struct FieldListOptions {
  bool indent = false, bareNames = false;  // with a tab before the names; without their prefixes
  // Offers only what can be used while records are read: no summaries, no running totals, and of the formulas
  // those that are evaluated then. `allowBeforeReading` adds formulas that are known before.
  bool restrict = false;
  // `cubeFields` offers the fields of cubes, except those with a time series among their members. `unused`
  // offers the formulas that nothing uses.
  bool memoAndBinary = false, cubeFields = false, unused = false, sqlExpressions = false;
  // The last two limit the formulas by the time of their evaluation, also without `restrict`.
  bool allowBeforeReading = false, excludeWhilePrinting = false, requireWhileReading = false;
  bool noRunningTotals = false, groupNames = false, parameters = false;
  bool noReportFields = false, noSummaries = false;
  bool collapseTables = false;  // Five and more tables are listed without their columns.
  bool olapTables = false;      // Cubes are listed as OlapTable items.
  std::string ownCube;          // This cube is exempt from olapTables.
};

// Each operation appends to the list.
class FieldListBuilder {
 public:
  FieldListBuilder(RDFieldManager& fields, FieldList& list, const FieldListOptions& options = {})
      : fields_(fields), list_(list), options_(options) {}

  void AddHeading(uint32_t textId, bool blankFirst, size_t position = SIZE_MAX);
  void AppendDatabaseFieldItems();
  void AppendFormulaFieldItems();
  void AppendRunningTotalFieldItems();
  void AppendSQLExpressionFieldItems();
  void AppendReportFieldItems();  // With a heading, all of the above that the options offer.
  void AppendSummaryFieldItems();
  void AppendParameterFieldItems();
  void AppendParameterSection();  // The same with a heading; nothing without parameters.
  void AppendGroupNameFieldItems(bool blankFirst);
  void AppendSpecialVarFieldItems(bool blankFirst);
  void AppendSpecialFieldsSection(bool blankFirst);  // both of the above
  // The report's fields and summaries. Its formulas are those that are used, and evaluated while records are
  // read.
  void BuildRecordFieldList();
  // What the options offer of the report's fields, also formulas that nothing uses; then its tables.
  ErrorCode BuildFieldListWithDatabase();
  ErrorCode BuildFieldList();  // the report's tables and their columns
  void BuildFieldListFromTables(std::span<const DBTableInfo>);
  ErrorCode AppendColumnItems(std::string_view table);  // the columns alone, also of a collapsed table
  // As BuildFieldListWithDatabase, but with one table alone; with `byLocation`, also under its other aliases.
  ErrorCode BuildFieldListForTable(std::string_view table, bool byLocation);

 private:
  std::string indented(std::string text) const;
  void appendField(std::string text, RDFieldDefinition&);
  void appendByName(std::span<RDFieldDefinition* const>);
  void appendColumns(const std::string& table, std::span<const DBColumnInfo>, bool ofCube);
  ErrorCode getTables(std::vector<DBTableInfo>&) const;
  ErrorCode buildWithTables(const std::function<void(std::vector<DBTableInfo>&)>& choose);

  RDFieldManager& fields_;
  FieldList& list_;
  FieldListOptions options_;
};

}  // namespace vr
