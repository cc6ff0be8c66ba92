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
  // Does the change, and keeps what it alters besides the field. Faulty formulas that it mends compile. A
  // change that fails must leave the field as it was; then they are so too, and its error is the answer.
  ErrorCode keepDuring(const RDFieldDefinition&, const std::function<ErrorCode()>& change);
  // The same while a field comes, which faulty formulas may have missed.
  ErrorCode keepDuringArrival(RDReportDefinition&, const std::function<ErrorCode()>& make);
  ErrorCode restore(RDReportDefinition&) const;  // Call it once the field is as it was.

 private:
  ErrorCode keepDuring(RDReportDefinition&, std::vector<const RDFieldDefinition*> leaders,
                       const std::function<ErrorCode()>& change);

  struct Total {
    Snapshot changed;  // finds it again as it is after the change
    std::optional<Snapshot> second;
    VRSummaryType operation;
    uint16_t parameter;
    FieldType type;
  };
  struct Shown {
    ObjectLocation location;
    int32_t index;  // among the fields of a text
    FieldType type;
    Snapshot format;
    std::string toolTip;
    std::vector<HighlightCondition> highlighting;
  };
  std::vector<Total> totals_;
  std::vector<Shown> shown_;
  std::vector<int32_t> groupConditions_;
  KeptCharts charts_;
  FaultyFormulas faulty_;
};

}  // namespace vr
