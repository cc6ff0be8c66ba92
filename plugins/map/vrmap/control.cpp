/*
 * Serves a map control to its client: the tables of members at the end tie each number of the
 * interface to a property or method of Control. What is shown is kept either as a box in metres or
 * as a zoom and a centre, and view() turns it into the View that bounds, conversions of points and
 * new datasets work with. Since view() settles a pending box, whoever needs zoom_ or centre_ has
 * to go through it. Events reach the client by way of ControlObject, which lends Control its event
 * point.
 */
#include "plugins/map/vrmap/control.h"

namespace vr::maps {
namespace {

constexpr char kWorldFile[] = "countries.geojson";

}  // namespace

// The first theme of the first dataset that has any, or null. The pointer is borrowed and lasts no
// longer than the theme in its list.
const Theme* Control::theme() const {
  for (const auto& dataset : datasets.items)
    if (!dataset->themes.items.empty()) return dataset->themes.items.front().get();
  return nullptr;
}

// The map's place within a part in the middle of the window: below the title.
RectF Control::plotWithin(Size part) const {
  constexpr double kMargin = 6;
  const double titleHeight = titleText.empty() ? 0 : TextFont(title.textStyle.textFont).height;
  const double left = (window.cx - part.cx) / 2.0 + kMargin,
               top = (window.cy - part.cy) / 2.0 + kMargin + titleHeight;
  // At least one pixel each way, so that view() does not divide by zero. In a window of 400 x 300
  // without a title, a part of 200 x 100 gives left 106, top 106, right 294 and bottom 194.
  return {left, top, std::max(left + part.cx - 2 * kMargin, left + 1),
          std::max(top + part.cy - 2 * kMargin - titleHeight, top + 1)};
}

// `zoom_` is the width that the whole window would show. All that it would show lies within the part that is
// seen, which therefore may have to show more from left to right.
const View& Control::view() {
  const RectF whole = plotWithin(window), plot = plotWithin(seen);
  // The box stays set and is fitted anew each time, as the window or the title may have changed.
  // In a plot of 388 x 288, a box of 1000 x 1000 metres needs the width 1000 * 388 / 288, about
  // 1347.
  if (shown_) {
    zoom_ = std::max(shown_->width(), shown_->height() * whole.width() / whole.height());
    centre_ = {(shown_->left + shown_->right) / 2, (shown_->top + shown_->bottom) / 2};
  }
  // Keeps the width at one metre or more, whatever the client has set.
  zoom_ = std::max(zoom_, 1.0);
  // For the part of 200 x 100 above, the plots are 388 x 288 and 188 x 88, and 288 / 88 * 188 /
  // 388 is about 1.59: the flatter part must show that much more width to keep the full height. A
  // part that is taller in shape gives less than 1 and stays at 1.
  const double wider = std::max(1.0, whole.height() / plot.height() * plot.width() / whole.width());
  *view_ = {window, plot, zoom_ * wider, centre_, seen};
  // One object serves all calls, so the next call changes what an earlier reference shows.
  return *view_;
}

// Calls view() first, because a box given to show becomes a zoom and a centre only there.
double Control::zoom() {
  view();
  return zoom_;
}

PointF Control::centre() {
  view();
  return centre_;
}

void Control::show(const RectF& metres) {
  shown_ = metres;
}

void Control::show(double zoom, PointF centre) {
  // Otherwise view() would replace the new zoom and centre with those of the old box.
  shown_.reset();
  zoom_ = zoom;
  centre_ = centre;
}

void Control::setGeoset(const std::string& name) {
  // Goes first, so an empty name leaves a map without layers, and so does a name that is refused.
  layers.items.clear();
  if (name.empty()) return;
  const auto geography = openMap(name == mapControl::kSampleGeoset ? kWorldFile : name);
  if (!geography) refuse(E_INVALIDARG);
  layers.insert(Layer::of(geography), std::nullopt);
}

static Size sizeWithin(const Arguments& given, Size most) {
  const Size size{given.get<int32_t>(0), given.get<int32_t>(1)};
  if (size.cx < 1 || size.cx > most.cx || size.cy < 1 || size.cy > most.cy) refuse(E_INVALIDARG);
  return size;
}

static Member<Control> centreProperty(mapControl::Control id, double PointF::*side) {
  return {int32_t(id),
          [=](const std::shared_ptr<Control>& control, const Arguments&) {
            return Variant(control->centre().*side);
          },
          [=](Control& control, const Variant& value) {
            // Zoom and centre are both read before show sets them. After a box was shown, a change
            // of one coordinate thus keeps the zoom and the other coordinate that came from the
            // box.
            PointF centre = control.centre();
            centre.*side = valueOf<double>(value);
            control.show(control.zoom(), centre);
          }};
}

// Arguments are numbered from 0, in the order in which map_control_api.h lists them.
const Members<Datasets> Datasets::members = listMembers<Datasets>(
    {method<Datasets>(mapControl::Datasets::Add,
                      [](Datasets& datasets, const Arguments& given) {
                        constexpr int32_t kRegionField = 1;
                        Control& control = *datasets.control;
                        // Just one way of giving data is served; other requests are refused before
                        // anything changes.
                        if (given.get<int32_t>(0) != mapControl::kAsksForRows ||
                            given.get<int32_t>(3) != kRegionField)
                          refuse(E_INVALIDARG);
                        // The rows are fetched from the client through its events, so a control
                        // without an event point cannot have a dataset.
                        if (!control.events) refuse(E_UNEXPECTED);
                        auto dataset = std::make_shared<Dataset>();
                        dataset->data =
                            bindRows(given.get<std::string>(2), given.object<FieldList>(6)->fields,
                                     control.layers, control.sharedView(), Client(*control.events));
                        dataset->themes.data = dataset->data;
                        // Added when the rows are bound, so that a failure before this leaves the
                        // list as it was.
                        datasets.items.push_back(dataset);
                        return served(dataset);
                      }),
     method<Datasets>(mapControl::Datasets::RemoveAll,
                      [](Datasets& datasets, const Arguments&) { datasets.items.clear(); })});

const Members<Control> Control::members = {
    part(mapControl::Control::Layers, &Control::layers),
    {int32_t(mapControl::Control::Zoom),
     [](const std::shared_ptr<Control>& control, const Arguments&) { return Variant(control->zoom()); },
     [](Control& control, const Variant& zoom) {
       control.show(valueOf<double>(zoom), control.centre());
     }},
    centreProperty(mapControl::Control::CentreX, &PointF::x),
    centreProperty(mapControl::Control::CentreY, &PointF::y),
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
       // Pixels count downwards and metres upwards, so the bottom left of the plot is the low
       // corner. The bounds read here may be larger than those set, since view() fits the box to
       // the shape of the plot.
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
                      // Values other than ToMap convert to pixels.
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
                      // Checks the client's arguments before the context is touched, and restores
                      // the context at the end of this call, even if drawMap throws.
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
                      // A new size makes the whole window seen again, so SetSeenPart has to follow
                      // Resize. It accepts no part larger than the window.
                      control.window = control.seen = sizeWithin(given, {kMost, kMost});
                    }),
    method<Control>(
        mapControl::Control::SetSeenPart,
        [](Control& control, const Arguments& given) { control.seen = sizeWithin(given, control.window); }),
};

// The client's reference. What it was given before may live on without it, but raises no more events.
class ControlObject final : public Parts<Served<Control>, Connectable> {
 public:
  // The Control is shared and may outlive this object, while events_ may not. The pointer is
  // therefore lent here and taken back in the destructor, after which Datasets::Add refuses.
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
