// What passes between a geoset and the map control: layers, coordinates and the view.
#include <unordered_set>

#include "charts/maps/map_calls.h"
#include "charts/maps/map_renderer.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr::mapDrawing {
namespace {

constexpr double kLabelPoints = 16;

// Writes what can be set on a layer that is loaded already. Name, file, bounds, kind and source
// are only read back, by readLayerSettings; the file takes effect when the layer is added.
void applyLayerSettings(const MapObject<Layer>& to, const DSMapLayer& layer) {
  to.put(Layer::HasZoomRange, layer.hasZoomRange);
  to.put(Layer::HasOwnStyle, layer.hasOwnStyle);
  to.put(Layer::IsSelectable, layer.isSelectable);
  to.put(Layer::IsVisible, layer.isVisible);
  to.put(Layer::HasLabels, layer.hasLabels);
  to.put(Layer::LeastZoom, layer.leastZoom);
  to.put(Layer::MostZoom, layer.mostZoom);
  const auto label = to.object<Label>(Layer::Label);
  setTextSize(label.object<Style>(Label::Style), kLabelPoints);
  label.put(Label::AllowsDuplicates, layer.label.allowsDuplicates);
  label.put(Label::AllowsOverlap, layer.label.allowsOverlap);
  label.put(Label::Position, layer.label.position);
  label.put(Label::HasZoomRange, layer.label.hasZoomRange);
  label.put(Label::LeastZoom, layer.label.leastZoom);
  label.put(Label::MostZoom, layer.label.mostZoom);
}

DSMapLayer readLayerSettings(const MapObject<Layer>& from) {
  DSMapLayer layer;
  layer.name = from.text(Layer::Name);
  layer.file = from.text(Layer::File);
  // A flag is set for any number but 0, hence also for -1, which is true in Automation.
  layer.hasZoomRange = from.number(Layer::HasZoomRange) != 0;
  layer.hasOwnStyle = from.number(Layer::HasOwnStyle) != 0;
  layer.isSelectable = from.number(Layer::IsSelectable) != 0;
  layer.isVisible = from.number(Layer::IsVisible) != 0;
  layer.hasLabels = from.number(Layer::HasLabels) != 0;
  layer.leastZoom = from.number(Layer::LeastZoom);
  layer.mostZoom = from.number(Layer::MostZoom);
  layer.bounds = wholeBoxOf(from.object<Rectangle>(Layer::Bounds));
  layer.kind = int32_t(from.number(Layer::Kind));
  layer.source = int32_t(from.number(Layer::Source));
  const auto label = from.object<Label>(Layer::Label);
  // A layer that the control has chosen itself gets our size of labels here.
  setTextSize(label.object<Style>(Label::Style), kLabelPoints);
  layer.label.allowsDuplicates = label.number(Label::AllowsDuplicates) != 0;
  layer.label.allowsOverlap = label.number(Label::AllowsOverlap) != 0;
  layer.label.position = int16_t(label.number(Label::Position));
  layer.label.hasZoomRange = label.number(Label::HasZoomRange) != 0;
  layer.label.leastZoom = label.number(Label::LeastZoom);
  layer.label.mostZoom = label.number(Label::MostZoom);
  return layer;
}

// ---- Coordinate systems. Lists of values have numbers in a row.

template <class Member, class List>
void readValues(const MapObject<Member>& from, Member first, List& values) {
  // The length of the list decides how many properties are read: item 2 comes from the property
  // numbered first + 2.
  for (size_t i = 0; i < values.size(); ++i) values[i] = from.number(Member(int32_t(first) + int32_t(i)));
}

// The counterpart of madeCoordSys: a field that is added to one must be added to the other, or it
// is lost between control and geoset.
DSMapCoordSys readCoordSys(const MapObject<CoordSys>& from) {
  DSMapCoordSys system;
  system.kind = int16_t(from.number(CoordSys::Kind));
  system.units = int16_t(from.number(CoordSys::Units));
  readValues(from, CoordSys::FirstParameter, system.projection);
  const auto datum = from.object<Datum>(CoordSys::Datum);
  system.datum.code = int16_t(datum.number(Datum::Code));
  readValues(datum, Datum::FirstValue, system.datum.values);
  system.bounds = wholeBoxOf(from.object<Rectangle>(CoordSys::Bounds));
  const auto transform = from.object<AffineTransform>(CoordSys::Transform);
  system.transform.units = int16_t(transform.number(AffineTransform::Units));
  readValues(transform, AffineTransform::FirstCoefficient, system.transform.coefficients);
  return system;
}

}  // namespace

