/*
 * Joins the data of a chart with its style and carries both through tagged records and archives.
 * The base class handles the data, and each path here treats data first and style second, so
 * saving and loading must keep the same order. After loading, ResolveAfterLoad also brings an old
 * form of detail data up to date.
 */
#include "charts/chart/chart_definition.h"

#include "charts/data/default_titles.h"
#include "charts/data/detail_value_grid.h"
#include "charts/data/grid_records.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

constexpr uint16_t kChartTag = 296, kChartEnd = 297;

}  // namespace

RDChartDefinition::RDChartDefinition(RDReportDefinition& report,
                                     std::unique_ptr<RDValueGridDefinitionBase> grid, Ref<RDChartStyle> style)
    : RDAnalysisObjectDefinition(&report, std::move(grid)), style_(std::move(style)) {}

void RDChartDefinition::UpdateStyleFromData() {
  if (style_ && GetValueGridDefinition()) updateDefaultTitles(style_->settings, *GetValueGridDefinition());
}

ErrorCode RDChartDefinition::ResolveAfterLoad() {
  if (auto e = RDAnalysisObjectDefinition::ResolveAfterLoad()) return e;
  UpgradeOldForm();
  return 0;
}

// A single pie has one value for each slice. When records did not yet tell of all records, one of several
// values showed these over all records, and its condition meant nothing.
void RDChartDefinition::UpgradeOldForm() {
  // The cast gives null for a missing grid as well as for one of another kind.
  auto* grid = dynamic_cast<RDDetailValueGridDefinition*>(GetValueGridDefinition());
  if (!grid || !grid->IsOldForm() || !style_ || !style_->settings.types.IsSinglePie()) return;
  if (grid->GetConditionCount() != 1 || grid->GetSummaryCount() < 2) return;
  bool summarizes = false;
  for (size_t i = 0; i < grid->GetSummaryCount(); ++i) summarizes |= grid->IsSummarized(i);
  // For example, one condition and three values, one of them summarized, become three values over
  // all records without a condition. If none is summarized, the grid stays as it is.
  if (!summarizes) return;
  grid->SetForAllRecords(true);
  grid->DeleteConditionOptions(0);
}

// ---- Records

ErrorCode RDChartDefinition::SaveTSLV(QMTSLVStream& stream) {
  // Tested before the first write, so that a refused chart leaves no half-written records in the
  // stream.
  if (!style_) return QMSetError(error::notSupported);
  if (auto e = writeEmptyRecord(stream, kChartTag, /*lengthSize=*/4)) return e;
  if (auto e = RDAnalysisObjectDefinition::SaveTSLV(stream)) return e;
  if (auto e = style_->SaveTSLV(stream)) return e;
  return writeEndMark(stream, kChartEnd);
}

uint16_t RDChartDefinition::GetFirstTag() const {
  return kChartTag;
}

ErrorCode RDChartDefinition::LoadTSLVBody(QMTSLVStream& stream) {
  // The opening record is empty, so it is closed before the records of the data are read.
  if (auto e = stream.EndReadRecord()) return e;
  if (auto e = LoadTSLV(stream)) return e;
  if (auto e = RDChartStyle::ReadFromStream(stream, style_)) return e;
  return readEndMark(stream, kChartEnd);
}

// ---- Archives

ErrorCode RDChartDefinition::StoreToArchive(QMArchive& archive) {
  // As in SaveTSLV, a chart without a style is refused before any data are written.
  if (!style_) return QMSetError(error::notSupported);
  if (auto e = RDAnalysisObjectDefinition::StoreToArchive(archive)) return e;
  return style_->StoreToArchive(archive);
}

ErrorCode RDChartDefinition::LoadFromArchive(QMArchive& archive, RDSection* section) {
  if (auto e = RDAnalysisObjectDefinition::LoadFromArchive(archive, section)) return e;
  return RDChartStyle::ReadFromArchive(archive, *report_, style_);
}

}  // namespace vr
