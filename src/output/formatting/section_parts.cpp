#include "output/formatting/section_parts.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <queue>
#include <tuple>
#include <vector>

namespace vr {
namespace {

constexpr int32_t kUnseen = SectionPart::kUnseen;

// An edge that moves by itself: the upper one of an object, and both of a line or a box.
struct Edge {
  SectionPart* part;
  bool lower;
  int32_t y;
  size_t group = 0;  // Edges of one group move together.
};

bool isBelow(const Edge& edge, const SectionPart& above) {
  const Rect &own = edge.part->place, &others = above.place;
  const int32_t shared = std::min(own.right, others.right) - std::max(own.left, others.left);
  return edge.part != &above && shared >= std::min(kUnseen, own.width()) &&
         others.bottom <= edge.y + SlackBelow(above.place);
}

// Whether the edge moves because that part has grown or moved: it would be covered.
bool isFrom(const Edge& edge, const SectionPart& above) {
  return isBelow(edge, above) && int64_t(above.place.bottom) + above.bottom > edge.y + kUnseen;
}

// Whether the edge lies within the box, which takes it along.
bool frames(const SectionPart& box, const Edge& edge) {
  const Rect &inner = edge.part->place, &outer = box.place;
  return edge.part != &box && !edge.lower && inner.top >= outer.top &&
         (!box.hasBottom || inner.top < outer.bottom) && inner.left >= outer.left - kUnseen &&
         inner.right <= outer.right + kUnseen;
}

// A part whose lower edge has moved.
struct Lowered {
  const SectionPart* part;
  int32_t reach;  // by how much it has moved; with Moves::closesGaps_, where on the page it lies now
  size_t order;   // in which the parts moved

  int32_t firstBelow() const { return part->place.bottom - SlackBelow(part->place); }
  bool operator<(const Lowered& other) const { return firstBelow() > other.firstBelow(); }
};

bool isFurther(const Lowered& a, const Lowered& b) {
  return a.reach > b.reach || (a.reach == b.reach && a.order < b.order);
}

class Moves {
 public:
  // Usually parts move down by as much as what stands above them, and so keep their distance. Where there is
  // little room, `closesGaps` moves them only so far that nothing is covered.
  Moves(std::span<SectionPart> parts, bool closesGaps) : closesGaps_(closesGaps) {
    for (SectionPart& part : parts) {
      part.top = part.bottom = 0;
      part.movedBy = nullptr;
      if (part.kind == SectionPart::None) continue;
      if (part.hasTop) edges_.push_back({&part, false, part.place.top});
      if (part.isDrawing() && part.hasBottom) edges_.push_back({&part, true, part.place.bottom});
      if (!part.hasTop && !part.isDrawing()) noteBottom(part, part.growth);
    }
    std::ranges::stable_sort(edges_, {}, &Edge::y);
    for (size_t i = 0; i < edges_.size(); ++i) edges_[i].group = i;
    groupCaptions();
    groupLines();
    std::ranges::stable_sort(edges_, {}, &Edge::group);
  }

  void run() {
    for (auto first = edges_.begin(); first != edges_.end();) {
      const auto end =
          std::find_if(first, edges_.end(), [&](const Edge& one) { return one.group != first->group; });
      move({first, end});
      first = end;
    }
  }

 private:
  // A caption moves with the nearest object on the same line of text.
  void groupCaptions() {
    for (Edge& caption : edges_) {
      if (caption.part->kind != SectionPart::Caption) continue;
      const Rect& own = caption.part->place;
      const int32_t reach = own.height() / 2;
      // A text of several lines may begin below an object, and below all that begins higher than that.
      auto first = std::ranges::lower_bound(edges_, own.top, {}, &Edge::y);
      while (first != edges_.begin() && std::prev(first)->y >= own.top - reach &&
             !isBelow(caption, *std::prev(first)->part))
        --first;
      Edge* named = nullptr;
      // How far beside it an object stands, whether at its left, and how much higher or lower.
      std::tuple<int32_t, bool, int32_t> nearest;
      for (auto one = first; one != edges_.end() && one->y <= own.top + reach; ++one) {
        if (one->part->kind != SectionPart::Object) continue;
        const Rect& other = one->part->place;
        if (own.top - one->y > other.height() / 2) continue;
        const std::tuple distance{std::max(other.left - own.right, own.left - other.right),
                                  other.left < own.left, std::abs(one->y - own.top)};
        if (named && distance >= nearest) continue;
        named = &*one;
        nearest = distance;
      }
      if (named) caption.group = named->group;
    }
  }

  void groupLines() {
    std::vector<Edge*> row;  // the edges at about one height
    const auto join = [&] {
      std::ranges::sort(row, {}, [](const Edge* one) { return one->part->place.left; });
      int32_t right = 0;
      for (size_t i = 0; i < row.size(); ++i) {
        const Rect& place = row[i]->part->place;
        if (i && place.left <= right + kUnseen) row[i]->group = row[i - 1]->group;
        right = i && row[i]->group == row[i - 1]->group ? std::max(right, place.right) : place.right;
      }
      row.clear();
    };
    for (Edge& edge : edges_) {
      if (!edge.part->isDrawing()) continue;
      if (!row.empty() && edge.y > row.front()->y + kUnseen) join();
      row.push_back(&edge);
    }
    join();
  }

