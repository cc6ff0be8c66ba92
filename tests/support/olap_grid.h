// An OLAP grid over the cube of a star, in a section of any report. What fails here throws.
//
//   Star star;
//   TestReport report;
//   RDOlapGridObject& sales = addOlapGrid(report.details(), star, {.rows = {{"Region", 1, 2}},
//                                                                  .columns = {{"Date", 2, 2}},
//                                                                  .slices = {{"Product",
//                                                                  "\\\\Product\\\\Toys"}}, .heading =
//                                                                  {"Product"}});
#pragma once
#include "olap/cubes/dimension_selection.h"
#include "olap/grid/olap_grid_object.h"
#include "support/star.h"

namespace vr {

struct OlapGridSide {
  std::string dimension;
  int16_t firstGeneration = 1, lastGeneration = 1;
  std::vector<OlapMemberItem> members = {};  // none: all of the generations
};

struct OlapGridShape {
  std::vector<OlapGridSide> rows, columns;                  // outermost first
  std::vector<std::pair<std::string, std::string>> slices;  // dimensions and members; others have the default
  std::vector<std::string> heading;                         // the sliced dimensions that it shows
  OLAPItemEntry::Placement placement = OLAPItemEntry::Above;  // of the heading
};

RDOlapCubeInfo starCube(const Star&);
RDOlapGridObject& addOlapGrid(RDSection&, const RDOlapCubeInfo&, const OlapGridShape&, Point at = {});
RDOlapGridObject& addOlapGrid(RDSection&, const Star&, const OlapGridShape&, Point at = {});
// Puts a chart of the grid's numbers at the beginning of its section, and shows the grid itself no more.
void hideBehindChart(RDOlapGridObject&);
// Shows these sliced dimensions in the grid's heading.
void showInHeading(RDOlapGridObject&, const std::vector<std::string>& dimensions, OLAPItemEntry::Placement);

}  // namespace vr
