// Whatever the tables of the object model declare is there, and behaves.
#include "client/Application.h"
#include "client/Report.h"
#include "support/client.h"
#include "support/folder.h"
#include "support/full_report.h"
#include "support/hosted_report.h"
#include "walk.h"

using namespace vr;

namespace {

using Names = std::set<std::string>;

const Names kWaiting = {
    "IReport.PageEngine",         "IReport.ReportAlerts",    "IReport.ReportFormatStyle",
    "ISection.AddCrossTabObject", "ISection.AddGraphObject",
};
// Only some drivers can, and that of the tests is none of them.
const Names kOfDrivers = {
    "IDatabase.SetDataSource",       "IDatabaseTable.SetDataSource",
    "IDatabaseTable.SetPrivateData", "IDatabaseTables.AddStoredProcedure",
    "IDatabaseTables.Add",
};
const Names kAsksPeople = {"IReport.PrintOut", "IReport.Export", "IReport.PrinterSetup",
                           "IExportOptions.PromptForExportOptions"};

// These take objects or arrays, or only what goes with the value of another property.
const Names kNeedMore = {
    "IArea.DiscardOtherGroups",
    "IArea.GroupConditionField",
    "IArea.NumberOfTopOrBottomNGroups",
    "IArea.SpecifiedGroups",
    "IArea.TopOrBottomNSortField",
    "IParameterFieldDefinition.EditMask",
    "IParameterFieldDefinition.MinimumValue",
    "IRunningTotalFieldDefinition.EvaluateConditionFormula",
    "IRunningTotalFieldDefinition.EvaluateGroupNumber",
    "IRunningTotalFieldDefinition.ResetConditionFormula",
    "IRunningTotalFieldDefinition.ResetGroupNumber",
    "ISortField.Field",
    // what the machine or the server has
    "IDatabase.DictionaryLocation",
    "IFieldObject.DateCalendarType",
    "IReport.PerformGroupingOnServer",
    "IReport.SQLQueryString",
    // nobody can read them
    "IExportOptions.ExchangePassword",
    "IExportOptions.ODBCDataSourcePassword",
};

// For as long as the report is open.
bool isStored(const std::string& member) {
  static const Names kOfSession = {
      "IReport.DisplayProgressDialog",
      "IReport.EnableParameterPrompting",
      "IReport.FieldMappingType",
      "IReport.FormulaSyntax",
      "IReport.PerformGroupingOnServer",            // the server decides anew
      "IParameterFieldDefinition.EnableNullValue",  // only those of stored procedures keep it
  };
  return !kOfSession.contains(member) && !member.starts_with("IExportOptions.");
}

void design(TestReport& report) {
  fillReport(report);
  const NamedClient details(report.details());
  int32_t top = 0;
  for (const char* field : {"{Orders.Amount}", "{Customers.Name}", "{Orders.Date}", "{@Net}", "{#So far}"})
    REQUIRE(details.call("AddFieldObject", {field, 0, top += 300}) == S_OK);
  REQUIRE(details.call("AddBlobFieldObject", {"{Orders.Photo}", 1000, 0}) == S_OK);
  REQUIRE(details.call("AddTextObject", {"Caption", 2000, 0}) == S_OK);
  REQUIRE(details.call("AddLineObject", {0, 0, 2000, 0}) == S_OK);
  REQUIRE(details.call("AddBoxObject", {0, 0, 2000, 900}) == S_OK);
  REQUIRE(details.call("AddSubreportObject", {"Inner", 0, 3000}) == S_OK);
}

// As its clients open it again.
client::Report reopened(TestReport& report, const TestFolder& folder) {
  const std::string path = folder / "full.rpt";
  must(report.document().SaveToFile(path, true, FileFormat::Current));
  return client::Application::create().OpenReport(path);
}

ModelWalk walkOf(const TestReport& report) {
  return {static_cast<IDispatch*>(report.document().GetInterface(IDispatch::iid, false)), "Report"};
}

}  // namespace

TEST_CASE("Each property takes another value, which the report's file keeps") {
  const TestFolder folder;
  TestReport report;
  design(report);
  for (const std::string& member : walkOf(report).changeAll()) {
    CAPTURE(member);
    CHECK((kNeedMore.contains(member) || kWaiting.contains(member)));
  }
  const client::Report opened = reopened(report, folder);
  const auto after = ModelWalk(opened.get(), "Report").values();
  for (auto& [property, value] : walkOf(report).values()) {
    CAPTURE(property);
    if (!isStored(property.substr(property.rfind(' ') + 1))) continue;
    REQUIRE(after.contains(property));
    CHECK(after.at(property) == value);
  }
}

TEST_CASE("All members are there, take null pointers, and know when their objects are gone") {
  const TestFolder folder;
  TestReport report;
  design(report);
  const client::Report opened = reopened(report, folder);
  const ModelWalk walk(opened.get(), "Report");
  walk.callWithNothing(kAsksPeople, [](const std::string& member, HRESULT status) {
    CAPTURE(member);
    CHECK((status != E_NOTIMPL || kWaiting.contains(member) || kOfDrivers.contains(member)));
  });
  documentOf(opened.get()).DiscardContents();
  walk.callWithNothing({"IReport.FormulaSyntax"}, [](const std::string& member, HRESULT status) {
    CAPTURE(member);
    CHECK((failed(status) || member.starts_with("IApplication.")));
  });
}
