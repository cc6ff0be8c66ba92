// The attributes of a graph, and what follows from its type.
#pragma once
#include "charts/chart/chart_types.h"
#include "charts/interface/chart_bridge_api.h"
#include "model/enums.h"

namespace vr {

constexpr bool HasAxes(ChartTypeCode type) {
  return type.kind != ChartKind::ThreeD && type.kind != ChartKind::Pie;
}
constexpr bool IsThreeD(ChartTypeCode type) {
  return type.kind == ChartKind::ThreeD;
}
constexpr bool IsPie(ChartTypeCode type) {
  return type.kind == ChartKind::Pie;
}
bool HasBars(ChartTypeCode);    // also 3-D ones
bool HasPoints(ChartTypeCode);  // a scatter or bubble chart
bool HasSecondDataAxis(ChartTypeCode);

class GraphLook {
 public:
  explicit GraphLook(ChartGraph* graph) : graph_(graph) {}

  ChartTypeCode type() const { return get(chartAttribute::Type); }
  int16_t seriesCount() const;  // of those that are shown

  // Without an element, that of the whole chart.
  template <class Value>
  Value get(ChartAttribute<Value> attribute, ChartElement element = {}) const {
    Value value{};
    read(attribute.number, element, &value);
    return value;
  }
  int16_t getIndexed(ChartAttribute<ChartIndexedValue> attribute, int16_t index,
                     ChartElement element = {}) const {
    ChartIndexedValue value{.index = index};
    read(attribute.number, element, &value);
    return value.value;
  }
  template <class Value>
  void set(ChartAttribute<Value> attribute, const std::type_identity_t<Value>& value,
           ChartElement element = {}) const {
    write(attribute.number, element, &value);
  }

 private:
  void read(int16_t number, const ChartElement&, void* value) const;
  void write(int16_t number, const ChartElement&, const void* value) const;

  ChartGraph* graph_;
};

// ---- Between the settings of a style and the records of the engine

// What a type and subtype are to the engine. Null if no graph stands for them.
struct GraphType {
  ChartTypes types;
  ChartTypeCode code;
  int16_t variant;
};
const GraphType* FindGraphType(ChartTypes);
ChartTypes ReadChartTypes(const GraphLook&);

// vrCustomNumberFormat leaves the record as the engine begins it, and stands for all that has no other
// number.
ChartNumberFormat BuildNumberFormat(VRNumberFormat);
VRNumberFormat ReadNumberFormat(const ChartNumberFormat&);

}  // namespace vr