// Builds from the inside out, since transform, datum and bounds are arguments of the last call.
// The values are passed one by one, so the lists must hold at least 6 coefficients, 8 values of
// the datum and 9 parameters of the projection.
Variant madeCoordSys(const DSMapCoordSys& system) {
  const auto transform = createMapObject<AffineTransform>(kAffineTransform);
  const auto& c = system.transform.coefficients;
  transform.call(AffineTransform::Set, {system.transform.units, c[0], c[1], c[2], c[3], c[4], c[5]});
  const auto datum = createMapObject<Datum>(kDatum);
  const auto& d = system.datum.values;
  datum.call(Datum::Set, {system.datum.code, d[0], d[1], d[2], d[3], d[4], d[5], d[6], d[7]});
  const auto bounds = createMapObject<Rectangle>(kRectangle);
  const Rect& b = system.bounds;
  bounds.call(Rectangle::Set, {double(b.left), double(b.top), double(b.right), double(b.bottom)});
  const auto made = createMapObject<CoordSys>(kCoordSys);
  const auto& p = system.projection;
  made.call(CoordSys::Set, {system.kind, datum, double(system.units), p[0], p[1], p[2], p[3], p[4], p[5],
                            p[6], p[7], p[8], bounds, transform});
  return made;
}

// ---- Layers

void DSMapControlBase::letGoOfLayers() {
  // These refer to objects of the control's layers and are given up before LoadLayers removes the
  // layers. While they are null, methods such as ApplyView and ShowThemeDialog return at once.
  dataset_ = {};
  themeLayer_ = {};
  theme_ = {};
}

// Leaves the theme layer null if its file is not there; then the map is bound anew. A file is drawn once,
// also if a damaged report names it a thousand times.
void DSMapControlBase::LoadLayers(Content content) {
  letGoOfLayers();
  loaded_ = content;
  layers().call(Layers::RemoveAll);
  const DSMapLayer* wanted = geoset().GetThemeLayer();
  // The views point into the geoset's layers, which therefore must not change during the loop.
  std::unordered_set<std::string_view> files;
  for (const DSMapLayer& layer : geoset().GetLayers()) {
    // Compared by file, not by index: if two entries name the wanted file, the first is loaded,
    // with its own settings, and becomes the theme layer.
    const bool isWanted = wanted && layer.file == wanted->file;
    if (layer.IsMadeByRenderer() || (content == Content::ThemeLayer && !isWanted)) continue;
    // Comes after the test above, so that an entry which is skipped does not use up its file.
    if (!files.insert(layer.file).second) continue;
    const auto added = layers().object<Layer>(Layers::Add, {layer.file, Variant::missing()});
    applyLayerSettings(added, layer);
    if (isWanted) themeLayer_ = added;
  }
}

void DSMapControlBase::CaptureLayers() {
  // The view is taken at each call, but layers and coordinates only while the geoset has no
  // layers. So what a report has saved is not overwritten by what the control shows.
  captureView();
  if (!geoset().GetLayers().empty()) return;
  const std::string theme = themeLayer_.text(Layer::Name);
  for (const auto& layer : itemsOf<Layer>(layers())) geoset().AddLayer(readLayerSettings(layer));
  // The geoset refers to its theme layer by index, which is found through the name. If the name is
  // missing, the first layer serves.
  geoset().themeLayer = uint16_t(geoset().FindLayer(theme).value_or(0));
  geoset().coordinates = readCoordSys(control_.object<CoordSys>(Control::DisplayCoords));
}

ErrorCode DSMapControlBase::ReloadLayers() {
  // Without a theme layer there is nothing to reload, and that is no error.
  if (!themeLayer_) return 0;
  const bool loaded = attempt([&] {
    LoadLayers(Content::All);
    // Set only when all layers were loaded, since an error leaves the block before this line.
    mustBuild_ = true;
  });
  // Also after a failure, because by then the control may have lost its layers and the pictures
  // would show an older state.
  instance_->ClearCache();
  return loaded ? BuildMap() : QMSetError(error::notSupported);
}

// ---- The view

void DSMapControlBase::captureView() {
  // The zoom is kept as it is, but the centre loses its fraction, since the geoset stores whole
  // units.
  geoset().zoom = control_.number(Control::Zoom);
  geoset().centre = {truncated(control_.number(Control::CentreX)),
                     truncated(control_.number(Control::CentreY))};
}

