/*
 * Stores a geoset as a series of tagged records or in an archive, reads both back, and keeps the
 * list of layers. Tables of steps name the fields in their stored order, and one table serves
 * reading and writing alike, because the sink knows its direction. Both forms share these tables
 * but arrange the parts differently: the archive has the coordinates before the layers and the
 * theme layer at the end. Layers that are read pass through AddLayer, which keeps names unique and
 * their number limited. The order of steps is the format itself, so moving one makes stored
 * reports unreadable.
 */
#include "charts/maps/geoset.h"

#include "framework/objects/record_form.h"

namespace vr {
namespace {

// Reading looks for no record behind one with the stop tag.
constexpr uint16_t kGeosetTag = 72, kGeosetEnd = 73, kGeosetVersion = 0x701, kStopTag = 2;

// Records have the sides in another order than archives.
template <class T, auto Member>
ErrorCode box(FieldSink& sink, T& owner) {
  Rect& r = owner.*Member;
  // An archive takes the rectangle as one value. In a record, left 1, top 2, right 3 and bottom 4
  // are stored as 1, 3, 2, 4.
  if (sink.Archive()) return TransferValue(sink, r, As::Long);
  for (int32_t* side : {&r.left, &r.right, &r.top, &r.bottom})
    if (auto e = TransferValue(sink, *side, As::Long)) return e;
  return 0;
}

// Values are numbered from 1, and stored in an order of their own.
template <class T, auto Member, int... Numbers>
ErrorCode reals(FieldSink& sink, T& owner) {
  ErrorCode e = 0;
  // The fold runs from left to right and stops at the first error, which stays in `e`. Number 5 is
  // the element at index 4.
  static_cast<void>(((e = sink.Real((owner.*Member)[Numbers - 1])) || ...));
  return e;
}

constexpr Step<DSMapAffineTransform> kTransformFields[] = {
    call<reals<DSMapAffineTransform, &DSMapAffineTransform::coefficients, 1, 2, 3, 4, 5, 6>>(),
    field<&DSMapAffineTransform::units>(As::Short),
};
// The numbers must name each of the eight values once; one left out would be neither stored nor
// read.
constexpr Step<DSMapDatum> kDatumFields[] = {
    field<&DSMapDatum::code>(As::Short),
    call<reals<DSMapDatum, &DSMapDatum::values, 8, 4, 5, 6, 7, 1, 2, 3>>(),
};

template <class T, auto Member, const auto& Fields>
ErrorCode within(FieldSink& sink, T& owner) {
  // The inner fields go straight into the owner's record, without a tag or version of their own.
  return TransferFields(sink, owner.*Member, Fields);
}

// The projection is split: its value 5 comes before the bounds, the other eight after the datum.
constexpr Step<DSMapCoordSys> kCoordinateFields[] = {
    call<within<DSMapCoordSys, &DSMapCoordSys::transform, kTransformFields>>(),
    call<reals<DSMapCoordSys, &DSMapCoordSys::projection, 5>>(),
    call<box<DSMapCoordSys, &DSMapCoordSys::bounds>>(),
    call<within<DSMapCoordSys, &DSMapCoordSys::datum, kDatumFields>>(),
    call<reals<DSMapCoordSys, &DSMapCoordSys::projection, 7, 8, 2, 1, 9, 6, 3, 4>>(),
    field<&DSMapCoordSys::kind>(As::Short),
    field<&DSMapCoordSys::units>(As::Short),
};
constexpr RecordForm<DSMapCoordSys> kCoordinateForm{75, kGeosetVersion, 4, kCoordinateFields};

// The upper zoom limit is stored before the lower one, the reverse of their order in the struct.
constexpr Step<DSMapLabelSettings> kLabelFields[] = {
    field<&DSMapLabelSettings::allowsDuplicates>(As::Short),
    field<&DSMapLabelSettings::allowsOverlap>(As::Short),
    field<&DSMapLabelSettings::hasZoomRange>(As::Short),
    field<&DSMapLabelSettings::position>(As::Short),
    field<&DSMapLabelSettings::mostZoom>(As::Double),
    field<&DSMapLabelSettings::leastZoom>(As::Double),
};
// The label settings are stored even when hasLabels is false, so the fields of a layer are the
// same in every case.
constexpr Step<DSMapLayer> kLayerFields[] = {
    field<&DSMapLayer::hasZoomRange>(As::Short),
    call<box<DSMapLayer, &DSMapLayer::bounds>>(),
    field<&DSMapLayer::isSelectable>(As::Short),
    field<&DSMapLayer::kind>(As::Compact),
    field<&DSMapLayer::hasLabels>(As::Short),
    field<&DSMapLayer::source>(As::Compact),
    field<&DSMapLayer::mostZoom>(As::Double),
    field<&DSMapLayer::leastZoom>(As::Double),
    field<&DSMapLayer::name>(As::Text),
    field<&DSMapLayer::hasOwnStyle>(As::Short),
    field<&DSMapLayer::file>(As::Text),
    field<&DSMapLayer::isVisible>(As::Short),
    call<within<DSMapLayer, &DSMapLayer::label, kLabelFields>>(),
};
constexpr RecordForm<DSMapLayer> kLayerForm{74, kGeosetVersion, 4, kLayerFields};

// Only what both forms store alike at their start. The theme layer is left out because its place
// differs between them.
constexpr Step<DSGeoset> kViewFields[] = {
    field<&DSGeoset::zoom>(As::Double),
    field<&DSGeoset::centre>(As::Long),
    field<&DSGeoset::name>(As::Text),
    field<&DSGeoset::file>(As::Text),
};

}  // namespace

// ---- Layers

const DSMapLayer* DSGeoset::GetThemeLayer() const {
  // themeLayer is a plain number that nothing ties to the list, so it is checked at each use. An
  // empty list always gives null.
  return themeLayer < layers_.size() ? &layers_[themeLayer] : nullptr;
}

std::optional<size_t> DSGeoset::FindLayer(const std::string& wanted) const {
  const auto found = std::ranges::find(layers_, wanted, &DSMapLayer::name);
  return found == layers_.end() ? std::nullopt : std::optional(size_t(found - layers_.begin()));
}

bool DSGeoset::AddLayer(DSMapLayer layer) {
  constexpr size_t kMostLayers = 1000;  // Only damaged reports have more.
  // The old layer goes first, so a replacement does not count against the limit: with 1000 layers
  // a known name is still accepted, a new one refused. The replacement moves to the end of the
  // list.
  RemoveLayer(layer.name);
  if (layers_.size() >= kMostLayers) return false;
  layers_.push_back(std::move(layer));
  return true;
}

bool DSGeoset::RemoveLayer(const std::string& unwanted) {
  // The number of erased layers becomes the answer: true if there was one of this name.
  return std::erase_if(layers_, [&](const DSMapLayer& layer) { return layer.name == unwanted; });
}

// ---- Stored forms

ErrorCode DSGeoset::SaveTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, true);
  if (auto e = sink.Begin(kGeosetTag, kGeosetVersion, 4)) return e;
  if (auto e = TransferFields(sink, *this, kViewFields)) return e;
  // Count takes a variable because the same call fills it in when reading.
  auto count = int64_t(layers_.size());
  if (auto e = sink.Count(As::Word, count)) return e;
  if (auto e = TransferValue(sink, themeLayer, As::Word)) return e;
  // The first record is closed here, so the layers follow it as records of their own and do not
  // lie within it.
  if (auto e = sink.End()) return e;
  for (DSMapLayer& layer : layers_)
    if (auto e = Transfer(sink, layer, kLayerForm)) return e;
  if (auto e = Transfer(sink, coordinates, kCoordinateForm)) return e;
  if (auto e = sink.Begin(kGeosetEnd, kGeosetVersion, 0)) return e;
  return sink.End();
}

