// The texts beside the values of a chart: of one series, or of all. Pies keep them in attributes of their
// own.
#pragma once
#include "charts/interface/graph_look_api.h"

namespace vr::chartDialogs {

class ValueLabels {
 public:
  explicit ValueLabels(GraphLook look, int16_t series = kAllChartSeries) : look_(look), series_(series) {}

  bool shows(ChartValueLabel what) const { return shown() & what; }  // kLabelValue or kLabelName
  void show(ChartValueLabel, bool on) const;
  // For whoever has changed the number format: pies tell parts instead of amounts when it is a percentage.
  void followFormat() const { write(shown()); }

 private:
  int16_t shown() const;
  void write(int16_t labels) const;

  GraphLook look_;
  int16_t series_;
};

}  // namespace vr::chartDialogs
