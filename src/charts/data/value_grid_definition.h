// Which data a chart or a map shows: values, and the conditions that split them. What the values of the first
// condition make are the groups; the values, or the second condition, make the series.
//
//   record 294   a detail grid's own values and conditions, over the records    detail_value_grid.h
//   record 287   the groups of the report below the object                      group_value_grid.h
//   record 290   what a cross-tab shows                                         cross_tab_value_grid.h
//   record 292   what an OLAP grid shows                                        olap_value_grid.h
#pragma once
#include <memory>

#include "framework/base/object.h"
#include "report/fields/field_walk.h"

namespace vr {

class RDAreaPair;
class RDReportDefinition;
class RDReportObject;
class RDSection;

enum class ValueGridKind : uint16_t { Detail, Group, CrossTab, Olap };  // as they are stored
// Which part of a cross-tab or an OLAP grid makes the groups, and which the series.
enum class GridLayout : int32_t {
  Rows,
  Columns,
  RowsByColumns,
  ColumnsByRows,
  None,  // A client has taken away what made the groups; then there is nothing to show.
};

class RDValueGridDefinitionBase : public QMObject {
 public:
  // Makes an empty definition.
  static ErrorCode CreateOfKind(ValueGridKind, RDReportDefinition&,
                                std::unique_ptr<RDValueGridDefinitionBase>&);
  // Reads a definition of any kind for the stream's report.
  static ErrorCode CreateFromStream(QMTSLVStream&, std::unique_ptr<RDValueGridDefinitionBase>&);

  RDReportDefinition& GetReportDefinition() const { return report_; }
  virtual ValueGridKind GetKind() const = 0;
  virtual size_t GetConditionCount() const = 0;
  virtual bool RemoveField(const RDFieldDefinition*) { return false; }  // as an AnalysisContents does
  virtual bool IsComplete() const { return true; }                      // false if a field is gone
  virtual bool UsesPrintTimeFields() const { return false; }            // Only tests ask this.
  virtual bool HasPercentageSummary() const { return false; }  // Only a detail grid asks this, of itself.
  // False if the values are gathered only when a page shows them, since some are evaluated while printing.
  virtual bool GathersDataWhileReading() const { return true; }
  // What a detail grid answers above. Nobody asks the other kinds, so that it does not matter what they
  // answer.
  virtual bool CanGatherDataWhileReading() const { return false; }
  virtual const RDReportObject* GetShownGrid() const { return nullptr; }  // the grid whose values it shows

  virtual void GetUsedFields(FieldCollector&, FieldWalk) const = 0;
  // Collects the formulas that order its conditions: those of groups with an order of their own, or the
  // others. Also called CollectHierarchyFields.
  virtual void CollectOrderFormulas(FieldCollector&, bool ownOrder) const {}

  // ---- Where the object stands. Its records are those of one group of that level.
  uint16_t GetPlacementLevel() const { return level_; }  // 0: the report; n: the n-th group
  virtual void SetPlacement(const RDAreaPair*);
  // The level of the groups of which the object shows one. A cross-tab may count those of more than one.
  virtual uint16_t GetShownLevel() const { return level_; }
  // Takes the number of the definition that owns this one.
  virtual void SetSerialId(uint16_t) {}

  // ---- Stored forms
  virtual ErrorCode ResolveAfterLoad() { return 0; }  // Call it once the areas and their objects are loaded.
  virtual ErrorCode StoreToArchive(QMArchive&) = 0;
  virtual ErrorCode LoadFromArchive(QMArchive&) = 0;

 protected:
  explicit RDValueGridDefinitionBase(RDReportDefinition& report) : report_(report) {}
  // Reads what follows the header of the kind's record.
  virtual ErrorCode LoadTSLVBody(QMTSLVStream&) = 0;

  RDReportDefinition& report_;
  uint16_t level_ = 0;
};

// What CreateOfKind calls for the kind Olap.
ErrorCode createOlapValueGrid(RDReportDefinition&, std::unique_ptr<RDValueGridDefinitionBase>&);

}  // namespace vr
