#include "plugins/map/vrmap/control.h"

namespace vr::maps {
namespace {

constexpr char kWorldFile[] = "countries.geojson";

}  // namespace

const Theme* Control::theme() const {
  for (const auto& dataset : datasets.items)
    if (!dataset->themes.items.empty()) return dataset->themes.items.front().get();
  return nullptr;
}

const View& Control::view() {
  constexpr double kMargin = 6;
  const double titleHeight = titleText.empty() ? 0 : TextFont(title.textStyle.textFont).height;
  const RectF plot{kMargin, kMargin + titleHeight, std::max(window.cx - kMargin, kMargin + 1),
                   std::max(window.cy - kMargin, kMargin + titleHeight + 1)};
  if (shown_) {
    zoom_ = std::max(shown_->width(), shown_->height() * plot.width() / plot.height());
    centre_ = {(shown_->left + shown_->right) / 2, (shown_->top + shown_->bottom) / 2};
  }
  *view_ = {window, plot, std::max(zoom_, 1.0), centre_};
  return *view_;
}

void Control::show(const RectF& metres) {
  shown_ = metres;
}

void Control::show(double zoom, PointF centre) {
  shown_.reset();
  zoom_ = zoom;
  centre_ = centre;
}

void Control::setGeoset(const std::string& name) {
  layers.items.clear();
  if (name.empty()) return;
  const auto geography = openMap(name == mapControl::kSampleGeoset ? kWorldFile : name);
  if (!geography) refuse(E_INVALIDARG);
  layers.insert(Layer::of(geography), std::nullopt);
}

// Reading brings the view up to date; putting changes one of its three numbers.
template <class Get, class Put>
static Member<Control> viewProperty(mapControl::Control id, Get get, Put put) {
  return {int32_t(id),
          [=](const std::shared_ptr<Control>& control, const Arguments&) {
            return Variant(get(control->view()));
          },
          [=](Control& control, const Variant& value) {
            View changed = control.view();
            put(changed, valueOf<double>(value));
            control.show(changed.zoom, changed.centre);
          }};
}

const Members<Datasets> Datasets::members = listMembers<Datasets>(
    {method<Datasets>(mapControl::Datasets::Add,
                      [](Datasets& datasets, const Arguments& given) {
                        constexpr int32_t kRegionField = 1;
                        Control& control = *datasets.control;
                        if (given.get<int32_t>(0) != mapControl::kAsksForRows ||
                            given.get<int32_t>(3) != kRegionField)
                          refuse(E_INVALIDARG);
                        if (!control.events) refuse(E_UNEXPECTED);
                        auto dataset = std::make_shared<Dataset>();
                        dataset->data =
                            bindRows(given.get<std::string>(2), given.object<FieldList>(6)->fields,
                                     control.layers, control.sharedView(), Client(*control.events));
                        dataset->themes.data = dataset->data;
                        datasets.items.push_back(dataset);
                        return served(dataset);
                      }),
     method<Datasets>(mapControl::Datasets::RemoveAll,
                      [](Datasets& datasets, const Arguments&) { datasets.items.clear(); })});

const Members<Control> Control::members = {
    part(mapControl::Control::Layers, &Control::layers),
    viewProperty(
        mapControl::Control::Zoom, [](const View& view) { return view.zoom; },
        [](View& view, double zoom) { view.zoom = zoom; }),
    viewProperty(
        mapControl::Control::CentreX, [](const View& view) { return view.centre.x; },
        [](View& view, double x) { view.centre.x = x; }),
    viewProperty(
        mapControl::Control::CentreY, [](const View& view) { return view.centre.y; },
        [](View& view, double y) { view.centre.y = y; }),
    {int32_t(mapControl::Control::Geoset),
     [](const std::shared_ptr<Control>& control, const Arguments&) {
       return Variant(control->layers.items.empty() ? "" : control->layers.items.front()->geography->file);
     },
     [](Control& control, const Variant& name) {
       control.setGeoset(name.text());
     }},
    part(mapControl::Control::Datasets, &Control::datasets),
    part(mapControl::Control::Title, &Control::title),
    property(mapControl::Control::TitleText, &Control::titleText),
    {int32_t(mapControl::Control::Bounds),
     [](const std::shared_ptr<Control>& control, const Arguments&) {
       const View& view = control->view();
       const PointF low = view.toMetres({view.plot.left, view.plot.bottom});
       const PointF high = view.toMetres({view.plot.right, view.plot.top});
       return servedBox({low.x, low.y, high.x, high.y});
     },
     [](Control& control, const Variant& box) {
       const auto bounds = stateOf<Rectangle>(box);
       control.show({bounds->left, bounds->top, bounds->right, bounds->bottom});
     }},
    assignable(mapControl::Control::DisplayCoords, &Control::displayCoords),
    assignable(mapControl::Control::NumericCoords, &Control::numericCoords),
    method<Control>(mapControl::Control::ConvertPoint,
                    [](Control& control, const Arguments& given) {
                      const PointF from{given.get<double>(0), given.get<double>(1)};
                      const View& view = control.view();
                      const PointF to = given.get<int16_t>(2) == mapControl::ToMap ? view.toMetres(from)
                                                                                   : view.toPixels(from);
                      return served(std::make_shared<Place>(Place{to.x, to.y}));
                    }),
    method<Control>(mapControl::Control::ZoomTo,
                    [](Control& control, const Arguments& given) {
                      control.show(given.get<double>(0), {given.get<double>(1), given.get<double>(2)});
                    }),
    method<Control>(mapControl::Control::PrintMap,
                    [](Control& control, const Arguments& given) {
                      Canvas canvas(given, control.window);
                      control.drawMap(canvas);
                    }),
    part(mapControl::Control::FeatureFactory, &Control::featureFactory),
    property(mapControl::Control::MatchThreshold, &Control::matchThreshold),
    property(mapControl::Control::Unattended, &Control::isUnattended),
    property(mapControl::Control::LargeDataset, &Control::largeDataset),
    property(mapControl::Control::BackColour, &Control::backColour),
    method<Control>(mapControl::Control::Resize,
                    [](Control& control, const Arguments& given) {
                      constexpr int32_t kMost = 100'000;
                      const Size size{given.get<int32_t>(0), given.get<int32_t>(1)};
                      if (size.cx < 1 || size.cx > kMost || size.cy < 1 || size.cy > kMost)
                        refuse(E_INVALIDARG);
                      control.window = size;
                    }),
};

// The client's reference. What it was given before may live on without it, but raises no more events.
class ControlObject final : public Parts<Served<Control>, Connectable> {
 public:
  ControlObject() : Parts(std::make_shared<Control>()) { state()->events = &events_; }
  ~ControlObject() override { state()->events = nullptr; }

 protected:
  std::vector<CConnectionPoint*> connectionPoints() override { return {&events_}; }

 private:
  EventPoint events_{*this, mapControl::kEvents};
};

ComPtr<IDispatch> createControl() {
  return ComPtr<IDispatch>(static_cast<ServedObject*>(new ControlObject));
}

}  // namespace vr::maps
