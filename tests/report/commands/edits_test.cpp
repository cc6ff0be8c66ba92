// Random edits, undone and redone.
#include "support/edits/edits.h"

#include <doctest/doctest.h>

namespace vr {

TEST_CASE("undo gives back the report as it was stored, and redo the changed one") {
  constexpr uint32_t kSeeds = 30;
  constexpr size_t kSteps = 60;
  for (EditedKind kind : kEditedKinds)
    for (uint32_t seed = 1; seed <= kSeeds; ++seed) {
      const std::vector<EditStep> steps = randomSteps(seed, kSteps);
      if (runEdits(kind, steps).empty()) continue;
      FAIL_CHECK("seed " << seed << ", " << explainFailure(kind, steps));
      break;
    }
}

}  // namespace vr
