/*
 * Counts the bytes that drawings keep for speed and clears the oldest holders above the limit, and
 * decides whether a style belongs to one drawing or to its chart. The cache holds plain pointers,
 * so an instance takes itself out in its destructor.
 */
#include "charts/values/object_instance.h"

namespace vr {

// ---- What they keep to be drawn faster

void DrawingCache::Note(DSObjectInstance& instance) {
  Forget(instance);
  instance.cachedBytes_ = instance.GetCacheBytes();
  if (!instance.cachedBytes_) return;
  instance.inCache_ = holders_.insert(holders_.end(), &instance);
  bytes_ += instance.cachedBytes_;
  // The newest stands last. With 900,000 bytes held and 300,000 added, holders go from the front
  // until at most 1,048,576 remain; the new one stays even if it is larger than that alone.
  while (bytes_ > kMostBytes && holders_.front() != &instance) {
    DSObjectInstance& oldest = *holders_.front();
    // Forgotten first, so that its count is already 0 if ClearCache leads back into Note.
    Forget(oldest);
    oldest.ClearCache();
  }
}

void DrawingCache::Forget(DSObjectInstance& instance) {
  const size_t bytes = std::exchange(instance.cachedBytes_, 0);
  if (!bytes) return;
  bytes_ -= bytes;
  holders_.erase(instance.inCache_);
}

DSObjectInstance::~DSObjectInstance() {
  if (cache_) cache_->Forget(*this);
}

void DSObjectInstance::NoteCacheBytes() {
  if (cache_) cache_->Note(*this);
}

// ---- Charts

RDChartStyle* DSChartInstance::GetChartStyle() const {
  return ownStyle_ ? ownStyle_.get() : GetChartObject().GetChartStyle();
}

void DSChartInstance::SetOwnStyle(Ref<RDChartStyle> style) {
  if (GetChartObject().GetPlacementLevel().value_or(0) || !GetChartObject().GetDefinition())
    ownStyle_ = std::move(style);
  else
    GetChartObject().GetChartDefinition()->SetChartStyle(std::move(style));
}

}  // namespace vr
