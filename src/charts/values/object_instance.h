// One drawing of a chart or a map: that of a group, or of the report. It keeps what belongs to this drawing
// alone; its numbers are those that were last bound to it.
//
// object_instance.cpp has the bodies, drawings.h what finds an instance again. Pages hold the instances that
// they show.
#pragma once
#include <array>
#include <optional>
#include <string>
#include <vector>

#include "charts/chart/chart_object.h"
#include "charts/maps/map_object.h"

namespace vr {

class DSObjectInstance : public QMRefObject {
 public:
  explicit DSObjectInstance(RDAnalysisObject& object) : object_(object) {}

  RDAnalysisObject& GetObject() const { return object_; }
  const DSAnalysisGrid* GetValueGrid() const { return grid_.get(); }  // null until one is bound
  virtual void SetValueGrid(Ref<DSAnalysisGrid> grid) { grid_ = std::move(grid); }

  std::vector<std::string> groupValues;  // The texts of the groups that it stands in, the outermost first.
  bool customized = false;  // Only those are saved.
  uint16_t stamp = 0;       // the data source's refresh number when it was last asked for

 protected:
  RDAnalysisObject& object_;

 private:
  Ref<DSAnalysisGrid> grid_;
};

class DSChartInstance : public DSObjectInstance {
 public:
  explicit DSChartInstance(RDChartObject& chart) : DSObjectInstance(chart) {}

  RDChartObject& GetChartObject() const { return static_cast<RDChartObject&>(object_); }
  RDChartStyle* GetChartStyle() const;  // its own, else the chart's
  // A chart of the report has one drawing: then the style becomes the chart's.
  void SetOwnStyle(Ref<RDChartStyle>);
  bool HasOwnStyle() const { return bool(ownStyle_); }

  std::optional<std::array<int16_t, 4>> dataRange;  // as the chart engine takes it

 private:
  Ref<RDChartStyle> ownStyle_;
};

}  // namespace vr
