/*
 * Works out which to-date series a time dimension offers, and which members such a series takes in
 * up to a given one.
 */
#include "plugins/olap/common/cube/to_date.h"

#include <algorithm>

#include "framework/base/text.h"

namespace vr::cube {

std::vector<ToDateSeries> toDateSeries(const Dimension& dimension) {
  std::vector<ToDateSeries> series;
  if (!dimension.isTime) return series;
  // Leaves out the total and the lowest level. With year, quarter and month, the series are Y-T-D
  // for generation 2 and Q-T-D for generation 3.
  for (size_t i = 1; i + 1 < dimension.generationNames.size(); ++i) {
    const std::string& level = dimension.generationNames[i];
    std::string name = upperText(QMString::Left(level, 1)) + "-T-D";
    if (std::ranges::count(series, name, &ToDateSeries::name) > 0) name = level + "-T-D";
    series.push_back({std::move(name), uint16_t(i + 1)});
  }
  return series;
}

std::vector<MemberIndex> membersToDate(const Dimension& dimension, const ToDateSeries& series,
                                       MemberIndex last) {
  MemberIndex period = last;
  while (period != kNoMember && dimension[period].generation > series.generation)
    period = dimension[period].parent;
  std::vector<MemberIndex> members;
  if (period == kNoMember || dimension[period].generation < series.generation) return members;
  // In outline order, all from the period to `last` lies within that period.
  for (MemberIndex i = period; i <= last; ++i)
    if (dimension[i].generation == dimension[last].generation) members.push_back(i);
  return members;
}

}  // namespace vr::cube
