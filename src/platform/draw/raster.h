// Turns outlines into covered pixels, row by row.
#pragma once
#include <functional>

#include "platform/draw/path.h"
#include "platform/draw/target.h"

namespace vr {

class Raster {
 public:
  // Only what lies in the bounds counts.
  explicit Raster(const Rect& bounds) : bounds_(bounds) {}
  void add(const Path&, const Transform& = {});  // open parts are closed
  void addStroke(const Path&, const Stroke&);    // to be swept by winding number

  // Calls for each run of pixels with how much of each is covered, 1 to 255.
  using Visit = std::function<void(int y, int x, int count, const uint8_t* coverage)>;
  enum Mode { Smooth, Whole };  // whole pixels, for operations that must not be half done
  void sweep(bool evenOdd, Mode, const Visit&);

 private:
  friend class EdgeSink;
  struct Edge {
    double x0, y0, x1, y1;  // y0 < y1
    double winding;         // 1: drawn downwards
  };
  void addEdge(PointF, PointF);
  void addRow(const Edge&, int y);
  void visitRow(int y, bool evenOdd, Mode, std::vector<uint8_t>& coverage, const Visit&) const;
  Rect bounds_;
  std::vector<Edge> edges_;
  std::vector<float> cells_;
  int first_ = 0, last_ = 0;  // the cells in use in a row
};

}  // namespace vr
