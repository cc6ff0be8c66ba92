/*
 * Gathers what a graph's attributes say of its two data axes and hands it on as wishes for a scale
 * and as a number format. The table has one row for each axis, so the functions share their code
 * and pick attributes by the axis index. That index is not checked and must be 0 or 1.
 */
#include "plugins/chart/qztsdk80/data_axis.h"

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

}  // namespace

// The entries follow the order of DataAxis's members; several have the same type, so a mix-up
// would still compile.
constexpr DataAxis kDataAxes[2] = {
    {attribute::DataLines, attribute::DataRange, attribute::DataNeedsNoZero, attribute::DataFormat,
     ChartObject::DataLabels, ChartObject::DataTitle, Title::Data, attribute::ShowDataTitle},
    {attribute::SecondDataLines, attribute::SecondDataRange, attribute::SecondDataNeedsNoZero,
     attribute::SecondDataFormat, ChartObject::SecondDataLabels, ChartObject::SecondDataTitle,
     Title::SecondData, attribute::ShowSecondDataTitle},
};

Scale dataScale(const Plot& plot, size_t axis, int mostDivisions) {
  const DataAxis& row = kDataAxes[axis];
  const ChartAxisLines lines = plot.graph.get(row.lines);
  const bool isSolid = plot.graph.get(attribute::Type).kind == ChartKind::ThreeD;
  // A 3D chart takes its range and division from attributes of its own, whichever axis is asked
  // for.
  const ChartValueRange range = plot.graph.get(isSolid ? attribute::DataRange3D : row.range);
  const ChartDivision division = isSolid ? plot.graph.get(attribute::DataDivision3D)
                                         : ChartDivision{lines.divisionMethod, lines.divisionNumber};
  ScaleWishes wishes;
  // Bars and areas begin at 0, whatever the chart says.
  wishes.includesZero = plot.axes.standsOnZero || !plot.graph.get(row.needsNoZero);
  const double unit = plot.axes.isPercent ? 100 : 1;  // A range is given as the axis shows it.
  // On a percent axis a manual range of 0 to 50 becomes 0 to .5, as stacked shares are fractions
  // of 1.
  if (range.manual) wishes.range = Extent{range.minimum / unit, range.maximum / unit};
  if (division.method && division.number > 0) wishes.divisions = division.number;
  wishes.mostDivisions = mostDivisions;
  return makeScale(plot.axes.data[axis], wishes);
}

ChartNumberFormat labelFormat(const Plot& plot, size_t axis) {
  ChartNumberFormat format = plot.graph.get(kDataAxes[axis].format);
  // Only the kind is replaced; the format's other settings stay as the graph has them.
  if (plot.axes.isPercent) format.kind = ChartNumberKind::Percent;
  return format;
}

}  // namespace vr::chartEngine
