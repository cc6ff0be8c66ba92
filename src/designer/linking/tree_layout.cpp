// The part of LinkSet that is about places, in pixels of the diagram. Rearrange puts each tree of links from
// the left to the right, one tree below the other.
#include <algorithm>
#include <unordered_set>

#include "designer/linking/link_set.h"

namespace vr {
namespace {

constexpr Point kFirstPlace = {10, 10};
constexpr int32_t kGapAcross = 30, kGapDown = 10, kNextBoxDown = 40;

class TreeLayout {
 public:
  explicit TreeLayout(const LinkSet& set) : set_(set) {}

  void placeTree(LinkBox& box) {
    const Point corner = free_;
    box.place = box.place.moved({corner.x - box.place.left, corner.y - box.place.top});
    placed_.insert(&box);
    free_.x += box.place.width() + kGapAcross;
    while (LinkBox* child = nextChild(box)) placeTree(*child);
    free_ = {corner.x, std::max(free_.y, box.place.bottom + kGapDown)};
  }
  bool isPlaced(const LinkBox& box) const { return placed_.contains(&box); }

 private:
  // The child whose link starts at the uppermost row of the box, so that few lines cross.
  LinkBox* nextChild(const LinkBox& box) const {
    const BoxLink* best = nullptr;
    for (const BoxLink& link : set_.GetLinks()) {
      if (link.from != &box || isPlaced(*link.to)) continue;
      if (!best || link.pairs.front().fromRow <= best->pairs.front().fromRow) best = &link;
    }
    return best ? best->to : nullptr;
  }

  const LinkSet& set_;
  std::unordered_set<const LinkBox*> placed_;
  Point free_ = kFirstPlace;
};

}  // namespace

void LinkSet::Rearrange() {
  TreeLayout layout(*this);
  for (LinkBox* root : CollectStartingPoints()) layout.placeTree(*root);
  UpdateExtents();
}

void LinkSet::UpdateExtents() {
  extents_ = {};
  freePlace_ = kFirstPlace;
  for (const auto& box : boxes_) {
    const Rect& place = box->place;
    const bool isFirst = box == boxes_.front();
    // A new box stands beside the rightmost one, and a little lower.
    if (isFirst || place.right > extents_.right)
      freePlace_ = {place.right + kGapAcross, place.top + kNextBoxDown};
    extents_ = isFirst ? place
                       : Rect{std::min(extents_.left, place.left), std::min(extents_.top, place.top),
                              std::max(extents_.right, place.right), std::max(extents_.bottom, place.bottom)};
  }
}

void LinkSet::MoveAllBoxes(Point by) {
  for (const auto& box : boxes_) box->place = box->place.moved(by);
  UpdateExtents();
}

LinkLine LinkSet::GetLine(const BoxLink& link, const LinkedRows& rows) const {
  return {link.from->GetLineStart(rows.fromRow, look), link.to->GetLineEnd(rows.toRow, look)};
}

std::optional<LinkPairPosition> LinkSet::HitTest(Point p) const {
  for (size_t link = 0; link < links_.size(); ++link)
    for (size_t pair = 0; pair < links_[link].pairs.size(); ++pair)
      if (GetLine(links_[link], links_[link].pairs[pair]).HitTest(p)) return LinkPairPosition{link, pair};
  return {};
}

}  // namespace vr
