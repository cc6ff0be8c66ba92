// Lines from value to value, with a marker at each.
#pragma once
#include "plugins/chart/qztsdk80/types/joined.h"

namespace vr::chartEngine {

class Lines : public Joined {
 public:
  using Joined::Joined;
  void draw(Plot&) const override;
  LegendKey legendKey() const override { return LegendKey::Line; }
};

}  // namespace vr::chartEngine