ErrorCode DSGeoset::CreateFromStream(QMTSLVStream& stream, Ref<DSGeoset>& result) {
  const auto geoset = makeRef<DSGeoset>();
  FieldSink sink(stream, false);
  sink.stopTag = kStopTag;
  if (auto e = sink.Begin(kGeosetTag, kGeosetVersion, 4)) return e;
  if (auto e = TransferFields(sink, *geoset, kViewFields)) return e;
  int64_t count = 0;
  if (auto e = sink.Count(As::Word, count)) return e;
  if (auto e = TransferValue(sink, geoset->themeLayer, As::Word)) return e;
  if (auto e = sink.End()) return e;
  // The count comes from the stream. Zero leaves the list empty, and too many layers end the
  // reading with an error.
  for (; count > 0; --count) {
    DSMapLayer layer;
    if (auto e = Transfer(sink, layer, kLayerForm)) return e;
    if (!geoset->AddLayer(std::move(layer))) return QMSetError(error::notSupported);
  }
  if (auto e = Transfer(sink, geoset->coordinates, kCoordinateForm)) return e;
  if (auto e = sink.Begin(kGeosetEnd, kGeosetVersion, 0)) return e;
  if (auto e = sink.End()) return e;
  // Set only after the closing record has been read, so a failure leaves the caller's reference as
  // it was.
  result = geoset;
  return 0;
}

ErrorCode DSGeoset::StoreToArchive(QMArchive& archive) {
  FieldSink sink(archive);
  if (auto e = TransferFields(sink, *this, kViewFields)) return e;
  if (auto e = TransferFields(sink, coordinates, kCoordinateFields)) return e;
  // The transfer works on a copy, so that layers being read reach the list only through AddLayer;
  // when storing, the copy is simply dropped.
  std::vector<DSMapLayer> layers = layers_;
  if (auto e = TransferList(sink, layers, As::Word,
                            [&](DSMapLayer& layer) { return TransferFields(sink, layer, kLayerFields); }))
    return e;
  if (!sink.IsStoring()) {
    // The object may already have layers, and these must not mix with the ones just read.
    RemoveAllLayers();
    for (DSMapLayer& layer : layers)
      if (!AddLayer(std::move(layer))) return QMSetError(error::notSupported);
  }
  return TransferValue(sink, themeLayer, As::Word);
}

ErrorCode DSGeoset::LoadFromArchive(QMArchive& archive) {
  return StoreToArchive(archive);  // The archive knows whether it is read.
}

}  // namespace vr
