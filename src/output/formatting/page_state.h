// Where formatting stood before a section. The state of a page is that of its first section: enough to format
// the page again at any time.
#pragma once
#include <algorithm>

#include "formula/variables/snapshot.h"
#include "formula/variables/value_set.h"
#include "report/sources/record_reader.h"

namespace vr {

class RDSection;
class SharedValueArray;

// What does not change while the sections of one record are formatted.
struct PFRecordState : RefCounted {
  uint32_t GetNumber() const { return position.records[1].number; }  // of the current record, from 0

  RecordPosition position;
  // The running totals, which have counted this record. Null if the report has none.
  std::shared_ptr<const SharedValueArray> runningTotals;
};

// The variables before the formulas of a section, and of those above it in its area.
struct PFVariablesAbove : RefCounted {
  PFVariablesAbove(Ref<FLVariableValueSet> before, Ref<const PFVariablesAbove> above)
      : before(std::move(before)), above(std::move(above)) {}
  const Ref<FLVariableValueSet> before;
  const Ref<const PFVariablesAbove> above;
};

// Many are taken on a page and nearly all dropped with it, so this is kept small.
struct PFSectionStart {
  RDSection* section = nullptr;       // Null at the beginning of the report.
  Ref<const PFRecordState> record;    // Null at the beginning of the report.
  Ref<FLVariableValueSet> variables;  // Those with which the page begins.
  Ref<const PFVariablesAbove> above;  // Null for the first section of an area.
  uint16_t copy = 0;                  // Which copy of the details it is, from 0.
  Ref<const GroupStart> groups;       // how those around it began, where something needs that
  // Set for a section that goes on: its formulas start from these again, and all else from `variables`.
  Ref<FLVariableValueSet> forFormulas;
};

// How much further down than in the design the edges of an object stand, since something above it has grown.
struct PFMove {
  const RDReportObject* object = nullptr;
  int32_t top = 0, bottom = 0;
};
inline PFMove FindMove(const std::vector<PFMove>& moves, const RDReportObject& object) {
  const auto found = std::ranges::find(moves, &object, &PFMove::object);
  return found == moves.end() ? PFMove{&object} : *found;
}

// The page's number restarts when pageInNumbering is 1, the next page's when restartNumbering is set.
class PFPageState : public FLVariableSnapshot {
 public:
  PFPageState() : FLVariableSnapshot(1) {}  // Makes the state of the first page.
  PFPageState(After after, const PFPageState& previous) : FLVariableSnapshot(after, previous) {}

  PFSectionStart start;
  int32_t resumeOffset = 0;  // the height of that section on earlier pages; its objects have split states
  std::vector<PFMove>
      moves;  // of that section's objects, lines and boxes, in this order, that are still to come
  uint32_t recordCount = 0;  // The records formatted up to the end of this page.
};

}  // namespace vr
