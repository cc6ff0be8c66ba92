// High and low, and also open and close, of each group: the first series have them in this order.
#pragma once
#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {

class Ranges : public ChartType {
 public:
  Axes axes(const ChartGraph&, const ShownData&) const override;
  void draw(Plot&) const override;
  LegendKey legendKey() const override { return LegendKey::Own; }
  void drawOwnKey(Plot&, const ChartElement&, const RectF&) const override;
  std::vector<LabelText> legendTexts(const ChartGraph&, const ShownData&) const override;
};

}  // namespace vr::chartEngine
