// Down to which level a report needs records. Each rule that finds something which the groups of a level do
// not tell raises it, at most to the details, which means that all records are read. Whether the database
// server forms the groups is seen when a run knows its parameters (DSDataSourceAnalysis::CanRead).
#pragma once
#include <functional>
#include <string_view>
#include <unordered_map>

#include "report/fields/field_walk.h"
#include "report/sources/level_range.h"

namespace vr {

class FLFormulaVariable;
class RDFormulaFieldDefinition;
class RDReportDefinition;

// What the areas of each level use.
struct GroupLevelUsage {
  explicit GroupLevelUsage(RDReportDefinition&);

  RDReportDefinition& report;
  uint16_t detailLevel;
  std::vector<FieldCollector> shownByLevel, fieldsByLevel;  // The second has also what groups rest on.
  std::vector<bool> breaksPagesByFormula;                   // by level
  // Whether something is shown only where the record before tells otherwise, or on a page's first record.
  std::vector<bool> comparesRecords;  // by level
  bool pageComparesRecords = false;
  FieldCollector pageFields;
  std::vector<const RDFieldDefinition*> conditionFields;  // The groups' fields, the outermost first.
  // For each variable, the deepest level at which a formula sets it.
  std::unordered_map<const FLFormulaVariable*, uint16_t> variableLevels;
  uint16_t sharedLevel = 0;  // The deepest one at which a formula sets what other reports may read.
  // For each user function with side effects, the deepest level at which it is called.
  std::unordered_map<uint16_t, uint16_t> sideEffectLevels;
  bool hasHandlers;          // While a client handles an event, it may ask for the value of any field.
  bool ordersOthers = true;  // "Others" shows the values that it has among all records.
};

enum class LevelPass {
  Queries,                       // the first pass
  QueriesWithoutServerGrouping,  // the first pass, with a server that cannot group
  Formatting,                    // the second pass: what must be gone through for each group
};
// Hears why a range became deeper. Only tests listen.
using LevelTrace = std::function<void(uint16_t level, std::string_view reason)>;
// Answers one range for each depth of drilling down that needs a query of its own. The last reaches the
// details.
LevelRanges ComputeLevelRanges(const GroupLevelUsage&, LevelPass, const LevelTrace& = {});

}  // namespace vr
