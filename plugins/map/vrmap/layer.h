// Layers as a client sees them: features that are shared, and settings of its own.
#pragma once
#include "plugins/map/vrmap/geography.h"
#include "plugins/map/vrmap/objects.h"

namespace vr::maps {

// Labels are not drawn, and nobody can select. So this, Layer::hasLabels and Layer::isSelectable only give
// back what the client has set.
struct Label {
  Style style{16};  // points of its text
  int16_t hasZoomRange = 0, allowsDuplicates = 1, allowsOverlap = 0, position = 0;
  double leastZoom = 0, mostZoom = 0;
  static const Members<Label> members;
};

struct Layer {
  std::shared_ptr<const Geography> geography;
  std::shared_ptr<Geography> made;  // the same, if it is the client that adds its features
  std::string name;
  bool isVisible = true, isSelectable = true, hasLabels = false, hasOwnStyle = true, hasZoomRange = false;
  double leastZoom = 0, mostZoom = 0;
  Style style;
  Label label;

  static std::shared_ptr<Layer> of(std::shared_ptr<const Geography>);
  static std::shared_ptr<Layer> empty(std::string name);
  bool showsAt(double zoom) const {
    return isVisible && (!hasZoomRange || (zoom >= leastZoom && zoom <= mostZoom));
  }
  static const Members<Layer> members;
};

// One of a layer's features, or a new one.
struct ChosenFeature {
  std::shared_ptr<const Geography> geography;  // null for a new one
  size_t number = 0;                           // in the layer, from 0
  Feature made;

  const Shape& shape() const { return geography ? geography->features[number].shape : made.shape; }
  static const Members<ChosenFeature> members;
};

struct Features : List<ChosenFeature> {
  std::shared_ptr<const Geography> geography;
  void add(size_t number);
  static const Members<Features> members;
};

struct Control;
// The layers that a control shows. The first lies on top. The window begins with all of the layer that is
// added before any other.
struct Layers : List<Layer> {
  Control* control = nullptr;                                            // to which they belong
  void insert(std::shared_ptr<Layer>, std::optional<int32_t> position);  // none: below all others
  static const Members<Layers> members;
};

struct FeatureFactory {  // makes one feature of several
  static const Members<FeatureFactory> members;
};

}  // namespace vr::maps
