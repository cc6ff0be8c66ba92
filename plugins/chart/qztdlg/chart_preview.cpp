#include "plugins/chart/qztdlg/chart_preview.h"

#include "platform/base/units.h"
#include "platform/draw/dc.h"

namespace vr::chartDialogs {
namespace {

constexpr int kChartInches = 5;  // So wide is a chart in most reports.
constexpr int kMargin = 4;       // pixels
constexpr Color kPaper = rgb(255, 255, 255), kEdge = rgb(160, 160, 160);

}  // namespace

void ChartPreview::OnPaint(CDC& dc) {
  const Rect all = GetClientRect();
  dc.FillSolidRect(all, kEdge);
  dc.FillSolidRect({all.left + 1, all.top + 1, all.right - 1, all.bottom - 1}, kPaper);
  const Rect place{all.left + kMargin, all.top + kMargin, all.right - kMargin, all.bottom - kMargin};
  if (place.width() <= 0 || place.height() <= 0) return;

  // As wide as in a report, which makes texts and lines smaller with the chart.
  constexpr int32_t kWidth = kChartInches * kTwipsPerInch;
  const ChartPort port{dc.handle(), {kWidth, std::max(kWidth * place.height() / place.width(), 1)}};
  ChartDrawing* drawing = chart_.drawing();
  // Drawing notes in a graph where things stand, so it is done with another copy.
  const OwnGraph drawn(chartBridge::Clone_TIFFGraph(chart_.graph()));
  const int state = dc.SaveDC();
  chartBridge::DESetPortInfo(drawing, &port, ChartPortMode::Device);
  chartBridge::DESetDestRect(drawing, &place);
  chartBridge::DrawBegin(drawing);
  chartBridge::RecalcLegend(drawing, drawn.get());
  chartBridge::DrawTheGraph(drawing, drawn.get(), 1, 1, 1);  // All callers pass 1, 1, 1.
  chartBridge::DrawEnd(drawing);
  chartBridge::DESetPortInfo(drawing, nullptr, ChartPortMode::Device);  // lets go of the context
  dc.RestoreDC(state);
}

}  // namespace vr::chartDialogs
