// Pies and doughnuts. Each group is one, and the series are its slices: as large as their values, whatever
// the sign.
#pragma once
#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {

class Pies : public ChartType {
 public:
  enum Count : uint8_t { First, All, AllInProportion };  // of the groups; each as large as its sum
  explicit Pies(Count count, double hole = 0) : count_(count), hole_(hole) {}
  static constexpr double kHole = .5;  // of a doughnut's radius
  void draw(Plot&) const override;
  bool legendListsSeries(const ChartGraph&) const override { return true; }
  std::vector<LabelText> legendTexts(const ChartGraph&, const ShownData&) const override;

 private:
  int groupsShown(const ShownData&) const;
  Count count_;
  double hole_;
};

}  // namespace vr::chartEngine
