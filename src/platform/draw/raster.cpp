#include "platform/draw/raster.h"

#include <cmath>

namespace vr {

// Each edge adds to a row's cells the area that it has on its right, signed by its direction. Summed up from
// the left this gives the winding number of each pixel, with fractions where edges cross it. Cells hold the
// differences from one pixel to the next.

void Raster::addEdge(PointF a, PointF b) {
  if (a.y == b.y) return;
  double winding = 1;
  if (a.y > b.y) {
    std::swap(a, b);
    winding = -1;
  }
  double top = bounds_.top, bottom = bounds_.bottom;
  if (!(b.y > top && a.y < bottom)) return;
  double slope = (b.x - a.x) / (b.y - a.y);
  if (!std::isfinite(slope * (b.y - a.y) + a.x)) return;
  if (a.y < top) a = {a.x + (top - a.y) * slope, top};
  if (b.y > bottom) b = {a.x + (bottom - a.y) * slope, bottom};
  if (b.y > a.y) edges_.push_back({a.x, a.y, b.x, b.y, winding});
}

class EdgeSink : public LineSink {
 public:
  explicit EdgeSink(Raster& to) : to_(to) {}
  ~EdgeSink() { close(); }
  void moveTo(PointF p) override {
    close();
    start_ = at_ = p;
  }
  void lineTo(PointF p) override {
    to_.addEdge(at_, p);
    at_ = p;
  }
  void close() override {
    to_.addEdge(at_, start_);
    at_ = start_;
  }

 private:
  Raster& to_;
  PointF start_, at_;
};

void Raster::add(const Path& path, const Transform& transform) {
  EdgeSink sink(*this);
  flatten(path, transform, sink);
}

// The part of an edge that lies in a row.
void Raster::addRow(const Edge& e, int y) {
  double top = std::max(e.y0, double(y)), bottom = std::min(e.y1, y + 1.0);
  if (bottom <= top) return;
  double slope = (e.x1 - e.x0) / (e.y1 - e.y0), width = bounds_.width();
  double xa = e.x0 + (top - e.y0) * slope - bounds_.left, xb = e.x0 + (bottom - e.y0) * slope - bounds_.left;
  if (xa > xb) std::swap(xa, xb);
  double height = (bottom - top) * e.winding, perPixel = xb > xa ? height / (xb - xa) : 0;
  if (xa >= width) {  // the row is filled up to its end, or not at all
    last_ = int(width);
    return;
  }
  if (xa < 0) {  // what lies to the left of the bounds counts for the whole row
    double part = xb > 0 ? -xa * perPixel : height;
    cells_[0] += float(part);
    first_ = 0;
    if (xb <= 0) return;
    xa = 0;
    height -= part;
  }
  if (xb > width) {
    height -= (xb - width) * perPixel;
    xb = width;
  }
  int from = int(xa), to = int(xb);
  first_ = std::min(first_, from);
  last_ = std::max(last_, to + 1);
  if (from == to) {
    double right = 1 - ((xa + xb) / 2 - from);  // The share of the pixel's width, on average.
    cells_[size_t(from)] += float(height * right);
    cells_[size_t(from) + 1] += float(height * (1 - right));
    return;
  }
  double before = 0;  // the sum at a pixel's left side
  for (int x = from; x <= to; ++x) {
    double l = std::max(xa, double(x)), r = std::min(xb, x + 1.0), share = (r - l) * perPixel;
    double covered = before + share * (1 - ((l + r) / 2 - x));
    cells_[size_t(x)] += float(covered - before);
    cells_[size_t(x) + 1] += float(before + share - covered);
    before += share;
  }
}

void Raster::visitRow(int y, bool evenOdd, Mode mode, std::vector<uint8_t>& coverage,
                      const Visit& visit) const {
  double sum = 0;
  int end = std::min(last_, bounds_.width()), visible = -1;  // where the present run began
  for (int x = first_, next; x < end; x = next) {
    sum += cells_[size_t(x)];
    double inside = std::abs(sum);
    if (evenOdd) {
      inside = std::fmod(inside, 2.0);
      if (inside > 1) inside = 2 - inside;
    }
    if (mode == Whole) inside = inside >= 0.499;  // half of the pixel, but for rounding errors
    uint8_t covered = uint8_t(std::min(inside, 1.0) * 255 + 0.5);
    for (next = x + 1; next < end && cells_[size_t(next)] == 0;) ++next;  // nothing changes
    if (covered) {
      std::memset(&coverage[size_t(x)], covered, size_t(next - x));
      if (visible < 0) visible = x;
    }
    if (visible >= 0 && (!covered || next == end)) {
      int to = covered ? next : x;
      visit(y, bounds_.left + visible, to - visible, &coverage[size_t(visible)]);
      visible = -1;
    }
  }
}

void Raster::sweep(bool evenOdd, Mode mode, const Visit& visit) {
  if (bounds_.empty() || edges_.empty()) return;
  std::sort(edges_.begin(), edges_.end(), [](const Edge& a, const Edge& b) { return a.y0 < b.y0; });
  int width = bounds_.width();
  cells_.assign(size_t(width) + 2, 0);
  std::vector<uint8_t> coverage(size_t(width) + 1);
  std::vector<const Edge*> active;
  size_t next = 0;
  int y = int(std::floor(edges_[0].y0));
  while (next < edges_.size() || !active.empty()) {
    if (active.empty()) y = std::max(y, int(std::floor(edges_[next].y0)));
    for (; next < edges_.size() && edges_[next].y0 < y + 1; ++next) active.push_back(&edges_[next]);
    first_ = width;
    last_ = 0;
    for (const Edge* e : active) addRow(*e, y);
    std::erase_if(active, [y](const Edge* e) { return e->y1 <= y + 1; });
    if (first_ <= last_) {
      visitRow(y, evenOdd, mode, coverage, visit);
      std::fill(cells_.begin() + first_, cells_.begin() + std::min(last_, width) + 2, 0.f);
    }
    ++y;
  }
}

}  // namespace vr
