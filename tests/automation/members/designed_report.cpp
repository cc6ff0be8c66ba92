#include "designed_report.h"

#include "platform/draw/bitmap.h"
#include "support/client.h"
#include "support/full_report.h"
#include "support/olap_grid.h"
#include "support/world_map.h"

namespace vr {

void designEverything(TestReport& report, const TestFolder& folder) {
  static const Star star;
  fillReport(report);
  const NamedClient details(report.details());
  int32_t top = 0;
  for (const char* field : {"{Orders.Amount}", "{Customers.Name}", "{Orders.Date}", "{@Net}", "{#So far}"})
    REQUIRE(details.call("AddFieldObject", {field, 0, top += 300}) == S_OK);
  REQUIRE(details.call("AddBlobFieldObject", {"{Orders.Photo}", 1000, 0}) == S_OK);
  REQUIRE(details.call("AddTextObject", {"Caption", 2000, 0}) == S_OK);
  REQUIRE(details.call("AddLineObject", {0, 0, 2000, 0}) == S_OK);
  REQUIRE(details.call("AddBoxObject", {0, 0, 2000, 900}) == S_OK);
  REQUIRE(details.call("AddSpecialVarFieldObject", {int32_t(vrSVTPageNumber), 3000, 0}) == S_OK);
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
  REQUIRE(parameters.call("Add", {"P", int32_t(vrNumberField)}) == S_OK);
  REQUIRE(NamedClient(subreport("Links")).call("Add", {"{Orders.Id}", "{?P}"}) == S_OK);
  const NamedClient chart(NamedClient(header)("AddGraphObject", {int32_t(vrDetailGraph), 0, 0}));
  for (const char* field : {"{Customers.Country}", "{Orders.Shipped}"})
    REQUIRE(NamedClient(chart("ConditionFields")).call("Add", {field}) == S_OK);
  REQUIRE(NamedClient(chart("SummaryFields")).call("Add", {"{Orders.Amount}"}) == S_OK);
  REQUIRE(chart.put("GraphType", int32_t(vr3DBarGraph)) == S_OK);  // has all axes, and is saved with them
  const NamedClient database(report.definition().GetDatabaseDefinition()), tables(database("Tables"));
  REQUIRE(NamedClient(database("Links"))
              .call("Add", {tables("Item", {1}), tables("Item", {2}), 1, 1, int32_t(vrJTEqual),
                            int32_t(vrLTLookupParallel), false, int16_t(-1)}) == S_OK);
}

}  // namespace vr
