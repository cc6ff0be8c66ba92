// Random edits of reports in which every third one is about an OLAP grid.
#include "support/edits/edits.h"
#include "support/seeds.h"
#include "support/test_pch.h"

namespace vr {

TEST_CASE("Undo gives back a report with OLAP grids as it was stored") {
  const std::vector<EditRow> rows = allEdits();
  const auto first = uint32_t(std::ranges::find(rows, olapEdits()[0].make, &EditRow::make) - rows.begin());
  forEachSeed(seedsUpTo(20), [&](uint32_t seed) {
    std::vector<EditStep> steps = randomSteps(seed, 60);
    for (size_t i = 0; i < steps.size(); i += 3)
      steps[i].action =
          steps[i].action % 5 + 5 * (first + steps[i].action / 5 % uint32_t(olapEdits().size()));
    if (runEdits(EditedKind::New, steps).empty()) return;
    FAIL_CHECK(explainFailure(EditedKind::New, steps));
  });
}

}  // namespace vr
