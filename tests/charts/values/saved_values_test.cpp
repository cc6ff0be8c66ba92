#include "charts/values/charted.h"
#include "report/sources/data_source_manager.h"
#include "support/kept_report.h"

using namespace vr;

namespace {

// Whoever holds the data source keeps its records.
void readRecords(KeptReport& report, DataSourceUse& source) {
  RDReportDocument& document = report.document();
  DSDataSourceManager& manager = *document.GetDataSourceManager();
  DSDataSourceBase* found = nullptr;
  must(manager.GetDataSource(*document.GetParameterSets()[0]->Find(document), found));
  source.Set(found);
  must(manager.PrepareDataSources(found, {}));
  must(found->ReadAllRecords(nullptr));
}

std::string readValues(KeptReport& report, DataSourceUse& source) {
  readRecords(report, source);
  auto reader = makeRef<DSRecordReader>(*source);
  must(reader->Open({}));
  return valuesOf(report, *reader);
}

void insertCharts(KeptReport& report) {
  report.addGroup(report.field("O.Country"));
  report.addGroup(report.field("O.City"));
  insertChart(report, 0, ofGroups(report, 0, 2));
  auto records = ofDetails(report, report.field("O.Amount"));
  records->SetForEachRecord(true);
  insertChart(report, 1, std::move(records));
  auto cities = ofDetails(report, report.field("O.Amount"), vrSTMaximum);
  addCondition(report, *cities, "O.City", vrDescendingOrder);
  insertChart(report, 1, std::move(cities), false);
  insertChart(report, 0, ofCrossTab(report, GridLayout::Rows, true), false);
}

}  // namespace

TEST_CASE("Charts of a report that is saved with its data need no database") {
  KeptReport report;
  insertCharts(report);
  DataSourceUse source;
  readRecords(report, source);
  auto savedBefore = std::make_unique<KeptReport>(report.save());  // before anybody has asked for a chart
  const std::string values = readValues(report, source);
  CHECK(std::ranges::count(values, '\n') > 40);
  report.emptyDatabase();
  CHECK(readValues(*savedBefore, *std::make_unique<DataSourceUse>()) == values);
  savedBefore = nullptr;
  for (FileFormat format : {FileFormat::Current, FileFormat::Older})
    for (bool withTotals : {false, true}) {
      CAPTURE(int(format));
      CAPTURE(withTotals);
      KeptReport opened(report.save(format, withTotals));
      opened.emptyDatabase();
      DataSourceUse saved;
      CHECK(readValues(opened, saved) == values);
    }
}
