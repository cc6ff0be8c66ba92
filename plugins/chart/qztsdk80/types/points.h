// Values that stand where two numbers say: markers, or bubbles whose area is a third number. Data with only
// one number for each group stand above the groups.
#pragma once
#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {

class Points : public ChartType {
 public:
  explicit Points(bool areBubbles) : areBubbles_(areBubbles) {}
  Axes axes(const ChartGraph&, const ShownData&) const override;
  void draw(Plot&) const override;
  LegendKey legendKey() const override { return areBubbles_ ? LegendKey::Box : LegendKey::Marker; }
  std::vector<LabelText> legendTexts(const ChartGraph&, const ShownData&) const override;

 private:
  bool areBubbles_;
};

}  // namespace vr::chartEngine
