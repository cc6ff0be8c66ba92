/*
 * Holds the engine for as long as the interface lives, together with one selection list and one
 * drawing environment, and hands out graphs. NewGraph and CloneGraph answer null until Initialize
 * has loaded the engine. The current graph is only pointed to: the destructor leaves it alone, so
 * its holder has to give it to FreeGraph.
 */
#include "charts/interface/chart_interface.h"

#include <atomic>

#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "report/needs/charts.h"
#include "text_ids.h"

namespace vr {
namespace {

std::atomic<uint32_t> lastInterface = 0;

}  // namespace

void createChartInterface(std::shared_ptr<DSChartInterface>& made) {
  made = std::make_shared<DSChartInterface>();
  made->Initialize();
}

DSChartInterface::DSChartInterface() : number_(++lastInterface) {}

DSChartInterface::~DSChartInterface() {
  // This body runs before the members go, so engine_ still holds the engine while both objects are
  // given back.
  if (selection_) chartBridge::Select_FreeList(selection_);
  if (drawing_) chartBridge::FreeDrawEnvPtr(drawing_);
}

void DSChartInterface::Initialize() {
  if (engine_) return;
  engine_.emplace();  // It stays loaded from the first moment on.
  if (!chartBridge::LoadChartEngine()) {
    engine_.reset();
    QMMessageBoxIds(textId::chartErrorCaption, textId::chartLibraryNotFound, MB_ICONEXCLAMATION);
    return;
  }
  chartBridge::LoadChartDialogs();
  selection_ = chartBridge::Select_AllocList();
  drawing_ = chartBridge::AllocDrawEnvPtr(0, 0);
}

// ---- Graphs

ChartGraph* DSChartInterface::NewGraph() {
  constexpr int16_t kUsualSize = 20;
  if (!engine_) return nullptr;
  graph_ = chartBridge::AllocGraphPtr();
  if (!graph_) return nullptr;
  ChartDataInfo info{};
  chartBridge::GetGraphDataInfo(graph_, &info);
  std::fill(std::begin(info.cleared), std::end(info.cleared), 0);
  info.isNew = 1;
  chartBridge::SetGraphDataInfo(graph_, &info);
  setDataSize(kUsualSize, kUsualSize);
  return graph_;
}

ChartGraph* DSChartInterface::CloneGraph(ChartGraph* graph) {
  return engine_ && graph ? chartBridge::Clone_TIFFGraph(graph) : nullptr;
}

void DSChartInterface::FreeGraph(ChartGraph* graph) {
  if (!graph) return;
  // Cleared before the graph goes, so that later calls find null here and not a freed graph.
  if (graph_ == graph) graph_ = nullptr;
  chartBridge::FreeGraphPtr(graph);
}

}  // namespace vr
