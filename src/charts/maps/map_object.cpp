/*
 * Describes the map as a kind of object in a section, draws it in the design and registers its
 * class for archives. In the design it is prepared without an instance, so no values of the report
 * are needed.
 */
#include "charts/maps/map_object.h"

#include "charts/maps/map_renderer.h"
#include "framework/draw/draw_context.h"
#include "model/library.h"
#include "report/bands/section.h"
#include "text_ids.h"

namespace vr {

const ObjectKind kMapObjectKind{
    .kind = 11,
    .kindClass = 5,
    .exportKind = 78,
    .recordTag = 182,
    .endTag = 183,
    .lengthSize = 4,
    .name = textId::mapKind,
    .toolTip = textId::mapObject,
    .coclass = &typeMapObject,
    .traits = ObjectTrait::Map | ObjectTrait::CanCopy,
    .make = makeObject<RDMapObject>,
};

RDMapObject::RDMapObject(RDSection& section, Ref<RDMapDefinition> definition)
    : RDAnalysisObject(&section, std::move(definition)) {
  MakeDefaultName();
}

// The design shows a map of the world, whatever the data are.
bool RDMapObject::DrawContent(QMDrawContext& context, Point offset, std::optional<Color>) {
  // Taken before the renderer is fetched and held until the drawing is done, as the renderer keeps
  // state between its calls.
  const QMConditionalLock lock(mapDrawLock());
  DSMapControlBase* renderer = GetMapRenderer();
  if (!renderer) return true;
  context.GetDC()->SetBkOpaque(false);
  // The error is dropped on purpose: without a drawable instance, DrawMap plays the placeholder.
  static_cast<void>(renderer->PrepareMap(nullptr));
  renderer->DrawMap(context, GetContentRect().moved(offset), nullptr);
  return true;
}

void registerMapClasses() {
  static constexpr ArchivedClass kMapClasses[] = {archived<RDMapObject>("RDMapObject")};
  registerArchivedClasses(kMapClasses);
}

}  // namespace vr
