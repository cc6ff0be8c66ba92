#include "charts/values/object_instance.h"

namespace vr {

RDChartStyle* DSChartInstance::GetChartStyle() const {
  return ownStyle_ ? ownStyle_.get() : GetChartObject().GetChartStyle();
}

void DSChartInstance::SetOwnStyle(Ref<RDChartStyle> style) {
  if (GetChartObject().GetPlacementLevel().value_or(0) || !GetChartObject().GetDefinition())
    ownStyle_ = std::move(style);
  else
    GetChartObject().GetChartDefinition()->SetChartStyle(std::move(style));
}

}  // namespace vr
