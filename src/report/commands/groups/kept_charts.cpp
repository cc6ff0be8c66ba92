#include "report/commands/groups/kept_charts.h"

#include "report/bands/placed_objects.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/needs/charts.h"

namespace vr {
namespace {

constexpr int32_t kGroupData = 1;  // as AnalysisContents::GetDataKind answers it

// Whether the chart still shows what was kept, so that it need not be read. One that follows the report's
// groups is always read, for only that brings back its conditions.
bool showsTheSame(const RDReportDefinition& report, const AnalysisContents& chart, const Snapshot& data) {
  if (chart.GetDataKind() == kGroupData) return false;
  Snapshot now;
  return !now.write(report, [&](QMArchive& archive) { return chart.StoreData(archive); }) && now == data;
}

}  // namespace

ErrorCode KeptChart::keep(const RDReportDefinition& report, const AnalysisContents& chart) {
  if (auto e = data_.write(report, [&](QMArchive& archive) { return chart.StoreData(archive); })) return e;
  return instances_.write(report, [&](QMArchive& archive) { return chart.SaveInstances(archive); });
}

ErrorCode KeptChart::restore(const RDReportDefinition& report, AnalysisContents& chart) const {
  // Reading makes the formulas anew that order the groups. Over a faulty field they would not know the field.
  if (auto e = showsTheSame(report, chart, data_)
                   ? chart.DiscardValues()
                   : data_.read(report, [&](QMArchive& archive) { return chart.LoadData(archive); }))
    return e;
  return instances_.read(report, [&](QMArchive& archive) { return chart.LoadInstances(archive); });
}

ErrorCode KeptCharts::keep(const RDReportDefinition& report) {
  return keepIf(report, [](const AnalysisContents& chart) { return chart.GetDataKind() == kGroupData; });
}

ErrorCode KeptCharts::keepOfGrid(const RDReportObject& grid) {
  return keepIf(*grid.GetReportDefinition(),
                [&](const AnalysisContents& chart) { return chart.GetShownGrid() == &grid; });
}

ErrorCode KeptCharts::keepIf(const RDReportDefinition& report,
                             const std::function<bool(const AnalysisContents&)>& isMeant) {
  kept_.clear();
  const std::vector<RDSection*>& sections = report.GetSections();
  for (size_t i = 0; i < sections.size(); ++i)
    for (const auto& object : sections[i]->GetObjects()) {
      const auto* chart = dynamic_cast<const AnalysisContents*>(object.get());
      if (!chart || !isMeant(*chart)) continue;
      KeptChart kept;
      if (auto e = kept.keep(report, *chart)) {
        if (e == error::notSupported) continue;
        return e;
      }
      ObjectLocation location;
      sections[i]->FindElement(*object, location);
      location.section = uint16_t(i);
      kept_.emplace_back(location, std::move(kept));
    }
  return 0;
}

ErrorCode KeptCharts::restore(const RDReportDefinition& report) const {
  for (const auto& [location, kept] : kept_) {
    auto* chart = dynamic_cast<AnalysisContents*>(GetObjectAtLocation(report, location));
    if (!chart) return QMSetError(error::notSupported);
    if (auto e = kept.restore(report, *chart)) return e;
  }
  return 0;
}

}  // namespace vr
