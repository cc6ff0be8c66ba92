/*
 * Keeps what a cut object leaves for the next page as an entry of a variable snapshot, found again
 * by its report object. Copying and destruction are defined here because they need
 * RDParagraphArray complete.
 */
#include "output/formatting/objects/split_state.h"

#include "report/text/paragraph_array.h"

namespace vr {

PFSplitState::PFSplitState(const RDReportObject* key, int32_t offset)
    : FLSubreportEntry(key), offset(offset) {}
PFSplitState::PFSplitState(const PFSplitState&) = default;
PFSplitState::~PFSplitState() = default;

const PFSplitState* findSplitState(const FLVariableSnapshot* state, const RDReportObject& object) {
  // An entry of another kind under the same key also gives null.
  return state ? dynamic_cast<const PFSplitState*>(state->FindSubreport(&object)) : nullptr;
}

void addSplitState(FLVariableSnapshot& state, const PFSplitState& split) {
  state.AddSubreport(std::make_unique<PFSplitState>(split));
}

}  // namespace vr
