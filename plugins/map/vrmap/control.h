// The control: layers, datasets, and a window that shows them.
#pragma once
#include "plugins/map/vrmap/dataset.h"
#include "plugins/map/vrmap/look.h"

namespace vr::maps {

struct Control;
struct Datasets : List<Dataset> {
  Control* control = nullptr;  // to which they belong
  static const Members<Datasets> members;
};

struct Control {
  Layers layers;
  Datasets datasets;
  Title title;
  std::string titleText;
  Color backColour = rgb(0xFF, 0xFF, 0xFF);
  Size window{600, 600}, seen{600, 600};  // pixels; the latter in the middle, see SetSeenPart
  FeatureFactory featureFactory;
  // These five only give back what the client has set.
  CoordSys displayCoords, numericCoords;
  int16_t matchThreshold = 0;
  bool isUnattended = false;
  int32_t largeDataset = mapControl::kLargeDataset;
  EventPoint* events = nullptr;  // null when the client has let go of the control

  Control() {
    datasets.control = this;
    layers.control = this;
  }
  Control(const Control&) = delete;
  const Theme* theme() const;
  const View& view();  // as it is now
  double zoom();       // metres that the map would show from left to right if the window was seen whole
  PointF centre();
  // For the data that show in it. It is as it was when view() was last called.
  std::shared_ptr<const View> sharedView() const { return view_; }
  void show(const RectF& metres);  // all of it, also when the window gets another size
  void show(double zoom, PointF centre);
  void setGeoset(const std::string& name);  // The layer of this name replaces all others. Empty: no layer.
  void drawMap(Canvas&);
  static const Members<Control> members;

 private:
  RectF plotWithin(Size part) const;
  std::optional<RectF> shown_;  // none: the next two say it
  double zoom_ = 1;
  PointF centre_;
  const std::shared_ptr<View> view_ = std::make_shared<View>();
};

// A new control that also raises events.
ComPtr<IDispatch> createControl();

}  // namespace vr::maps
