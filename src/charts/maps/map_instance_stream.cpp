// How a map's drawing is saved.
//
//   70 { legend's share, first centre, own style, names, the map's names for them, sizes of charts }
//        the geoset's records   [the style's]   key   71
#include "charts/maps/map_instance.h"
#include "report/sources/source_records.h"

namespace vr {
namespace {

// The fields of a drawing as they are stored. The two lists belong together by index: names[i] of
// the values is namesOnMap[i] on the map.
struct MapDrawing {
  double legendShare = 0.25;
  Point firstCentre;
  bool hasOwnStyle = false;
  std::vector<std::string> names, namesOnMap;
  double chartHeight = 1, chartWidth = 1;
};
// Both stored forms use these steps, for saving and for loading, so their order is the order of
// the fields in a file.
constexpr Step<MapDrawing> kMapDrawingSteps[] = {
    field<&MapDrawing::legendShare>(As::Double),
    field<&MapDrawing::firstCentre>(As::Long),
    field<&MapDrawing::hasOwnStyle>(As::Short),
    valueList<&MapDrawing::names, As::Text>(As::Word, {.group = 1}),
    valueList<&MapDrawing::namesOnMap, As::Text>(As::Word, {.group = 1}),
    field<&MapDrawing::chartHeight>(As::Double, {.group = 1}),
    field<&MapDrawing::chartWidth>(As::Double, {.group = 1}),
};
constexpr RecordForm<MapDrawing> kMapDrawingForm{DSMapInstance::kTag, kSourceRecordVersion, 4,
                                                 kMapDrawingSteps};

}  // namespace

// Writes the fields, then the geoset, then the style if there is one. Load reads in the same
// order, and only the stored hasOwnStyle tells it whether a style follows.
ErrorCode DSMapInstance::Save(FieldSink& sink) const {
  // Filled by position, so this list must follow the order of the members of MapDrawing.
  MapDrawing drawing{legendShare, firstCentre, HasOwnStyle(), {}, {}, chartHeight, chartWidth};
  for (const auto& [name, onMap] : otherNames) {
    drawing.names.push_back(name);
    drawing.namesOnMap.push_back(onMap);
  }
  if (QMTSLVStream* stream = sink.Records()) {
    if (auto e = Transfer(sink, drawing, kMapDrawingForm)) return e;
    if (auto e = geoset->SaveTSLV(*stream)) return e;
    return ownStyle_ ? ownStyle_->SaveTSLV(*stream) : 0;
  }
  if (auto e = TransferFields(sink, drawing, kMapDrawingSteps)) return e;
  if (auto e = geoset->StoreToArchive(*sink.Archive())) return e;
  return ownStyle_ ? ownStyle_->StoreToArchive(*sink.Archive()) : 0;
}

// Reads everything first and leaves the making of the instance to `make`, because an instance
// needs its map object.
ErrorCode DSMapInstance::Load(FieldSink& sink, const RDAnalysisObject*, Maker& make) {
  MapDrawing drawing;
  auto geoset = makeRef<DSGeoset>();
  Ref<RDMapStyle> style;
  if (auto e = TransferFields(sink, drawing, kMapDrawingSteps)) return e;
  if (QMTSLVStream* stream = sink.Records()) {
    // Load begins no record itself but ends one here: the geoset and the style stand after the
    // record of the fields, not in it.
    if (auto e = stream->EndReadRecord()) return e;
    if (auto e = DSGeoset::CreateFromStream(*stream, geoset)) return e;
    if (auto e = drawing.hasOwnStyle ? RDMapStyle::ReadFromStream(*stream, style) : ErrorCode()) return e;
  } else {
    if (auto e = geoset->LoadFromArchive(*sink.Archive())) return e;
    if (drawing.hasOwnStyle) {
      style = makeRef<RDMapStyle>();
      if (auto e = style->LoadFromArchive(*sink.Archive())) return e;
    }
  }
  // Captures by value, since it runs after Load has returned. Geoset and style are held by
  // reference counts, so the instance gets the very objects that were read.
  make = [=](RDAnalysisObject& object) {
    const auto map = makeRef<DSMapInstance>(static_cast<RDMapObject&>(object));
    map->legendShare = drawing.legendShare;
    map->firstCentre = drawing.firstCentre;
    // If the lists differ in length, the names without a partner are dropped. Of equal names the
    // first one counts.
    for (size_t i = 0; i < std::min(drawing.names.size(), drawing.namesOnMap.size()); ++i)
      map->otherNames.emplace(drawing.names[i], drawing.namesOnMap[i]);
    map->chartHeight = drawing.chartHeight;
    map->chartWidth = drawing.chartWidth;
    map->geoset = geoset;
    map->ownStyle_ = style;
    return Ref<DSObjectInstance>(map.get());
  };
  return 0;
}

}  // namespace vr
