// The entries of the library. Each prompt opens the dialog with its own pages. VR_CHART_DIALOG_ENTRIES says
// what the parameters without a name are.
#include "platform/window/window.h"
#include "plugins/chart/qztdlg/chart_dialog.h"
#include "plugins/chart/qztdlg/pages/angle_page.h"
#include "plugins/chart/qztdlg/pages/axis_pages.h"
#include "plugins/chart/qztdlg/pages/data_page.h"
#include "plugins/chart/qztdlg/pages/option_pages.h"
#include "plugins/chart/qztdlg/pages/series_page.h"
#include "plugins/chart/qztdlg/pages/text_page.h"
#include "plugins/chart/qztdlg/pages/titles_page.h"
#include "plugins/chart/qztdlg/pages/type_page.h"

namespace vr {

// Each entry in the list becomes a declaration with C linkage and default visibility. The
// definitions further down repeat the same parameters and so inherit both. A definition whose
// parameters differ from the list would be a separate C++ overload, and the exported name would
// stay undefined.
#define VR_DECLARE_EXPORT(Answer, name, ...) \
  extern "C" __attribute__((visibility("default"))) Answer name(__VA_ARGS__);
VR_CHART_DIALOG_ENTRIES(VR_DECLARE_EXPORT)
#undef VR_DECLARE_EXPORT

namespace chartDialogs {
namespace {

// Called just for a selection that is not null; without one, the chart's `selected` keeps its
// default value.
ChartElement firstOf(ChartSelection* selection) {
  ChartElement element;
  chartBridge::Select_GetFirstItem(selection, &element);
  return element;
}

// `pagesFor` makes the pages for the edited copy, which takes the graph's place when the user accepts it.
template <class MakePages>
ChartDialogAnswer prompt(HWND parent, ChartGraph** graph, ChartSelection* selection,
                         MakePages pagesFor) noexcept {
  // The function is noexcept, so whatever may throw, from copying the graph to running the dialog,
  // has to stay inside this block.
  try {
    if (!graph || !*graph) return kChartDialogCancelled;
    // The pages change this copy alone. Each early return destroys it, so cancelling needs no
    // undo.
    EditedChart chart(*graph);
    if (!chart.graph()) return kChartDialogCancelled;
    if (selection) chart.selected = firstOf(selection);
    // The dialog is a temporary that dies with this condition, while `chart` lives on to the end
    // of the block. The pages can therefore keep their reference to it.
    if (ChartDialog(windowFrom(parent), chart, pagesFor(chart)).DoModal() != IDOK)
      return kChartDialogCancelled;
    // The copy is stored in *graph before the old graph is freed, so the caller's pointer never
    // refers to freed memory. After release() the destructor of `chart` frees just the drawing
    // environment.
    chartBridge::FreeGraphPtr(std::exchange(*graph, chart.release()));
    return kChartDialogAccepted;
  } catch (...) {  // No exception leaves the library. The caller's graph is as it was.
    return kChartDialogCancelled;
  }
}

// The fold runs from left to right, so the pages stand in the order of the template arguments.
template <class... Pages>
ChartPages makePages(EditedChart& chart) {
  ChartPages all;
  (all.push_back(std::make_unique<Pages>(chart)), ...);
  return all;
}

// The pages depend on the type that the chart has when the dialog opens: one page for all axes in
// 3-D, otherwise one for the first data axis and perhaps another for the second.
ChartPages makeAxisPages(EditedChart& chart) {
  if (IsThreeD(chart.type())) return makePages<SolidAxesPage>(chart);
  ChartPages all;
  all.push_back(std::make_unique<DataAxisPage>(chart, DataAxis::First));
  if (HasSecondDataAxis(chart.type())) all.push_back(std::make_unique<DataAxisPage>(chart, DataAxis::Second));
  return all;
}

}  // namespace
}  // namespace chartDialogs

using namespace chartDialogs;

// All that the dialogs need is in the library's own resources.
ChartDialogAnswer InitPelmetDialog(void*, uint32_t, const char*, const char*, int32_t) {
  return kChartDialogAccepted;
}
void SetRedrawMode(int32_t) {}  // The preview always follows.

ChartDialogAnswer PromptDataAnalyzerDialog(HWND parent, HWND, ChartGraph** graph, int32_t, int32_t*,
                                           int32_t) {
  return prompt(parent, graph, nullptr, makePages<DataPage>);
}
ChartDialogAnswer PromptChartTypesDialog(HWND parent, HWND, ChartGraph** graph, int32_t offered, int32_t*,
                                         int32_t) {
  // TypePage needs the offered types besides the chart, which makePages cannot pass on, so the
  // lambda carries them.
  return prompt(parent, graph, nullptr, [=](EditedChart& chart) {
    ChartPages all;
    all.push_back(std::make_unique<TypePage>(chart, ChartTypesOffered(offered)));
    return all;
  });
}
ChartDialogAnswer PromptChartOptionsDialog(HWND parent, HWND, ChartGraph** graph, ChartDrawing*,
                                           ChartSelection* selection, int32_t, int32_t*, int32_t) {
  return prompt(parent, graph, selection, makePages<OptionsPage, LegendPage, LabelsPage>);
}
ChartDialogAnswer PromptSeriesOptionsDialog(HWND parent, HWND, ChartGraph** graph, ChartDrawing*,
                                            ChartSelection* selection, int32_t, int32_t*, int32_t) {
  return prompt(parent, graph, selection, makePages<SeriesPage>);
}
ChartDialogAnswer PromptGridScaleDialog(HWND parent, HWND, ChartGraph** graph, ChartDrawing*,
                                        ChartSelection* selection, int32_t, int32_t, int32_t*, int32_t) {
  return prompt(parent, graph, selection, makeAxisPages);
}
// The selection comes before the drawing here, the other way round than in the entries above.
ChartDialogAnswer PromptFormattingDialog(HWND parent, HWND, ChartGraph** graph, ChartSelection* selection,
                                         ChartDrawing*, int32_t*, int32_t) {
  return prompt(parent, graph, selection, makePages<TextPage>);
}
ChartDialogAnswer Prompt3DViewAnglePresetDialog(HWND parent, HWND, ChartGraph** graph, int32_t*, int32_t) {
  return prompt(parent, graph, nullptr, makePages<AnglePage>);
}
ChartDialogAnswer PromptTitleDialog(HWND parent, HWND, ChartGraph** graph, ChartDrawing*, int32_t*, int32_t) {
  return prompt(parent, graph, nullptr, makePages<TitlesPage>);
}

}  // namespace vr
