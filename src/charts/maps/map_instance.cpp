/*
 * Holds what one drawing of a map knows: its style, its cached pictures and the names of its
 * regions. Another grid or newly copied settings drop the pictures, and IsDrawnFor decides whether
 * those that are left still serve a size.
 */
#include "charts/maps/map_instance.h"

namespace vr {

RDMapStyle* DSMapInstance::GetMapStyle() const {
  return ownStyle_ ? ownStyle_.get() : GetMapObject().GetMapStyle();
}

void DSMapInstance::SetOwnStyle(Ref<RDMapStyle> style) {
  // A missing level counts as 0. The style stays with the drawing at a level above 0 or without a
  // definition; otherwise it goes to the definition that all drawings of the map share.
  if (GetMapObject().GetPlacementLevel().value_or(0) || !GetMapObject().GetDefinition())
    ownStyle_ = std::move(style);
  else
    GetMapObject().GetMapDefinition()->SetMapStyle(std::move(style));
}

void DSMapInstance::ApplyToOwnStyle(const RDMapStyle& style) {
  if (!ownStyle_) return;
  ownStyle_->settings = style.settings;
  ClearCache();
}

void DSMapInstance::SetValueGrid(Ref<DSAnalysisGrid> grid) {
  // Compares which object it is, not the values in it.
  if (GetValueGrid() != grid.get()) ClearCache();
  DSObjectInstance::SetValueGrid(std::move(grid));
}

bool DSMapInstance::IsDrawnFor(Size twips) const {
  constexpr double kSameShape = 0.01;
  // Compares the shapes crosswise, without a division. Drawn for 4000 by 2000 and asked for 2000
  // by 1000, both products are 4,000,000; for 2000 by 1100 they are 4,400,000 and 4,000,000, which
  // is too far apart.
  const double width = double(drawnFor.cx) * twips.cy, height = double(drawnFor.cy) * twips.cx;
  return twips.cx <= drawnFor.cx && twips.cy <= drawnFor.cy && std::abs(width - height) <= kSameShape * width;
}

size_t DSMapInstance::GetCacheBytes() const {
  const auto bytesOf = [](const std::optional<Metafile>& picture) {
    return picture ? picture->bytes().size() : 0;
  };
  return bytesOf(mapPicture) + bytesOf(legendPicture);
}

void DSMapInstance::ClearCache() {
  mapPicture.reset();
  legendPicture.reset();
  // With a size of zero, IsDrawnFor refuses every real size.
  drawnFor = {};
  NoteCacheBytes();
}

const std::string& DSMapInstance::GetRegionOf(const std::string& group) const {
  const auto other = otherNames.find(group);
  return other == otherNames.end() ? group : other->second;
}

std::optional<size_t> DSMapInstance::FindGroupOf(const std::string& region) const {
  const DSAnalysisGrid* grid = GetValueGrid();
  // Without a grid the loop does not run. If several groups lead to one region, the first is
  // returned.
  for (size_t i = 0; grid && i < grid->GetGroupCount(); ++i)
    if (GetRegionOf(grid->GetGroupName(i)) == region) return i;
  return {};
}

double DSMapInstance::GetMapShare() const {
  const RDMapStyle* style = GetMapStyle();
  // A share that a file got wrong leaves room for both.
  const double legend = legendShare >= 0.05 && legendShare <= 0.95 ? legendShare : 0.25;
  return style && style->settings.showLegend ? 1 - legend : 1;
}

}  // namespace vr
