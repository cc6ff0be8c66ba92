// The chart engine's dialogs, which change a copy of a style's graph.
#include "charts/chart/chart_style.h"
#include "charts/interface/chart_graph.h"
#include "charts/interface/chart_interface.h"
#include "charts/interface/graph_look.h"
#include "platform/base/enum_size.h"
#include "platform/draw/dc.h"
#include "platform/window/application.h"
#include "platform/window/window.h"

namespace vr {
namespace chartDialogs {

using namespace chartBridge;

// What a dialog gets besides its parent.
struct DialogCall {
  HWND parent;
  ChartGraph** graph;
  ChartDrawing *drawing, *ownDrawing;  // the whole screen, and where the chart was drawn last
  ChartSelection* selection;
  int32_t unused = 0;
};

using Prompt = ChartDialogAnswer (*)(DialogCall&);
constexpr Prompt kPrompts[] = {
    // by ChartDialog
    [](DialogCall& c) { return PromptDataAnalyzerDialog(c.parent, c.parent, c.graph, 0, &c.unused, 0); },
    [](DialogCall& c) {
      return PromptChartTypesDialog(c.parent, c.parent, c.graph, kTypesOfSameKind, &c.unused, 0);
    },
    [](DialogCall& c) {
      return PromptChartTypesDialog(c.parent, c.parent, c.graph, kAllChartTypes, &c.unused, 0);
    },
    [](DialogCall& c) {
      return PromptChartOptionsDialog(c.parent, c.parent, c.graph, c.drawing, c.selection, 1, &c.unused, 0);
    },
    [](DialogCall& c) {
      return PromptFormattingDialog(c.parent, c.parent, c.graph, c.selection, c.drawing, &c.unused, 0);
    },
    [](DialogCall& c) {
      return PromptSeriesOptionsDialog(c.parent, c.parent, c.graph, c.drawing, c.selection, 1, &c.unused, 0);
    },
    [](DialogCall& c) {
      return PromptGridScaleDialog(c.parent, c.parent, c.graph, c.drawing, c.selection, 0, 1, &c.unused, 0);
    },
    [](DialogCall& c) { return Prompt3DViewAnglePresetDialog(c.parent, c.parent, c.graph, &c.unused, 0); },
    [](DialogCall& c) { return PromptTitleDialog(c.parent, c.parent, c.graph, c.ownDrawing, &c.unused, 0); },
};
static_assert(std::size(kPrompts) == enumSize<ChartDialog>());

// A drawing on the whole screen, which a dialog measures by.
class ScreenDrawing {
 public:
  ScreenDrawing() : drawing_(AllocDrawEnvPtr(0, 0)) {
    const ChartPort port{screen_.handle(), {}};
    const Rect all{0, 0, GetSystemMetrics(SM_CXFULLSCREEN), GetSystemMetrics(SM_CYFULLSCREEN)};
    DESetPortInfo(drawing_, &port, ChartPortMode::Device);
    DESetDestRect(drawing_, &all);
  }
  ~ScreenDrawing() {
    DESetPortInfo(drawing_, nullptr, ChartPortMode::Device);
    FreeDrawEnvPtr(drawing_);
  }
  ScreenDrawing(const ScreenDrawing&) = delete;
  ChartDrawing* get() const { return drawing_; }

 private:
  CDC screen_ = CDC::forMeasuring();
  ChartDrawing* drawing_;
};

bool hasExtraValues(ChartType type) {
  const ChartTypeRow* row = findChartType(type);
  return row && row->points != ChartPoints::None;
}

}  // namespace chartDialogs

Ref<RDChartStyle> DSChartInterface::ShowOptionsDialog(ChartDialog dialog, CWnd* parent, RDChartStyle& style) {
  using namespace chartDialogs;
  namespace attribute = chartAttribute;
  if (size_t(dialog) >= std::size(kPrompts) || !style.GetGraph()) return {};
  // While the dialog is open, the style shows the copy, and others may draw their charts.
  const Ref<RDChartStyle> kept(&style);
  const Ref<RDChartGraphHolder> holder = style.GetGraphHolder();
  ChartGraph* copy = CloneGraph(holder->GetGraph());
  if (!copy) return {};
  ChartGraph* const own = std::exchange(holder->GetSlot(), copy);
  graph_ = edited_ = copy;
  if (dialog == ChartDialog::Titles) ApplyInstanceTitles(style.settings);  // Shows titles that were hidden.
  // Another chart may have been drawn last, and named its group.
  editedSubtitle_ = bound_.style == style.GetId() ? makeSubtitle(style.settings)
                                                  : style.settings.title(ChartText::Subtitle).text;
  setTitles(style.settings, *editedSubtitle_);
  const int16_t colouring = GraphLook(copy).get(attribute::Colouring);

  ChartDialogAnswer answer;
  {
    const ScreenDrawing screen;
    ChartSelection* selection = Select_DuplicateList(selection_);
    DialogCall call{parent ? parent->handle() : 0, &holder->GetSlot(), screen.get(), drawing_, selection};
    answer = kPrompts[size_t(dialog)](call);
    Select_FreeList(selection);
  }

  graph_ = std::exchange(holder->GetSlot(), own);
  edited_ = nullptr;
  Ref<RDChartStyle> changed;
  if (answer == kChartDialogAccepted) {
    const GraphLook graph(graph_);
    // The legend lists what the colours tell apart.
    if (const int16_t now = graph.get(attribute::Colouring); now != colouring)
      graph.set(attribute::LegendOfSeries, now != kColourByGroup);
    // The legend goes when the chart becomes a 3-D one, and comes back with a flat type.
    if (const bool isThreeD = IsThreeD(graph.type()); isThreeD != style.settings.types.IsThreeD())
      SetShowLegend(style.settings.showLegend && !isThreeD);
    changed = makeRef<RDChartStyle>(style);
    changed->SetGraphHolder(makeRef<RDChartGraphHolder>(shared_from_this(), graph_));
    ReadChartStyle(changed->settings);
    if (dialog == ChartDialog::Types)
      graph.set(attribute::HasExtraValues, hasExtraValues(changed->settings.types.type));
  } else {
    FreeGraph(graph_);
  }
  editedSubtitle_.reset();
  graph_ = own;
  return changed;
}

}  // namespace vr
