/*
 * Builds a bar chart or one of another type through the engine's entries and saves it to a RAM
 * file, whose bytes tell whether anything in the graph has changed. The engine and its dialogs are
 * loaded before the graph is allocated.
 */
#include "sample_chart.h"

namespace vr {

using namespace chartBridge;

SampleChart::SampleChart(ChartTypeCode type) {
  LoadChartEngine();
  LoadChartDialogs();
  graph = AllocGraphPtr();
  constexpr double kSales[][6] = {{120, 132, 101, 134, 90, 230},
                                  {220, 182, 191, 234, 290, 330},
                                  {150, 232, 201, 154, 190, 330},
                                  {98, 77, 101, 99, 40, 66}};
  constexpr const char *kRegions[] = {"North", "East", "South", "West"},
                       *kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun"};
  for (int s = 0; s < 4; ++s) {
    SetGraphSeriesLabel(graph, s, kRegions[s]);
    for (int g = 0; g < 6; ++g) _SetGraphRowColData(graph, s, g, &kSales[s][g]);
  }
  for (int g = 0; g < 6; ++g) SetGraphGroupsLabel(graph, g, kMonths[g]);
  // The counts must agree with the loops above: 4 series of 6 groups each.
  const ChartDataInfo info{.one = 1, .groups = 6, .series = 4};
  SetGraphDataInfo(graph, &info);
  SetGraphTitle(graph, "Sales by region");
  SetGraphGroupsTitle(graph, "Month");
  SetGraphY1AxisTitle(graph, "Sales");
  look().set(chartAttribute::Type, type);
}

std::string SampleChart::file() const {
  ChartRamFile* file = AllocRamFile(0);
  ChartFilePath path;
  IOopen(&path, GetRamFileName(file), 0, 1);
  Save_TIFFGraphPath(graph, &path, kGraphFileFlags, 1, 0);
  // Seeking to the end answers the size. The bytes are copied here because the buffer is gone once
  // the RAM file is freed.
  const std::string bytes(GetRamFileBuffer(file), size_t(IOseek(&path, 0, kFromEnd)));
  IOclose(&path);
  FreeRamFile(file);
  return bytes;
}

}  // namespace vr
