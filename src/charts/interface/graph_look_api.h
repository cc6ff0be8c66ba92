// The attributes of a graph, and what follows from its type: for us and for the chart engine's dialogs.
#pragma once
#include "charts/interface/chart_bridge_api.h"
#include "model/enums.h"
#include "platform/draw/font.h"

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
bool HasSizes(ChartTypeCode);   // a bubble chart: a third value is the size of each point
bool HasSecondDataAxis(ChartTypeCode);

class GraphLook {
 public:
  explicit GraphLook(ChartGraph* graph) : graph_(graph) {}

  ChartTypeCode type() const { return get(chartAttribute::Type); }
  int16_t seriesCount() const;  // of those that are shown

  // An attribute of an element; without an element, of the whole chart.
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

// ---- Numbers and fonts, as the rest of the system knows them

// vrCustomNumberFormat leaves the record as the engine begins it, and stands for all that has no other
// number.
ChartNumberFormat BuildNumberFormat(VRNumberFormat);
// The first format of the graph's values that has a currency.
std::optional<ChartNumberFormat> FindCurrencyFormat(const GraphLook&);
VRNumberFormat ReadNumberFormat(const ChartNumberFormat&);

// The font of an element's texts, with its height in pixels of a screen that has 96 in an inch. The drawing
// tells how long the graph's units are.
void SetElementFont(ChartGraph*, ChartDrawing*, ChartObject, const LOGFONT&);
void GetElementFont(ChartGraph*, ChartDrawing*, ChartObject, LOGFONT&);  // Without the engine it stays.

}  // namespace vr
