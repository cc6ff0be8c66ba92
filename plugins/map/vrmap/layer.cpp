/*
 * Lets a client work with a map's layers: open or create them, find features at a point, collect
 * features in lists and join several into one. The tables tie ids from mapControl to fields or to
 * small functions, which check their arguments and turn down bad ones through refuse. Layers,
 * lists and the features in them share one Geography, and a feature is known by its index there,
 * so that order must stay as it is while clients hold features. A layer that a client fills also
 * has a writable pointer to the same Geography, and that pointer decides whether features may be
 * added.
 */
#include "plugins/map/vrmap/layer.h"

#include <cmath>

#include "plugins/map/vrmap/control.h"

namespace vr::maps {

// The geography must not be null. The name has to be read before the pointer is moved away. As
// made stays null, AddFeature turns such a layer down.
std::shared_ptr<Layer> Layer::of(std::shared_ptr<const Geography> geography) {
  auto layer = std::make_shared<Layer>();
  layer->name = geography->name;
  layer->geography = std::move(geography);
  return layer;
}

std::shared_ptr<Layer> Layer::empty(std::string name) {
  auto geography = std::make_shared<Geography>();
  geography->name = std::move(name);
  std::shared_ptr<Layer> layer = of(geography);
  // Both pointers now lead to the same object, so what AddFeature puts in through made is seen at
  // once by whoever reads geography.
  layer->made = std::move(geography);
  return layer;
}

// The features at a point, and points that are near.
static Variant featuresAt(const Layer& layer, const Place& place) {
  // In map units, so it does not change with the zoom: in a layer 5000 wide, a point is near
  // within 50.
  constexpr double kNear = 1.0 / 100;  // of the layer's width
  const PointF point{place.x, place.y};
  const Geography& geography = *layer.geography;
  auto found = std::make_shared<Features>();
  // Must be set before the first add, which looks the feature's name up in it.
  found->geography = layer.geography;
  for (size_t i = 0; i < geography.features.size(); ++i) {
    const Shape& shape = geography.features[i].shape;
    const bool isNear =
        !shape.isArea() && std::any_of(shape.points.begin(), shape.points.end(), [&](PointF p) {
          return std::hypot(p.x - point.x, p.y - point.y) <= geography.bounds.width() * kNear;
        });
    if (isNear || (shape.isArea() && shape.contains(point))) found->add(i);
  }
  return served(std::move(found));
}

const Members<Label> Label::members = {
    part(mapControl::Label::Style, &Label::style),
    property(mapControl::Label::HasZoomRange, &Label::hasZoomRange),
    property(mapControl::Label::LeastZoom, &Label::leastZoom),
    property(mapControl::Label::MostZoom, &Label::mostZoom),
    property(mapControl::Label::AllowsDuplicates, &Label::allowsDuplicates),
    property(mapControl::Label::AllowsOverlap, &Label::allowsOverlap),
    property(mapControl::Label::Position, &Label::position),
};

const Members<Layer> Layer::members = {
    constant(mapControl::Layer::Name, &Layer::name),
    property(mapControl::Layer::IsVisible, &Layer::isVisible),
    property(mapControl::Layer::IsSelectable, &Layer::isSelectable),
    property(mapControl::Layer::HasZoomRange, &Layer::hasZoomRange),
    property(mapControl::Layer::HasLabels, &Layer::hasLabels),
    property(mapControl::Layer::HasOwnStyle, &Layer::hasOwnStyle),
    property(mapControl::Layer::LeastZoom, &Layer::leastZoom),
    property(mapControl::Layer::MostZoom, &Layer::mostZoom),
    assignable(mapControl::Layer::Style, &Layer::style),
    part(mapControl::Layer::Label, &Layer::label),
    method<Layer>(mapControl::Layer::File,
                  [](Layer& layer, const Arguments&) { return Variant(layer.geography->file); }),
    method<Layer>(mapControl::Layer::Kind,
                  [](Layer& layer, const Arguments&) { return variantOf(layer.geography->kind); }),
    method<Layer>(mapControl::Layer::Source,
                  [](Layer& layer, const Arguments&) {
                    return variantOf(layer.made ? mapControl::MadeByClient : mapControl::FromFile);
                  }),
    method<Layer>(mapControl::Layer::AddFeature,
                  [](Layer& layer, const Arguments& given) {
                    // This has to come first, and refuse must not return, as the lines below write
                    // through made.
                    if (!layer.made) refuse(E_ACCESSDENIED);
                    const auto feature = given.object<ChosenFeature>(0);
                    if (feature->shape().isEmpty()) refuse(E_INVALIDARG);
                    layer.made->kind = feature->shape().isArea() ? mapControl::Regions : mapControl::Points;
                    // The name comes from made, where a client's new name is kept, but the shape
                    // comes from shape(). So a feature that was found in another layer can be
                    // added here too.
                    layer.made->add({feature->made.name, feature->shape()});
                  }),
    method<Layer>(mapControl::Layer::NewFeatures,
                  [](Layer& layer, const Arguments&) {
                    auto features = std::make_shared<Features>();
                    // The list starts empty but is tied to this layer, so AddByKey looks its keys
                    // up here.
                    features->geography = layer.geography;
                    return served(std::move(features));
                  }),
    method<Layer>(
        mapControl::Layer::SearchAtPoint,
        [](Layer& layer, const Arguments& given) { return featuresAt(layer, *given.object<Place>(0)); }),
    method<Layer>(mapControl::Layer::Bounds,
                  [](Layer& layer, const Arguments&) {
                    return servedBox(layer.geography->features.empty() ? RectF{} : layer.geography->bounds);
                  }),
};

const Members<ChosenFeature> ChosenFeature::members = {
    method<ChosenFeature>(mapControl::Feature::Key,
                          [](ChosenFeature& feature, const Arguments&) {
                            // Keys count from 1, so the feature with number 0 has key 1. That
                            // leaves 0 for a new feature, which is in no layer.
                            return Variant(feature.geography ? int32_t(feature.number + 1) : 0);
                          }),
    {int32_t(mapControl::Feature::Name),
     [](const std::shared_ptr<ChosenFeature>& feature, const Arguments&) {
       return Variant(feature->made.name);
     },
     [](ChosenFeature& feature, const Variant& name) {
       // Changes this object alone. The geography is const here and keeps the old name, as does
       // another ChosenFeature for the same feature.
       feature.made.name = name.text();
     }},
};

// The caller must have set geography and checked the number. The shape in made stays empty,
// because shape() takes it from the geography. Nothing looks for duplicates: the same number added
// twice gives two items.
void Features::add(size_t number) {
  const std::string& name = geography->features[number].name;
  items.push_back(std::make_shared<ChosenFeature>(ChosenFeature{geography, number, {name, {}}}));
}

const Members<Features> Features::members = listMembers<Features>(
    {method<Features>(mapControl::Features::Bounds,
                      [](Features& features, const Arguments&) {
                        RectF bounds = kNowhere;
                        for (const auto& feature : features.items) include(bounds, feature->shape().bounds);
                        // Without items, bounds would still be kNowhere, which is just a start for
                        // include to grow from.
                        return servedBox(features.items.empty() ? RectF{} : bounds);
                      }),
     method<Features>(mapControl::Features::AddByKey, [](Features& features, const Arguments& given) {
       const int32_t key = given.get<int32_t>(0);
       // With 5 features, keys 1 to 5 become numbers 0 to 4, while 0 and 6 are refused. Key 0 must
       // not get through, since taking 1 from it as a size_t would wrap round to a huge index.
       if (key < 1 || size_t(key) > features.geography->features.size()) refuse(DISP_E_BADINDEX);
       features.add(size_t(key) - 1);
     })});

const Members<FeatureFactory> FeatureFactory::members = {
    method<FeatureFactory>(mapControl::FeatureFactory::Combine, [](FeatureFactory&, const Arguments& given) {
      std::vector<const Shape*> shapes;
      const auto features = given.object<Features>(0);
      // These pointers lead into the features or their geography, so the list has to stay alive
      // until combined is done.
      for (const auto& feature : features->items) shapes.push_back(&feature->shape());
      return served(std::make_shared<ChosenFeature>(ChosenFeature{nullptr, 0, {{}, combined(shapes)}}));
    })};

void Layers::insert(std::shared_ptr<Layer> layer, std::optional<int32_t> position) {
  // Must run before the layer goes in, as items is not empty afterwards, and before it is moved
  // away. A layer without features leaves the window where it is.
  if (items.empty() && !layer->geography->features.empty()) control->show(layer->geography->bounds);
  // Positions count from 1. With 3 layers, position 1 or less puts the new one on top, 2 puts it
  // second, and 9 is cut to the end.
  const size_t at = position ? size_t(std::max(*position, 1)) - 1 : items.size();
  items.insert(items.begin() + ptrdiff_t(std::min(at, items.size())), std::move(layer));
}

const Members<Layers> Layers::members =
    listMembers<Layers>({method<Layers>(mapControl::Layers::Add,
                                        [](Layers& layers, const Arguments& given) {
                                          const auto geography = openMap(given.get<std::string>(0));
                                          if (!geography) refuse(E_INVALIDARG);
                                          const auto layer = Layer::of(geography);
                                          layers.insert(layer, given.optional<int32_t>(1));
                                          return served(layer);
                                        }),
                         method<Layers>(mapControl::Layers::Create,
                                        [](Layers& layers, const Arguments& given) {
                                          const auto layer = Layer::empty(given.get<std::string>(0));
                                          layers.insert(layer, given.optional<int32_t>(2));
                                          return served(layer);
                                        }),
                         method<Layers>(mapControl::Layers::RemoveAll,
                                        [](Layers& layers, const Arguments&) { layers.items.clear(); }),
                         noDialog<Layers>(mapControl::Layers::Dialog)});

}  // namespace vr::maps
