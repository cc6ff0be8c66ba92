// Graphs for tests, and pages to look at.
#pragma once
#include <span>
#include <string>
#include <vector>

#include "plugins/chart/qztsdk80/graph.h"
#include "plugins/chart/qztsdk80/shapes.h"

namespace vr::chartEngine {

using Row = std::vector<std::optional<double>>;

// A graph with a row of values for each series. Labels are "Series 1" and "Group 1" unless they are given.
ChartGraph graphOf(ChartTypeCode, const std::vector<Row>&, std::vector<std::string> groups = {},
                   std::vector<std::string> series = {});
ChartGraph salesGraph(ChartTypeCode);  // four regions in six months, with titles
void useSingleSeries(ChartGraph&);     // as a chart of one series has it: each group has its colour

// Every type that a report can ask for.
struct KnownType {
  const char* name;
  ChartTypeCode code;
  int16_t extraValues = 0;
  int16_t depth = 0;  // flat charts: the depth effect; pies: the tilt
  bool hasMarkers = true;
};
std::span<const KnownType> knownTypes();
const KnownType& typeNamed(std::string_view);
void useType(ChartGraph&, const KnownType&);

// What a person sees is wrong with a layout: texts that meet, or shapes outside. Empty if nothing is.
std::string faultOf(const Layout&);

// Draws charts on the pages of a PDF, so many beside and below each other.
class ChartPages {
 public:
  ChartPages(int across, int down);
  ~ChartPages();
  void add(const Layout&);
  std::string add(const ChartGraph&);  // Lays it out, and answers what faultOf says.
  double width() const;                // points, of one chart
  double height() const;
  std::string finish();                   // the PDF
  void writeTo(const std::string& name);  // looks/NAME.pdf beside the test program

 private:
  struct Device;
  std::unique_ptr<Device> device_;
  int across_, down_, count_ = 0;
};

}  // namespace vr::chartEngine
