// What follows a field's new name or type by itself, and would not come back with the old one: the operations
// of summaries over it, the conditions of its groups, what charts show of it, and the formats and tool tips
// of the objects and texts that show it, also in grids. Formulas may compile that were faulty.
#pragma once
#include <functional>
#include <optional>

#include "report/commands/fields/formula_texts.h"
#include "report/commands/groups/kept_charts.h"
#include "report/commands/snapshot.h"
#include "report/fields/summary_field.h"
#include "report/objects/field_object.h"

namespace vr {

class FieldFollowers {
 public:
  // Does the change, and keeps what it alters besides the field. Faulty formulas that it mends are compiled.
  // A change that fails must leave the field as it was. Then all that follows the field is as it was too, and
  // the change's error is the answer.
  ErrorCode keepDuring(const RDFieldDefinition&, const std::function<ErrorCode()>& change);
  // The same while a new field is made: faulty formulas that name it may compile from then on.
  ErrorCode keepDuringArrival(RDReportDefinition&, const std::function<ErrorCode()>& make);
  // `takeBack` makes the field as it was, unless that has been done. Formulas compile meanwhile, so the totals
  // that they name have their former operations by then.
  ErrorCode restore(RDReportDefinition&, const std::function<ErrorCode()>& takeBack = {}) const;

 private:
  ErrorCode keepDuring(RDReportDefinition&, std::vector<const RDFieldDefinition*> leaders,
                       const std::function<ErrorCode()>& change);

  struct Total {       // A summary or running total that the change has altered.
    Snapshot changed;  // How it is after the change. Undo finds it by that.
    // The rest is from before the change.
    std::optional<Snapshot> second;  // the second field of its operation
    VRSummaryType operation;
    uint16_t parameter;
    FieldType type;
  };
  struct Shown {  // How an object or a text showed such a field before the change.
    ObjectLocation location;
    int32_t index;  // among the fields of a text
    FieldType type;
    Snapshot format;
    std::string toolTip;
    std::vector<HighlightCondition> highlighting;
  };
  std::vector<Total> totals_;
  std::vector<Shown> shown_;
  std::vector<int32_t> groupConditions_;  // of the report's groups, then of those in its cross-tabs
  KeptCharts charts_;
  FaultyFormulas faulty_;
};

}  // namespace vr