void DSMapControlBase::ApplyView() {
  if (!themeLayer_) return;
  attempt([&] {
    control_.put(Control::CentreX, double(geoset().centre.x));
    control_.put(Control::CentreY, double(geoset().centre.y));
    control_.put(Control::Zoom, geoset().zoom);
  });
}

void DSMapControlBase::ApplyCoordSys() {
  if (!themeLayer_) return;
  attempt([&] { control_.put(Control::DisplayCoords, madeCoordSys(geoset().coordinates)); });
}

void DSMapControlBase::zoomTo(double zoom, PointF centre) {
  // The view is read back from the control instead of being taken from the arguments, so the
  // geoset holds what the control made of them. The pictures show the old view and must go.
  control_.call(Control::ZoomTo, {zoom, centre.x, centre.y});
  captureView();
  instance_->ClearCache();
}

void DSMapControlBase::PanBy(Point offset, const Rect& place) {
  if (!themeLayer_) return;
  attempt([&] {
    // The difference of two converted points turns a distance on the screen into one on the map;
    // where the view stands at the moment cancels out.
    const PointF by = ToMapCoordinates(offset, place) - ToMapCoordinates({}, place);
    const PointF centre{control_.number(Control::CentreX), control_.number(Control::CentreY)};
    // The centre moves against the drag: if the offset is worth 10 units to the right, a centre at
    // 100 goes to 90 and the map follows the pointer.
    zoomTo(control_.number(Control::Zoom), centre - by);
  });
}

void DSMapControlBase::ZoomAt(Point point, const Rect& place, double factor) {
  // Written this way round, the test also refuses a factor that is not a number, besides zero and
  // negative ones.
  if (!themeLayer_ || !(factor > 0)) return;
  attempt([&] {
    // A factor of 2 halves the control's zoom, say from 4000 to 2000. The point is made relative
    // to the place first, and what lies under it becomes the new centre.
    zoomTo(control_.number(Control::Zoom) / factor, ToMapCoordinates(point - place.topLeft(), place));
    // Must follow the zoom, so that the charts are measured in the new view.
    if (theme_) measureCharts();
  });
}

// ---- Dialogs

void DSMapControlBase::ShowCoordSysDialog(DSMapCoordSys& system, bool& changed) {
  // Set first, so that a cancelled dialog or an error before the answer leaves the caller with no
  // change.
  changed = false;
  attempt([&] {
    const auto shown = control_.object<CoordSys>(Control::DisplayCoords);
    if (!shown.number(CoordSys::Dialog, {Variant::missing(), Variant::missing()})) return;
    changed = true;
    system = readCoordSys(shown);
    control_.put(Control::DisplayCoords, shown);
  });
}

void DSMapControlBase::ShowThemeDialog() {
  if (!theme_) return;
  attempt([&] {
    theme_.call(Theme::Dialog);
    theme_.object<Legend>(Theme::Legend).call(Legend::Dialog);
    // Once the geoset has layers, this takes over just the view.
    CaptureLayers();
  });
}

// The layer with the values comes back if it was removed.
void DSMapControlBase::ShowLayerDialog(bool& changed) {
  changed = false;
  if (!themeLayer_) return;
  attempt([&] {
    // Read before the dialog opens, since the user may remove this very layer there, and its file
    // and settings are needed to add it again.
    const DSMapLayer theme = readLayerSettings(themeLayer_);
    changed = layers().number(Layers::Dialog, {Variant::missing(), Variant::missing()}) != 0;
    if (!changed) return;
    // The list is built anew from the control, so that the layers also take over the order they
    // have there.
    geoset().RemoveAllLayers();
    for (const auto& layer : itemsOf<Layer>(layers())) geoset().AddLayer(readLayerSettings(layer));
    if (!geoset().FindLayer(theme.name)) {
      QMMessageBoxIds(textId::plainErrorCaption, textId::dataLayerAddedAgain, MB_OK | MB_ICONINFORMATION,
                      theme.name);
      // The layer is added to the control and to the geoset, in both cases behind the others, so
      // the two lists stay alike.
      applyLayerSettings(layers().object<Layer>(Layers::Add, {theme.file, Variant::missing()}), theme);
      geoset().AddLayer(theme);
    }
    // Looked up again because the dialog may have moved the layer to another index.
    geoset().themeLayer = uint16_t(geoset().FindLayer(theme.name).value_or(0));
    instance_->ClearCache();
  });
}

}  // namespace vr::mapDrawing