  void move(std::span<Edge> group) {
    for (const Edge& edge : group) takeAbove(edge.y);
    int32_t distance = 0;
    const SectionPart* by = nullptr;
    for (const Edge& edge : group) {
      distance = std::max({distance, edge.lower ? edge.part->leastBottom : edge.part->leastTop,
                           edge.lower ? edge.part->top : 0});
      if (const Lowered* above = furthestAbove(edge, closesGaps_ ? distance + edge.y : distance)) {
        distance = closesGaps_ ? above->reach - edge.y : above->reach;
        by = above->part;
      }
      for (const SectionPart* box : movedBoxes_)
        if (box->top > distance && frames(*box, edge)) {
          distance = box->top;
          by = box->movedBy;
        }
    }
    for (const Edge& edge : group) {
      SectionPart& part = *edge.part;
      if (distance && !part.movedBy) part.movedBy = by;
      if (edge.lower) {
        noteBottom(part, distance);
        continue;
      }
      part.top = distance;
      if (part.kind == SectionPart::Box && distance) movedBoxes_.push_back(&part);
      if (!part.isDrawing()) noteBottom(part, distance + part.growth);
    }
  }

  void noteBottom(SectionPart& part, int32_t distance) {
    part.bottom = distance;
    if (distance <= kUnseen) return;
    const int32_t reach = closesGaps_ ? part.place.bottom + distance : distance;
    lowered_.push({&part, reach, loweredCount_++});
  }

  // The part above that moves the edge furthest. Null: none of them reaches further than `reach`.
  const Lowered* furthestAbove(const Edge& edge, int32_t reach) {
    const Lowered* furthest = nullptr;
    for (const std::vector<Lowered>& strip : stripsOf(edge.part->place)) {
      const auto found = std::ranges::find_if(
          strip, [&](const Lowered& one) { return one.reach <= reach || isFrom(edge, *one.part); });
      if (found == strip.end() || found->reach <= reach) continue;
      if (!furthest || isFurther(*found, *furthest)) furthest = &*found;
    }
    return furthest;
  }

  // Only what stands above or below it can meet a part.
  std::span<std::vector<Lowered>> stripsOf(const Rect& place) {
    constexpr int32_t kWidth = 500;  // twips; what lies beyond the last strip counts to it
    const auto stripAt = [&](int32_t x) {
      return size_t(std::clamp(x / kWidth, 0, int32_t(above_.size()) - 1));
    };
    const size_t first = stripAt(std::min(place.left, place.right));
    return std::span(above_).subspan(first, stripAt(std::max(place.left, place.right)) - first + 1);
  }

  // What ends above that height may move what lies there.
  void takeAbove(int32_t y) {
    for (; !lowered_.empty() && lowered_.top().firstBelow() <= y; lowered_.pop()) {
      for (std::vector<Lowered>& strip : stripsOf(lowered_.top().part->place))
        strip.insert(std::ranges::upper_bound(strip, lowered_.top(), isFurther), lowered_.top());
    }
  }

  const bool closesGaps_;
  std::vector<Edge> edges_;               // from the top
  std::priority_queue<Lowered> lowered_;  // parts that lie too low to move the present edge
  // Lowered parts above the present edge, for each vertical strip of the section, and the furthest first.
  std::array<std::vector<Lowered>, 40> above_;
  size_t loweredCount_ = 0;
  std::vector<const SectionPart*> movedBoxes_;  // boxes whose upper edge has moved
};

}  // namespace

int32_t SlackBelow(const Rect& place) {
  return std::clamp(place.height() / 4, 0, 3 * kUnseen);
}

void MoveBelowGrowth(std::span<SectionPart> parts) {
  Moves(parts, /*closesGaps=*/false).run();
}

void LimitGrowth(std::span<SectionPart> parts, int32_t bottom) {
  for (bool closesGaps = false;; closesGaps = true) {
    Moves(parts, closesGaps).run();
    SectionPart* grown = nullptr;
    int32_t excess = 0;
    for (const SectionPart& part : parts) {
      if (!part.movedBy || part.place.bottom + part.bottom <= bottom) continue;
      excess = part.place.bottom + part.bottom - bottom;
      // The nearest part above it that has grown.
      const SectionPart* one = part.growth > 0 ? &part : part.movedBy;
      while (one && one->growth <= 0) one = one->movedBy;
      if (one) {
        grown = &parts[size_t(one - parts.data())];
        break;
      }
    }
    if (!grown) return;
    if (closesGaps) grown->growth = std::max(grown->growth - excess, 0);
  }
}

}  // namespace vr
