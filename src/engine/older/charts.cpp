//   chart   0x103A   size of the graph (32 bits), unused, second level, type, [arrangement, least and
//                    greatest number of the data axis (two doubles)]
//           field   [0x103C graph]   0x103B eight texts
//
// The graph is one of the chart engine that the older designer had. If ours does not know it, the chart gets
// that of a new one of its type.
//
// Over groups, the arrangement is the number of conditions, 1 or 2. Over a cross-tab it is a GridLayout.
#include "charts/chart/chart_object.h"
#include "charts/chart/older_charts.h"
#include "charts/data/group_value_grid.h"
#include "charts/interface/chart_interface.h"
#include "engine/older/converter.h"
#include "engine/older/next_record.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

constexpr size_t kWholeDescription = 28;

// In the order of the record. Two of its texts are repeated later, and the later ones hold.
constexpr std::optional<ChartText> kStoredTexts[] = {
    ChartText::Title, ChartText::Subtitle,    ChartText::Footnote,  std::nullopt,
    std::nullopt,     ChartText::GroupsTitle, ChartText::DataTitle, ChartText::SeriesTitle,
};

void takeTexts(ChartStyleSettings& settings, std::string_view record) {
  older::Texts texts(record);
  for (ChartTitle& title : settings.titles) title.isDefault = false;
  for (const std::optional<ChartText> which : kStoredTexts) {
    std::string text = texts.next();
    if (which) settings.SetTitle(*which, std::move(text));
  }
}

// Answers whether the style has the stored graph. The records are read in any case.
bool readGraph(QMTLVFile& stream, uint32_t size, RDChartStyle& style) {
  DSChartInterface* chart = style.SelectGraph();
  const bool isKnown = size && chart && !chart->LoadGraphFromRecord(size, stream);
  while (older::isNext(stream, older::kChartGraph))
    if (stream.SkipRecord()) break;
  if (!isKnown) return false;
  chart->ApplyLegendSettings();
  chart->ReadChartStyle(style.settings);
  return true;
}

}  // namespace

ErrorCode RDLegacyReportConverter::ReadChart(QMTLVFile& stream, std::string_view description,
                                             RDSection& section, std::unique_ptr<RDGraphicObject>& object) {
  ByteReader in(description);
  const auto graphSize = in.number<uint32_t>();
  in.number<uint16_t>();  // unused
  const bool isSubdivided = in.number<uint16_t>() < kOneLevel;
  const std::optional<ChartTypes> types = chartTypesOfOlderReport(in.number<uint16_t>());
  if (!in.ok()) return QMSetError(error::invalidTlvRecord);
  if (!types) return QMSetError(error::notSupported);
  // The shorter form ends before the arrangement.
  const bool isWhole = description.size() >= kWholeDescription;
  const uint16_t arrangement = isWhole ? in.number<uint16_t>() : uint16_t(GridLayout::ColumnsByRows);
  const double minimum = isWhole ? in.number<double>() : 0, maximum = isWhole ? in.number<double>() : 0;

  RDFieldDefinition* field = nullptr;
  std::string name, texts;
  if (ReadFieldReference(stream, field, name)) field = nullptr;  // The chart can do without it.
  auto style = makeRef<RDChartStyle>(report_);
  const bool hasGraph = readGraph(stream, graphSize, *style);
  if (auto e = older::readRecord(stream, older::kTitlesOfChart, texts)) return e;

  ChartStyleSettings& settings = style->settings;
  settings.types = *types;
  if (!hasGraph) {
    settings.ResetAxisOptions();
    style->LoadTemplateForType();
  }
  takeTexts(settings, texts);
  ChartValueAxis& data = settings.axis(StyleAxis::Data);
  if (takeOlderBounds(data, minimum, maximum) && !hasGraph) data.autoRange = data.minimum >= data.maximum;
  style->ApplyToGraph();

  auto grid = std::make_unique<RDGroupValueGridDefinition>(report_);
  grid->SetStoredConditionCount(isWhole ? std::clamp<uint16_t>(arrangement, 1, 2) : isSubdivided ? 2 : 1);
  if (auto* summary = dynamic_cast<RDSummaryFieldDefinition*>(field)) grid->AddSummaryField(*summary);
  style->ApplyDataLayout(*grid);
  auto chart = std::make_unique<RDChartObject>(
      section, makeRef<RDChartDefinition>(report_, std::move(grid), std::move(style)));
  charts_.push_back({chart.get(), arrangement, isSubdivided});
  object = std::move(chart);
  return 0;
}

ErrorCode RDLegacyReportConverter::FinishCharts() {
  for (const ImportedChart& chart : charts_) {
    if (auto e = chart.object->UpdateAfterChange()) return e;
    // The field may be summarized for another group than those that are shown.
    auto* grid = dynamic_cast<RDGroupValueGridDefinition*>(chart.object->GetValueGridDefinition());
    if (grid) grid->FollowGroups();
  }
  return 0;
}

}  // namespace vr
