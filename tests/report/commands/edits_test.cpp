// Random edits, undone and redone. VR_SEEDS=FIRST-LAST runs some of them again, or many more.
#include "support/edits/edits.h"

#include <doctest/doctest.h>

#include "support/seeds.h"

namespace vr {

TEST_CASE("undo gives back the report as it was stored, and redo the changed one") {
  constexpr size_t kSteps = 60;
  forEachSeed(seedsUpTo(30), [](uint32_t seed) {
    const std::vector<EditStep> steps = randomSteps(seed, kSteps);
    for (const EditedKind kind : kEditedKinds)
      if (!runEdits(kind, steps).empty()) FAIL_CHECK(explainFailure(kind, steps));
  });
}

}  // namespace vr
