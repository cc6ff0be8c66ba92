// What the attributes of a graph say of its data axes.
#pragma once
#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {

struct DataAxis {
  ChartAttribute<ChartAxisLines> lines;
  ChartAttribute<ChartValueRange> range;
  ChartAttribute<int16_t> needsNoZero;
  ChartAttribute<ChartNumberFormat> format;
  ChartObject labels, title;
  Title titleText;
  ChartAttribute<int16_t> showTitle;
};
extern const DataAxis kDataAxes[2];  // `axis` below is a row of it

Scale dataScale(const Plot&, size_t axis, int mostDivisions);
ChartNumberFormat labelFormat(const Plot&, size_t axis);

}  // namespace vr::chartEngine
