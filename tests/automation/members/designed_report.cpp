/*
 * Builds a report through its automation interface, so that tests have an object of many kinds to
 * work on, and walks such a report with the extra objects that no path from it leads to.
 * designEverything changes the live document it is given and writes a picture into the folder.
 * everythingOf wants a report that a client has opened, and starts its walk there before it adds
 * the rest. The two are joined by what the design contains, as the second relies on an alert being
 * in the report.
 */
#include "designed_report.h"

#include "automation/alerts/alert_instances.h"
#include "automation/pages/pages.h"
#include "automation/report/field_mapping_data.h"
#include "automation/report/formatting_info.h"
#include "client/ParameterValue.h"
#include "client/ParameterValueInfo.h"
#include "client/ParameterValueInfos.h"
#include "client/ParameterValues.h"
#include "client/ProjectFolder.h"
#include "platform/draw/bitmap.h"
#include "support/client.h"
#include "support/full_report.h"
#include "support/hosted_report.h"
#include "support/olap_grid.h"
#include "support/world_map.h"

namespace vr {

// Every call has to succeed, since a REQUIRE that fails ends the test at once. The star is made at
// the first call and shared by later ones, so it outlives reports that are local to a test.
void designEverything(TestReport& report, const TestFolder& folder) {
  static const Star star;
  fillReport(report);
  const NamedClient details(report.details());
  int32_t top = 0;
  // The fields stand below each other at 300, 600, 900, 1200 and 1500, because top grows before it
  // is passed.
  for (const char* field : {"{Orders.Amount}", "{Customers.Name}", "{Orders.Date}", "{@Net}", "{#So far}"})
    REQUIRE(details.call("AddFieldObject", {field, 0, top += 300}) == S_OK);
  REQUIRE(details.call("AddBlobFieldObject", {"{Orders.Photo}", 1000, 0}) == S_OK);
  REQUIRE(details.call("AddTextObject", {"Caption", 2000, 0}) == S_OK);
  REQUIRE(details.call("AddLineObject", {0, 0, 2000, 0}) == S_OK);
  REQUIRE(details.call("AddBoxObject", {0, 0, 2000, 900}) == S_OK);
  REQUIRE(details.call("AddSpecialVarFieldObject", {int32_t(vrSVTPageNumber), 3000, 0}) == S_OK);
  // The file has to exist before the next call names it as the picture's source.
  writeFile(folder / "logo.bmp", writeBitmapFile(Bitmap(12, 12)));
  REQUIRE(details.call("AddPictureObject", {folder / "logo.bmp", 1000, 600}) == S_OK);
  RDSection& header = *report.definition().GetSection(AreaKind::Report, 0);
  addWorldMap(report);
  addOlapGrid(header, star, {.rows = {{"Region"}}, .columns = {{"Date"}}});
  const NamedClient crossTab(NamedClient(header)("AddCrossTabObject", {0, 5000}));
  REQUIRE(NamedClient(crossTab("RowGroups")).call("Add", {"{Customers.Country}"}) == S_OK);
  REQUIRE(NamedClient(crossTab("ColumnGroups")).call("Add", {"{Orders.Date}"}) == S_OK);
  REQUIRE(NamedClient(crossTab("SummaryFields")).call("Add", {"{Orders.Amount}"}) == S_OK);
  const NamedClient subreport(details("AddSubreportObject", {"Inner", 0, 3000}));
  const NamedClient parameters(NamedClient(subreport("OpenSubreport"))("ParameterFields"));
  // The parameter comes before the link, which refers to it as {?P}.
  REQUIRE(parameters.call("Add", {"P", int32_t(vrNumberField)}) == S_OK);
  REQUIRE(NamedClient(subreport("Links")).call("Add", {"{Orders.Id}", "{?P}"}) == S_OK);
  // The chart stays the last object added to this section: keepChartWhole in every_member.cpp
  // finds it as the section's last object.
  const NamedClient chart(NamedClient(header)("AddGraphObject", {int32_t(vrDetailGraph), 0, 0}));
  for (const char* field : {"{Customers.Country}", "{Orders.Shipped}"})
    REQUIRE(NamedClient(chart("ConditionFields")).call("Add", {field}) == S_OK);
  REQUIRE(NamedClient(chart("SummaryFields")).call("Add", {"{Orders.Amount}"}) == S_OK);
  REQUIRE(chart.put("GraphType", int32_t(vr3DBarGraph)) == S_OK);  // has all axes, and is saved with them
  const NamedClient database(report.definition().GetDatabaseDefinition()), tables(database("Tables"));
  // Tables 1 and 2 must be in the report by now, as nothing here adds tables through this
  // collection.
  REQUIRE(NamedClient(database("Links"))
              .call("Add", {tables("Item", {1}), tables("Item", {2}), 1, 1, int32_t(vrJTEqual),
                            int32_t(vrLTLookupParallel), false, int16_t(-1)}) == S_OK);
}

ModelWalk everythingOf(const client::Report& opened) {
  RDReportDocument& document = documentOf(opened.get());
  ModelWalk walk(opened.get(), "Report");
  // The order is fixed by what each one is made from: the generator takes the engine, and the page
  // takes the generator.
  const Kept<CMPageEngine> engine = makeKept<CMPageEngine>(document);
  const Kept<CMPageGenerator> generator = makeKept<CMPageGenerator>(*engine, ViewContext{});
  walk.Visit("Generator", generator->GetIDispatch(false));
  walk.Visit("Page", makeKept<CMPage>(*generator, 1)->GetIDispatch(false));
  walk.Visit("FormattingInfo", makeKept<CMFormattingInfo>(document)->GetIDispatch(false));
  walk.Visit("Mapping", makeKept<CMFieldMappingData>(document, vrStringField, "Orders", "Notes", int16_t(3))
                            ->GetIDispatch(false));
  // Alert 0 is used without asking whether there is one, so the design must have it.
  walk.Visit("Alert instance",
             makeKept<CMReportAlertInstance>(*document.GetReportDefinition()->GetReportAlert(0))
                 ->GetIDispatch(false));
  // These are created without a report. Therefore the test of gone objects lets members whose
  // names start with IParameterValue succeed after the report's contents are discarded.
  walk.Visit("Value", client::ParameterValue::create().get());
  walk.Visit("Values", client::ParameterValues::create().get());
  walk.Visit("Info", client::ParameterValueInfo::create().get());
  walk.Visit("Infos", client::ParameterValueInfos::create().get());
  walk.Visit("Project", client::ProjectFolder::create().get());
  return walk;
}

}  // namespace vr
