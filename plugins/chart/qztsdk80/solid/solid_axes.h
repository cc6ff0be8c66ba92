// The box in which a solid chart's data stand: its walls with their grid lines, and the texts along its
// edges.
#pragma once
#include <functional>

#include "plugins/chart/qztsdk80/solid/view.h"
#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {

struct SolidNames;
struct SolidNumbers;

class SolidAxes {
 public:
  // Gives the plot its frame within the area, and its scale.
  SolidAxes(Plot&, const RectF& area);
  const View& view() const { return view_; }
  void drawBehind(Plot&) const;  // the walls and the grid lines
  void drawBefore(Plot&) const;  // the texts

 private:
  enum Detail : uint8_t { Nothing, Labels, Titles };  // Titles: labels too
  struct BoxText {
    ChartElement element;
    Text text;
  };
  void fit(Plot&, const RectF& area, Detail);
  void addNames(const Plot&, const SolidNames&, const RectF& area, Detail);
  void addNumbers(const Plot&, const SolidNumbers&, const RectF& area, Detail);
  void addLines(Plot&, ChartAttribute<ChartIndexedValue>, ChartAxis, int count,
                const std::function<std::array<Place3, 2>(double)>&) const;
  View view_;
  std::vector<BoxText> texts_;
};

}  // namespace vr::chartEngine
