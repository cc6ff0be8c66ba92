/*
 * Gives a chart style its default fonts and its graph, and hands the settings on to the chart
 * engine. Changes to the settings reach the graph only through ApplyToGraph. The engine interface
 * belongs to the report's document and works on one current graph, so calls that change a graph go
 * through SelectGraph first. Copies of a style share one graph holder until DetachGraph or
 * CreateGraph gives one of them another.
 */
#include "charts/chart/chart_style.h"

#include "charts/interface/chart_graph.h"
#include "charts/interface/chart_interface.h"
#include "framework/base/user_language.h"
#include "framework/options/options_store.h"
#include "platform/base/enum_size.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

constexpr int32_t kPixelsPerInch = 96, kPointsPerInch = 72;

struct DefaultFont {
  int32_t points;
  bool bold = false, italic = false;
};
constexpr DefaultFont kDefaultFonts[] = {
    // by ChartText
    {14, true}, {10}, {8, true, true}, {8, true}, {8, true}, {8, true}, {7}, {7}, {7}, {7},
};
// The rows are found by position, so a new ChartText needs its row at the same place.
static_assert(std::size(kDefaultFonts) == kChartTexts && kChartTexts == enumSize<ChartText>());

// The font of new texts, in Arial but for users whose language it cannot write.
void initFonts(ChartStyleSettings& settings) {
  const NewObjectFont& text = *GetNewObjectOptions().GetFontSlot(int(NewObjectFontSlot::Text));
  LOGFONT font;
  font.faceName = isUserLanguageJapanese() ? text.Face : "Arial";
  font.weight = text.Weight;
  font.italic = text.Italic;
  font.underline = text.Underline;
  font.strikeOut = text.StrikeOut;
  font.charSet = uint8_t(text.CharSet);
  font.pitchAndFamily = uint8_t(text.Pitch);
  for (size_t i = 0; i < kChartTexts; ++i) {
    const DefaultFont& row = kDefaultFonts[i];
    // Each text starts from a fresh copy, so bold or italic of one row does not carry over to the
    // next.
    LOGFONT& changed = settings.fonts[i] = font;
    // A negative height means the height of the characters without internal leading. Multiplying
    // first keeps precision until the division, which drops the fraction: 14 points give 14 * 96 /
    // 72 = 18, stored as -18.
    changed.height = -(row.points * kPixelsPerInch / kPointsPerInch);
    if (row.bold) changed.weight = 700;
    if (row.italic) changed.italic = true;
  }
}

}  // namespace

RDChartStyle::RDChartStyle(RDReportDefinition& report) : RDChartStyle(report, Unnumbered{}) {
  TakeNewId();
}

RDChartStyle::RDChartStyle(RDReportDefinition& report, Unnumbered) : report_(report) {
  initFonts(settings);
  static_cast<void>(CreateGraph());  // Without the engine it has none.
}

RDChartStyle::RDChartStyle(const RDChartStyle& other)
    : QMObject(other),
      RefCounted(other),
      settings(other.settings),
      pending(other.pending),
      report_(other.report_),
      graph_(other.graph_),
      graphFile_(other.graphFile_) {
  settings.elements.clear();  // They are only kept for the style that was stored with them.
  TakeNewId();
}

RDChartStyle::~RDChartStyle() = default;

void RDChartStyle::TakeNewId() {
  // Without a document the id stays as it was, which is 0 in a new or copied style.
  if (RDReportDocument* document = report_.GetDocument()) id_ = document->nextStreamId++;
}

void RDChartStyle::TakeSettingsFrom(const RDChartStyle& other) {
  for (size_t i = 0; i < kChartTitles; ++i) {
    ChartTitle& title = settings.titles[i];
    // A title that is empty on purpose, thus not a default one, is filled too; default titles stay
    // untouched.
    if (title.text.empty() && !title.isDefault) title.text = other.settings.titles[i].text;
  }
  // Assigns only the ChartLook part; types, titles and elements remain.
  static_cast<ChartLook&>(settings) = other.settings;
  if (settings.types == other.settings.types) static_cast<ChartTypeOptions&>(settings) = other.settings;
  TakeNewId();
  ApplyToGraph();
}

// ---- The graph

const std::shared_ptr<DSChartInterface>& RDChartStyle::engine() const {
  // Static because the function returns a reference, which must outlive the call.
  static const std::shared_ptr<DSChartInterface> kNone;
  RDReportDocument* document = report_.GetDocument();
  return document ? document->GetChartInterface() : kNone;
}

DSChartInterface* RDChartStyle::SelectGraph() const {
  DSChartInterface* chart = engine().get();
  // Another style of the document may have selected its own graph since, so select anew before
  // each use.
  if (chart) chart->SetGraph(GetGraph());
  return chart;
}

ChartGraph* RDChartStyle::GetGraph() const {
  return graph_ ? graph_->GetGraph() : nullptr;
}

void RDChartStyle::SetGraphHolder(Ref<RDChartGraphHolder> graph) {
  graph_ = std::move(graph);
}

ErrorCode RDChartStyle::CreateGraph() {
  const auto& chart = engine();
  ChartGraph* graph = chart ? chart->NewGraph() : nullptr;
  if (!graph) return QMSetError(error::notSupported);
  graph_ = makeRef<RDChartGraphHolder>(chart, graph);
  return 0;
}

void RDChartStyle::DetachGraph() {
  const auto& chart = engine();
  if (!chart || !GetGraph()) return;
  // If cloning fails, the style goes on sharing the old graph.
  if (ChartGraph* copy = chart->CloneGraph(GetGraph())) graph_ = makeRef<RDChartGraphHolder>(chart, copy);
}

void RDChartStyle::ApplyToGraph() {
  if (DSChartInterface* chart = SelectGraph()) chart->ApplyChartStyle(settings);
}

void RDChartStyle::LoadTemplateForType() {
  DSChartInterface* chart = SelectGraph();
  if (chart && settings.types.type != ChartType::Unlisted)
    chart->LoadTemplate(settings.types, settings.colorMode);
}

void RDChartStyle::ApplyDataLayout(const RDValueGridDefinitionBase& data) {
  if (DSChartInterface* chart = SelectGraph())
    chart->ApplyDataLayout(DSChartInterface::IsSingleBreakdown(data));
}

}  // namespace vr
