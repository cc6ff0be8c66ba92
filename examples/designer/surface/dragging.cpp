#include "designer/surface/dragging.h"

#include <algorithm>

#include "client/BoxObject.h"
#include "client/DSection.h"
#include "client/LineObject.h"
#include "designer/surface/outline.h"
#include "designer/surface/surface.h"

using namespace vr;
using client::ReportObject;

namespace {

constexpr int32_t kLeast = 60;  // twips; nobody makes an object smaller
constexpr int kNearEdge = 3;    // pixels

enum Edges : uint8_t { NoEdge = 0, Left = 1, Top = 2, Right = 4, Bottom = 8, AllEdges = 15 };
// The edges that a handle moves, by CRectTracker::TrackerHit.
constexpr uint8_t kEdgesOfHandles[] = {Left | Top, Right | Top, Right | Bottom, Left | Bottom,
                                       Top,        Right,       Bottom,         Left};

Rect withMovedEdges(const Rect& r, uint8_t edges, Point by) {
  return {r.left + (edges & Left ? by.x : 0), r.top + (edges & Top ? by.y : 0),
          r.right + (edges & Right ? by.x : 0), r.bottom + (edges & Bottom ? by.y : 0)};
}

// How far an edge can be moved.
struct Range {
  int32_t least = -Bands::kFar, most = Bands::kFar;
  void keepWithin(int32_t from, int32_t to) {
    least = std::max(least, from);
    most = std::max(std::min(most, to), least);
  }
  int32_t nearest(int32_t wanted) const { return std::clamp(wanted, least, most); }
};

// Limits how far an object's edges can move across or down. `before` and `after` are its left and right, or
// its upper and lower edge; they stay between `first` and `last`. What already lies beyond these need not
// come back.
void limit(Range& range, bool movesBefore, bool movesAfter, int32_t before, int32_t after, int32_t first,
           int32_t last) {
  const int32_t spare = after - before - std::min(after - before, kLeast);
  if (movesBefore) range.keepWithin(std::min(first - before, 0), movesAfter ? Bands::kFar : spare);
  if (movesAfter) range.keepWithin(movesBefore ? -Bands::kFar : -spare, std::max(last - after, 0));
}

// ---- Objects

struct Dragged {
  ReportObject object;
  const Band* band;
  Rect box, content;  // on the surface; the box has the border too
  uint8_t edges;      // those that follow the mouse
  bool isDrawing;     // a line or a box, which may end in another section
};

// A line becomes longer or shorter, and never slants.
uint8_t edgesOf(const ReportObject& object, uint8_t wanted, const Rect& content) {
  if (wanted == AllEdges || !object.as<client::LineObject>()) return wanted;
  return wanted & (content.width() >= content.height() ? Left | Right : Top | Bottom);
}

// Moves all edges of the selected objects, or resizes them at some.
class ObjectDrag : public Gesture {
 public:
  enum class Reach { Anywhere, WithinSection };

  ObjectDrag(Surface& surface, const ReportObject& held, Point from, uint8_t edges,
             Reach reach = Reach::Anywhere)
      : surface_(surface), from_(from), isMove_(edges == AllEdges), reach_(reach) {
    const Bands& bands = surface.bands();
    for (const ReportObject& object : surface.selection.all()) {
      const auto design = object.as<client::DReportObject>();
      const Band* band = bands.bandOf(object);
      if (!band || !(isMove_ ? design.canMove() : design.canResize())) continue;
      const Rect content = bands.contentOf(object);
      objects_.push_back({.object = object,
                          .band = band,
                          .box = bands.boxOf(object),
                          .content = content,
                          .edges = edgesOf(object, edges, content),
                          .isDrawing = object.as<client::BoxObject>() || object.as<client::LineObject>()});
      if (object == held) held_ = objects_.size() - 1;
    }
    findLimits();
  }
  bool canMoveHeld() const { return held_ < objects_.size() && objects_[held_].edges; }

