// Objects that clients cannot make, but find in reports.
#include "client/Application.h"
#include "client/MapObject.h"
#include "client/OlapGridObject.h"
#include "client/Report.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/kept_report.h"
#include "support/olap_grid.h"
#include "support/world_map.h"

using namespace vr;
using namespace vr::client;

namespace {

// Checks what any report object offers, on a type that clients cannot add. The kind must be the
// same through the object's own interface and through the general one. The size is noted first,
// because neither the move nor the frame may change it.
template <class T>
void moveAndFrame(const T& object, VRObjectKind kind) {
  CHECK(object.Kind() == kind);
  CHECK(object.template as<ReportObject>().Kind() == kind);
  const int32_t width = object.Width(), height = object.Height();
  object.setLeft(700);
  object.setTop(400);
  object.setBottomLineStyle(vrLSDoubleLine);
  object.setBackColor(0x00FFFF);
  CHECK(object.Left() == 700);
  CHECK(object.Top() == 400);
  CHECK(object.BottomLineStyle() == vrLSDoubleLine);
  CHECK(object.Width() == width);
  CHECK(object.Height() == height);
  // A number that is no line style is refused with a message.
  CHECK(failureOf([&] { object.setBottomLineStyle(VRLineStyle(9)); }) == "Invalid line style.");
}

}  // namespace

TEST_CASE("A client finds a map and an OLAP grid by name, moves and frames them, and hides them in print") {
  const Star star;
  KeptReport made(2);
  addWorldMap(made, "O.Country", "O.Amount").SetName("World");
  RDSection& footer = *made.definition().GetSection(AreaKind::Report, 0, 0, false);
  addOlapGrid(footer, star, {.rows = {{"Region"}}, .columns = {{"Date"}}}).SetName("Cube");
  // The objects are made through the engine, named, and saved. The client then opens the file, so
  // the names are its way to find them.
  const client::Report report = Application::create().OpenReport(made.save());

  const client::Section header = report.Sections()["RH"], end = report.Sections()["RF"];
  const MapObject map = header.ReportObjects()["World"].as<MapObject>();
  const OlapGridObject cube = end.ReportObjects()["Cube"].as<OlapGridObject>();
  moveAndFrame(map, vrMapObject);
  moveAndFrame(cube, vrOlapGridObject);
  const std::string records = "s 2.00 r 3.00";
  // The first reading has the text of both objects around the records, which shows that they print
  // before any handler hides them.
  CHECK(pagesOf(documentOf(report.get())) ==
        "SumofAmount Notonthemap:C,E " + records + " 1,494.31 Region Date");

  const Listening ofHeader = header.onFormat([&](const client::Object&) { map.setSuppress(true); });
  const Listening ofFooter = end.onFormat([&](const client::Object&) { cube.setSuppress(true); });
  // The pages have already been read once, so the formatters are reset to let the handlers act on
  // the next reading.
  documentOf(report.get()).ResetFormatters(false);
  CHECK(pagesOf(documentOf(report.get())) == records);
  // What a handler sets while a section is formatted holds for that formatting only, so the map's
  // own setting still reads as not suppressed.
  CHECK(!map.Suppress());
}
