// The straight way from the value of one group to that of the next. It begins at 0 and ends at 1; what the
// scale does not show of it is cut off.
#pragma once
#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {

class Way {
 public:
  struct Place {
    double along, value;
  };
  Way(const Plot&, Place from, Place to, int dataAxis);

  // Goes on where the path ended, if the way begins there.
  void addLine(Path&, double begin = 0, double end = 1) const;
  // Adds all of the way; what lies beyond the scale runs along its end.
  void addEdge(Path&, double begin, double end) const;
  // The area down to another way, which runs beside it.
  void addBand(Path&, const Way& other, double begin = 0, double end = 1) const;
  // The ends of the part that is seen; false if nothing is.
  bool ends(PointF& from, PointF& to) const;

 private:
  PointF at(double part) const;
  const Plot& plot_;
  Place from_, to_;
  int dataAxis_;
  Extent seen_;
};

}  // namespace vr::chartEngine