  // The held object snaps to the grid, and the others keep their distance to it.
  void moveTo(Point to, uintptr_t) override {
    const Dragged& held = objects_[held_];
    const Point corner{held.edges & Left ? held.content.left : held.content.right,
                       held.edges & Top ? held.content.top : held.content.bottom};
    const Point wanted = corner + to - from_;
    const Band* const band =
        isMove_ && reach_ == Reach::Anywhere ? surface_.bands().bandAt(wanted.y) : held.band;
    const Point by = surface_.snapped(wanted, *band) - corner;
    // Where the mouse has not moved across or down, the object is not drawn to the grid either.
    by_ = {held.edges & (Left | Right) && wanted.x != corner.x ? across_.nearest(by.x) : 0,
           held.edges & (Top | Bottom) && wanted.y != corner.y ? down_.nearest(by.y) : 0};
  }

  void finish() override {
    if (by_ == Point{}) return;
    surface_.host.run([&] {
      const client::DReport report = surface_.design();
      report.startChangingReportObjects(isMove_ ? vrMoveReportObject : vrResizeReportObject);
      for (const Dragged& dragged : objects_) change(report, dragged);
      report.endChangingReportObjects();
    });
  }

  void draw(CDC& dc) const override {
    for (const Dragged& dragged : objects_) drawOutline(dc, pixelsOf(dragged));
  }
  Rect bounds() const override {
    Rect all;
    for (const Dragged& dragged : objects_) all = all.united(pixelsOf(dragged).inflated(1, 1));
    return all;
  }

 private:
  void findLimits() {
    const Size paper = surface_.bands().size();
    for (const Dragged& dragged : objects_) {
      const Rect& r = dragged.content;
      const bool staysBelow = reach_ == Reach::WithinSection || (!isMove_ && !dragged.isDrawing);
      limit(across_, dragged.edges & Left, dragged.edges & Right, r.left, r.right, 0, paper.cx);
      // A section grows with what is moved or resized in it, but not for what ends in another one.
      limit(down_, dragged.edges & Top, dragged.edges & Bottom, r.top, r.bottom,
            staysBelow ? dragged.band->top : 0, dragged.isDrawing ? paper.cy : Bands::kFar);
      // What is moved must begin in a section.
      if (isMove_) down_.keepWithin(-Bands::kFar, std::max(paper.cy - r.top, 0));
    }
  }

  Rect pixelsOf(const Dragged& dragged) const {
    return surface_.pixelsOf(withMovedEdges(dragged.box, dragged.edges, by_));
  }

  void change(const client::DReport& report, const Dragged& dragged) const {
    const Rect now = withMovedEdges(dragged.content, dragged.edges, by_);
    Span span = surface_.bands().spanOf(now);
    if (!dragged.isDrawing) span.end = {};
    // What must not change its section keeps it, though its upper edge may now lie on the border to another
    // one.
    if (reach_ == Reach::WithinSection || (!isMove_ && !dragged.isDrawing))
      span.start = {dragged.band->section, now.topLeft() - Point{0, dragged.band->top}};
    const auto& [start, end] = span;
    if (isMove_)
      report.moveOneReportObject(dragged.object, start.section, start.at.x, start.at.y, end.section, end.at.x,
                                 end.at.y);
    else
      report.resizeOneReportObject(dragged.object, start.at.x, start.at.y, start.at.x + now.width(),
                                   start.at.y + now.height(), start.section, end.section, end.at.x, end.at.y);
  }

  Surface& surface_;
  const Point from_;
  const bool isMove_;
  const Reach reach_;
  std::vector<Dragged> objects_;
  size_t held_ = SIZE_MAX;
  Range across_, down_;
  Point by_;
};

// ---- Sections

class EdgeDrag : public Gesture {
 public:
  EdgeDrag(Surface& surface, const Band& band, Point from)
      : surface_(surface), band_(band), from_(from), bottom_(band.bottom()) {}

