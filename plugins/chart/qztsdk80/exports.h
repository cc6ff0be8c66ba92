// Declares the entries for the files that define them. A definition is an entry only if its parameters are
// those that are declared here. VR_CHART_ENGINE_ENTRIES says what the parameters without a name are.
#pragma once
#include "charts/interface/chart_engine_api.h"
#include "plugins/chart/qztsdk80/graph.h"

namespace vr {

#define VR_DECLARE_EXPORT(Answer, name, ...) \
  extern "C" __attribute__((visibility("default"))) Answer name(__VA_ARGS__);
VR_CHART_ENGINE_ENTRIES(VR_DECLARE_EXPORT)
#undef VR_DECLARE_EXPORT

// Runs the body of an entry, and answers `failed` when it throws.
template <class Answer, class Body>
Answer answer(Answer failed, Body body) noexcept {
  try {
    return body();
  } catch (...) {
    return failed;
  }
}
// Runs an entry that changes something, and answers whether it has succeeded.
template <class Body>
ChartStatus attempt(Body body) noexcept {
  return answer(kChartFailed, [&] {
    body();
    return kChartDone;
  });
}

}  // namespace vr
