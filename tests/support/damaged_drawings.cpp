/*
 * Damages one saved stream of a report with charts and then opens, prints and saves that report.
 * The sound storage is built once, with customized chart drawings in it, and stays unchanged; each
 * input works on a copy. A runtime error counts as a proper refusal, while a failure in the
 * preparation aborts.
 */
#include "support/damaged_drawings.h"

#include "charts/values/drawings.h"
#include "report/sources/data_source_manager.h"
#include "support/charted_report.h"
#include "support/damaged_report.h"

namespace vr {
namespace {

// One chart of the report, and one for each country, of which each has been changed.
ComPtr<IStorage> savedDrawings() {
  ChartedReport report;
  report.addChart(report.section(AreaKind::Report), report.style());
  RDChartObject& ofCountry = report.addChart(report.section(AreaKind::Group), report.style());
  report.pages();
  DataSourceUse source;
  report.readRecords(source);
  auto& instances = static_cast<DSObjectInstanceManager&>(
      report.document().GetDataSourceManager()->GetObjectInstanceManager());
  auto reader = makeRef<DSRecordReader>(*source);
  // The walk goes record by record, so a country with several records has its drawing fetched and
  // given the same values several times.
  for (must(reader->Open({})); !reader->IsEndOfData(); must(reader->ReadNextForPage())) {
    Ref<DSObjectInstance> drawing;
    must(instances.GetInstance(*reader, ofCountry, drawing));
    static_cast<DSChartInstance&>(*drawing).dataRange = {1, 2, 3, 4};
    static_cast<DSChartInstance&>(*drawing).SetOwnStyle(report.style({ChartType::Pie, ChartSubtype::Pie}));
    drawing->customized = true;
  }
  return report.saveForHost();
}

}  // namespace

void openDamagedDrawings(const uint8_t* data, size_t size) {
  // Built at the first call and shared by the later ones, as making a whole report for each input
  // would be slow.
  static const ComPtr<IStorage> whole = savedDrawings();
  if (!size) return;
  // The lowest bit of the first byte chooses: 3 takes the first name, 4 the second.
  const std::string name = streamNamed(*whole, data[0] % 2 ? "AnalysisGridsStream" : "ObjectInstancesStream");
  const ComPtr<IStorage> damaged = newStorage();
  if (name.empty() || failed(whole->CopyTo(*damaged))) abort();
  // The first byte is used up by the choice, so the changes start at the second.
  replaceStream(*damaged, name, withChanges(bytesOfStream(*whole, name), {data + 1, size - 1}));
  try {
    ChartedReport report(damaged);
    report.pages();
    report.saveForHost();
  } catch (const std::runtime_error&) {
    // What is refused does no harm.
  }
}

}  // namespace vr