  void moveTo(Point to, uintptr_t) override {
    const int32_t bottom = surface_.snapped({0, band_.bottom() + to.y - from_.y}, band_).y;
    bottom_ = std::max(bottom, band_.top + band_.section.as<client::DSection>().getMinimumSectionHeight());
  }
  void finish() override {
    if (bottom_ == band_.bottom()) return;
    surface_.host.run([&] { band_.section.as<client::DSection>().changeSectionHeight(bottom_ - band_.top); });
  }

  void draw(CDC& dc) const override { drawOutline(dc, line()); }
  Rect bounds() const override { return line().inflated(1, 1); }

 private:
  Rect line() const {
    const int at = surface_.pixelsOf({0, bottom_, 0, 0}).top;
    return {0, at - 1, surface_.GetClientRect().right, at};
  }

  Surface& surface_;
  const Band& band_;
  const Point from_;
  int32_t bottom_;
};

// ---- What lies under the mouse

struct Handle {
  ReportObject object;         // the selected object whose handle is there, if any
  uint8_t edges = NoEdge;      // those that the handle moves
  const Band* band = nullptr;  // else the section whose lower edge is there
};

Handle handleAt(Surface& surface, Point pixel) {
  const bool isOnPaper = surface.isOnPaper(pixel);
  if (isOnPaper)
    for (const ReportObject& object : surface.selection.all()) {
      const int hit = surface.frameOf(object).HitTest(pixel);
      if (hit >= 0 && size_t(hit) < std::size(kEdgesOfHandles)) return {object, kEdgesOfHandles[hit]};
    }
  if (isOnPaper && surface.bands().objectAt(surface.twipsAt(pixel))) return {};
  Handle found;
  for (const Band& band : surface.bands().all()) {
    const int below = surface.pixelsOf({0, band.bottom(), 0, 0}).top - pixel.y;
    if (std::abs(below) <= kNearEdge) found.band = &band;
    // Sections without a height have their edges at one place: from above the mouse takes the first of these
    // edges, and from below the last.
    if (below > 0) break;
  }
  return found;
}

}  // namespace

std::unique_ptr<Gesture> moveSelection(Surface& surface, const ReportObject& held, Point from) {
  auto drag = std::make_unique<ObjectDrag>(surface, held, from, AllEdges);
  return drag->canMoveHeld() ? std::move(drag) : nullptr;
}

std::unique_ptr<Gesture> dragHandle(Surface& surface, Point pixel) {
  const Handle handle = handleAt(surface, pixel);
  const Point from = surface.twipsAt(pixel);
  if (handle.band) return std::make_unique<EdgeDrag>(surface, *handle.band, from);
  if (!handle.edges) return nullptr;
  auto drag = std::make_unique<ObjectDrag>(surface, handle.object, from, handle.edges);
  return drag->canMoveHeld() ? std::move(drag) : nullptr;
}

// The first object that can be moved is the one that snaps to the grid, and the others go as far as it does.
// What stands in a cross-tab cannot be moved.
void nudgeSelection(Surface& surface, Point direction, Nudge how) {
  const uint8_t edges = how == Nudge::Move ? AllEdges : direction.x ? Right : Bottom;
  const ViewOptions& options = surface.bands().options();
  const int32_t step = options.snaps && options.gridSize > 0 ? options.gridSize : surface.scale().toTwips(1);
  for (const ReportObject& object : surface.selection.all()) {
    ObjectDrag drag(surface, object, {}, edges, ObjectDrag::Reach::WithinSection);
    if (!drag.canMoveHeld()) continue;
    drag.moveTo({direction.x * step, direction.y * step}, 0);
    return drag.finish();
  }
}

void showCursorAt(Surface& surface, Point pixel) {
  const Handle handle = handleAt(surface, pixel);
  if (handle.edges && surface.frameOf(handle.object).SetCursor(surface, pixel)) return;
  surface.SetCursor(handle.band ? CursorKind::SizeVertical : CursorKind::Arrow);
}
