/*
 * Keeps the data settings of charts, to be read back after a group or grid has gone and returned.
 * The two public keep methods only choose which charts are meant; keepIf walks the sections and
 * stores a location and a snapshot for each. restore finds the charts by location alone, so
 * sections and objects must stand in their old places again before it is called.
 */
#include "report/commands/groups/kept_chart_data.h"

#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/needs/charts.h"

namespace vr {
namespace {

constexpr int32_t kGroupData = 1;  // as AnalysisContents::GetDataKind answers it

}  // namespace

ErrorCode KeptChartData::keep(const RDReportDefinition& report) {
  return keepIf(report, [](const AnalysisContents& chart) { return chart.GetDataKind() == kGroupData; });
}

ErrorCode KeptChartData::keepOfGrid(const RDReportObject& grid) {
  return keepIf(*grid.GetReportDefinition(),
                [&](const AnalysisContents& chart) { return chart.GetShownGrid() == &grid; });
}

ErrorCode KeptChartData::keepIf(const RDReportDefinition& report,
                                const std::function<bool(const AnalysisContents&)>& isMeant) {
  // A second call replaces what the first one kept.
  kept_.clear();
  const std::vector<RDSection*>& sections = report.GetSections();
  for (size_t i = 0; i < sections.size(); ++i)
    for (const auto& object : sections[i]->GetObjects()) {
      const auto* chart = dynamic_cast<const AnalysisContents*>(object.get());
      if (!chart || !isMeant(*chart)) continue;
      Kept& kept = kept_.emplace_back();
      sections[i]->FindElement(*object, kept.location);
      // This is the index among all sections of the report, which restore uses to find the section
      // again.
      kept.location.section = uint16_t(i);
      if (auto e = kept.data.write(report, [&](QMArchive& archive) { return chart->StoreData(archive); }))
        return e;
    }
  return 0;
}

ErrorCode KeptChartData::restore(const RDReportDefinition& report) const {
  for (const Kept& kept : kept_) {
    const RDSection* section = kept.location.section < report.GetSections().size()
                                   ? report.GetSections()[kept.location.section]
                                   : nullptr;
    // One null covers three cases: no such section, nothing at that place, or an object that is no
    // chart.
    auto* chart = dynamic_cast<AnalysisContents*>(section ? section->GetElement(kept.location) : nullptr);
    if (!chart) return QMSetError(error::notSupported);
    if (auto e = kept.data.read(report, [&](QMArchive& archive) { return chart->LoadData(archive); }))
      return e;
  }
  return 0;
}

}  // namespace vr
