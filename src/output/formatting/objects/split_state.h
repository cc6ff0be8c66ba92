// What an object that is cut at the end of a page leaves for the next one. The page state keeps these by
// report object, in its list of objects that go on.
#pragma once
#include "formula/variables/snapshot.h"
#include "formula/variables/value_set.h"

namespace vr {

class RDParagraphArray;

// Also called PFObjectSplitState, PFFieldSplitState and PFTextContinuation.
struct PFSplitState : FLSubreportEntry {
  PFSplitState(const RDReportObject* key, int32_t offset);
  PFSplitState(const PFSplitState&);
  ~PFSplitState() override;

  int32_t offset;               // the height of the object that is printed so far
  bool atLine = false;          // If true, the text goes on as the next three say; else only the box does.
  uint32_t firstCharacter = 0;  // In bytes, for a value that is not laid out in paragraphs.
  uint32_t line = 0;            // The count of lines printed so far.
  Ref<RDParagraphArray> paragraphs, whole;  // The second is null, but where the first end in "…".
  uint32_t row = 0;                         // A grid goes on with that row of its values,
  bool isTorn = false;                      // and with the widths of one that was known to go on.
  // The heading of an OLAP grid: whether the next page has none, and what is left of one that was cut.
  bool headingDone = false;
  Ref<FLVariableSnapshot> heading;
  Ref<FLVariableValueSet> sharedAtStart;  // of a subreport: see OfSubreport
  Ref<FLVariableValueSet> variables;      // as they were before its formulas, if those change any
};

// Null without a state, and for an object that does not go on there.
const PFSplitState* findSplitState(const FLVariableSnapshot*, const RDReportObject&);
void addSplitState(FLVariableSnapshot&, const PFSplitState&);  // Replaces the state for the same object.

}  // namespace vr
