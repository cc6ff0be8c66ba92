// A chart in the content of a page:
//
//   63 { common, index of its picture, tool tip, second text }
#include "output/formatting/analysis/formatted_chart.h"

#include "charts/interface/chart_interface.h"
#include "framework/draw/draw_context.h"
#include "output/formatting/formatted_section.h"
#include "output/formatting/objects/page_content_writer.h"

namespace vr {
namespace {

// Draws a chart through the engine that its style selects, and asks the same engine what lies at a
// point. Another group may use the same chart instance, so drawing and both point queries go
// through bind, which hands over this object's grid first. DrawPicture does not bind: it draws
// with the data that the engine already has, so drawAnalysis binds before calling it.
constexpr uint16_t kChartPictureTag = 63;

// Where a point of a drawn chart falls does not depend on the device.
struct ChartMeasuring {
  // The context is built on dc, so dc must stay declared first: members are initialised in that
  // order.
  CDC dc = CDC::forMeasuring();
  QMDrawContext context{dc};
};

}  // namespace

ErrorCode RDChartObject::CreateFormattedObject(std::unique_ptr<PFFormattedObject>& result, DSRecordReader&) {
  return guarded([&] { result = std::make_unique<PFFormattedChartObject>(*this); });
}

ErrorCode PFFormattedChartObject::bind(DSChartInterface*& engine) const {
  const RDChartStyle* style = chart().GetChartStyle();
  engine = style ? style->SelectGraph() : nullptr;
  if (!engine) return QMSetError(error::notSupported);
  // The grid goes in before SetData, or the engine could be given the chart with another group's
  // numbers.
  chart().SetValueGrid(grid_);
  return engine->SetData(&chart());
}

ErrorCode PFFormattedChartObject::drawAnalysis(QMDrawContext& context, const Rect& place) {
  // A pending style has its graph prepared before bind selects one.
  if (RDChartStyle* style = chart().GetChartStyle(); style && style->pending)
    chart().GetChartObject().PrepareGraph(context, place, *style);
  DSChartInterface* engine = nullptr;
  if (auto e = bind(engine)) return e;
  return DrawPicture(context, place);
}

ErrorCode PFFormattedChartObject::DrawPicture(QMDrawContext& context, const Rect& place) {
  const RDChartStyle* style = instance_ ? chart().GetChartStyle() : nullptr;
  DSChartInterface* engine = style ? style->SelectGraph() : nullptr;
  if (!engine) return QMSetError(error::notSupported);
  engine->Draw(context, place);
  return 0;
}

ErrorCode PFFormattedChartObject::findDataPoint(const Rect& place, Point point,
                                                std::optional<DataPoint>& hit) const {
  // In other areas, such as details or page headers, the answer is 0 and `hit` stays as it came.
  const AreaKind area = GetSection()->GetAreaKind();
  if (area != AreaKind::Report && area != AreaKind::Group) return 0;
  DSChartInterface* engine = nullptr;
  if (auto e = bind(engine)) return e;
  ChartMeasuring measuring;
  if (const auto cell = engine->HitTestTooltip(measuring.context, point, place))
    hit = {cell->group, cell->series};
  return 0;
}

ErrorCode PFFormattedChartObject::describePoint(const Rect& place, Point point, std::string& text) const {
  const RDChartStyle* style = chart().GetChartStyle();
  // A graph that no type stands for has no tip.
  if (!style || style->settings.types.type == ChartType::Unlisted) return 0;
  DSChartInterface* engine = nullptr;
  if (auto e = bind(engine)) return e;
  ChartMeasuring measuring;
  // A miss is no error: it empties the text and still answers 0.
  if (!engine->GetTooltipText(measuring.context, point, place, text)) text.clear();
  return 0;
}

ErrorCode PFFormattedChartObject::Save(PageContentWriter& stream, Point offset) {
  return savePicture(stream, kChartPictureTag, offset);
}

}  // namespace vr
