// How a chart looks: its settings, and the graph of the chart engine that draws it. Charts and undo share a
// style; a drawing that looks different has its own.
//
// chart_style.cpp has the bodies, chart_style_rules.cpp those of the settings, chart_style_stream.cpp the
// stored forms.
#pragma once
#include <memory>

#include "charts/chart/chart_style_settings.h"
#include "framework/base/object.h"
#include "framework/base/ref.h"

namespace vr {

class DSChartInterface;
class QMDocBase;
class RDChartGraphHolder;
class RDReportDefinition;
class RDValueGridDefinitionBase;
struct ChartGraph;
struct StoredChartStyle;

// What is left to do before the next drawing. DSChartInterface says what each is: ApplyLegendSettings,
// Measure, FixAxisTitle and PlaceDefaultElements.
struct PendingChartWork {
  bool applyLegend = false, measure = false, fixAxisTitle = false, placeElements = false;
  explicit operator bool() const { return applyLegend || measure || fixAxisTitle || placeElements; }
};

class RDChartStyle : public QMObject, public RefCounted {
 public:
  explicit RDChartStyle(RDReportDefinition&);
  RDChartStyle(const RDChartStyle&);  // The copy has its own id, and shares the graph.
  ~RDChartStyle() override;

  ChartStyleSettings settings;  // The graph has them after ApplyToGraph.
  PendingChartWork pending;

  RDReportDefinition& GetReportDefinition() const { return report_; }
  // Names the stream of its graph. No other style of the document has it.
  uint32_t GetId() const { return id_; }
  void TakeNewId();
  // Takes over how the other style looks, and titles for those that are empty. Only tests call it.
  void TakeSettingsFrom(const RDChartStyle&);

  // ---- The graph. Without the chart engine there is none, and these do nothing.
  ChartGraph* GetGraph() const;  // null if there is none
  const Ref<RDChartGraphHolder>& GetGraphHolder() const { return graph_; }
  void SetGraphHolder(Ref<RDChartGraphHolder>);
  ErrorCode CreateGraph();     // Answers error::notSupported without the engine.
  void DetachGraph();          // Gives it a copy of its graph, which no other style shares.
  void ApplyToGraph();         // Gives it the settings.
  void LoadTemplateForType();  // Gives it the look that charts of the type begin with.
  // To be called after the type or the data have changed; see DSChartInterface::ApplyDataLayout.
  void ApplyDataLayout(const RDValueGridDefinitionBase&);
  // The document's interface, with this graph as its current one; null if there is no interface.
  DSChartInterface* SelectGraph() const;

  // ---- Stored forms. Without an interface, and where the graph cannot be stored, they answer
  // error::notSupported. A graph that cannot be read gives way to that of a new chart of the type. Without
  // the engine, a graph is stored again as it was read.
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  static ErrorCode ReadFromStream(QMTSLVStream&, Ref<RDChartStyle>&);
  ErrorCode StoreToArchive(QMArchive&) const;
  static ErrorCode ReadFromArchive(QMArchive&, RDReportDefinition&, Ref<RDChartStyle>&);
  // Takes that id, and all that the graph says which an older report stored under it. If there is none, it
  // loads the template of its type and answers false.
  bool LoadOlderGraph(uint32_t id);

 private:
  struct Unnumbered {};  // for a style that is read: it has the id under which it was stored
  RDChartStyle(RDReportDefinition&, Unnumbered);
  const std::shared_ptr<DSChartInterface>& engine() const;  // null without one
  bool loadGraph(QMDocBase&, uint32_t id, bool packed);
  ErrorCode saveGraph(QMDocBase&, bool olderFormat) const;
  template <class Source>
  static ErrorCode readFrom(Source&, RDReportDefinition&, Ref<RDChartStyle>&);
  ErrorCode load(QMTSLVStream&);
  ErrorCode load(QMArchive&);
  void take(const StoredChartStyle&);

  RDReportDefinition& report_;
  uint32_t id_ = 0;
  Ref<RDChartGraphHolder> graph_;
  std::string graphFile_;  // what was stored of the graph, if there is no engine to read it
};

}  // namespace vr
