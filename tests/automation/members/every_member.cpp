// Whatever the tables of the object model declare is there, and behaves.
#include "client/Application.h"
#include "client/Report.h"
#include "designed_report.h"
#include "exceptions.h"
#include "report/objects/report_object.h"
#include "support/client.h"
#include "support/hosted_report.h"
#include "support/model_walk.h"

using namespace vr;

namespace {

using Names = std::set<std::string>;

// Only some drivers can, and that of the tests is none of them.
const Names kOfDrivers = {
    "IDatabase.SetDataSource",       "IDatabaseTable.SetDataSource",
    "IDatabaseTable.SetPrivateData", "IDatabaseTables.AddStoredProcedure",
    "IDatabaseTables.Add",
};
// Clients only read these.
const Names kFixed = {"IFieldMappingData.ValueType", "IFieldMappingData.TableName",
                      "IFieldMappingData.FieldName"};
// They are only second faces of others.
const Names kUnreached = {"IFieldDefinition", "IReportObject"};
const Names kAsksPeople = {"IReport.PrintOut", "IReport.Export", "IReport.PrinterSetup",
                           "IExportOptions.PromptForExportOptions"};

// These take objects or arrays, or only what goes with the value of another property.
const Names kNeedMore = {
    "IArea.DiscardOtherGroups",
    "IArea.GroupConditionField",
    "IArea.NumberOfTopOrBottomNGroups",
    "IArea.SpecifiedGroups",
    "IArea.TopOrBottomNSortField",
    "ICrossTabGroup.Field",
    "ICrossTabGroup.SpecifiedGroups",
    "IParameterFieldDefinition.EditMask",
    "IParameterFieldDefinition.MinimumValue",
    "IRunningTotalFieldDefinition.EvaluateConditionFormula",
    "IRunningTotalFieldDefinition.EvaluateGroupNumber",
    "IRunningTotalFieldDefinition.ResetConditionFormula",
    "IRunningTotalFieldDefinition.ResetGroupNumber",
    "ISortField.Field",
    // a formula that compiles
    "IReport.RecordSelectionFormula",
    // The series axis of a chart has none of these.
    "IGraphObject.MaxSeriesAxisValue",
    "IGraphObject.MinSeriesAxisValue",
    "IGraphObject.SeriesAxisDivisionMethod",
    "IGraphObject.SeriesAxisDivisionNumber",
    "IGraphObject.SeriesAxisNumberFormat",
    // what the machine or the server has
    "IDatabase.DictionaryLocation",
    "IFieldObject.DateCalendarType",
    "IReport.PerformGroupingOnServer",
    "IReport.SQLQueryString",
    // nobody can read them
    "IExportOptions.ExchangePassword",
    "IExportOptions.ODBCDataSourcePassword",
};

// As its clients open it again.
client::Report reopened(TestReport& report, const TestFolder& folder) {
  const std::string path = folder / "full.rpt";
  must(report.document().SaveToFile(path, true, FileFormat::Current));
  return client::Application::create().OpenReport(path);
}

// A chart is saved with what its type has, and data labels that are plain or bold.
void keepChartWhole(const TestReport& report) {
  const auto& objects = report.definition().GetSection(AreaKind::Report)->GetObjects();
  const NamedClient chart(*objects[objects.GetSize() - 1]);
  REQUIRE(chart.put("GraphType", int32_t(vr3DBarGraph)) == S_OK);
  REQUIRE(NamedClient(chart("DataLabelFont")).put("Weight", int16_t(700)) == S_OK);
}

ModelWalk walkOf(const TestReport& report) {
  return {static_cast<IDispatch*>(report.document().GetInterface(IDispatch::iid, false)), "Report"};
}

}  // namespace

TEST_CASE("Each property takes another value, which the report's file keeps") {
  const TestFolder folder;
  TestReport report;
  designEverything(report, folder);
  for (const std::string& member : walkOf(report).changeAll()) {
    CAPTURE(member);
    CHECK(kNeedMore.contains(member));
  }
  keepChartWhole(report);
  const client::Report opened = reopened(report, folder);
  const auto after = ModelWalk(opened.get(), "Report").values();
  for (auto& [property, value] : walkOf(report).values()) {
    CAPTURE(property);
    if (isOfSession(property)) continue;
    REQUIRE(after.contains(property));
    CHECK(after.at(property) == value);
  }
}

TEST_CASE("Clients reach all kinds of objects, whose members answer to their names") {
  const TestFolder folder;
  TestReport report;
  designEverything(report, folder);
  Names missed;
  const client::Report opened = reopened(report, folder);
  const ModelWalk walk = everythingOf(opened);
  const TypeLibrary& library = *walk.objects()[0].type->library;
  for (const Type* type : std::span(library.types, library.count))
    if (type->kind == TypeDual) missed.insert(library.texts + type->name);
  for (const ReachedObject& object : walk.objects()) {
    missed.erase(object.name());
    for (const Member& member : object.members()) {
      CAPTURE(object.nameOf(member));
      CHECK(object.idOf(member) == member.id);
    }
  }
  for (const std::string& name : missed) {
    CAPTURE(name);
    CHECK(kUnreached.contains(name));
  }
}

TEST_CASE("All members are there, take null pointers, and know when their objects are gone") {
  const TestFolder folder;
  TestReport report;
  designEverything(report, folder);
  const client::Report opened = reopened(report, folder);
  const ModelWalk walk = everythingOf(opened);
  walk.callWithNothing(kAsksPeople, [](const std::string& member, HRESULT status) {
    CAPTURE(member);
    CHECK((status != E_NOTIMPL || kFixed.contains(member) || kOfDrivers.contains(member)));
  });
  documentOf(opened.get()).DiscardContents();
  walk.callWithNothing({"IReport.FormulaSyntax"}, [](const std::string& member, HRESULT status) {
    CAPTURE(member);
    const bool needsNoReport = member.starts_with("IApplication.") || member.starts_with("IParameterValue");
    CHECK((failed(status) || needsNoReport));
  });
}
