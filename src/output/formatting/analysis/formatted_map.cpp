// A map in the content of a page:
//
//   79 { common, index of its picture, tool tip, second text }
#include "output/formatting/analysis/formatted_map.h"

#include "charts/maps/map_renderer.h"
#include "output/formatting/objects/page_content_writer.h"

namespace vr {
namespace {

// Draws a map through the renderer that GetMapRenderer gives, and finds the group or the text at a
// point. The renderer is used under mapDrawLock, after bind has put this object's grid into the
// map instance. Format sets mapReady_, prepareDrawing then tries the pictures, and a failure there
// or in a later drawing hides the map until the next Format.
constexpr uint16_t kMapPictureTag = 79;

bool hasMapRenderer() {
  const QMConditionalLock lock(mapDrawLock());
  return GetMapRenderer() != nullptr;
}

}  // namespace

ErrorCode RDMapObject::CreateFormattedObject(std::unique_ptr<PFFormattedObject>& result, DSRecordReader&) {
  return guarded([&] { result = std::make_unique<PFFormattedMapObject>(*this); });
}

DSMapControlBase* PFFormattedMapObject::bind() const {
  map().SetValueGrid(grid_);
  return GetMapRenderer();
}

ErrorCode PFFormattedMapObject::Format(bool& dropped, const FormatRequest& request) {
  // Set before the base call, because prepareDrawing may turn it to false within that call.
  mapReady_ = true;
  return PFFormattedAnalysisObject::Format(dropped, request);
}

ErrorCode PFFormattedMapObject::prepareDrawing(const FormatRequest& request) {
  if (noContent) return 0;
  if (auto e =
          CollectMemberNames(request.reader, *analysisObject().GetValueGridDefinition(), map().membersBelow))
    return e;
  // Only the size counts, so a zero offset will do. Trying now lets IsVisible know the outcome
  // before anything is drawn.
  drawPictures(wholePlace({}).size());
  return 0;
}

// A map that cannot be drawn is not shown, and does not stop the page.
void PFFormattedMapObject::drawPictures(Size size) {
  const QMConditionalLock lock(mapDrawLock());
  DSMapControlBase* renderer = bind();
  // A nonzero answer is a failure. Without a renderer mapReady_ keeps its value.
  if (!renderer || !renderer->DrawPictures(map(), size)) return;
  QMClearError();
  mapReady_ = false;
}

ErrorCode PFFormattedMapObject::drawAnalysis(QMDrawContext& context, const Rect& place) {
  return DrawPicture(context, place);
}

ErrorCode PFFormattedMapObject::DrawPicture(QMDrawContext& context, const Rect& place) {
  if (!HasPicture()) return 0;
  // Held over both steps, so that no other holder binds its numbers before DrawMap. drawPictures
  // takes the lock again, so it must allow nesting.
  const QMConditionalLock lock(mapDrawLock());
  drawPictures(place.size());
  if (mapReady_ && GetMapRenderer()) GetMapRenderer()->DrawMap(context, place, &map());
  return 0;
}

ErrorCode PFFormattedMapObject::findDataPoint(const Rect& place, Point point,
                                              std::optional<DataPoint>& hit) const {
  const QMConditionalLock lock(mapDrawLock());
  DSMapControlBase* renderer = bind();
  if (!renderer || !place.contains(point)) return 0;
  if (auto e = renderer->PrepareMap(&map(), DSMapControlBase::Content::ThemeLayer)) return e;
  std::string region;
  if (!renderer->HitTestRegion(point, place, region)) return 0;
  // A region stands for a whole group, so no series is given. Without a matching group `hit` stays
  // unchanged.
  if (const auto group = map().FindGroupOf(region)) hit = {*group, std::nullopt};
  return 0;
}

ErrorCode PFFormattedMapObject::describePoint(const Rect& place, Point point, std::string& text) const {
  const QMConditionalLock lock(mapDrawLock());
  DSMapControlBase* renderer = bind();
  // Outside the map the text stays as the caller passed it.
  if (!renderer || !place.contains(point)) return 0;
  if (auto e = renderer->PrepareMap(&map())) return e;
  renderer->GetToolTipText(point, place, text);
  return 0;
}

// Without the map control there is no picture to write.
void PFFormattedMapObject::RegisterResources(PageContentWriter& stream) {
  if (hasMapRenderer())
    PFFormattedAnalysisObject::RegisterResources(stream);
  else
    PFFormattedGraphicObject::RegisterResources(stream);
}

ErrorCode PFFormattedMapObject::Save(PageContentWriter& stream, Point offset) {
  return savePicture(stream, kMapPictureTag, offset);
}

}  // namespace vr
