// The inner groups of a chart are its series. Two that are called alike are two groups all the same.
#include "charts/values/charted.h"
#include "client/Application.h"
#include "client/Database.h"
#include "client/DatabaseFieldDefinitions.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FieldObject.h"
#include "client/Report.h"
#include "client/Section.h"
#include "orders/report_parts.h"
#include "report/sources/record_reader.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/read_report.h"
#include "support/sample_database.h"

using namespace vr;

// The chart shows the largest amount of each inner group. In the first case 0.055 and 0.0575 are
// both written 0.06, yet two lines remain: 10 for the one, and 50, the larger of 30 and 50, for
// the other. In the second case OSLO under B takes the spelling Oslo, which came first, and so
// both countries share one series.
TEST_CASE(
    "Series of groups that are called alike stay apart, and those that differ in letter case come together") {
  const client::Application application = client::Application::create();
  const struct {
    std::string type, rows, values;  // country, series, the largest amount
  } cases[] = {{"double precision", "('A', 0.055, 10), ('A', 0.0575, 30), ('A', 0.0575, 50)",
                "A|0.06|10.00\nA|0.06|50.00\n"},
               {"varchar(10)", "('A', 'Oslo', 10), ('B', 'OSLO', 50)", "A|Oslo|10.00\nB|Oslo|50.00\n"}};
  for (const auto& c : cases) {
    // The type is put into the table's definition, so the same column holds numbers in one case
    // and text in the other.
    const SampleDatabase shop(BackEnd::Sqlite, "CREATE TABLE O(Country varchar(10), Rate " + c.type +
                                                   ", Amount double precision); INSERT INTO O VALUES " +
                                                   c.rows);
    const client::Report report = newReport(application, "V");
    const client::DatabaseTables tables = report.Database().Tables();
    tables.Add("O", {}, {}, {}, "XQSODBC.DLL", shop.server());
    // The number of groups so far is the place of the next one, so Country becomes group 0 and
    // Rate group 1 within it.
    for (const char* name : {"Country", "Rate"})
      report.AddGroup(int16_t(report.NumberOfGroup()), tables[1].Fields().GetItemByName(name), vrGCAnyValue,
                      vrAscendingOrder);
    band(report, "D", kLine).AddFieldObject("{O.Amount}", 0, 0);
    RDReportDocument& document = documentOf(report.get());
    RDReportDefinition& definition = *document.GetReportDefinition();
    auto data = std::make_unique<RDGroupValueGridDefinition>(definition);
    // The outer group goes first; the second condition, Rate, is the one that gives the series.
    for (uint16_t i = 0; i < 2; ++i)
      data->AddConditionOptions(definition.GetGroupAreaPair(i)->GetGroupOptions());
    RDFieldDefinition* amount = nullptr;
    RDSummaryFieldDefinition* most = nullptr;
    must(definition.GetFieldManager().FindFieldByName("O.Amount", amount));
    // Level 2 is the inner group, which GetGroupAreaPair counts as 1. The maximum has to belong to
    // it to give one value for each series.
    must(definition.GetFieldManager().GetGroupSummaryField(definition.GetAreaPairForLevel(2),
                                                           {amount, vrSTMaximum}, most));
    data->AddSummaryField(*most);
    insertChart(definition, 0, std::move(data));
    DataSourceUse source;
    must(readReport(document, source));
    auto reader = makeRef<DSRecordReader>(*source);
    must(reader->Open({}));
    CHECK(valuesOf(*reader) == c.values);
  }
}
